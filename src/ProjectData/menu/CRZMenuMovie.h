#pragma once

#include "ProjectData/CItemFile.h"
#include "ProjectData/ItemInterfaces.h"
#include "platform/Owned.h"

class CRZMenuItem;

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
  void FreeAVSource() override { m_source.reset(); }
  bool NeedUpdateSource() override { return !m_source || m_rewritten; }  // a loop goes on with the same one
  bool UpdateAVSource() override;
  void SetAVManager(AVBased::IAVManager* manager) override { m_manager = manager; }

  QString GetQvlFilePath() const { return m_qvl.Path(); }
  void Rewritten() { m_rewritten = true; }  // there is another timeline at that path

 protected:
  CRZMenuPlayItem(const CRZMenuItem* page, const CBaseTime& duration, AVBased::IAVManager* manager)
      : m_page(page), m_duration(duration), m_manager(manager) {}
  ~CRZMenuPlayItem() = default;

 private:
  const CRZMenuItem* m_page;
  const CBaseTime m_duration;
  AVBased::IAVManager* m_manager;
  CItemFile m_qvl{".qvl"};
  Owned<AVBased::IAVSource> m_source;
  bool m_rewritten = false;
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
