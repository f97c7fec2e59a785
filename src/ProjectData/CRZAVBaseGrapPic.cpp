#include "ProjectData/CRZAVBaseGrapPic.h"

#include <QImage>

#include "KavroBased/service/Guard.h"
#include "QtBased/DevUtils/Pictures.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

CRZAVBaseGrapPic::CRZAVBaseGrapPic(AVBased::IAVSource* source, bool deinterlace)
    : m_source(NotNull(source)), m_deinterlace(deinterlace) {}

CRZAVBaseGrapPic::CRZAVBaseGrapPic(AVBased::IAVSource* source, unsigned ms, bool deinterlace)
    : CRZAVBaseGrapPic(source, deinterlace) {
  Grab(ms);
}

CRZAVBaseGrapPic::CRZAVBaseGrapPic(AVBased::IRawVideoFrame* frame) : m_frame(NotNull(frame)) {}

AVBased::IRawVideoFrame* ReadPictureAt(AVBased::IAVSource* source, unsigned ms) {
  source->Seek(ms);
  AVBased::IRawVideoFrame* frame = nullptr;
  for (int reads = 0; !frame && reads < 100; ++reads) {
    AVBased::IRawAudioFrame* sound = nullptr;
    if (!source->ReadFrame(&sound, &frame, nullptr, AVBased::dtVideo)) break;
  }
  if (!frame) ThrowPending("There is no picture at " + std::to_string(ms) + " ms");
  return frame;
}

void CRZAVBaseGrapPic::Grab(unsigned ms) {
  m_frame = nullptr;  // it ends with the next call of its source, even if that finds no other
  m_frame = ReadPictureAt(NotNull(m_source), ms);
  if (!m_deinterlace) return;
  if (const Owned<IDeinterlacer> deinterlacer(CreateImageDeinterlace()); deinterlacer)
    deinterlacer->ProcessInPlace(m_frame);
}

bool CRZAVBaseGrapPic::SetGrapTimePoint(unsigned ms) {
  return Guard(false, [&] {
    Grab(ms);
    return true;
  });
}

bool CRZAVBaseGrapPic::grapPicAndSaveTo(const char* path, RZImageFormatType format, int width, int height) {
  return Save(path, format, nullptr, width, height);
}

bool CRZAVBaseGrapPic::grapPicAndSaveTo(const char* path, RZImageFormatType format, rect_t rect, int width,
                                        int height) {
  return Save(path, format, &rect, width, height);
}

bool CRZAVBaseGrapPic::Save(const char* path, RZImageFormatType format, const rect_t* rect, int width,
                            int height) {
  static constexpr const char* names[] = {"BMP", "GIF", "JPG",  "JPEG", "MNG", "PNG", "PBM",
                                          "PGM", "PPM", "TIFF", "XBM",  "XPM", "SVG", "TGA"};
  return Guard(false, [&] {
    GetKavroException()->Clear();
    NotNull(path);
    unsigned frameWidth = 0, frameHeight = 0;
    NotNull(m_frame)->GetDimension(&frameWidth, &frameHeight);
    if (width == -1) width = static_cast<int>(frameWidth);
    if (height == -1) height = static_cast<int>(frameHeight);

    const Owned<IImageConverter> converter(CreateImageConverterEx(AVBased::pfBGRA, width, height, 1));
    AVBased::IRawVideoFrame* frame = converter ? converter->Convert(m_frame) : nullptr;
    if (!frame) ThrowPending("The picture can't be converted");
    unsigned stride = 0;
    const uint8_t* pixels = frame->GetBuffer(0, nullptr, &stride, nullptr);
    QImage picture(pixels, width, height, static_cast<int>(stride), QImage::Format_RGB32);
    if (rect)
      picture = picture.copy(static_cast<int>(rect->left), static_cast<int>(rect->top),
                             static_cast<int>(rect->right - rect->left),
                             static_cast<int>(rect->bottom - rect->top));
    if (!m_frame->IsTopDown()) picture = picture.mirrored();
    SavePicture(picture, QString::fromUtf8(path), names[format]);
    return true;
  });
}
