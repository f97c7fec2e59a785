/*
 * Pipes raw frames into an ffmpeg process, batch by batch. A batch is painted in parallel but
 * written in frame order, and the pipe is emptied before the next one starts, which limits the
 * pictures held in memory.
 */
#include "Film.h"

#include <QProcess>
#include <future>
#include <stdexcept>
#include <thread>

// paint runs on several threads at once, so it must not change shared state, and its frames must
// all have the size of frame 0.
void WriteFilm(const QString& path, int frames, const std::function<QImage(int)>& paint,
               const QString& sound) {
  const QSize size = paint(0).size();
  QStringList arguments = QString("-v error -y -f rawvideo -pix_fmt bgr0 -s %1x%2 -r %3 -i -")
                              .arg(size.width())
                              .arg(size.height())
                              .arg(kFramesASecond)
                              .split(' ');
  if (!sound.isEmpty()) arguments += {"-i", sound, "-c:a", "aac", "-b:a", "160k"};
  arguments += QString(
                   "-vf scale=out_color_matrix=bt601:out_range=tv,format=yuv420p -colorspace smpte170m "
                   "-c:v libx264 -preset veryslow -crf 13 -movflags +faststart")
                   .split(' ');
  // Added after the splitting, so a path may contain spaces.
  arguments += path;
  QProcess ffmpeg;
  ffmpeg.setProcessChannelMode(QProcess::ForwardedChannels);
  ffmpeg.start("ffmpeg", arguments);

  const int together = std::thread::hardware_concurrency();
  for (int first = 0; first < frames; first += together) {
    std::vector<std::future<QImage>> painted;
    for (int i = first; i < std::min(frames, first + together); ++i)
      painted.push_back(std::async(std::launch::async, paint, i));
    for (auto& frame : painted) {
      const QImage picture = frame.get().convertToFormat(QImage::Format_RGB32);
      // Four bytes a pixel leave no padding between rows.
      ffmpeg.write(reinterpret_cast<const char*>(picture.constBits()), picture.sizeInBytes());
    }
    while (ffmpeg.bytesToWrite() > 0 && ffmpeg.waitForBytesWritten(-1)) {
    }
  }
  // The end of the input tells ffmpeg to finish the file.
  ffmpeg.closeWriteChannel();
  if (!ffmpeg.waitForFinished(-1) || ffmpeg.exitCode() != 0) throw std::runtime_error("ffmpeg failed");
}
