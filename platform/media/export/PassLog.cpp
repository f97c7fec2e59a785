/*
 * Hands what one encoding pass learned to the next. BeginPass, called before the encoder opens,
 * turns the notes of the last pass into input for this one, and Note gathers new ones in memory;
 * libx264 and libx265 are given a file path as well. The folder for it is made on first need and
 * deleted with the object.
 */
#include "media/export/PassLog.h"

#include <utility>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"

namespace AVBased {

CPassLog::~CPassLog() {
  if (!folder_.empty()) KavroBased::delete_dir(folder_.c_str());
}

std::string CPassLog::File() {
  if (folder_.empty()) {
    folder_ = KavroBased::CTmpFile("", ".passes").GetFilePathName();
    KavroBased::make_dir(folder_.c_str());
  }
  return folder_ + "/log";
}

void CPassLog::BeginPass(AVCodecContext* encoder, AVDictionary*& options) {
  const bool reads = pass_ > 0, writes = ++pass_ < passes_;
  if (!reads && !writes) return;
  learnt_ = std::exchange(learning_, "");
  const std::string_view name = encoder->codec->name;
  const bool byFile = name.starts_with("libx264");
  if (byFile) av_dict_set(&options, "stats", File().c_str(), 0);
  if (name == "libx265") {
    // Gives 1 for the first of several passes, 3 for one between and 2 for the last.
    const std::string settings = "pass=" + std::to_string(reads * 2 + writes) + ":stats='" + File() + "'";
    av_dict_set(&options, "x265-params", settings.c_str(), 0);
    return;
  }
  if (writes) encoder->flags |= AV_CODEC_FLAG_PASS1;
  if (byFile ? reads : !learnt_.empty()) encoder->flags |= AV_CODEC_FLAG_PASS2;
  if (!learnt_.empty()) encoder->stats_in = learnt_.data();
}

void CPassLog::Note(const AVCodecContext* encoder) {
  if (encoder->flags & AV_CODEC_FLAG_PASS1 && encoder->stats_out) learning_ += encoder->stats_out;
}

}  // namespace AVBased
