#pragma once

#include <QWidget>

// Pictures of the shared windows, side by side.
class Windows : public QWidget {
  Q_OBJECT

 public:
  Windows();
};
