// Opens, reads and seeks in whatever it is given, as a film and as a picture. tests/fuzz/importer runs it.
#include <unistd.h>

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

#include "platform/IAVManager.h"
#include "platform/Owned.h"

using namespace AVBased;

namespace {

IAVManager* Manager() {
  static IAVManager* manager = CreateAVManager("", nullptr);
  return manager;
}

volatile unsigned sink;

// Touches every byte that is lent, so that the address sanitizer sees it.
void Touch(IRawAudioFrame* sound, IRawVideoFrame* picture) {
  unsigned sum = 0, rowBytes = 0, stride = 0, rows = 0;
  for (unsigned plane = 0; picture && plane < picture->GetBufferCount(); ++plane) {
    const uint8_t* data = picture->GetBuffer(plane, &rowBytes, &stride, &rows);
    for (unsigned y = 0; y < rows; ++y)
      for (unsigned x = 0; x < rowBytes; ++x) sum += data[size_t(y) * stride + x];
  }
  const uint8_t* samples = sound ? sound->GetBuffer(0, &rowBytes) : nullptr;
  for (unsigned i = 0; samples && i < rowBytes; ++i) sum += samples[i];
  sink = sum;
}

void Read(IAVSource* source, int frames) {
  IRawAudioFrame* sound;
  IRawVideoFrame* picture;
  while (frames-- > 0 && source->ReadFrame(&sound, &picture, nullptr, dtEither)) Touch(sound, picture);
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static unsigned count = 0;
  // A new name each time: what was seen in a file is remembered by its name.
  const std::string path = "/dev/shm/fuzz-" + std::to_string(getpid()) + "-" + std::to_string(++count);
  if (FILE* file = std::fopen(path.c_str(), "wb")) {
    std::fwrite(data, 1, size, file);
    std::fclose(file);
  }
  for (const char* name : {"FFImporter", "ImageImporter"}) {
    const Owned<IAVImporter> importer(Manager()->CreateImporterByName(name));
    if (auto* properties = static_cast<IAVSourcePropertySet*>(importer->GetInterface("IAVSourceSetProperty")))
      properties->SetProperty(spMultiThreadedDecoding, size % 4 == 0);
    if (!importer->Open(path.c_str())) continue;
    const Owned<IAVSource> source(importer->CreateRawSource(0, firstStream, firstStream));
    if (!source) continue;
    const auto length = static_cast<unsigned>(source->GetDuration());
    Read(source.get(), 60);
    for (const unsigned place : {length / 2, length, 0u}) {
      source->Seek(place);
      Read(source.get(), 4);
    }
  }
  std::remove(path.c_str());
  return 0;
}
