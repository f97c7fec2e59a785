#pragma once

// Menu templates as the template store hands them out. All records, texts and lists are the store's and
// stay valid until the program ends. Paths and font faces are UTF-8; displayed texts and names are Latin-1.
// Rectangles are in page pixels (720 × 540 for 4:3, 720 × 404 for 16:9), right and bottom exclusive.

enum e_Appearance {
  e_NoRectangle = 0,
  e_MoveIn = 1,
  e_GraduallyShow = 2,
  e_Position = 3,
};

enum e_FileMode {
  e_NoFile = 0,
  e_TemplateVideo = 1,
  e_TitleTimeline = 2,
  e_TemplateVideo2 = 3,  // as e_TemplateVideo
  e_Picture = 4,
};

enum e_ButtonFunction {
  e_NoFunction = 0,
  e_Play = 1,
  e_Remark = 2,
  e_TitleThumbnail2 = 3,  // of a menu with two levels
  e_ChapterThumbnail = 4,
  e_Scene = 5,
  e_TitleThumbnail3 = 6,  // of a menu with three levels
  e_PreviousPage = 7,
  e_NextPage = 8,
  e_UpOneLevel = 9,
  e_FirstPage = 10,
};

namespace DiscPattern {

struct Rect {
  int l = 0, t = 0, r = 0, b = 0;
};

struct Rgba {
  int r = 0, g = 0, b = 0, a = 0;
};

template <class T>
struct List {
  int count = 0;
  T* items = nullptr;

  T* begin() const { return items; }
  T* end() const { return items + count; }
};

struct MoveIn {
  Rect from, to;
  int step[4] = {};
};

struct GraduallyShow {
  Rect at;
  int begin = 0, end = 0;
};

struct Entry {  // how and when an element enters; times in frames at 25 a second
  e_Appearance how = e_NoRectangle;
  int start = 0, end = 0;
  MoveIn move;
  GraduallyShow show;
  Rect position;
};

struct TextFont {
  int size = 0;  // pixels
  const char* face = "";
  Rgba color;
  bool italic = false, bold = false, underline = false, strikeout = false;
};

struct Flags {
  bool resizable = false, movable = false, selectable = false;
};

struct SwitchBtn {
  e_ButtonFunction function = e_NoFunction;
  const char *down = "", *hover = "", *normal = "", *bg = "";
  Flags flags;
  bool replaceable = false;
  Entry entry;
  Rect window;            // of the thumbnail, in button pixels
  const char* mask = "";  // of the thumbnail's window
};
using SonVideoBtn = SwitchBtn;

struct CharacterText {
  const char* text = "";
  Flags flags;
  TextFont font;
  Entry entry;
};

struct CharacterBtn {
  SwitchBtn button;
  CharacterText text;
};

struct DecorationPic {
  const char* file = "";
  Flags flags;
  Entry entry;
};

struct TextPic {
  DecorationPic pic;
  Rect textArea;
  TextFont font;
};

struct DecorationVideo {
  Flags flags;
  const char *view = "", *file = "", *mask = "";
  int ms = 0;
  Entry entry;
};

struct MainThumbnail {
  bool fullScreen = false;
  Flags flags;
  const char *mask = "", *bg = "";
  Rect window;
  Entry entry;
};

struct Buttons {
  List<CharacterBtn> texts;
  List<SwitchBtn> switches;
  List<SonVideoBtn> thumbnails;  // one a slot
};

struct PageLayout {
  e_FileMode introMode = e_NoFile;
  const char *intro = "", *introMask = "";
  bool bgEditable = false;
  e_FileMode bgMode = e_NoFile;
  int bgMs = 0;
  const char *bg = "", *bgMask = "", *bgView = "";
  Buttons buttons;
  List<DecorationPic> pics;
  List<CharacterText> texts;
  List<DecorationVideo> videos;
  TextFont addedText;  // the look of a text that the user adds
  List<TextPic> textPics;
};

struct MenuGroup {
  const char *effect = "", *music = "";
  List<MainThumbnail> main43, main169;
  PageLayout next43, next169, first43, first169;
};

}  // namespace DiscPattern

struct PatternInfo {
  bool hasIntro = false;
  DiscPattern::Rgba fill;  // of every button's foreground
  DiscPattern::MenuGroup main, title, chapter, remark;
};

struct SinglePatternID {
  const char* name = "";
  const char* id = "";
  const char *preview43 = "", *preview169 = "";
};

struct PatternIDList {
  unsigned count = 0;
  SinglePatternID* items = nullptr;
};

namespace AVBased {

struct IDVDPattern {                                    // "DiscPatternTemplate"
  virtual const PatternInfo* Load(const char* id) = 0;  // null: refused, with a reason
  virtual void SetFolder(const char* path) = 0;         // scans it; broken templates are left out
  virtual const PatternIDList* GetList() = 0;
  virtual const DiscPattern::Buttons* GetButtonStyles() = 0;  // null when there are none

 protected:
  ~IDVDPattern() = default;
};

}  // namespace AVBased
