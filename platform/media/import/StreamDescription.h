#pragma once

#include <memory>
#include <vector>

#include "media/import/Film.h"

namespace AVBased {

// A stream as its file describes it: all that a copy of it needs. It is the codec data that sources hand out
// and writers take.
class CStreamDescription : public std::enable_shared_from_this<CStreamDescription> {
 public:
  CStreamDescription(const AVFormatContext* file, const AVStream* stream);
  // Throws for bytes that no source of ours gave.
  static std::shared_ptr<const CStreamDescription> FromCodecData(const void* data, unsigned bytes);

  const AVCodecParameters& GetCodec() const { return *codec_; }
  int64_t GetStart() const { return start_; }  // by the file's clock, µs
  // To a file that is written, which also gets what this one says of itself: its title, who made it, when.
  void Describe(AVFormatContext* file, AVStream* stream) const;
  bool Continues(const CStreamDescription& other) const;  // one decoder takes the packets of both

 private:
  struct SSideData {
    AVPacketSideDataType type;
    std::vector<uint8_t> bytes;
  };

  AVOwned<AVCodecParameters> codec_;
  AVRational timeBase_, frameRate_, aspect_;
  int disposition_;
  int64_t start_ = 0;
  Turn turn_;
  std::vector<SSideData> sideData_;          // among it the rotation
  AVOwned<AVDictionary> texts_, fileTexts_;  // null: none
};

// What the packets of our sources answer to this name: writers then share the bytes, and keep what
// travels beside them.
inline constexpr const char* filePacketName = "IFilePacket";
struct SFilePacket {
  const AVPacket* packet = nullptr;  // its times are the file's; those of the frame count
  const CStreamDescription* stream = nullptr;
};

}  // namespace AVBased
