/*
 * Keeps the settings of a music file and opens it for the preview. SetMusicFile opens the file,
 * reads its facts and resets the settings; UpdateAVSource writes the timeline and creates m_source
 * from m_importer when there is none or m_outdated is set. The trim and fade setters end in
 * Change, which sets that flag. An AV manager must be set before a file is opened.
 */
#include "ProjectData/CRZMusicPlayItem.h"

#include <algorithm>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CTimelineWriter.h"

namespace {

Owned<AVBased::IAVImporter> OpenMusic(AVBased::IAVManager* manager, const QString& path) {
  Owned<AVBased::IAVImporter> importer(NotNull(manager)->CreateImporterByName("FFImporter"));
  if (!NotNull(importer.get())->Open(path.toUtf8())) ThrowPending("Can't open " + path.toStdString());
  return importer;
}

}  // namespace

CRZMusicPlayItem::CRZMusicPlayItem(const CRZMusicPlayItem& other) : IRZPlaySourceItem() { *this = other; }

CRZMusicPlayItem& CRZMusicPlayItem::operator=(const CRZMusicPlayItem& other) {
  if (this == &other) return *this;
  // The open source plays the old path. The next UpdateAVSource opens the new one.
  CloseImporter();
  m_path = other.m_path;
  m_duration = other.m_duration;
  m_start = other.m_start.load();
  m_end = other.m_end.load();
  m_longest = other.m_longest;
  m_volume = other.m_volume.load();
  m_fadeIn = other.m_fadeIn.load();
  m_fadeOut = other.m_fadeOut.load();
  m_repeat = other.m_repeat;
  m_movie = other.m_movie;
  m_stream = other.m_stream;
  m_channels = other.m_channels;
  m_sampleRate = other.m_sampleRate;
  m_manager = other.m_manager;
  return *this;
}

bool CRZMusicPlayItem::SetMusicFile(QString path) {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    if (path == m_path) return false;
    // Opened in a local first, so that a file that can't be played leaves the present music and
    // its settings as they were.
    Owned<AVBased::IAVImporter> importer = OpenMusic(m_manager, path);
    if (importer->GetMovieCount() == 0) Throw(e_MissingStream, "Audio No Movie");
    const AVBased::MovieInfo* movie = NotNull(importer->GetMovieInfo(0));
    const AVBased::StreamInfo* end = movie->streams + movie->streamCount;
    const AVBased::StreamInfo* sound =
        std::find_if(static_cast<const AVBased::StreamInfo*>(movie->streams), end,
                     [](const AVBased::StreamInfo& stream) { return stream.type == AVBased::stAudio; });
    // A movie without sound throws here, still before any member has changed.
    NotNull(sound == end ? nullptr : sound);

    m_path = path;
    m_duration = sound->duration;
    m_channels = sound->channels;
    m_sampleRate = sound->sampleRate;
    m_stream = sound->id;
    m_movie = movie->id;
    // Needs the new m_duration: it sets the span to the whole file, and updateTrimDuration then
    // fits that to m_longest.
    resetAudioEditInfo();
    updateTrimDuration();
    CloseImporter();
    m_importer = std::move(importer);
    return true;
  });
}

bool CRZMusicPlayItem::OpenImporter() {
  return Guard(false, [&] {
    if (m_path.isEmpty()) return false;
    if (!m_importer) m_importer = OpenMusic(m_manager, m_path);
    return true;
  });
}

void CRZMusicPlayItem::CloseImporter() {
  // The source was created by the importer, so it goes first.
  m_source.reset();
  m_importer.reset();
}

bool CRZMusicPlayItem::UpdateAVSource() {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    Guard([&] { UpdateQvlFile(); });  // the source plays without it
    if (m_path.isEmpty()) return false;
    if (m_outdated) FreeAVSource();
    if (m_source) return true;
    if (!OpenImporter()) return false;
    m_source.reset(m_importer->CreateRawSource(m_movie, AVBased::noStream, m_stream));
    NotNull(m_source.get());
    m_outdated = false;
    return true;
  });
}

template <class T>
void CRZMusicPlayItem::Change(std::atomic<T>& value, const T& to) {
  // exchange gives the old value, so setting the same value again keeps the source. SetVolume and
  // SetAutoRepeat don't come through here and never outdate it.
  if (value.exchange(to) != to) m_outdated = true;
}

void CRZMusicPlayItem::SetTrim(const RZTrim& trim) {
  Change(m_start, trim.start);
  Change(m_end, trim.end);
}

void CRZMusicPlayItem::SetTrimStartPoint(const CBaseTime& time) {
  SetTrim(Rules().WithStart({m_start, m_end}, time));
}

void CRZMusicPlayItem::SetTrimEndPoint(const CBaseTime& time) {
  SetTrim(Rules().WithEnd({m_start, m_end}, time));
}

void CRZMusicPlayItem::SetMaxTrimLength(const CBaseTime& length) {
  m_longest = length;
  // The present span may be too long for the new limit. If the rules leave it as it is, Change
  // sees equal values and the source stays.
  updateTrimDuration();
}

void CRZMusicPlayItem::updateTrimDuration() { SetTrim(Rules().Shortened({m_start, m_end})); }

void CRZMusicPlayItem::resetAudioEditInfo() {
  m_start = 0;
  m_end = m_duration;
  // A limit set earlier, such as the length of a slideshow, outlasts the choice of a file.
  if (m_longest == 0) m_longest = m_duration;
  m_volume = 1;
  m_fadeIn = m_fadeOut = m_repeat = false;
}

void CRZMusicPlayItem::SetFadeIn(bool on) { Change(m_fadeIn, on); }

void CRZMusicPlayItem::SetFadeOut(bool on) { Change(m_fadeOut, on); }

void CRZMusicPlayItem::UpdateQvlFile() {
  CTimelineWriter timeline(m_manager);
  timeline.AddMusic(m_path, m_start, m_end, m_fadeIn, m_fadeOut, m_volume);
  AVBased::SEItemAVInfo facts;
  facts.org_samplerate = m_sampleRate;
  facts.org_channels = m_channels;
  timeline->TellMeItemAVInfo(0, &facts);
  timeline.Save(m_qvl.Path());
}
