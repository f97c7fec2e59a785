/*
 * Opens a timeline as a source, encodes it with a given profile and writes the result to a stream.
 * Encode reads sound and pictures in turn, hands them to the muxer and reports the film time
 * reached. It returns the declared length with the lengths written, which Lengths::Check can
 * compare. Calls that fail end in an exception.
 */
#include "disc/author/TimelineEncoder.h"

#include <cmath>

#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

using namespace AVBased;

namespace {

Owned<IAVSource> Open(IAVManager* manager, const std::string& timeline) {
  Owned<IAVSource> source(
      manager->CreateSource(timeline.c_str(), "Tesselin", nullptr, nullptr, nullptr, nullptr));
  if (!source) ThrowPending("Can't open the timeline " + timeline);
  return source;
}

}  // namespace

double TimelineEncoder::GetLength(const std::string& timeline) const {
  return Open(manager, timeline)->GetDuration();
}

void TimelineEncoder::Lengths::Check(const std::string& what) const {
  constexpr double rounding = 150;  // to whole pictures and blocks of sound, on a few levels of timelines
  // Sound and pictures are each held against the declared length: for 60000 ms, 60120 passes and
  // 60200 throws.
  if (std::abs(pictures - declared) <= rounding && std::abs(sound - declared) <= rounding) return;
  const auto ms = [](double length) { return std::to_string(std::llround(length)) + " ms"; };
  Throw(e_MissingStream, what + " should last " + ms(declared) + ", but came out with " + ms(pictures) +
                             " of pictures and " + ms(sound) + " of sound");
}

TimelineEncoder::Lengths TimelineEncoder::Encode(const std::string& timeline,
                                                 const std::vector<double>& keyTimes,
                                                 KavroBased::IKavroStream* target) const {
  const Owned<IAVSource> source = Open(manager, timeline);
  // With one thread for encoding, decoding is kept to one as well, if the source lets itself be
  // told.
  if (void* properties = threads == 1 ? source->GetInterface("IAVSourceSetProperty") : nullptr)
    static_cast<IAVSourcePropertySet*>(properties)->SetProperty(spMultiThreadedDecoding, 0);
  const Owned<IExporter> exporter(manager->CreateExporter("FFExporter"));
  const auto need = [](bool done) {
    if (!done) ThrowPending("Can't encode the film");
  };
  // Stops at the first step that fails. The profile is set before the stream is opened, and the
  // muxer is asked for after both.
  need(exporter && exporter->SetProfile(profile) && exporter->OpenStream(target));
  exporter->SetKeyFrames(keyTimes.data(), static_cast<unsigned>(keyTimes.size()));
  IEncodingMuxer* muxer = exporter->GetEncodingMuxer();
  muxer->SetThreadCount(threads);
  if (isMenu) muxer->SetLookAhead(1800);
  need(muxer->BeginWriting());

  double soundMs = 0, pictureMs = 0;
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  // Asks for whichever has got less far, sound first when they are level, so that the two reach
  // the muxer closely interleaved.
  while (source->ReadFrame(&sound, &picture, nullptr, soundMs <= pictureMs ? dtAudio : dtVideo)) {
    if (sound) {
      // Where this sound ends, not where it starts: 1152 samples at 48000 Hz add 24 ms.
      soundMs = static_cast<double>(sound->GetTimeStamp()) / audioTicksPerMs +
                1000.0 * sound->GetSamplesCount() / sound->GetSampleRate();
      need(muxer->WriteAudio(1, sound));
    }
    if (picture) {
      // The end of the picture with its repeats: at 1000 ms, with a duration of 40 and a count of
      // 2, it is 1080.
      pictureMs =
          picture->GetTimeStamp() + double{1} * picture->GetDuration() * picture->GetDuplicatedCount(nullptr);
      need(muxer->WriteVideo(0, picture));
    }
    progress(pictureMs);
  }
  // ReadFrame also returns false when reading fails, so a film that broke off is told from a
  // finished one here.
  if (!source->Eof()) ThrowPending("The timeline " + timeline + " can't be read to its end");
  if (pictureMs == 0) Throw(e_MissingStream, "The timeline " + timeline + " has no pictures");
  need(muxer->EndWriting());
  unsigned pictures = 0, sounds = 0;
  // Stream 0 has the pictures and 1 the sound, as in the writes above.
  muxer->GetWritten(0, nullptr, &pictures);
  muxer->GetWritten(1, nullptr, &sounds);
  need(exporter->Close());
  return {double{1} * source->GetDuration(), double{1} * pictures, double{1} * sounds};
}
