#include <QApplication>
#include <QTemporaryDir>
#include <csignal>
#include <iostream>

#include "CRoad.h"
#include "KavroBased/Texts.h"
#include "KavroBased/service/Exception.h"
#include "KavroBased/service/Logger.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"

// road < script: from films and photos to a disc without a window, by the program's own classes. Each line of
// the script is a command (Commands.cpp). Ends with 0 when all of them were done, else it says why not.
int main(int argc, char** argv) {
  // As the program is on its first day, whatever the user has set.
  static const QTemporaryDir home;  // outlives the settings, which are saved last
  for (const char* name : {"HOME", "XDG_DATA_HOME"}) qputenv(name, home.path().toUtf8());
  qputenv("QT_QPA_PLATFORM", "offscreen");
  std::signal(SIGINT, [](int) { CRoad::Interrupt(); });
  std::cout << std::unitbuf;

  std::string line;
  int number = 0;
  try {
    const QApplication app(argc, argv);
    GetKavroLogger()->Open(home.filePath("log").toUtf8(), 0);
    if (!CAppFixedInfo::GetInstance()->ReadInfos()) ThrowPending("The program's settings are missing");
    CRoad road;
    while (std::getline(std::cin, line)) {
      ++number;
      std::vector<std::string> words;
      if (KavroBased::parse_cmd_line(line, words) > 0 && !words[0].starts_with('#')) road.Do(words);
    }
    return 0;
  } catch (const CBaseException& e) {
    std::cerr << "line " << number << ", " << line << ": " << e.GetExceptionMsg() << "\n";
  }
  return 1;
}
