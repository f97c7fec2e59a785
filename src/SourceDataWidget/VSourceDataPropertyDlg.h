#pragma once

#include <QLabel>
#include <QLineEdit>
#include <memory>

#include "ProjectData/CRZVideoItem.h"
#include "QtBased/windows/VBaseDialog.h"

class QToolButton;
class Ui_VSourceDataPropertyDlg;

// What there is to know about an entry of the source list. For a film the user also chooses its picture and
// its sound track here. The choice is made on a copy; whoever opened the dialog passes that on.
class VSourceDataPropertyDlg final : public VBaseDialog {
  Q_OBJECT

 public:
  explicit VSourceDataPropertyDlg(QWidget* parent);
  ~VSourceDataPropertyDlg();

  void setSourceItem(IRZSourceItem* item);
  IRZSourceItem* getSourceItem() const { return m_item.get(); }  // the copy, as long as the dialog
  void ReTranslate();

 protected:
  void showEvent(QShowEvent* event) override;

 private slots:
  void on_btnVideoHelp_clicked();
  void on_btnAudioHelp_clicked();

 private:
  QString SourceInfo() const;
  static QString StreamName(const AVBased::StreamInfo& stream, int number);
  static QString StreamFacts(const AVBased::StreamInfo& stream);
  void ListStreams(CRZVideoItem* film, AVBased::StreamType type, QWidget* list, QLineEdit* current,
                   QLabel* description);

  const std::unique_ptr<Ui_VSourceDataPropertyDlg> m_ui;
  Owned<IRZSourceItem> m_item;
};
