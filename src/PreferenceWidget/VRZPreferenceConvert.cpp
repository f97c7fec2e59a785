/*
 * Shows the stored limits for conversions and, on accept, stores the new ones and passes them to
 * the converter. One number carries the choice of cores: 0 for all, -1 for the least, and a
 * positive value for an exact count.
 */
#include "PreferenceWidget/VRZPreferenceConvert.h"

#include "Components/StoredChoices.h"
#include "KavroBased/System.h"
#include "ui_VRZPreferenceConvert.h"

VRZPreferenceConvert::VRZPreferenceConvert(AVBased::IAVConverter* converter, QWidget* parent)
    : VRZPreferencePageWidget(parent, e_Convert), m_ui(new Ui_VRZPreferenceConvert), m_converter(converter) {
  m_ui->setupUi(this);
  // Each number is kept as item data too, since findData() and currentData() work on that and not
  // on the text.
  const auto fill = [](QComboBox* list, int count) {
    for (int i = 1; i <= count; ++i) list->addItem(QString::number(i), i);
  };
  fill(m_ui->cbxMaxProcesses, 4);
  fill(m_ui->cbxCustomCores, KavroBased::get_cpu_count());
  connect(m_ui->rbtnCustomCores, &QRadioButton::toggled, m_ui->cbxCustomCores, &QWidget::setEnabled);
}

VRZPreferenceConvert::~VRZPreferenceConvert() = default;

void VRZPreferenceConvert::Retranslate() { m_ui->retranslateUi(this); }

void VRZPreferenceConvert::initPageInfo() {
  const ConvertChoice choice = ReadConvertChoice();
  m_ui->cbxMaxProcesses->setCurrentIndex(m_ui->cbxMaxProcesses->findData(choice.tasks));
  (choice.cores == 0    ? m_ui->rbtnAllCores
   : choice.cores == -1 ? m_ui->rbtnLeastCores
                        : m_ui->rbtnCustomCores)
      ->setChecked(true);
  // Needed besides the connection: a radio button that is already off emits no toggled signal, so
  // the list would stay enabled.
  m_ui->cbxCustomCores->setEnabled(choice.cores > 0);
  if (choice.cores > 0) m_ui->cbxCustomCores->setCurrentIndex(m_ui->cbxCustomCores->findData(choice.cores));
}

void VRZPreferenceConvert::accept() {
  // The reverse of initPageInfo(): with the custom button on and 4 selected, cores becomes 4; with
  // either other button on, the list is ignored.
  const ConvertChoice choice{m_ui->cbxMaxProcesses->currentData().toInt(),
                             m_ui->rbtnAllCores->isChecked() ? 0
                             : m_ui->rbtnLeastCores->isChecked()
                                 ? -1
                                 : m_ui->cbxCustomCores->currentData().toInt()};
  Store(choice);
  Apply(choice, *m_converter);
}
