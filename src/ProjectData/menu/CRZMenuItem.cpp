/*
 * Keeps what lies on a menu page and the titles or chapters it stands for. Elements get their
 * layers in steps as they are added, and UpdateVisibleElemsLayer deals them anew by kind. A
 * removed element moves to a second list that the page owns too, from where it can be restored, so
 * pointers to it stay valid. Nodes only point to their elements.
 */
#include "ProjectData/menu/CRZMenuItem.h"

#include <algorithm>

#include "ProjectData/DiscFrame.h"
#include "ProjectData/ListHelpers.h"

// The movie gets the page while that is still being built, which works because its constructor
// just stores the pointer.
CRZMenuItem::CRZMenuItem(MenuType type, AVBased::IAVManager* manager)
    : m_type(type), m_manager(manager), m_movie(this, manager) {}

CRZMenuItem::~CRZMenuItem() = default;

QSize CRZMenuItem::GetPageSize() const { return {discWidth, DiscHeight(m_ratio == e_Ratio16x9)}; }

void CRZMenuItem::SetHasAnimation(bool on) {
  // Switching on twice keeps the animation that is there, along with its source and file.
  if (on != GetHasAnimation()) m_animation.reset(on ? new CRZMenuAnimation(this, m_manager) : nullptr);
}

CBaseTime CRZMenuItem::GetTotalDuration() const {
  return GetHasAnimation() ? introLength + loopLength : loopLength;
}

// ---- Elements

namespace {

// Leaves room for an element's child: elements start at 0, 5, 10, and a text button at 5 has its
// label at 6.
constexpr int layersOfAnElement = 5;

}  // namespace

void CRZMenuItem::AddVisibleElem(CRZMenuVisibleElem* elem) {
  m_elems.emplace_back(elem);
  elem->SetLayer(m_nextLayer);
  m_nextLayer += layersOfAnElement;
}

bool CRZMenuItem::RemoveVisiblElem(const CRZMenuVisibleElem* elem) {
  const auto found =
      std::find_if(m_elems.begin(), m_elems.end(), [&](const auto& one) { return one.get() == elem; });
  if (found == m_elems.end()) return false;
  // Moved out before the erase, which would otherwise destroy the element.
  m_removedElems.push_back(std::move(*found));
  m_elems.erase(found);
  return true;
}

CRZMenuVisibleElem* CRZMenuItem::RestoreVisibleElem(
    const std::function<bool(const CRZMenuVisibleElem*)>& wanted) {
  const auto found = std::find_if(m_removedElems.begin(), m_removedElems.end(),
                                  [&](const auto& one) { return wanted(one.get()); });
  if (found == m_removedElems.end()) return nullptr;
  // The page owns it again through AddVisibleElem, which puts it last in the list and on the next
  // layer, not on its old one.
  CRZMenuVisibleElem* elem = found->release();
  m_removedElems.erase(found);
  AddVisibleElem(elem);
  return elem;
}

std::vector<CRZMenuVisibleElem*> CRZMenuItem::GetVisibleElems(CRZMenuVisibleElem::ElemTypes types) const {
  std::vector<CRZMenuVisibleElem*> elems;
  for (const auto& elem : m_elems)
    if (types & elem->GetElemType()) elems.push_back(elem.get());
  return elems;
}

void CRZMenuItem::UpdateVisibleElemsLayer() {
  using Elem = CRZMenuVisibleElem;
  m_nextLayer = 0;
  // From back to front. Within a kind the order of adding counts: one video and two pictures get
  // 0, 5 and 10, and the next element added gets 15.
  for (const auto type : {Elem::e_DecorationVideo, Elem::e_DecorationPic, Elem::e_Thumbnail,
                          Elem::e_ThumbnailButton, Elem::e_Button, Elem::e_TextButton, Elem::e_Text})
    for (CRZMenuVisibleElem* elem : GetVisibleElems(type)) {
      elem->SetLayer(m_nextLayer);
      m_nextLayer += layersOfAnElement;
    }
}

// ---- Titles or chapters

void CRZMenuItem::AddContentNode(CRZMenuContentNode* node) { m_nodes.emplace_back(node); }

std::unique_ptr<CRZMenuContentNode> CRZMenuItem::RemoveContentNode(int index) {
  // Unlike in GetContentNode, a negative index doesn't mean the last entry here.
  if (index < 0 || index >= GetContentNodeCount()) return nullptr;
  std::unique_ptr<CRZMenuContentNode> node = std::move(m_nodes[index]);
  m_nodes.erase(m_nodes.begin() + index);
  return node;
}

CRZMenuContentNode* CRZMenuItem::GetContentNode(int index) const { return EntryOrLast(m_nodes, index); }

int CRZMenuItem::IndexOfContentNode(const CRZMenuContentNode* node) const {
  const auto found =
      std::find_if(m_nodes.begin(), m_nodes.end(), [&](const auto& one) { return one.get() == node; });
  return found == m_nodes.end() ? -1 : static_cast<int>(found - m_nodes.begin());
}

CRZMenuContentNode* CRZMenuItem::GetContentNodeByName(QString name) const {
  for (const auto& node : m_nodes)
    if (node->GetContentName() == name) return node.get();
  return nullptr;
}

CRZMenuContentNode* CRZMenuItem::GetContentNodeByViewElem(const CRZMenuVisibleElem* elem) const {
  // Null finds the first node that has no view element.
  for (const auto& node : m_nodes)
    if (node->GetNodeViewElem() == elem) return node.get();
  return nullptr;
}
