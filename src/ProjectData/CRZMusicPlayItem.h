#pragma once

#include <atomic>

#include "ProjectData/CItemFile.h"
#include "ProjectData/ItemInterfaces.h"
#include "ProjectData/TrimRules.h"
#include "platform/Owned.h"

// Background music: a span of a sound file. The preview plays the source and applies trims, fades, volume and
// repeat itself; the timeline carries them to the disc. Any thread may read trim points, volume and fades.
class CRZMusicPlayItem final : public IRZPlaySourceItem {
 public:
  CRZMusicPlayItem() = default;
  CRZMusicPlayItem(const CRZMusicPlayItem& other);
  CRZMusicPlayItem& operator=(const CRZMusicPlayItem& other);
  virtual ~CRZMusicPlayItem() = default;
  void Free() { delete this; }

  QString GetThumbnailPicPath() const override { return {}; }
  unsigned GetPixelHeight() override { return 0; }
  unsigned GetPixelWidth() override { return 0; }
  unsigned GetViewHeight() override { return 0; }
  unsigned GetViewWidth() override { return 0; }
  void* GetInterFace(const char*) override { return nullptr; }
  CBaseTime GetDuration() const override { return m_duration; }  // of the file

  void SetAVManager(AVBased::IAVManager* manager) override { m_manager = manager; }
  // A new file resets all settings. False, and no change: the same file, or it can't be played; then the
  // last exception says why.
  bool SetMusicFile(QString path);
  QString GetMusicFile() const { return m_path; }
  bool OpenImporter();  // never throws
  void CloseImporter();
  AVBased::IAVSource* GetAVSourse() const override { return m_source.get(); }
  void FreeAVSource() override { m_source.reset(); }
  bool NeedUpdateSource() override { return true; }
  bool UpdateAVSource() override;  // writes the timeline too

  // Each setter moves the other end to keep the span between 1 s and the longest allowed.
  void SetTrimStartPoint(const CBaseTime& time);
  CBaseTime GetTrimStartPoint() const { return m_start; }
  void SetTrimEndPoint(const CBaseTime& time);
  CBaseTime GetTrimEndPoint() const { return m_end; }
  CBaseTime GetTrimDuartion() const { return GetTrimEndPoint() - GetTrimStartPoint(); }
  void SetMaxTrimLength(const CBaseTime& length);  // 0 until a file is chosen: no limit
  CBaseTime GetMaxTrimLength() const { return m_longest; }
  void updateTrimDuration();
  void resetAudioEditInfo();

  void SetVolume(double factor) { m_volume = factor; }
  double GetVolume() const { return m_volume; }
  void SetFadeIn(bool on);  // 3 s
  bool GetFadeIn() const { return m_fadeIn; }
  void SetFadeOut(bool on);
  bool GetFadeOut() const { return m_fadeOut; }
  void SetAutoRepeat(bool on) { m_repeat = on; }
  bool GetAutoRepeat() const { return m_repeat; }

  void UpdateQvlFile();  // throws when that fails
  QString GetQvlFilePath() const { return m_qvl.Path(); }

 private:
  CTrimRules Rules() const { return {m_duration, m_longest}; }
  void SetTrim(const RZTrim& trim);
  template <class T>
  void Change(std::atomic<T>& value, const T& to);  // a change outdates the source

  CItemFile m_qvl{".qvl"};
  QString m_path;
  CBaseTime m_duration, m_longest;
  std::atomic<CBaseTime> m_start, m_end;
  std::atomic<double> m_volume = 1;
  std::atomic<bool> m_fadeIn = false, m_fadeOut = false;
  bool m_repeat = false;
  int m_movie = -1, m_stream = -1, m_channels = 0, m_sampleRate = 0;
  bool m_outdated = false;
  AVBased::IAVManager* m_manager = nullptr;
  Owned<AVBased::IAVImporter> m_importer;
  Owned<AVBased::IAVSource> m_source;
};
