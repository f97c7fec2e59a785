/*
 * Paints a still preview of one menu page. Paint picks the layout through PageView::Layout and
 * hands its elements from back to front to CPagePainter, which works in page pixels and scales
 * them to the image. RestOf supplies the place where an element ends up after its entrance.
 * Measure lays out a text with the same Document and FontOf as the painting does, so its numbers
 * fit what is drawn.
 */
#include "PagePainter.h"

#include <QAbstractTextDocumentLayout>
#include <QFontMetrics>
#include <QPainter>
#include <QTextBlock>
#include <QTextDocument>
#include <memory>

using namespace DiscPattern;

namespace {

// The edges become a corner and a size: 100, 50, 300, 200 is a box of 200 by 150 at (100, 50).
QRect Box(const Rect& r) { return {r.l, r.t, r.r - r.l, r.b - r.t}; }

// A width of -1 leaves the lines unwrapped.
std::unique_ptr<QTextDocument> Document(const QString& text, const TextFont& font, int width = -1) {
  auto document = std::make_unique<QTextDocument>();
  document->setDefaultFont(FontOf(font));
  document->setPlainText(text);
  document->setTextWidth(width);
  return document;
}

class CPagePainter {
 public:
  CPagePainter(const PageView& view, int pixelsPerUnit)
      : view_(view), page_(view.Size() * pixelsPerUnit, QImage::Format_RGB32) {
    page_.fill(Qt::black);
    painter_.begin(&page_);
    painter_.scale(pixelsPerUnit, pixelsPerUnit);
    painter_.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  }

  QImage Finish() {
    painter_.end();
    return page_;
  }

