#pragma once

#include <cstdint>

namespace AVBased {

// The disc project: filled by the program, saved as XML, built by a worker. Titles, pages and buttons are
// numbered from 1 in the order of adding. All objects belong to the project.

// What a DVD can hold.
inline constexpr int mostDiscTitles = 99;
inline constexpr int mostDiscChapters = 99;     // of one title
inline constexpr int shortestChapterMs = 1000;  // a shorter one is joined with its neighbour
constexpr int MostPageButtons(bool wide) { return wide ? 18 : 36; }

struct ISetDiscButton {
  virtual void SetRect(int left, int top, int right, int bottom) = 0;
  virtual void SetAction(int code, int title, int menuFlag, int, int menu, int chapter) = 0;

 protected:
  ~ISetDiscButton() = default;
};

struct ISetDiscMenuPGC {  // a menu page
  virtual ISetDiscButton* AddButton() = 0;
  virtual void SetMenuVideos(const char* intro,
                             const char* loop) = 0;  // timeline files; the intro may be empty
  virtual void SetHighlightPictures(const char* normal, const char* hover, const char* down, int, int,
                                    double) = 0;

 protected:
  ~ISetDiscMenuPGC() = default;
};

struct ISetDiscMenu {
  virtual ISetDiscMenuPGC* AddMenuPGC() = 0;

 protected:
  ~ISetDiscMenu() = default;
};

struct ISetDiscVMG {
  virtual ISetDiscMenu* GetMenuDomain() = 0;  // the main menus
  virtual void SetFirstPlayNavMode(int mode) = 0;

 protected:
  ~ISetDiscVMG() = default;
};

struct ISetDiscTitlePGC {
  virtual void AddChapter(double ms) = 0;
  virtual void SetQvlFile(const char* path) = 0;

 protected:
  ~ISetDiscTitlePGC() = default;
};

struct ISetDiscTitle {
  virtual ISetDiscTitlePGC* GetTitlePGC() = 0;
  virtual ISetDiscMenu* GetMenuDomain() = 0;  // the title's chapter pages

 protected:
  ~ISetDiscTitle() = default;
};

struct ISetDiscSettings {
  // menuMode: 0 no menus, 1 a main page and title pages, 2 chapter pages too. createType: 0, 2, 5, 6 keep
  // the folder; 1, 2, 4, 6 the ISO; 3 to 6 burn. playback: 0 single title, 1 all, 2 loop all, 3 loop single.
  // output: a folder; profile: the encoding values.
  virtual void SetSettings(int menuMode, int createType, int playback, int optimize, int maxTasks, int cores,
                           int speed, const char* output, const char* profile, const char* label,
                           const char* burner) = 0;

 protected:
  ~ISetDiscSettings() = default;
};

struct ISetDiscProject {
  virtual ISetDiscSettings* GetSettings() = 0;
  virtual ISetDiscVMG* GetVMG() = 0;
  virtual ISetDiscTitle* AddTitle() = 0;
  virtual void Reset() = 0;

 protected:
  ~ISetDiscProject() = default;
};

struct IDiscProject {                                  // "DiscCreatorProject"
  virtual bool SaveProjectFile(const char* path) = 0;  // after a failure no earlier project is left there
  virtual ISetDiscProject* GetProjectSetter() = 0;
  // A clip or picture that the timelines name but that isn't there, "" when all are. Valid until the next
  // call.
  virtual const char* GetMissingFile() = 0;

 protected:
  ~IDiscProject() = default;
};

enum DiscStage : uint8_t { dsStart = 0, dsTitles = 1, dsMenus = 2, dsStructure = 3, dsImage = 4 };
enum DiscSubStage : uint8_t { dssNone = 0, dssIso = 1, dssAllocating = 2, dssErasing = 3, dssBurning = 4 };

// What failed; the last exception tells the details.
enum DiscError : uint16_t {
  deNone = 0,
  deFilesMissing = 2,
  deVideo = 3,
  deMenu = 4,
  deStructure = 5,
  deIso = 6,
  deErase = 7,
  deBurn = 8,
};

struct DiscStatus {
  uint8_t state = 1;  // TaskState: only running, failed or finished (every target is on disk, complete)
  uint8_t stage = dsStart, subStage = dssNone;
  uint16_t error = deNone;
  double percent = 0;  // from 0 to 100 in each stage
};

// The component "IDVDCreator". Its parts live as long as it.
struct IDVDCreator {
  virtual void* GetInterface(
      const char* part) = 0;                   // "DiscPatternTemplate", "DiscCreatorProject", "DiscBurn"
  virtual bool Load(const char* project) = 0;  // also deletes what a killed job left of its disc
  virtual bool Start() = 0;                    // returns at once; the work runs on the creator's own threads
  virtual bool Cancel() = 0;                   // false: a disc is being erased or written
  virtual const DiscStatus* GetStatus() = 0;   // a consistent copy, valid until the next call
  virtual void Release() = 0;

 protected:
  ~IDVDCreator() = default;
};

}  // namespace AVBased
