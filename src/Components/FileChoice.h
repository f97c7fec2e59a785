#pragma once

#include <QString>

class QWidget;

// Each asks the user for one file, beginning in the folder where the last of its kind was found. Empty: the
// user cancelled.
QString ChooseVideoFile(QWidget* over);
QString ChoosePictureFile(QWidget* over);
QString ChooseMusicFile(QWidget* over);
QString ChooseWatermarkFile(QWidget* over);

void WarnOfUnreadable(QWidget* over, const QString& path);  // returns when the user has read it
