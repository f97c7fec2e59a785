/*
 * Shows the facts about an entry and, for a film, lets the user pick one video and one audio
 * stream. setSourceItem has to come before the dialog is shown: it copies the item, fills the text
 * and makes a radio button for each stream, and showEvent then fits the height to that text. A
 * pick is written into the copy at once, so OK and Cancel differ only in the dialog's result, and
 * the caller decides by it whether to use the copy.
 */
#include "SourceDataWidget/VSourceDataPropertyDlg.h"

#include <QDateTime>
#include <QFileInfo>
#include <QLocale>
#include <QPushButton>
#include <QRadioButton>
#include <QVBoxLayout>
#include <QtMath>

#include "Preview/transport/Captions.h"
#include "ProjectData/CRZPicGroupItem.h"
#include "ProjectData/CRZTitleItem.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/widgets/ShowTip.h"
#include "ui_VSourceDataPropertyDlg.h"

using AVBased::StreamInfo;

VSourceDataPropertyDlg::VSourceDataPropertyDlg(QWidget* parent)
    : VBaseDialog(parent), m_ui(new Ui_VSourceDataPropertyDlg) {
  m_ui->setupUi(getContentWidget());
  // setupUi was given the content widget, so its own connecting by name doesn't look for slots of
  // the dialog. This call finds the on_..._clicked slots; they work only while their names match
  // those of the buttons.
  QMetaObject::connectSlotsByName(this);
  setFixedSizeWidget(true);
  m_ui->btnBox->button(QDialogButtonBox::Ok)->setFocus();
  connect(m_ui->btnBox, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(m_ui->btnBox, &QDialogButtonBox::rejected, this, &QDialog::reject);
  for (QWidget* list : {m_ui->wVideoButtonsWidget, m_ui->wAuidoButtonsWidget}) {
    auto* layout = new QVBoxLayout(list);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->setAlignment(Qt::AlignTop);
  }
  ReTranslate();
}

VSourceDataPropertyDlg::~VSourceDataPropertyDlg() = default;

void VSourceDataPropertyDlg::ReTranslate() {
  // Sets the form's own texts, so it must come before the labels below, which would otherwise be
  // overwritten.
  m_ui->retranslateUi(getContentWidget());
  m_ui->lblInfo->setText(tr("File: ", "文件："));
  m_ui->lblVideoStream->setText(tr("Video: ", "视频："));
  m_ui->lblAudioStream->setText(tr("Audio: ", "音频："));
}

void VSourceDataPropertyDlg::setSourceItem(IRZSourceItem* item) {
  // The copy comes first, as SourceInfo and the stream lists read it. `item` must not be null.
  m_item.reset(item->CloneSourceItem());
  m_ui->edtInfo->setPlainText(SourceInfo());
  auto* film = dynamic_cast<CRZVideoItem*>(m_item.get());
  m_ui->frameVideoStream->setVisible(film);
  m_ui->frameAudioStream->setVisible(film);
  m_ui->btnBox->button(QDialogButtonBox::Cancel)->setVisible(film);
  setWindowTitle(film ? tr("Choose Stream", "选择流") : tr("Properties", "属性"));
  if (!film) return;
  ListStreams(film, AVBased::stVideo, m_ui->wVideoButtonsWidget, m_ui->edtCurVideoStream,
              m_ui->edtVideoStream);
  ListStreams(film, AVBased::stAudio, m_ui->wAuidoButtonsWidget, m_ui->edtCurAudioStream,
              m_ui->edtAudioStream);
}

// Only now the text has its lines: a long path takes several.
void VSourceDataPropertyDlg::showEvent(QShowEvent* event) {
  QTextEdit* info = m_ui->edtInfo;
  // Widget height less viewport height is what frame and margins take. With 100, 96 and a document
  // of 51.4 that makes 4 + 52 = 56; rounding up keeps the last line from being cut.
  info->setFixedHeight(info->height() - info->viewport()->height() +
                       qCeil(info->document()->size().height()));
  FitContent();
  VBaseDialog::showEvent(event);
}

QString VSourceDataPropertyDlg::SourceInfo() const {
  if (const auto* title = dynamic_cast<CRZTitleItem*>(m_item.get())) {
    // The slideshow is one of the children, so it is taken off for the films: five children with a
    // slideshow give 5 files, 4 videos, 1 slideshow.
    const int slideshows = title->GetPicGroupItem() ? 1 : 0;
    return QStringList{tr("File(s):%1", "文件：%1").arg(title->ChildCount()),
                       tr("Total Duration: %1", "总时长：%1").arg(TimeText(title->GetDuration())),
                       tr("Video(s): %1", "视频：%1").arg(title->ChildCount() - slideshows),
                       tr("Slideshow(s): %1", "幻灯片：%1").arg(slideshows)}
        .join('\n');
  }
  if (const auto* slideshow = dynamic_cast<CRZPicGroupItem*>(m_item.get()))
    return QStringList{tr("SlideShow Name: %1", "幻灯片名称：%1").arg(slideshow->Name()),
                       tr("Total Duration: %1", "总时长：%1").arg(TimeText(slideshow->GetDuration())),
                       tr("Photo(s): %1", "照片：%1").arg(slideshow->GetPicItemsCount())}
        .join('\n');
  const auto* film = dynamic_cast<CRZVideoItem*>(m_item.get());
  if (!film) return {};
  const QFileInfo file(film->GetSrcFileFullPath());
  return QStringList{tr("Location: %1", "位置：%1").arg(file.filePath()),
                     tr("Size: %1", "大小：%1").arg(FormatBytesToStr2(static_cast<quint64>(file.size()))),
                     tr("Date created: %1", "创建日期：%1")
                         .arg(QLocale::system().toString(file.lastModified(), QLocale::ShortFormat))}
      .join('\n');
}

// ---- Streams

QString VSourceDataPropertyDlg::StreamName(const StreamInfo& stream, int number) {
  if (stream.type == AVBased::stVideo)
    return tr("Video Stream ", "视频流 ") +
           QString("%1(%2*%3)").arg(number).arg(stream.width).arg(stream.height);
  return tr("Audio Stream ", "音频流 ") + QString::number(number) +
         tr("(%1Channels)", "（%1声道）").arg(QString::fromStdString(FormatAudioChannel(stream.channels)));
}

QString VSourceDataPropertyDlg::StreamFacts(const StreamInfo& stream) {
  const bool video = stream.type == AVBased::stVideo;
  QStringList facts{tr("Stream ID: %1", "流编号：%1").arg(stream.id),
                    tr("Encoding: %1", "编码：%1").arg(stream.codec)};
  if (video) facts << tr("Resolution: %1*%2", "分辨率：%1*%2").arg(stream.width).arg(stream.height);
  facts << tr("Duration: %1", "时长：%1").arg(TimeText(stream.duration));
  if (video) {
    // A denominator of 0 gives 0 fps instead of a division by zero. The conversion keeps the
    // fraction: 30000 / 1001 is about 29.97, not 29.
    const double rate = stream.rateDen ? double(stream.rateNum) / stream.rateDen : 0;
    const double shape = CalcDisPlayRatio(stream.pixelAspect, stream.width, stream.height);
    facts << tr("Frame Rate: %1 fps", "帧率：%1 fps").arg(rate)
          << tr("Display aspect ratio: %1", "显示比例：%1")
                 .arg(QString::fromStdString(FormatDisplayAspectRatio(shape)));
  } else {
    facts << tr("Sample Rate: %1 KHZ", "采样率：%1 KHZ").arg(stream.sampleRate / 1000.0)
          << tr("Channels: %1", "声道：%1").arg(QString::fromStdString(FormatAudioChannel(stream.channels)));
  }
  facts << tr("Bit Rate: %1 Kbps", "比特率：%1 Kbps").arg(stream.bitRate / 1000);
  return facts.join('\n');
}

void VSourceDataPropertyDlg::ListStreams(CRZVideoItem* film, AVBased::StreamType type, QWidget* list,
                                         QLineEdit* current, QLabel* description) {
  // Deleted at once, not later: the old buttons still refer to streams of the item shown before.
  qDeleteAll(list->findChildren<QRadioButton*>());
  current->clear();
  description->clear();
  for (int i = 0; i < film->GetStreamCount(type); ++i) {
    const StreamInfo& stream = *film->GetStreamInfo(type, i);
    auto* button = new QRadioButton(StreamName(stream, i + 1));
    list->layout()->addWidget(button);
    // The connection must exist before setChecked below, which fills the fields through it. The
    // lambda keeps a reference to the stream, so the film's stream data must outlive the button.
    connect(button, &QRadioButton::toggled, this, [=, &stream](bool chosen) {
      // The button that loses the choice sends toggled too. Buttons exclude each other because
      // they share a parent, so the two lists need separate widgets.
      if (!chosen) return;
      current->setText(button->text());
      current->setCursorPosition(0);
      description->setText(StreamFacts(stream));
      film->SetCurStreamIndex(type, i);
    });
    // With a current index of 1 the second button is checked and fills the fields; if the index
    // fits no stream, they stay empty.
    button->setChecked(i == film->GetCurStreamIndex(type));
  }
}

void VSourceDataPropertyDlg::on_btnVideoHelp_clicked() { ShowTipBelow(m_ui->btnVideoHelp); }
void VSourceDataPropertyDlg::on_btnAudioHelp_clicked() { ShowTipBelow(m_ui->btnAudioHelp); }
