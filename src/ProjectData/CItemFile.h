#pragma once

#include <QString>

// A temporary file of one item. Its name is reserved at once, the file comes when somebody writes it, and
// both go with the item. A copy has a name of its own and a copy of the file, if there is one.
// Without a temporary folder the name is empty, and whoever writes the file fails.
class CItemFile {
 public:
  explicit CItemFile(const char* extension);
  CItemFile(const CItemFile& other);
  CItemFile& operator=(const CItemFile& other);  // takes over the content, never the name
  ~CItemFile();

  const QString& Path() const { return m_path; }
  bool CopyFrom(const QString& path);  // replaces the file; false, and no change, when there is none at path
  void Remove();
  void Adopt(const QString& path);  // that file is ours from now on, instead of this one

 private:
  QString m_path;
};
