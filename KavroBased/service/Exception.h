#pragma once

#include <source_location>
#include <string>

#define KAVRO_API __attribute__((visibility("default")))

// What went wrong: a code, a text for the user, and where it was raised.
// Texts stay valid until the object changes or goes.
struct IKavroException {
  virtual int GetExceptionCode() const = 0;  // 0 = nothing pending
  virtual const char* GetExceptionMsg() const = 0;
  virtual const char* GetExceptionSource(int* line = nullptr) const = 0;  // the source file
  virtual void SetException(int code, const char* msg, int line, const char* file) = 0;
  virtual void Clear() = 0;
  virtual void Copy(const IKavroException* other) = 0;  // null clears

 protected:
  ~IKavroException() = default;
};

// The calling thread's last error: never null, one object a thread, shared by program and plug-ins.
// SetException and Copy also write a log line, unless the very same error is pending already, was the last
// one logged within this second, or has the code e_EndOfTimeline.
KAVRO_API IKavroException* GetKavroException() noexcept;
KAVRO_API void ReleaseKavroException() noexcept;  // drops the calling thread's object

enum KavroErrorCode {
  e_BadIndex = 10021000,
  e_BadPointer = 10021003,
  e_NoMemory = 10021007,
  e_General = 10021008,
  e_NotOffered = 10021009,
  e_BadParameter = 10021010,
  e_FileOperation = 10021013,
  e_StandardException = 10021015,
  e_EndOfTimeline = 10021016,
  e_MissingStream = 10021017,  // or bad data
  e_ProcessState = 10021019,
};

// The one exception type that is thrown, always by value. It never crosses a library's border.
class KAVRO_API CBaseException : public IKavroException {
 public:
  CBaseException() = default;
  CBaseException(int code, const char* msg, int line, const char* file) {
    SetException(code, msg, line, file);
  }
  explicit CBaseException(const IKavroException* pending) { Copy(pending); }
  virtual ~CBaseException() = default;

  int GetCode() const { return code_; }
  int GetExceptionCode() const override { return code_; }
  const char* GetExceptionMsg() const override { return msg_.c_str(); }
  const char* GetExceptionSource(int* line = nullptr) const override;
  void SetException(int code, const char* msg, int line, const char* file) override;
  void Clear() override { SetException(0, "", 0, ""); }
  void Copy(const IKavroException* other) override;

 private:
  int code_ = 0;
  int line_ = 0;
  std::string msg_, file_;
};

// Throws with the caller's own place in the source.
[[noreturn]] KAVRO_API void Throw(int code, const std::string& msg,
                                  std::source_location where = std::source_location::current());

// Throws the error that a call just left pending; `otherwise` is said when it left none.
[[noreturn]] KAVRO_API void ThrowPending(const std::string& otherwise,
                                         std::source_location where = std::source_location::current());

// Returns the pointer, or throws e_BadPointer "Bad pointer".
template <class T>
T* NotNull(T* pointer, std::source_location where = std::source_location::current()) {
  if (!pointer) Throw(e_BadPointer, "Bad pointer", where);
  return pointer;
}
