/*
 * Checks how template folders are scanned and turned into records for disc menus. The constants
 * and functions below assemble one valid template.xml from pieces, and the fixture writes it to a
 * temporary folder together with tiny pictures and a music file. One test reads a good template
 * field by field and then deletes the folder to see what survives. The other spoils one detail at
 * a time and expects that template to be dropped, with a fitting reason, while its neighbour stays
 * listed.
 */
#include "pattern/CPatternStore.h"

#include <gmock/gmock.h>
#include <malloc.h>

#include <QDir>
#include <QFile>
#include <QImage>
#include <QTemporaryDir>

#include "KavroBased/service/Exception.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

// The file is closed, and so fully written, when the QFile goes at the end of the function.
void Write(const QString& path, const QByteArray& content) {
  QFile file(path);
  ASSERT_TRUE(file.open(QFile::WriteOnly));
  file.write(content);
}

// List pages need all four functions, 7 to 10; the refusing test turns 10 into 9 to leave one out.
const char kButtons[] = R"(
  <SwitchBtn function="7" hover="h.png" bg="b.png" how="3" position="10,10,50,50"/>
  <SwitchBtn function="8" hover="h.png" bg="b.png" how="3" position="60,10,100,50"/>
  <SwitchBtn function="9" hover="h.png" bg="b.png" how="3" position="110,10,150,50"/>
  <SwitchBtn function="10" hover="h.png" bg="b.png" how="3" position="160,10,200,50"/>)";

const char kSlot[] = R"(
  <SonVideoBtn hover="h.png" bg="b.png" mask="m.png" window="10,10,170,100" how="3" position="72,60,252,170"/>)";

// Only the first button gives its label a place, so both ways of placing are covered. The
// decoration has two different ends, 50 for itself and 200 for its show, so mixing them up is
// noticed.
const char kMain[] = R"(
  <CharacterBtn function="1" hover="h.png" how="3" position="72,300,172,330">
   <text size="27" face="Vollkorn" color="1,2,3,255" how="3" position="90,300,170,330"/></CharacterBtn>
  <CharacterBtn function="5" hover="h.png" how="3" position="72,340,172,370"><text size="27" color="0,0,0,255"/></CharacterBtn>
  <CharacterBtn function="2" hover="h.png" how="3" position="72,380,172,410"><text size="27" color="0,0,0,255"/></CharacterBtn>
  <CharacterText text="Über uns" size="44" color="9,9,9,255" bold="1" how="1" start="5" end="25">
   <move from="-300,40,0,90" to="72,40,372,90"/></CharacterText>
  <DecorationPic file="b.png" movable="0" how="2" end="50"><show at="0,0,720,20" begin="10" end="200"/></DecorationPic>)";

QByteArray Page(const char* name, const QByteArray& content) {
  return QByteArray("<") + name +
         R"( bgMode="4" bg="b.png" bgView="b.png"><addedText size="24" color="0,0,0,255"/>)" + content +
         "</" + name + ">";
}

// The four pages have the same content, so a piece such as kSlot occurs several times in a
// template.
QByteArray List(const char* group) {
  const QByteArray page = QByteArray(kButtons) + kSlot;
  return QByteArray("<") + group + ">" + Page("first43", page) + Page("first169", page) +
         Page("next43", page) + Page("next169", page) + "</" + group + ">";
}

QByteArray Template(const QByteArray& id) {
  // The name is the id in capitals, so a test can tell the two apart: sea becomes SEA.
  return "<Template name=\"" + id.toUpper() +
         R"(" preview43="b.png" preview169="b.png" fill="232,177,92,255"><main music="a.ogg">
   <MainThumbnail ratio="43" mask="m.png" bg="b.png" window="4,4,156,118" how="3" position="80,90,240,212"/>)" +
         Page("first43", kMain) + Page("first169", kMain) + "</main>" + List("title") + List("chapter") +
         "<remark>" + Page("first43", kButtons) + Page("first169", kButtons) + "</remark></Template>";
}

