#include "ProjectData/CTimelineWriter.h"

#include "KavroBased/service/Exception.h"

CTimelineWriter::CTimelineWriter(AVBased::IAVManager* manager)
    : m_importer(NotNull(manager)->CreateImporterByName("Tesselin")) {
  if (m_importer)
    m_timeline = static_cast<AVBased::ISimpleEditTimeLine*>(
        m_importer->GetInterface(AVBased::ISimpleEditTimeLineName));
  if (!m_timeline) ThrowPending("Timelines can't be written: Tesselin is missing");
}

int CTimelineWriter::AddItem(AVBased::SEItemInfo info) {
  const int item = m_timeline->InsertItem2(-1, &info);
  if (item < 0) ThrowPending("The timeline refused a clip");
  return item;
}

void CTimelineWriter::AddEffect(int item, const char* filter,
                                const std::vector<std::pair<const char*, std::string>>& parameters) {
  std::vector<const char*> keys, values;
  for (const auto& [key, value] : parameters) {
    keys.push_back(key);
    values.push_back(value.c_str());
  }
  keys.push_back(nullptr);
  values.push_back(nullptr);
  const unsigned end = m_timeline->GetItemVideoEffectsCount(item);
  if (m_timeline->InsertItemVideoEffect(item, end, filter, keys.data(), values.data()) < 0)
    ThrowPending("The timeline refused an effect");
}

void CTimelineWriter::AddWatermark(int item, const std::string& source, const std::string& text,
                                   AVBased::tagClipInfo clip) {
  const unsigned end = m_timeline->GetItemWaterMarksCount(item);
  if (m_timeline->InsertItemWaterMark(item, end, source.c_str(), text.c_str(), &clip) < 0)
    ThrowPending("The timeline refused a watermark");
}

void CTimelineWriter::Save(const QString& path) {
  if (!m_timeline->SaveToFile(path.toUtf8())) ThrowPending("Can't write " + path.toStdString());
}
