/*
 * Keeps a title's or chapter's name in step with its thumbnail button, and holds the pages below
 * it. Pages come in as plain pointers that the node then owns.
 */
#include "ProjectData/menu/CRZMenuContentNode.h"

#include <utility>

#include "ProjectData/ListHelpers.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuItem.h"

CRZMenuContentNode::CRZMenuContentNode(NodeType type) : m_type(type) {}
// Defined here because destroying the pages needs the whole CRZMenuItem, which the header only
// declares.
CRZMenuContentNode::~CRZMenuContentNode() = default;

void CRZMenuContentNode::SetContentName(QString name) {
  m_name = name;
  // Without a thumbnail button only the node is named, so set the view element first.
  if (const auto* button = dynamic_cast<CRZMenuThumbnailButton*>(m_elem))
    button->GetThumbnailItem()->SetContentName(name);
}

void CRZMenuContentNode::AddChildMenus(const std::vector<CRZMenuItem*>& pages) {
  for (CRZMenuItem* page : pages) m_pages.emplace_back(page);
}

std::vector<std::unique_ptr<CRZMenuItem>> CRZMenuContentNode::ClearChildMenus() {
  // Hands the pages to the caller and leaves the node with none.
  return std::exchange(m_pages, {});
}

std::vector<CRZMenuItem*> CRZMenuContentNode::GetChildMenus() const { return Pointers(m_pages); }

CRZMenuItem* CRZMenuContentNode::GetChildMenu(int index) const { return EntryOrLast(m_pages, index); }

CRZMenuItem* CRZMenuContentNode::GetChildMenuByName(QString name) const {
  for (const auto& page : m_pages)
    if (page->GetMenuName() == name) return page.get();
  return nullptr;
}
