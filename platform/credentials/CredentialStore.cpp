/*
 * Keeps named values in the desktop's keyring by way of libsecret, under a schema named after the
 * product. A new value goes into a map in memory first and leaves it once the keyring has taken
 * it. Reading asks the map first, so a value that the keyring refused can still be read while this
 * object lives.
 */
#include <libsecret/secret.h>

#include <cstdlib>
#include <filesystem>
#include <map>
#include <memory>

#include "KavroBased/service/Guard.h"
#include "platform/ICredentialStore.h"

namespace {

struct SFreeError {
  void operator()(GError* error) const { g_error_free(error); }
};
using Error = std::unique_ptr<GError, SFreeError>;

struct SUnref {
  void operator()(void* object) const { g_object_unref(object); }
};

// Without a session bus the library would start one, and leave it running.
bool HasSessionBus() {
  if (std::getenv("DBUS_SESSION_BUS_ADDRESS")) return true;
  const char* runtime = std::getenv("XDG_RUNTIME_DIR");
  std::error_code missing;
  // With an error code, exists() answers false where it would otherwise throw.
  return runtime && std::filesystem::exists(std::filesystem::path(runtime) / "bus", missing);
}

class CCredentialStore final : public ICredentialStore {
 public:
  explicit CCredentialStore(const char* productId) : productId_(NotNull(productId)) {
    // The schema borrows this pointer, so productId_ must stay unchanged and be declared before
    // schema_. The zeroed attributes behind the first end the list.
    schema_.name = productId_.c_str();
    schema_.attributes[0] = {"name", SECRET_SCHEMA_ATTRIBUTE_STRING};
  }

  CredResult Read(const char* name, std::string& value) override {
    return Guard(CredResult::Unavailable, [&] {
      if (const auto kept = session_.find(NotNull(name)); kept != session_.end()) {
        value = kept->second;
        return CredResult::Found;
      }
      CheckBus();
      // A search tells a locked item from a missing one; a plain look-up doesn't.
      GError* error = nullptr;
      // Without SECRET_SEARCH_ALL one match at most comes back, so the head of the list is enough.
      GList* found = secret_password_search_sync(
          &schema_, static_cast<SecretSearchFlags>(SECRET_SEARCH_UNLOCK | SECRET_SEARCH_LOAD_SECRETS),
          nullptr, &error, "name", name, nullptr);
      Check(error);
      if (!found) return CredResult::Absent;
      // The item needs a reference of its own, since freeing the list gives up the list's.
      const std::unique_ptr<SecretRetrievable, SUnref> item(SECRET_RETRIEVABLE(g_object_ref(found->data)));
      g_list_free_full(found, g_object_unref);
      SecretValue* secret = secret_retrievable_retrieve_secret_sync(item.get(), nullptr, &error);
      Check(error);
      // Found but without a secret must not pass for Absent: the exception makes it Unavailable.
      if (!secret) Throw(e_NotOffered, "The keyring is locked");
      // The text belongs to the secret and is copied before that is released.
      value = secret_value_get_text(secret);
      secret_value_unref(secret);
      return CredResult::Found;
    });
  }

  bool Write(const char* name, const char* value) override {
    return Guard(false, [&] {
      // Stored before anything can fail: on false the value is still there for Read.
      session_[NotNull(name)] = NotNull(value);
      CheckBus();
      GError* error = nullptr;
      secret_password_store_sync(&schema_, SECRET_COLLECTION_DEFAULT, (productId_ + " " + name).c_str(),
                                 value, nullptr, &error, "name", name, nullptr);
      Check(error);
      session_.erase(name);
      return true;
    });
  }

  bool Erase(const char* name) override {
    return Guard(false, [&] {
      session_.erase(NotNull(name));
      CheckBus();
      GError* error = nullptr;
      secret_password_clear_sync(&schema_, nullptr, &error, "name", name, nullptr);
      // A name that the keyring doesn't know is no error, so erasing it succeeds.
      Check(error);
      return true;
    });
  }

  void Release() override { delete this; }

 private:
  static void CheckBus() {
    if (!HasSessionBus()) Throw(e_NotOffered, "There is no keyring in this session");
  }

  static void Check(GError* error) {
    // The message is copied before unwinding frees the error.
    if (const Error owned{error})
      Throw(e_NotOffered, std::string("The keyring can't be used: ") + error->message);
  }

  const std::string productId_;
  SecretSchema schema_{};
  std::map<std::string, std::string> session_;  // what the keyring didn't take
};

}  // namespace

ICredentialStore* CreateCredentialStore(const char* productId) {
  return Guard<ICredentialStore*>(nullptr, [&] { return new CCredentialStore(productId); });
}
