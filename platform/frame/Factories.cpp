/*
 * Answers the requests for helpers with an e_NotOffered error that names the helper, and creates
 * none. Several of these functions are also defined beside the real helpers, so a program can link
 * only one definition of each.
 */
#include "KavroBased/service/Guard.h"
#include "platform/FrameHelpers.h"
#include "platform/IProfile.h"

// What is not built yet says so.
namespace {
// T only gives the pointer type. The throw happens inside Guard, as in the real factories.
template <class T>
T* NotBuilt(const char* what) {
  return Guard<T*>(nullptr, [&]() -> T* { Throw(e_NotOffered, std::string(what) + " is not built yet"); });
}
}  // namespace

IImageConverter* CreateImageConverter(unsigned) { return NotBuilt<IImageConverter>("The image converter"); }
// The arguments can be dropped, since the outcome doesn't depend on them.
IImageConverter* CreateImageConverterEx(unsigned, unsigned, unsigned, int) { return CreateImageConverter(0); }
IDeinterlacer* CreateImageDeinterlace() { return NotBuilt<IDeinterlacer>("The deinterlacer"); }
IAudioResampler* CreateAudioResampler(AVBased::KavroSampleFormat, unsigned, unsigned, long long, int, bool,
                                      int) {
  return NotBuilt<IAudioResampler>("The resampler");
}
ICropPan* CreateRawVideoFrameCropPan() { return NotBuilt<ICropPan>("Crop and pan"); }
IAudioFrameFiller* CreateRawAudioFrameFiller() { return NotBuilt<IAudioFrameFiller>("The audio filler"); }
IVideoFrameFiller* AVBased::CreateRawVideoFrameFiller() {
  return NotBuilt<IVideoFrameFiller>("The video filler");
}
IProfile* CreateProfile() { return NotBuilt<IProfile>("The output profile"); }
