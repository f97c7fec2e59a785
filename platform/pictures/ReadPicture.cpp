#include "pictures/ReadPicture.h"

#include <QBuffer>
#include <QColorSpace>
#include <QFile>
#include <QImageReader>
#include <QTransform>
#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "pictures/EndOfPicture.h"
#include "pictures/TIFFPage.h"

namespace {

enum class FirstPage { picture, smallCopy, smallCopyOfRaw, smallCopyOfNext };

constexpr char isIncomplete[] = " is incomplete: a part of the picture is missing";

// Some TIFFs begin with a small copy of their picture, for lists. Cameras' raw files are a kind of TIFF too:
// what they hold besides hangs on that page.
FirstPage LookAtFirstPage(QIODevice& file) {
  constexpr quint16 kindOfPicture = 254, innerPages = 330, smallCopy = 1;
  const TIFFPage page = ReadTIFFPage(file);
  return !(page.tags.value(kindOfPicture) & smallCopy) ? FirstPage::picture
         : page.tags.contains(innerPages)              ? FirstPage::smallCopyOfRaw
         : page.next != 0                              ? FirstPage::smallCopyOfNext
                                                       : FirstPage::smallCopy;
}

using Turn = QImageIOHandler::Transformations;

// What sets a picture upright that has this mark of a camera.
Turn TurnFor(quint32 orientation) {
  using enum QImageIOHandler::Transformation;
  constexpr QImageIOHandler::Transformation turns[] = {
      TransformationNone,     TransformationNone,
      TransformationMirror,   TransformationRotate180,
      TransformationFlip,     TransformationFlipAndRotate90,
      TransformationRotate90, TransformationMirrorAndRotate90,
      TransformationRotate270};
  return orientation < std::size(turns) ? turns[orientation] : TransformationNone;
}

// Opens the file on construction. Pictures come as they are stored.
struct Reader : QImageReader {
  explicit Reader(QIODevice* file) : QImageReader(file) {
    // Enough for the largest cameras; the default stops at 33 million pixels.
    static const bool raised = (QImageReader::setAllocationLimit(2048), true);
    Q_UNUSED(raised);
    setDecideFormatFromContent(true);
    setAutoTransform(false);
  }
  explicit Reader(const QString& path) : Reader(nullptr) {
    setFileName(path);
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) return;
    if (format() == "tiff") LookAtPages(file);
    turn = FindTurn(file);
  }
  bool LiesOnItsSide() const { return turn & QImageIOHandler::TransformationRotate90; }
  // Of a JPEG whose header can't be read, Qt tells what happened to lie in the memory.
  QImage::Format imageFormat() const {
    return size().isValid() ? QImageReader::imageFormat() : QImage::Format_Invalid;
  }

  FirstPage first = FirstPage::picture;
  bool isInPlanes = false;  // one for each colour
  Turn turn;                // that sets the picture upright

 private:
  void LookAtPages(QIODevice& file) {
    constexpr quint16 planes = 284, separate = 2;
    first = LookAtFirstPage(file);
    if (first == FirstPage::smallCopyOfNext) GoToLargerPage();
    file.seek(0);
    isInPlanes = ReadTIFFPage(file, currentImageNumber()).tags.value(planes) == separate;
  }
  // Qt finds no mark in a PNG or WebP, and takes that of a JPEG's small copy for the picture's.
  Turn FindTurn(QIODevice& file) const {
    constexpr quint16 orientation = 274;
    if (!QByteArrayList{"jpeg", "png", "webp"}.contains(format())) return transformation();
    const TIFFPage page = ReadCameraPage(file, format());
    return page.tags.isEmpty() ? transformation() : TurnFor(page.tags.value(orientation));
  }
  void GoToLargerPage() {
    constexpr int near = 16;  // the way to a page leads through all before it
    // The first question, or Qt doesn't find them.
    const int pages = std::min(imageCount(), near);
    const int copy = size().width();
    for (int page = 1; page < pages && jumpToImage(page); ++page)
      if (size().width() > copy) return;
    jumpToImage(0);
  }
};

