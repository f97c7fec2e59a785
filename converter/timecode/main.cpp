// AppendMovTimecode FILE RATE COUNT gives a QuickTime file a start timecode. RATE: pictures in 10,000
// seconds; COUNT: as platform/Timecode.h tells.
//
// The pictures stay where they are, so a file of any size takes a moment. And it is a whole film at every
// step, whenever this program is killed: the new description is added as free space, and only then takes
// over.

#include <charconv>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "converter/timecode/TimecodeTrack.h"
#include "platform/Timecode.h"

namespace {

constexpr uint64_t largestDescription = 1 << 30;

int ReadArgument(const char* text) {
  int value = 0;
  const char* end = text + std::strlen(text);
  const auto [stop, error] = std::from_chars(text, end, value);
  if (error != std::errc() || stop != end) throw std::runtime_error(std::string("Not a number: ") + text);
  return value;
}

STimecode ReadTimecode(const char* rateText, const char* countText) {
  const double rate = ReadArgument(rateText) / 10000.0;
  const long long count = ReadArgument(countText);
  if (rate < 1 || rate > 255) throw std::runtime_error("Bad frame rate");
  const auto whole = static_cast<unsigned>(std::lround(rate));
  const bool slowed = std::abs(rate - whole / 1.001) < std::abs(rate - whole);
  return {whole * 1000, slowed ? 1001u : 1000u, AVBased::DropsFrameNumbers(rate) && count >= 0,
          static_cast<uint32_t>(std::abs(count))};
}

class CMovieFile {
 public:
  explicit CMovieFile(const char* path) : size_(std::filesystem::file_size(path)) {
    file_.exceptions(std::ios::failbit | std::ios::badbit);
    file_.rdbuf()->pubsetbuf(nullptr, 0);  // what fails to be written must not come later
    file_.open(path, std::ios::in | std::ios::out | std::ios::binary);
  }

  uint64_t GetSize() const { return size_; }

  Bytes Read(uint64_t position, uint64_t count) {
    Bytes bytes(count, 0);
    file_.seekg(static_cast<std::streamoff>(position)).read(bytes.data(), std::ssize(bytes));
    return bytes;
  }

  void Write(uint64_t position, const Bytes& bytes) {
    file_.seekp(static_cast<std::streamoff>(position)).write(bytes.data(), std::ssize(bytes)).flush();
  }

  // Where "moov" lies. All atoms must tell their size, or nothing can follow them.
  uint64_t FindDescription() {
    uint64_t found = size_;
    for (uint64_t at = 0, size = 0; at < size_; at += size) {
      const Bytes header = Read(at, 8);
      size = ReadNumber(header, 0, 4);
      if (found == size_ && header.ends_with("moov") && size >= 8 && size <= largestDescription) found = at;
      if (size == 1) size = ReadNumber(Read(at + 8, 8), 0, 8);
      if (size < 8 || size > size_ - at) throw std::runtime_error("Not a whole QuickTime file");
    }
    if (found == size_) throw std::runtime_error("Not a QuickTime file");
    return found;
  }

 private:
  const uint64_t size_;
  std::fstream file_;
};

void Append(const char* path, const STimecode& timecode) {
  CMovieFile file(path);
  const uint64_t old = file.FindDescription(), end = file.GetSize();
  const Bytes movie = file.Read(old + 8, ReadNumber(file.Read(old, 4), 0, 4) - 8);
  const Bytes sample = Atom("mdat", Words({timecode.first}));
  try {
    file.Write(end, sample + Atom("free", WithTimecodeTrack(movie, timecode, end + 8)));
  } catch (...) {
    std::filesystem::resize_file(path, end);
    throw;
  }
  file.Write(end + sample.size() + 4, "moov");
  file.Write(old + 4, "free");
}

}  // namespace

int main(int argc, char** argv) {
  try {
    if (argc != 4) throw std::runtime_error("Usage: AppendMovTimecode FILE RATE COUNT");
    std::signal(SIGXFSZ, SIG_IGN);
    Append(argv[1], ReadTimecode(argv[2], argv[3]));
    return 0;
  } catch (const std::exception& failure) {
    std::fprintf(stderr, "%s\n", failure.what());
    return 1;
  }
}
