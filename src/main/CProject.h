#pragma once

#include "ProjectData/CRZSourceData.h"
#include "ProjectMgr/CRZMediaSrcMgr.h"
#include "ProjectMgr/CRZMenuMgr.h"
#include "ProjectMgr/CRZMenuStyleMgr.h"
#include "ProjectMgr/CRZOutputMgr.h"
#include "main/CServices.h"

// The project, at first with one empty title, and the managers that change it and follow it: set up and
// connected with each other. Needs no window. The services must outlive it.
struct CProject {
  CProject(const CServices& services, const QString& appFolder);

  CRZSourceData data;
  CRZMediaSrcMgr sources;
  CRZMenuStyleMgr templates;
  CRZMenuMgr menus;
  CRZOutputMgr output;
};
