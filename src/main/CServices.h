#pragma once

#include <QCoreApplication>
#include <QString>

#include "platform/IAVConverter.h"
#include "platform/IAVManager.h"
#include "platform/IBurnnerMgr.h"
#include "platform/IDVDCreator.h"
#include "platform/IDVDPattern.h"
#include "platform/IProfile.h"
#include "platform/Owned.h"

// What the platform does for the program, set up as the user's settings say. Needs no window, but the
// settings (CAppFixedInfo::ReadInfos) and a QGuiApplication. Ends in the reverse order of these members.
struct CServices {
  Q_DECLARE_TR_FUNCTIONS(CServices)

 public:
  // Throws a text for the user that names what is missing.
  explicit CServices(const QString& appFolder);

  Owned<AVBased::IAVManager> media;
  Owned<AVBased::IDVDCreator> disc;
  AVBased::IDVDPattern* templates = nullptr;  // these three are the disc creator's
  AVBased::IDiscProject* discProject = nullptr;
  AVBased::IBurnnerMgr* burners = nullptr;
  Owned<IProfile> profile, pal, ntsc;  // as shipped
  Owned<AVBased::IAVConverter> converter;
};
