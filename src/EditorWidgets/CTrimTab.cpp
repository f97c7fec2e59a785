/*
 * Sets the start and end of what is kept. Handles, play position and typing all end in Set, and
 * Show carries the film's two points back to the fields, the length and the bar. A field's
 * modified flag marks typed text that has not been taken yet: ShowTime leaves such a field alone,
 * and Set, TakeTyped and Prepare clear the flag.
 */
#include "EditorWidgets/CTrimTab.h"

#include <QTime>

#include "Preview/transport/Captions.h"
#include "QtBased/widgets/CTimeTyping.h"
#include "ui_VRZVideoEditorDlg.h"

namespace {

// A film without duration gives 0 instead of a division by zero.
double FractionOf(const CRZVideoItem& film, const CBaseTime& time) {
  return film.GetDuration() > 0 ? time.ToSeconds() / film.GetDuration().ToSeconds() : 0;
}

CBaseTime TimeAt(const CRZVideoItem& film, double fraction) {
  return film.GetDuration().ToSeconds() * fraction;
}

// Nobody who goes to the bar's last step means to cut that off.
double SnapToEnd(double fraction) { return 1 - fraction <= 0.0001 ? 1 : fraction; }

// Milliseconds are tried first; "00:01:02" fails there and is read by the shorter format. If
// neither fits, the result is an invalid QTime, which TakeTyped checks for.
QTime Read(const QLineEdit* field) {
  const QTime time = QTime::fromString(field->text(), "hh:mm:ss.zzz");
  return time.isValid() ? time : QTime::fromString(field->text(), "hh:mm:ss");
}

// An equal text is not set again, because setText would drop the selection, the undo history and
// the cursor's place.
void ShowTime(QLineEdit* field, const CBaseTime& time) {
  const QString text = PreciseTimeText(time);
  if (!field->isModified() && field->text() != text) field->setText(text);
}

}  // namespace

CTrimTab::CTrimTab(Ui_VRZVideoEditorDlg& form, const std::function<CBaseTime()>& playPosition)
    : CEditorTab(form) {
  VRZVideoTrimBar* bar = form.trimBar;
  // Only the end is snapped: released at 0.99995 of the bar it counts as 1, so the point is the
  // film's full duration.
  OnEdit(bar, &VRZVideoTrimBar::signal_HandleReleased, [this, bar](CRZVideoItem& film, bool left) {
    const double fraction = left ? bar->GetTrimStartPercent() : SnapToEnd(bar->GetTrimEndPercent());
    Set(film, left ? e_Start : e_End, TimeAt(film, fraction));
  });
  const auto controls = [&](Point point, QAbstractButton* setPlayed, QAbstractButton* setTyped) {
    OnClick(setPlayed, [=, this](CRZVideoItem& film) { Set(film, point, playPosition()); });
    new CTimeTyping(Field(point));
    connect(Field(point), &QLineEdit::editingFinished, this, [=, this] { TakeTyped(point); });
    // Losing the focus can itself emit editingFinished and so run TakeTyped; the second run then
    // at most sets the same point again.
    connect(setTyped, &QAbstractButton::clicked, this, [=, this] {
      Field(point)->clearFocus();
      TakeTyped(point);
    });
  };
  controls(e_Start, form.btnTrimStart, form.btnTrimStartSet);
  controls(e_End, form.btnTrimEnd, form.btnTrimEndSet);

  // Prepare clears the modified flags, or a half-typed time would stay in its field in place of
  // the reset point.
  OnClick(form.btnResetTrim, [this](CRZVideoItem& film) {
    film.SetTrimStartPoint(0);
    film.SetTrimEndPoint(film.GetDuration());
    Prepare(film);
  });
}

QLineEdit* CTrimTab::Field(Point point) const {
  return point == e_Start ? m_ui.edtTrimStart : m_ui.edtTrimEnd;
}

void CTrimTab::Set(CRZVideoItem& film, Point point, const CBaseTime& time) {
  Field(point)->setModified(false);
  if (point == e_Start)
    film.SetTrimStartPoint(time);
  else
    film.SetTrimEndPoint(time);
}

void CTrimTab::TakeTyped(Point point) {
  Edit([&](CRZVideoItem& film) {
    QLineEdit* field = Field(point);
    field->setModified(false);  // what is no time gives way to the film's own
    const auto get = [&] { return point == e_Start ? film.GetTrimStartPoint() : film.GetTrimEndPoint(); };
    // The text shows whole milliseconds only: as long as it is the same, so is the point.
    if (!Read(field).isValid() || field->text() == PreciseTimeText(get())) return;
    // The milliseconds become seconds: "00:01:02.500" is 62500, and so 62.5.
    Set(film, point, Read(field).msecsSinceStartOfDay() / 1000.0);
    emit signal_PointTyped(get());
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
  // While a handle is being moved, a refresh must not pull it back; the texts above are still
  // brought up to date.
  if (bar->IsLeftSliderMoved() || bar->IsRightSliderMoved()) return;
  bar->TrimReset();  // or each handle would bound the other's new place
  bar->SetTrimEndPercent(SnapToEnd(FractionOf(film, end)));
  bar->SetTrimStartPercent(FractionOf(film, start));
}
