/*
 * Keeps a profile as an XML document in memory and hands out small views that read and write its
 * elements directly. Loading and cloning copy a whole document, then bind new views to the
 * elements of the copy. Saving prints the document as it stands, so what was set through a view
 * needs no further step. The profile owns the views; callers get bare pointers, which end with the
 * profile or its next successful load.
 */
#include <tinyxml.h>

#include <algorithm>
#include <charconv>
#include <cstring>
#include <map>
#include <memory>
#include <string>

#include "KavroBased/Files.h"
#include "KavroBased/service/Guard.h"
#include "platform/IProfile.h"

namespace {

// An element's attributes as values. Their texts never depend on the user's language.
class CAttributes {
 public:
  explicit CAttributes(TiXmlElement* element) : element_(element) {}

  const char* GetText(const char* name) const { return element_->Attribute(name); }
  // Null is stored as an empty text, so the attribute exists afterwards and GetText no longer
  // gives null for it.
  void SetText(const char* name, const char* value) { element_->SetAttribute(name, value ? value : ""); }

  // Stays 0 when the attribute is missing, doesn't begin with a number or doesn't fit T. What
  // follows a number is ignored: "25 fps" gives 25. Leading blanks aren't skipped, so " 25" gives
  // 0.
  template <class T>
  T GetNumber(const char* name) const {
    const char* text = GetText(name);
    T value{};
    if (text) std::from_chars(text, text + std::strlen(text), value);
    return value;
  }
  template <class T>
  void SetNumber(const char* name, T value) {
    // Holds the shortest text that reads back as the same double; one byte is kept for the zero,
    // which to_chars doesn't write.
    char text[64];
    *std::to_chars(text, text + sizeof text - 1, value).ptr = 0;
    SetText(name, text);
  }

 protected:
  TiXmlElement* const element_;
};

class CFormatParam final : public IFormatParam, CAttributes {
 public:
  using CAttributes::CAttributes;
  const char* GetExporter() override { return GetText("Exporter"); }
  void SetExporter(const char* value) override { SetText("Exporter", value); }
  const char* GetContainer() override { return GetText("Container"); }
  void SetContainer(const char* value) override { SetText("Container", value); }
  int GetKind() override { return GetNumber<int>("Kind"); }
  void SetKind(int value) override { SetNumber("Kind", value); }
};

class CVideoParam final : public IVideoParam, CAttributes {
 public:
  using CAttributes::CAttributes;
  const char* GetCodec() override { return GetText("Codec"); }
  void SetCodec(const char* value) override { SetText("Codec", value); }
  int GetWidth() override { return GetNumber<int>("Width"); }
  void SetWidth(int value) override { SetNumber("Width", value); }
  int GetHeight() override { return GetNumber<int>("Height"); }
  void SetHeight(int value) override { SetNumber("Height", value); }
  double GetFrameRate() override { return GetNumber<double>("FrameRate"); }
  void SetFrameRate(double value) override { SetNumber("FrameRate", value); }
  int GetBitRate() override { return GetNumber<int>("BitRate"); }
  void SetBitRate(int value) override { SetNumber("BitRate", value); }
  const char* GetAspect() override { return GetText("Aspect"); }
  void SetAspect(const char* value) override { SetText("Aspect", value); }
  int GetFromSource() override { return GetNumber<int>("FromSource"); }
  void SetFromSource(int value) override { SetNumber("FromSource", value); }
};

class CAudioParam final : public IAudioParam, CAttributes {
 public:
  using CAttributes::CAttributes;
  const char* GetCodec() override { return GetText("Codec"); }
  void SetCodec(const char* value) override { SetText("Codec", value); }
  int GetBitRate() override { return GetNumber<int>("BitRate"); }
  void SetBitRate(int value) override { SetNumber("BitRate", value); }
  int GetSampleRate() override { return GetNumber<int>("SampleRate"); }
  void SetSampleRate(int value) override { SetNumber("SampleRate", value); }
  int GetChannels() override { return GetNumber<int>("Channels"); }
  void SetChannels(int value) override { SetNumber("Channels", value); }
  long long GetLayout() override { return GetNumber<long long>("Layout"); }
  void SetLayout(long long value) override { SetNumber("Layout", value); }
  int GetFromSource() override { return GetNumber<int>("FromSource"); }
  void SetFromSource(int value) override { SetNumber("FromSource", value); }
};

// The value is the text inside the element, not an attribute. An empty element gives "", which a
// caller can tell from an option that isn't there: for that GetOption gives null.
class COption final : public IOption {
 public:
  explicit COption(TiXmlElement* element) : element_(element) {}
  const char* GetValue() override {
    const char* text = element_->GetText();
    return text ? text : "";
  }

