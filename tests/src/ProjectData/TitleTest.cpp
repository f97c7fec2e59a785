/*
 * Checks a title as the owner of films, slideshows and chapters: how it divides itself, what
 * follows when children come and go, what plays, and which files it leaves. Slideshow makes
 * children of a known length without an import, and Starts turns the chapters into plain numbers
 * to compare. Changes to the children lead to new chapters and thumbnails, at once or when held
 * updates are released, and chapters have picture files of their own that go when they do.
 */
#include <QThread>

#include "ProjectData/CChapterPictures.h"
#include "QtBased/DevUtils/Paths.h"
#include "src/Project.h"

namespace {

std::vector<double> Starts(const CRZTitleItem* title) {
  std::vector<double> starts;
  for (const CRZChapterItem* chapter : title->GetChapters())
    starts.push_back(chapter->GetStartPoint().ToSeconds());
  return starts;
}

// Makes one picture for each length given. The slideshow belongs to the caller until AppendChild
// hands it to a title.
CRZPicGroupItem* Slideshow(Project& project, std::vector<double> seconds) {
  auto* slideshow = new CRZPicGroupItem;
  slideshow->SetAVManager(Manager());
  slideshow->SetBGPicFilePath(project.folder.filePath("4x3.png"));
  slideshow->SetWideBGPicFilePath(project.folder.filePath("16x9.png"));
  for (const double time : seconds) {
    auto* picture = new CRZPicItem;
    picture->SetAVManager(Manager());
    picture->SetSrcFileFullPath(project.folder.filePath("16x9.png"));
    EXPECT_TRUE(picture->LoadPicture());
    picture->SetDuaration(time);
    // Minus one appends, so the pictures keep the order of the lengths.
    slideshow->InsertPicItem(picture, -1);
  }
  return slideshow;
}

TEST(Title, DividesItselfIntoChapters) {
  Project project;
  CRZTitleItem* title = project.Title();
  const auto even = [&](double length, int count) {
    // Empties the title first, until RemoveChild finds nothing more, so its length is that of the
    // new slideshow alone.
    while (title->RemoveChild(0)) {
    }
    if (length > 0) title->AppendChild(Slideshow(project, {length}));
    title->DevideChaptersEvenly(count);
    return Starts(title);
  };
  using testing::DoubleNear;
  using testing::ElementsAre;
  EXPECT_THAT(even(10, 3), ElementsAre(0, DoubleNear(3.333, 0.001), DoubleNear(6.667, 0.001)));
  // Three chapters would last exactly 1 s each, which is too short, so there are two. At 3.15 s
  // each would last 1.05 s, and three are made. For the same reason 10 s give 9 chapters at most.
  EXPECT_THAT(even(3, 3), ElementsAre(0, 1.5));
  EXPECT_EQ(even(3.15, 3).size(), 3u);
  EXPECT_EQ(even(10, 20).size(), 9u);
  EXPECT_THAT(even(0, 5), ElementsAre(0));
  EXPECT_THAT(even(10, 0), ElementsAre());

  // A chapter starts every 60 s but not at the very end: 120 s have starts at 0 and 60, and 121 s
  // one more at 120.
  for (const auto& [length, count] : {std::pair(120., 2u), {121., 3u}, {30., 1u}}) {
    even(length, 1);
    title->DevideChaptersByInterval(60);
    EXPECT_EQ(title->GetChapters().size(), count) << length;
  }
  title->DevideChaptersByInterval(0);
  EXPECT_EQ(title->GetChapterCount(), 0);
}

TEST(Title, KeepsItsChaptersInOrder) {
  Project project;
  CRZTitleItem* title = project.Title();
  title->AppendChild(Slideshow(project, {10}));
  title->DevideChaptersEvenly(2);
  auto* chapter = new CRZChapterItem;
  chapter->SetStartPoint(5);
  chapter->ThumbnailPicCopyFrom(project.folder.filePath("4x3.png"));
  title->InsertChapterItem(chapter);
  // The chapters start at 0 and 5, and the new one at 5 goes behind its equal, so it is the third.
  EXPECT_EQ(title->GetChapterByName("Chapter3"), chapter) << "behind the one that starts with it";

  // The path is kept because the next call deletes this chapter.
  const QString file = chapter->GetThumbnailPicPath();
  // The list holds a chapter that the title itself owns, so it has to be copied before the old
  // ones go. The copy gets a picture file of its own.
  title->SetChapterList({chapter});
  EXPECT_FALSE(QFile::exists(file));
  // Minus one stands for the last chapter, while an index past the end gives null.
  EXPECT_TRUE(QFile::exists(title->GetChapter(-1)->GetThumbnailPicPath()));
  EXPECT_EQ(title->GetChapter(1), nullptr);
}

TEST(Title, FollowsItsChildren) {
  Project project;
  CRZTitleItem* title = project.Title();
  ASSERT_EQ(project.Import({SmallFilm("a.mp4"), SmallFilm("b.mp4")}), QStringList());
  project.Film(0)->SetTrimStartPoint(1);
  title->AppendChild(Slideshow(project, {4, 2}));
  title->AppendChild(Slideshow(project, {5}));
  EXPECT_EQ(title->ChildCount(), 3) << "the second slideshow went into the first";
  // The first film lasts 3 s less the 1 s cut off, the second 3 s, and the joined slideshow 4 + 2
  // + 5 = 11 s.
  EXPECT_EQ(title->GetDuration(), 2 + 3 + 11);
  EXPECT_EQ(Starts(title), (std::vector<double>{0, 2, 5}));
  EXPECT_EQ(title->GetCurSourceItem(), title->Child(0));

  // While updates are held, the chapters stay as they were even though a child goes; the current
  // item moves on at once, as it must not point to the removed one.
  title->HoldUpdates();
  const std::unique_ptr<CRZTitleItem> copy(title->Clone());
  title->RemoveChild(0);
  EXPECT_EQ(title->GetCurSourceItem(), title->Child(0));
  EXPECT_EQ(title->GetChapterCount(), 3);
  title->ReleaseUpdates();
  // What is left is the second film of 3 s and the slideshow behind it.
  EXPECT_EQ(Starts(title), (std::vector<double>{0, 3}));
  EXPECT_EQ(copy->GetDuration(), 16);
  EXPECT_NE(copy->GetThumbnailPicPath(), title->GetThumbnailPicPath());
  EXPECT_TRUE(QFile::exists(copy->GetThumbnailPicPath()));
}

TEST(Title, RefusesAFilmThatIsNone) {
  // Says that it is a video but gives no interface to one. The title has to notice this before it
  // takes the item in, and must not keep an object that lives on the stack.
  struct Impostor final : IRZSourceItem {
    SourceType GetSourceType() override { return e_Video; }
    QString GetThumbnailPicPath() const override { return {}; }
    unsigned GetPixelHeight() override { return 0; }
    unsigned GetPixelWidth() override { return 0; }
    unsigned GetViewHeight() override { return 0; }
    unsigned GetViewWidth() override { return 0; }
    void* GetInterFace(const char*) override { return nullptr; }
    CBaseTime GetDuration() const override { return 1; }
    void Free() override {}
    IRZSourceItem* CloneSourceItem() override { return nullptr; }
    void setName(QString) override {}
    QString Name() const override { return {}; }
    int ContentItemCount() const override { return 1; }
  } impostor;
  CRZTitleItem title;
  EXPECT_THROW(title.AppendChild(&impostor), CBaseException);
  EXPECT_EQ(title.ChildCount(), 0);
}

TEST(Title, PlaysItsChaptersAsTheyAreNow) {
  Project project;
  project.data.SetGenerateChapterPolicy(e_ChaptersEvenly);
  project.data.SetGenerateChapterCount(2);
  ASSERT_EQ(project.Import({SmallFilm("a.mp4"), SmallFilm("b.mp4")}), QStringList());
  // Inverting makes the second film easy to tell from the first, and comes before the update so
  // that the chapters include it.
  project.Film(1)->SetEffectType(e_Invert);
  CRZTitleItem* title = project.Title();
  title->UpdateTitleContent();
  title->UpdateChapterThumbnail();

  title->SwitchSourceMode(e_DVDFrame);
  ASSERT_TRUE(title->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
  // Two films of 3 s in two chapters put the second start at 3000 ms, right where the second film
  // begins.
  const QImage second = PictureOf(title->GetAVSourse(), 3000);
  EXPECT_EQ(title->GetCurSourceItem(), title->Child(1)) << "the title knows what plays";
  const CRZChapterItem* chapter = title->GetChapter(1);
  const Owned<AVBased::IAVImporter> importer(
      Manager()->CreateImporterByFile(chapter->GetQvlFilePath().toUtf8()));
  ASSERT_TRUE(importer);
  const Owned<AVBased::IAVSource> source(importer->CreateRawSource(0, 0, 0));
  // The chapter's own file has to start with the same picture that the title shows at this moment.
  EXPECT_EQ(Difference(PictureOf(source.get(), 0), second), 0);
  EXPECT_NEAR(source->GetDuration(), 3000, 40);
  EXPECT_LT(Difference(QImage(chapter->GetThumbnailPicPath()), second.scaled(640, 480)), 5);
}

TEST(Title, KeepsAChaptersNewPictureWhileAnOlderOneIsStillTaken) {
  Project project;
  project.data.SetGenerateChapterPolicy(e_ChaptersEvenly);
  project.data.SetGenerateChapterCount(2);
  ASSERT_EQ(project.Import({SmallFilm()}), QStringList());
  CRZTitleItem* title = project.Title();
  title->UpdateTitleContent();
  CChapterPictures older, newer;
  older.Complete(*title, {4000, 3000});  // takes long to write
  // Gives the older job time to start, so that it is at work when the content changes.
  QThread::msleep(300);
  title->UpdateTitleContent();
  newer.Complete(*title, {64, 48});
  newer.Wait();
  // The older job is waited for last, so its late result has had its chance to replace the new
  // picture.
  older.Wait();
  EXPECT_EQ(QImage(title->GetChapter(1)->GetThumbnailPicPath()).size(), QSize(64, 48));
}

TEST(Title, LeavesOutAClipThatIsTrimmedToNothing) {
  Project project;
  ASSERT_EQ(project.Import({Clip("white.mp4", "-f lavfi -i color=white:s=320x240:d=2"), SmallFilm()}),
            QStringList());
  project.Film(0)->SetTrimEndPoint(0);
  project.Title()->UpdateTitleContent();
  // The first clip has no length left and gets no chapter, so the only start belongs to the second
  // film.
  EXPECT_EQ(Starts(project.Title()), std::vector<double>{0});
  ASSERT_TRUE(project.Title()->UpdateAVSource() && project.Film(1)->UpdateAVSource());
  EXPECT_EQ(
      Difference(PictureOf(project.Title()->GetAVSourse(), 0), PictureOf(project.Film(1)->GetAVSourse(), 0)),
      0);
}

TEST(Title, PlaysSongsOnTheirOwn) {
  Project project;
  ASSERT_EQ(project.Import({Clip("song.mp3", "-f lavfi -i sine=duration=4")}), QStringList());
  project.Film()->SetTrimStartPoint(1);
  CRZTitleItem* title = project.Title();
  title->SwitchSourceMode(e_DVDFrame);
  ASSERT_TRUE(title->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
  EXPECT_NEAR(title->GetAVSourse()->GetDuration(), 3000, 60);
  // A song has no picture, yet the disc's frame has to be there, so a video stream goes with the
  // sound.
  EXPECT_EQ(PictureOf(title->GetAVSourse(), 1500).size(), QSize(720, 540));
  EXPECT_GT(Loudness(title->GetAVSourse(), 0, 2900), 0.05);
  const AVBased::MovieInfo* movie = title->GetAVImporter()->GetMovieInfo(0);
  ASSERT_EQ(movie->streamCount, 2u);
  EXPECT_EQ(movie->streams[0].width, 720);
}

TEST(Title, LeavesNoFilesBehind) {
  const auto files = [] { return QDir(QString::fromStdString(GetAppTmpDirPath())).entryList(QDir::Files); };
  // Files that were already there are part of the comparison, so only those of this project count.
  const QStringList before = files();
  {
    Project project;
    ASSERT_EQ(project.Import({SmallFilm(), project.folder.filePath("4x3.png")}), QStringList());
    project.manager.slot_cloneSourceItem(project.Title());
    project.manager.slot_cloneSourceItem(project.Title()->Child(0));
    EXPECT_TRUE(project.Title()->UpdateAVSource());
    // Shows that there is something to remove, as the last check would otherwise prove nothing.
    EXPECT_GT(files().size(), before.size());
  }
  // The project has ended with the block above, and the files of the originals and of the clones
  // must have gone with it.
  EXPECT_EQ(files(), before);
}

}  // namespace
