#pragma once

#include "profile/IMultiProfile.h"

class CMultiProfile final : public IMultiProfile {
 public:
  CMultiProfile() = default;
  ~CMultiProfile();
  CMultiProfile(const CMultiProfile&) = delete;
  CMultiProfile& operator=(const CMultiProfile&) = delete;

  bool SetProfile(IProfile* profile) override;
  int GetStreamCount() override;
  bool AddStream(int index, const ProfileInfo* info) override;
  int DelStream(int index) override;
  ProfileInfo* GetStreamInfo(int index) override;
  bool SetStreamInfo(int index, const ProfileInfo* info) override;
  void Free() override { delete this; }
  bool AddChapter(const ChapterInfo* chapter) override;
  ChapterInfo* GetChapterInfo(int index) override;
  int GetChapterCount() override;

  // The elements that hold the lists, made when they are missing; null without a profile's custom element.
  ITixmlNode* GetStreamParams();
  ITixmlNode* GetChapterParams();
  ITixmlNode* GetNode(int index);  // of a stream; null when there is none
  void ReBuildInfo();              // empties the stream's record

 private:
  ITixmlNode* List(const char* name);
  void ClearChapter();

  IProfile* profile_ = nullptr;
  ProfileInfo stream_;
  ChapterInfo chapter_;
};
