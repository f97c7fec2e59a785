#pragma once

#include <string>

// What a worker is told on its command line: the task's index, three switches, and texts that may hold
// spaces. A text comes as its length in bytes and then its words; spaces at its end are lost.
struct SArguments {
  int task = 0;
  bool useAllCores = false, encodingThread = false, statistics = false;
  std::string taskFile, profile;
  std::string managerText;  // "name=value;name=value" for the AV manager
  std::string importer;     // "": none
  unsigned taskFileSize = 0;
  std::string log;

  bool Parse(int count, const char* const* arguments);  // false: too few
};
