#pragma once

#include "platform/IBurnnerMgr.h"

// What a drive can do with the disc in it. Without an answer they return false or 0, and the last exception
// says why.
namespace AVBased {

bool check_device_disc_compatibility(IDevice* device, bool reading);  // else writing
bool device_support_erasemode(IDevice* device, EraseModes mode);
bool device_support_recordmode(IDevice* device, RecordModes mode);
bool device_support_speed(IDevice* device, DiscSpeeds speed);

// What to take when nothing was chosen: one below full speed, and the quickest way to erase.
DiscSpeeds device_default_speed(IDevice* device);
EraseModes device_defalut_earse_mode(IDevice* device);
RecordModes device_defalut_record_mode(IDevice* device);

}  // namespace AVBased
