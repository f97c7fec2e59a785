/*
 * Checks ProcessAudioFade, which scales samples in place by a gain, over a run given by its first
 * sample and its count. One test covers the formats, byte orders and limits, the other the bounds
 * of the run in separate channel buffers. The frames only point at the tests' own vectors, so the
 * result is read from those.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "avsrcutils/CRawAudioFrame.h"
#include "plugin/play/CAudioFader.h"

using namespace AVBased;

namespace {

template <class T>
std::vector<uint8_t> Bytes(std::initializer_list<T> samples) {
  std::vector<uint8_t> bytes(samples.size() * sizeof(T));
  std::memcpy(bytes.data(), samples.begin(), bytes.size());
  return bytes;
}

}  // namespace

TEST(Fader, ScalesAndClipsEveryFormat) {
  struct Case {
    KavroSampleFormat format;
    bool littleEndian;
    double gain;
    std::vector<uint8_t> before, after;
  };
  // Fractions are cut towards zero: -3 * 0.5 = -1.5 becomes -1. Too large results stop at the
  // format's limit, 1.0 for floats. Unsigned bytes are scaled as plain numbers, so 128 at gain 0
  // becomes 0, and the last format must stay untouched.
  const Case cases[] = {
      {sfS16, true, 0.5, Bytes<int16_t>({32767, -3}), Bytes<int16_t>({16383, -1})},
      {sfS16, true, 2, Bytes<int16_t>({20000, -20000}), Bytes<int16_t>({32767, -32768})},
      {sfS16, false, 0.5, {0x12, 0x34}, {0x09, 0x1A}},
      {sfU8, true, 0, {128}, {0}},
      {sfU32, true, 2, Bytes<uint32_t>({3000000000u}), Bytes<uint32_t>({4294967295u})},
      {sfFloat, true, 1.5, Bytes<float>({0.8f, -0.5f}), Bytes<float>({1.0f, -0.75f})},
      {static_cast<KavroSampleFormat>(5), true, 0.5, {1, 2, 3, 4}, {1, 2, 3, 4}},
  };
  for (const Case& c : cases) {
    std::vector<uint8_t> bytes = c.before;
    CRawAudioFrame frame(c.format, c.littleEndian, true, 44100, 1, 0, false);
    *frame.GetBuffer(0) = {bytes.data(), static_cast<unsigned>(bytes.size())};
    ProcessAudioFade(&frame, c.gain, 0, static_cast<int>(frame.GetSamplesCount()));
    EXPECT_EQ(bytes, c.after) << "format " << c.format;
  }
}

TEST(Fader, ChangesOnlyItsRunOfEachChannel) {
  std::vector<int16_t> left(40, 100), right(40, 100);
  CRawAudioFrame frame(sfS16, true, false, 44100, 2, 0, false);
  *frame.GetBuffer(0) = {reinterpret_cast<uint8_t*>(left.data()), 80};
  *frame.GetBuffer(1) = {reinterpret_cast<uint8_t*>(right.data()), 80};
  // 20 is a count and not an end, so samples 10 to 29 change in both channels.
  ProcessAudioFade(&frame, 0.5, 10, 20);
  for (int i = 0; i < 40; ++i) {
    EXPECT_EQ(left[i], i >= 10 && i < 30 ? 50 : 100) << i;
    EXPECT_EQ(right[i], left[i]) << i;
  }
}
