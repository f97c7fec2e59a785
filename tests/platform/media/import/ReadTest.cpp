/*
 * Reads films of many kinds to their end and counts what comes out, then does the same with files
 * that are cut, mislabelled, encrypted or no films at all. ReadAll is the common measure: it adds
 * up pictures and seconds of sound and tells a proper end from a failure. Copy makes the shortened
 * files, and a replacement of the system's read call imitates a disk that fails halfway. Refusals
 * are checked through the message in GetKavroException, which some tests clear first so that no
 * older one can pass for it.
 */
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <fstream>

#include "Clips.h"

using namespace AVBased;

namespace {

// Applies to every file that the program reads, so a test has to put -1 back before it opens
// anything that should work. It is atomic because reading may happen on other threads.
std::atomic<off_t> readable = -1;  // so many bytes of each file; -1: all

}  // namespace

// Takes the place of the system's for the whole program.
extern "C" __attribute__((visibility("default"))) ssize_t read(int file, void* data, size_t count) {
  // Only the place where a read begins is compared, so one that starts before the limit may still
  // run past it. Something without a position, such as a pipe, gives -1 and is let through. The
  // direct system call keeps this function from calling itself.
  if (readable < 0 || ::lseek(file, 0, SEEK_CUR) < readable) return ::syscall(SYS_read, file, data, count);
  errno = EIO;
  return -1;
}

namespace {

const std::string picture = "-f lavfi -i testsrc2=s=160x120:r=25:d=2 ",
                  sound = "-f lavfi -i sine=d=2:r=48000 ";

struct Contents {
  int pictures = 0, lastEnd = 0;
  double sound = 0;  // s
  bool whole = false;
};

// Either kind may be missing from a single ReadFrame, so both pointers are checked each time.
// ReadFrame returns 0 at the end as well as on an error, and Eof is what tells these two apart.
Contents ReadAll(IAVSource* source) {
  Contents contents;
  IRawAudioFrame* audio;
  IRawVideoFrame* video;
  while (source->ReadFrame(&audio, &video, nullptr, dtEither)) {
    if (video) {
      ++contents.pictures;
      // Pictures may not overlap, apart from one millisecond lost by rounding times to whole ones.
      EXPECT_GE(video->GetTimeStamp(), contents.lastEnd - 1);
      contents.lastEnd = video->GetTimeStamp() + static_cast<int>(video->GetDuration());
    }
    if (audio) {
      EXPECT_TRUE(audio->IsPacked());
      EXPECT_EQ(audio->GetSampleFormat(), sfS16);
      contents.sound += double(audio->GetSamplesCount()) / audio->GetSampleRate();
    }
  }
  contents.whole = source->Eof();
  return contents;
}

// Keeps the first bytes of a file under a new name in the same folder. The buffer starts out as
// zeros, so asking for more than the file holds would pad the copy with them.
std::string Copy(const std::string& path, const std::string& name, size_t bytes) {
  std::string data(bytes, '\0');
  std::ifstream(path, std::ios::binary).read(data.data(), static_cast<std::streamsize>(bytes));
  const std::string copy = std::filesystem::path(path).parent_path() / name;
  std::ofstream(copy, std::ios::binary) << data;
  return copy;
}

}  // namespace

