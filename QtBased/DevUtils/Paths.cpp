#include "QtBased/DevUtils/Paths.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDesktopServices>
#include <QDir>
#include <QStandardPaths>
#include <QUrl>
#include <cerrno>
#include <limits>
#include <mutex>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Paths.h"
#include "KavroBased/service/Guard.h"

QString CSysPathsEnumerater::EnumSystemPath(SystemPathEnumType kind) {
  const auto system = [](QStandardPaths::StandardLocation location) {
    return QDir::cleanPath(QStandardPaths::writableLocation(location));
  };
  const auto media = [&](QStandardPaths::StandardLocation location, const char* otherwise) {
    const QString folder = system(location);
    return !folder.isEmpty() && QDir(folder).exists() ? folder : QDir::homePath() + otherwise;
  };
  switch (kind) {
    case e_DesktopPath:
      return system(QStandardPaths::DesktopLocation);
    case e_HomePath:
      return QDir::homePath();
    case e_DocumentsPath:
      return system(QStandardPaths::DocumentsLocation);
    case e_MusicPath:
      return media(QStandardPaths::MusicLocation, "/Music");
    case e_PicturesPath:
      return media(QStandardPaths::PicturesLocation, "/Pictures");
    case e_MoviesPath:
      return media(QStandardPaths::MoviesLocation, "/Videos");
    case e_AppDataPath:
      return system(QStandardPaths::AppDataLocation);
  }
  return {};
}

QString FolderOrHome(const QString& folder) { return QFileInfo(folder).isDir() ? folder : QDir::homePath(); }

namespace {

// The first folder of a row, "name", "name-1", "name-2"…, that is ours alone. Instances tell each other by a
// lock on the folder itself, which ends with the process; a folder left by one that has ended is taken over.
class CTmpFolder {
 public:
  ~CTmpFolder() { rmdir(path_.c_str()); }  // when nothing is left in it

  std::string Path() {
    std::lock_guard lock(mutex_);
    if (!IsInPlace()) Take();
    return path_;
  }

 private:
  // Also right after opening: another instance may have removed the folder in between.
  bool IsInPlace() const {
    struct stat held, there;
    return fd_ >= 0 && fstat(fd_, &held) == 0 && lstat(path_.c_str(), &there) == 0 &&
           held.st_ino == there.st_ino && held.st_dev == there.st_dev;
  }

  void Take() {
    const std::string program = KavroBased::extract_file_name(KavroBased::get_executable_path());
    const std::string first = QDir::tempPath().toStdString() + "/" + KavroBased::change_file_ext(program, "");
    // One that was removed is made again, for whoever has names of files there.
    for (int i = path_.empty() ? 0 : -1;; ++i) {
      if (fd_ >= 0) close(fd_);
      if (i >= 0) path_ = i == 0 ? first : first + "-" + std::to_string(i);
      if (mkdir(path_.c_str(), 0700) != 0 && errno != EEXIST) {
        fd_ = -1;
        Throw(e_General, "get sys tmp path failed.");
      }
      // What isn't a real folder of this user's may have been planted here.
      fd_ = open(path_.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
      struct stat held;
      if (fd_ >= 0 && fstat(fd_, &held) == 0 && held.st_uid == geteuid() &&
          flock(fd_, LOCK_EX | LOCK_NB) == 0 && fchmod(fd_, 0700) == 0 && IsInPlace())
        return;
    }
  }

  std::mutex mutex_;
  int fd_ = -1;
  std::string path_;
};

}  // namespace

std::string GetAppTmpDirPath() {
  static CTmpFolder folder;
  return folder.Path();
}

bool is_dir_can_write(const char* path) {
  return Guard(false, [&] {
    struct stat status;
    if (stat(NotNull(path), &status) != 0) Throw(e_General, "is_dir_can_write: Can't stat the directory");
    if (!S_ISDIR(status.st_mode) || access(path, W_OK | X_OK) != 0)
      Throw(e_General, "is_dir_can_write: Can't Write");
    return true;
  });
}

quint64 getPathDiskFreeSpace(const char* path) {
  return Guard(quint64(0), [&] {
    if (!*NotNull(path)) Throw(e_General, "path empty");
    struct statvfs status;
    if (statvfs(path, &status) != 0) Throw(e_General, "Can not Detect Disk FreeRoom");
    return quint64(status.f_bavail) * status.f_frsize;
  });
}

quint64 getLargestFileSize(const char* path) {
  return Guard(quint64(0), [&] {
    KavroBased::CTmpFile name(NotNull(path), ".tmp");
    name.SetOwned(true);
    QFile file(QString::fromStdString(name.GetFilePathName()));
    const auto writes = [&](QIODevice::OpenMode mode) {
      return file.open(mode | QIODevice::Unbuffered) && file.write("x") == 1;
    };
    if (!writes(QIODevice::WriteOnly)) return std::numeric_limits<quint64>::max();
    file.close();
    if (!writes(QIODevice::ReadWrite))
      Throw(e_FileOperation,
            "Can't change a file in " + std::string(path) + ": " + file.errorString().toStdString());
    // No place beyond the largest size can be gone to, and going there writes nothing.
    off_t largest = 0;
    for (off_t part = off_t(1) << 62; part > 0; part /= 2)
      if (lseek(file.handle(), largest + part, SEEK_SET) >= 0) largest += part;
    return quint64(largest);
  });
}

void OpenFloderWithShell(QString folder, QString file) {
  if (folder.isEmpty() || !QDir(folder).exists()) return;
  const auto open = [folder] { QDesktopServices::openUrl(QUrl::fromLocalFile(folder)); };
  if (file.isEmpty() || !QDir(folder).exists(file)) return open();

  QDBusMessage show =
      QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                     "org.freedesktop.FileManager1", "ShowItems");
  const QUrl url = QUrl::fromLocalFile(QDir(folder).absoluteFilePath(file));
  show << QStringList{QString::fromLatin1(url.toEncoded())} << QString();
  auto* answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(show), qApp);
  QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, [answer, open] {
    if (answer->isError()) open();  // the desktop has no such file manager
    answer->deleteLater();
  });
}
