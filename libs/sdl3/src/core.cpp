// Start and end, errors, hints, time, locks, shared objects, properties.
#include <dlfcn.h>
#include <pthread.h>
#include <time.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <map>
#include <mutex>
#include <sstream>
#include <thread>
#include <variant>

#include "layer.h"

namespace {

// The zero point of SDL_GetTicksNS, taken once while static objects are set up. The monotonic
// clock does not jump when somebody sets the time of day.
const Uint64 first_call = [] {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return Uint64(now.tv_sec) * 1'000'000'000 + Uint64(now.tv_nsec);
}();

// Zero means that no thread is known yet, and SDL_IsMainThread then says yes to any caller.
std::atomic<pthread_t> main_thread{};
// Counts the successful starts of audio that have not been ended. The layer's own audio state is
// dropped when it falls back to zero.
int audio_users = 0;

// The names of hints that SDL 2 spells in another way.
const char* sdl2_hint(const char* name) {
  if (!std::strcmp(name, "SDL_VIDEO_DRIVER")) return "SDL_VIDEODRIVER";
  if (!std::strcmp(name, "SDL_AUDIO_DRIVER")) return "SDL_AUDIODRIVER";
  // Callers compare the returned pointer with their own to learn whether an older spelling exists,
  // so this must be the same pointer and not a copy.
  return name;
}

// Copies the wanted driver to the spelling that SDL 2 reads. It needs override priority, because
// SDL 2 refuses a weaker hint when the environment has a variable of that name. An empty or
// missing value changes nothing.
void name_driver(const char* name) {
  const char* driver = SDL_GetHint(name);
  if (driver && *driver) sdl2::SDL_SetHintWithPriority(sdl2_hint(name), driver, sdl2::SDL_HINT_OVERRIDE);
}

// Where SDL 2 begins in another way than SDL 3.
bool start_with_new_defaults(SDL_InitFlags flags) {
  // Has to be asked before the start below, after which video would count as running already.
  const bool first_video = (flags & SDL_INIT_VIDEO) && !sdl2::SDL_WasInit(SDL_INIT_VIDEO);
  sdl2::SDL_SetHint("SDL_GAMECONTROLLER_USE_BUTTON_LABELS", "0");  // face buttons are named by their places
  // Events are up before shield_fingers runs, and the requested subsystems start only after it.
  // This hold is given back below whether or not they start.
  if (sdl2::SDL_InitSubSystem(SDL_INIT_EVENTS) != 0) return false;
  layer::shield_fingers();
  const bool started = sdl2::SDL_InitSubSystem(flags) == 0;
  sdl2::SDL_QuitSubSystem(SDL_INIT_EVENTS);  // those who need events hold them themselves
  // SDL 2 may turn text input on with video, while SDL 3 waits for the program to ask. Only the
  // first start of video does this, since a later one would switch off input that the program has
  // turned on itself.
  if (started && first_video) sdl2::SDL_StopTextInput();
  return started;
}

// Tries each folder of PATH in turn: with "/usr/bin:/bin" it asks for /usr/bin/xdg-open and then
// /bin/xdg-open. Without a PATH there are no folders and the answer is false.
bool on_search_path(const std::string& program) {
  const char* path = std::getenv("PATH");
  std::istringstream folders{path ? path : ""};
  for (std::string folder; std::getline(folders, folder, ':');)
    if (access((folder + '/' + program).c_str(), X_OK) == 0) return true;
  return false;
}

}  // namespace

namespace layer {

// Returns false so that a caller can set the error and leave in one statement. The text goes
// through "%s", so a percent sign in it is not read as a format.
bool failed(const char* text) {
  sdl2::SDL_SetError("%s", text);
  return false;
}

}  // namespace layer

bool SDL_Init(SDL_InitFlags flags) { return SDL_InitSubSystem(flags); }