TEST(FFImporter, ReadsWhateverPeopleHaveToItsEnd) {
  // No pictures or no sound means that the source must not claim that kind at all. The format is
  // what GetPixelFormat has to return, 30 for the two clips that can be transparent.
  struct Case {
    std::string name, arguments;
    int pictures, width, height;
    unsigned format;
    double sound;
  };
  const std::string both = picture + sound, still = "-f lavfi -i color=red:s=64x64:r=25:d=0.04 ";
  // Some rows need a second look. An odd size of 161x121 loses its last column and row; the screen
  // recording keeps 3 of every 10 pictures, so 15 of 50; the late film starts at 100 seconds but
  // has to be delivered from about 0; and the cover of a song does not count as video.
  const Case cases[] = {
      {"phone.mp4", both + "-c:v libx264 -c:a aac -bf 2", 50, 160, 120, 0, 2},
      {"ten-bit.mkv", both + "-c:v libx265 -x265-params log-level=0 -pix_fmt yuv420p10 -c:a flac", 50, 160,
       120, 0, 2},
      {"web.webm", both + "-c:v libvpx -c:a libopus", 50, 160, 120, 0, 2},
      {"camera.avi", both + "-c:v mjpeg -pix_fmt yuvj422p -c:a pcm_s16le", 50, 160, 120, 0, 2},
      {"broadcast.ts", both + "-c:v mpeg2video -flags +ilme+ildct -c:a mp2", 50, 160, 120, 0, 2},
      {"disc.vob", both + "-c:v mpeg2video -c:a ac3", 50, 160, 120, 0, 2},
      {"odd.mkv", "-f lavfi -i testsrc2=s=161x121:r=25:d=2 -pix_fmt yuv420p -c:v ffv1", 50, 160, 120, 0, 0},
      {"clear.mov", picture + "-pix_fmt argb -c:v qtrle", 50, 160, 120, 30, 0},
      {"screen.mkv", picture + "-vf 'select=lt(mod(n\\,10)\\,3)' -vsync vfr -c:v libx264rgb", 15, 160, 120, 0,
       0},
      {"moving.gif", picture, 50, 160, 120, 30, 0},
      {"raw.h264", picture + "-c:v libx264", 50, 160, 120, 0, 0},
      {"late.mkv", both + "-c:v libx264 -c:a aac -output_ts_offset 100", 50, 160, 120, 0, 2},
      {"long-sound.mkv", picture + "-f lavfi -i sine=d=4 -c:v libx264 -c:a aac", 50, 160, 120, 0, 4},
      {"surround.mka", "-f lavfi -i sine=d=2 -ac 6 -c:a ac3", 0, 0, 0, 0, 2},
      {"covered.mp3", sound + still + "-map 0 -map 1 -c:v png -disposition:v attached_pic", 0, 0, 0, 0, 2},
      {"stream.aac", sound, 0, 0, 0, 0, 2},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    const MovieInfo* info = nullptr;
    const Owned<IAVSource> source = OpenSource(MakeClip(c.name, c.arguments), &info, "FFImporter");
    if (!source) continue;
    bool hasVideo = false, hasAudio = false;
    source->HasAV(&hasVideo, &hasAudio);
    EXPECT_EQ(std::pair(hasVideo, hasAudio), std::pair(c.pictures > 0, c.sound > 0));
    ASSERT_EQ(info->streamCount, hasVideo + hasAudio);
    // Clips without sound last 2 seconds too, and the one with 4 seconds of sound lasts as long as
    // that sound, though its pictures end earlier.
    EXPECT_NEAR(source->GetDuration(), std::max(c.sound, 2.0) * 1000, 300);
    IRawAudioFrame* audio;
    IRawVideoFrame* video;
    if (hasVideo) {
      EXPECT_EQ(std::pair(info->streams[0].width, info->streams[0].height), std::pair(c.width, c.height));
      ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtVideo));
      unsigned width, height;
      video->GetDimension(&width, &height);
      EXPECT_EQ(std::pair(width, height), std::pair(unsigned(c.width), unsigned(c.height)));
      EXPECT_EQ(video->GetPixelFormat(), c.format);
      EXPECT_LT(video->GetTimeStamp(), 50);
      // One picture has been taken already, and without going back ReadAll would count 49 instead
      // of 50.
      source->Seek(0);
    }
    const Contents contents = ReadAll(source.get());
    EXPECT_EQ(contents.pictures, c.pictures);
    EXPECT_NEAR(contents.sound, c.sound, 0.1);
    EXPECT_TRUE(contents.whole) << GetKavroException()->GetExceptionMsg();
  }
}

