/*
 * Checks that a credential store keeps, finds and erases values, first with a keyring in a
 * temporary file and then with no keyring to be reached. Both tests choose the keyring through
 * environment variables, which belong to the whole process, so each sets or clears what it depends
 * on before it creates a store.
 */
#include <gtest/gtest.h>

#include <cstdlib>

#include "KavroBased/CTmpFile.h"
#include "KavroBased/Files.h"
#include "platform/ICredentialStore.h"
#include "platform/Owned.h"

// Only a slow look at the stack sees through GLib, and tells the bus library's own leak from ours.
extern "C" __attribute__((visibility("default"))) const char* __asan_default_options() {
  return "fast_unwind_on_malloc=0";
}

using Store = Owned<ICredentialStore>;

TEST(CredentialStore, KeepsAnItemUntilItIsErased) {
  // The library's own keyring in a file, so that no desktop is needed.
  const std::string folder = KavroBased::CTmpFile("", "").GetFilePathName();
  KavroBased::make_dir(folder.c_str());
  ::setenv("SECRET_BACKEND", "file", 1);
  ::setenv("SECRET_FILE_TEST_PATH", (folder + "/keyring").c_str(), 1);
  ::setenv("SECRET_FILE_TEST_PASSWORD", "test", 1);
  ::setenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere", 1);

  std::string value = "unchanged";
  // Each step creates a new store, so a value that is found must come from the keyring and not
  // from the memory of the object that wrote it.
  EXPECT_EQ(Store(CreateCredentialStore("discloom.test"))->Read("key", value), CredResult::Absent);
  EXPECT_TRUE(Store(CreateCredentialStore("discloom.test"))->Write("key", "schlüssel 7"));
  EXPECT_EQ(Store(CreateCredentialStore("discloom.test"))->Read("key", value), CredResult::Found);
  EXPECT_EQ(value, "schlüssel 7");
  EXPECT_EQ(Store(CreateCredentialStore("discloom.test"))->Read("other", value), CredResult::Absent);
  EXPECT_TRUE(Store(CreateCredentialStore("discloom.test"))->Erase("key"));
  EXPECT_EQ(Store(CreateCredentialStore("discloom.test"))->Read("key", value), CredResult::Absent);
  KavroBased::delete_dir(folder.c_str());
}

TEST(CredentialStore, WithoutAKeyringAValueLastsForTheSession) {
  ::unsetenv("DBUS_SESSION_BUS_ADDRESS");
  ::unsetenv("XDG_RUNTIME_DIR");
  // One store serves the whole test here, because the value has nowhere to live but in it.
  Store store(CreateCredentialStore("discloom.test"));
  std::string value;
  EXPECT_EQ(store->Read("key", value), CredResult::Unavailable);
  // Write returns false as nothing lasting was stored, yet it keeps the value: the same Read
  // changes from Unavailable to Found.
  EXPECT_FALSE(store->Write("key", "7"));
  EXPECT_EQ(store->Read("key", value), CredResult::Found);
  EXPECT_EQ(value, "7");
}
