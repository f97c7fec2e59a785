/*
 * Shows how long the chosen picture stays and how it gives way, and writes the user's changes into
 * it at once. Signals then let the list, the music and the playback follow. Show fills the boxes
 * with their signals blocked, so showing a picture changes nothing in it.
 */
#include "SourceDataWidget/slideshow/CSlideTiming.h"

#include "ProjectData/CRZPicGroupItem.h"
#include "ui_VRZSlideShowEditDlg.h"

CSlideTiming::CSlideTiming(const Ui_VRZSlideShowEditDlg& form) : m_form(form) {
  // The entries carry the effect as data and get their names in Retranslate, so a new effect needs
  // a name there. The loop counts on enum values without gaps.
  for (int effect = e_NoTransition; effect <= e_Shutter; ++effect) form.cbxEffect->addItem({}, effect);
  form.sbDuration->setMinimum(1);
  form.sbTrDuration->setMinimum(1);

  connect(form.sbDuration, &QSpinBox::valueChanged, this, &CSlideTiming::SetDuration);
  connect(form.sbTrDuration, &QSpinBox::valueChanged, this, &CSlideTiming::SetTransitionDuration);
  // activated comes from the user's choice and not from setCurrentIndex, so Fill starts no
  // transition.
  connect(form.cbxEffect, &QComboBox::activated, this, &CSlideTiming::SetTransition);
  connect(form.btnDefault, &QAbstractButton::clicked, this, [this] {
    if (m_picture) TakeOver(CRZPicItem(), {m_picture});
  });
  connect(form.btnEffectApply, &QAbstractButton::clicked, this, [this] {
    if (m_picture) TakeOver(*m_picture, m_slideshow->GetPicItems());
  });
}

void CSlideTiming::Retranslate() {
  const std::pair<SlideShowEffectType, QString> names[] = {
      {e_NoTransition, tr("none", "无")},     {e_Fade, tr("fade", "淡入淡出")},
      {e_LeftRightMove, tr("move", "移动")},  {e_Roll, tr("roll", "卷轴")},
      {e_Clock, tr("clock", "时钟")},         {e_Turn, tr("turn", "翻转")},
      {e_CloseDoor, tr("closedoor", "关门")}, {e_Shutter, tr("shutter", "百叶窗")}};
  for (const auto& [effect, name] : names)
    m_form.cbxEffect->setItemText(m_form.cbxEffect->findData(int{effect}), name);
}

void CSlideTiming::Show(CRZPicGroupItem* slideshow, CRZPicItem* picture) {
  // A number still being typed belongs to the picture before. It must be taken while m_picture
  // points there, and that picture must still exist.
  TakeTypedTimes();
  m_slideshow = slideshow;
  m_picture = picture;
  if (picture) Fill();
}

void CSlideTiming::TakeTypedTimes() {
  m_form.sbDuration->interpretText();
  m_form.sbTrDuration->interpretText();
}

void CSlideTiming::Fill() {
  // Unblocked, a stay of 2500 ms, shown as 2, would be written back as 2 s.
  const QSignalBlocker quiet(m_form.sbDuration), quietToo(m_form.sbTrDuration);
  m_form.sbDuration->setValue(m_picture->GetDuration().ToMillisecond() / 1000);
  m_form.sbTrDuration->setValue(m_picture->GetTransitionDuation().ToMillisecond() / 1000);
  m_form.cbxEffect->setCurrentIndex(m_form.cbxEffect->findData(int{m_picture->GetTransitionEffect()}));
}

void CSlideTiming::SetDuration(int seconds) {
  if (!m_picture || m_picture->GetDuration() == seconds) return;
  // Cutting a stay of 5 s to 2 with a transition of 3 sets the transition's box to 2. That runs
  // SetTransitionDuration, so the transition is short enough before the stay shrinks.
  if (m_form.sbTrDuration->value() > seconds) m_form.sbTrDuration->setValue(seconds);
  m_picture->SetDuaration(seconds);
  LengthChanged();
}

void CSlideTiming::SetTransitionDuration(int seconds) {
  if (!m_picture) return;
  m_picture->SetTransitionDuation(std::min(seconds, m_form.sbDuration->value()));
  // For 4 s typed on a stay of 3 the picture gets 3, and Fill puts 3 back into the box.
  if (seconds > m_form.sbDuration->value()) Fill();
  emit signal_TimesChanged();
}

void CSlideTiming::SetTransition() {
  if (!m_picture) return;
  m_picture->SetTransitionEffect(static_cast<SlideShowEffectType>(m_form.cbxEffect->currentData().toInt()));
  if (m_picture->GetTransitionEffect() != e_NoTransition) emit signal_TransitionChosen();
}

void CSlideTiming::TakeOver(const CRZPicItem& model, const std::vector<CRZPicItem*>& pictures) {
  for (CRZPicItem* picture : pictures) {
    picture->SetDuaration(model.GetDuration());
    picture->SetTransitionDuation(model.GetTransitionDuation());
    picture->SetTransitionEffect(model.GetTransitionEffect());
  }
  // Fill needs m_picture, which both callers have checked.
  Fill();
  LengthChanged();
}

void CSlideTiming::LengthChanged() {
  // The duration is brought up to date before the signals, as the music is fitted to it by a
  // listener.
  m_slideshow->UpdateDuration();
  emit signal_LengthChanged();
  emit signal_TimesChanged();
}