 private:
  TiXmlElement* const element_;
};

class CProfile;

// Goes through the profile for each node that it returns or removes, because the profile owns them
// all.
class CNode final : public ITixmlNode, CAttributes {
 public:
  CNode(CProfile* profile, TiXmlElement* element) : CAttributes(element), profile_(profile) {}
  const char* GetName() override { return element_->Value(); }
  ITixmlNode* FirstChild(const char* name) override;
  ITixmlNode* NextSibling(const char* name) override;
  ITixmlNode* AddChild(const char* name, ITixmlNode* before) override;
  void RemoveChild(ITixmlNode* child) override;
  const char* GetAttribute(const char* name) override { return GetText(name); }
  int GetIntAttribute(const char* name) override { return GetNumber<int>(name); }
  double GetDoubleAttribute(const char* name) override { return GetNumber<double>(name); }
  void SetAttribute(const char* name, const char* value) override { SetText(name, value); }
  void SetIntAttribute(const char* name, int value) override { SetNumber(name, value); }
  void SetDoubleAttribute(const char* name, double value) override { SetNumber(name, value); }

 private:
  CProfile* const profile_;
};

// Has no setters of its own: changes go through the node that GetInterface gives for the same
// element, and the getters here see them at once.
class CCustomParam final : public ICustomParam, CAttributes {
 public:
  CCustomParam(CProfile* profile, TiXmlElement* element) : CAttributes(element), profile_(profile) {}
  int GetInteger(const char* name) override { return GetNumber<int>(name); }
  double GetDouble(const char* name) override { return GetNumber<double>(name); }
  void* GetInterface(const char* name) override;

 private:
  CProfile* const profile_;
};

class CProfile final : public IProfile {
 public:
  // The document is empty at first, so the parameter getters and GetOption give null until Load
  // succeeds.
  CProfile() = default;
  explicit CProfile(const TiXmlDocument& document) : document_(document) { Bind(); }

  void Release() override { delete this; }

  bool Load(const char* path) override {
    return Guard(false, [&] {
      // Read into a local document, so that a file that can't be read or holds no profile leaves
      // the present one and its views as they were.
      TiXmlDocument document;
      if (!document.LoadFile(NotNull(path), TIXML_ENCODING_UTF8))
        Throw(e_FileOperation, std::string("Can't read the profile ") + path + ": " + document.ErrorDesc());
      // Only Format must be there. Without Video, Audio or Custom the profile loads, and the
      // getter of the missing part gives null.
      if (!TiXmlHandle(&document).FirstChild("Profile").FirstChild("Format").ToElement())
        Throw(e_FileOperation, std::string("There is no profile in ") + path);
      // The assignment deletes the old elements, to which the views still point until Bind has
      // replaced them.
      document_ = document;
      Bind();
      return true;
    });
  }

  bool Save(const char* path) override {
    return Guard(false, [&] {
      TiXmlPrinter printer;
      document_.Accept(&printer);
      KavroBased::replace_file(NotNull(path), printer.Str());
      return true;
    });
  }

  IProfile* Clone() override {
    return Guard<IProfile*>(nullptr, [&] { return new CProfile(document_); });
  }

  IAudioParam* GetAudioParam() override { return audio_.get(); }
  IVideoParam* GetVideoParam() override { return video_.get(); }
  IFormatParam* GetFormatParam() override { return format_.get(); }
  ICustomParam* GetCustomParam() override { return custom_.get(); }

  IOption* GetOption(const char* name) override {
    return Guard<IOption*>(nullptr, [&]() -> IOption* {
      // TiXmlHandle passes null on, so a profile without Options ends in a null element just as an
      // unknown name does.
      TiXmlElement* element = Root().FirstChild("Options").FirstChild(NotNull(name)).ToElement();
      if (!element) return nullptr;
      std::unique_ptr<COption>& option = options_[element];
      if (!option) option = std::make_unique<COption>(element);
      return option.get();
    });
  }

