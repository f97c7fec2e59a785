#pragma once

#include <QObject>
#include <functional>
#include <optional>

#include "QtBased/DevUtils/CBaseTime.h"

class QTimeEdit;
class VRZVideoTrimBar;

// Lets the handles of a trim bar, and two fields of whole seconds if there are any, set the span of an item.
// The item alone holds the span and its rules: the controls show what it accepted. The owner's poll calls
// Refresh. The controls must outlive it.
class CTrimControls final : public QObject {
 public:
  explicit CTrimControls(VRZVideoTrimBar* bar, QTimeEdit* start = nullptr, QTimeEdit* end = nullptr);

  // Any item with a duration and trim points. Before it goes, give another one or null. The scale is the time
  // for which the whole bar stands, if that isn't the item's duration.
  template <class Item>
  void SetItem(Item* item, std::function<CBaseTime()> scale = {}) {
    if (!item) return SetItem(nullptr);
    m_scale = std::move(scale);
    m_item = {[item] { return item->GetDuration(); }, [item] { return item->GetTrimStartPoint(); },
              [item] { return item->GetTrimEndPoint(); },
              [item](const CBaseTime& time) { item->SetTrimStartPoint(time); },
              [item](const CBaseTime& time) { item->SetTrimEndPoint(time); }};
    Show();
  }
  void SetItem(std::nullptr_t);

  void Refresh();  // a handle that is being dragged goes to the item; then the controls show the item

 private:
  void Show();
  double GetScale() const;  // seconds

  struct Trimmed {
    std::function<CBaseTime()> duration, start, end;
    std::function<void(const CBaseTime&)> setStart, setEnd;
  };
  VRZVideoTrimBar* const m_bar;
  QTimeEdit *const m_start, *const m_end;
  std::optional<Trimmed> m_item;
  std::function<CBaseTime()> m_scale;
};
