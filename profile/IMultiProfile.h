#pragma once

#include <cstdint>

#include "platform/IAVImporter.h"
#include "platform/IProfile.h"

// One stream of a multi-stream output. The texts of a record that GetStreamInfo gave come from malloc: a
// caller may free one and put its own there.
struct ProfileInfo {
  char* text = nullptr;  // the caller's to use
  AVBased::StreamType type = AVBased::stNone;
  char* codecName = nullptr;
  uint32_t fourCC = 0;  // the first letter in the low byte
  char* language = nullptr;
  int width = 0, height = 0;
  double frameRate = 0;
  char* aspect = nullptr;
  int sampleRate = 0, channels = 0;
  int bitrate = 0;
  bool remux = false;  // copied, not encoded
};

struct ChapterInfo {
  int start = 0, end = 0;
  char *name = nullptr, *language = nullptr;
};

// Reads and edits the streams and chapters that a profile lists, by their places. Without a profile there are
// none, and adding throws. A record handed out is the object's, and valid until the next of its kind is asked
// for.
struct IMultiProfile {
  virtual bool SetProfile(IProfile* profile) = 0;  // which stays the caller's
  virtual int GetStreamCount() = 0;
  virtual bool AddStream(int index, const ProfileInfo* info) = 0;  // before the one there, else at the end
  virtual int DelStream(int index) = 0;
  virtual ProfileInfo* GetStreamInfo(int index) = 0;                   // null when there is none
  virtual bool SetStreamInfo(int index, const ProfileInfo* info) = 0;  // null texts leave what is there
  virtual void Free() = 0;
  virtual bool AddChapter(const ChapterInfo* chapter) = 0;
  virtual ChapterInfo* GetChapterInfo(int index) = 0;
  virtual int GetChapterCount() = 0;  // -1 on failure

 protected:
  ~IMultiProfile() = default;
};

extern "C" KAVRO_API IMultiProfile* CreateMultiProfile();  // without a profile; null with a reason
