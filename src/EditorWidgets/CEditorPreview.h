#pragma once

#include <QObject>
#include <optional>

#include "Preview/CEditProcessors.h"
#include "Preview/transport/CSeeker.h"

class CRZVideoItem;
class Ui_VRZVideoEditorDlg;

// The upper half of the video editor: the film as it is, beside it the film as edited, and the controls that
// play them. The form must outlive it.
class CEditorPreview final : public QObject {
 public:
  explicit CEditorPreview(Ui_VRZVideoEditorDlg& form);
  ~CEditorPreview();

  void SetAVManager(AVBased::IAVManager* manager) { m_processors.emplace(manager, m_original); }
  void Load(CRZVideoItem* film);  // null: none. Throws when the view refuses it
  bool CanPlay() const;
  void Start();  // from the beginning

  CBaseTime GetPosition() const { return m_seeker.GetPosition(); }
  void MoveTo(const CBaseTime& time) { m_seeker.SeekTo(time); }
  void ShowEdits();  // at once, also while it doesn't play
  void Refresh();    // the dialog's poll

 private:
  void HandOverResultView();
  void Play(bool on);
  void Stop();
  void PlayClip();
  void EndClip();

  Ui_VRZVideoEditorDlg& m_ui;
  VRZFramePlayer* const m_original;
  CRZVideoItem* m_film = nullptr;
  std::optional<CEditProcessors> m_processors;
  CSeeker m_seeker;
  bool m_playsClip = false;  // up to the trim end
};
