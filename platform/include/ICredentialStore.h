#pragma once

#include <string>

// Unavailable is not absent: a locked keyring may still hold the value.
enum class CredResult { Found, Absent, Unavailable };

// The user's secrets, in the desktop's keyring. Calls are synchronous and may ask the user to unlock it.
// Without a keyring a value lasts until the program ends; it never
// reaches a file, a log or a command line.
struct ICredentialStore {
  virtual CredResult Read(const char* name, std::string& value) = 0;
  virtual bool Write(const char* name, const char* value) = 0;
  virtual bool Erase(const char* name) = 0;
  virtual void Release() = 0;

 protected:
  ~ICredentialStore() = default;
};

ICredentialStore* CreateCredentialStore(const char* productId);
