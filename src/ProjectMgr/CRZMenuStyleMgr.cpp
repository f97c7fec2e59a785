/*
 * Finds the menu templates in a folder, settles which one is current, loads it on request and
 * wraps the store's button records as styles for the editor. The store has to be set before the
 * folder, since the folder is read through it. The current template is a pointer into the list of
 * templates, so both change together. Choosing a folder only selects a template; LoadStyle fetches
 * its contents and tells the listeners.
 */
#include "ProjectMgr/CRZMenuStyleMgr.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "ProjectData/ListHelpers.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"

// Keeps the address of the record, so the record has to outlive the style; the paths are converted
// to strings of their own.
void CRZThumbnailBtnStyle::SetBtnInfo(DiscPattern::SonVideoBtn* button) {
  m_button = button;
  m_background = QString::fromUtf8(button->bg);
  m_mask = QString::fromUtf8(button->mask);
}

void CRZSwithBtnStyle::SetBtnInfo(DiscPattern::SwitchBtn* button) {
  m_button = button;
  m_background = QString::fromUtf8(button->bg);
  m_function = button->function;
}

CRZMenuStyleMgr::CRZMenuStyleMgr(QObject* parent) : QObject(parent) {
  // Creates an empty list for each of the four functions. These keys later decide which switch
  // buttons are taken in and which queries are answered.
  for (const auto function : {e_PreviousPage, e_NextPage, e_UpOneLevel, e_FirstPage})
    m_switchStyles[function];
}

CRZMenuStyleMgr::~CRZMenuStyleMgr() {
  // With no current template the stored choice stays as it is.
  if (m_current)
    CAppVariableInfo::GetInstance()->SetInfoValue(VARIABLE_INFO_MENU_TEMPALTE_ID, QString(m_current->id));
}

// ---- Templates

void CRZMenuStyleMgr::SetMenuStylesStorePath(QString folder) {
  m_store->SetFolder(folder.toUtf8());
  const PatternIDList* found = m_store->GetList();
  // Assigning the list invalidates pointers into it, so the current one is dropped first. A
  // listener that asks during the signal gets null.
  m_current = nullptr;
  m_templates.assign(found->items, found->items + found->count);
  emit signal_refreshStyleList(m_templates);
  ReadButtonStyles();

  auto* settings = CAppVariableInfo::GetInstance();
  // Tries the stored id, then the default one, then the first entry. If the setting names X and
  // the folder has A and B, a default of B gives B, and a default of C gives A. A fallback is
  // stored at once; an empty folder leaves the setting alone.
  m_current = GetStyleInfoByGUID(settings->GetInfoValue(VARIABLE_INFO_MENU_TEMPALTE_ID).toString());
  if (m_current || m_templates.empty()) return;
  m_current = GetStyleInfoByGUID(settings->GetInfoDefaultValue(VARIABLE_INFO_MENU_TEMPALTE_ID).toString());
  if (!m_current) m_current = &m_templates.front();
  settings->SetInfoValue(VARIABLE_INFO_MENU_TEMPALTE_ID, QString(m_current->id));
}

SinglePatternID* CRZMenuStyleMgr::GetStyleInfoByGUID(QString id) {
  const auto found = std::find_if(m_templates.begin(), m_templates.end(),
                                  [&](const SinglePatternID& one) { return id == one.id; });
  return found == m_templates.end() ? nullptr : &*found;
}

bool CRZMenuStyleMgr::LoadStyle(SinglePatternID id) {
  return Guard(false, [&] {
    const auto found = std::find_if(m_templates.begin(), m_templates.end(),
                                    [&](const SinglePatternID& one) { return one.id == id.id; });
    m_current = found == m_templates.end() ? nullptr : &*found;
    // Clears what an earlier failure left, so that a code found after loading comes from this
    // load.
    GetKavroException()->Clear();
    m_template = m_store->Load(NotNull(m_current)->id);
    if (!m_template && GetKavroException()->GetExceptionCode() != 0)
      ThrowPending("");  // what is wrong with it
    NotNull(m_template);
    emit signal_MenuStyleChanged();
    emit signal_MenuStyleChanged(m_current);
    return true;
  });
}

// ---- Button styles

void CRZMenuStyleMgr::ReadButtonStyles() {
  const DiscPattern::Buttons* styles = m_store->GetButtonStyles();
  if (!styles) return;
  m_thumbnailStyles.clear();
  // By reference, because each style keeps the address of the store's own record.
  for (DiscPattern::SonVideoBtn& button : styles->thumbnails)
    m_thumbnailStyles.emplace_back(new CRZThumbnailBtnStyle)->SetBtnInfo(&button);
  // Empties the lists but keeps the keys, without which the loop below would take in no button.
  for (auto& [function, list] : m_switchStyles) list.clear();
  for (DiscPattern::SwitchBtn& button : styles->switches)
    if (const auto list = m_switchStyles.find(button.function); list != m_switchStyles.end())
      list->second.emplace_back(new CRZSwithBtnStyle)->SetBtnInfo(&button);
}

CRZThumbnailBtnStyleList_t CRZMenuStyleMgr::GetThumbnailBtnStyles() const {
  return Pointers(m_thumbnailStyles);
}

CRZSwithBtnStyleList_t CRZMenuStyleMgr::GetSwitchBtnStyles(e_ButtonFunction function) const {
  const auto list = m_switchStyles.find(function);
  return list == m_switchStyles.end() ? CRZSwithBtnStyleList_t() : Pointers(list->second);
}

void CRZMenuStyleMgr::slot_querySwitchBtnStyleList(CRZSwithBtnStyleList_t& styles,
                                                   e_ButtonFunction function) {
  // Another function leaves the caller's list untouched, whereas GetSwitchBtnStyles returns an
  // empty one.
  if (m_switchStyles.count(function)) styles = GetSwitchBtnStyles(function);
}
