#include "Preview/transport/CTrimControls.h"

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
  // A drag may end between two polls, and then the bar no longer says that there was one.
  connect(bar, &VRZVideoTrimBar::signal_HandleReleased, this, &CTrimControls::Refresh);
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
  m_scale = {};
  Show();
}

double CTrimControls::GetScale() const {
  return !m_item ? 0 : (m_scale ? m_scale() : m_item->duration()).ToSeconds();
}

void CTrimControls::Refresh() {
  if (const double scale = GetScale(); scale > 0) {
    // A handle that is held, but wasn't moved, still marks the item's own point.
    const double start = scale * m_bar->GetTrimStartPercent(), end = scale * m_bar->GetTrimEndPercent();
    if (m_bar->IsLeftSliderMoved() && m_item->start() != start) m_item->setStart(start);
    if (m_bar->IsRightSliderMoved() && m_item->end() != end) m_item->setEnd(end);
  }
  Show();
}

void CTrimControls::Show() {
  const double scale = GetScale();
  const CBaseTime start = m_item ? m_item->start() : 0, end = m_item ? m_item->end() : 0;
  m_bar->TrimReset();  // or each handle would bound the other's new place
  if (scale > 0) {
    m_bar->SetTrimStartPercent(start.ToSeconds() / scale);
    m_bar->SetTrimEndPercent(end.ToSeconds() / scale);
  }
  const int seconds = m_item ? static_cast<int>(m_item->duration().ToSeconds()) : 0;
  if (m_start) ShowSeconds(m_start, start, std::max(seconds - 1, 0));
  if (m_end) ShowSeconds(m_end, end, seconds);
}
