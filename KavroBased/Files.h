#pragma once

#include <string>

// Files and folders by their UTF-8 paths.
namespace KavroBased {

// False also sets the last exception. dir_exists clears it first.
bool dir_exists(const char* path);
bool file_exists(const std::string& path);

void make_dir(const char* path);  // with all missing parents; throws
// The whole tree, or a plain file. Links are removed, never followed. What fails is only recorded.
void delete_dir(const char* path) noexcept;

// These throw e_FileOperation with the path and the system's reason.
int file_open(const std::string& path, unsigned short mode);  // 0 to read, 1 to write, 2 both
int file_create(const std::string& path);                     // empty, to read and write
long long file_seek(int fd, long long offset, int origin);    // 0 start, 1 current, 2 end
unsigned file_write(int fd, const void* data, unsigned count);
void file_close(int fd);
void file_delete(const std::string& path);
// Written beside it, flushed and renamed: whatever happens, the old file or the whole new one is there.
void replace_file(const std::string& path, const std::string& content);

}  // namespace KavroBased
