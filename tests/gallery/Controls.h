#pragma once

#include <QGridLayout>
#include <QLabel>
#include <QVBoxLayout>
#include <functional>

// Rows of controls, a column for each state.
class Controls : public QWidget {
  Q_OBJECT

 public:
  Controls();

  // Fills the columns that need a shown window: the pointer is feigned, and since only one widget can have
  // the focus, that column holds pictures of each having it.
  void showStates();

 private:
  using Make = std::function<QWidget*()>;
  enum State { e_Normal, e_Hover, e_Pressed, e_Checked, e_Focus, e_Disabled };

  void addRow(const QString& name, const QList<State>& states, const Make& make);
  void addTrimBars();
  void addSizeBars();
  void addLists();

  QGridLayout* grid_;
  QVBoxLayout* below_;
  QList<QWidget*> hovered_, focused_;
};
