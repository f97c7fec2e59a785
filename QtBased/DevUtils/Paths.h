#pragma once

#include <QString>
#include <string>

enum SystemPathEnumType {
  e_DesktopPath,
  e_HomePath,
  e_DocumentsPath,
  e_MusicPath,
  e_PicturesPath,
  e_MoviesPath,
  e_AppDataPath,  // follows from the organisation's and the application's name
};

struct CSysPathsEnumerater {
  // Without a trailing separator. Makes nothing; the folder may be missing.
  static QString EnumSystemPath(SystemPathEnumType kind);
};

// Where a file dialog begins: in that folder, or at home when it is gone, as a camera's card often is.
QString FolderOrHome(const QString& folder);

// The folder for this instance's temporary files, made when missing. No other running instance uses it, and
// nobody but the user can open it; what an earlier run left there is ours to delete. Any thread.
// Throws CBaseException when there is none to be had.
std::string GetAppTmpDirPath();

// False, or 0, says why in the last exception.
bool is_dir_can_write(const char* path);
quint64 getPathDiskFreeSpace(const char* path);  // bytes that the user may still write
// How large a file can get in the folder, tried with one that is gone again. 0: none can be changed there
// once it is closed, as on some network shares. Where none can be made at all, no limit is known.
quint64 getLargestFileSize(const char* path);

// Shows the folder in the desktop's file manager, with the file selected when it names one. Nothing happens
// when there is no such folder.
void OpenFloderWithShell(QString folder, QString file);
