/*
 * Reads one picture of a film and writes it to an image file. SetGrapTimePoint seeks and keeps a
 * borrowed frame in m_frame; grapPicAndSaveTo scales that frame and passes the pixels to
 * RawFrameSaveToFile, so it needs a frame from a constructor or a successful SetGrapTimePoint
 * first. The inner functions throw, and the public methods turn that into false with Guard.
 */
#include "ProjectData/CRZAVBaseGrapPic.h"

#include <QImage>

#include "KavroBased/service/Guard.h"
#include "ProjectData/Pending.h"
#include "QtBased/DevUtils/Pictures.h"
#include "platform/FrameHelpers.h"
#include "platform/Owned.h"

CRZAVBaseGrapPic::CRZAVBaseGrapPic(AVBased::IAVSource* source, bool deinterlace)
    : m_source(NotNull(source)), m_deinterlace(deinterlace) {}

CRZAVBaseGrapPic::CRZAVBaseGrapPic(AVBased::IAVSource* source, unsigned ms, bool deinterlace)
    : CRZAVBaseGrapPic(source, deinterlace) {
  Grab(ms);
}

// Without a source SetGrapTimePoint returns false, and Grab has dropped the frame by then.
CRZAVBaseGrapPic::CRZAVBaseGrapPic(AVBased::IRawVideoFrame* frame) : m_frame(NotNull(frame)) {}

AVBased::IRawVideoFrame* ReadPictureAt(AVBased::IAVSource* source, unsigned ms) {
  // An error left from an earlier call could otherwise be taken for the reason why this one
  // failed.
  GetKavroException()->Clear();
  source->Seek(ms);
  AVBased::IRawVideoFrame* frame = nullptr;
  // A read may succeed without giving a picture, so this goes on until one comes, a read fails or
  // 100 reads are done.
  for (int reads = 0; !frame && reads < 100; ++reads) {
    AVBased::IRawAudioFrame* sound = nullptr;
    if (!source->ReadFrame(&sound, &frame, nullptr, AVBased::dtVideo)) break;
  }
  if (!frame && source->Eof()) Throw(e_BadPointer, "There is no picture in it");
  return NotNullOrPending(frame);
}

void CRZAVBaseGrapPic::Grab(unsigned ms) {
  m_frame = nullptr;  // it ends with the next call of its source, even if that finds no other
  m_frame = ReadPictureAt(NotNull(m_source), ms);
  if (!m_deinterlace) return;
  const Owned<IDeinterlacer> deinterlacer(NotNullOrPending(CreateImageDeinterlace()));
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
  return Guard(false, [&] {
    GetKavroException()->Clear();
    NotNull(path);
    unsigned frameWidth = 0, frameHeight = 0;
    NotNull(m_frame)->GetDimension(&frameWidth, &frameHeight);
    // Each -1 is replaced on its own, without keeping the proportions: a frame of 720x576 saved
    // with width 640 and height -1 becomes 640x576.
    if (width == -1) width = static_cast<int>(frameWidth);
    if (height == -1) height = static_cast<int>(frameHeight);

    // The image is written as Format_RGB32, which ignores alpha, so transparent parts must be
    // blended before that.
    AVBased::PutOnBlack(m_frame);
    const Owned<IImageConverter> converter(CreateImageConverterEx(AVBased::pfBGRA, width, height, 1));
    AVBased::IRawVideoFrame* frame = NotNullOrPending(NotNullOrPending(converter.get())->Convert(m_frame));
    unsigned stride = 0;
    uint8_t* pixels = frame->GetBuffer(0, nullptr, &stride, nullptr);
    RawFrameSaveToFile(pixels, m_frame->IsTopDown(), frame->GetTotalSize(), width, height, stride, path,
                       format,
                       rect ? *rect : rect_t{0, 0, static_cast<float>(width), static_cast<float>(height)});
    return true;
  });
}

void RawFrameSaveToFile(void* pixels, bool topDown, unsigned totalSize, unsigned width, unsigned height,
                        unsigned pitch, const char* path, RZImageFormatType format) {
  RawFrameSaveToFile(pixels, topDown, totalSize, width, height, pitch, path, format,
                     {0, 0, static_cast<float>(width), static_cast<float>(height)});
}

void RawFrameSaveToFile(void* pixels, bool topDown, unsigned, unsigned width, unsigned height, unsigned pitch,
                        const char* path, RZImageFormatType format, rect_t rect) {
  // Indexed by RZImageFormatType, so the order must match the enum: e_PNG is 5 and finds "PNG".
  static constexpr const char* names[] = {"BMP", "GIF", "JPG",  "JPEG", "MNG", "PNG", "PBM",
                                          "PGM", "PPM", "TIFF", "XBM",  "XPM", "SVG", "TGA"};
  // This only wraps the caller's buffer; the copy below has pixels of its own.
  const QImage whole(static_cast<const uchar*>(pixels), static_cast<int>(width), static_cast<int>(height),
                     pitch, QImage::Format_RGB32);
  // Positions and sizes lose their fractions: a rect from 10.6 to 20.4 begins at 10 and is 9 wide.
  const QImage part =
      whole.copy(static_cast<int>(rect.left), static_cast<int>(rect.top),
                 static_cast<int>(rect.right - rect.left), static_cast<int>(rect.bottom - rect.top));
  // Rows stored from the bottom up are flipped, as QImage counts from the top.
  SavePicture(topDown ? part : part.mirrored(), QString::fromUtf8(path), names[format]);
}