  // Scales the picture to its final pixels beforehand, so that the painter has nothing left to
  // resample. The transform is a plain scale here, hence m11 is pixelsPerUnit.
  void Picture(const char* file, const QRect& box) {
    const QImage picture(QString::fromUtf8(file));
    const QSize size = box.size() * painter_.transform().m11();
    painter_.drawImage(box, picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
  }

  void Text(const QString& text, const TextFont& font, const QPoint& topLeft, int width = -1) {
    const auto document = Document(text, font, width);
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette.setColor(QPalette::Text, QColor(font.color.r, font.color.g, font.color.b, font.color.a));
    painter_.save();
    // Moves the text up by the font's leading. Measure subtracts the same amount from its
    // baseline, so the two must change together.
    painter_.translate(topLeft - QPoint(0, QFontMetrics(FontOf(font)).leading()));
    document->documentLayout()->draw(&painter_, context);
    painter_.restore();
  }

  // The window is relative to the frame's top left corner: with a box at x = 100 and a window from
  // 12, the sample starts at 112. The mask's alpha cuts the sample to shape before it is laid over
  // the frame picture.
  void Thumbnail(const char* bg, const char* mask, const Rect& window, const QRect& box, int index) {
    Picture(bg, box);
    const QRect inside = Box(window).translated(box.topLeft());
    const QSize size = inside.size() * painter_.transform().m11();
    QImage shown = view_.sample(index)
                       .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                       .convertToFormat(QImage::Format_ARGB32_Premultiplied);
    QPainter cut(&shown);
    cut.setCompositionMode(QPainter::CompositionMode_DestinationIn);
    cut.drawImage(0, 0,
                  QImage(QString::fromUtf8(mask))
                      .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                      .convertToFormat(QImage::Format_ARGB32_Premultiplied));
    cut.end();
    painter_.drawImage(inside, shown);
  }

  void Highlight(const SwitchBtn& button) {
    const QImage shape(QString::fromUtf8(button.hover));
    const QRect box = RestOf(button.entry);
    // Scaled without smoothing, which would bring in half-clear pixels at the edges of the shape.
    painter_.drawImage(box, shape.scaled(box.size() * painter_.transform().m11()));
  }

 private:
  // Only a reference, so the view has to outlive the painter.
  const PageView& view_;
  QImage page_;
  // Declared after page_ so that it is destroyed first; a painter must not outlive the image it
  // paints on.
  QPainter painter_;
};

}  // namespace

QFont FontOf(const TextFont& font) {
  QFont f(QString::fromUtf8(font.face));
  f.setPixelSize(font.size);
  f.setBold(font.bold);
  f.setItalic(font.italic);
  f.setUnderline(font.underline);
  f.setStrikeOut(font.strikeout);
  return f;
}

QRect RestOf(const Entry& entry) {
  if (entry.how == e_MoveIn) return Box(entry.move.to);
  if (entry.how == e_GraduallyShow) return Box(entry.show.at);
  return Box(entry.position);
}

const PageLayout& PageView::Layout() const {
  const MenuGroup& group = kind == MenuPage::Main       ? info.main
                           : kind == MenuPage::Titles   ? info.title
                           : kind == MenuPage::Chapters ? info.chapter
                                                        : info.remark;
  if (!first) return wide ? group.next169 : group.next43;
  return wide ? group.first169 : group.first43;
}

QImage Paint(const PageView& view, int pixelsPerUnit) {
  const PageLayout& layout = view.Layout();
  CPagePainter painter(view, pixelsPerUnit);
  painter.Picture(layout.bgView, QRect(QPoint(), view.Size()));
  for (const DecorationVideo& video : layout.videos) painter.Picture(video.view, RestOf(video.entry));
  for (const DecorationPic& pic : layout.pics) painter.Picture(pic.file, RestOf(pic.entry));
  for (const TextPic& pic : layout.textPics) {
    const QRect box = RestOf(pic.pic.entry);
    painter.Picture(pic.pic.file, box);
    // The text area is relative to its picture, and its width wraps the text.
    painter.Text("Input text here", pic.font, box.topLeft() + Box(pic.textArea).topLeft(),
                 pic.textArea.r - pic.textArea.l);
  }

  // Counts on from the main page's thumbnails to the buttons', so each one asks for a sample of
  // its own.
  int index = 0;
  if (view.kind == MenuPage::Main)
    for (const MainThumbnail& t : view.wide ? view.info.main.main169 : view.info.main.main43)
      painter.Thumbnail(t.bg, t.mask, t.window, RestOf(t.entry), index++);
  for (const SonVideoBtn& t : layout.buttons.thumbnails) {
    painter.Thumbnail(t.bg, t.mask, t.window, RestOf(t.entry), index++);
    // The index is already raised, so 1 means the very first thumbnail of the page.
    if (index == 1 && view.selected == e_TitleThumbnail2) painter.Highlight(t);
  }

  for (const SwitchBtn& button : layout.buttons.switches) {
    // Buttons that lead nowhere are left out together with their highlight: backwards on the first
    // page, forwards on the last.
    if (view.first && (button.function == e_PreviousPage || button.function == e_FirstPage)) continue;
    if (view.last && button.function == e_NextPage) continue;
    painter.Picture(button.bg, RestOf(button.entry));
    if (button.function == view.selected) painter.Highlight(button);
  }
  for (const CharacterBtn& button : layout.buttons.texts) {
    if (button.button.function == e_Remark && !view.remark) continue;
    painter.Text(LabelOf(button.button.function), button.text.font, RestOf(button.text.entry).topLeft());
    if (button.button.function == view.selected) painter.Highlight(button.button);
  }
  for (const CharacterText& text : layout.texts)
    painter.Text(QString::fromLatin1(text.text), text.font, RestOf(text.entry).topLeft());
  return painter.Finish();
}

// Looks at the first line only for the baseline, whereas the size covers the whole document. With
// a block top of 4, a line at 0, an ascent of 20 and a leading of 2, the baseline is 22.
TextPlace Measure(const QString& text, const TextFont& font) {
  const auto document = Document(text, font);
  const QTextBlock block = document->firstBlock();
  const double top = document->documentLayout()->blockBoundingRect(block).top();
  const QTextLine line = block.layout()->lineAt(0);
  return {QSize(qCeil(document->idealWidth()), qCeil(document->size().height())),
          qRound(top + line.y() + line.ascent()) - QFontMetrics(FontOf(font)).leading()};
}

// Other functions get an empty label, so nothing is drawn for their text.
QString LabelOf(e_ButtonFunction function) {
  return function == e_Play ? "Play" : function == e_Remark ? "Remark" : function == e_Scene ? "Scene" : "";
}
