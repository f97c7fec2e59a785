// Loaded into a Qt program by LD_PRELOAD: ends it as soon as its main window has been painted.
#include <unistd.h>

#include <QCoreApplication>
#include <QEvent>
#include <QMainWindow>
#include <QTimer>

class CFirstPaint final : public QObject {
  bool eventFilter(QObject* watched, QEvent* event) override {
    if (event->type() == QEvent::Paint && qobject_cast<QMainWindow*>(watched))
      QTimer::singleShot(0, [] { _exit(0); });  // its children are painted by then
    return false;
  }
};

static void Watch() { qApp->installEventFilter(new CFirstPaint); }
Q_COREAPP_STARTUP_FUNCTION(Watch)
