// Linked into every test: what the sanitizers' builds must not report. Qt, FFmpeg and fontconfig aren't
// built with them, so their locks and counts go unseen and fontconfig's store for the whole run counts as
// lost.
extern "C" {
__attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "called_from_lib:libQt6Core.so.6\n"
         "called_from_lib:libQt6Gui.so.6\n"
         "race:libQt6Core.so.6\n"
         "race:libQt6Gui.so.6\n"
         "race:libavcodec.so\n"
         "race:libavutil.so\n"
         "race:libglib-2.0.so\n";
}

__attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so.1\n"
         "leak:g_strdup\n";  // a name that the bus library keeps
}
}
