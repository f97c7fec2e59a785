/*
 * Turns a profile into the plan that the writer follows, either from its one video and one audio
 * part or from its lists of streams and chapters. Tracks to be encoded are fitted to their encoder
 * on the way.
 */
#include "media/export/FilmPlan.h"

#include "media/export/EncoderFit.h"
#include "media/export/StudioCodecs.h"

namespace AVBased {

namespace {

STrackPlan Plan(const SStreamParams& wanted) {
  STrackPlan track{wanted, "", false, nullptr};
  // Before the fitting, which looks up the encoder by track.codec and tries to open it with
  // track.options.
  if (track.type == stVideo && !track.remux) ResolveStudioCodec(track);
  if (!track.remux) FitToEncoder(track);
  return track;
}

}  // namespace

SFilmPlan PlanFilm(IProfile* profile) {
  SFilmPlan plan;
  const int kind = profile->GetFormatParam()->GetKind();
  if (IVideoParam* video = profile->GetVideoParam(); video && kind != okAudioOnly) {
    ICustomParam* custom = profile->GetCustomParam();
    // Pictures come first; a track's place in the plan is the number that frames are later written
    // under.
    plan.tracks.push_back(Plan(ReadStream(video)));
    plan.tracks.back().keepsTimes = custom && custom->GetInteger("remux") == rxAccurateTrim;
  }
  if (IAudioParam* audio = profile->GetAudioParam(); audio && kind != okVideoOnly)
    plan.tracks.push_back(Plan(ReadStream(audio)));
  return plan;
}

SFilmPlan PlanStreams(IProfile* profile) {
  SFilmPlan plan;
  // Throws for a profile without the custom element, as there would be nothing to list.
  ITixmlNode* custom = NotNull(CustomElementOf(profile));
  for (ITixmlNode* stream : ChildrenOf(custom->FirstChild(streamListName)))
    plan.tracks.push_back(Plan(ReadStream(stream)));
  for (ITixmlNode* chapter : ChildrenOf(custom->FirstChild(chapterListName)))
    plan.chapters.push_back(ReadChapter(chapter));
  return plan;
}

}  // namespace AVBased
