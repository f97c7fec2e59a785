/*
 * Clicks through the window shown after an output has finished and checks what its buttons set
 * off: a signal, a file dialog or a page in the browser. One list collects the signals, so its
 * content shows that each press had one effect, and one lambda shows the window anew before every
 * click.
 */
#include <gmock/gmock.h>

#include <QFile>
#include <QFileDialog>
#include <QTemporaryDir>

#include "OutputWidget/VRZOutputCompleteDlg.h"
#include "src/Browser.h"
#include "src/walk/Person.h"

namespace {

TEST(OutputComplete, DoesWhatIsChosenOnceItHasClosed) {
  const QTemporaryDir folder;
  const QString project = folder.filePath("disc.prz");
  QFile(project).open(QIODevice::WriteOnly);
  VRZOutputCompleteDlg dialog;
  dialog.SetOutputpath(folder.path());
  QStringList done;
  // A signal that comes while the window can still be seen is noted as "too early" and so fails
  // the comparison further down.
  const auto note = [&](const QString& what) { done.append(dialog.isVisible() ? "too early" : what); };
  QObject::connect(&dialog, &VRZOutputCompleteDlg::signal_NewProject, [&] { note("new"); });
  QObject::connect(&dialog, &VRZOutputCompleteDlg::signal_SaveProject, [&] { note("save"); });
  QObject::connect(&dialog, &VRZOutputCompleteDlg::signal_LoadProject, note);
  const auto press = [&](const char* button) {
    dialog.show();
    Person::Clicks(&dialog, button);
  };
  press("btnNewProject");
  press("btnSaveProject");
  press("btnReturn");
  EXPECT_FALSE(dialog.isVisible());
  Person::Uses<QFileDialog>([&] { press("btnLoadProject"); },
                            [&](QFileDialog* files) {
                              Person::Clicks(files, "fileNameEdit");
                              Person::Types(project + "\n");
                            });
  EXPECT_THAT(done, testing::ElementsAre("new", "save", project));

  Browser browser;
  press("btnOpenPath");
  EXPECT_THAT(browser.pages, testing::ElementsAre(QUrl::fromLocalFile(folder.path())));
}

}  // namespace
