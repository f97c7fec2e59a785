#pragma once

#include "KavroBased/service/Exception.h"

// An output profile: one XML document, the objects below are views on it and belong to it.
// A text returned stays valid until it is set again. Nothing is created by asking.
struct IOption {
  virtual const char* GetValue() = 0;

 protected:
  ~IOption() = default;
};

// Which values of a stream the profile left open, so that the source's stand there. An encoder that can't
// have those gets the nearest that it can.
enum SourceValues { svSize = 1, svBitRate = 2, svSampleRate = 4, svChannels = 8 };

struct IVideoParam {
  virtual const char* GetCodec() = 0;
  virtual void SetCodec(const char*) = 0;
  virtual int GetWidth() = 0;
  virtual void SetWidth(int) = 0;
  virtual int GetHeight() = 0;
  virtual void SetHeight(int) = 0;
  virtual double GetFrameRate() = 0;
  virtual void SetFrameRate(double) = 0;
  virtual int GetBitRate() = 0;  // kbit/s
  virtual void SetBitRate(int) = 0;
  virtual const char* GetAspect() = 0;  // of the display, "16:9"
  virtual void SetAspect(const char*) = 0;
  virtual int GetFromSource() = 0;  // SourceValues
  virtual void SetFromSource(int) = 0;

 protected:
  ~IVideoParam() = default;
};

struct IAudioParam {
  virtual const char* GetCodec() = 0;
  virtual void SetCodec(const char*) = 0;
  virtual int GetBitRate() = 0;  // bit/s
  virtual void SetBitRate(int) = 0;
  virtual int GetSampleRate() = 0;
  virtual void SetSampleRate(int) = 0;
  virtual int GetChannels() = 0;
  virtual void SetChannels(int) = 0;
  virtual long long GetLayout() = 0;  // the source's speakers, as FFmpeg's mask; 0: not told
  virtual void SetLayout(long long) = 0;
  virtual int GetFromSource() = 0;  // SourceValues
  virtual void SetFromSource(int) = 0;

 protected:
  ~IAudioParam() = default;
};

enum OutputKind { okAudioOnly = 1, okVideoOnly = 2 };

struct IFormatParam {
  virtual const char* GetExporter() = 0;
  virtual void SetExporter(const char*) = 0;
  virtual const char* GetContainer() = 0;
  virtual void SetContainer(const char*) = 0;
  virtual int GetKind() = 0;  // an OutputKind, else both
  virtual void SetKind(int) = 0;

 protected:
  ~IFormatParam() = default;
};

struct ITixmlNode {  // an element; all nodes belong to the profile
  virtual const char* GetName() = 0;
  virtual ITixmlNode* FirstChild(const char* name = nullptr) = 0;
  virtual ITixmlNode* NextSibling(const char* name = nullptr) = 0;
  virtual ITixmlNode* AddChild(const char* name, ITixmlNode* before = nullptr) = 0;  // null: as the last
  virtual void RemoveChild(ITixmlNode* child) = 0;
  virtual const char* GetAttribute(const char* name) = 0;  // null when absent
  virtual int GetIntAttribute(const char* name) = 0;       // 0 when absent
  virtual double GetDoubleAttribute(const char* name) = 0;
  virtual void SetAttribute(const char* name, const char* value) = 0;
  virtual void SetIntAttribute(const char* name, int value) = 0;
  virtual void SetDoubleAttribute(const char* name, double value) = 0;

 protected:
  ~ITixmlNode() = default;
};

// What the custom parameter "remux" asks for instead of an export that encodes.
enum Remux { rxStreamCopy = 1, rxFileCopy = 2, rxAccurateTrim = 3, rxDisc = 4 };

struct ICustomParam {
  virtual int GetInteger(const char* name) = 0;  // 0 when absent
  virtual double GetDouble(const char* name) = 0;
  virtual void* GetInterface(const char* name) = 0;  // "ITixmlNode"

 protected:
  ~ICustomParam() = default;
};

struct IProfile {
  virtual void Release() = 0;
  virtual bool Load(const char* path) = 0;   // false: unreadable, or no profile
  virtual bool Save(const char* path) = 0;   // written beside and renamed
  virtual IProfile* Clone() = 0;             // the caller's
  virtual IAudioParam* GetAudioParam() = 0;  // null when the profile has none; likewise below
  virtual IVideoParam* GetVideoParam() = 0;
  virtual IOption* GetOption(const char* name) = 0;
  virtual IFormatParam* GetFormatParam() = 0;
  virtual ICustomParam* GetCustomParam() = 0;

 protected:
  ~IProfile() = default;
};

KAVRO_API IProfile* CreateProfile();  // empty; Load fills it
