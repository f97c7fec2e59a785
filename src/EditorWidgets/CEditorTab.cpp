/*
 * Carries each user action into the film, shows the film again and then tells the listeners.
 * m_quiet breaks the circle in which setting a control would count as another edit.
 */
#include "EditorWidgets/CEditorTab.h"

#include <QAbstractButton>
#include <QScopedValueRollback>

#include "ui_VRZVideoEditorDlg.h"

void CEditorTab::Load(CRZVideoItem* film) {
  m_film = film;
  // New ranges can move a slider, and its signal would otherwise write the previous film's value
  // into this one.
  if (film) Quietly([&] { Prepare(*film); });
  Refresh();
}

void CEditorTab::Refresh() {
  if (m_film) Quietly([this] { Show(*m_film); });
}

void CEditorTab::Quietly(const std::function<void()>& show) {
  // Restores the former value, also when show throws or calls are nested.
  const QScopedValueRollback quiet(m_quiet, true);
  show();
}

void CEditorTab::Edit(const std::function<void(CRZVideoItem&)>& change) {
  if (!m_film || m_quiet) return;
  // A button takes no focus: a number that is still being typed counts before it, not after.
  for (QSpinBox* number : m_ui.tabVideoEdit->findChildren<QSpinBox*>()) number->interpretText();
  change(*m_film);
  Refresh();
  emit signal_Edited();
}

void CEditorTab::OnClick(QAbstractButton* button, const std::function<void(CRZVideoItem&)>& change) {
  connect(button, &QAbstractButton::clicked, this, [this, change] { Edit(change); });
}
