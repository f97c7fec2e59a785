/*
 * Gives tests a project whose menus can be predicted exactly. PlainTemplate replaces a menu style
 * by a few buttons at computed places, MenuProject connects sources, styles and menus, and Tell()
 * turns a menu page into a line of text to compare. A test constructs a MenuProject, may change
 * settings, calls Start() and then adds titles and chapters, whose signals let the menus follow.
 */
#pragma once

#include <array>

#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectMgr/CRZMenuMgr.h"
#include "ProjectMgr/CRZMenuStyleMgr.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "src/Project.h"

// A template without art. The first page of a list shows two titles or chapters, the others three.
class PlainTemplate : public AVBased::IDVDPattern {
 public:
  // The layouts in info only point into the arrays of this object, so it must stay where it is: a
  // copy would still point to the original's arrays.
  PlainTemplate() {
    // Places are 100 wide and 110 apart, so they stand at x = 100, 210 and 320 without touching.
    for (size_t i = 0; i < places.size(); ++i) At(places[i].entry, 100 + 110 * static_cast<int>(i), 100);
    const e_ButtonFunction functions[] = {e_UpOneLevel, e_NextPage, e_PreviousPage, e_FirstPage};
    for (size_t i = 0; i < switches.size(); ++i) {
      switches[i].function = functions[i];
      At(switches[i].entry, 50 * static_cast<int>(i), 300);
    }
    const e_ButtonFunction labels[] = {e_Play, e_Scene, e_Remark};
    for (size_t i = 0; i < texts.size(); ++i) {
      texts[i].button.function = labels[i];
      At(texts[i].button.entry, 50 * static_cast<int>(i), 200);
      At(texts[i].text.entry, 50 * static_cast<int>(i) + 10, 210);
    }
    At(mainThumbnails[0].entry, 300, 100);
    At(mainThumbnails[1].entry, 500, 100);

    // Both shapes of the main menu share the same two thumbnails.
    info.main.main43 = info.main.main169 = {2, mainThumbnails.data()};
    // Fills the four kinds of page in each of the four groups. The main group gets the Play, Scene
    // and Remark buttons, the others the switches between pages. Thumbnails go to titles and
    // chapters alone, so a remark page has none.
    for (auto* group : {&info.main, &info.title, &info.chapter, &info.remark})
      for (auto* page : {&group->first43, &group->first169, &group->next43, &group->next169}) {
        const bool first = page == &group->first43 || page == &group->first169;
        page->bgEditable = true;
        page->bgMode = e_Picture;
        // The size differs, so a text also tells whether it came from a first page or a later one.
        page->addedText.size = first ? 20 : 30;
        if (group == &info.main)
          page->buttons.texts = {3, texts.data()};
        else
          page->buttons.switches = {4, switches.data()};
        if (group == &info.title || group == &info.chapter)
          page->buttons.thumbnails = {first ? 2 : 3, places.data()};
      }
  }

  // Returns the same layout whatever style is asked for, so the two styles listed below differ in
  // name but not in look.
  const PatternInfo* Load(const char*) override { return &info; }
  void SetFolder(const char*) override {}
  const PatternIDList* GetList() override { return &list; }
  const DiscPattern::Buttons* GetButtonStyles() override { return nullptr; }

  PatternInfo info;
  std::array<SinglePatternID, 2> ids{{{"Plain", "plain", "", ""}, {"Other", "other", "", ""}}};
  PatternIDList list{2, ids.data()};

 private:
  // The position holds left, top, right and bottom: At(entry, 100, 100) covers 100 to 200 across
  // and 100 to 180 down.
  static void At(DiscPattern::Entry& entry, int x, int y) {
    entry.how = e_Position;
    entry.position = {x, y, x + 100, y + 80};
  }

  std::array<DiscPattern::SonVideoBtn, 3> places;
  std::array<DiscPattern::SwitchBtn, 4> switches;
  std::array<DiscPattern::CharacterBtn, 3> texts;
  std::array<DiscPattern::MainThumbnail, 2> mainThumbnails;
};

// A project with its menus, wired as the main window does it.
struct MenuProject : Project {
  MenuProject() {
    // These settings are shared by the whole process, so each is set here in case an earlier test
    // left another value.
    auto* settings = CAppVariableInfo::GetInstance();
    settings->SetInfoValue(STR_VARIABLECONFG_NAME_NO_MENU, false);
    settings->SetInfoValue(STR_VARIABLECONFG_NAME_DVD_FRAME_RATIO, 0);
    settings->SetInfoValue(VARIABLE_INFO_ENABLE_INSTRUCTION_MENU, false);
    settings->SetInfoValue(VARIABLE_INFO_ENABLE_CHAPTER_MENU, true);
    styles.SetDVDStyleInterFace(&store);
  }

