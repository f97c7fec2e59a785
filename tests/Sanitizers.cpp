// Linked into every test: what the sanitizers' builds must not report. Qt, FFmpeg and the font libraries
// aren't built with them, so their locks and counts go unseen and fontconfig's store for the whole run counts
// as lost. libburn's threads wait for each other by sleeping, and the C library frees the variables of an
// ended thread, and reads the time zone, under locks of its own.
extern "C" {
__attribute__((visibility("default"))) const char* __tsan_default_suppressions() {
  return "called_from_lib:libQt6Core.so.6\n"
         "called_from_lib:libQt6Gui.so.6\n"
         "called_from_lib:libQt6Widgets.so.6\n"
         "called_from_lib:libburn.so.4\n"
         "race:QtPrivate::QMetaTypeForType<\n"  // Qt copies what a signal carries
         "race:invokeMethod<\n"                 // and forgets the function that it sent
         "race:CRZRefreshBunerThread::run\n"    // Qt itself tells that it has ended
         "race:libavcodec.so\n"
         "race:libavutil.so\n"
         "race:libfontconfig.so\n"
         "race:libharfbuzz.so\n"
         "race:libglib-2.0.so\n"
         "race:libgio-2.0.so\n"
         "race:libburn.so\n"
         "race:_dl_deallocate_tls\n"
         "race:tzset_internal\n";
}

__attribute__((visibility("default"))) const char* __lsan_default_suppressions() {
  return "leak:libfontconfig.so.1\n"
         "leak:libdbus-1.so.3\n"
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

#ifdef __SANITIZE_THREAD__
#include <dlfcn.h>

#include <cstdarg>
#include <functional>

// What a thread did before it sent a signal, a call or a task is over when another thread gets it. The
// sanitizer can't see that in Qt's queues, so it is told here, for all of them as if they were one.
extern "C" void __tsan_release(void* queue);
extern "C" void __tsan_acquire(void* queue);

namespace {
char queues;

template <class Function>
Function* Send(Function*, const char* symbol) {
  __tsan_release(&queues);
  return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, symbol));
}

bool GetEvent(void**) {
  __tsan_acquire(&queues);
  return false;  // it goes on to its receiver
}

std::function<void()> GetBefore(std::function<void()> task) {
  std::function<void()> both = [task = std::move(task)] {
    __tsan_acquire(&queues);
    task();
  };
  __tsan_release(&queues);
  return both;
}
}  // namespace

// They stand before Qt's own for whoever calls them from outside of Qt.
#define SENDS(result, name, symbol, parameters, arguments)                   \
  __attribute__((visibility("default"))) result name parameters asm(symbol); \
  result name parameters { return Send(name, symbol) arguments; }

SENDS(void, Emit, "_ZN11QMetaObject8activateEP7QObjectPKS_iPPv",
      (void* from, void* type, int signal, void** values), (from, type, signal, values))
SENDS(bool, InvokeMethod,
      "_ZN11QMetaObject16invokeMethodImplEP7QObjectPN9QtPrivate15QSlotObjectBaseEN2Qt14ConnectionTypeEPv",
      (void* on, void* what, int how, void* result), (on, what, how, result))
SENDS(void, StartTask, "_ZN11QThreadPool5startESt8functionIFvvEEi",
      (void* pool, std::function<void()> task, int priority), (pool, GetBefore(std::move(task)), priority))

// Qt starts programs from a child that shares its memory for a moment. The sanitizer's own clone tells that
// child to overlook locks, which the parent would do from then on too.
extern "C" __attribute__((visibility("default"))) int clone(int (*run)(void*), void* stack, int flags,
                                                            void* argument, ...) {
  va_list rest;
  va_start(rest, argument);
  void *parent = va_arg(rest, void*), *storage = va_arg(rest, void*), *child = va_arg(rest, void*);
  va_end(rest);
  static const auto real =
      reinterpret_cast<decltype(&clone)>(::dlsym(::dlopen("libc.so.6", RTLD_LAZY | RTLD_NOLOAD), "clone"));
  return real(run, stack, flags, argument, parent, storage, child);
}

// Programs without Qt have none to register.
__attribute__((weak)) bool RegisterCallback(int kind, bool (*)(void**)) asm(
    "_ZN9QInternal16registerCallbackENS_8CallbackEPFbPPvE");
[[gnu::constructor]] void SeeEvents() {
  if (RegisterCallback) RegisterCallback(0, GetEvent);
}
#endif
