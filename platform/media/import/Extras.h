#pragma once

#include "media/import/Film.h"

namespace AVBased {

// What a file holds beside pictures and sound: subtitles, chapters, languages and the start timecode. To be
// read when the film's streams and length are known.
void ReadExtras(const AVFormatContext* file, FilmInfo& film);

// Of a stream of Matroska, which has no other place for it than a tag; s, 0: unknown.
double TaggedLength(const AVStream* stream);

// A file's length counts its subtitles, the film's must not. In seconds: where the last picture or sound
// ends, if the file has subtitles and tells that; else 0.
double LengthWithoutSubtitles(const AVFormatContext* file, const FilmInfo& film);

}  // namespace AVBased
