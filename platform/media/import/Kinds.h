#pragma once

namespace AVBased {

// The name of the importer for a file: timelines by their extension, pictures by content, films otherwise.
const char* ImporterFor(const char* path);

}  // namespace AVBased
