#pragma once

#include <string>

#include "ProjectData/CRZAVBaseGrapPic.h"
#include "ProjectData/CRZVideoItem.h"
#include "ProjectData/effects/CEffectsProc.h"
#include "ProjectData/effects/CRZImageWatermarkProc.h"
#include "ProjectData/effects/CRZTextWatermarkProc.h"

// With keepAspect, one side of the size gives way to the film's proportions: the width when byHeight is set.
// Neither throws; false: the last exception says why.

// The film as it is, `offset` ms after its trim start.
bool GrapVideoItemPic(CRZVideoItem* item, int offset, std::string path, RZImageFormatType format, int width,
                      int height, bool keepAspect, bool byHeight);

// The film as edited, each kind of edit behind its switch; all are off at first.
class CRZVideoItemPicGrapper {
 public:
  CRZVideoItemPicGrapper(AVBased::IAVManager* manager, CRZVideoItem* item);

  void SetEnableEffect(bool on) { m_effectOn = on; }
  void SetEnableTextWatermark(bool on) { m_textOn = on; }
  void SetEnableImgWatermark(bool on) { m_imageOn = on; }
  void SetEnableCrop(bool on) { m_cropOn = on; }

  // The first call opens the film; later ones only seek.
  bool GrapPic(std::string path, RZImageFormatType format, int width, int height, bool keepAspect,
               bool byHeight);
  void ReleaseAVSource() { m_source.reset(); }

 private:
  CRZVideoItem* m_item;
  CEffectsProc m_effects;
  CRZTextWatermarkProc m_text;
  CRZImageWatermarkProc m_image;
  bool m_effectOn = false, m_textOn = false, m_imageOn = false, m_cropOn = false;
  Owned<AVBased::IAVSource> m_source;
};
