/*
 * Turns template.xml and buttons.xml into the plain records that the menus work with. ReadTemplate
 * parses the file, then goes down from the root through groups and pages to single elements, where
 * the richer readers build on the simpler ones. Texts, paths and arrays are kept in the
 * CRecordMemory that is returned together with the records, so the pointers live as long as their
 * owner. Files are checked as they are met, and the first fault throws away the whole result.
 */
#include "Records.h"

#include <QDir>
#include <QFile>
#include <QImage>
#include <QImageReader>
#include <map>
#include <set>

#include "XmlElement.h"

using namespace DiscPattern;

namespace {

constexpr int kFarthest = 4096;  // page pixels: elements may enter from outside, but from nearby

// Makes the records of one file. Nested records share the element's attributes, except where their names
// would clash: <text> and <addedText> (fonts), <move> and <show> (how an element enters).
class CRecordReader {
 public:
  // The root is made canonical because Asset compares it with canonical file paths. The slash at
  // its end matters: without it "/t/a" would also match "/t/ab/x.png".
  CRecordReader(const QString& folder, CRecordMemory& memory)
      : root_(QDir(folder).canonicalPath() + '/'), memory_(memory) {}

  const char* Keep(const QString& text) { return memory_.Keep(text.toStdString()); }

  // Texts that are shown travel as Latin-1.
  const char* ShownText(const XmlElement& e, const char* attribute) {
    const QString text = e.Text(attribute);
    const QByteArray latin1 = text.toLatin1();
    // toLatin1 puts a substitute for what it can't express, so only a text that survives the way
    // there and back is kept: "é" does, "€" doesn't.
    if (QString::fromLatin1(latin1) != text) e.Refuse("this text has letters outside Latin-1: " + text);
    return memory_.Keep(latin1.toStdString());
  }

  const char* Asset(const XmlElement& e, const char* attribute) {
    const QString name = e.Text(attribute);
    if (name.isEmpty()) return "";
    // A name that is new gets a null entry, which means "not checked yet". The reference stays
    // valid in a std::map, so the last line can fill in the path once all checks have passed.
    const char*& known = assets_[name];  // most files serve several elements
    if (known) return known;
    if (QDir::isAbsolutePath(name)) e.Refuse("this path isn't relative: " + name);
    // Resolves ".." and symbolic links, so the comparison with the root sees where the file really
    // lies. The result is empty for a file that doesn't exist, which has to be told first, or it
    // would be reported as lying outside.
    const QString path = QFileInfo(root_ + name).canonicalFilePath();
    if (path.isEmpty()) e.Refuse("there is no file " + name);
    if (!path.startsWith(root_)) e.Refuse("this file lies outside the folder: " + name);
    if (!IsWhole(path)) e.Refuse("this file isn't complete: " + name);
    return known = Keep(path);
  }

  const char* RequiredAsset(const XmlElement& e, const char* attribute) {
    if (e.Text(attribute).isEmpty()) e.Refuse(QString("<%1> without %2").arg(e.name, attribute));
    return Asset(e, attribute);
  }

  // Most pictures tell in their first bytes; those with a palette must be read.
  static bool HasAlpha(const char* path) {
    // The suffix alone decides the format. A picture whose contents don't fit its suffix can't be
    // read and therefore counts as having no alpha.
    QImageReader reader(path, QFileInfo(path).suffix().toLower().toLatin1());
    reader.setAutoDetectImageFormat(false);  // which would load the plug-ins of all formats
    // Without a size, no format was read either: Qt would tell what happened to lie in the memory.
    return (reader.size().isValid() &&
            QImage::toPixelFormat(reader.imageFormat()).alphaUsage() == QPixelFormat::UsesAlpha) ||
           reader.read().hasAlphaChannel();
  }

  // A mask cuts by its alpha.
  const char* Mask(const XmlElement& e) {
    const char* path = RequiredAsset(e, "mask");
    // Testing for alpha opens the picture, so it is done once for each path. The path is noted
    // before the test, which does no harm: a refusal ends the reading of the whole file.
    if (masks_.insert(path).second && !HasAlpha(path)) e.Refuse("this mask has no alpha: " + e.Text("mask"));
    return path;
  }

