/*
 * Holds a snapshot of one drive that callers read through plain getters. The strings and lists
 * handed out point into state_, so they are valid only while a reference is held. As state_ is
 * const and the count atomic, threads can share a device without a lock.
 */
#pragma once

#include <atomic>

#include "disc/burn/IDrive.h"

// A drive and its disc as they were at one moment. Never changes; ends with its last reference.
class CDevice final : public AVBased::IDevice {
 public:
  explicit CDevice(DriveState state) : state_(std::move(state)) {}

  AVBased::IDevice* Clone() override;
  const char* GetName() override { return state_.name.c_str(); }
  const char* GetPath() override { return state_.path.c_str(); }
  const int* GetRWCapabilities(int* count) override { return Lend(state_.capabilities, count); }
  int GetDiscType() override { return state_.disc.type; }
  bool IsBlank() override { return state_.disc.blank; }
  double GetCapacity() override { return state_.disc.capacity; }
  const AVBased::DiscSpeeds* GetSpeeds(int* count) override { return Lend(state_.disc.speeds, count); }
  const AVBased::RecordModes* GetRecordModes(int* count) override {
    return Lend(state_.disc.recordModes, count);
  }
  const AVBased::EraseModes* GetEraseModes(int* count) override {
    return Lend(state_.disc.eraseModes, count);
  }
  void Eject() override;
  void Release() override;

  const DriveState& GetState() const { return state_; }

 private:
  // Private, so that a device can only live on the heap and end through Release.
  ~CDevice() = default;
  static const int* Lend(const std::vector<int>& list, int* count);

  const DriveState state_;
  // The first reference belongs to whoever created the device.
  std::atomic<int> references_ = 1;
};
