#include <QApplication>
#include <QMainWindow>

#include "Bench.h"

int main(int argc, char** argv) {
  if (argc > 1) {  // the peer
    QApplication app(argc, argv);
    QMainWindow window;
    window.resize(875, 610);
    window.show();
    return app.exec();
  }
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);  // the user's keyring is none of our business
  const CBenchFolder home;
  const std::string ended = "LD_PRELOAD=" FIRST_PAINT " HOME=" + home / "" + " XDG_DATA_HOME=" + home / "";
  Compare(
      "time until the main window is painted, as a ratio to an empty Qt window",
      [&] { Run(ended + " " PROGRAM_DIR "/authorapp"); }, [&] { Run(ended + " " + argv[0] + " empty"); }, 15);
}
