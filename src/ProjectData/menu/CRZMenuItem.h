#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "ProjectData/menu/CRZMenuBGFrame.h"
#include "ProjectData/menu/CRZMenuBGMusic.h"
#include "ProjectData/menu/CRZMenuContentNode.h"
#include "ProjectData/menu/CRZMenuMovie.h"
#include "ProjectData/menu/CRZMenuVisibleElem.h"

class CRZMenuButtonFGPic;
class CRZMenuButtonPictures;

enum MenuType { e_MainMenu = 0, e_TitleMenu = 1, e_ChapterMenu = 2, e_InstructionMenu = 3 };

// A page of the disc's menu: what lies on it, the titles or chapters that it stands for, and the timelines
// and highlight pictures that the disc gets of it. Edits write nothing; whoever plays the page or hands it
// over has it written first.
// Lists: an index below 0 means the last entry, and null that there is none.
// RestoreFiles is in PageFiles.cpp, UpdateQvlFile in PageTimeline.cpp, what concerns the highlights in
// PageHighlights.cpp, and all else in CRZMenuItem.cpp.
class CRZMenuItem {
 public:
  enum AnimationType { e_NoAnimation = 0, e_TemplateAnimation = 1 };
  static constexpr CBaseTime loopLength = 30, introLength = 3;

  CRZMenuItem(MenuType type, AVBased::IAVManager* manager);
  ~CRZMenuItem();
  CRZMenuItem(const CRZMenuItem&) = delete;
  CRZMenuItem& operator=(const CRZMenuItem&) = delete;

  MenuType GetMenuType() const { return m_type; }
  QString GetMenuName() const { return m_name; }
  void SetMenuName(QString name) { m_name = name; }
  DVDFrameRatio GetDVDFrameRatio() const { return m_ratio; }
  void SetDVDFrameRatio(DVDFrameRatio ratio) { m_ratio = ratio; }
  QSize GetPageSize() const;  // in page units, which are the movie's pixels
  int GetMaxContentCount() const { return m_capacity; }
  void SetMaxContentCount(int count) { m_capacity = count; }
  QString GetMenuEffectName() const { return m_effect; }  // the video filter for what thumbnails show
  void SetMenuEffectName(QString name) { m_effect = name; }

  CRZMenuBGFrame* GetBGFrame() { return &m_background; }
  const CRZMenuBGFrame* GetBGFrame() const { return &m_background; }
  CRZMenuBGMusic* GetBGMusic() { return &m_music; }
  const CRZMenuBGMusic* GetBGMusic() const { return &m_music; }
  CRZMenuMovie* GetMovie() { return &m_movie; }

  // The intro. Its file, which plays behind the entrances, is told before it is switched on. Where the user
  // has chosen the background, that plays instead.
  void SetAnimationType(AnimationType type) { m_animationType = type; }
  QString GetAnimationFile() const { return m_animationFile; }
  void SetAnimationFile(QString path) { m_animationFile = path; }
  e_FileMode GetOrgAnimationFileMode() const { return m_animationFileMode; }
  void SetOrgAnimationFileMode(e_FileMode mode) { m_animationFileMode = mode; }
  void SetAnimationMaskFile(QString path) { m_animationMask = path; }
  bool GetHasAnimation() const { return m_animation != nullptr; }
  void SetHasAnimation(bool on);
  CRZMenuAnimation* GetAnimation() { return m_animation.get(); }  // null: there is none
  CBaseTime GetTotalDuration() const;

  // What lies on the page, in the order of adding. The page owns it.
  void AddVisibleElem(CRZMenuVisibleElem* elem);
  // False: it isn't there. The element lives on as long as the page, for whoever still shows it.
  bool RemoveVisiblElem(const CRZMenuVisibleElem* elem);
  // Puts a removed element back as it was. Null: none of them is wanted.
  CRZMenuVisibleElem* RestoreVisibleElem(const std::function<bool(const CRZMenuVisibleElem*)>& wanted);
  std::vector<CRZMenuVisibleElem*> GetVisibleElems(CRZMenuVisibleElem::ElemTypes types) const;
  void UpdateVisibleElemsLayer();  // deals the layers anew, kind by kind

  // The titles or chapters that the page stands for.
  void AddContentNode(CRZMenuContentNode* node);                     // the page's from now on
  std::unique_ptr<CRZMenuContentNode> RemoveContentNode(int index);  // its view element stays on the page
  int GetContentNodeCount() const { return static_cast<int>(m_nodes.size()); }
  CRZMenuContentNode* GetContentNode(int index) const;
  int IndexOfContentNode(const CRZMenuContentNode* node) const;  // -1: it isn't there
  CRZMenuContentNode* GetContentNodeByName(QString name) const;
  CRZMenuContentNode* GetContentNodeByViewElem(const CRZMenuVisibleElem* elem) const;

  // Makes again what was lost of the files that hold the user's background and thumbnails. Returns the first
  // film or picture that is needed for that but is gone, too. Throws when one can't be written.
  QString RestoreFiles();
  // Writes the page's timelines as the page is now. Throws when that fails. When a file of the user's or of
  // the template is gone, the page is written without it and then thrown about: it can still be shown.
  // Whoever plays the page meanwhile can go on with it as it was.
  void UpdateQvlFile();

  // The highlights of all buttons in one state, as they lie in a frame that is as wide as the page.
  using ButtonState = CRZMenuButtonFGPic* (CRZMenuButtonPictures::*)();
  QImage DrawHighlights(ButtonState state, QSize frame) const;
  // Draws them in the frame of the disc. Throws when that fails.
  void UpdateButtonsFGPicFile(int width, int height);
  QString GetButtonsNormalFGPicFile() const { return m_normalPicture.Path(); }
  QString GetButtonsHoverFGPicFile() const { return m_hoverPicture.Path(); }
  QString GetButtonsDownFGPicFile() const { return m_downPicture.Path(); }

 private:
  const MenuType m_type;
  AVBased::IAVManager* const m_manager;
  QString m_name, m_effect;
  DVDFrameRatio m_ratio = e_Ratio4x3;
  int m_capacity = 0;

  CRZMenuBGFrame m_background;
  CRZMenuBGMusic m_music;
  std::vector<std::unique_ptr<CRZMenuVisibleElem>> m_elems, m_removedElems;
  int m_nextLayer = 0;
  std::vector<std::unique_ptr<CRZMenuContentNode>> m_nodes;

  AnimationType m_animationType = e_NoAnimation;
  e_FileMode m_animationFileMode = e_NoFile;
  QString m_animationFile, m_animationMask;
  CRZMenuMovie m_movie;
  std::unique_ptr<CRZMenuAnimation> m_animation;
  CItemFile m_normalPicture{".png"}, m_hoverPicture{".png"}, m_downPicture{".png"};
};
