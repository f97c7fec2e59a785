/*
 * Takes a disc project from the setter calls, stores it as XML and builds it again from that file.
 * SaveProjectFile writes through CWriter and Load reads through XmlElement, with WritePages and
 * ReadPages serving both the main menus and those of each title. The two directions share nothing
 * but the names of elements and attributes, so a change to one needs the same change in the other.
 * What is saved must also stay within XmlElement's limits on size and depth.
 */
#include "disc/project/DiscProject.h"

#include <unistd.h>

#include <QByteArray>
#include <QXmlStreamWriter>
#include <cstdint>

#include "KavroBased/Files.h"
#include "KavroBased/service/Guard.h"
#include "disc/project/MissingFiles.h"
#include "pattern/XmlElement.h"

namespace {

// Null becomes an empty text, since a std::string can't be made from a null pointer.
std::string Copy(const char* text) { return text ? text : ""; }

constexpr int any = INT32_MAX;

std::string Text(const XmlElement& element, const char* name) { return element.Text(name).toStdString(); }
// A missing attribute gives 0, not the default of the member: without "createType" a loaded
// project has 0, while a new one has 2. Text that isn't a whole number throws.
int Number(const XmlElement& element, const char* name) { return element.Int(name, 0, -any, any); }

// Visits direct children only, in the order of the file. Titles, pages, buttons and chapters are
// numbered by that order, so it has to be kept.
template <class F>
void EachChild(const XmlElement& parent, const char* name, F read) {
  for (const XmlElement& child : parent.children)
    if (child.name == QLatin1String(name)) read(child);
}

class CWriter {
 public:
  CWriter() : xml_(&text_) {
    xml_.setAutoFormatting(true);
    xml_.writeStartDocument();
  }

  template <class F>
  void Element(const char* name, F content) {
    xml_.writeStartElement(name);
    content();
    xml_.writeEndElement();
  }
  // Must come before the first child of the element, because QXmlStreamWriter accepts attributes
  // only right after the start tag.
  void Value(const char* name, const std::string& value) {
    xml_.writeAttribute(name, QString::fromStdString(value));
  }
  void Value(const char* name, int value) { Value(name, std::to_string(value)); }

  std::string GetText() {
    xml_.writeEndDocument();
    // The writer doesn't throw when a text contains characters that XML forbids; it just remembers
    // the error, so one look at the end covers all values.
    if (xml_.hasError()) Throw(e_BadParameter, "The disc project holds a text that can't be stored");
    return text_.toStdString();
  }

 private:
  // Stands before xml_, which writes into it: members are made in this order and destroyed in
  // reverse.
  QByteArray text_;
  QXmlStreamWriter xml_;
};

void WritePages(CWriter& xml, const DiscMenu& menu) {
  for (const DiscPage& page : menu.pages)
    xml.Element("Page", [&] {
      xml.Value("intro", page.intro);
      xml.Value("loop", page.loop);
      xml.Value("normal", page.normal);
      xml.Value("hover", page.hover);
      xml.Value("down", page.down);
      for (const DiscButton& button : page.buttons)
        xml.Element("Button", [&] {
          xml.Value("l", button.left);
          xml.Value("t", button.top);
          xml.Value("r", button.right);
          xml.Value("b", button.bottom);
          xml.Value("code", button.code);
          xml.Value("title", button.title);
          xml.Value("menu", button.menu);
          xml.Value("chapter", button.chapter);
        });
    });
}

void ReadPages(const XmlElement& parent, DiscMenu& menu) {
  EachChild(parent, "Page", [&](const XmlElement& element) {
    DiscPage& page = menu.pages.emplace_back();
    page.intro = Text(element, "intro");
    page.loop = Text(element, "loop");
    page.normal = Text(element, "normal");
    page.hover = Text(element, "hover");
    page.down = Text(element, "down");
    EachChild(element, "Button", [&](const XmlElement& from) {
      DiscButton& button = page.buttons.emplace_back();
      button.left = Number(from, "l");
      button.top = Number(from, "t");
      button.right = Number(from, "r");
      button.bottom = Number(from, "b");
      button.code = Number(from, "code");
      button.title = Number(from, "title");
      button.menu = Number(from, "menu");
      button.chapter = Number(from, "chapter");
    });
  });
}

}  // namespace

void DiscButton::SetRect(int l, int t, int r, int b) {
  // Callers cut to 16 bits, which turns what lies left of the frame into large numbers.
  const auto whole = [](int value) { return static_cast<int16_t>(value); };
  // An edge 10 pixels left of the frame arrives as 65526 and becomes 65526 - 65536 = -10, while
  // 720 stays 720.
  left = whole(l);
  top = whole(t);
  right = whole(r);
  bottom = whole(b);
}

// The three arguments without names aren't stored, so they don't reach the project file either.
void DiscButton::SetAction(int newCode, int newTitle, int, int, int newMenu, int newChapter) {
  code = newCode;
  title = newTitle;
  menu = newMenu;
  chapter = newChapter;
}

// Codes 2, 3 and 5 count, but 4, daScenes, doesn't, so this can't be written as a range.
bool DiscButton::ShowsFilm() const {
  return code == daPlayTitle || code == daPlayChapter || code == daChapterPages;
}

void DiscPage::SetMenuVideos(const char* newIntro, const char* newLoop) {
  intro = Copy(newIntro);
  loop = Copy(newLoop);
}