  static Rect Area(const XmlElement& e, const char* attribute) {
    // Left, top, right, bottom, with right and bottom beyond left and top: "-50,0,100,80" is
    // accepted, while "100,0,100,80" has no width and is refused.
    const std::vector<int> n = e.Ints(attribute, 4, -kFarthest, kFarthest);
    if (n[2] <= n[0] || n[3] <= n[1]) e.Refuse(QString("%1 is empty").arg(attribute));
    return {n[0], n[1], n[2], n[3]};
  }

  static Rgba Colour(const XmlElement& e, const char* attribute) {
    const std::vector<int> n = e.Ints(attribute, 4, 0, 255);
    return {n[0], n[1], n[2], n[3]};
  }

  static Flags Permissions(const XmlElement& e) {
    return {e.Flag("resizable", true), e.Flag("movable", true), e.Flag("selectable", true)};
  }

  static Entry Entrance(const XmlElement& e) {
    Entry entry;
    // Int returns the 0 for a missing attribute without checking it against the range, so the
    // branches below have to tell whether it names a way to enter.
    entry.how = static_cast<e_Appearance>(e.Int("how", 0, e_MoveIn, e_Position));
    entry.start = e.Int("start", 0, 0, 10000);
    // With start="500" and no end, the entrance ends at 501, so it lasts at least one unit. An
    // explicit end="500" is refused below.
    entry.end = e.Int("end", entry.start + 1, 0, 10000);
    if (entry.end <= entry.start) e.Refuse("an entrance that ends before it starts");
    if (entry.how == e_MoveIn) {
      const XmlElement& move = e.RequiredChild("move");
      entry.move.from = Area(move, "from");
      entry.move.to = Area(move, "to");
    } else if (entry.how == e_GraduallyShow) {
      const XmlElement& show = e.RequiredChild("show");
      entry.show = {Area(show, "at"), show.Int("begin", 0, 0, 255), show.Int("end", 255, 0, 255)};
    } else if (entry.how == e_Position) {
      entry.position = Area(e, "position");
    } else {
      e.Refuse(QString("<%1> without a place").arg(e.name));
    }
    return entry;
  }

  TextFont Font(const XmlElement& e) {
    return {e.Int("size", 24, 4, 500), Keep(e.Text("face")),  Colour(e, "color"),
            e.Flag("italic", false),   e.Flag("bold", false), e.Flag("underline", false),
            e.Flag("strikeout", false)};
  }

  // The looks of buttons, without their places: what a button style gives.
  SwitchBtn Look(const XmlElement& e) {
    SwitchBtn button;
    // A button without the attribute gets e_NoFunction; a written number must lie between e_Play
    // and e_FirstPage.
    button.function = static_cast<e_ButtonFunction>(e.Int("function", e_NoFunction, e_Play, e_FirstPage));
    button.down = Asset(e, "down");
    button.hover = RequiredAsset(e, "hover");
    button.normal = Asset(e, "normal");
    button.bg = Asset(e, "bg");
    button.flags = Permissions(e);
    button.replaceable = e.Flag("replaceable", true);
    return button;
  }

  // Look takes "bg" as optional, since text buttons may lack one. Page and thumbnail buttons
  // can't, so it is demanded here first; Look then finds the path in assets_.
  SwitchBtn PageStyle(const XmlElement& e) {
    RequiredAsset(e, "bg");
    return Look(e);
  }

  SonVideoBtn ThumbnailStyle(const XmlElement& e) {
    SonVideoBtn button = PageStyle(e);
    button.mask = Mask(e);
    return button;
  }

  SwitchBtn PageButton(const XmlElement& e) {
    SwitchBtn button = PageStyle(e);
    button.entry = Entrance(e);
    return button;
  }

  // Builds on ThumbnailStyle, which builds on PageStyle and Look. A new attribute for styles as
  // well as placed buttons belongs in those; what concerns the place belongs here.
  SonVideoBtn ThumbnailButton(const XmlElement& e) {
    SonVideoBtn button = ThumbnailStyle(e);
    button.entry = Entrance(e);
    button.window = Area(e, "window");
    return button;
  }

  CharacterText Text(const XmlElement& e) {
    return {ShownText(e, "text"), Permissions(e), Font(e), Entrance(e)};
  }

  CharacterBtn TextButton(const XmlElement& e) {
    CharacterBtn button;
    button.button = Look(e);
    button.button.entry = Entrance(e);
    const XmlElement& text = e.RequiredChild("text");
    // The text enters together with its button unless it has a "how" of its own. Other entrance
    // attributes on <text>, such as "start", have no effect without it.
    const Entry entry = text.attributes.hasAttribute("how") ? Entrance(text) : button.button.entry;
    button.text = {"", Permissions(text), Font(text), entry};
    return button;
  }

