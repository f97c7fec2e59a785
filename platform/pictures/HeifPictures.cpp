/*
 * Makes HEIC and AVIF readable through QImageReader by way of libheif. Qt asks the plug-in whether
 * it knows a format or a file's first bytes, and gets a handler for the device. The handler opens
 * the photo once, at the first question for its size or pixels, and keeps the file's bytes, the
 * context and the photo for later calls. Reading then decodes to 8-bit RGB and either brings HLG
 * and PQ into the ordinary range or attaches the photo's colour profile.
 */
#include <dlfcn.h>
#include <libheif/heif.h>

#include <QColorSpace>
#include <QFileInfo>
#include <QImageIOPlugin>
#include <memory>
#include <mutex>
#include <span>

#include "frame/HighRange.h"
#include "pictures/ItemReferences.h"

// Teaches Qt the photos of phones, HEIC and AVIF, for whatever reads pictures through it.

namespace {

// Makes a library's release function the deleter's type, so these pointers carry no function
// pointer with them.
template <auto end>
struct Ended {
  template <class T>
  void operator()(T* object) const {
    end(object);
  }
};
using Context = std::unique_ptr<heif_context, Ended<heif_context_free>>;
using Photo = std::unique_ptr<heif_image_handle, Ended<heif_image_handle_release>>;
using Pixels = std::unique_ptr<heif_image, Ended<heif_image_release>>;
using Options = std::unique_ptr<heif_decoding_options, Ended<heif_decoding_options_free>>;

// Peeking leaves the device where it was, for Open or another plug-in to read from the start. A
// "maybe" counts as well; whether libheif can really open the file shows in OpenFile.
bool IsPhoto(QIODevice* device) {
  const QByteArray start = device ? device->peek(12) : QByteArray();
  if (start.size() < 12) return false;
  const heif_filetype_result kind =
      heif_check_filetype(reinterpret_cast<const uint8_t*>(start.constData()), int(start.size()));
  return kind == heif_filetype_yes_supported || kind == heif_filetype_maybe;
}

// Its decoder brings a hundred other libraries along, so programs start without it. It comes with the very
// first photo, because nothing may be decoded meanwhile.
void LoadFFmpeg() {
  static std::once_flag once;
  std::call_once(once, [] {
    // The plug-in is sought relative to the library that holds this code, one folder above it, so
    // it is found wherever the program is installed.
    Dl_info here;
    dladdr(reinterpret_cast<void*>(&LoadFFmpeg), &here);
    const QString path = QFileInfo(here.dli_fname).path() + "/../libffmpegforheif.so";
    const heif_plugin_info* plugin = nullptr;
    heif_load_plugin(QFile::encodeName(path), &plugin);
  });
}

// Null for an ordinary photo.
const AVBased::CHighRange* RangeOf(const heif_image_handle* photo) {
  heif_color_profile_nclx* told = nullptr;
  if (heif_image_handle_get_nclx_color_profile(photo, &told).code != heif_error_Ok) return nullptr;
  const std::unique_ptr<heif_color_profile_nclx, Ended<heif_nclx_color_profile_free>> profile(told);
  if (told->transfer_characteristics == heif_transfer_characteristic_ITU_R_BT_2100_0_HLG)
    return &AVBased::CHighRange::HLG();
  return told->transfer_characteristics == heif_transfer_characteristic_ITU_R_BT_2100_0_PQ
             ? &AVBased::CHighRange::PQ()
             : nullptr;
}

// Works in place on 32-bit pixels and keeps their alpha. Codes become 0 to 1 and are rounded on
// the way back: 0.5 gives 127.5 + 0.5 = 128. ToOurs must stay within 0 to 1, since qRgba keeps
// only the low 8 bits, and 256 would become 0.
void Dim(QImage& image, const AVBased::CHighRange& range) {
  const auto value = [](int code) { return float(code) / 255; };
  const auto code = [](float value) { return int(value * 255 + 0.5f); };
  for (int y = 0; y < image.height(); ++y)
    for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(image.scanLine(y)), size_t(image.width()))) {
      const auto [r, g, b] = range.ToOurs({value(qRed(pixel)), value(qGreen(pixel)), value(qBlue(pixel))});
      pixel = qRgba(code(r), code(g), code(b), qAlpha(pixel));
    }
}

class CHeifHandler final : public QImageIOHandler {
 public:
  // Once the photo is open the device has been read to its end, so its bytes can't be asked again.
  bool canRead() const override { return m_photo || IsPhoto(device()); }

