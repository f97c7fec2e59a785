/*
 * Rewrites the references between a HEIC's items so that small copies, transparency and camera
 * data name one item each. NamePhotoAlone finds the boxes inside "meta", NameAlone builds a
 * shorter "iref", and the bytes saved are added to "hdlr" before it. The file's length thus stays
 * the same, and so do the places of all data outside the rewritten stretch.
 */
#include "pictures/ItemReferences.h"

#include <QtEndian>

namespace {

// Views into the file's bytes, valid only until these change. The whole includes the head with
// size and kind.
struct Box {
  QByteArrayView kind, whole, content;
};

constexpr qsizetype version = 4;  // bytes before the content of some boxes

quint64 ToNumber(QByteArrayView bytes) {
  quint64 number = 0;
  for (const char byte : bytes) number = number << 8 | static_cast<uchar>(byte);
  return number;
}

// Takes the first box off. An empty one: there is none, or it reaches beyond the end.
Box TakeBox(QByteArrayView& boxes) {
  if (boxes.size() < 8) return {};
  quint64 size = ToNumber(boxes.first(4));
  // A size of 1 means that the real one follows in 8 more bytes, and 0 that the box reaches to the
  // end. The size counts the head too: 24 leaves 16 bytes of content.
  const qsizetype head = size == 1 ? 16 : 8;
  if (boxes.size() < head) return {};
  if (size == 1) size = ToNumber(boxes.sliced(8, 8));
  if (size == 0) size = static_cast<quint64>(boxes.size());
  if (size < static_cast<quint64>(head) || size > static_cast<quint64>(boxes.size())) return {};
  const QByteArrayView whole = boxes.first(static_cast<qsizetype>(size));
  boxes = boxes.sliced(whole.size());
  return {whole.sliced(4, 4), whole, whole.sliced(head)};
}

Box Find(QByteArrayView kind, QByteArrayView boxes) {
  Box box = TakeBox(boxes);
  while (!box.whole.isEmpty() && box.kind != kind) box = TakeBox(boxes);
  return box;
}

QByteArray ToBox(QByteArrayView kind, QByteArrayView content) {
  QByteArray box(4, 0);
  qToBigEndian(static_cast<quint32>(8 + content.size()), box.data());
  return box.append(kind).append(content);
}

// A reference: who names, how many, whom.
QByteArray NameAlone(quint64 photo, QByteArrayView references) {
  // Version 0 has item numbers of 2 bytes, later ones of 4. The caller has made sure of the first
  // four bytes.
  const qsizetype number = references[0] ? 4 : 2;
  QByteArray named = references.first(version).toByteArray();
  references = references.sliced(version);
  for (Box box = TakeBox(references); !box.whole.isEmpty(); box = TakeBox(references)) {
    const bool isOfPhoto = box.kind == "thmb" || box.kind == "auxl" || box.kind == "cdsc";
    // With 2-byte numbers, two named items need 2 + 2 + 4 = 8 bytes; anything shorter names at
    // most one and stays as it is.
    if (!isOfPhoto || box.content.size() < number + 2 + 2 * number) {
      named.append(box.whole);
      continue;
    }
    // The first item is kept unless the photo is among them: for photo 49, a list of 60 and 49
    // becomes 49 alone, and the box shrinks from 16 bytes to 14.
    QByteArrayView items = box.content.sliced(number + 2), kept = items.first(number);
    for (; items.size() >= number; items = items.sliced(number))
      if (ToNumber(items.first(number)) == photo) kept = items.first(number);
    named.append(ToBox(box.kind, box.content.first(number).toByteArray().append("\0\1", 2).append(kept)));
  }
  // What couldn't be taken as a box is still in references and goes along unchanged.
  return ToBox("iref", named.append(references));
}

}  // namespace

void NamePhotoAlone(QByteArray& file) {
  const QByteArrayView meta = Find("meta", file).content;
  if (meta.size() < version) return;
  const QByteArrayView boxes = meta.sliced(version);
  const Box handler = Find("hdlr", boxes), photo = Find("pitm", boxes), references = Find("iref", boxes);
  // The handler must come before the references, as the stretch from one to the other is replaced
  // in one piece.
  if (photo.content.size() < version || references.content.size() < version || handler.whole.isEmpty() ||
      handler.whole.data() > references.whole.data())
    return;
  const QByteArray named = NameAlone(ToNumber(photo.content.sliced(version)), references.content);
  const QByteArrayView between(handler.whole.end(), references.whole.begin());
  const qsizetype start = handler.whole.data() - file.constData();
  const qsizetype length = references.whole.end() - handler.whole.begin();
  // This box comes first, and nothing minds room behind its text.
  QByteArray room = handler.content.toByteArray();
  // Never negative, as the new references can't be longer than the old: if they lose 2 bytes,
  // "hdlr" gains 2.
  room.append(length - 8 - room.size() - between.size() - named.size(), '\0');
  // The new bytes are put together completely before replace runs, because between still points
  // into the file.
  file.replace(start, length, ToBox("hdlr", room).append(between).append(named));
}
