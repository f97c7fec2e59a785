#include "KavroBased/service/Guard.h"

#include <exception>

void RecordCurrentException(std::source_location where) noexcept {
  const int line = static_cast<int>(where.line());
  try {
    throw;
  } catch (const CBaseException& e) {
    GetKavroException()->Copy(&e);
  } catch (const std::exception& e) {
    GetKavroException()->SetException(e_StandardException, e.what(), line, where.file_name());
  } catch (...) {
    GetKavroException()->SetException(e_General, "Unknown exception", line, where.file_name());
  }
}
