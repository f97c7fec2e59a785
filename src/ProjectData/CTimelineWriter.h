#pragma once

#include <QString>
#include <string>
#include <utility>
#include <vector>

#include "QtBased/DevUtils/CBaseTime.h"
#include "platform/IAVManager.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"

// An empty timeline to fill and save. Whatever fails throws: a timeline is written as it was meant or not at
// all.
class CTimelineWriter {
 public:
  explicit CTimelineWriter(AVBased::IAVManager* manager);
  AVBased::ISimpleEditTimeLine* operator->() const { return m_timeline; }

  int AddItem(AVBased::SEItemInfo info);  // its index
  void AddEffect(int item, const char* filter,
                 const std::vector<std::pair<const char*, std::string>>& parameters);
  // Above those that the item has already. Without text, source is a picture or a film.
  void AddWatermark(int item, const std::string& source, const std::string& text, AVBased::tagClipInfo clip);

  // Makes the timeline sound alone: a span of a file.
  void AddMusic(const QString& path, const CBaseTime& start, const CBaseTime& end, bool fadeIn, bool fadeOut,
                double volume);

  // Whoever reads the file meets the old one or the new one, never half of it. After a failure there is none.
  void Save(const QString& path);

 private:
  Owned<AVBased::IAVImporter> m_importer;
  AVBased::ISimpleEditTimeLine* m_timeline = nullptr;
};
