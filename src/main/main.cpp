#include <QApplication>
#include <QLabel>

int main(int argc, char** argv) {
  QApplication app(argc, argv);
  QLabel window(QObject::tr("Discloom is being built. Nothing can be opened yet."));
  window.setWindowTitle("Discloom");
  window.setAlignment(Qt::AlignCenter);
  window.resize(875, 610);
  window.show();
  return app.exec();
}
