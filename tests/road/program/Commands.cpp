/*
 * Runs one command of a script on a project. A table joins each command's name to its usage text,
 * the number of parameters it needs and a function; Do finds the name, checks the number, turns
 * the words into QString and calls the function. Settings go straight to the project's parts,
 * while edits of a film, a picture or the slideshow are handed as callbacks to the Edit functions
 * of CRoad. A word from a fixed list becomes its position there, which then serves as a flag or an
 * enum value. A refusal leaves as an exception, so a command may stop halfway through its steps.
 */
#include <QFile>

#include "CRoad.h"
#include "KavroBased/service/Exception.h"
#include "ProjectData/CRZPicGroupItem.h"

struct CRoad::Command {
  // The parameters are only shown in the message about missing ones. Nothing parses them, so the
  // text and the count have to be kept in step by hand.
  const char *name, *parameters;
  size_t count;  // of parameters that it needs
  std::function<void(CRoad&, const Words&)> run;
};

namespace {

// The place of a word in a list such as "pal|ntsc".
int OneOf(const char* words, const QString& word) {
  // The match is exact and minds the case: "ntsc" in "pal|ntsc" gives 1, "NTSC" throws. Callers
  // turn the place into a flag or an enum, so the order of the words in a list matters.
  const int index = static_cast<int>(QString(words).split('|').indexOf(word));
  if (index < 0) Throw(e_BadParameter, word.toStdString() + " is none of " + words);
  return index;
}

// Here "off" comes first, so that "on" has place 1.
bool IsOn(const QString& word) { return OneOf("off|on", word) == 1; }

// Hands the path back so that it can wrap an argument. A folder counts as existing too.
QString Existing(const QString& path) {
  if (!QFile::exists(path)) Throw(e_FileOperation, "There is no " + path.toStdString());
  return path;
}

// Keeps the sign, so a mark may begin left of or above the picture. What isn't a whole number from
// -32768 to 32767 becomes 0.
short Pixels(const QString& number) { return number.toShort(); }

}  // namespace

