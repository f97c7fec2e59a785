#include <QGuiApplication>
#include <QImage>
#include <cstdio>

#include "Film.h"

// menufilm KIND GROUND RESULT [SOUND]: sets a template's ground in motion. RESULT is the film, or with the
// ending .png its first picture. Films are committed, since they take minutes: run this again when a ground
// changes.
int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication app(argc, argv);
  if (argc < 4) return std::fputs("menufilm KIND GROUND RESULT [SOUND]\n", stderr), 2;
  const QString kind = argv[1], result = argv[3];
  const QImage ground(argv[2]);
  std::function<QImage(int)> paint;
  if (kind == "stillwater") paint = StillwaterLoop(ground);
  if (kind == "kite-day") paint = KiteDayLoop(ground, false);
  if (kind == "kite-day-scenes") paint = KiteDayLoop(ground, true);
  if (kind == "matinee") paint = MatineeOpening(ground);
  if (!paint || ground.isNull()) return std::fputs("There is no such kind or ground\n", stderr), 2;
  if (result.endsWith(".png")) return paint(0).save(result) ? 0 : 1;
  WriteFilm(result, kind == "matinee" ? kOpening : kLoop, paint, argc > 4 ? argv[4] : "");
  return 0;
}
