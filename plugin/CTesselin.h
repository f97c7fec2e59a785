#pragma once

#include <vector>

#include "plugin/edit/CSimpleEditTimeLine.h"

namespace AVBased {

// The importer of timelines. Editors fill its timeline and save it; players open a file with it.
class CTesselin final : public IAVImporter {
 public:
  explicit CTesselin(IAVManager* manager) : manager_(manager), timeline_(manager) {}

  const ImporterInfo* GetImporterInfo() override;
  void* GetInterface(const char* name) override;  // "ISimpleEditTimeLine"
  bool Open(const char* path) override;           // null only empties the timeline
  bool OpenFromStream(KavroBased::IKavroStream* stream) override;
  unsigned GetMovieCount() override { return 1; }
  const MovieInfo* GetMovieInfo(unsigned movie) override;
  bool SupportMultipleSource() override { return false; }
  // Plays the timeline as it is now, whatever happens to it or to the importer afterwards.
  IAVSource* CreateRawSource(unsigned movie, int video, int audio) override;
  IAVCompressedSource* CreateCompressedSource(unsigned movie, unsigned count, const int* ids) override;
  void Close() override;
  void Free() override { delete this; }
  IAVSource2* CreateRawSource2(unsigned movie, SMItemInfo* items, unsigned count) override;

 private:
  ~CTesselin() = default;

  IAVManager* manager_;  // not owned
  CSimpleEditTimeLine timeline_;
  std::vector<StreamInfo> streams_;
  MovieInfo movie_;
};

}  // namespace AVBased
