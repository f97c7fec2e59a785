#pragma once

#include <QDateTime>
#include <QLabel>
#include <QPixmap>
#include <QTimer>
#include <QWidget>
#include <memory>

class Ui_VRZSourceDataItemWidget;

// One row of the source list: shows what it is given and tells what the user does with it. The skin gives
// each kind of row its ground behind the thumbnail and finds the kind in the property `kind`: title, video,
// photos.
class VRZSourceDataItemWidget final : public QWidget {
  Q_OBJECT
  Q_PROPERTY(QPixmap titleNodeThumbBG READ getTitleNodeThumbBG WRITE setTitleNodeThumbBG)
  Q_PROPERTY(QPixmap videoNodeThumbBG READ getVideoNodeThumbBG WRITE setVideoNodeThumbBG)
  Q_PROPERTY(QPixmap picgroupNodeThumbBG READ getPicgroupNodeThumbBG WRITE setPicgroupNodeThumbBG)
  Q_PROPERTY(int thumbnailPosX READ getThumbnailPosX WRITE setThumbnailPosX)
  Q_PROPERTY(int thumbnailPosY READ getThumbnailPosY WRITE setThumbnailPosY)

 public:
  enum Type { e_Title, e_Video, e_PicGroup };

  explicit VRZSourceDataItemWidget(QWidget* parent = nullptr);
  ~VRZSourceDataItemWidget();

  void setType(Type type);
  void setSourceName(const QString& name);
  void setSourceDuration(const QString& duration);
  void setPicGroupCount(int count);
  void setThumbnailPath(const QString& path);  // reads it again only when it has changed
  void setExpandState(bool expanded);
  void setSeleted(bool selected);
  void updateEdtBtnShowState();  // the pencil shows under the pointer and on a chosen row
  void performRenameOption();    // lets the user type another name
  void Retranslate();

  QPixmap getTitleNodeThumbBG() const { return m_grounds[e_Title]; }
  QPixmap getVideoNodeThumbBG() const { return m_grounds[e_Video]; }
  QPixmap getPicgroupNodeThumbBG() const { return m_grounds[e_PicGroup]; }
  void setTitleNodeThumbBG(const QPixmap& ground) { setGround(e_Title, ground); }
  void setVideoNodeThumbBG(const QPixmap& ground) { setGround(e_Video, ground); }
  void setPicgroupNodeThumbBG(const QPixmap& ground) { setGround(e_PicGroup, ground); }
  int getThumbnailPosX() const { return m_thumbnail->x(); }
  int getThumbnailPosY() const { return m_thumbnail->y(); }
  void setThumbnailPosX(int x) { m_thumbnail->move(x, m_thumbnail->y()); }
  void setThumbnailPosY(int y) { m_thumbnail->move(m_thumbnail->x(), y); }

 signals:
  void signal_btnExpand_clicked(bool expand);
  void signal_btnImport_clicked();
  void signal_btnEdit_clicked();
  void signal_aboutToChangeName(QString name);

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseDoubleClickEvent(QMouseEvent* event) override;

 private:
  void setGround(Type type, const QPixmap& ground);
  bool drawCutName();
  bool openedTheField(const QEvent& doubleClick) const;
  void endTypingAt(int key);

  const std::unique_ptr<Ui_VRZSourceDataItemWidget> m_ui;
  Type m_type = e_Title;
  QString m_name;
  QPixmap m_grounds[3];
  QLabel* m_thumbnail;
  QString m_thumbnailPath;
  QDateTime m_thumbnailTime;
  int m_count = 0;
  bool m_selected = false, m_namePressed = false;
  quint64 m_nameClicked = 0;  // when, by the events' own clock in ms
  QTimer m_hoverCheck;
};