void DiscPage::SetHighlightPictures(const char* newNormal, const char* newHover, const char* newDown, int,
                                    int, double) {
  normal = Copy(newNormal);
  hover = Copy(newHover);
  down = Copy(newDown);
}

void DiscTitle::SetQvlFile(const char* path) { qvl = Copy(path); }

void DiscSettings::SetSettings(int newMenuMode, int newCreateType, int newPlayback, int newOptimize,
                               int newMaxTasks, int newCores, int newSpeed, const char* newOutput,
                               const char* newProfile, const char* newLabel, const char* newBurner) {
  menuMode = newMenuMode;
  createType = newCreateType;
  playback = newPlayback;
  optimize = newOptimize;
  maxTasks = newMaxTasks;
  cores = newCores;
  speed = newSpeed;
  output = Copy(newOutput);
  profile = Copy(newProfile);
  label = Copy(newLabel);
  burner = Copy(newBurner);
}

// Pointers from AddTitle, AddMenuPGC and AddButton dangle after this. Those from GetSettings and
// GetVMG stay good, since these objects are only given new values.
void DiscProject::Reset() {
  settings = DiscSettings();
  firstPlay = 0;
  menu.pages.clear();
  titles.clear();
}

std::string DiscProject::FindMissingFile() const {
  std::string missing;
  const auto look = [&missing](const std::string& timeline) {
    // Keeps the first find: later calls do nothing once missing is set. The leading "::" reaches
    // the free function, which the member of the same name hides.
    if (missing.empty()) missing = ::FindMissingFile(timeline);
  };
  const auto lookBehind = [&](const DiscMenu& pages) {
    for (const DiscPage& page : pages.pages) {
      look(page.intro);
      look(page.loop);
    }
  };
  // Goes through the titles in order, each followed by its own chapter pages, and ends with the
  // main menus. The highlight pictures aren't looked at.
  for (const DiscTitle& title : titles) {
    look(title.qvl);
    lookBehind(title.menu);
  }
  lookBehind(menu);
  return missing;
}

bool DiscProject::SaveProjectFile(const char* path) {
  return Guard(false, [&] {
    ::unlink(NotNull(path));  // whatever happens next, no earlier project is burned in place of this one
    CWriter xml;
    xml.Element("DiscProject", [&] {
      xml.Value("version", 1);
      xml.Element("Settings", [&] {
        xml.Value("menuMode", settings.menuMode);
        xml.Value("createType", settings.createType);
        xml.Value("playback", settings.playback);
        xml.Value("optimize", settings.optimize);
        xml.Value("maxTasks", settings.maxTasks);
        xml.Value("cores", settings.cores);
        xml.Value("speed", settings.speed);
        xml.Value("output", settings.output);
        xml.Value("profile", settings.profile);
        xml.Value("label", settings.label);
        xml.Value("burner", settings.burner);
        xml.Value("disc", settings.disc);
      });
      xml.Element("VMG", [&] {
        xml.Value("firstPlay", firstPlay);
        WritePages(xml, menu);
      });
      for (const DiscTitle& title : titles)
        xml.Element("Title", [&] {
          xml.Value("qvl", title.qvl);
          // The fraction is cut off: a chapter at 1234.9 ms is stored as 1234 and loaded as such.
          for (const double ms : title.chapters)
            xml.Element("Chapter", [&] { xml.Value("ms", static_cast<int>(ms)); });
          WritePages(xml, title.menu);
        });
    });
    // The text is complete and checked before anything is written. If GetText throws, nothing is
    // put in the place of the file removed above.
    KavroBased::replace_file(path, xml.GetText());
    return true;
  });
}

void DiscProject::Load(const std::string& path) {
  const XmlElement root = XmlElement::Read(QString::fromStdString(path));
  // A file without any element gives a root with an empty name, which is refused here too.
  if (root.name != QLatin1String("DiscProject") || Number(root, "version") != 1)
    Throw(e_FileOperation, "There is no disc project in " + path);
  const XmlElement &from = root.RequiredChild("Settings"), &vmg = root.RequiredChild("VMG");

  // Everything is read into a separate project and moved over in the last statement, so a throw on
  // the way leaves this one as it was. After success, pointers to earlier titles, pages and
  // buttons are no longer valid.
  DiscProject read;
  DiscSettings& to = read.settings;
  to.menuMode = Number(from, "menuMode");
  to.createType = Number(from, "createType");
  to.playback = Number(from, "playback");
  to.optimize = Number(from, "optimize");
  to.maxTasks = Number(from, "maxTasks");
  to.cores = Number(from, "cores");
  to.speed = Number(from, "speed");
  to.output = Text(from, "output");
  to.profile = Text(from, "profile");
  to.label = Text(from, "label");
  to.burner = Text(from, "burner");
  to.disc = Text(from, "disc");
  read.firstPlay = Number(vmg, "firstPlay");
  ReadPages(vmg, read.menu);
  EachChild(root, "Title", [&](const XmlElement& element) {
    DiscTitle& title = read.titles.emplace_back();
    title.qvl = Text(element, "qvl");
    EachChild(element, "Chapter",
              [&](const XmlElement& chapter) { title.chapters.push_back(Number(chapter, "ms")); });
    ReadPages(element, title.menu);
  });
  *this = std::move(read);
}
