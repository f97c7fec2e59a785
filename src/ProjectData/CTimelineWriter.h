#pragma once

#include <QString>

#include "platform/IAVManager.h"
#include "platform/ISimpleEditTimeLine.h"
#include "platform/Owned.h"

// An empty timeline to fill and save. Throws when the manager has none to offer.
class CTimelineWriter {
 public:
  explicit CTimelineWriter(AVBased::IAVManager* manager);
  AVBased::ISimpleEditTimeLine* operator->() const { return m_timeline; }

  // Whoever reads the file meets the old one or the new one, never half of it. After a failure, which
  // throws, there is none.
  void Save(const QString& path);

 private:
  Owned<AVBased::IAVImporter> m_importer;
  AVBased::ISimpleEditTimeLine* m_timeline;
};