TEST(FFImporter, DeliversTheKindThatIsAskedFor) {
  const std::string clip = MakeClip("both.mp4", picture + sound + "-c:v libx264 -c:a aac");
  const Owned<IAVSource> source = OpenSource(clip);
  IRawAudioFrame* audio;
  IRawVideoFrame* video;
  int flags;
  ASSERT_TRUE(source->ReadFrame(&audio, &video, &flags, dtAudio));
  EXPECT_TRUE(audio && !video);
  EXPECT_EQ(flags, -1);
  // When the pictures have run out, a request for video still succeeds and brings sound, so the
  // loop has to look at the video pointer as well as at the result.
  int pictures = 0;
  while (source->ReadFrame(&audio, &video, &flags, dtVideo) && video) ++pictures;
  EXPECT_EQ(pictures, 50);
  EXPECT_EQ(flags, 0);
  EXPECT_TRUE(audio) << "sound goes on when the pictures have ended";
  // The last of 50 pictures at 40 ms each starts at 49 * 40 = 1960.
  EXPECT_EQ(source->GetCurTime(), 1960);

  // In the path, -1 switches the sound off, while the number of a stream that does not exist makes
  // CreateSource fail.
  const Owned<IAVSource> silent = OpenSource(clip + "?astreamid=-1");
  bool hasVideo, hasAudio;
  silent->HasAV(&hasVideo, &hasAudio);
  EXPECT_TRUE(hasVideo && !hasAudio);
  EXPECT_FALSE(
      Manager()->CreateSource((clip + "?astreamid=7").c_str(), nullptr, nullptr, nullptr, nullptr, nullptr));
}

TEST(FFImporter, NamesNoSpeakersForTheTracksOfARecorder) {
  // The option guess_layout_max 0 stops ffmpeg from making up a layout for the 12 channels, so the
  // file names no speakers and the reader has to answer 0 and not invent any.
  const Owned<IAVSource> source = OpenSource(
      MakeClip("recorder.wav", "-f s16le -ar 48000 -ac 12 -guess_layout_max 0 -t 0.1 -i /dev/zero -c copy"));
  IRawAudioFrame* audio;
  IRawVideoFrame* video;
  ASSERT_TRUE(source->ReadFrame(&audio, &video, nullptr, dtAudio));
  EXPECT_EQ(audio->GetChannels(), 12u);
  EXPECT_EQ(audio->GetChannelsLayout(), 0);
}

TEST(FFImporter, CutOffFilmsLastAsLongAsWhatIsLeftAndSaySo) {
  const std::string arguments = "-f lavfi -i testsrc2=s=160x120:r=25:d=8 -c:v libx264 ";
  for (const std::string name :
       {"whole.mp4", "whole.mov", "whole.mkv", "whole.flv", "whole.mxf", "whole.avi", "whole.wmv"}) {
    const bool roomWasMade = name == "whole.mov";
    // For the two kinds that get it, faststart moves the index to the front, where it survives the
    // cut. Left at the end it would be lost and the film could not be opened at all.
    const std::string whole =
        MakeClip(name, arguments + (roomWasMade || name == "whole.mp4" ? "-movflags faststart" : ""));
    const std::string cut = Copy(whole, "cut-" + name, std::filesystem::file_size(whole) / 2);
    // Growing the file again fills the lost half with zeros, like a download that reserved its
    // room beforehand. The size then looks right, and only the contents show that something is
    // missing.
    if (roomWasMade) std::filesystem::resize_file(cut, std::filesystem::file_size(whole));
    const Owned<IAVSource> source = OpenSource(cut);
    const Contents contents = ReadAll(source.get());
    // The whole film has 200 pictures of 40 ms. The duration has to follow from those that can
    // really be read, not from the 8 seconds in the header.
    EXPECT_GT(contents.pictures, 50) << name;
    EXPECT_TRUE(contents.whole) << name;
    EXPECT_NEAR(source->GetDuration(), contents.pictures * 40, 200) << name;
    for (const std::string& path : {whole, cut}) {
      const Owned<IAVImporter> importer(Manager()->CreateImporterByFile(path.c_str()));
      auto* more = static_cast<IMovieInfoExt*>(importer->GetInterface("IMovieInfoExt"));
      EXPECT_EQ(more->GetText("is_incomplete") != nullptr, path == cut) << path;
    }
  }
}

