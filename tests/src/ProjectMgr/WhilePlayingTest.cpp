/*
 * Plays a title, and later a single film of it, on a second thread while the test's own thread
 * edits, renames, clones, moves, imports and removes items of the same project. Apart from the
 * results of the imports nothing is compared: the test is about both threads getting through. A
 * Player reads from its construction to its destruction, so its scope decides which changes happen
 * during playback.
 */
#include <atomic>
#include <thread>

#include "src/Project.h"

namespace {

// Reads a source as a player does: on a thread of its own, with the edits of whatever it has reached.
class Player {
 public:
  explicit Player(IRZPlaySourceItem* item) : m_item(item) {
    EXPECT_TRUE(item->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
    m_thread = std::thread([this, source = item->GetAVSourse()] {
      while (!m_stopped) {
        AVBased::IRawAudioFrame* sound = nullptr;
        AVBased::IRawVideoFrame* picture = nullptr;
        // At the end of the source the reading starts over, so playback outlasts the edits however
        // short the films are.
        if (!source->ReadFrame(&sound, &picture, nullptr, AVBased::dtEither)) source->Seek(0);
        if (auto* edits =
                static_cast<IRZVideoEditInfo*>(m_item->GetInterFace(STR_RZ_VIDEOEDITINFO_INTERFACE_NAME)))
          m_read += edits->GetEdits().text.size() + edits->GetTextWatermarkText().size();
        ++m_frames;
      }
    });
  }
  // The wait makes the loop turn at least 20 times even when the edits were quick. The join has to
  // come before FreeAVSource(), because the thread uses the source until then.
  ~Player() {
    while (m_frames < 20) std::this_thread::yield();
    m_stopped = true;
    m_thread.join();
    m_item->FreeAVSource();
  }

 private:
  IRZPlaySourceItem* m_item;
  std::atomic<bool> m_stopped = false;
  std::atomic<int> m_frames = 0;
  qsizetype m_read = 0;
  std::thread m_thread;
};

TEST(WhilePlaying, TheProjectCanBeChanged) {
  Project project;
  QStringList films;
  for (const char* name : {"a.mp4", "b.mp4", "c.mp4", "d.mp4"}) films.append(SmallFilm(name));
  ASSERT_EQ(project.Import(films), QStringList());
  ASSERT_EQ(project.Import({project.folder.filePath("4x3.png")}), QStringList());
  CRZTitleItem* title = project.Title();
  {
    const Player player(title);
    auto* film = project.Film(0);
    // The text grows from 0 to 19 letters, so the reading thread keeps meeting a changed string.
    for (int i = 0; i < 20; ++i) {
      film->SetTextWatermarkText(QString(i, 'x'));
      film->SetCrop(i, 0, 320, 240);
    }
    project.manager.slot_RenameSourceItem(title, "Sea");
    project.manager.slot_cloneSourceItem(title);
    project.manager.slot_move_sourceItems({title->Child(0), title->Child(2)}, true);
    project.manager.slot_cloneSourceItem(title->Child(1));
    EXPECT_EQ(project.Import({SmallFilm("e.mp4"), SmallFilm("f.mp4")}, 0, 1), QStringList());
    project.manager.slot_removeSouItems({project.Title(1)});
    project.manager.slot_videoEditDlg_accepted(film, std::unique_ptr<CRZVideoItem>(film->Clone()).get());
  }
  project.manager.slot_removeSouItems({title->Child(1), title->Child(2)});
  {
    const Player player(
        static_cast<IRZPlaySourceItem*>(title->Child(0)->GetInterFace(STR_RZ_PLAYSOURCEITEM_INTERFACE_NAME)));
    project.manager.slot_move_sourceItems({title->Child(0)}, true);
  }
  project.manager.slot_clearAllTitles();
}

}  // namespace
