#pragma once

#include <cstdint>
#include <string>

// What the machine gives: time, processors, dynamic libraries.
namespace KavroBased {

void KavroBased_Sleep(unsigned ms);
uint64_t KavroBased_GetTicks();  // ms since the first call in this process, never backwards
int get_cpu_count();             // at least 1

// Null on failure; dlerror() then has the reason.
void* load_dll(const std::string& path);
void* get_proc_addr(void* library, const char* name);
void free_dll(void* library);

}  // namespace KavroBased
