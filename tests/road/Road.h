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

  static std::string Read(const std::string& command) {
    std::string text;
    std::FILE* pipe = ::popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
    ::pclose(pipe);
    return text;
  }

  // Walks the road. Returns all that was said; the last line is "finished" or why not.
  std::string Walk(const std::string& script) {
    std::ofstream(Path("script")) << "output " << Output() << "\n" << script;
    return Read(ROAD " < " + Path("script") + " 2>&1");
  }

  // What the screen shows at a time of a title, in square pixels.
  QImage Screen(const std::string& disc, int title, double second, bool wide) const {
    const std::string file = Path("screen.png");
    char vob[16];
    std::snprintf(vob, sizeof vob, "VTS_%02d_1.VOB", title);
    std::system(("ffmpeg -v error -y -i '" + disc + "/VIDEO_TS/" + vob + "' -ss " + std::to_string(second) +
                 " -frames:v 1 -vf scale=" + (wide ? "1024" : "768") + ":576 " + file)
                    .c_str());
    return QImage(QString::fromStdString(file));
  }

  const QTemporaryDir folder_;
};
