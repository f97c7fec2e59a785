/*
 * Ties a file in the temporary folder to the life of an object. Copying and assigning both go
 * through Follow, which copies the contents and leaves each object its own name; a copy that fails
 * ends with no file rather than an outdated one. After construction only Renew and Adopt change
 * the name.
 */
#include "ProjectData/CItemFile.h"

#include <QFile>
#include <filesystem>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/DevUtils/Paths.h"

CItemFile::CItemFile(const char* extension) {
  Guard([&] {
    m_path = QString::fromStdString(KavroBased::CTmpFile(GetAppTmpDirPath(), extension).GetFilePathName());
  });
}

CItemFile::CItemFile(const CItemFile& other) : CItemFile(other.Extension().constData()) {
  Follow(other.m_path);
}

CItemFile& CItemFile::operator=(const CItemFile& other) {
  Follow(other.m_path);
  return *this;
}

CItemFile::~CItemFile() { Remove(); }

QByteArray CItemFile::Extension() const { return m_path.mid(m_path.lastIndexOf('.')).toUtf8(); }

void CItemFile::Remove() { QFile::remove(m_path); }

void CItemFile::Renew() {
  Remove();
  // The temporary object ends here and removes at most a file under the new name; the name itself
  // stays with us.
  m_path = CItemFile(Extension().constData()).m_path;
}

bool CItemFile::CopyFrom(const QString& path) {
  if (path == m_path || !QFile::exists(path)) return false;
  if (m_path.isEmpty()) Throw(e_FileOperation, "There is no temporary folder");
  // Written beside the old file and then renamed over it, so a copy that breaks off halfway leaves
  // the old one whole.
  const std::string own = m_path.toStdString(), beside = own + ".new";
  std::error_code failed, ignored;
  std::filesystem::copy_file(path.toStdString(), beside, std::filesystem::copy_options::overwrite_existing,
                             failed);
  if (!failed) std::filesystem::rename(beside, own, failed);
  if (!failed) return true;
  std::filesystem::remove(beside, ignored);
  Throw(e_FileOperation, "Can't write " + own + ": " + failed.message());
}

void CItemFile::Follow(const QString& path) {
  if (path != m_path && !Guard(false, [&] { return CopyFrom(path); })) Remove();
}

void CItemFile::Take(CItemFile& other) {
  std::error_code none;
  std::filesystem::rename(other.m_path.toStdString(), m_path.toStdString(), none);
  // The rename also fails when the other has no file, and then ours must go too.
  if (none) Remove();
}

void CItemFile::Adopt(const QString& path) {
  if (path == m_path || !QFile::exists(path)) return;
  Remove();
  m_path = path;
}
