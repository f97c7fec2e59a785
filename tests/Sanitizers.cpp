// Linked into every test: what the sanitizers' builds must not report. Qt, FFmpeg and the font libraries
// aren't built with them, so their locks and counts go unseen and fontconfig's store for the whole run counts
// as lost. libburn's threads wait for each other by sleeping, and the C library frees the variables of an
// ended thread under a lock of its own.
extern "C" {
__attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "called_from_lib:libQt6Core.so.6\n"
         "called_from_lib:libQt6Gui.so.6\n"
         "called_from_lib:libburn.so.4\n"
         "race:libQt6Core.so.6\n"
         "race:libQt6Gui.so.6\n"
         "race:libavcodec.so\n"
         "race:libavutil.so\n"
         "race:libfontconfig.so\n"
         "race:libharfbuzz.so\n"
         "race:libglib-2.0.so\n"
         "race:libburn.so\n"
         "race:_dl_deallocate_tls\n";
}

__attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so.1\n"
         "leak:g_strdup\n";  // a name that the bus library keeps
}

// Now and then GCC 12's take chance bytes for the place of a plug-in's thread variables, and die of it.
__attribute__((visibility("default"))) const char* __tsan_default_options() {
  return "intercept_tls_get_addr=0";
}

__attribute__((visibility("default"))) const char* __lsan_default_options() {
  return __tsan_default_options();
}
}
