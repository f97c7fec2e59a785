#include "Preview/transport/CTrimControls.h"

#include <QEvent>
#include <QSignalBlocker>
#include <QTimeEdit>

#include "QtBased/widgets/VRZVideoTrimBar.h"

namespace {

const QTime midnight(0, 0);

// Only what differs is written: anything else would take away what the user is typing.
void ShowSeconds(QTimeEdit* field, const CBaseTime& time, int most) {
  const QSignalBlocker quiet(field);
  const QTime latest = midnight.addSecs(std::min(most, 24 * 3600 - 1));
  const QTime shown = std::min(midnight.addSecs(time.ToMillisecond() / 1000), latest);
  if (field->maximumTime() != latest) field->setTimeRange(midnight, latest);
  if (field->time() != shown) field->setTime(shown);
}

}  // namespace

CTrimControls::CTrimControls(VRZVideoTrimBar* bar, QTimeEdit* start, QTimeEdit* end)
    : m_bar(bar), m_start(start), m_end(end) {
  bar->installEventFilter(this);
  const auto sets = [this](QTimeEdit* field, auto Trimmed::*point) {
    if (!field) return;
    field->setCurrentSection(QTimeEdit::SecondSection);  // what its arrows step
    connect(field, &QTimeEdit::timeChanged, this, [this, point](QTime time) {
      if (m_item) (*m_item.*point)(midnight.secsTo(time));
      Show();
    });
  };
  sets(start, &Trimmed::setStart);
  sets(end, &Trimmed::setEnd);
}

void CTrimControls::SetItem(std::nullptr_t) {
  m_item.reset();
  Show();
}

void CTrimControls::Refresh() {
  if (m_item) {
    const double length = m_item->duration().ToSeconds();
    if (m_bar->IsLeftSliderMoved()) m_item->setStart(length * m_bar->GetTrimStartPercent());
    if (m_bar->IsRightSliderMoved()) m_item->setEnd(length * m_bar->GetTrimEndPercent());
  }
  Show();
}

// A drag may end between two polls, and then the bar no longer says that there was one.
bool CTrimControls::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::MouseButtonRelease) Refresh();
  return false;
}

void CTrimControls::Show() {
  const double length = m_item ? m_item->duration().ToSeconds() : 0;
  const CBaseTime start = m_item ? m_item->start() : 0, end = m_item ? m_item->end() : 0;
  m_bar->TrimReset();  // or each handle would bound the other's new place
  if (length > 0) {
    m_bar->SetTrimStartPercent(start.ToSeconds() / length);
    m_bar->SetTrimEndPercent(end.ToSeconds() / length);
  }
  const int seconds = static_cast<int>(length);
  if (m_start) ShowSeconds(m_start, start, std::max(seconds - 1, 0));
  if (m_end) ShowSeconds(m_end, end, seconds);
}
