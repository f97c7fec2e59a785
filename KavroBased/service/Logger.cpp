#include "KavroBased/service/Logger.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstring>
#include <ctime>
#include <mutex>
#include <vector>

namespace {

std::string OneLine(const char* text) {
  std::string line;
  for (const char* c = text ? text : ""; *c; ++c) {
    if (*c == '\n')
      line += "\\n";
    else if (*c == '\r')
      line += "\\r";
    else
      line += *c;
  }
  return line;
}

class CLogger final : public IKavroLogger {
 public:
  bool Open(const char* path, int) override {
    const int opened = ::open(path ? path : "", O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (opened < 0) {
      const std::string msg =
          std::string("Can't open the log ") + (path ? path : "") + ": " + std::strerror(errno);
      GetKavroException()->SetException(e_FileOperation, msg.c_str(), __LINE__, __FILE__);
      return false;
    }
    std::lock_guard lock(mutex_);
    if (fd_ >= 0) ::close(fd_);
    fd_ = opened;
    path_ = path;
    for (const std::string& line : early_) Write(line);
    early_.clear();
    return true;
  }

  const char* GetPath() const override { return path_.c_str(); }

  void Log(int level, const char* key, const char* value, int, int) override {
    char time[32];
    const std::time_t now = std::time(nullptr);
    std::tm parts{};
    std::strftime(time, sizeof time, "%F %T", localtime_r(&now, &parts));
    const std::string line = std::string(time) + " [" + std::to_string(::getpid()) + "] " +
                             std::to_string(level) + " " + OneLine(key) + ": " + OneLine(value) + "\n";
    std::lock_guard lock(mutex_);
    if (fd_ >= 0)
      Write(line);
    else if (early_.size() < 1000)
      early_.push_back(line);
  }

 private:
  void Write(const std::string& line) {
    // A log that can't be written has nobody to tell.
    [[maybe_unused]] const ssize_t written = ::write(fd_, line.data(), line.size());
  }

  std::mutex mutex_;
  int fd_ = -1;
  std::string path_;
  std::vector<std::string> early_;
};

}  // namespace

IKavroLogger* GetKavroLogger() noexcept {
  // Never destroyed: threads may still log while the program ends.
  static CLogger* logger = new CLogger;
  return logger;
}

void LogException(const IKavroException& e) noexcept {
  int line = 0;
  const std::string file = e.GetExceptionSource(&line);
  const std::string text = std::string(e.GetExceptionMsg()) + " (" + file + ":" + std::to_string(line) + ")";

  // An error that is handed from thread to thread passes here each time.
  struct SLast {
    std::mutex mutex;
    std::string text;
    std::chrono::steady_clock::time_point time;
  };
  static SLast& last = *new SLast;  // never destroyed, like the logger
  {
    std::lock_guard lock(last.mutex);
    const auto now = std::chrono::steady_clock::now();
    if (text == last.text && now - last.time < std::chrono::seconds(1)) return;
    last.text = text;
    last.time = now;
  }
  GetKavroLogger()->Log(0, std::to_string(e.GetExceptionCode()).c_str(), text.c_str(), 0, 0);
}