bool SDL_InitSubSystem(SDL_InitFlags flags) {
  // The first thread to start a subsystem is taken for the main one, unless SDL_RunApp has already
  // named it.
  if (!main_thread.load()) main_thread = pthread_self();
  if (flags & SDL_INIT_VIDEO) name_driver("SDL_VIDEO_DRIVER");
  if (flags & SDL_INIT_AUDIO) {
    name_driver("SDL_AUDIO_DRIVER");
    // Asked only while audio is down, and before SDL 2 starts anything, so a refusal leaves no
    // subsystem to undo.
    if (!SDL_WasInit(SDL_INIT_AUDIO) && layer::sound_service_is_empty())
      return layer::failed("The sound service has no device");
  }
  if (!start_with_new_defaults(flags)) return false;
  // Counted only after success, so a failed start needs no matching quit.
  if (flags & SDL_INIT_AUDIO) ++audio_users;
  return true;
}

void SDL_QuitSubSystem(SDL_InitFlags flags) {
  // After two starts the first quit lowers the count to 1 and keeps the audio state; the second
  // reaches 0 and drops it, before SDL 2 closes the subsystem. The test for a positive count stops
  // surplus quits from taking it below zero.
  if ((flags & SDL_INIT_AUDIO) && audio_users > 0 && --audio_users == 0) layer::forget_audio();
  sdl2::SDL_QuitSubSystem(flags);
}

SDL_InitFlags SDL_WasInit(SDL_InitFlags flags) { return sdl2::SDL_WasInit(flags); }

void SDL_Quit() {
  // SDL_Quit ends everything whatever the counts say, so the count is set to zero and not lowered
  // by one. The layer lets go of its own state first, while SDL 2 is still running.
  if (audio_users > 0) layer::forget_audio();
  audio_users = 0;
  layer::forget_gamepads();
  layer::forget_windows();
  layer::forget_events();
  sdl2::SDL_Quit();
}

const char* SDL_GetError() { return sdl2::SDL_GetError(); }
bool SDL_ClearError() {
  sdl2::SDL_ClearError();
  return true;
}
bool SDL_SetError(const char* format, ...) {
  char text[1024];
  va_list arguments;
  va_start(arguments, format);
  // Longer messages are cut to 1023 characters and the closing zero. The finished text is handed
  // to failed, which does not format it a second time.
  std::vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  return layer::failed(text);
}

// These three share SDL 2's allocator, so a block that SDL 2 hands out, or one made here with
// sdl2::SDL_malloc, can be released with SDL_free.
void* SDL_malloc(std::size_t size) { return sdl2::SDL_malloc(size); }
void* SDL_calloc(std::size_t count, std::size_t size) { return sdl2::SDL_calloc(count, size); }
void SDL_free(void* memory) { sdl2::SDL_free(memory); }

int SDL_GetVersion() { return 3004000; }
const char* SDL_GetPlatform() { return sdl2::SDL_GetPlatform(); }
const char* SDL_GetBasePath() {
  static char* path = sdl2::SDL_GetBasePath();  // kept to the end: the caller does not free it
  return path;
}
// SDL 2 says that it has opened it before it knows whether there is a program for that.
bool SDL_OpenURL(const char* url) {
  if (!on_search_path("xdg-open")) return layer::failed("xdg-open is missing");
  return layer::ok(sdl2::SDL_OpenURL(url));
}
bool SDL_IsMainThread() {
  const pthread_t known = main_thread.load();
  return !known || pthread_equal(known, pthread_self());
}

int SDL_RunApp(int argc, char* argv[], SDL_main_func main_function, void*) {
  // Set without a condition, because the thread that enters here runs the program's main function.
  // SDL_SetMainReady must come before that function, which may start SDL 2 at once.
  main_thread = pthread_self();
  sdl2::SDL_SetMainReady();
  return main_function(argc, argv);
}

