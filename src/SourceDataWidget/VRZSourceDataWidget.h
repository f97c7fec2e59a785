#pragma once

#include <QFrame>
#include <memory>
#include <vector>

#include "ProjectData/CRZSourceData.h"

class Ui_VRZSourceDataWidget;
class VRZSourceDataWidgetItem;

// The source list with its buttons and its menu. It only asks: every change of the project is made by whoever
// is connected to its signals, and the list shows it afterwards. Connections are direct: when a signal
// returns, what it asked for is done.
class VRZSourceDataWidget final : public QFrame {
  Q_OBJECT

 public:
  explicit VRZSourceDataWidget(QWidget* parent = nullptr);
  ~VRZSourceDataWidget();

  void SetSourceData(CRZSourceData* data);  // not owned; after all connections
  void refreshData();                       // shows the project as it is; what was selected stays so
  void ReTranslate();

 public slots:
  void slot_sourceDataChanged();
  void slot_addFiles(QStringList files);  // to the selected title, else the last one

 signals:
  void signal_AddTitle(bool askForFiles);
  void signal_importMediaQuery(int title);  // let the user choose files for it
  void signal_TitleimportMedia(int title, QStringList files, int position);  // -1: the end
  // Whoever holds an item lets go of it before the project does as these say.
  void signal_clearAllTitles();
  void signal_removeSouItems(std::vector<IRZSourceItem*> items);
  void signal_changeVideoSourceStream(IRZSourceItem* item, IRZSourceItem* copy);  // the copy has the choice
  void signal_cloneSourceItem(IRZSourceItem* item);
  void signal_move_sourceItems_to(QList<IRZSourceItem*> items, IRZSourceItem* target);
  void signal_move_titles(std::vector<CRZTitleItem*> titles, bool down);
  void signal_move_sourceItems(std::vector<IRZSourceItem*> items, bool down);
  void signal_LastSelectItemChanged(IRZSourceItem* item);  // null: nothing is selected
  void signal_SelectItemMouseDClick();
  void signal_playSourceItem();
  void signal_RenameSourceItem(IRZSourceItem* item, QString name);
  void signal_SourceItemEditQuery(IRZSourceItem* item);
  void signal_checkSourceEmpty(bool empty);  // no title has anything in it

 protected:
  bool event(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;

 private slots:
  void on_btnAddTitle_clicked() { emit signal_AddTitle(true); }
  void on_btnMoveUp_clicked() { moveSelectedItemsData(false); }
  void on_btnMoveDown_clicked() { moveSelectedItemsData(true); }
  void on_btnClearTitles_clicked();  // asks first
  void on_wSourceList_customContextMenuRequested(QPoint at);

 private:
  std::vector<IRZSourceItem*> SelectedItems() const;
  void DeleteSelected();
  void ShowProperties(IRZSourceItem* item);
  void moveSelectedItemsData(bool down);

  const std::unique_ptr<Ui_VRZSourceDataWidget> m_ui;
  CRZSourceData* m_data = nullptr;
};
