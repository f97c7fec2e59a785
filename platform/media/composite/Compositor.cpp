/*
 * Draws clips over the frames of a film, the lowest zIndex first. Callers add clips and effects
 * and address them by number; for each frame Apply picks the clips on screen, prepares their
 * pictures, the films among them side by side, and then draws them one after another on its own
 * thread. The settings and the clips' infos are looked at anew for each frame.
 */
#include <algorithm>
#include <map>
#include <memory>
#include <string_view>

#include "KavroBased/service/Guard.h"
#include "frame/Slices.h"
#include "media/NestedSource.h"
#include "media/composite/Clip.h"
#include "media/filters/Failures.h"
#include "media/filters/VideoFilter.h"
#include "platform/IAVComposite.h"
#include "platform/IAVManager.h"

namespace AVBased {

namespace {

constexpr std::chrono::milliseconds unnoticedWait(60);

class Compositor final : public VideoFilter, public IAVComposite, public IAVCompositeClipEffect {
 public:
  explicit Compositor(IAVManager* manager) : manager_(manager) {}

  // Decoders take a while to end, so they do it side by side.
  ~Compositor() override {
    // Stills stay behind in clips_ and go with the map. Each slice is one film, and setting its
    // pointer to null is what ends it.
    std::vector<std::unique_ptr<Clip>> films;
    for (auto& [id, clip] : clips_)
      if (!clip->IsStill()) films.push_back(std::move(clip));
    InSlices(static_cast<int>(films.size()), 1,
             [&](int first, int last) { std::fill(films.begin() + first, films.begin() + last, nullptr); });
  }

  void* GetInterface(const char* name) override {
    const std::string_view asked = name ? name : "";
    // Each interface is a base with its own address within the object, so the cast has to come
    // before the pointer becomes a void one.
    if (asked == "IAVComposite") return static_cast<IAVComposite*>(this);
    if (asked == "IAVCompositeClipEffect") return static_cast<IAVCompositeClipEffect*>(this);
    return nullptr;
  }

  // A frame that may be changed is drawn into and returned.
  IRawVideoFrame* ProcessFrame(const Placement* placement, int ms, IRawVideoFrame* frame) override {
    if (!frame || !frame->CanBeModified()) return VideoFilter::ProcessFrame(placement, ms, frame);
    return ProcessFrameInPlace(placement, ms, frame) ? frame : nullptr;
  }

  int AddClip(const char* url, const tagClipInfo* info) override {
    return Guard(-1, [&] {
      // The number is used up only after the clip was made, so one that throws leaves no gap.
      // Numbers of removed clips aren't given again: after adding 0 and 1 and removing 1, the next
      // is 2.
      clips_.emplace(nextId_, std::make_unique<Clip>(manager_, NotNull(url), *NotNull(info)));
      return nextId_++;
    });
  }

  void RemoveClip(int id) override { clips_.erase(id); }

  IAVSource* GetClipSource(int id) override {
    const Clip* clip = Find(id);
    return clip ? clip->GetSource() : nullptr;
  }

  bool GetClipInfo(int id, tagClipInfo* info) override {
    const Clip* clip = Find(id);
    if (clip && info) *info = clip->info;
    return clip && info;
  }

  bool SetClipInfo(int id, const tagClipInfo* info) override {
    Clip* clip = Find(id);
    // Replaced as a whole: to change one field, start from what GetClipInfo gives.
    if (clip && info) clip->info = *info;
    return clip && info;
  }

  void RefreshClip(int id) override {
    if (Clip* clip = Find(id)) clip->Refresh();
  }

  int AddEffect(int id, const char* name, int start, int duration) override {
    Clip* clip = Find(id);
    // An unknown clip leaves the filter null too, so the one test below covers both cases.
    Owned<IVideoFilter> filter(clip ? manager_->CreateVideoFilter(name) : nullptr);
    if (!filter || filter->GetKind() != videoEffectKind) return -1;
    clip->effects.push_back({start, duration, std::move(filter)});
    clip->Forget();
    // The place in the list is the number that GetEffect takes; effects are only appended here, so
    // it doesn't shift.
    return static_cast<int>(clip->effects.size()) - 1;
  }

  IVideoFilter* GetEffect(int id, int effect) override {
    Clip* clip = Find(id);
    if (clip) clip->Forget();  // it is fetched to be given parameters
    const bool known = clip && effect >= 0 && effect < static_cast<int>(clip->effects.size());
    return known ? clip->effects[static_cast<size_t>(effect)].filter.get() : nullptr;
  }

  bool FollowsTheTime() const override { return true; }

 private:
  void Apply(IRawVideoFrame* frame, int ms, const Placement& placement) override {
    std::vector<Clip*> visible, films;
    for (const auto& [id, clip] : clips_)
      if (clip->IsOnScreen(ms)) visible.push_back(clip.get());
    // Stable, and clips_ runs by rising number: of two clips with the same zIndex the one added
    // later is drawn later, over the other.
    std::stable_sort(visible.begin(), visible.end(),
                     [](const Clip* a, const Clip* b) { return a->info.zIndex < b->info.zIndex; });

    Failures failures;
    std::optional<CErrand::Deadline> patience;
    // One point in time for the whole frame, not a wait for each film: what the stills below take
    // is gone from the films' patience as well.
    if (live_) patience = std::chrono::steady_clock::now() + unnoticedWait;
    // A failure is kept, so that the other clips are still prepared and drawn; it is thrown only
    // at the end of Apply.
    const auto prepare = [&](Clip* clip) { failures.Keep([&] { clip->Prepare(ms, patience); }); };
    for (Clip* clip : visible)
      if (clip->IsStill())
        prepare(clip);
      else
        films.push_back(clip);
    // A menu shows several films at once; each is decoded on a processor of its own.
    CNestingLevel level;
    InSlices(static_cast<int>(films.size()), 1, [&](int first, int last) {
      for (int i = first; i < last; ++i) level.Run([&] { prepare(films[static_cast<size_t>(i)]); });
    });
    // Measured once, before the first clip is drawn, as drawing may change what the borders look
    // like.
    const QRect room = keepsBorders_ ? GetRoomInsideBorders(frame) : QRect();
    for (const Clip* clip : visible) clip->Draw(frame, ms, {placement.x, placement.y}, room);
    failures.Throw();
  }

  // "usemultithreaddecode" 0: the films that were added, and not read yet, are decoded on one thread each.
  void Set(std::string_view name, const char* value) override {
    if (name == "keep_borders") keepsBorders_ = std::string_view(value) == "1";
    if (name == "live") live_ = std::string_view(value) == "1";
    if (name != "usemultithreaddecode" || std::string_view(value) != "0") return;
    for (const auto& [id, clip] : clips_)
      if (void* properties = clip->GetSource()->GetInterface("IAVSourceSetProperty"))
        static_cast<IAVSourcePropertySet*>(properties)->SetProperty(spMultiThreadedDecoding, 0);
  }

  Clip* Find(int id) const {
    const auto found = clips_.find(id);
    return found == clips_.end() ? nullptr : found->second.get();
  }

  IAVManager* manager_;
  std::map<int, std::unique_ptr<Clip>> clips_;  // in the order of adding
  int nextId_ = 0;
  bool keepsBorders_ = false;  // nothing is drawn onto the frame's black borders
  bool live_ = false;          // somebody is watching: films with a stand-in may come late
};

// Each call of the function makes a compositor with clips and numbers of its own.
const Offer<IVideoFilter> offer("VideoComposite",
                                [](IAVManager* manager) -> IVideoFilter* { return new Compositor(manager); });

}  // namespace

}  // namespace AVBased
