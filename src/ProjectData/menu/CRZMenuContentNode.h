#pragma once

#include <QString>
#include <memory>
#include <vector>

class CRZMenuItem;
class CRZMenuVisibleElem;

// A title or a chapter on a menu page. A title has the pages of its chapters, and owns them.
class CRZMenuContentNode {
 public:
  enum NodeType { e_TitleNode = 0, e_ChapterNode = 1 };

  explicit CRZMenuContentNode(NodeType type);
  ~CRZMenuContentNode();

  QString GetContentName() const { return m_name; }  // the title's or the chapter's
  void SetContentName(QString name);                 // also names the thumbnail that shows it
  CRZMenuVisibleElem* GetNodeViewElem() const { return m_elem; }
  void SetNodeViewElem(CRZMenuVisibleElem* elem) { m_elem = elem; }  // the page's

  // An index below 0 means the last page, and null that there is none.
  void AddChildMenus(const std::vector<CRZMenuItem*>& pages);
  std::vector<std::unique_ptr<CRZMenuItem>> ClearChildMenus();
  std::vector<CRZMenuItem*> GetChildMenus() const;
  int GetChildMenuCount() const { return static_cast<int>(m_pages.size()); }
  CRZMenuItem* GetChildMenu(int index) const;
  CRZMenuItem* GetChildMenuByName(QString name) const;

 private:
  const NodeType m_type;
  QString m_name;
  CRZMenuVisibleElem* m_elem = nullptr;
  std::vector<std::unique_ptr<CRZMenuItem>> m_pages;
};
