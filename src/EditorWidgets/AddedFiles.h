#pragma once

#include <QString>

class CRZVideoItem;
class QLineEdit;
class QWidget;

// Let the user choose a file to add to a film, and return the one that counts now. A file that can't be read
// is named in a warning, and the film keeps what it had.
QString ChooseWatermark(QWidget* editor, const CRZVideoItem& film);
QString ChooseSound(QWidget* editor, const CRZVideoItem& film);

void ShowPath(QLineEdit* field, const QString& path);
