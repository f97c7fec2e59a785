#include "ProjectData/CItemFile.h"

#include <QFile>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/DevUtils/Paths.h"

CItemFile::CItemFile(const char* extension) {
  Guard([&] {
    m_path = QString::fromStdString(KavroBased::CTmpFile(GetAppTmpDirPath(), extension).GetFilePathName());
  });
}

CItemFile::CItemFile(const CItemFile& other)
    : CItemFile(other.m_path.mid(other.m_path.lastIndexOf('.')).toUtf8().constData()) {
  CopyFrom(other.m_path);
}

CItemFile& CItemFile::operator=(const CItemFile& other) {
  if (this != &other && !CopyFrom(other.m_path)) Remove();
  return *this;
}

CItemFile::~CItemFile() { Remove(); }

void CItemFile::Remove() { QFile::remove(m_path); }

bool CItemFile::CopyFrom(const QString& path) {
  if (path == m_path || !QFile::exists(path)) return false;
  Remove();
  return QFile::copy(path, m_path);
}

void CItemFile::Adopt(const QString& path) {
  if (path == m_path || !QFile::exists(path)) return;
  Remove();
  m_path = path;
}
