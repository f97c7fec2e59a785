#pragma once

#include <functional>
#include <string>
#include <vector>

#include "main/CProject.h"

// A project and its user. A command that can't be done throws the reason.
class CRoad {
 public:
  CRoad();
  void Do(const std::vector<std::string>& command);  // Commands.cpp has them all
  static void Interrupt();  // a signal may call this: the disc is cancelled, as the user would
  void ChooseMenuMode();    // as deep as the menus are
  CProject& Project() { return project_; }
  AVBased::IAVManager* Media() const { return services_.media.get(); }

 private:
  using Words = std::vector<QString>;
  struct Command;
  static const std::vector<Command> commands;

  void Import(const QString& path);
  void EditFilm(const QString& number, const std::function<void(CRZVideoItem&)>& edit);
  void EditSlideshow(const std::function<void(CRZPicGroupItem&)>& edit);
  void EditPicture(const QString& number, const std::function<void(CRZPicItem&)>& edit);
  void SetChapters(const Words& how);
  void MakeDisc();
  CRZTitleItem* Title() const { return project_.data.GetTitleItemByIndex(-1); }

  CServices services_;
  CProject project_;
};