QImage Read(Reader& reader, QSize size) {
  QImage picture;
  // These may leave out pixels, which are then as they were before.
  if (reader.format() == "bmp" &&
      QImageIOHandler::allocateImage(reader.size(), reader.imageFormat(), &picture))
    picture.fill(0);
  // Scaled within their few colours, pictures with a colour table become noise; and where they are clear,
  // colours that nobody sees would come to light around what is drawn.
  const QImage::Format format = reader.imageFormat();
  const bool readWhole = format <= QImage::Format_Indexed8 ||
                         QImage::toPixelFormat(format).alphaUsage() == QPixelFormat::UsesAlpha;
  if (size.isValid() && !readWhole) reader.setScaledSize(size);
  if (!reader.read(&picture)) return {};
  return size.isValid() && readWhole ? picture.convertToFormat(QImage::Format_ARGB32)
                                           .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                                     : picture;
}

// Where these break off, Qt leaves the rest grey or black and says nothing. Then the picture depends on what
// follows its file; where merely the end mark is missing, it does not.
bool IsCutOff(const QString& path, const QByteArray& format, QSize size, const QImage& picture) {
  QFile file(path);
  if (!QByteArrayList{"jpeg", "gif", "bmp"}.contains(format) || !file.open(QIODevice::ReadOnly)) return false;
  QByteArray bytes = file.readAll();
  if (HasEndOfPicture(bytes, format)) return false;
  // Room that was made for the copy; and half a mark, which would become another one.
  while (format == "jpeg" && (bytes.endsWith('\0') || bytes.endsWith('\xFF'))) bytes.chop(1);
  // Among them are the marks from which a JPEG may go on after a break.
  for (int mark = 0xD0; mark <= 0xD7; ++mark) bytes.append(12'500, '\x55').append('\xFF').append(char(mark));
  QBuffer longer(&bytes);
  longer.open(QIODevice::ReadOnly);
  Reader reader(&longer);
  return Read(reader, size) != picture;
}

}  // namespace

QSize GetPictureSize(const QString& path) {
  const Reader reader(path);
  return reader.LiesOnItsSide() ? reader.size().transposed() : reader.size();
}

QImage ReadPicture(const QString& path, QSize size) {
  Reader reader(path);
  if (reader.first == FirstPage::smallCopyOfNext && reader.imageCount() < 2)
    Throw(e_General, path.toStdString() + isIncomplete);
  // Qt takes the first plane for the whole picture.
  if (reader.isInPlanes && QImage::toPixelFormat(reader.imageFormat()).bitsPerPixel() > 32)
    Throw(e_General, path.toStdString() +
                         " keeps its colours in separate planes of more than 8 bits, which can't be read: "
                         "save it interleaved");
  if (reader.LiesOnItsSide()) size.transpose();
  const QByteArray format = reader.format();
  QImage picture = reader.first == FirstPage::smallCopyOfRaw ? QImage() : Read(reader, size);
  if (picture.isNull() && reader.first != FirstPage::picture)
    Throw(e_General, path.toStdString() + " is a camera's raw file, of which only a small copy can be read");
  if (picture.isNull()) Throw(e_General, path.toStdString() + ": " + reader.errorString().toStdString());
  if (IsCutOff(path, format, size, picture)) Throw(e_General, path.toStdString() + isIncomplete);
  // Cameras count in colours of their own; films, discs and screens here know one kind.
  if (picture.colorSpace().isValid()) picture.convertToColorSpace(QColorSpace::SRgb);
  picture.setColorSpace({});
  picture = picture.mirrored(reader.turn & QImageIOHandler::TransformationMirror,
                             reader.turn & QImageIOHandler::TransformationFlip);
  return reader.LiesOnItsSide() ? picture.transformed(QTransform().rotate(90)) : picture;
}
