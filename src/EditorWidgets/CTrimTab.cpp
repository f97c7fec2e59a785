#include "EditorWidgets/CTrimTab.h"

#include <QTime>

#include "Preview/transport/Captions.h"
#include "ui_VRZVideoEditorDlg.h"

namespace {

double FractionOf(const CRZVideoItem& film, const CBaseTime& time) {
  return film.GetDuration() > 0 ? time.ToSeconds() / film.GetDuration().ToSeconds() : 0;
}

CBaseTime TimeAt(const CRZVideoItem& film, double fraction) {
  return film.GetDuration().ToSeconds() * fraction;
}

// Nobody who goes to the bar's last step means to cut that off.
double SnapToEnd(double fraction) { return 1 - fraction <= 0.0001 ? 1 : fraction; }

QTime Read(const QLineEdit* field) { return QTime::fromString(field->text(), "hh:mm:ss.zzz"); }

void ShowTime(QLineEdit* field, const CBaseTime& time) {
  const QString text = PreciseTimeText(time);
  if (!field->isModified() && field->text() != text) field->setText(text);
}

}  // namespace

CTrimTab::CTrimTab(Ui_VRZVideoEditorDlg& form) : CEditorTab(form) {
  VRZVideoTrimBar* bar = form.trimBar;
  OnEdit(bar, &VRZVideoTrimBar::signal_HandleReleased, [bar](CRZVideoItem& film, bool left) {
    left ? film.SetTrimStartPoint(TimeAt(film, bar->GetTrimStartPercent()))
         : film.SetTrimEndPoint(TimeAt(film, SnapToEnd(bar->GetTrimEndPercent())));
  });
  const auto played = [bar](const CRZVideoItem& film) {
    return TimeAt(film, static_cast<double>(bar->sliderPosition()) / bar->maximum());
  };
  OnClick(form.btnTrimStart, [played](CRZVideoItem& film) { film.SetTrimStartPoint(played(film)); });
  OnClick(form.btnTrimEnd, [played](CRZVideoItem& film) { film.SetTrimEndPoint(played(film)); });

  const auto types = [this](QLineEdit* field, QAbstractButton* set, Point point) {
    connect(field, &QLineEdit::editingFinished, this, [=, this] { TakeTyped(field, point); });
    connect(set, &QAbstractButton::clicked, this, [=, this] {
      field->clearFocus();
      TakeTyped(field, point);
    });
  };
  types(form.edtTrimStart, form.btnTrimStartSet, e_Start);
  types(form.edtTrimEnd, form.btnTrimEndSet, e_End);

  OnClick(form.btnResetTrim, [this](CRZVideoItem& film) {
    film.SetTrimStartPoint(0);
    film.SetTrimEndPoint(film.GetDuration());
    Prepare(film);
  });
}

void CTrimTab::TakeTyped(QLineEdit* field, Point point) {
  Edit([&](CRZVideoItem& film) {
    if (!Read(field).isValid()) field->undo();
    field->setModified(false);
    const auto get = [&] { return point == e_Start ? film.GetTrimStartPoint() : film.GetTrimEndPoint(); };
    // The text shows whole milliseconds only: as long as it is the same, so is the point.
    if (!Read(field).isValid() || field->text() == PreciseTimeText(get())) return;
    const CBaseTime typed = Read(field).msecsSinceStartOfDay() / 1000.0;
    point == e_Start ? film.SetTrimStartPoint(typed) : film.SetTrimEndPoint(typed);
    emit signal_PointTyped(FractionOf(film, get()));
  });
}

void CTrimTab::Prepare(CRZVideoItem&) {
  m_ui.edtTrimStart->setModified(false);
  m_ui.edtTrimEnd->setModified(false);
}

void CTrimTab::Show(const CRZVideoItem& film) {
  const CBaseTime start = film.GetTrimStartPoint(), end = film.GetTrimEndPoint();
  ShowTime(m_ui.edtTrimStart, start);
  ShowTime(m_ui.edtTrimEnd, end);
  m_ui.lblTrimLengthTime->setText(PreciseTimeText(end - start));

  VRZVideoTrimBar* bar = m_ui.trimBar;
  if (bar->IsLeftSliderMoved() || bar->IsRightSliderMoved()) return;
  bar->TrimReset();  // or each handle would bound the other's new place
  bar->SetTrimEndPercent(SnapToEnd(FractionOf(film, end)));
  bar->SetTrimStartPercent(FractionOf(film, start));
}