  // Scaling isn't offered, so QImageReader scales the picture itself after it was read whole.
  bool supportsOption(ImageOption option) const override { return option == Size; }
  QVariant option(ImageOption option) const override {
    if (option != Size || !Open()) return {};
    // Turned as the camera was held.
    return QSize(heif_image_handle_get_width(m_photo.get()), heif_image_handle_get_height(m_photo.get()));
  }

  bool read(QImage* image) override {
    if (!Open()) return false;
    const bool alpha = heif_image_handle_has_alpha_channel(m_photo.get());
    const Options options(heif_decoding_options_alloc());
    options->convert_hdr_to_8bit = true;
    // Or what is missing of a photo is green. Release 1.15 refuses it anyway, but with this also colours that
    // it doesn't know.
    options->strict_decoding = heif_get_version_number() >= 0x01100000;
    heif_image* decoded = nullptr;
    const heif_error error =
        heif_decode_image(m_photo.get(), &decoded, heif_colorspace_RGB,
                          alpha ? heif_chroma_interleaved_RGBA : heif_chroma_interleaved_RGB, options.get());
    // Owned before the error is looked at, so that it is freed on each return.
    const Pixels pixels(decoded);
    if (error.code != heif_error_Ok) return false;
    int stride = 0;
    // The QImage made from these rows only borrows them; its conversion to another format makes
    // the copy that outlives the decoded pixels.
    const uint8_t* rows = heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride);
    if (!rows) return false;
    *image = QImage(rows, heif_image_get_width(decoded, heif_channel_interleaved),
                    heif_image_get_height(decoded, heif_channel_interleaved), stride,
                    alpha ? QImage::Format_RGBA8888 : QImage::Format_RGB888)
                 .convertToFormat(alpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    // A dimmed picture gets no colour space, so that ReadPicture doesn't convert its colours a
    // second time.
    if (const AVBased::CHighRange* range = RangeOf(m_photo.get()))
      Dim(*image, *range);
    else
      image->setColorSpace(Colours());
    return !image->isNull();
  }

 private:
  bool Open() const {
    if (m_photo) return true;
    if (m_tried || !IsPhoto(device())) return false;
    // Set before the work, because the device can be read only once: after a failure later calls
    // return false at once. If libheif refuses the file as it stands, it gets a second try with
    // the references rewritten.
    m_tried = true;
    LoadFFmpeg();
    m_file = device()->readAll();
    if (OpenFile()) return true;
    NamePhotoAlone(m_file);
    return OpenFile();
  }

  bool OpenFile() const {
    // The context reads straight from m_file, which must not change as long as the context is in
    // use. A retry therefore starts with a new one.
    m_context.reset(heif_context_alloc());
    heif_image_handle* photo = nullptr;
    if (heif_context_read_from_memory_without_copy(m_context.get(), m_file.constData(), size_t(m_file.size()),
                                                   nullptr)
                .code == heif_error_Ok &&
        heif_context_get_primary_image_handle(m_context.get(), &photo).code == heif_error_Ok)
      m_photo.reset(photo);
    return m_photo != nullptr;
  }

  // Without a readable ICC profile this is an invalid colour space, and ReadPicture then leaves
  // the colours as they are.
  QColorSpace Colours() const {
    QByteArray profile(qsizetype(heif_image_handle_get_raw_color_profile_size(m_photo.get())), 0);
    if (profile.isEmpty() ||
        heif_image_handle_get_raw_color_profile(m_photo.get(), profile.data()).code != heif_error_Ok)
      return {};
    return QColorSpace::fromIccProfile(profile);
  }

  // Whoever only asks for the size opens the file as well.
  mutable QByteArray m_file;
  // Members are destroyed from the last to the first: the photo, then its context, then the bytes
  // that the context reads. Keep this order.
  mutable Context m_context;
  mutable Photo m_photo;
  mutable bool m_tried = false;
};

class CHeifPlugin final : public QImageIOPlugin {
  Q_OBJECT
  Q_PLUGIN_METADATA(IID QImageIOHandlerFactoryInterface_iid FILE "HeifPictures.json")

 public:
  // A known name is enough; without a name the content decides. Writing is never offered.
  Capabilities capabilities(QIODevice* device, const QByteArray& format) const override {
    if (format == "heic" || format == "heif" || format == "avif") return CanRead;
    return format.isEmpty() && IsPhoto(device) ? CanRead : Capabilities();
  }

  QImageIOHandler* create(QIODevice* device, const QByteArray& format) const override {
    auto* handler = new CHeifHandler;
    handler->setDevice(device);
    handler->setFormat(format);
    return handler;
  }
};

}  // namespace

#include "HeifPictures.moc"
