/*
 * Checks how the source manager moves films and titles, and what it reports and renews when they
 * change. Films sets up two titles; Find() turns letters into items, a slot moves them, and
 * Order() writes the result as "abc|de". Each row of a table gets a fresh project, since a move
 * changes the order from which the next row would start. The tests of changes listen to the
 * signals or look at the thumbnails afterwards.
 */
#include "src/Project.h"

namespace {

// Two titles with the films a, b, c and d, e.
struct Films : Project {
  // Import() fills the title that was added last, so the second one has to be created between the
  // two calls. An empty list from Import() means that no file was refused.
  Films() {
    EXPECT_EQ(Import({SmallFilm("a.mp4"), SmallFilm("b.mp4"), SmallFilm("c.mp4")}), QStringList());
    manager.slot_createTitle(false);
    EXPECT_EQ(Import({SmallFilm("d.mp4"), SmallFilm("e.mp4")}), QStringList());
  }
  // The items come in the order of the letters, not in that of the project: "ec" gives e first. A
  // letter without a film adds nothing, so taking element 0 needs one that exists.
  std::vector<IRZSourceItem*> Find(const QString& names) const {
    std::vector<IRZSourceItem*> items;
    for (const QChar name : names)
      for (const CRZTitleItem* title : data.GetTitleItems())
        for (IRZSourceItem* child : title->getChildItems())
          if (child->Name() == name) items.push_back(child);
    return items;
  }
  QString Order() const { return Names(0).join("") + "|" + Names(1).join(""); }
};

TEST(Move, TakesChildrenOnePlaceFurther) {
  // Selected films move together. At the edge of a title they go on to the next one: "bc" down
  // gives a|bcde, and "de" up gives abcde|. At either end of the project nothing changes, as with
  // "de" down or "ab" up.
  const struct {
    const char* items;
    bool down;
    const char* order;
  } cases[] = {
      {"a", true, "bac|de"},   {"ab", true, "cab|de"}, {"c", true, "ab|cde"},
      {"bc", true, "a|bcde"},  {"de", true, "abc|de"}, {"e", true, "abc|de"},
      {"ab", false, "abc|de"}, {"b", false, "bac|de"}, {"de", false, "abcde|"},
  };
  for (const auto& [items, down, order] : cases) {
    Films films;
    films.manager.slot_move_sourceItems(films.Find(items), down);
    EXPECT_EQ(films.Order().toStdString(), order) << items << (down ? " down" : " up");
  }
}

TEST(Move, DropsChildrenBeforeTheTarget) {
  // Items keep the order in which they are passed, so "ec" before a gives ecab|d. A drop on a
  // title adds them at its end: c|deab. If the target is itself among the items, as with "ab" on
  // a, everything stays.
  const struct {
    const char* items;
    const char* target;  // "": the second title
    const char* order;
  } cases[] = {
      {"a", "e", "bc|dae"}, {"ac", "b", "acb|de"}, {"ab", "a", "abc|de"},
      {"ab", "", "c|deab"}, {"ec", "a", "ecab|d"},
  };
  for (const auto& [items, target, order] : cases) {
    Films films;
    const std::vector<IRZSourceItem*> found = films.Find(items);
    films.manager.slot_move_sourceItems_to({found.begin(), found.end()},
                                           *target ? films.Find(target)[0] : films.Title(1));
    EXPECT_EQ(films.Order().toStdString(), order) << items << " to " << target;
  }
}

TEST(Move, KeepsTheOrderOfTitlesAtTheEnd) {
  // A title at the end stays there without holding up the others: with the indexes 1 and 3 moved
  // down, Title4 remains last and Title2 still changes places with Title3.
  const struct {
    std::vector<int> titles;
    bool down;
    QStringList order;
  } cases[] = {
      {{0}, true, {"Title2", "Title1", "Title3", "Title4"}},
      {{2, 3}, true, {"Title1", "Title2", "Title3", "Title4"}},
      {{1, 3}, true, {"Title1", "Title3", "Title2", "Title4"}},
      {{1, 2}, false, {"Title2", "Title3", "Title1", "Title4"}},
  };
  for (const auto& [titles, down, order] : cases) {
    Project project;
    // Three more besides the one a new project begins with.
    for (int i = 0; i < 3; ++i) project.manager.slot_createTitle(false);
    std::vector<CRZTitleItem*> moved;
    for (const int index : titles) moved.push_back(project.Title(index));
    project.manager.slot_move_titles(moved, down);
    QStringList names;
    for (const CRZTitleItem* title : project.data.GetTitleItems()) names.append(title->Name());
    EXPECT_EQ(names, order);
  }
}

TEST(Change, IsToldOnceForEachTitle) {
  Films films;
  QStringList told;
  // The prefix is captured by value, because the string passed in is gone by the time a signal
  // arrives. told is captured by reference, as the test reads it at the end.
  const auto tell = [&](const QString& what) {
    return [&told, what](QString name) { told.append(what + name); };
  };
  QObject::connect(&films.manager, &CRZMediaSrcMgr::signal_TitleContentChanged, tell(""));
  QObject::connect(&films.manager, &CRZMediaSrcMgr::signal_TitleRemoved, tell("-"));
  QObject::connect(&films.manager, &CRZMediaSrcMgr::signal_TitleAdded, tell("+"));
  QObject::connect(&films.manager, &CRZMediaSrcMgr::signal_TitleNameChanged,
                   [&](QString before, QString now) { told.append(before + ">" + now); });

  // Two films leave the same title, which is still told only once.
  films.manager.slot_removeSouItems(films.Find("ab"));
  std::vector<IRZSourceItem*> all = films.Find("de");
  all.insert(all.begin(), films.Title(1));  // its children are gone when their turn comes
  // Title2 is reported as removed, with no word of changed content for d and e.
  films.manager.slot_removeSouItems(all);
  films.manager.slot_cloneSourceItem(films.Title(0));
  // A name already in use is refused, and no signal is sent.
  films.manager.slot_RenameSourceItem(films.Title(0), "Title3");  // the clone's
  films.manager.slot_RenameSourceItem(films.Title(0), "Sea");
  EXPECT_EQ(told, (QStringList{"Title1", "-Title2", "+Title3", "Title1>Sea"}));
  EXPECT_EQ(films.Order(), "c|c");
}

TEST(Change, EditedFilmsShowTheirEdits) {
  Films films;
  auto* film = static_cast<CRZVideoItem*>(films.Find("a")[0]);
  // Loaded before the edit, which may write the new picture to the same path.
  const QImage before(film->GetThumbnailPicPath());
  CRZVideoItem* edited = film->Clone();
  edited->SetEffectType(e_Invert);
  edited->SetTrimStartPoint(2);
  films.manager.slot_videoEditDlg_accepted(film, edited);
  // The clone still belongs to the test after the slot has returned.
  edited->Free();
  EXPECT_GT(Difference(QImage(film->GetThumbnailPicPath()), before), 50);
  // Three films of 3 seconds, one of them cut by 2: 9 - 2 = 7.
  EXPECT_EQ(films.Title(0)->GetDuration(), 7);
  // The first chapter begins with this film, so its picture has to follow the edit and match the
  // new thumbnail.
  EXPECT_EQ(Difference(QImage(films.Title(0)->GetChapter(0)->GetThumbnailPicPath()),
                       QImage(film->GetThumbnailPicPath())),
            0);
}

TEST(Change, AnotherPictureStreamHasAnotherThumbnail) {
  Project project;
  ASSERT_EQ(project.Import({Clip("two-pictures.mkv",
                                 "-f lavfi -i color=red:s=64x48:d=1 -f lavfi -i color=blue:s=64x48:d=1 -map 0 "
                                 "-map 1 -pix_fmt yuv420p")}),
            QStringList());
  CRZVideoItem* film = project.Film();
  const std::unique_ptr<CRZVideoItem> chosen(film->Clone());
  // Index 1 is the second stream, the blue one.
  ASSERT_TRUE(chosen->SetCurStreamIndex(AVBased::stVideo, 1));
  project.manager.slot_changeVideoSourceStream(film, chosen.get());
  // The film measures just 64 by 48, so the point (300, 200) exists only if the thumbnail is
  // scaled up.
  EXPECT_GT(QImage(film->GetThumbnailPicPath()).pixelColor(300, 200).blue(), 240);
}

}  // namespace
