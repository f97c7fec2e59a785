/*
 * Paints menu pages straight from the templates, without a project or a disc, and saves them as
 * pictures. Each template is drawn in both shapes, with pictures from a folder cut to fit its
 * thumbnails. Layouts are measured in unscaled page units, so the scale is handed both to the
 * painting of the page and to the names added on top.
 */
#include <QDir>
#include <QGuiApplication>
#include <QPainter>
#include <cstdio>

#include "menupages/PagePainter.h"
#include "pattern/CPatternStore.h"

// As a user would, one under each window.
static void AddNames(QImage& page, const DiscPattern::PageLayout& layout, int scale) {
  const DiscPattern::TextFont& font = layout.addedText;
  QPainter painter(&page);
  // From here on the layout's own coordinates can be used, whatever the size of the picture.
  painter.scale(scale, scale);
  painter.setFont(FontOf(font));
  painter.setPen(QColor(font.color.r, font.color.g, font.color.b));
  for (const DiscPattern::SonVideoBtn& button : layout.buttons.thumbnails) {
    const QRect box = RestOf(button.entry);
    // The text box hangs from the lower left corner of the thumbnail and is as high as the font. A
    // name wider than the window runs over both sides evenly instead of being cut.
    painter.drawText(QRect(box.bottomLeft(), QSize(box.width(), font.size)),
                     Qt::AlignCenter | Qt::TextDontClip, "Sunday by the bay");
  }
}

// menu-pages MENUS PICTURES OUT [SCALE]: draws every kind of page of every template in the folder MENUS, with
// the pictures of a folder in the thumbnails, to be looked at.
int main(int argc, char** argv) {
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QGuiApplication app(argc, argv);
  if (argc < 4) return std::fputs("menu-pages MENUS PICTURES OUT [SCALE]\n", stderr), 2;
  const int scale = argc > 4 ? QString(argv[4]).toInt() : 1;
  CPatternStore store;
  store.SetFolder(argv[1]);
  const QDir pictures(argv[2]), out(argv[3]);
  out.mkpath(".");
  QList<QImage> samples;
  // Sorted by name, so that an unchanged folder gives the same thumbnails in each run.
  for (const QString& name : pictures.entryList({"*.jpg", "*.png"}, QDir::Files, QDir::Name))
    samples.push_back(QImage(pictures.filePath(name)));

  for (unsigned i = 0; i < store.GetList()->count; ++i) {
    const char* id = store.GetList()->items[i].id;
    for (const bool wide : {false, true}) {
      // As an editor would cut them to the page's shape.
      const auto sample = [&](int n) {
        // Pictures are used in turn: with five of them, number 7 takes index 2.
        const QImage& picture = samples[n % samples.size()];
        // The largest window of the page's shape that fits in the picture, which is then cut from
        // its middle. A picture of 1600x1200 on a wide page gives 1600x897, starting 151 lines
        // from the top.
        const QSize shape = QSize(720, wide ? 404 : 540).scaled(picture.size(), Qt::KeepAspectRatio);
        return picture.copy(QRect(
            QPoint((picture.width() - shape.width()) / 2, (picture.height() - shape.height()) / 2), shape));
      };
      const struct {
        const char* name;
        PageView view;
      } pages[] = {
          {"main", {*store.Load(id), MenuPage::Main, wide, sample, e_Play}},
          {"main-remark", {*store.Load(id), MenuPage::Main, wide, sample, e_Remark, true, false, true}},
          {"titles", {*store.Load(id), MenuPage::Titles, wide, sample, e_TitleThumbnail2}},
          {"chapters", {*store.Load(id), MenuPage::Chapters, wide, sample, e_NextPage, false, false}},
          {"remark", {*store.Load(id), MenuPage::Remark, wide, sample, e_UpOneLevel}},
      };
      for (const auto& page : pages) {
        QImage picture = Paint(page.view, scale);
        // Of the kinds drawn here, only the chapter page gets names under its thumbnails.
        if (page.view.kind == MenuPage::Chapters) AddNames(picture, page.view.Layout(), scale);
        picture.save(out.filePath(QString("%1-%2-%3.png").arg(id, wide ? "169" : "43", page.name)));
      }
    }
  }
  return 0;
}