TEST(FFImporter, AFileThatCannotBeReadToItsEndIsNoShorterFilm) {
  // Without the Xing header nothing in the file tells its length. At 320 kbit/s, 8 seconds take
  // about 320000 bytes, so the limit of 150000 stops the reading before the middle.
  const std::string song = MakeClip("pulled.mp3", "-f lavfi -i anoisesrc=d=8 -b:a 320k -write_xing 0");
  readable = 150'000;
  // Taking the failure for the end would give a song of less than 4 seconds, so it must be refused
  // with the error of the disk. The same file opens in full once the limit is gone.
  EXPECT_FALSE(Manager()->CreateImporterByFile(song.c_str()));
  readable = -1;
  EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr("Input/output error"));
  EXPECT_NEAR(OpenSource(song)->GetDuration(), 8000, 100);
}

TEST(FFImporter, SaysThatARecordingWasNeverFinished) {
  const std::string whole =
      MakeClip("phone-2.mp4", picture + "-c:v libx264");  // ends with its list of pictures
  // Half of the phone's film has lost the index at its end, without which the pictures cannot be
  // found, and the other copy has no bytes at all. Each needs a reason of its own.
  for (const auto& [name, bytes, reason] :
       {std::tuple("cut-phone.mp4", std::filesystem::file_size(whole) / 2, "never finished"),
        std::tuple("nothing.mp3", std::uintmax_t{0}, "empty")}) {
    EXPECT_FALSE(Manager()->CreateImporterByFile(Copy(whole, name, bytes).c_str()));
    EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr(reason));
  }
}

