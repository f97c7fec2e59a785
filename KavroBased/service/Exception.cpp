#include "KavroBased/service/Exception.h"

#include <utility>

#include "KavroBased/service/Logger.h"

const char* CBaseException::GetExceptionSource(int* line) const {
  if (line) *line = line_;
  return file_.c_str();
}

void CBaseException::SetException(int code, const char* msg, int line, const char* file) {
  // Through copies: the texts may be our own.
  std::string newMsg = msg ? msg : "", newFile = file ? file : "";
  code_ = code;
  line_ = line;
  msg_ = std::move(newMsg);
  file_ = std::move(newFile);
}

void CBaseException::Copy(const IKavroException* other) {
  if (!other) return Clear();
  int line = 0;
  const char* file = other->GetExceptionSource(&line);
  SetException(other->GetExceptionCode(), other->GetExceptionMsg(), line, file);
}

namespace {

class CLastException final : public CBaseException {
 public:
  void SetException(int code, const char* msg, int line, const char* file) override {
    const CBaseException before(this);
    CBaseException::SetException(code, msg, line, file);
    int oldLine = 0;
    const std::string oldFile = before.GetExceptionSource(&oldLine);
    const bool same = code != 0 && before.GetCode() == code && oldLine == line &&
                      oldFile == GetExceptionSource() &&
                      std::string(before.GetExceptionMsg()) == GetExceptionMsg();
    if (!same && code != e_EndOfTimeline) LogException(*this);
  }
  void Clear() override { CBaseException::SetException(0, "", 0, ""); }
};

// A plain pointer can still be read when the thread's other objects are gone: their destructors may fail too.
thread_local CLastException* lastException = nullptr;

struct SRelease {
  ~SRelease() { ReleaseKavroException(); }
};

}  // namespace

IKavroException* GetKavroException() noexcept {
  if (!lastException) {
    thread_local SRelease atThreadEnd;
    lastException = new CLastException;
  }
  return lastException;
}

void ReleaseKavroException() noexcept { delete std::exchange(lastException, nullptr); }

void Throw(int code, const std::string& msg, std::source_location where) {
  throw CBaseException(code, msg.c_str(), static_cast<int>(where.line()), where.file_name());
}

void ThrowPending(const std::string& otherwise, std::source_location where) {
  const CBaseException pending(GetKavroException());
  if (pending.GetCode() == 0) Throw(e_General, otherwise, where);
  throw pending;
}
