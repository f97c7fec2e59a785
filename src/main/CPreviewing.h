#pragma once

#include <QObject>
#include <memory>

#include "main/CProject.h"

class VRZDVDPreviewPageWidget;
class VRZSourcePageWidget;

// The Preview page, and the connections that make it let go of titles and pages before they change. Slots run
// in the order of their connections: this must be there before the Source page is connected to the managers.
// Services and project must outlive it.
class CPreviewing final : public QObject {
  Q_OBJECT

 public:
  CPreviewing(const CServices& services, CProject& project, const VRZSourcePageWidget& sourcePage);
  ~CPreviewing();

  QWidget* GetPage();  // made when it is first asked for

 signals:
  void signal_BeforeHideShowEvent(bool& leaves);  // the page's

 private:
  void Stop();
  void CountImports(int more);

  const CServices& m_services;
  CProject& m_project;
  std::unique_ptr<VRZDVDPreviewPageWidget> m_page;
  int m_imports = 0;  // begun and not ended yet
};
