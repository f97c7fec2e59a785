#pragma once

#include <QObject>
#include <QString>
#include <map>
#include <memory>
#include <vector>

#include "platform/IDVDPattern.h"

// Looks for buttons that the menu editor offers. Their records belong to the template store.
class CRZThumbnailBtnStyle {
 public:
  void SetBtnInfo(DiscPattern::SonVideoBtn* button);
  DiscPattern::SonVideoBtn* GetBtnInfo() const { return m_button; }
  QString GetBGFilePath() const { return m_background; }
  QString GetMaskFilePath() const { return m_mask; }

 private:
  DiscPattern::SonVideoBtn* m_button = nullptr;
  QString m_background, m_mask;
};

class CRZSwithBtnStyle {
 public:
  void SetBtnInfo(DiscPattern::SwitchBtn* button);
  DiscPattern::SwitchBtn* GetBtnInfo() const { return m_button; }
  QString GetBGFilePath() const { return m_background; }
  e_ButtonFunction GetBtnFuntion() const { return m_function; }

 private:
  DiscPattern::SwitchBtn* m_button = nullptr;
  QString m_background;
  e_ButtonFunction m_function = e_NoFunction;
};

using SinglePatternIDList_t = std::vector<SinglePatternID>;
using CRZThumbnailBtnStyleList_t = std::vector<CRZThumbnailBtnStyle*>;
using CRZSwithBtnStyleList_t = std::vector<CRZSwithBtnStyle*>;

// The menu templates: which there are, and which is the current one. The user's choice outlives the program.
// Button styles stay this manager's and are valid until it is given another folder.
class CRZMenuStyleMgr : public QObject {
  Q_OBJECT

 public:
  explicit CRZMenuStyleMgr(QObject* parent = nullptr);
  ~CRZMenuStyleMgr() override;

  void SetDVDStyleInterFace(AVBased::IDVDPattern* store) { m_store = store; }  // not owned
  // Reads what the folder holds and chooses the current template, but doesn't load it.
  void SetMenuStylesStorePath(QString folder);

  // Takes only entries of the list handed out here. Never throws; false: the last exception says why. Then an
  // unknown entry leaves no template current, and a broken one is current but not loaded.
  bool LoadStyle(SinglePatternID id);
  bool SwitchToStyle(SinglePatternID id) { return LoadStyle(id); }
  const PatternInfo* GetMenuStyleInfo() const { return m_template; }  // null until one is loaded
  SinglePatternID* getCurMenuStyleID() const { return m_current; }    // null: there is none

  SinglePatternIDList_t getMenuStyleList() const { return m_templates; }
  SinglePatternID* GetStyleInfoByGUID(QString id);  // null: not in the list
  CRZThumbnailBtnStyleList_t GetThumbnailBtnStyles() const;
  CRZSwithBtnStyleList_t GetSwitchBtnStyles(e_ButtonFunction function) const;  // for turning pages

 public slots:
  void slot_queryStyleList() { emit signal_refreshStyleList(m_templates); }
  void slot_queryCurStyle(SinglePatternID** current) { *current = m_current; }
  void slot_switchStyle(const SinglePatternID& id) { LoadStyle(id); }
  void slot_queryThumbnailBtnStyleList(CRZThumbnailBtnStyleList_t& styles) {
    styles = GetThumbnailBtnStyles();
  }
  void slot_querySwitchBtnStyleList(CRZSwithBtnStyleList_t& styles, e_ButtonFunction function);

 signals:
  void signal_refreshStyleList(SinglePatternIDList_t templates);
  void signal_MenuStyleChanged();  // both, whenever a template was loaded
  void signal_MenuStyleChanged(SinglePatternID* current);

 private:
  void ReadButtonStyles();

  AVBased::IDVDPattern* m_store = nullptr;
  SinglePatternIDList_t m_templates;
  SinglePatternID* m_current = nullptr;
  const PatternInfo* m_template = nullptr;
  std::vector<std::unique_ptr<CRZThumbnailBtnStyle>> m_thumbnailStyles;
  std::map<e_ButtonFunction, std::vector<std::unique_ptr<CRZSwithBtnStyle>>> m_switchStyles;
};
