/*
 * Feeds files of many kinds to a project's import, sound, damaged, changed or missing ones, and
 * checks which of them are refused and what the title then holds. Import returns a message for
 * what it couldn't take; the rest shows up in the title's names, durations, slides and pictures.
 * Events and signals are handled while it runs, which lets tests measure its pauses, cancel it or
 * delete its title half way. A helper makes damaged files by changing the bytes of a good clip.
 */
#include <sys/stat.h>

#include <QElapsedTimer>
#include <QTimer>
#include <filesystem>
#include <functional>

#include "src/Project.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

TEST(Import, TakesWhatCanBeReadInOrderAndNamesTheRest) {
  QLocale::setDefault(QLocale::English);  // as on a desktop: without a language, "10" comes before "2"
  Project project;
  const QDir pile(project.folder.filePath("pile"));
  ASSERT_TRUE(pile.mkpath("photos/of the sea"));
  // An assertion in a lambda leaves only the lambda, so after a failed copy the test goes on and
  // fails later as well.
  const auto put = [&](const QString& name, const QString& file) {
    ASSERT_TRUE(QFile::copy(file, pile.filePath(name))) << name.toStdString();
  };
  const auto write = [&](const QString& name, const QByteArray& text) {
    QFile file(pile.filePath(name));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
  };
  // These names hold characters with a meaning of their own in addresses, markup or format
  // strings, and letters beyond Latin. They have to come through to the title unchanged.
  put("1 what?a=b.mp4", SmallFilm());
  put("2 50% #1 & \"two\" 'three'.mp4", SmallFilm());
  put("3 海边的一天.mp4", SmallFilm());
  put("4 song.mp3", Clip("song.mp3", "-f lavfi -i sine=duration=2"));
  write("5 notes.txt", "Buy flowers.\n");
  // A proper ftyp box of 24 bytes, then a moov box that announces 4096 bytes and holds nothing but
  // the letter x. The length 32 is given because the text contains zero bytes, and the literal is
  // split because the f of ftyp would otherwise be read as part of the hexadecimal escape.
  write("6 broken.mp4", QByteArray("\0\0\0\x18"
                                   "ftypmp42\0\0\0\0mp42isom\0\0\x10\0moov",
                                   32) +
                            QByteArray(4000, 'x'));
  write("7 empty.jpg", "");
  // Opening a pipe for reading normally blocks until somebody writes to it, and here nobody does.
  // An import that simply opened it would hang.
  const QString pipe = pile.filePath("8 pipe.avi");
  ASSERT_EQ(mkfifo(pipe.toUtf8(), 0600), 0);
  for (int i = 0; i < 100; ++i)
    put(QString("photos/of the sea/%1.png").arg(i), project.folder.filePath("16x9.png"));

  QStringList paths;
  for (const QFileInfo& entry :
       pile.entryInfoList(QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
    paths.append(entry.filePath());
  // Seven files and the photo folder. The pipe is no regular file, so the listing leaves it out
  // and it is added by hand.
  ASSERT_EQ(paths.size(), 8);
  paths.append(pipe);
  QElapsedTimer waited, all;
  qint64 longest = 0;
  QTimer beat;
  // The timer fires whenever events are handled, and restart returns the time since the last beat.
  // The longest gap is thus how long the import held up the event loop in one piece.
  QObject::connect(&beat, &QTimer::timeout, [&] { longest = std::max(longest, waited.restart()); });
  waited.start();
  all.start();
  beat.start(1);
  const QStringList failures = project.Import(paths);
  EXPECT_LT(longest, all.elapsed() / 2) << "ms in which a window would have stood still";

  ASSERT_EQ(failures.size(), 4) << failures.join("\n").toStdString();
  // The prefix has 13 characters, so a size above 20 means that a reason follows it.
  EXPECT_TRUE(failures[0].startsWith("5 notes.txt: ") && failures[0].size() > 20);
  EXPECT_TRUE(failures[1].startsWith("6 broken.mp4: "));
  EXPECT_TRUE(failures[2].startsWith("7 empty.jpg: "));
  EXPECT_TRUE(failures[3].startsWith("8 pipe.avi: "));
  // The photos share one slideshow that goes by the name of its first picture, "0".
  EXPECT_EQ(project.Names(),
            (QStringList{"1 what?a=b", "2 50% #1 & \"two\" 'three'", "3 海边的一天", "4 song", "0"}));
  const std::vector<CRZPicItem*> slides = project.Title()->GetPicGroupItem()->GetPicItems();
  ASSERT_EQ(slides.size(), 100);
  // In plain text order 0, 1 and 10 would come first, and the third slide would be 10.png.
  EXPECT_TRUE(slides[2]->GetSrcFileFullPath().endsWith("/2.png"));
  // Three films of 3 s, a song of 2 s and a hundred slides of 4 s: 9 + 2 + 400 = 411 s.
  EXPECT_NEAR(project.Title()->GetDuration().ToSeconds(), 3 * 3 + 2 + 100 * 4, 0.2);

  // All of it plays.
  ASSERT_TRUE(project.Title()->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
  AVBased::IAVSource* source = project.Title()->GetAVSourse();
  const QImage film = PictureOf(source, 1000);
  // The films are copies of one another and last 3 s each, so 1000, 4000 and 7000 ms show the same
  // frame. At 10000 ms the song is playing, which runs from 9 to 11 s.
  EXPECT_EQ(Difference(PictureOf(source, 4000), film), 0);
  EXPECT_EQ(Difference(PictureOf(source, 7000), film), 0);
  QImage black = film;
  black.fill(Qt::black);
  EXPECT_LT(Difference(PictureOf(source, 10000).scaled(black.size()), black), 1) << "a song has no picture";
}

TEST(Import, KnowsPhotosOfPhonesAndTapesOfCamcorders) {
  Project project;
  ASSERT_EQ(project.Import(
                {Clip("photo.avif",
                      "-f lavfi -i color=red:s=64x48 -frames:v 1 -pix_fmt yuv420p -c:v libaom-av1 "
                      "-still-picture 1 -cpu-used 8"),
                 Clip("tape.dv", "-f lavfi -i testsrc2=size=720x576:rate=25:duration=0.2 -pix_fmt yuv420p")}),
            QStringList());
  const CRZPicGroupItem* slideshow = project.Title()->GetPicGroupItem();
  ASSERT_TRUE(slideshow);
  const QColor seen = slideshow->GetPicItem(0)->drawPicImageData().pixelColor(30, 20);
  EXPECT_TRUE(seen.red() > 240 && seen.green() < 15 && seen.blue() < 15) << seen.name().toStdString();
  // The slideshow takes the first place in the title, so the tape is at index 1.
  EXPECT_TRUE(project.Film(1)->IsEnableDeinterlace());
}

// A clip whose bytes were changed.
QString Spoil(const Project& project, const char* name, const std::string& arguments,
              const std::function<void(QByteArray&)>& change) {
  // The clip itself stays as it is: the changed bytes go to a file of the same name in the
  // project's folder. Using a name twice within one project would overwrite the earlier result.
  QFile from(Clip(name, arguments.c_str())), to(project.folder.filePath(name));
  EXPECT_TRUE(from.open(QIODevice::ReadOnly) && to.open(QIODevice::WriteOnly));
  QByteArray bytes = from.readAll();
  change(bytes);
  to.write(bytes);
  return to.fileName();
}

TEST(Import, RefusesAtOnceWhatCannotGoOntoADisc) {
  Project project;
  const auto blank = [](QByteArray& bytes) {
    // Thanks to faststart the header stands before mdat and survives, so the file still looks like
    // a good recording while its sound data is ruined. The 4 skips the letters of mdat itself.
    std::fill(bytes.begin() + bytes.indexOf("mdat") + 4, bytes.end(), '\xFF');
  };
  const auto halve = [](QByteArray& bytes) { bytes.truncate(bytes.size() / 2); };
  const char* film = "-f lavfi -i testsrc2=s=160x120:d=8 -f lavfi -i sine=d=8 -movflags faststart";
  const QStringList failures = project.Import(
      {Spoil(project, "blank.m4a", "-f lavfi -i sine=d=1 -c:a alac -movflags faststart", blank),
       Spoil(project, "half.mp4", film, halve), Spoil(project, "half.mkv", film, halve)});
  ASSERT_EQ(failures.size(), 1) << failures.join("\n").toStdString();
  EXPECT_THAT(failures[0].toStdString(), HasSubstr("neither picture nor sound"));
  // Of a recording that broke off, what is left is taken.
  EXPECT_NEAR(project.Title()->GetDuration().ToSeconds(), 8, 2);
}

TEST(Import, RefusesFilmsWhosePicturesOrSoundNothingDecodes) {
  Project project;
  const auto rename = [](const char* from, const char* to) {
    // The names are of equal length, so the sizes and offsets stored in the file still hold.
    return [=](QByteArray& bytes) { bytes.replace(from, to); };
  };
  // AAC becomes a codec for speech that goes by the same name and has no decoder.
  const auto becomeSpeech = [](QByteArray& bytes) {
    // Finds the decoder's settings: the tag and three length bytes are matched, a fourth length
    // byte follows, hence 5. The upper five bits of the next byte give the kind of audio and
    // become 8; the lower three belong to the sampling rate and are kept. 0x12, for instance,
    // becomes 0x42.
    const qsizetype kind = bytes.indexOf("\x05\x80\x80\x80", bytes.indexOf("esds")) + 5;
    bytes[kind] = static_cast<char>(8 << 3 | (bytes[kind] & 7));
  };
  // The name of a newer codec begins where older ones have a number, and is read as that of another.
  const auto misname = [](QByteArray& bytes) {
    // Three zero bytes end the header of an FLV tag. In the byte after them the upper half is the
    // kind of frame and the lower half the codec, so 0x12 and 0x22 turn into codec 3 for key
    // frames and for those in between.
    for (const char frame : {'\x12', '\x22'})
      bytes.replace(QByteArray(3, 0) + frame, QByteArray(3, 0) + char(frame + 1));
  };
  const std::string film = "-f lavfi -i testsrc2=s=160x120:d=1 -f lavfi -i sine=d=1 ";
  const QStringList failures = project.Import(
      {Spoil(project, "newer.flv", film + "-c:v flv -c:a aac", misname),
       Spoil(project, "phone.mov", film + "-map 0 -map 1 -map 1 -c:a:0 alac", rename("alac", "apac")),
       Spoil(project, "raw.mov", film + "-c:v prores -profile:v 3", rename("apch", "aprn")),
       Spoil(project, "speech.mp4", film + "-c:a aac", becomeSpeech),
       Spoil(project, "radio.ts", film + "-vf trim=9 -c:a mp2", [](QByteArray&) {})});
  EXPECT_EQ(failures.join("\n").toStdString(),
            "newer.flv: Not supported video codec\nraw.mov: Not supported video codec\n"
            "speech.mp4: Not supported audio codec");
  // A phone's second sound that only its maker knows takes nothing away, nor do pictures that never come.
  ASSERT_EQ(project.Names().join(" ").toStdString(), "phone radio");
  ASSERT_TRUE(project.Title()->UpdateAVSource()) << GetKavroException()->GetExceptionMsg();
  EXPECT_GT(Loudness(project.Title()->GetAVSourse(), 0, 900), 0.02);

  CRZMusicPlayItem music;
  music.SetAVManager(Manager());
  // A music item has to refuse the same undecodable sound by itself, without the import in front
  // of it.
  EXPECT_FALSE(
      music.SetMusicFile(Spoil(project, "speech.m4a", "-f lavfi -i sine=d=1 -c:a aac", becomeSpeech)));
}

TEST(Import, MakesASlideOfAnySinglePicture) {
  Project project;
  const QString photo = Clip("photo.dpx", "-f lavfi -i color=red:s=64x48 -frames:v 1");
  ASSERT_EQ(project.Import({photo}), QStringList());
  ASSERT_TRUE(project.Title()->GetPicGroupItem());
  const CRZPicItem* slide = project.Title()->GetPicGroupItem()->GetPicItem(0);
  // The slide refers to the file that was imported, not to a converted copy.
  EXPECT_EQ(slide->GetSrcFileFullPath(), photo);
  EXPECT_GT(slide->drawPicImageData().pixelColor(30, 20).red(), 240);
}

TEST(Import, ShowsPhotosForBrightScreensInTheirColours) {
  Project project;
  // Converts an ordinary colour to the wide gamut and brightness curve of HDR, with white at 203
  // nits. Drawing the slide has to undo this and arrive near (160, 64, 32) again; taking the
  // stored values as they are would miss by far.
  ASSERT_EQ(project.Import({Clip("bright.avif",
                                 "-f lavfi -i color=0xA04020:s=64x48,format=gbrp -frames:v 1 -vf "
                                 "setparams=colorspace=gbr:color_primaries=bt709:"
                                 "color_trc=bt709:range=pc,zscale=m=2020_ncl:p=2020:r=pc:npl=203:t=smpte2084,"
                                 "format=yuv444p10 -colorspace bt2020nc "
                                 "-color_trc smpte2084 -color_primaries bt2020 -color_range pc -c:v "
                                 "libaom-av1 -still-picture 1 -cpu-used 8")}),
            QStringList());
  const QColor seen =
      project.Title()->GetPicGroupItem()->GetPicItem(0)->drawPicImageData().pixelColor(30, 20);
  EXPECT_LT(std::abs(seen.red() - 0xA0) + std::abs(seen.green() - 0x40) + std::abs(seen.blue() - 0x20), 20)
      << seen.name().toStdString();
}

TEST(Import, StopsAfterTheCurrentFile) {
  Project project;
  QStringList done;
  QObject::connect(&project.manager, &CRZMediaSrcMgr::signal_OnSingleFileImportFinished,
                   [&](QString path) { done.append(QFileInfo(path).fileName()); });
  bool cancelled = false;
  QObject::connect(&project.manager, &CRZMediaSrcMgr::signal_OnImportCancelled, [&] { cancelled = true; });
  QObject::connect(&project.manager, &CRZMediaSrcMgr::signal_BeforeImportSingleFile,
                   [&](QString, int count, int number) {
                     EXPECT_EQ(count, 40);
                     // Cancels from within the import, just before a file is begun. That file may
                     // still be finished, but the rest of the 40 must not follow.
                     if (number == 2) project.manager.slot_CancelImport();
                   });
  const QString film = Clip("long.mp4", "-f lavfi -i testsrc2=size=1920x1080:duration=1 -pix_fmt yuv420p");
  QStringList files;
  for (int i = 10; i < 50; ++i) {
    files.append(project.folder.filePath(QString("%1.mp4").arg(i)));
    // Links give 40 different paths without 40 copies of the film.
    ASSERT_TRUE(QFile::link(film, files.back()));
  }
  project.Import(files);
  EXPECT_TRUE(cancelled);
  EXPECT_LT(done.size(), files.size());
  // Each file reported as finished has to be in the title, and nothing that was cut short.
  EXPECT_EQ(project.Title()->ChildCount(), done.size());
}

// A file is known by its size and its time: here its content goes, and nobody notices.
TEST(Import, OpensAKnownFileNoMore) {
  Project project;
  const std::filesystem::path film = project.folder.filePath("film.mp4").toStdString();
  std::filesystem::copy_file(SmallFilm().toStdString(), film);
  ASSERT_EQ(project.Import({film.c_str()}), QStringList());
  const auto time = std::filesystem::last_write_time(film);
  const auto size = std::filesystem::file_size(film);
  // Shrinking to nothing and growing back leaves the old size filled with zeros, and the old time
  // is restored afterwards. Nothing could decode this, so the second import succeeds only if it
  // relies on what it knows.
  std::filesystem::resize_file(film, 0);
  std::filesystem::resize_file(film, size);
  std::filesystem::last_write_time(film, time);
  EXPECT_EQ(project.Import({film.c_str()}), QStringList());
  EXPECT_EQ(project.Names(), (QStringList{"film", "film"}));
}

TEST(Import, OpensAFileAnewThatHasChangedOrLostWhatWasMadeOfIt) {
  Project project;
  const QString path = project.folder.filePath("holiday.mp4");
  const auto become = [&](const QString& other) {
    // QFile::copy refuses to overwrite, so the old file has to go first.
    QFile::remove(path);
    ASSERT_TRUE(QFile::copy(other, path));
  };
  const QString picture = project.folder.filePath("16x9.png");
  become(SmallFilm());
  ASSERT_EQ(project.Import({path}), QStringList());

  become(Clip("longer.mp4", "-f lavfi -i testsrc2=s=320x240:d=5 -c:v libx264"));
  ASSERT_EQ(project.Import({path}), QStringList());
  EXPECT_NEAR(project.Film(0)->GetDuration().ToSeconds(), 3, 0.1) << "what is in a title stays as it is";
  EXPECT_NEAR(project.Film(1)->GetDuration().ToSeconds(), 5, 0.1);

  // The path still ends in .mp4 but now holds a PNG. The content has to decide, and naming the
  // path twice has to give two slides.
  become(picture);
  ASSERT_EQ(project.Import({path, path}), QStringList());
  ASSERT_TRUE(project.Title()->GetPicGroupItem());
  EXPECT_EQ(project.Title()->GetPicGroupItem()->GetPicItemsCount(), 2);

  for (const CRZPicItem* known : project.data.GetImportedPicItems())
    QFile::remove(known->GetScaledTmpPicPath());
  ASSERT_EQ(project.Import({path}), QStringList());
  EXPECT_FALSE(project.Title()->GetPicGroupItem()->GetPicItem(2)->drawPicImageData().isNull());

  QFile::remove(path);
  // The path is given twice but reported once.
  EXPECT_EQ(project.Import({path, path}).size(), 1) << "it is gone";
}

TEST(Import, EndsWhenItsTitleIsDeleted) {
  Project project;
  QObject::connect(&project.manager, &CRZMediaSrcMgr::signal_BeforeImportSingleFile,
                   [&](QString, int, int number) {
                     // Deletes the title that the import is filling, with files still to come. The
                     // import has to end without naming failures and without creating another
                     // title for the rest.
                     if (number == 2) project.manager.slot_removeSouItems({project.Title()});
                   });
  EXPECT_EQ(project.Import({SmallFilm("a.mp4"), SmallFilm("b.mp4"), SmallFilm("c.mp4")}), QStringList());
  EXPECT_EQ(project.data.GetTitleItemCount(), 0);
}

}  // namespace
