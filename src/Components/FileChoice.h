#pragma once

#include <QString>

class QWidget;

// The settings' list of file endings as every desktop's file dialog needs it: GTK's tells capital letters, in
// which cameras write them, from small ones.
QString InBothCases(QString filter);

// Each asks the user for one file, beginning in the folder where the last of its kind was found. Empty: the
// user cancelled.
QString ChooseVideoFile(QWidget* over);
QString ChoosePictureFile(QWidget* over);
QString ChooseMusicFile(QWidget* over);
QString ChooseWatermarkFile(QWidget* over);

void WarnOfUnreadable(QWidget* over, const QString& path);  // returns when the user has read it
