/*
 * Runs a CDesign from the command line and gives the outcome as the exit code: 0 when done, 1
 * after a CBaseException, 2 for a wrong number of arguments. A template is written twice, and its
 * two previews are painted in between.
 */
#include <QDir>
#include <QGuiApplication>
#include <cstdio>

#include "KavroBased/service/Exception.h"
#include "menupages/Design.h"
#include "menupages/PagePainter.h"
#include "pattern/Records.h"

namespace {

void MakeTemplate(CDesign& design, const QString& folder) {
  design.WriteTemplate(false);
  // The records are read back from the folder, so WriteTemplate(false) has to come first.
  const auto records = ReadTemplate(folder);
  for (const bool wide : {false, true}) {
    const QImage sample(design.Sample(wide));
    const PageView page{records->info, MenuPage::Main, wide, [&](int) { return sample; }, e_Play};
    Paint(page, 1).save(folder + (wide ? "/preview-169.png" : "/preview-43.png"));
  }
  design.WriteTemplate(true);
}

}  // namespace

// menuart DESIGN TARGET: makes a menu template, or the button styles, in the folder TARGET.
int main(int argc, char** argv) try {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication app(argc, argv);
  if (argc != 3) return std::fputs("menuart DESIGN TARGET\n", stderr), 2;
  const QString target = argv[2];
  CDesign design(argv[1], target);
  // For button styles only the subfolder goes; anything else in TARGET stays.
  QDir(design.IsTemplate() ? target : target + "/styles").removeRecursively();
  QDir().mkpath(target);
  if (design.IsTemplate())
    MakeTemplate(design, target);
  else
    design.WriteButtonStyles();
  return 0;
} catch (const CBaseException& e) {
  std::fprintf(stderr, "%s\n", e.GetExceptionMsg());
  return 1;
}