// The value is kept under both names: the program reads it back under the new one.
bool SDL_SetHintWithPriority(const char* name, const char* value, SDL_HintPriority priority) {
  // The environment is checked under the new name before either spelling is written, so a refusal
  // leaves both as they were. Only override priority gets past it.
  const char* environment = std::getenv(name);
  if (environment && priority < SDL_HINT_OVERRIDE) return layer::failed("An environment variable is taking priority");
  const auto as = sdl2::SDL_HintPriority(priority);
  if (sdl2_hint(name) != name) sdl2::SDL_SetHintWithPriority(sdl2_hint(name), value, as);
  return sdl2::SDL_SetHintWithPriority(name, value, as);
}
bool SDL_SetHint(const char* name, const char* value) { return SDL_SetHintWithPriority(name, value, SDL_HINT_NORMAL); }
bool SDL_ResetHint(const char* name) {
  // Both spellings are reset, as SDL_SetHintWithPriority writes both.
  if (sdl2_hint(name) != name) sdl2::SDL_ResetHint(sdl2_hint(name));
  return sdl2::SDL_ResetHint(name);
}
// An environment may still have the old spelling.
const char* SDL_GetHint(const char* name) {
  const char* value = sdl2::SDL_GetHint(name);
  // The condition is (value || same name). A hint with a single spelling therefore returns its
  // value even when that is null, and only a renamed hint without a value falls back to the old
  // variable.
  return value || sdl2_hint(name) == name ? value : std::getenv(sdl2_hint(name));
}
bool SDL_GetHintBoolean(const char* name, bool otherwise) {
  return sdl2::SDL_GetHintBoolean(name, otherwise ? sdl2::SDL_TRUE : sdl2::SDL_FALSE);
}

// Repacks SDL 2's array into the null-ended list of pointers that SDL 3 promises. Pointers,
// records and text share one block, so the caller releases all of it with one SDL_free. Without
// locales the result is null and the count 0.
SDL_Locale** SDL_GetPreferredLocales(int* count) {
  if (count) *count = 0;
  sdl2::SDL_Locale* list = sdl2::SDL_GetPreferredLocales();
  if (!list) return nullptr;
  int n = 0;
  std::size_t text = 0;
  // An entry with a null language ends the list. "en" with "US" needs 3 + 3 = 6 bytes and "de"
  // without a country 3, closing zeros included.
  for (; list[n].language; ++n)
    text += std::strlen(list[n].language) + 1 + (list[n].country ? std::strlen(list[n].country) + 1 : 0);
  // For two locales the block holds three pointers, two records and then the text. The text comes
  // last because characters need no alignment, whereas the records do.
  auto** result = static_cast<SDL_Locale**>(
      sdl2::SDL_malloc(std::size_t(n + 1) * sizeof(SDL_Locale*) + std::size_t(n) * sizeof(SDL_Locale) + text));
  if (result) {
    auto* records = reinterpret_cast<SDL_Locale*>(result + n + 1);
    char* place = reinterpret_cast<char*>(records + n);
    // Copies one string to the next free place and moves that place past its closing zero. A
    // missing country stays null and takes no room, which matches the sum above.
    const auto keep = [&place](const char* from) -> const char* {
      if (!from) return nullptr;
      char* at = place;
      std::strcpy(at, from);
      place += std::strlen(from) + 1;
      return at;
    };
    for (int i = 0; i < n; ++i) {
      records[i].language = keep(list[i].language);
      records[i].country = keep(list[i].country);
      result[i] = &records[i];
    }
    result[n] = nullptr;
    if (count) *count = n;
  }
  sdl2::SDL_free(list);
  return result;
}

// ---- Time

