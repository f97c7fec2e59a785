#pragma once

#include <future>
#include <map>

#include "platform/ICredentialStore.h"

// A keyring in memory. Include this in one source of a test program: CreateCredentialStore then hands out
// the store below, and the user's own keyring is never asked.
struct FakeCredentialStore final : ICredentialStore {
  CredResult Read(const char* name, std::string& value) override {
    ++calls;
    if (silence.valid()) silence.wait();
    if (locked) return CredResult::Unavailable;
    const auto found = items.find(name);
    if (found == items.end()) return CredResult::Absent;
    value = found->second;
    return CredResult::Found;
  }
  bool Write(const char* name, const char* value) override {
    ++calls;
    if (!locked) items[name] = value;
    return !locked;
  }
  bool Erase(const char* name) override {
    ++calls;
    if (!locked) items.erase(name);
    return !locked;
  }
  void Release() override {}

  std::map<std::string, std::string> items;
  bool locked = false;
  std::shared_future<void> silence;  // it answers when that has ended
  int calls = 0;
};

inline FakeCredentialStore fakeCredentials;

ICredentialStore* CreateCredentialStore(const char*) { return &fakeCredentials; }
