#pragma once

#include <deque>
#include <memory>

#include "ProjectData/CItemFile.h"
#include "ProjectData/ItemInterfaces.h"
#include "platform/Owned.h"

class CRZMenuItem;

// What was drawn or written for a timeline, which names it.
using PageParts = std::deque<CItemFile>;

// Plays a timeline that a page has written of itself. Nothing is edited on the way.
class CRZMenuPlayItem : public IRZPlaySourceItem {
 public:
  QString GetThumbnailPicPath() const override;  // the background's
  unsigned GetPixelWidth() override;
  unsigned GetPixelHeight() override;
  unsigned GetViewWidth() override { return GetPixelWidth(); }
  unsigned GetViewHeight() override { return GetPixelHeight(); }
  void* GetInterFace(const char*) override { return nullptr; }
  CBaseTime GetDuration() const override { return m_duration; }

  AVBased::IAVSource* GetAVSourse() const override { return m_source.get(); }
  void FreeAVSource() override;
  bool NeedUpdateSource() override {
    return !m_source || m_played != m_written;
  }  // a loop goes on with the same one
  bool UpdateAVSource() override;
  void SetAVManager(AVBased::IAVManager* manager) override { m_manager = manager; }

  QString GetQvlFilePath() const { return m_qvl.Path(); }
  // There is another timeline at that path. The parts of the old one stay as long as a source plays it.
  void Rewritten(std::shared_ptr<const PageParts> parts) { m_written = std::move(parts); }

 protected:
  CRZMenuPlayItem(const CRZMenuItem* page, const CBaseTime& duration, AVBased::IAVManager* manager)
      : m_page(page), m_duration(duration), m_manager(manager) {}
  ~CRZMenuPlayItem() = default;

 private:
  const CRZMenuItem* m_page;
  const CBaseTime m_duration;
  AVBased::IAVManager* m_manager;
  CItemFile m_qvl{".qvl"};
  std::shared_ptr<const PageParts> m_written, m_played;
  Owned<AVBased::IAVSource> m_source;
};

// The page with everything in its place, again and again.
class CRZMenuMovie final : public CRZMenuPlayItem {
 public:
  CRZMenuMovie(const CRZMenuItem* page, AVBased::IAVManager* manager);
};

// The page's intro, which brings everything into its place.
class CRZMenuAnimation final : public CRZMenuPlayItem {
 public:
  CRZMenuAnimation(const CRZMenuItem* page, AVBased::IAVManager* manager);
};