  // An element gets its node at the first request and the same one later, so walking the tree
  // twice gives equal pointers. Null passes through, which is how a walk by FirstChild and
  // NextSibling ends.
  ITixmlNode* NodeOf(TiXmlElement* element) {
    if (!element) return nullptr;
    std::unique_ptr<CNode>& node = nodes_[element];
    if (!node) node = std::make_unique<CNode>(this, element);
    return node.get();
  }

  // Compares the child's address without reading through it, so null and pointers to no node of
  // this profile are ignored, as is a node with another parent. The map is ordered by element,
  // hence the search through all nodes.
  void Remove(TiXmlElement* parent, ITixmlNode* child) {
    const auto found = std::find_if(nodes_.begin(), nodes_.end(),
                                    [&](const auto& known) { return known.second.get() == child; });
    if (found == nodes_.end() || found->first->Parent() != parent) return;
    TiXmlElement* element = found->first;
    // Must precede RemoveChild, which deletes the element with all below it: Forget walks that
    // subtree, and a node left behind could later be found for a new element at the same address.
    Forget(element);
    parent->RemoveChild(element);
  }

 private:
  TiXmlHandle Root() { return TiXmlHandle(&document_).FirstChild("Profile"); }

  // Drops nodes and options, which are made again on demand, but replaces the four parameter views
  // at once, with null where the element is missing.
  void Bind() {
    nodes_.clear();
    options_.clear();
    const auto bind = [this](const char* name, auto& view, auto... arguments) {
      using View = typename std::remove_reference_t<decltype(view)>::element_type;
      TiXmlElement* element = Root().FirstChild(name).ToElement();
      view = element ? std::make_unique<View>(arguments..., element) : nullptr;
    };
    bind("Format", format_);
    bind("Video", video_);
    bind("Audio", audio_);
    bind("Custom", custom_, this);
  }

  // Erases from the bottom up: for A with a child B, first B's node, then A's. Elements that
  // nobody asked for have no entry, and erasing them does nothing. The tree itself stays
  // unchanged, so the loop can go on to the next sibling.
  void Forget(TiXmlElement* element) {
    for (TiXmlElement* child = element->FirstChildElement(); child; child = child->NextSiblingElement())
      Forget(child);
    nodes_.erase(element);
  }

  TiXmlDocument document_;
  std::unique_ptr<CFormatParam> format_;
  std::unique_ptr<CVideoParam> video_;
  std::unique_ptr<CAudioParam> audio_;
  std::unique_ptr<CCustomParam> custom_;
  std::map<TiXmlElement*, std::unique_ptr<COption>> options_;
  std::map<TiXmlElement*, std::unique_ptr<CNode>> nodes_;
};

ITixmlNode* CNode::FirstChild(const char* name) {
  return profile_->NodeOf(name ? element_->FirstChildElement(name) : element_->FirstChildElement());
}

ITixmlNode* CNode::NextSibling(const char* name) {
  return profile_->NodeOf(name ? element_->NextSiblingElement(name) : element_->NextSiblingElement());
}

ITixmlNode* CNode::AddChild(const char* name, ITixmlNode* before) {
  // A `before` that is null or has another parent puts the new child at the end. InsertBeforeChild
  // copies its argument, so a temporary will do; LinkEndChild takes ownership, hence the `new`.
  if (TiXmlElement* next = before ? static_cast<CNode*>(before)->element_ : nullptr;
      next && next->Parent() == element_)
    return profile_->NodeOf(element_->InsertBeforeChild(next, TiXmlElement(name))->ToElement());
  return profile_->NodeOf(element_->LinkEndChild(new TiXmlElement(name))->ToElement());
}

void CNode::RemoveChild(ITixmlNode* child) { profile_->Remove(element_, child); }

// The pointer becomes void* from ITixmlNode*, so the caller must cast it back to just that type.
// Null and other names give null.
void* CCustomParam::GetInterface(const char* name) {
  return name && std::strcmp(name, "ITixmlNode") == 0 ? profile_->NodeOf(element_) : nullptr;
}

}  // namespace

IProfile* CreateProfile() {
  return Guard<IProfile*>(nullptr, [] { return new CProfile; });
}