  DecorationPic Picture(const XmlElement& e) {
    return {RequiredAsset(e, "file"), Permissions(e), Entrance(e)};
  }

  TextPic PictureWithText(const XmlElement& e) { return {Picture(e), Area(e, "textArea"), Font(e)}; }

  // The mask is optional here and isn't tested for alpha, unlike those read through Mask. A
  // missing "ms" gives 0, which can't be written explicitly because the range starts at 1.
  DecorationVideo Video(const XmlElement& e) {
    return {Permissions(e),
            RequiredAsset(e, "view"),
            RequiredAsset(e, "file"),
            Asset(e, "mask"),
            e.Int("ms", 0, 1, 24 * 3600 * 1000),
            Entrance(e)};
  }

  MainThumbnail Thumbnail(const XmlElement& e) {
    return {e.Flag("fullScreen", false), Permissions(e),    Mask(e),
            RequiredAsset(e, "bg"),      Area(e, "window"), Entrance(e)};
  }

  template <class Make>
  auto All(const XmlElement& parent, const char* name, Make make) {
    // The call inside decltype is never carried out; it only yields the type of record that the
    // method makes.
    std::vector<decltype((this->*make)(parent))> records;
    for (const XmlElement& child : parent.children)
      if (child.name == QLatin1String(name)) records.push_back((this->*make)(child));
    // The records keep the order of the file. When no child has the name, the list has a count of
    // 0.
    return memory_.Keep(std::move(records));
  }

  PageLayout Layout(const XmlElement& e) {
    PageLayout page;
    page.introMode = static_cast<e_FileMode>(e.Int("introMode", e_NoFile, e_NoFile, e_Picture));
    page.intro = Asset(e, "intro");
    page.introMask = Asset(e, "introMask");
    page.bgEditable = e.Flag("bgEditable", true);
    page.bgMode = static_cast<e_FileMode>(e.Int("bgMode", e_Picture, e_TemplateVideo, e_Picture));
    page.bgMs = e.Int("bgMs", 0, 0, 24 * 3600 * 1000);
    page.bg = Asset(e, "bg");
    page.bgMask = Asset(e, "bgMask");
    page.bgView = Asset(e, "bgView");
    page.buttons = {All(e, "CharacterBtn", &CRecordReader::TextButton),
                    All(e, "SwitchBtn", &CRecordReader::PageButton),
                    All(e, "SonVideoBtn", &CRecordReader::ThumbnailButton)};
    page.pics = All(e, "DecorationPic", &CRecordReader::Picture);
    page.texts = All(e, "CharacterText", &CRecordReader::Text);
    page.videos = All(e, "DecorationVideo", &CRecordReader::Video);
    page.addedText = Font(e.RequiredChild("addedText"));
    page.textPics = All(e, "TextPic", &CRecordReader::PictureWithText);
    return page;
  }

  // All can't be used here, since both ratios share one element name. A child whose ratio is
  // neither "43" nor "169" lands in neither list.
  std::vector<MainThumbnail> Thumbnails(const XmlElement& group, const char* ratio) {
    std::vector<MainThumbnail> thumbnails;
    for (const XmlElement& child : group.children)
      if (child.name == "MainThumbnail" && child.Text("ratio") == ratio)
        thumbnails.push_back(Thumbnail(child));
    return thumbnails;
  }

 private:
  // Other kinds of files only have to be readable and not empty. A PNG closes with a 12-byte chunk
  // of length, type and checksum, so the type starts 8 bytes before the end: in a file of 1000
  // bytes it is read at 992. A file that was cut off has something else there.
  static bool IsWhole(const QString& path) {
    QFile file(path);
    if (!QFileInfo(path).isFile() || file.size() == 0 || !file.open(QFile::ReadOnly)) return false;
    if (!path.endsWith(".png", Qt::CaseInsensitive)) return true;
    return file.seek(std::max(0ll, file.size() - 8)) && file.read(4) == "IEND";
  }