class PatternStore : public testing::Test {
 protected:
  void AddTemplate(const QString& id, const QByteArray& xml) {
    const QString folder = dir_.filePath(id);
    QDir().mkpath(folder);
    QImage picture(8, 8, QImage::Format_RGB32);
    picture.fill(Qt::white);
    picture.save(folder + "/b.png");
    // m.png and h.png have an alpha channel, b.png has none. The case that uses b.png as a mask
    // relies on this.
    picture.convertToFormat(QImage::Format_ARGB32).save(folder + "/m.png");
    picture.convertToFormat(QImage::Format_ARGB32).save(folder + "/h.png");
    Write(folder + "/a.ogg", "music");
    Write(folder + "/template.xml", xml);
  }

  std::vector<std::string> ListedAfterScan() {
    // Cleared first, so that a message found afterwards comes from this scan.
    GetKavroException()->Clear();
    store_.SetFolder(dir_.path().toUtf8());
    std::vector<std::string> ids;
    // Copied into strings, so the result doesn't depend on what the store does with its list
    // later.
    for (unsigned i = 0; i < store_.GetList()->count; ++i) ids.push_back(store_.GetList()->items[i].id);
    return ids;
  }

  QTemporaryDir dir_;
  CPatternStore store_;
};

TEST_F(PatternStore, GivesEveryRecordOfATemplate) {
  AddTemplate("sea", Template("sea"));
  AddTemplate("air", Template("air"));
  // The general button styles lie beside the templates, and their paths start from that folder,
  // hence sea/h.png.
  Write(dir_.filePath("buttons.xml"),
        R"(<Buttons><SwitchBtn function="9" hover="sea/h.png" bg="sea/b.png"/>
           <SonVideoBtn hover="sea/h.png" bg="sea/b.png" mask="sea/m.png"/></Buttons>)");
  // Sea was added first, so the list is in order of the ids and not of creation.
  ASSERT_THAT(ListedAfterScan(), ElementsAre("air", "sea"));
  // Copies the record with its pointers, not the texts they point to. The check after the second
  // scan needs those texts to be still there.
  const SinglePatternID sea = store_.GetList()->items[1];
  EXPECT_STREQ(sea.name, "SEA");
  EXPECT_TRUE(QFile::exists(sea.preview43));

  const PatternInfo* info = store_.Load(sea.id);
  ASSERT_TRUE(info);
  EXPECT_EQ(info->fill.g, 177);
  EXPECT_TRUE(QFile::exists(info->main.music));
  ASSERT_EQ(info->main.main43.count, 1);
  // The window 4,4,156,118 is left, top, right, bottom, so r is the third number.
  EXPECT_EQ(info->main.main43.items[0].window.r, 156);

  const DiscPattern::PageLayout& page = info->main.first43;
  ASSERT_EQ(page.buttons.texts.count, 3);
  EXPECT_EQ(page.buttons.texts.items[0].text.entry.position.l, 90);
  EXPECT_EQ(page.buttons.texts.items[1].text.entry.position.l, 72)
      << "a label without a place lies on its button";
  // The XML is UTF-8, where Ü takes two bytes; the record holds Latin-1 with the single byte DC.
  // The literal is split because b and e are hex digits and would be read as part of the escape.
  EXPECT_STREQ(page.texts.items[0].text,
               "\xDC"
               "ber uns");
  EXPECT_TRUE(page.texts.items[0].font.bold);
  EXPECT_EQ(page.texts.items[0].entry.how, e_MoveIn);
  EXPECT_EQ(page.texts.items[0].entry.move.from.l, -300);
  EXPECT_EQ(page.pics.items[0].entry.show.end, 200);
  EXPECT_EQ(page.pics.items[0].entry.end, 50);
  EXPECT_FALSE(page.pics.items[0].flags.movable);
  EXPECT_EQ(info->chapter.next169.buttons.switches.count, 4);
  EXPECT_EQ(info->chapter.next169.buttons.thumbnails.count, 1);

  ASSERT_TRUE(store_.GetButtonStyles());
  EXPECT_EQ(store_.GetButtonStyles()->switches.items[0].function, e_UpOneLevel);
  EXPECT_EQ(store_.GetButtonStyles()->thumbnails.count, 1);

  // The new scan finds nothing and empties the list, but the records handed out before must stay
  // readable, as the last two checks show.
  dir_.remove();
  EXPECT_THAT(ListedAfterScan(), ElementsAre());
  EXPECT_FALSE(store_.Load("sea"));
  EXPECT_STREQ(sea.id, "sea") << "what was handed out stays";
  EXPECT_EQ(info->title.first43.buttons.thumbnails.count, 1);
}

