#pragma once

#include <QDesktopServices>
#include <QObject>
#include <QUrl>

// Notes what the desktop is asked to open.
class Browser : public QObject {
  Q_OBJECT

 public:
  Browser() { QDesktopServices::setUrlHandler("file", this, "Open"); }
  ~Browser() { QDesktopServices::unsetUrlHandler("file"); }
  Q_INVOKABLE void Open(const QUrl& address) { pages.append(address); }
  QList<QUrl> pages;
};
