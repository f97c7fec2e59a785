/*
 * Loads button shapes, fills them if wanted and shares the pixels between buttons with the same
 * path and fill. A new fill setting shows only once Load runs again, through UpdateFillColor or
 * another path.
 */
#include "ProjectData/menu/CRZMenuButtonPictures.h"

#include <QHash>
#include <algorithm>

namespace {

// A project may have thousands of buttons with one and the same shape.
std::shared_ptr<const QImage> Load(const QString& path, const QColor* fill) {
  // Weak, so the pixels go when the last button drops them.
  static QHash<QString, std::weak_ptr<const QImage>> loaded;
  if (path.isEmpty()) return nullptr;
  auto& known = loaded[fill ? path + fill->name(QColor::HexArgb) : path];
  if (auto picture = known.lock()) return picture;

  QImage picture = QImage(path).convertToFormat(QImage::Format_ARGB32);
  if (picture.isNull()) return nullptr;
  for (int y = 0; fill && y < picture.height(); ++y) {
    auto* row = reinterpret_cast<QRgb*>(picture.scanLine(y));
    // The fill's alpha replaces the pixel's own, so half clear edges become as solid as the rest.
    std::replace_if(
        row, row + picture.width(), [](QRgb pixel) { return qAlpha(pixel) != 0; }, fill->rgba());
  }
  const auto shared = std::make_shared<const QImage>(std::move(picture));
  known = shared;
  return shared;
}

}  // namespace

void CRZMenuButtonFGPic::SetPicPath(QString path) {
  if (path == m_path) return;
  m_path = path;
  UpdateFillColor();
}

void CRZMenuButtonFGPic::UpdateFillColor() { m_picture = Load(m_path, m_hasFill ? &m_fill : nullptr); }
