/*
 * Describes a piece of sound by its format and one buffer record for packed samples or one for
 * each channel otherwise. The records start out empty and borrow what the maker attaches; copying
 * allocates memory that the copy frees itself. ownsBuffers_ decides about the samples, freeOnFree_
 * about the object.
 */
#include "avsrcutils/CRawAudioFrame.h"

#include <bit>
#include <cstdlib>
#include <cstring>

#include "KavroBased/service/Guard.h"

namespace AVBased {

// Each mask has as many bits set as there are channels, so GetLayoutChannels gives the count back:
// 0x60F has six. Counts such as 7 and 9 have no default.
long long GetDefaultLayout(unsigned channels) {
  switch (channels) {
    case 1:
      return 0x4;
    case 2:
      return 0x3;
    case 3:
      return 0x7;
    case 4:
      return 0x33;
    case 5:
      return 0x607;
    case 6:
      return 0x60F;
    case 8:
      return 0x63F;
    case 10:
      return 0x6000063F;
    default:
      return 0;
  }
}

int GetLayoutChannels(long long layout) { return std::popcount(static_cast<unsigned long long>(layout)); }

CRawAudioFrame::CRawAudioFrame(KavroSampleFormat format, bool littleEndian, bool packed, unsigned sampleRate,
                               unsigned channels, long long layout, bool freeOnFree)
    : format_(format), littleEndian_(littleEndian), freeOnFree_(freeOnFree), packed_(packed) {
  UpdateSampleRateChannels(sampleRate, channels, layout);
}

CRawAudioFrame::CRawAudioFrame(const CRawAudioFrame& other)
    : format_(other.format_),
      littleEndian_(other.littleEndian_),
      freeOnFree_(other.freeOnFree_),
      buffers_(other.buffers_.size()),
      timeStamp_(other.timeStamp_),
      layout_(other.layout_),
      sampleRate_(other.sampleRate_),
      channels_(other.channels_),
      packed_(other.packed_),
      ownsBuffers_(true) {
  for (size_t i = 0; i < buffers_.size(); ++i) {
    const FrameBuffer& from = other.buffers_[i];
    // The extra bytes keep the request above zero, so that null means failure even for an empty
    // buffer.
    buffers_[i] = {static_cast<uint8_t*>(std::malloc(size_t{from.length} + 2)), from.length};
    if (!buffers_[i].data) {
      // No destructor runs when a constructor throws, so what was allocated so far is freed here.
      // Records not reached yet hold null, which free accepts.
      ReleaseBuffers();
      Throw(e_NoMemory, "No enough memory");
    }
    if (from.data) std::memcpy(buffers_[i].data, from.data, from.length);
  }
}

CRawAudioFrame::~CRawAudioFrame() { ReleaseBuffers(); }

void CRawAudioFrame::ReleaseBuffers() {
  if (!ownsBuffers_) return;
  for (FrameBuffer& buffer : buffers_) std::free(buffer.data);
  buffers_.clear();
}

bool CRawAudioFrame::UpdateSampleRateChannels(unsigned sampleRate, unsigned channels, long long layout) {
  if (sampleRate == sampleRate_ && channels == channels_ && layout == 0) return false;
  const bool otherCount = channels != channels_;
  // Packed sound keeps its single buffer when the count changes. Planar sound that goes from 2 to
  // 6 channels gets six empty records, and owned memory is freed, so pointers taken before are
  // void.
  const bool rebuild = buffers_.empty() || (otherCount && !packed_);
  sampleRate_ = sampleRate;
  channels_ = channels;
  // With layout 0 a new sample rate alone keeps the present layout.
  if (layout != 0)
    layout_ = layout;
  else if (rebuild || otherCount)
    layout_ = GetDefaultLayout(channels);
  if (!rebuild) return false;
  ReleaseBuffers();
  buffers_.assign(packed_ ? 1 : channels, FrameBuffer());
  return true;
}

KavroSampleFormat CRawAudioFrame::GetSampleFormat() { return format_; }
unsigned CRawAudioFrame::GetSampleRate() { return sampleRate_; }
unsigned CRawAudioFrame::GetChannels() { return channels_; }
long long CRawAudioFrame::GetChannelsLayout() { return layout_; }
// Planar sound of one channel counts as packed too; with a single channel both are laid out alike.
bool CRawAudioFrame::IsPacked() { return buffers_.size() == 1; }
bool CRawAudioFrame::IsLittleEndian() { return littleEndian_; }

// Packed stereo with 2 bytes a sample takes 4 bytes for each step in time, so 4096 bytes are 1024
// samples. A format of size 0 gives 0 instead of a division by it.
unsigned CRawAudioFrame::GetSamplesCount() {
  const unsigned bytes = SampleFormatBytes[format_] * (IsPacked() ? channels_ : 1);
  return buffers_.empty() || bytes == 0 ? 0 : buffers_[0].length / bytes;
}

uint8_t* CRawAudioFrame::GetBuffer(unsigned index, unsigned* bytes) {
  if (index >= buffers_.size() || !bytes) return nullptr;
  *bytes = buffers_[index].length;
  return buffers_[index].data;
}

long long CRawAudioFrame::GetTimeStamp() { return timeStamp_; }
void CRawAudioFrame::SetTimeStamp(long long t100ns) { timeStamp_ = t100ns; }

void CRawAudioFrame::Free() {
  if (freeOnFree_) delete this;
}

// The copy takes over the original's freeOnFree_, so it is set here: the receiver's Free must
// delete the clone.
IRawAudioFrame* CRawAudioFrame::Clone() {
  return Guard<IRawAudioFrame*>(nullptr, [&] {
    auto* copy = new CRawAudioFrame(*this);
    copy->freeOnFree_ = true;
    return copy;
  });
}

}  // namespace AVBased
