#pragma once

#include <QString>

// The user's skin: a folder with a style sheet and its pictures.
QString GetSkinPath();
void updateSkin();  // puts it on all windows
