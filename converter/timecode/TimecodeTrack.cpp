/*
 * Adds a timecode track to a movie's description that is held in memory. The movie header gives
 * the time scale, the duration and a first guess at a free track id. The picture track gets a
 * reference to that id, and the new track, built from the inside out, goes behind all other atoms.
 */
#include "converter/timecode/TimecodeTrack.h"

#include <algorithm>
#include <stdexcept>

namespace {

bool IsTrackOf(const SAtom& atom, std::string_view kind) {
  if (atom.type != "trak") return false;
  // Version and component type fill the first 8 bytes, then comes the kind. A track without a
  // handler gives "" and doesn't match.
  const Bytes handler = ContentOf(atom.content, {"mdia", "hdlr"});
  return handler.size() >= 12 && handler.substr(8, 4) == kind;
}

// Headers of version 1 count times in 64 bits.
Bytes TrackHeader(uint64_t id, uint64_t duration) {
  // The version is the top byte of the first word. 1 << 16 is 1.0 in the matrix, whose last number
  // has 30 bits of fraction instead.
  constexpr uint64_t version1 = 1 << 24, inMovie = 2, one = 1 << 16;
  return Atom("tkhd", Words({version1 | inMovie, 0, 0, 0, 0, id, 0}) + Number(duration, 8) + Bytes(16, 0) +
                          Words({one, 0, 0, 0, one, 0, 0, 0, 1 << 30, 0, 0}));
}

Bytes Handler(const char* component, const char* kind) {
  return Atom("hdlr", Words({0}) + component + kind + Bytes(13, 0));
}

Bytes SampleTable(const STimecode& timecode, uint64_t length, uint64_t position) {
  constexpr uint64_t wrapsAt24Hours = 2;
  // Rounded to the nearest: 30000 / 1001 gives (30000 + 500) / 1001 = 30.
  const unsigned perSecond = (timecode.scale + timecode.pictureLength / 2) / timecode.pictureLength;
  const Bytes description =
      Atom("tmcd",
           Words({0, 1, 0, wrapsAt24Hours | timecode.dropsNumbers, timecode.scale, timecode.pictureLength}) +
               Number(perSecond, 1) + Bytes(3, 0));
  // One sample of 4 bytes in one chunk lasts for the whole length. Its position takes 64 bits, as
  // it may lie beyond 4 GB.
  return Atom("stbl", Atom("stsd", Words({0, 1}) + description) + Atom("stts", Words({0, 1, 1, length})) +
                          Atom("stsc", Words({0, 1, 1, 1, 1})) + Atom("stsz", Words({0, 4, 1})) +
                          Atom("co64", Words({0, 1}) + Number(position, 8)));
}

Bytes Media(const STimecode& timecode, uint64_t length, uint64_t position) {
  constexpr uint64_t noLanguage = 0x7FFF, inThisFile = 1, white = 0xFFFFFFFFFFFF, size = 12;
  const Bytes display =
      Atom("tcmi", Words({0, 0, size << 16}) + Bytes(6, 0) + Number(white, 6) + Bytes(1, 0));
  const Bytes header =
      Atom("gmhd", Atom("gmin", Words({0, 0x00408000, 0x80008000, 0})) + Atom("tmcd", display));
  const Bytes data = Atom("dinf", Atom("dref", Words({0, 1}) + Atom("url ", Words({inThisFile}))));
  return Atom(
      "mdia",
      Atom("mdhd", Words({0, 0, 0, timecode.scale, length, noLanguage << 16})) + Handler("mhlr", "tmcd") +
          Atom("minf", header + Handler("dhlr", "url ") + data + SampleTable(timecode, length, position)));
}

void ReferToTimecode(SAtom& track, uint64_t id) {
  std::vector<SAtom> parts = ReadAtoms(track.content);
  auto references = std::ranges::find(parts, "tref", &SAtom::type);
  // An existing "tref" keeps its references. The insertion finds "mdia", because IsTrackOf has
  // looked into it.
  if (references == parts.end())
    references = parts.insert(std::ranges::find(parts, "mdia", &SAtom::type), {"tref", ""});
  references->content += Atom("tmcd", Words({id}));
  track.content = WriteAtoms(parts);
}

}  // namespace

Bytes WithTimecodeTrack(const Bytes& movie, const STimecode& timecode, uint64_t samplePosition) {
  std::vector<SAtom> atoms = ReadAtoms(movie);
  const auto header = std::ranges::find(atoms, "mvhd", &SAtom::type);
  const auto pictures =
      std::ranges::find_if(atoms, [](const SAtom& atom) { return IsTrackOf(atom, "vide"); });
  if (header == atoms.end() || pictures == atoms.end()) throw std::runtime_error("The movie has no pictures");
  if (std::ranges::any_of(atoms, [](const SAtom& atom) { return IsTrackOf(atom, "tmcd"); }))
    throw std::runtime_error("The movie has a timecode already");

  // Version 0 has the scale at byte 12, the duration at 16 and the next id at 96; version 1 has
  // them at 20, 24 and 108.
  const size_t timeBytes = ReadNumber(header->content, 0, 1) == 1 ? 8 : 4, nextIdAt = 84 + 3 * timeBytes;
  const uint64_t scale = std::max<uint64_t>(ReadNumber(header->content, 4 + 2 * timeBytes, 4), 1);
  const uint64_t duration = ReadNumber(header->content, 8 + 2 * timeBytes, timeBytes);
  // Writers are careless about the next free id.
  uint64_t id = ReadNumber(header->content, nextIdAt, 4);
  for (const SAtom& atom : atoms) {
    if (atom.type != "trak") continue;
    const Bytes track = ContentOf(atom.content, {"tkhd"});
    // If the header says 2 but a track has id 3, the new one gets 4.
    id = std::max(id, ReadNumber(track, ReadNumber(track, 0, 1) == 1 ? 20 : 12, 4) + 1);
  }
  header->content.replace(nextIdAt, 4, Words({id + 1}));
  ReferToTimecode(*pictures, id);
  // Ten seconds, 6000 at scale 600, become 250000 at scale 25000. The headers hold the length in
  // 32 bits.
  const uint64_t length = std::min<uint64_t>(duration * timecode.scale / scale, INT32_MAX);
  // Adding may move the atoms, so header and pictures must not be used afterwards.
  atoms.push_back({"trak", TrackHeader(id, duration) + Media(timecode, length, samplePosition)});
  return WriteAtoms(atoms);
}