  // Separate from the constructor, so that a test can change settings in between. The style is
  // chosen before the menus get the style manager, and initConfigure() comes last, when style,
  // data and connections are in place. Changes made to titles before this call reach no slot of
  // the menus.
  void Start() {
    styles.SetMenuStylesStorePath("");
    // Without a current style the pointer is null, and the switch is left out.
    if (const auto* id = styles.getCurMenuStyleID()) styles.SwitchToStyle(*id);
    menus.SetMenuStyleMgr(&styles);
    menus.SetSourDataNode(&data);
    menus.SetAVManager(Manager());
    using Source = CRZMediaSrcMgr;
    using Menu = CRZMenuMgr;
    QObject::connect(&manager, &Source::signal_TitleAdded, &menus, &Menu::slot_TitleAdded);
    QObject::connect(&manager, &Source::signal_TitleNameChanged, &menus, &Menu::slot_TitleNameChanged);
    QObject::connect(&manager, &Source::signal_TitleRemoved, &menus, &Menu::slot_TitleRemoved);
    QObject::connect(&manager, &Source::signal_TitlesRemoved, &menus, &Menu::slot_TitlesRemoved);
    QObject::connect(&manager, &Source::signal_AllTitleCleared, &menus, &Menu::slot_AllTitleCleared);
    QObject::connect(&manager, &Source::signal_TitleContentChanged, &menus, &Menu::slot_TitleContentChanged);
    QObject::connect(&manager, &Source::signal_TitleChapterChanged, &menus, &Menu::slot_TitleChapterChanged);
    QObject::connect(&manager, &Source::signal_TitlesOrderChanged, &menus, &Menu::slot_TitlesOrderChanged);
    // The signal is overloaded; this picks the one without arguments.
    QObject::connect(&styles, qOverload<>(&CRZMenuStyleMgr::signal_MenuStyleChanged), &menus,
                     &Menu::slot_MenuStyleChanged);
    menus.initConfigure();
  }

  // Titles with a film in each.
  void AddTitles(int count) {
    // An empty first title is filled before others are made and counts as one of them. On a fresh
    // project AddTitles(3) imports one film and makes two further titles, three in all; on a
    // filled one it adds three.
    if (Title(0)->ChildCount() == 0) {
      Import({SmallFilm()}, 0);
      --count;
    }
    for (int i = 0; i < count; ++i) {
      manager.slot_createTitle(false);
      // The film is cloned from the first title, which spares an import. It goes into the title
      // directly, past the manager, so the signal has to be emitted by hand for the menus to
      // notice.
      Title()->InsertChild(Title(0)->Child(0)->CloneSourceItem(), 0);
      emit manager.signal_TitleContentChanged(Title()->Name());
    }
  }

  void SetChapters(CRZTitleItem* title, int count) {
    // Made at full size at once, because the list points to its elements and growing would move
    // them. The pointers hold only until this method returns.
    std::vector<CRZChapterItem> chapters(count);
    CRZChapterItemList_t list;
    for (int i = 0; i < count; ++i) {
      chapters[i].SetName("Chapter" + QString::number(i + 1));
      // Spreads the starts evenly: with 3 chapters in 6 s they are 0, 2 and 4.
      chapters[i].SetStartPoint(title->GetDuration().ToSeconds() / count * i);
      list.push_back(&chapters[i]);
    }
    manager.slot_setTitleChapters(title, list);
  }

  // Null when the title has no node in the menus, and also when its node is shown by another kind
  // of element.
  CRZMenuThumbnailButton* Button(const QString& title) const {
    const CRZMenuContentNode* node = menus.GetTitleContentNode(title);
    return node ? dynamic_cast<CRZMenuThumbnailButton*>(node->GetNodeViewElem()) : nullptr;
  }

  // Declared before the managers that use it, so it is destroyed after them.
  PlainTemplate store;
  CRZMenuStyleMgr styles;
  CRZMenuMgr menus;
};

// "Title Page1: Title1 Title2 | up next"
inline std::string Tell(const CRZMenuItem* page) {
  if (!page) return "none";
  QStringList parts(page->GetMenuName() + ":");
  for (int i = 0; i < page->GetContentNodeCount(); ++i) parts << page->GetContentNode(i)->GetContentName();
  parts << "|";
  // Button names follow the order of this table and not that of the page, so the text doesn't
  // depend on how the elements are stored. A function found on two buttons is named twice, which
  // makes a duplicate visible.
  for (const auto& [function, name] : {std::pair(e_Play, "play"),
                                       {e_Scene, "scene"},
                                       {e_Remark, "remark"},
                                       {e_UpOneLevel, "up"},
                                       {e_NextPage, "next"},
                                       {e_PreviousPage, "previous"},
                                       {e_FirstPage, "first"}})
    for (CRZMenuVisibleElem* elem : page->GetVisibleElems(CRZMenuVisibleElem::e_AllButtons))
      if (static_cast<CRZMenuButton*>(elem)->GetButtonFunction() == function) parts << name;
  return parts.join(' ').toStdString();
}

// Keeps the order of the pages, so a comparison also covers that.
inline std::vector<std::string> Tell(const std::vector<CRZMenuItem*>& pages) {
  std::vector<std::string> texts;
  for (const CRZMenuItem* page : pages) texts.push_back(Tell(page));
  return texts;
}
