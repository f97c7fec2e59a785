#pragma once

#include <QStringList>

class QWidget;

// Tells the user in one go which files an import couldn't take; nothing happens when there are none.
// Both lists are full paths: files that can't be read, and copy-protected ones.
void ShowImportReport(QWidget* parent, const QStringList& failed, const QStringList& locked,
                      const QStringList& tivo);
