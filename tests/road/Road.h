#pragma once

#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <fstream>

#include "platform/media/import/Clips.h"

// A user with a script, and what the disc then shows.
class Road : public testing::Test {
 protected:
  std::string Path(const std::string& name) const { return folder_.filePath(name.c_str()).toStdString(); }
  std::string Output() const { return Path("output"); }

  // Three seconds of a colour with a tone.
  static std::string Film(const std::string& colour) {
    return MakeClip(colour + ".mp4",
                    "-f lavfi -i color=" + colour + ":s=640x360:r=30:d=3 -f lavfi -i sine=d=3 -shortest");
  }

  static std::string Read(const std::string& command) {
    std::string text;
    std::FILE* pipe = ::popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
    ::pclose(pipe);
    return text;
  }

  // Walks the road. Returns all that was said; the last line is "finished" or why not. Meanwhile, a shell may
  // do something to the program, whose number is in $!.
  std::string Walk(const std::string& script, const std::string& meanwhile = "true") {
    std::ofstream(Path("script")) << "output " << Output() << "\n" << script;
    std::ofstream(Path("told")).close();  // or the shell might read there what the walk before told
    return Read("\"" ROAD "\" < " + Path("script") + " > " + Path("told") + " 2>&1 & " + meanwhile +
                "; wait $!; cat " + Path("told"));
  }

  static std::string Vob(const std::string& disc, int title) {
    char name[32];
    std::snprintf(name, sizeof name, "/VIDEO_TS/VTS_%02d_1.VOB", title);
    return "'" + disc + name + "'";
  }

  // What the screen shows at a time of a title, in square pixels.
  QImage Screen(const std::string& disc, int title, double second, bool wide) const {
    const std::string file = Path("screen.png");
    Read("ffmpeg -v error -y -i " + Vob(disc, title) + " -ss " + std::to_string(second) +
         " -frames:v 1 -vf scale=" + (wide ? "1024" : "768") + ":576 " + file);
    return QImage(QString::fromStdString(file));
  }

  const QTemporaryDir folder_;
};
