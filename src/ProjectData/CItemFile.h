#pragma once

#include <QString>

// A temporary file of one item. Its name is reserved at once, the file comes when somebody writes it, and
// both go with the item. A copy has a name of its own and a copy of the file, if there is one.
// Without a temporary folder the name is empty, and whoever writes the file fails.
// Files may get lost: the disk was full, or somebody cleared the temporary folder. Whoever writes an item's
// timeline, which is before every preview and every disc, also writes again what else the item misses.
class CItemFile {
 public:
  explicit CItemFile(const char* extension);
  CItemFile(const CItemFile& other);
  CItemFile& operator=(const CItemFile& other);  // as Follow: never takes over the name
  ~CItemFile();

  const QString& Path() const { return m_path; }
  // Replaces the file by a copy. False, and no change: there is none at path. Throws when the copy can't be
  // written; the old file is still there then.
  bool CopyFrom(const QString& path);
  // For what can be made again: holds the same as that file from now on, or nothing. Never throws.
  void Follow(const QString& path);
  void Take(CItemFile& other);  // its file, or none, instead of the one here
  void Remove();
  void Renew();  // removes it, and reserves another name: somebody may still be writing under the old one
  void Adopt(const QString& path);  // that file is ours from now on, instead of this one

 private:
  QByteArray Extension() const;

  QString m_path;
};