Uint64 SDL_GetTicksNS() {
  timespec now;
  clock_gettime(CLOCK_MONOTONIC, &now);
  return Uint64(now.tv_sec) * 1'000'000'000 + Uint64(now.tv_nsec) - first_call;
}
// Rounds down: 1,999,999 nanoseconds are 1 millisecond.
Uint64 SDL_GetTicks() { return SDL_GetTicksNS() / 1'000'000; }
Uint64 SDL_GetPerformanceCounter() { return SDL_GetTicksNS(); }
// The performance counter counts nanoseconds, so this must stay one billion for as long as it
// does.
Uint64 SDL_GetPerformanceFrequency() { return 1'000'000'000; }
void SDL_DelayNS(Uint64 nanoseconds) { std::this_thread::sleep_for(std::chrono::nanoseconds(nanoseconds)); }
void SDL_Delay(Uint32 milliseconds) { SDL_DelayNS(Uint64(milliseconds) * 1'000'000); }
void SDL_DelayPrecise(Uint64 nanoseconds) {
  constexpr Uint64 last = 500'000;  // what a sleep may oversleep
  // The end is fixed before the sleep, so time overslept is not added to the wait. A delay of
  // 2,000,000 sleeps for 1,500,000 and yields through the rest; one of up to 500,000 only yields.
  const Uint64 end = SDL_GetTicksNS() + nanoseconds;
  if (nanoseconds > last) SDL_DelayNS(nanoseconds - last);
  while (SDL_GetTicksNS() < end) std::this_thread::yield();
}
bool SDL_GetCurrentTime(SDL_Time* ticks) {
  timespec now;
  if (clock_gettime(CLOCK_REALTIME, &now) != 0) return layer::failed("the clock cannot be read");
  *ticks = SDL_Time(now.tv_sec) * 1'000'000'000 + now.tv_nsec;
  return true;
}
bool SDL_TimeToDateTime(SDL_Time ticks, SDL_DateTime* date, bool local_time) {
  SDL_Time rest = ticks % 1'000'000'000;
  // The remainder of a negative number is negative in C++, but the nanoseconds of a date must lie
  // between 0 and 999,999,999. For ticks of -1 the rest becomes 999,999,999 and the seconds (-1 -
  // 999,999,999) / 1,000,000,000 = -1.
  if (rest < 0) rest += 1'000'000'000;
  const time_t seconds = (ticks - rest) / 1'000'000'000;
  tm parts{};
  // The _r forms fill parts and not a buffer shared between threads. The date is written only
  // after they succeed. A tm counts years from 1900 and months from 0, hence the additions below.
  if (!(local_time ? localtime_r(&seconds, &parts) : gmtime_r(&seconds, &parts))) return layer::failed("no such date");
  *date = {parts.tm_year + 1900, parts.tm_mon + 1, parts.tm_mday, parts.tm_hour,       parts.tm_min,
           parts.tm_sec,         int(rest),        parts.tm_wday, int(parts.tm_gmtoff)};
  return true;
}

// ---- Locks and shared objects

SDL_Mutex* SDL_CreateMutex() { return reinterpret_cast<SDL_Mutex*>(sdl2::SDL_CreateMutex()); }
// The handle is SDL 2's own mutex under another type, so it is only cast back. A null mutex is
// accepted throughout and does nothing.
void SDL_LockMutex(SDL_Mutex* mutex) {
  if (mutex) sdl2::SDL_LockMutex(reinterpret_cast<sdl2::SDL_mutex*>(mutex));
}
// A null mutex counts as locked. SDL 2 answers 0 for success, so both a busy mutex and an error
// give false.
bool SDL_TryLockMutex(SDL_Mutex* mutex) {
  return !mutex || sdl2::SDL_TryLockMutex(reinterpret_cast<sdl2::SDL_mutex*>(mutex)) == 0;
}
void SDL_UnlockMutex(SDL_Mutex* mutex) {
  if (mutex) sdl2::SDL_UnlockMutex(reinterpret_cast<sdl2::SDL_mutex*>(mutex));
}
void SDL_DestroyMutex(SDL_Mutex* mutex) {
  if (mutex) sdl2::SDL_DestroyMutex(reinterpret_cast<sdl2::SDL_mutex*>(mutex));
}

SDL_SharedObject* SDL_LoadObject(const char* file) {
  return static_cast<SDL_SharedObject*>(sdl2::SDL_LoadObject(file));
}
SDL_FunctionPointer SDL_LoadFunction(SDL_SharedObject* object, const char* name) {
  return reinterpret_cast<SDL_FunctionPointer>(sdl2::SDL_LoadFunction(object, name));
}
void SDL_UnloadObject(SDL_SharedObject* object) { sdl2::SDL_UnloadObject(object); }

// ---- Properties

namespace {

using Value = std::variant<void*, std::string, Sint64, float, bool>;
// One lock guards all the groups. Numbers are raised before use, so the first group is 1. The
// std::less<> comparison lets a name be looked up as a string_view without building a string.
struct Properties {
  std::mutex lock;
  std::map<SDL_PropertiesID, std::map<std::string, Value, std::less<>>> groups;
  SDL_PropertiesID last = 0;
};
Properties& properties() {
  static auto* all = new Properties;  // outlives every static object that may still ask
  return *all;
}

// The group must already exist, as setting does not create one. An earlier value under the name is
// replaced, even one of another type.
bool set_property(SDL_PropertiesID id, const char* name, Value value) {
  auto& all = properties();
  std::lock_guard guard{all.lock};
  const auto group = all.groups.find(id);
  if (group == all.groups.end() || !name || !*name) return layer::failed("Parameter 'props' is invalid");
  group->second.insert_or_assign(name, std::move(value));
  return true;
}

// T is the type as stored and Answer the type handed out; they differ only for strings. Nothing is
// converted: a number asked for as a boolean gives the caller's default, just like a missing group
// or name.
template <class T, class Answer>
Answer get_property(SDL_PropertiesID id, const char* name, Answer otherwise) {
  auto& all = properties();
  std::lock_guard guard{all.lock};
  const auto group = all.groups.find(id);
  if (group == all.groups.end() || !name) return otherwise;
  const auto value = group->second.find(std::string_view(name));
  if (value == group->second.end()) return otherwise;
  if constexpr (std::is_same_v<T, std::string>) {
    // This points into the stored string and is used after the lock is released. It holds only
    // until the property is set again or its group is destroyed.
    if (const auto* text = std::get_if<std::string>(&value->second)) return text->c_str();
  } else {
    if (const auto* found = std::get_if<T>(&value->second)) return *found;
  }
  return otherwise;
}

}  // namespace

SDL_PropertiesID SDL_CreateProperties() {
  auto& all = properties();
  std::lock_guard guard{all.lock};
  // Indexing the map is what creates the empty group.
  all.groups[++all.last];
  return all.last;
}
void SDL_DestroyProperties(SDL_PropertiesID id) {
  auto& all = properties();
  std::lock_guard guard{all.lock};
  all.groups.erase(id);
}
bool SDL_HasProperty(SDL_PropertiesID id, const char* name) {
  auto& all = properties();
  std::lock_guard guard{all.lock};
  const auto group = all.groups.find(id);
  return group != all.groups.end() && name && group->second.contains(std::string_view(name));
}
// Only the address is kept; destroying the group does not release what it points to.
bool SDL_SetPointerProperty(SDL_PropertiesID id, const char* name, void* value) {
  return set_property(id, name, value);
}
// The text is copied, so the caller may release its own afterwards.
bool SDL_SetStringProperty(SDL_PropertiesID id, const char* name, const char* value) {
  return set_property(id, name, std::string(value ? value : ""));
}
bool SDL_SetNumberProperty(SDL_PropertiesID id, const char* name, Sint64 value) {
  return set_property(id, name, value);
}
bool SDL_SetFloatProperty(SDL_PropertiesID id, const char* name, float value) { return set_property(id, name, value); }
bool SDL_SetBooleanProperty(SDL_PropertiesID id, const char* name, bool value) { return set_property(id, name, value); }
void* SDL_GetPointerProperty(SDL_PropertiesID id, const char* name, void* otherwise) {
  return get_property<void*>(id, name, otherwise);
}
const char* SDL_GetStringProperty(SDL_PropertiesID id, const char* name, const char* otherwise) {
  return get_property<std::string>(id, name, otherwise);
}
Sint64 SDL_GetNumberProperty(SDL_PropertiesID id, const char* name, Sint64 otherwise) {
  return get_property<Sint64>(id, name, otherwise);
}
float SDL_GetFloatProperty(SDL_PropertiesID id, const char* name, float otherwise) {
  return get_property<float>(id, name, otherwise);
}
bool SDL_GetBooleanProperty(SDL_PropertiesID id, const char* name, bool otherwise) {
  return get_property<bool>(id, name, otherwise);
}
