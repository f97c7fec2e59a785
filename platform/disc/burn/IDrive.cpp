/*
 * Lets a drive be opened only once its running ejections are over, and sums up a disc for real and
 * simulated drives alike. StartEjecting notes the path and ejects on a thread; Open waits until no
 * note of that path is left, then calls Load, which the bay supplies. Type and capacity must be
 * set before Fingerprint, and the type before SetModes.
 */
#include "disc/burn/IDrive.h"

#include <QCryptographicHash>
#include <algorithm>
#include <cstdlib>
#include <thread>

#include "KavroBased/service/Guard.h"

using namespace AVBased;

std::unique_ptr<IDrive> IDriveBay::Open(const std::string& path) {
  {
    std::unique_lock lock(mutex_);
    ejected_.wait(lock, [&] { return !ejecting_.contains(path); });
  }
  // Outside the lock, since loading can take a minute and StartEjecting has to return at once.
  return Load(path);
}

void IDriveBay::StartEjecting(const std::string& path) {
  // Held until the path is inserted, or a quick thread could look for it too early and Open would
  // wait forever.
  const std::lock_guard lock(mutex_);
  std::thread([this, path] {
    Guard([&] { Eject(path); });
    const std::lock_guard lock(mutex_);
    // Removes a single entry: of two ejections of one drive, Open waits for both.
    ejecting_.extract(path);
    ejected_.notify_all();
  }).detach();
  ejecting_.insert(path);
}

IDriveBay& GetDriveBay() {
  // Never destroyed: a tray may still be opening while the program ends.
  static IDriveBay* bay = [] {
    const char* simulated = std::getenv("KAVRO_SIM_DRIVES");
    return (simulated && *simulated ? MakeSimulatedBay(simulated) : MakeOpticalBay()).release();
  }();
  return *bay;
}

bool IsAllZero(const std::string& begin) {
  return std::all_of(begin.begin(), begin.end(), [](char c) { return c == 0; });
}

std::string Fingerprint(const DiscState& disc, const std::string& begin) {
  const QByteArray bytes = QByteArray::fromRawData(begin.data(), static_cast<qsizetype>(begin.size()));
  return std::to_string(disc.type) + "-" + std::to_string(static_cast<long long>(disc.capacity)) + "-" +
         QCryptographicHash::hash(bytes, QCryptographicHash::Sha1).toHex().toStdString();
}

void SetModes(DiscState& disc, bool overwritten) {
  constexpr int atOnce = 1, incremental = 2, overwrite = 3, none = 0, full = 1, quick = 2;
  if (overwritten) {
    disc.recordModes = {overwrite};
    disc.eraseModes = {quick};
    return;
  }
  switch (disc.type) {
    case dtCDRW:
    case dtDVDRW:
      disc.recordModes = {atOnce};  // what a quickly erased disc takes as well
      disc.eraseModes = {full, quick};
      break;
    case dtCDR:
    case dtDVDR:
    case dtDVDRDL:
    case dtDVDPlusR:
    case dtDVDPlusRDL:
      disc.recordModes = {atOnce, incremental};
      disc.eraseModes = {none};
      break;
    default:
      disc.recordModes = disc.eraseModes = {none};
  }
}
