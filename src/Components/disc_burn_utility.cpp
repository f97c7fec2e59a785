/*
 * Answers questions about a drive from the lists of numbers that it reports. Read fetches a list
 * through a pointer to one of the device's methods, and Need also throws when it is empty. The
 * public functions run inside Guard, which turns a failure into false or 0.
 */
#include "Components/disc_burn_utility.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "KavroBased/service/Guard.h"

namespace AVBased {
namespace {

using List = const int* (IDevice::*)(int* count);

// The span only borrows the device's array, so it must not be kept. A null array or a count below
// 1 gives an empty span.
std::span<const int> Read(IDevice* device, List list) {
  int count = 0;
  const int* entries = (NotNull(device)->*list)(&count);
  return {entries, entries && count > 0 ? static_cast<size_t>(count) : 0};
}

std::span<const int> Need(IDevice* device, List list, const char* otherwise) {
  const auto entries = Read(device, list);
  if (entries.empty()) Throw(e_StandardException, otherwise);
  return entries;
}

bool Has(std::span<const int> entries, int value) {
  return std::find(entries.begin(), entries.end(), value) != entries.end();
}

// The order of preferred decides, not that of the drive's list: {2, 1} takes 2 even if the drive
// names 1 first. 0 means that none is there.
int FirstOf(std::initializer_list<int> preferred, std::span<const int> entries) {
  for (const int value : preferred)
    if (Has(entries, value)) return value;
  return 0;
}

}  // namespace

bool check_device_disc_compatibility(IDevice* device, bool reading) {
  return Guard(false, [&] {
    const auto entries =
        Need(device, &IDevice::GetRWCapabilities, "Invalid Device,can not get RW properties.");
    // Adding flags equals joining them with "or" as long as none is listed twice.
    const unsigned can = std::accumulate(entries.begin(), entries.end(), 0u);
    const int type = device->GetDiscType();
    // For the same disc type, the bit for writing lies ten above the one for reading. The range
    // check comes first and keeps the shift within the flags.
    return type >= dtCDR && type <= dtDVDPlusRDL && (can >> (reading ? type - 2 : type + 8) & 1) != 0;
  });
}

bool device_support_erasemode(IDevice* device, EraseModes mode) {
  // An empty list is a plain no here and leaves no exception, unlike with Need.
  return Guard(false, [&] { return Has(Read(device, &IDevice::GetEraseModes), mode); });
}

bool device_support_recordmode(IDevice* device, RecordModes mode) {
  return Guard(false, [&] { return Has(Read(device, &IDevice::GetRecordModes), mode); });
}

bool device_support_speed(IDevice* device, DiscSpeeds speed) {
  return Guard(false, [&] { return Has(Read(device, &IDevice::GetSpeeds), speed); });
}

DiscSpeeds device_default_speed(IDevice* device) {
  return Guard(0, [&] {
    const auto speeds = Need(device, &IDevice::GetSpeeds, "Invalid device,can not get disc speed info.");
    // Takes the last entry but one: index 2 of four speeds. With a single speed the minimum is 1,
    // which gives index 0.
    return speeds[speeds.size() - std::min<size_t>(speeds.size(), 2)];
  });
}

EraseModes device_defalut_earse_mode(IDevice* device) {
  return Guard(0, [&] {
    return FirstOf({2, 1}, Need(device, &IDevice::GetEraseModes, "Invalid device,can not get erase mode."));
  });
}

RecordModes device_defalut_record_mode(IDevice* device) {
  return Guard(0, [&] {
    return FirstOf({1, 2, 3},
                   Need(device, &IDevice::GetRecordModes, "Invalid device,can not get disc record info."));
  });
}

}  // namespace AVBased
