/*
 * Builds the texts that player controls show, and attaches tool tips to them. A tip that has to
 * keep up with its control is a small object that filters the control's events and belongs to it
 * as a child. Both the volume tip and outside event filters show theirs through ShowTipAtPointer.
 */
#include "Preview/transport/Captions.h"

#include <QCoreApplication>
#include <QSinglePointEvent>
#include <QToolTip>

#include "QtBased/DevUtils/Formatting.h"

QString TimeText(const CBaseTime& time) {
  return QString::fromStdString(CBaseTimeFormat::BaseTimeToStrHH_MM_SS(time));
}

QString PreciseTimeText(const CBaseTime& time) {
  return QString::fromStdString(CBaseTimeFormat::BaseTimeToStrHH_MM_SS_MS(time));
}

QString TimeText(const CBaseTime& position, const CBaseTime& length) {
  return TimeText(position) + "/" + TimeText(length);
}

QString PreciseTimeText(const CBaseTime& position, const CBaseTime& length) {
  return PreciseTimeText(position) + "/" + PreciseTimeText(length);
}

QString PlayOrPauseText(bool playing) {
  // The third argument is Qt's disambiguation for the lookup, not a text to be shown.
  return playing ? QCoreApplication::translate("Player", "Pause", "暂停")
                 : QCoreApplication::translate("Player", "Play", "播放");
}

namespace {

class CPlayTip final : public QObject {
 public:
  // Being a child of the button, it is deleted with it, so nobody has to keep the pointer.
  explicit CPlayTip(QAbstractButton* button) : QObject(button), m_button(button) {
    connect(button, &QAbstractButton::toggled, this, &CPlayTip::Write);
    button->installEventFilter(this);
    Write();
  }

 private:
  // A window hears of a new language before its controls do, so this comes after the form's own text.
  bool eventFilter(QObject*, QEvent* event) override {
    // The event is only listened to: returning false lets the button handle it as well.
    if (event->type() == QEvent::LanguageChange) Write();
    return false;
  }
  void Write() { m_button->setToolTip(PlayOrPauseText(m_button->isChecked())); }

  QAbstractButton* const m_button;
};

class CVolumeTip final : public QObject {
 public:
  CVolumeTip(QWidget* control, const QAbstractSlider* slider) : QObject(control), m_slider(slider) {
    control->setMouseTracking(true);
    control->installEventFilter(this);
  }

 private:
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (!event->isSinglePointEvent()) return false;
    // The control gets the event here, ahead of its normal turn. Returning true for a handled one
    // keeps it from arriving twice.
    const bool handled = watched->event(event);  // first, since it may change what the tip tells
    ShowTipAtPointer(static_cast<QWidget*>(watched), event, [this](QPointF) {
      // The slider's position follows the handle even where tracking is off and the value lags
      // behind.
      return QCoreApplication::translate("Player", "Volume:", "音量：") +
             QString::number(m_slider->sliderPosition());
    });
    return handled;
  }

  const QAbstractSlider* const m_slider;
};

}  // namespace

void TellPlayOrPause(QAbstractButton* button) { new CPlayTip(button); }
void TellVolume(QWidget* control, const QAbstractSlider* slider) { new CVolumeTip(control, slider); }

void ShowTipAtPointer(QWidget* control, const QEvent* event, const std::function<QString(QPointF)>& text) {
  const QEvent::Type type = event->type();
  // This check must come before the cast below: these three types are single-point events, while a
  // filter is handed all kinds.
  if (type != QEvent::MouseButtonPress && type != QEvent::MouseMove && type != QEvent::Wheel) return;
  if (!control->isEnabled()) return;
  const auto* pointer = static_cast<const QSinglePointEvent*>(event);
  // While a button is held, moves still arrive from outside the control, and there the empty text
  // hides the tip.
  const bool inside = control->rect().contains(pointer->position().toPoint());
  // Without a text it goes.
  QToolTip::showText(pointer->globalPosition().toPoint(), inside ? text(pointer->position()) : QString(),
                     control);
}