TEST_F(PatternStore, RefusesWhatNoMenuCanUseAndKeepsTheOthers) {
  // Each row replaces the first place where from occurs in a valid template; the message must then
  // contain reason. The music rows cover paths that climb out, start at the root or leave through
  // a link. The last row opens nine elements that are never closed, and the depth must be reported
  // rather than the missing ends.
  const struct {
    const char *from, *to, *reason;
  } cases[] = {
      {"music=\"a.ogg\"", "music=\"../../a.ogg\"", "a.ogg"},
      {"music=\"a.ogg\"", "music=\"/etc/passwd\"", "relative"},
      {"music=\"a.ogg\"", "music=\"link.ogg\"", "outside"},
      {"music=\"a.ogg\"", "music=\"cut.png\"", "complete"},
      {"music=\"a.ogg\"", "music=\".\"", "outside"},
      {"function=\"5\"", "function=\"1\"", "function 5"},
      {"function=\"10\"", "function=\"9\"", "function 10"},
      {"hover=\"h.png\"", "", "hover"},
      {"<SwitchBtn function=\"7\" hover=\"h.png\" bg=\"b.png\"", "<SwitchBtn function=\"7\" hover=\"h.png\"",
       "bg"},
      {"mask=\"m.png\"", "mask=\"b.png\"", "alpha"},
      {"mask=\"m.png\"", "mask=\"empty.jpg\"", "alpha"},
      {"start=\"5\" end=\"25\"", "start=\"25\" end=\"25\"", "ends before"},
      {"how=\"3\"", "how=\"0\"", "how"},
      {"10,10,50,50", "10,10,2147483647,50", "position"},
      {"10,10,50,50", "50,10,10,50", "position"},
      {"Über", "Über 中", "Latin-1"},
      {kSlot, "", "thumbnails"},
      {"</Template>", "", "line"},
      {"<remark>", "<a><a><a><a><a><a><a><a><a><remark>", "inside each other"},
  };
  AddTemplate("good", Template("good"));
  AddTemplate("bad", Template("bad"));
  Write(dir_.filePath("outside.ogg"), "music");
  // The link lies inside the template's folder but its target does not, so looking at the path
  // alone wouldn't reveal it.
  QFile::link(dir_.filePath("outside.ogg"), dir_.filePath("bad/link.ogg"));
  Write(dir_.filePath("bad/cut.png"), "\x89PNG only the beginning of a picture");
  // Just the start and end markers of a JPEG, with no picture between them.
  Write(dir_.filePath("bad/empty.jpg"), "\xFF\xD8\xFF\xD9");
  mallopt(M_PERTURB, 0xAA);  // new memory is full of its opposite, which is no format of a picture
  for (const auto& c : cases) {
    QByteArray xml = Template("bad");
    const qsizetype at = xml.indexOf(c.from);
    // Should the template change so that from no longer occurs, the row would test a valid
    // template; this stops it.
    ASSERT_GE(at, 0) << c.from;
    xml.replace(at, qstrlen(c.from), c.to);
    Write(dir_.filePath("bad/template.xml"), xml);
    // The scan must go on past the bad template, and nothing of it may appear in the list.
    EXPECT_THAT(ListedAfterScan(), ElementsAre("good")) << c.to;
    EXPECT_THAT(GetKavroException()->GetExceptionMsg(), HasSubstr(c.reason)) << c.to;
  }
}

}  // namespace
