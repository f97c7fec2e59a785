/*
 * Fills an edit timeline through the AV manager's Tesselin importer and saves it to a file. Clips
 * go in first, because effects and watermarks are attached by the index that adding a clip
 * returns; saving comes last. A refused clip, effect, watermark or save ends in an exception.
 */
#include "ProjectData/CTimelineWriter.h"

#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "QtBased/DevUtils/Paths.h"

CTimelineWriter::CTimelineWriter(AVBased::IAVManager* manager)
    : m_importer(NotNull(manager)->CreateImporterByName("Tesselin")) {
  // The timeline is an interface of the importer and isn't owned separately, so it is only used
  // while m_importer lives. A missing importer and a missing interface both leave it null and end
  // in the same exception.
  if (m_importer)
    m_timeline = static_cast<AVBased::ISimpleEditTimeLine*>(
        m_importer->GetInterface(AVBased::ISimpleEditTimeLineName));
  if (!m_timeline) ThrowPending("Timelines can't be written: Tesselin is missing");
  GetAppTmpDirPath();  // makes the folder again if somebody has removed it
}

int CTimelineWriter::AddItem(AVBased::SEItemInfo info) {
  const int item = m_timeline->InsertItem2(-1, &info);
  if (item < 0) ThrowPending("The timeline refused a clip");
  return item;
}

void CTimelineWriter::AddEffect(int item, const char* filter,
                                const std::vector<std::pair<const char*, std::string>>& parameters) {
  std::vector<const char*> keys, values;
  // This must bind by reference: the arrays keep pointers into the strings of `parameters`, which
  // would dangle if each pair were copied.
  for (const auto& [key, value] : parameters) {
    keys.push_back(key);
    values.push_back(value.c_str());
  }
  // No count is passed on, so a null ends each list: mirror=1, vertical=0 becomes {mirror,
  // vertical, null} and {1, 0, null}.
  keys.push_back(nullptr);
  values.push_back(nullptr);
  // The count is the index behind the last effect, so filters keep the order in which they are
  // added.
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

void CTimelineWriter::AddMusic(const QString& path, const CBaseTime& start, const CBaseTime& end, bool fadeIn,
                               bool fadeOut, double volume) {
  constexpr unsigned fade = 3000;  // ms
  const std::string source = path.toStdString();
  AVBased::SEItemInfo info;
  info.source = source.c_str();
  info.source_importer = "FFImporter";
  info.trim_start = std::max(1, start.ToMillisecond());  // never 0, as in all files so far
  info.trim_end = end.ToMillisecond();
  const int item = AddItem(info);
  // A fade in alone passes 3000 and 0.
  if (fadeIn || fadeOut) m_timeline->SetItemSoundFade(item, fadeIn ? fade : 0, fadeOut ? fade : 0);
  if (volume != 1) m_timeline->SetItemSoundScale(item, volume);
  m_timeline->SetTimeLineMode(AVBased::tmAudioOnly);
}

void CTimelineWriter::Save(const QString& path) {
  if (!m_timeline->SaveToFile(path.toUtf8())) ThrowPending("Can't write " + path.toStdString());
}
