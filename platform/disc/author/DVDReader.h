/*
 * Ties libdvdread's handles to unique_ptr, so that each kind is closed by its own function, and
 * opens folders with the library's messages dropped.
 */
#pragma once

#include <dvdread/dvd_reader.h>
#include <dvdread/ifo_read.h>

#include <memory>
#include <string>

struct EndDVD {
  // The pointer's type picks the overload; unique_ptr calls none for null.
  void operator()(dvd_reader_t* disc) const { DVDClose(disc); }
  void operator()(dvd_file_t* file) const { DVDCloseFile(file); }
  void operator()(ifo_handle_t* info) const { ifoClose(info); }
};

template <class T>
using DVDOwned = std::unique_ptr<T, EndDVD>;

// To read a folder as players do. Null: it is no DVD.
inline DVDOwned<dvd_reader_t> OpenDVD(const std::string& folder) {
  static const dvd_logger_cb silent = {[](void*, dvd_logger_level_t, const char*, va_list) {}};
  return DVDOwned<dvd_reader_t>(DVDOpen2(nullptr, &silent, folder.c_str()));
}
