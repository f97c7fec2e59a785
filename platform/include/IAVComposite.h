#pragma once

#include "platform/ClipInfo.h"
#include "platform/Filters.h"
#include "platform/IAVSource.h"

// One compositor serves previews, thumbnails, timelines and menus. It is the video filter "VideoComposite",
// which answers the first two interfaces. Unknown clip ids do nothing.
namespace AVBased {

struct IAVComposite {  // "IAVComposite"
  // Opens a picture, a film, a timeline or "SimpleHTMLTextImporter://". Returns the clip's id or -1.
  virtual int AddClip(const char* url, const tagClipInfo* info) = 0;
  virtual void RemoveClip(int id) = 0;
  virtual IAVSource* GetClipSource(int id) = 0;  // stays the compositor's
  virtual bool GetClipInfo(int id, tagClipInfo* info) = 0;
  virtual bool SetClipInfo(int id, const tagClipInfo* info) = 0;  // cheap: may come with every frame
  virtual void RefreshClip(int id) = 0;                           // fetches a still clip's picture anew

 protected:
  ~IAVComposite() = default;
};

struct IAVCompositeClipEffect {                                                    // "IAVCompositeClipEffect"
  virtual int AddEffect(int clip, const char* name, int start, int duration) = 0;  // id or -1
  virtual IVideoFilter* GetEffect(int clip, int effect) = 0;                       // stays the compositor's

 protected:
  ~IAVCompositeClipEffect() = default;
};

// Asked of a text clip's source. One <font size color="#AARRGGBB" face fontstyle>…</font>, its content
// unescaped: everything from the end of the first tag to the last </font> is the text, line feeds included.
struct ISimpleHTMLRender {  // "ISimpleHTMLRender"
  virtual bool SetHTMLText(const char* snippet) = 0;

 protected:
  ~ISimpleHTMLRender() = default;
};

struct ISimpleSubtitleRender {  // "ISimpleSubtitleRender"; only a plug-in's source may offer it
  virtual void SetText(const char* text) = 0;
  virtual void SetOffset(int ms) = 0;

 protected:
  ~ISimpleSubtitleRender() = default;
};

}  // namespace AVBased