// As initializers of a static member, these functions may use the private parts of CRoad. The
// words they get come without the command's name, so w[0] is the first parameter. Do takes the
// first entry that matches, so names must differ.
const std::vector<CRoad::Command> CRoad::commands = {
    // The disc.
    {"standard", "pal|ntsc", 1,
     [](CRoad& r, const Words& w) {
       r.project_.output.SetDVDOutputStandard(OneOf("pal|ntsc", w[0]) ? e_NTSC : e_PAL);
     }},
    {"aspect", "4:3|16:9", 1,
     [](CRoad& r, const Words& w) {
       r.project_.menus.slot_ChangeDVDRatio(OneOf("4:3|16:9", w[0]) ? e_Ratio16x9 : e_Ratio4x3);
     }},
    {"quality", "KBITS", 1, [](CRoad& r, const Words& w) { r.project_.output.SetOutputBitRate(w[0].toInt()); }},
    {"channels", "1|2|6", 1, [](CRoad& r, const Words& w) { r.project_.output.SetAudioChannel(w[0].toInt()); }},
    {"playback", "single|all|loop-all|loop-one", 1,
     [](CRoad& r, const Words& w) {
       // The place is cast as it is: "loop-all" becomes 2. The words must therefore stand in the
       // order of the enum's values.
       r.project_.output.SetPlayBackMode(PlayBackMode(OneOf("single|all|loop-all|loop-one", w[0])));
     }},
    {"firstplay", "menu|title", 1,
     [](CRoad& r, const Words& w) {
       r.project_.output.SetFirstNavMode(FPCNavMode(OneOf("menu|title", w[0])));
     }},
    {"output", "FOLDER", 1, [](CRoad& r, const Words& w) { r.project_.output.SetOutputPath(w[0]); }},
    {"label", "TEXT", 1, [](CRoad& r, const Words& w) { r.project_.output.SetDVDLable(w[0]); }},
    {"target", "folder|iso|both", 1,
     [](CRoad& r, const Words& w) {
       const int target = OneOf("folder|iso|both", w[0]);
       // The places are folder 0, iso 1 and both 2, so the folder is made for 0 and 2 and the
       // image for 1 and 2.
       r.project_.output.SetEnableDVDFloder(target != 1);
       r.project_.output.SetEnableISO(target != 0);
     }},
    {"run", "", 0, [](CRoad& r, const Words&) { r.MakeDisc(); }},

    // Its menu.
    {"menu", "0|2|3", 1,
     [](CRoad& r, const Words& w) {
       // This is the place in the list, not the number typed: "0" gives 0, "2" gives 1 and "3"
       // gives 2. So "2" turns the menus on without the chapter page, and "3" turns on both.
       const int levels = OneOf("0|2|3", w[0]);
       r.project_.menus.slot_setEnableMenus(levels > 0);
       r.project_.menus.slot_EnableChapterPage(levels == 2);
     }},
    {"template", "ID|first", 1,
     [](CRoad& r, const Words& w) {
       CRZMenuStyleMgr& templates = r.project_.templates;
       const SinglePatternIDList_t list = templates.getMenuStyleList();
       // For "first" this points into the local list, which has to live until the switch below. An
       // empty list gives null, as there is no first template then.
       const SinglePatternID* chosen = w[0] != "first"  ? templates.GetStyleInfoByGUID(w[0])
                                       : !list.empty() ? &list.front()
                                                       : nullptr;
       if (!chosen) Throw(e_BadParameter, "There is no such template");
       if (!templates.SwitchToStyle(*chosen)) ThrowPending("The template can't be loaded");
     }},
    {"remark", "on|off", 1,
     [](CRoad& r, const Words& w) { r.project_.menus.slot_EnableInstrunctionPage(IsOn(w[0])); }},

    // Titles. The last one is the current one.
    {"title", "NAME", 1,
     [](CRoad& r, const Words& w) {
       r.project_.sources.slot_createTitle(false);
       r.project_.sources.slot_RenameSourceItem(r.Title(), w[0]);
       // The name is read back because that is how a refused renaming shows. The new title is
       // there already when this throws.
       if (r.Title()->Name() != w[0]) Throw(e_BadParameter, "There is a title of that name");
     }},
    {"import", "PATH", 1, [](CRoad& r, const Words& w) { r.Import(Existing(w[0])); }},
    {"chapters", "each|every SECONDS|even COUNT|at T1 T2 ...", 1,
     [](CRoad& r, const Words& w) {
       // Called only to throw on an unknown way; its result is dropped. SetChapters gets all the
       // words, the way itself included.
       OneOf("each|every|even|at", w[0]);
       r.SetChapters(w);
     }},
    {"remove", "FILE", 1,
     [](CRoad&, const Words& w) {
       if (!QFile::remove(w[0])) Throw(e_FileOperation, "It can't be removed");
     }},
    {"replace", "FILE BY", 2,
     [](CRoad&, const Words& w) {
       // QFile::copy doesn't overwrite, so the old file has to go first. When it can't be removed,
       // nothing is copied.
       if (!QFile::remove(w[0]) || !QFile::copy(w[1], w[0]))
         Throw(e_FileOperation, "It can't be replaced");
     }},

    // Its films; N counts them from 1.
    {"trim", "N START END", 3,
     [](CRoad& r, const Words& w) {
       // The callback borrows the words by reference, so it must run before EditFilm returns. The
       // same holds for the other edits below.
       r.EditFilm(w[0], [&](CRZVideoItem& film) {
         film.SetTrimEndPoint(w[2].toDouble());
         film.SetTrimStartPoint(w[1].toDouble());
       });
     }},
    {"crop", "N LEFT TOP RIGHT BOTTOM", 5,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) {
         // The last two are edges, not a size: 10 20 110 220 keeps 100 by 200 pixels.
         film.SetCrop(w[1].toFloat(), w[2].toFloat(), w[3].toFloat(), w[4].toFloat());
       });
     }},
    {"zoom", "N keep|4:3|16:9|full", 2,
     [](CRoad& r, const Words& w) {
       // A table of its own, so the order of the words doesn't depend on the enum's values.
       constexpr RZFrameCropZoomType types[] = {e_ZoomKeep, e_Zoom4x3, e_Zoom16x9, e_ZoomFull};
       r.EditFilm(w[0], [&](CRZVideoItem& film) {
         film.SetFrameZoomType(types[OneOf("keep|4:3|16:9|full", w[1])]);
       });
     }},
    {"effect", "N 0-6", 2,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) { film.SetEffectType(EffectType(w[1].toInt())); });
     }},
    {"mirror", "N", 1,
     [](CRoad& r, const Words& w) { r.EditFilm(w[0], [](CRZVideoItem& film) { film.SetMirror(true); }); }},
    {"flip", "N", 1,
     [](CRoad& r, const Words& w) { r.EditFilm(w[0], [](CRZVideoItem& film) { film.SetVerReverse(true); }); }},
    {"deinterlace", "N", 1,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [](CRZVideoItem& film) { film.SetEnableDeinterlace(true); });
     }},
    {"brightness", "N VALUE", 2,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) { film.SetBrightness(w[1].toInt()); });
     }},
    {"contrast", "N VALUE", 2,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) { film.SetContrast(w[1].toInt()); });
     }},
    {"saturation", "N VALUE", 2,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) { film.SetSaturation(w[1].toInt()); });
     }},
    {"volume", "N FACTOR", 2,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) { film.SetVolume(w[1].toDouble()); });
     }},
    {"replace-audio", "N PATH loop|once", 3,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) {
         film.SetEnableAudioReplace(true);
         film.SetAudioReplaceFullPath(Existing(w[1]));
         // The order is the reverse of the usage text, so that "loop" has place 1 and becomes
         // true.
         film.SetAudioReplaceLoop(OneOf("once|loop", w[2]));
       });
     }},
    {"mark-picture", "N PATH X Y W H", 6,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) {
         film.SetEnableImgWatermark(true);
         film.SetImgWatermarkFullPath(Existing(w[1]));
         film.SetImgWatermarkX(Pixels(w[2]));
         film.SetImgWatermarkY(Pixels(w[3]));
         film.SetImgWatermarkWidth(w[4].toUShort());
         film.SetImgWatermarkHeight(w[5].toUShort());
       });
     }},
    {"mark-text", "N X Y SIZE #AARRGGBB TEXT", 6,
     [](CRoad& r, const Words& w) {
       r.EditFilm(w[0], [&](CRZVideoItem& film) {
         film.SetEnableTextWatermark(true);
         film.SetTextWatermarkX(Pixels(w[1]));
         film.SetTextWatermarkY(Pixels(w[2]));
         film.SetFontSize(w[3].toInt());
         // QColor reads eight digits with the alpha first: #80FF0000 is a half transparent red.
         film.SetFontColor(QColor(w[4]));
         film.SetTextWatermarkText(w[5]);
       });
     }},

    // Its slideshow; N counts the pictures from 1.
    {"music", "PATH START END VOLUME", 4,
     [](CRoad& r, const Words& w) {
       r.EditSlideshow([&](CRZPicGroupItem& slideshow) {
         slideshow.SetEnableBGMusic(true);
         slideshow.SetBackGroundMusicFile(Existing(w[0]));
         // Fetched after the file was set, and asked for its file: if that isn't the one given,
         // the music was refused, and no trim or volume is set.
         CRZMusicPlayItem* music = slideshow.GetBackGroundMusicItem();
         if (music->GetMusicFile() != w[0]) ThrowPending("The music can't be played");
         music->SetTrimEndPoint(w[2].toDouble());
         music->SetTrimStartPoint(w[1].toDouble());
         music->SetVolume(w[3].toDouble());
       });
     }},
    {"caption", "N X Y SIZE TEXT", 5,
     [](CRoad& r, const Words& w) {
       r.EditPicture(w[0], [&](CRZPicItem& picture) {
         picture.SetEnableTextWatermark(true);
         picture.SetTextWatermarkX(Pixels(w[1]));
         picture.SetTextWatermarkY(Pixels(w[2]));
         picture.SetFontSize(w[3].toInt());
         picture.SetTextWatermarkText(w[4]);
       });
     }},
    {"slide", "N SECONDS none|fade|move|roll|clock|turn|door|shutter", 3,
     [](CRoad& r, const Words& w) {
       r.EditPicture(w[0], [&](CRZPicItem& picture) {
         picture.SetDuaration(w[1].toDouble());
         picture.SetTransitionEffect(
             SlideShowEffectType(OneOf("none|fade|move|roll|clock|turn|door|shutter", w[2])));
       });
     }},
};

// The line must hold at least one word; main skips empty lines and remarks before it calls this.
void CRoad::Do(const std::vector<std::string>& line) {
  for (const Command& command : commands) {
    if (line[0] != command.name) continue;
    // The line also holds the name, so equal numbers mean that one is missing: "trim 1 0" has 3
    // words and needs 3 parameters. Additional words are passed on, which "chapters at T1 T2 ..."
    // relies on.
    if (line.size() <= command.count)
      Throw(e_BadParameter, std::string("It goes ") + command.name + " " + command.parameters);
    Words words;
    for (size_t i = 1; i < line.size(); ++i) words.push_back(QString::fromStdString(line[i]));
    return command.run(*this, words);
  }
  // Reached only when no name matched. The list is made from the table, so a new command appears
  // in it by itself.
  std::string names;
  for (const Command& command : commands) names += std::string(" ") + command.name;
  Throw(e_BadParameter, "That is none of" + names);
}
