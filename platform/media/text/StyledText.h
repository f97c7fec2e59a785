#pragma once

#include <QImage>
#include <string_view>

namespace AVBased {

// Draws what a snippet says: one <font size color="#AARRGGBB" face fontstyle>…</font>, where everything from
// the end of the tag to the last </font> is the text as it stands. Sizes are pixels, fontstyle holds any of
// the words bold, italic, underline and strikeline. The picture (Format_ARGB32) is as large as the text; its
// first line begins at the top left corner. Any thread. Throws when there is no such tag.
QImage DrawStyledText(std::string_view snippet);

}  // namespace AVBased
