/*
 * Sets up a small project for tests and supplies clips to fill it and measures to judge it.
 * Project joins the source data and the media manager to the AV manager, and Import turns the
 * manager's signals into a plain call that returns when the import is over. The free functions
 * make clips, grab the picture at a given time, and reduce pictures and sound to single numbers.
 */
#pragma once

#include <gmock/gmock.h>

#include <QEventLoop>
#include <QFileInfo>
#include <QImage>
#include <QTemporaryDir>

#include "KavroBased/service/Exception.h"
#include "ProjectData/CRZAVBaseGrapPic.h"
#include "ProjectData/CRZPicGroupItem.h"
#include "ProjectMgr/CRZMediaSrcMgr.h"
#include "QtBased/DevUtils/Pictures.h"
#include "platform/media/import/Clips.h"

// A project as the main window sets it up, with one empty title.
struct Project {
  Project() {
    // At a width of 720, 4:3 gives a height of 540, and 16:9 gives 405, for which the even 404 is
    // used.
    for (const auto& [name, height] : {std::pair("4x3.png", 540), {"16x9.png", 404}}) {
      QImage background(720, height, QImage::Format_RGB32);
      background.fill(Qt::black);
      SavePicture(background, folder.filePath(name));
    }
    data.SetAVManager(Manager());
    manager.SetAVManager(Manager());
    manager.SetMediaSrcDataStructure(&data);
    manager.SetPicGroupBGPic(folder.filePath("4x3.png"));
    manager.SetPicGroupWideBGPic(folder.filePath("16x9.png"));
    data.CreateNewTitleItem(-1);
  }

  // Imports into a title, the last one unless said otherwise. Returns the failures as "name: reason".
  QStringList Import(const QStringList& files, int title = -1, int position = -1) {
    QStringList failures;
    QEventLoop loop;
    // The loop is the context of the connections, so they end with it and cannot write to failures
    // after the return.
    QObject::connect(&manager, &CRZMediaSrcMgr::signal_OnSingleFileImportFailed, &loop,
                     [&](QString path, QString reason, int) {
                       failures.append(QFileInfo(path).fileName() + ": " + reason);
                     });
    QObject::connect(&manager, &CRZMediaSrcMgr::signal_OnAllFilesImportFinished, &loop, &QEventLoop::quit);
    // A cancelled import has to end the loop as well, or exec would not return. A quit before exec
    // is lost, so the end must be reported from within the loop.
    QObject::connect(&manager, &CRZMediaSrcMgr::signal_OnImportCancelled, &loop, &QEventLoop::quit);
    manager.slot_ImportMediaFiles(files, title, position);
    loop.exec();
    return failures;
  }

  CRZTitleItem* Title(int index = -1) const { return data.GetTitleItemByIndex(index); }
  // Gives null if the child of the last title is not a video.
  CRZVideoItem* Film(int child = 0) const { return dynamic_cast<CRZVideoItem*>(Title()->Child(child)); }
  QStringList Names(int title = -1) const {
    QStringList names;
    for (const IRZSourceItem* child : Title(title)->getChildItems()) names.append(child->Name());
    return names;
  }

  // Declared first and so removed last, after the manager that was given paths into it.
  QTemporaryDir folder;
  CRZSourceData data;
  CRZMediaSrcMgr manager;
};

inline QString Clip(const char* name, const char* arguments) {
  return QString::fromStdString(MakeClip(name, arguments));
}

// Three seconds of a moving picture with a tone.
inline QString SmallFilm(const char* name = "film.mp4") {
  return Clip(name,
              "-f lavfi -i testsrc2=size=320x240:rate=25:duration=3 -f lavfi -i sine=duration=3 "
              "-c:v libx264 -preset ultrafast -crf 10 -pix_fmt yuv420p -c:a aac -shortest");
}

inline QImage PictureOf(AVBased::IAVSource* source, unsigned ms) {
  const QTemporaryDir folder;
  const QString path = folder.filePath("picture.png");
  CRZAVBaseGrapPic grabber(source, ms, false);
  EXPECT_TRUE(grabber.grapPicAndSaveTo(path.toUtf8(), e_PNG, -1, -1));
  // The picture is loaded before the folder is deleted on return. If grabbing failed, the result
  // is a null image.
  return QImage(path);
}

// How far two pictures are apart: 0 the same, 255 black and white.
inline double Difference(const QImage& a, const QImage& b) {
  // Pictures of different size and null ones get a value far above the possible 255, so they fail
  // any sensible limit.
  if (a.size() != b.size() || a.isNull()) return 1000;
  double sum = 0;
  for (int y = 0; y < a.height(); ++y)
    for (int x = 0; x < a.width(); ++x) {
      const QRgb p = a.pixel(x, y), q = b.pixel(x, y);
      sum += std::abs(qRed(p) - qRed(q)) + std::abs(qGreen(p) - qGreen(q)) + std::abs(qBlue(p) - qBlue(q));
    }
  // Divides by the three channels and by the pixels: black against white adds 765 for each pixel,
  // which gives 255.
  return sum / 3 / a.width() / a.height();
}

// The mean strength of the sound between two times, 0 to 1.
inline double Loudness(AVBased::IAVSource* source, unsigned from, unsigned to) {
  source->Seek(from);
  double sum = 0;
  unsigned count = 0;
  AVBased::IRawAudioFrame* sound = nullptr;
  AVBased::IRawVideoFrame* picture = nullptr;
  while (source->ReadFrame(&sound, &picture, nullptr, AVBased::dtAudio)) {
    if (!sound) continue;
    // Time stamps are in ticks, so the limit in milliseconds is converted. A frame that begins
    // before the limit is counted whole, even if it reaches beyond.
    if (sound->GetTimeStamp() >= to * AVBased::audioTicksPerMs) break;
    unsigned bytes = 0;
    const auto* samples = reinterpret_cast<const int16_t*>(sound->GetBuffer(0, &bytes));
    for (unsigned i = 0; i < bytes / 2; ++i) sum += std::abs(samples[i] / 32768.);
    count += bytes / 2;
  }
  // Without any samples the result is 0, and not a division by zero.
  return count ? sum / count : 0;
}
