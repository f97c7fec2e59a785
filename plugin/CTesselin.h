#pragma once

#include <memory>

#include "plugin/play/CSimpleEditAVSource.h"

namespace AVBased {

inline constexpr const char* IUpdateSEAVSourceName = "IUpdateSEAVSource";

struct IUpdateSEAVSource {
  // Puts a source of the timeline as it is now in the place of the latest one, which is gone then.
  // Null when that was freed already.
  virtual IAVSource* UpdateSEAVSource() = 0;

 protected:
  ~IUpdateSEAVSource() = default;
};

// The importer of timelines. Editors fill its timeline and save it; players open a file with it.
class CTesselin final : public IAVImporter, public IUpdateSEAVSource, public IAVSourcePropertySet {
 public:
  explicit CTesselin(IAVManager* manager) : manager_(manager), timeline_(manager) {}

  const ImporterInfo* GetImporterInfo() override;
  // "ISimpleEditTimeLine", "IUpdateSEAVSource", "IAVSourceSetProperty"
  void* GetInterface(const char* name) override;
  bool Open(const char* path) override;  // null only empties the timeline
  bool OpenFromStream(KavroBased::IKavroStream* stream) override;
  unsigned GetMovieCount() override { return 1; }
  const MovieInfo* GetMovieInfo(unsigned movie) override;
  bool SupportMultipleSource() override { return false; }
  // Plays the timeline as it is now, whatever happens to it or to the importer afterwards. There is one
  // picture and one sound; the sound can be left out (noStream).
  IAVSource* CreateRawSource(unsigned movie, int video, int audio) override;
  IAVCompressedSource* CreateCompressedSource(unsigned movie, unsigned count, const int* ids) override;
  void Close() override;
  void Free() override { delete this; }
  IAVSource2* CreateRawSource2(unsigned movie, SMItemInfo* items, unsigned count) override;
  IAVSource* UpdateSEAVSource() override;
  int SetProperty(T_AVSourcePropertyID id,
                  int value) override;  // spMultiThreadedDecoding, for sources to come

 private:
  ~CTesselin() = default;

  IAVManager* manager_;  // not owned
  CSimpleEditTimeLine timeline_;
  MovieInfo movie_;
  bool threads_ = false;
  std::weak_ptr<CSimpleEditAVSource> lastSource_;
};

}  // namespace AVBased
