#pragma once

#include <string>
#include <vector>

#include "platform/IAVSource2.h"

namespace AVBased {

// The streams that a media URL lists, in its order:
//   path?movieid=0&vstreamid=0&compress=0&astreamid=1&compress=1&subtitleid=3&compress=1
// Returns their number and an array of them that the caller ends with delete[], also when it is empty.
// -1: the URL has no such query; *out is untouched, and the last exception says what is missing.
int ParserUrlToSMItemInfo(std::string url, SMItemInfo** out);

// The same for whom a URL without a list is no error: empty then, and nothing is left pending.
std::vector<SMItemInfo> StreamsOfURL(const std::string& url);

long long TimeOf(const FrameInfo& frame);        // when it is presented, in 100 ns; noAudioTime: unknown
void MoveFrame(const FrameInfo& frame, int ms);  // adds that to the stamps which it has

}  // namespace AVBased