TEST(FFImporter, WhatIsWholeIsSoWhateverItsHeaderTells) {
  const auto isIncomplete = [](const std::string& path) {
    const Owned<IAVImporter> importer(Manager()->CreateImporterByFile(path.c_str()));
    EXPECT_TRUE(importer) << GetKavroException()->GetExceptionMsg();
    auto* more = static_cast<IMovieInfoExt*>(importer->GetInterface("IMovieInfoExt"));
    return more->GetText("is_incomplete") != nullptr;
  };
  // Overwrites four bytes in a copy, counted from the start of the chunk's name, which has to lie
  // within the first 4096 bytes. The value is written in the byte order of the machine, and it
  // also names the copy, so two changes with the same value and ending share one file.
  const auto change = [](const std::string& path, const char* chunk, int offset, uint32_t value) {
    const std::string changed = Copy(path, "changed-" + std::to_string(value) + path.substr(path.rfind('.')),
                                     std::filesystem::file_size(path));
    std::fstream file(changed, std::ios::in | std::ios::out | std::ios::binary);
    std::string start(4096, '\0');
    file.read(start.data(), 4096);
    file.seekp(static_cast<std::streamoff>(start.find(chunk)) + offset);
    file.write(reinterpret_cast<const char*>(&value), 4);
    return changed;
  };
  const std::string song = MakeClip("whole.wav", "-f lavfi -i sine=d=8"),
                    film = MakeClip("camera-8.avi", "-f lavfi -i testsrc2=s=160x120:r=25:d=8 -c:v mjpeg");
  // Here the header is right and half of the sound is gone, which is the case that has to be
  // reported.
  EXPECT_TRUE(isIncomplete(Copy(song, "cut.wav", std::filesystem::file_size(song) / 2)));
  // The size follows the four letters of the name. These values claim nothing at all or far more
  // than the file has, yet the sound is all there.
  for (const uint32_t size : {0u, 0x7FFFEFFCu, 0xFFFFFFFFu})
    EXPECT_FALSE(isIncomplete(change(song, "data", 4, size)));
  const std::string studio = MakeClip("whole.aiff", "-f lavfi -i sine=d=8");
  // The count of samples comes after the name, the chunk's size and two bytes for the channels, 4
  // + 4 + 2 = 10. Stored as 7F 00 00 00 and read with the largest byte first, it becomes an
  // enormous count.
  EXPECT_FALSE(isIncomplete(change(studio, "COMM", 10, 0x7F)));  // the largest byte comes first
  const std::string windows = MakeClip("camera-8.wmv", "-f lavfi -i testsrc2=s=160x120:r=25:d=8");
  // Counted in steps of 100 ns, while the film really lasts 8 seconds.
  constexpr uint32_t twentySeconds = 200'000'000;
  EXPECT_FALSE(isIncomplete(change(windows, "\xA1\xDC\xAB\x8C\x47\xA9\xCF\x11\x8E\xE4", 64, twentySeconds)));
  constexpr int frames = 40;  // of the stream's header
  // The film has 200 pictures, and neither a count of none nor one that is far too high makes it
  // incomplete.
  for (const uint32_t count : {0u, 100'000u}) EXPECT_FALSE(isIncomplete(change(film, "strh", frames, count)));
}

TEST(FFImporter, AnOggFilmLastsToItsEnd) {
  const Owned<IAVSource> source =
      OpenSource(MakeClip("whole.ogv", "-f lavfi -i testsrc2=s=160x120:r=5:d=15 -c:v libtheora"));
  // At 5 pictures a second the last one starts at 14800 and is shown for 200 ms, so its own time
  // has to be counted in.
  EXPECT_EQ(source->GetDuration(), 15000);
  EXPECT_EQ(ReadAll(source.get()).lastEnd, 15000);
}

TEST(FFImporter, RefusesWhatIsNoFilmOrLeadsElsewhere) {
  const std::string folder = std::filesystem::path(MakeClip("a.wav", sound)).parent_path();
  std::string diary;
  while (diary.size() < 5000) diary += "Today we went to the sea.\n";
  // The playlists name a.wav, which does exist beside them, so they are refused for what they are
  // and not because the song is missing. The others carry the ending of a film, song or picture,
  // or no film's contents, and must not be taken for one.
  const std::pair<const char*, std::string> files[] = {
      {"list.m3u8", "#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\na.wav\n#EXT-X-ENDLIST\n"},
      {"list.ffconcat", "ffconcat version 1.0\nfile a.wav\n"},
      {"call.sdp", "v=0\no=- 0 0 IN IP4 127.0.0.1\ns=x\nc=IN IP4 127.0.0.1\nt=0 0\nm=audio 9 RTP/AVP 0\n"},
      {"text.txt", "Dear diary"},
      {"film.nfo", diary},
      {"voice.sb", diary},
      {"scan.tga",
       std::string("\0\0\3\0\0\0\0\0\0\0\0\0\x80\2\xAC\1\x08\0", 18) + std::string(273920, '\x11')},
      {"logo.tga",
       std::string("\0\0\3\0\0\0\0\0\0\0\0\0\0\2\0\2\x08\0", 18) + std::string(262144, '\xD8')},
      {"empty.mp4", ""},
      {"recording.tivo", "TiVo" + std::string(4096, '\1')},
  };
  for (const auto& [name, text] : files) {
    const std::string path = folder + "/" + name;
    std::ofstream(path, std::ios::binary) << text;
    // Makes sure that the message checked below was left by this file.
    GetKavroException()->Clear();
    const Owned<IAVImporter> importer(Manager()->CreateImporterByFile(path.c_str()));
    EXPECT_FALSE(importer) << name;
    EXPECT_THAT(GetKavroException()->GetExceptionMsg(), testing::HasSubstr(name));
  }
  EXPECT_FALSE(Manager()->CreateImporterByFile(folder.c_str()));
}

TEST(FFImporter, KnowsASongBehindALargeCoverPicture) {
  const std::string song = MakeClip("bare.aac", sound), path = song + "-covered.aac";
  // The length in an ID3 tag uses seven bits of each byte, so a 1 in the first of its four bytes
  // means 1 << 21, exactly the number of zeros that follow. The song begins after 10 + 2097152
  // bytes, far behind what a short look at the start would show.
  std::ofstream(path, std::ios::binary) << std::string("ID3\3\0\0\1\0\0\0", 10) << std::string(1 << 21, '\0')
                                        << std::ifstream(song, std::ios::binary).rdbuf();
  const Owned<IAVSource> source = OpenSource(path);
  ASSERT_TRUE(source);
  EXPECT_NEAR(ReadAll(source.get()).sound, 2, 0.1);
}

TEST(FFImporter, RefusesEncryptedFilmsWithThatReason) {
  const std::string key(32, '7'), clear = MakeClip("clear.ts", picture + "-c:v mpeg2video");
  std::string broadcast(std::filesystem::file_size(clear), '\0');
  std::ifstream(clear, std::ios::binary)
      .read(broadcast.data(), static_cast<std::streamsize>(broadcast.size()));
  constexpr size_t packet = 188;
  // The low five bits of the second byte are the top of the packet's stream number, and 1 there
  // selects 0x100 to 0x1FF, where ffmpeg puts pictures and sound. The tables stay readable. The
  // top bits of the fourth byte mark the contents as scrambled, though they are not changed here.
  for (size_t i = 0; i < broadcast.size(); i += packet)
    if ((broadcast[i + 1] & 0x1F) == 1) broadcast[i + 3] |= '\x80';
  const std::string locked = std::filesystem::path(clear).parent_path() / "locked.ts";
  std::ofstream(locked, std::ios::binary) << broadcast;
  // Only the MP4 is really encrypted. The broadcast and the WebM merely carry the mark, so the
  // refusal has to come from the mark and not from a failed attempt at decoding.
  for (const std::string& path :
       {locked,
        MakeClip("sold.mp4", picture + sound + "-c:v libx264 -c:a aac -encryption_scheme cenc-aes-ctr" +
                                 " -encryption_key " + key + " -encryption_kid " + key),
        MakeClip("sold.webm", picture + "-c:v libvpx -metadata:s:v:0 enc_key_id=" + key)}) {
    GetKavroException()->Clear();
    EXPECT_FALSE(Manager()->CreateImporterByFile(path.c_str()));
    EXPECT_STREQ(GetKavroException()->GetExceptionMsg(), (path + " is encrypted").c_str());
  }
}

TEST(FFImporter, TellsCopyProtectedDiscs) {
  const std::string clear = MakeClip("clear.vob", picture + "-c:v mpeg2video -f vob");
  const std::string path = Protect(clear);

  // Unlike the encrypted films, a protected disc still gets an importer and a source. It then
  // delivers no pictures, and the reason is found in is_scrambled and the drmErrorCode property.
  for (const std::string& file : {clear, path}) {
    const Owned<IAVImporter> importer(Manager()->CreateImporterByFile(file.c_str()));
    ASSERT_TRUE(importer) << GetKavroException()->GetExceptionMsg();
    auto* more = static_cast<IMovieInfoExt*>(importer->GetInterface("IMovieInfoExt"));
    EXPECT_EQ(more->GetText("is_scrambled") != nullptr, file == path);
    const Owned<IAVSource> source(importer->CreateRawSource(0, firstStream, noStream));
    ASSERT_TRUE(source);
    EXPECT_EQ(ReadAll(source.get()).pictures, file == path ? 0 : 50);
    unsigned length = 0;
    EXPECT_EQ(Manager()->GetProperty("drmErrorCode", nullptr, &length), file == path);
  }
}
