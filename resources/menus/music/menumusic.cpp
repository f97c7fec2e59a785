#include <QByteArray>
#include <QFile>
#include <QMap>
#include <QProcess>
#include <QStringList>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>
#include <vector>

// menumusic NOTES RESULT SECONDS: plays a piece with FluidSynth and writes it as music of exactly that
// length. The results are committed, so that nobody needs a sound font to build. The notes of a piece:
//
//   tempo 72                             beats a minute
//   voice 49 volume 80 pan 40 reverb 70  an instrument of General MIDI, 1 to 128, or "drums"; its notes
//   follow D3+A3+F#4:2                          notes together, for 2 beats; the length stays until the next
//   one
//   -:1                                  a rest
//   D4!90                                the strength of this note, 1 to 127
//   |                                    between bars, for the eye
//   # the rest of the line is a remark
namespace {

constexpr int kTicks = 480;          // a beat
constexpr double kMeanVolume = -22;  // dB: nobody should reach for the remote control

struct Event {
  int tick;
  QByteArray bytes;
};

void Put(QByteArray& out, quint32 value, int bytes) {
  while (bytes--) out += char(value >> (8 * bytes));
}

QByteArray Track(std::vector<Event> events) {
  std::stable_sort(events.begin(), events.end(),
                   [](const Event& a, const Event& b) { return a.tick < b.tick; });
  QByteArray data;
  int now = 0;
  for (const Event& event : events) {
    const int wait = event.tick - now;
    for (int shift = 21; shift > 0; shift -= 7)
      if (wait >> shift) data += char(0x80 | ((wait >> shift) & 0x7F));
    data += char(wait & 0x7F);
    data += event.bytes;
    now = event.tick;
  }
  data += QByteArray::fromHex("00FF2F00");
  QByteArray track = "MTrk";
  Put(track, data.size(), 4);
  return track + data;
}

int Key(QString name) {  // C4 is 60
  static const QString letters = "C D EF G A B";
  int key = letters.indexOf(name[0]);
  if (key < 0) qFatal("There is no note %s", qPrintable(name));
  if (name[1] == '#') ++key;
  if (name[1] == 'b') --key;
  return key + 12 * (name.back().digitValue() + 1);
}

QByteArray Midi(const QString& notes) {
  std::vector<std::vector<Event>> voices(1);
  int channel = -1, tick = 0, length = kTicks;
  quint32 dice = 1;
  const auto human = [&](int most) {
    return int((dice = dice * 1664525 + 1013904223) >> 16) % (2 * most + 1) - most;
  };
  for (QString line : notes.split('\n')) {
    if (const qsizetype remark = line.indexOf(" #"); remark >= 0 || line.startsWith('#'))
      line.truncate(std::max<qsizetype>(0, remark));
    const QStringList words = line.split(' ', Qt::SkipEmptyParts);
    if (words.isEmpty()) continue;
    if (words[0] == "tempo") {
      QByteArray tempo = QByteArray::fromHex("FF5103");
      Put(tempo, qRound(60e6 / words[1].toDouble()), 3);
      voices[0].push_back({0, tempo});
    } else if (words[0] == "voice") {
      const bool drums = words[1] == "drums";
      const int next = int(voices.size()) - 1;
      channel = drums ? 9 : next < 9 ? next : next + 1;
      tick = 0;
      voices.emplace_back();
      if (!drums)
        voices.back().push_back({0, QByteArray(1, char(0xC0 | channel)) + char(words[1].toInt() - 1)});
      static const QMap<QString, int> controls = {{"volume", 7}, {"pan", 10}, {"reverb", 91}};
      for (int i = 2; i + 1 < words.size(); i += 2)
        voices.back().push_back(
            {0, QByteArray(1, char(0xB0 | channel)) + char(controls[words[i]]) + char(words[i + 1].toInt())});
    } else {
      for (const QString& word : words) {
        if (word == "|") continue;
        const QStringList timed = word.split(':'), strong = timed[0].split('!');
        if (timed.size() > 1) length = qRound(timed[1].toDouble() * kTicks);
        const int onBeat = tick % (2 * kTicks) == 0 ? 6 : tick % kTicks == 0 ? 2 : 0;
        const int strength =
            std::clamp((strong.size() > 1 ? strong[1].toInt() : 76) + onBeat + human(4), 1, 127);
        if (strong[0] != "-")
          for (const QString& name : strong[0].split('+')) {
            const int start = std::max(0, tick + human(6));
            const char key = char(Key(name));
            voices.back().push_back({start, QByteArray(1, char(0x90 | channel)) + key + char(strength)});
            voices.back().push_back(
                {tick + length * 24 / 25, QByteArray(1, char(0x80 | channel)) + key + char(0)});
          }
        tick += length;
      }
    }
  }
  QByteArray midi = QByteArray::fromHex(
      "4D54686400000006"
      "0001");
  Put(midi, quint32(voices.size()), 2);
  Put(midi, kTicks, 2);
  for (const auto& voice : voices) midi += Track(voice);
  return midi;
}

bool Run(const QString& program, const QStringList& arguments) {
  const int code = QProcess::execute(program, arguments);
  if (code != 0) std::fprintf(stderr, "%s failed\n", qPrintable(program));
  return code == 0;
}

double MeanVolume(const QString& wave, const QString& seconds) {  // in dB
  QProcess ffmpeg;
  ffmpeg.start("ffmpeg", {"-nostats", "-t", seconds, "-i", wave, "-af", "volumedetect", "-f", "null", "-"});
  ffmpeg.waitForFinished(-1);
  const QString said = ffmpeg.readAllStandardError();
  return said.section("mean_volume: ", 1, 1).section(' ', 0, 0).toDouble();
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 4) return std::fputs("menumusic NOTES RESULT SECONDS\n", stderr), 2;
  QFile notes(argv[1]);
  if (!notes.open(QFile::ReadOnly)) return std::fprintf(stderr, "Can't read %s\n", argv[1]), 1;
  const QTemporaryDir folder;
  const QString midi = folder.filePath("piece.mid"), wave = folder.filePath("piece.wav"), seconds = argv[3];
  QFile file(midi);
  if (!file.open(QFile::WriteOnly)) return 1;
  file.write(Midi(QString::fromUtf8(notes.readAll())));
  file.close();

  // Debian's fluid-soundfont-gm, which allows every use. The end fades into the silence before the next
  // round.
  if (!Run("fluidsynth",
           {"-niq", "-r", "48000", "-g", "0.7", "-F", wave, "/usr/share/sounds/sf2/FluidR3_GM.sf2", midi}))
    return 1;
  const double loudness = MeanVolume(wave, seconds), length = seconds.toDouble();
  const QString filter =
      QString("volume=%1dB,alimiter=limit=0.8:level=0,apad,atrim=end=%2,afade=t=out:st=%3:d=%4")
          .arg(kMeanVolume - loudness)
          .arg(length)
          .arg(.95 * length)
          .arg(.05 * length);
  return Run("ffmpeg", {"-v", "error", "-y", "-i", wave, "-af", filter, "-c:a", "libvorbis", "-q:a", "5",
                        "-map_metadata", "-1", argv[2]})
             ? 0
             : 1;
}
