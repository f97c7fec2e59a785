#pragma once

#include <QProxyStyle>

// The ground that every skin stands on, the same on every desktop: what a style sheet can't say. Set it once,
// before the first window: QApplication::setStyle(new SkinStyle).
class SkinStyle : public QProxyStyle {
 public:
  SkinStyle();

  int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
  QIcon standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const override;
  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* result) const override;
  using QProxyStyle::polish;
  void polish(QWidget* widget) override;

 private:
  bool eventFilter(QObject* watched, QEvent* event) override;
};
