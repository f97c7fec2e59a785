#pragma once

#include <QByteArray>

// Of a disc project that has been written: the same as long as it makes the same disc, whatever the program's
// own files are called this time. Films and other files of the user count by their paths.
QByteArray DiscFingerprint(const QString& projectFile);