  const QString root_;
  CRecordMemory& memory_;
  std::map<QString, const char*> assets_;
  std::set<std::string> masks_;
};

// One button for each function is enough, and further ones do no harm. An unreadable number
// becomes 0 here instead of throwing; if the page passes, Look refuses it later with the button's
// own line.
void RequireFunctions(const XmlElement& page, const char* button, std::initializer_list<int> functions) {
  for (const int function : functions) {
    const bool found = std::any_of(page.children.begin(), page.children.end(), [&](const XmlElement& child) {
      return child.name == QLatin1String(button) && child.Text("function").toInt() == function;
    });
    if (!found)
      page.Refuse(QString("no <%1> of function %2 in <%3>").arg(button).arg(function).arg(page.name));
  }
}

// The kinds of pages differ in the buttons that they can't do without.
enum PageKind { MainPage, ListPage, RemarkPage };

void CheckPage(const XmlElement& page, PageKind kind) {
  if (kind == MainPage) RequireFunctions(page, "CharacterBtn", {e_Play, e_Scene, e_Remark});
  if (kind == ListPage)
    RequireFunctions(page, "SwitchBtn", {e_PreviousPage, e_NextPage, e_UpOneLevel, e_FirstPage});
  if (kind == RemarkPage) RequireFunctions(page, "SwitchBtn", {e_UpOneLevel});
}

// Groups other than ListPage have no following pages, so next43 and next169 keep their defaults.
// Each layout is checked for its buttons before its records are made.
MenuGroup ReadGroup(CRecordReader& reader, const XmlElement& group, PageKind kind) {
  const auto page = [&](const char* name) {
    const XmlElement& layout = group.RequiredChild(name);
    CheckPage(layout, kind);
    return reader.Layout(layout);
  };
  MenuGroup records;
  records.effect = reader.Keep(group.Text("effect"));
  records.music = reader.Asset(group, "music");
  records.first43 = page("first43");
  records.first169 = page("first169");
  if (kind != ListPage) return records;

  records.next43 = page("next43");
  records.next169 = page("next169");
  const auto count = [](const PageLayout& layout) { return layout.buttons.thumbnails.count; };
  // The counts are compared within one ratio only: 6 and 6 for 4:3 may stand beside 8 and 8 for
  // 16:9, but 6 on the first page and 8 on the next are refused.
  if (count(records.first43) < 1 || count(records.first43) != count(records.next43) ||
      count(records.first169) < 1 || count(records.first169) != count(records.next169))
    group.Refuse("first and following pages need the same number of thumbnails, at least one");
  return records;
}

}  // namespace

std::unique_ptr<TemplateRecords> ReadTemplate(const QString& folder) {
  const XmlElement root = XmlElement::Read(folder + "/template.xml");
  auto records = std::make_unique<TemplateRecords>();
  // The reader only refers to this memory, so the records must exist before it. They lie on the
  // heap and don't move when they are returned.
  CRecordReader reader(folder, records->memory);

  if (root.Text("name").isEmpty()) root.Refuse("the template has no name");
  // The second member is the folder's own name, by which CPatternStore::Load finds the template;
  // the first is the name shown and sorted by.
  records->id = {reader.ShownText(root, "name"), reader.Keep(QFileInfo(folder).fileName()),
                 reader.Asset(root, "preview43"), reader.Asset(root, "preview169")};

  PatternInfo& info = records->info;
  info.hasIntro = root.Flag("hasIntro", false);
  info.fill = CRecordReader::Colour(root, "fill");
  const XmlElement& main = root.RequiredChild("main");
  info.main = ReadGroup(reader, main, MainPage);
  info.main.main43 = records->memory.Keep(reader.Thumbnails(main, "43"));
  info.main.main169 = records->memory.Keep(reader.Thumbnails(main, "169"));
  info.title = ReadGroup(reader, root.RequiredChild("title"), ListPage);
  info.chapter = ReadGroup(reader, root.RequiredChild("chapter"), ListPage);
  info.remark = ReadGroup(reader, root.RequiredChild("remark"), RemarkPage);
  return records;
}

// Styles have no place or entrance, so the elements are read with PageStyle and ThumbnailStyle
// rather than with the button readers that demand both.
std::unique_ptr<StyleRecords> ReadButtonStyles(const QString& folder) {
  const XmlElement root = XmlElement::Read(folder + "/buttons.xml");
  auto records = std::make_unique<StyleRecords>();
  CRecordReader reader(folder, records->memory);
  records->styles.switches = reader.All(root, "SwitchBtn", &CRecordReader::PageStyle);
  records->styles.thumbnails = reader.All(root, "SonVideoBtn", &CRecordReader::ThumbnailStyle);
  return records;
}
