// The part of SDL 3.4 that the engine uses, for machines that only have SDL 2.
// Everything has C++ linkage, so that no name meets SDL 2's own.
#pragma once

#include <cstddef>
#include <cstdint>

using Uint8 = std::uint8_t;
using Sint8 = std::int8_t;
using Uint16 = std::uint16_t;
using Sint16 = std::int16_t;
using Uint32 = std::uint32_t;
using Sint32 = std::int32_t;
using Uint64 = std::uint64_t;
using Sint64 = std::int64_t;

#define SDLCALL

// ---- Start, errors, memory -------------------------------------------------------------------

using SDL_InitFlags = Uint32;
// The flags are single bits, so several combine with |, for example 0x10 | 0x20 for sound and
// video. SDL 2 uses the same numbers for these subsystems.
inline constexpr SDL_InitFlags SDL_INIT_AUDIO = 0x10;
inline constexpr SDL_InitFlags SDL_INIT_VIDEO = 0x20;
inline constexpr SDL_InitFlags SDL_INIT_JOYSTICK = 0x200;
inline constexpr SDL_InitFlags SDL_INIT_GAMEPAD = 0x2000;
inline constexpr SDL_InitFlags SDL_INIT_EVENTS = 0x4000;
inline constexpr SDL_InitFlags SDL_INIT_SENSOR = 0x8000;

// Success is true here, whereas SDL 2 reports it as 0. A test such as `< 0` brought over from SDL
// 2 compiles but is never met.
bool SDL_Init(SDL_InitFlags flags);
bool SDL_InitSubSystem(SDL_InitFlags flags);
void SDL_QuitSubSystem(SDL_InitFlags flags);
SDL_InitFlags SDL_WasInit(SDL_InitFlags flags);
void SDL_Quit();

const char* SDL_GetError();
// The attribute counts arguments from 1: the format is the first and its values start at the
// second, so the compiler checks them like printf's. SDL 3 returns false from here, which lets a
// failing function end with `return SDL_SetError(...)`.
bool SDL_SetError(const char* format, ...) __attribute__((format(printf, 1, 2)));
bool SDL_ClearError();

void* SDL_malloc(std::size_t size);
void* SDL_calloc(std::size_t count, std::size_t size);
void SDL_free(void* memory);

int SDL_GetVersion();
// Versions are packed in decimal, with three digits each for minor and micro. 3004000 gives
// 3004000 / 1000000 = 3, then 3004 % 1000 = 4, then 3004000 % 1000 = 0.
constexpr int SDL_VERSIONNUM_MAJOR(int version) { return version / 1000000; }
constexpr int SDL_VERSIONNUM_MINOR(int version) { return version / 1000 % 1000; }
constexpr int SDL_VERSIONNUM_MICRO(int version) { return version % 1000; }
const char* SDL_GetPlatform();
// In SDL 3 the string stays with the library and must not be freed, while SDL 2 hands over a copy
// that the caller frees.
const char* SDL_GetBasePath();
bool SDL_OpenURL(const char* url);
bool SDL_IsMainThread();

typedef int (*SDL_main_func)(int argc, char* argv[]);
int SDL_RunApp(int argc, char* argv[], SDL_main_func main_function, void* reserved);

// The order ranks the priorities: a weaker setting doesn't replace a stronger one. SDL_SetHint
// uses SDL_HINT_NORMAL, which gives way to an environment variable of the same name;
// SDL_HINT_OVERRIDE doesn't.
enum SDL_HintPriority { SDL_HINT_DEFAULT, SDL_HINT_NORMAL, SDL_HINT_OVERRIDE };
bool SDL_SetHint(const char* name, const char* value);
bool SDL_SetHintWithPriority(const char* name, const char* value, SDL_HintPriority priority);
bool SDL_ResetHint(const char* name);
const char* SDL_GetHint(const char* name);
bool SDL_GetHintBoolean(const char* name, bool otherwise);

// The strings are SDL 3's spellings. SDL 2 writes this one and the next as SDL_VIDEODRIVER and
// SDL_AUDIODRIVER, so the text can't be handed on to it unchanged.
inline constexpr const char* SDL_HINT_VIDEO_DRIVER = "SDL_VIDEO_DRIVER";
inline constexpr const char* SDL_HINT_AUDIO_DRIVER = "SDL_AUDIO_DRIVER";
inline constexpr const char* SDL_HINT_AUDIO_CHANNELS = "SDL_AUDIO_CHANNELS";
inline constexpr const char* SDL_HINT_AUDIO_FREQUENCY = "SDL_AUDIO_FREQUENCY";
inline constexpr const char* SDL_HINT_AUDIO_DISK_OUTPUT_FILE = "SDL_AUDIO_DISK_OUTPUT_FILE";
inline constexpr const char* SDL_HINT_AUDIO_DISK_TIMESCALE = "SDL_AUDIO_DISK_TIMESCALE";
inline constexpr const char* SDL_HINT_FRAMEBUFFER_ACCELERATION = "SDL_FRAMEBUFFER_ACCELERATION";
inline constexpr const char* SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS = "SDL_JOYSTICK_ALLOW_BACKGROUND_EVENTS";
inline constexpr const char* SDL_HINT_MAC_BACKGROUND_APP = "SDL_MAC_BACKGROUND_APP";
inline constexpr const char* SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH = "SDL_MOUSE_FOCUS_CLICKTHROUGH";
inline constexpr const char* SDL_HINT_MOUSE_TOUCH_EVENTS = "SDL_MOUSE_TOUCH_EVENTS";
inline constexpr const char* SDL_HINT_NO_SIGNAL_HANDLERS = "SDL_NO_SIGNAL_HANDLERS";
inline constexpr const char* SDL_HINT_PEN_MOUSE_EVENTS = "SDL_PEN_MOUSE_EVENTS";
inline constexpr const char* SDL_HINT_PEN_TOUCH_EVENTS = "SDL_PEN_TOUCH_EVENTS";
inline constexpr const char* SDL_HINT_QUIT_ON_LAST_WINDOW_CLOSE = "SDL_QUIT_ON_LAST_WINDOW_CLOSE";
inline constexpr const char* SDL_HINT_RENDER_DIRECT3D_THREADSAFE = "SDL_RENDER_DIRECT3D_THREADSAFE";
inline constexpr const char* SDL_HINT_RENDER_DRIVER = "SDL_RENDER_DRIVER";
inline constexpr const char* SDL_HINT_RENDER_VSYNC = "SDL_RENDER_VSYNC";
inline constexpr const char* SDL_HINT_TOUCH_MOUSE_EVENTS = "SDL_TOUCH_MOUSE_EVENTS";

struct SDL_Locale {
  const char* language;
  const char* country;
};
SDL_Locale** SDL_GetPreferredLocales(int* count);  // one block, freed with SDL_free

// ---- Time ------------------------------------------------------------------------------------

using SDL_Time = Sint64;  // nanoseconds since 1970
// month and day count from 1, day_of_week counts from 0 for Sunday, and utc_offset is in seconds
// east of UTC, so one hour ahead is 3600.
struct SDL_DateTime {
  int year, month, day, hour, minute, second, nanosecond, day_of_week, utc_offset;
};

Uint64 SDL_GetTicks();
Uint64 SDL_GetTicksNS();
// The count has no fixed unit: divide a difference by SDL_GetPerformanceFrequency. With a
// frequency of 1000000000, a difference of 5000000 is 0.005 s.
Uint64 SDL_GetPerformanceCounter();
Uint64 SDL_GetPerformanceFrequency();
void SDL_Delay(Uint32 milliseconds);
void SDL_DelayNS(Uint64 nanoseconds);
void SDL_DelayPrecise(Uint64 nanoseconds);
// This is the wall clock, which can be set back while the program runs. Measure intervals with the
// tick functions above.
bool SDL_GetCurrentTime(SDL_Time* ticks);
bool SDL_TimeToDateTime(SDL_Time ticks, SDL_DateTime* date, bool local_time);

// ---- Threads, shared objects, properties -----------------------------------------------------

struct SDL_Mutex;
// SDL's mutexes are recursive: the thread that holds one may lock it again, and must unlock it as
// often as it locked it.
SDL_Mutex* SDL_CreateMutex();
void SDL_LockMutex(SDL_Mutex* mutex);
// True means that the lock was taken and has to be released. SDL 2's function of this name returns
// 0 for that, the opposite sense.
bool SDL_TryLockMutex(SDL_Mutex* mutex);
void SDL_UnlockMutex(SDL_Mutex* mutex);
void SDL_DestroyMutex(SDL_Mutex* mutex);

struct SDL_SharedObject;
// The type is a placeholder: cast the pointer to the function's real signature before the call, as
// calling through the wrong type is undefined. It dangles once its object is unloaded.
typedef void (*SDL_FunctionPointer)();
SDL_SharedObject* SDL_LoadObject(const char* file);
SDL_FunctionPointer SDL_LoadFunction(SDL_SharedObject* object, const char* name);
void SDL_UnloadObject(SDL_SharedObject* object);

using SDL_PropertiesID = Uint32;
// 0 is no valid set and marks failure. The caller destroys what it creates here, but not the sets
// that belong to a window, stream, process or renderer.
SDL_PropertiesID SDL_CreateProperties();
void SDL_DestroyProperties(SDL_PropertiesID properties);
bool SDL_HasProperty(SDL_PropertiesID properties, const char* name);
bool SDL_SetPointerProperty(SDL_PropertiesID properties, const char* name, void* value);
bool SDL_SetStringProperty(SDL_PropertiesID properties, const char* name, const char* value);
bool SDL_SetNumberProperty(SDL_PropertiesID properties, const char* name, Sint64 value);
bool SDL_SetFloatProperty(SDL_PropertiesID properties, const char* name, float value);
bool SDL_SetBooleanProperty(SDL_PropertiesID properties, const char* name, bool value);
// `otherwise` comes back when the name isn't set, so a caller that must tell a stored value from a
// missing one asks SDL_HasProperty.
void* SDL_GetPointerProperty(SDL_PropertiesID properties, const char* name, void* otherwise);
const char* SDL_GetStringProperty(SDL_PropertiesID properties, const char* name, const char* otherwise);
Sint64 SDL_GetNumberProperty(SDL_PropertiesID properties, const char* name, Sint64 otherwise);
float SDL_GetFloatProperty(SDL_PropertiesID properties, const char* name, float otherwise);
bool SDL_GetBooleanProperty(SDL_PropertiesID properties, const char* name, bool otherwise);

// ---- Streams of bytes, processes -------------------------------------------------------------

struct SDL_IOStream;
SDL_IOStream* SDL_IOFromFile(const char* file, const char* mode);
// The stream reads the caller's memory in place, so that memory must outlive the stream.
SDL_IOStream* SDL_IOFromConstMem(const void* memory, std::size_t size);
std::size_t SDL_ReadIO(SDL_IOStream* stream, void* bytes, std::size_t size);
std::size_t SDL_WriteIO(SDL_IOStream* stream, const void* bytes, std::size_t size);
bool SDL_FlushIO(SDL_IOStream* stream);
// The stream is gone after this call even if the result is false. That result matters for a file
// being written, since buffered bytes may fail to reach the disk as late as here.
bool SDL_CloseIO(SDL_IOStream* stream);
SDL_PropertiesID SDL_GetIOProperties(SDL_IOStream* stream);

// The values go into the number properties for stdin, stdout and stderr below.
// SDL_PROCESS_STDIO_APP makes a pipe that this program uses as an SDL_IOStream;
// SDL_PROCESS_STDIO_REDIRECT connects a stream that the program supplies.
enum SDL_ProcessIO {
  SDL_PROCESS_STDIO_INHERITED,
  SDL_PROCESS_STDIO_NULL,
  SDL_PROCESS_STDIO_APP,
  SDL_PROCESS_STDIO_REDIRECT
};
// The pointer is an array of strings that begins with the program itself and ends with null, the
// same form that SDL_CreateProcess takes.
inline constexpr const char* SDL_PROP_PROCESS_CREATE_ARGS_POINTER = "SDL.process.create.args";
inline constexpr const char* SDL_PROP_PROCESS_CREATE_WORKING_DIRECTORY_STRING = "SDL.process.create.working_directory";
inline constexpr const char* SDL_PROP_PROCESS_CREATE_STDIN_NUMBER = "SDL.process.create.stdin_option";
inline constexpr const char* SDL_PROP_PROCESS_CREATE_STDOUT_NUMBER = "SDL.process.create.stdout_option";
inline constexpr const char* SDL_PROP_PROCESS_CREATE_STDERR_NUMBER = "SDL.process.create.stderr_option";
inline constexpr const char* SDL_PROP_PROCESS_CREATE_STDERR_TO_STDOUT_BOOLEAN = "SDL.process.create.stderr_to_stdout";
inline constexpr const char* SDL_PROP_PROCESS_CREATE_BACKGROUND_BOOLEAN = "SDL.process.create.background";
inline constexpr const char* SDL_PROP_PROCESS_PID_NUMBER = "SDL.process.pid";
struct SDL_Process;
SDL_Process* SDL_CreateProcess(const char* const* arguments, bool pipes);
SDL_Process* SDL_CreateProcessWithProperties(SDL_PropertiesID properties);
SDL_PropertiesID SDL_GetProcessProperties(SDL_Process* process);
// Input and output are named from the child's side: this program writes to the first and reads
// from the second. A child that reads to the end of its input goes on waiting until this stream is
// closed.
SDL_IOStream* SDL_GetProcessInput(SDL_Process* process);
SDL_IOStream* SDL_GetProcessOutput(SDL_Process* process);
bool SDL_KillProcess(SDL_Process* process, bool force);
// With `block` false it only looks, and false then means that the child still runs. exit_code
// receives the child's own code, or the negated signal number if a signal ended it.
bool SDL_WaitProcess(SDL_Process* process, bool block, int* exit_code);
// Releases the object but doesn't end the child. SDL_KillProcess does that and needs the object,
// so it has to come first.
void SDL_DestroyProcess(SDL_Process* process);

// ---- Shapes, pixels, surfaces ----------------------------------------------------------------

struct SDL_Point {
  int x, y;
};
struct SDL_FPoint {
  float x, y;
};
// Rectangles are half-open: x = 10 with w = 5 covers the columns 10 to 14.
struct SDL_Rect {
  int x, y, w, h;
};
struct SDL_FRect {
  float x, y, w, h;
};
struct SDL_Color {
  Uint8 r, g, b, a;
};
// Components run from 0 to 1 rather than from 0 to 255, so opaque white is four times 1.0f.
struct SDL_FColor {
  float r, g, b, a;
};

// The numbers describe their formats: the lowest byte is the bytes per pixel and the next one the
// bits in use. SDL_PIXELFORMAT_XRGB8888 ends in 1804, thus 0x18 = 24 used bits in 4 bytes, while
// SDL_PIXELFORMAT_ARGB8888 ends in 2004, 32 bits in 4 bytes.
enum SDL_PixelFormat : Uint32 {
  SDL_PIXELFORMAT_UNKNOWN = 0,
  SDL_PIXELFORMAT_INDEX8 = 0x13000801,
  SDL_PIXELFORMAT_RGB565 = 0x15151002,
  SDL_PIXELFORMAT_RGB24 = 0x17101803,
  SDL_PIXELFORMAT_BGR24 = 0x17401803,
  SDL_PIXELFORMAT_XRGB8888 = 0x16161804,
  SDL_PIXELFORMAT_XBGR8888 = 0x16561804,
  SDL_PIXELFORMAT_ARGB8888 = 0x16362004,
  SDL_PIXELFORMAT_RGBA8888 = 0x16462004,
  SDL_PIXELFORMAT_ABGR8888 = 0x16762004,
  SDL_PIXELFORMAT_BGRA8888 = 0x16862004,
  // Names with 32 give the order of bytes in memory, those with 8888 the order within a 32-bit
  // number. A little-endian machine stores 0xAABBGGRR as RR GG BB AA, so ABGR8888 is RGBA32. The
  // four aliases are fixed to that byte order.
  SDL_PIXELFORMAT_RGBA32 = SDL_PIXELFORMAT_ABGR8888,
  SDL_PIXELFORMAT_ARGB32 = SDL_PIXELFORMAT_BGRA8888,
  SDL_PIXELFORMAT_BGRA32 = SDL_PIXELFORMAT_ARGB8888,
  SDL_PIXELFORMAT_ABGR32 = SDL_PIXELFORMAT_RGBA8888
};
// SDL_PIXELFORMAT_RGB24, 0x17101803, gives 3. The unknown format gives 0, so rule it out before
// dividing by the result.
constexpr int SDL_BYTESPERPIXEL(SDL_PixelFormat format) { return int(Uint32(format) & 0xff); }
const char* SDL_GetPixelFormatName(SDL_PixelFormat format);

using SDL_SurfaceFlags = Uint32;
// Rows are pitch bytes apart, which can be more than w pixels take, so pixel (x, y) starts at
// pixels + y * pitch + x * SDL_BYTESPERPIXEL(format). `format` is a plain value here, whereas SDL
// 2's surface holds a pointer to a description, so a pointer to one struct can't be cast to the
// other.
struct SDL_Surface {
  SDL_SurfaceFlags flags;
  SDL_PixelFormat format;
  int w, h, pitch;
  void* pixels;
  int refcount;
  void* reserved;
};
SDL_Surface* SDL_CreateSurface(int width, int height, SDL_PixelFormat format);
// The surface uses the caller's pixels without a copy: they must outlive it, and
// SDL_DestroySurface leaves them alone.
SDL_Surface* SDL_CreateSurfaceFrom(int width, int height, SDL_PixelFormat format, void* pixels, int pitch);
SDL_Surface* SDL_ConvertSurface(SDL_Surface* surface, SDL_PixelFormat format);
bool SDL_ReadSurfacePixel(SDL_Surface* surface, int x, int y, Uint8* r, Uint8* g, Uint8* b, Uint8* a);
void SDL_DestroySurface(SDL_Surface* surface);
// Both pitches are in bytes. A row of 640 pixels takes at least 1920 bytes as RGB24 and 2560 as
// RGBA32.
bool SDL_ConvertPixels(int width, int height, SDL_PixelFormat from_format, const void* from, int from_pitch,
                       SDL_PixelFormat to_format, void* to, int to_pitch);

// ---- Displays and windows --------------------------------------------------------------------

using SDL_DisplayID = Uint32;
using SDL_WindowID = Uint32;
// w and h are in window coordinates; pixels are those times pixel_density, so 1920 by 1080 at 2
// has 3840 by 2160 pixels. The fraction keeps rates that the float rounds, for example 60000 /
// 1001 for 59.94 Hz.
struct SDL_DisplayMode {
  SDL_DisplayID displayID;
  SDL_PixelFormat format;
  int w, h;
  float pixel_density, refresh_rate;
  int refresh_rate_numerator, refresh_rate_denominator;
  void* internal;
};
int SDL_GetNumVideoDrivers();
const char* SDL_GetVideoDriver(int index);
const char* SDL_GetCurrentVideoDriver();
// The array ends with 0 and is released with SDL_free. Its entries are IDs, where SDL 2 numbers
// displays from 0; here 0 means no display.
SDL_DisplayID* SDL_GetDisplays(int* count);
SDL_DisplayID SDL_GetPrimaryDisplay();
const char* SDL_GetDisplayName(SDL_DisplayID display);
bool SDL_GetDisplayBounds(SDL_DisplayID display, SDL_Rect* bounds);
bool SDL_GetDisplayUsableBounds(SDL_DisplayID display, SDL_Rect* bounds);
float SDL_GetDisplayContentScale(SDL_DisplayID display);
// The mode belongs to SDL and isn't freed by the caller, unlike the list from
// SDL_GetFullscreenDisplayModes.
const SDL_DisplayMode* SDL_GetDesktopDisplayMode(SDL_DisplayID display);
const SDL_DisplayMode* SDL_GetCurrentDisplayMode(SDL_DisplayID display);
SDL_DisplayMode** SDL_GetFullscreenDisplayModes(SDL_DisplayID display, int* count);  // one block
bool SDL_GetClosestFullscreenDisplayMode(SDL_DisplayID display, int w, int h, float refresh_rate,
                                         bool include_high_density, SDL_DisplayMode* closest);

using SDL_WindowFlags = Uint64;
inline constexpr SDL_WindowFlags SDL_WINDOW_FULLSCREEN = 0x1;
inline constexpr SDL_WindowFlags SDL_WINDOW_OPENGL = 0x2;
// SDL 2 uses the bit 0x4 for a window that is shown. Flags from there need translation, or a
// visible window would count as covered by others.
inline constexpr SDL_WindowFlags SDL_WINDOW_OCCLUDED = 0x4;
inline constexpr SDL_WindowFlags SDL_WINDOW_HIDDEN = 0x8;
inline constexpr SDL_WindowFlags SDL_WINDOW_BORDERLESS = 0x10;
inline constexpr SDL_WindowFlags SDL_WINDOW_RESIZABLE = 0x20;
inline constexpr SDL_WindowFlags SDL_WINDOW_MINIMIZED = 0x40;
inline constexpr SDL_WindowFlags SDL_WINDOW_MAXIMIZED = 0x80;
inline constexpr SDL_WindowFlags SDL_WINDOW_MOUSE_GRABBED = 0x100;
inline constexpr SDL_WindowFlags SDL_WINDOW_INPUT_FOCUS = 0x200;
inline constexpr SDL_WindowFlags SDL_WINDOW_MOUSE_FOCUS = 0x400;
inline constexpr SDL_WindowFlags SDL_WINDOW_HIGH_PIXEL_DENSITY = 0x2000;
inline constexpr SDL_WindowFlags SDL_WINDOW_MOUSE_CAPTURE = 0x4000;

// These are markers, not coordinates, and lie far beyond real desktops: 0x1FFF0000 is 536805376.
// SDL reads a display from the low 16 bits, which are 0 here.
inline constexpr int SDL_WINDOWPOS_UNDEFINED = 0x1FFF0000;
inline constexpr int SDL_WINDOWPOS_CENTERED = 0x2FFF0000;

struct SDL_Window;
SDL_Window* SDL_CreateWindow(const char* title, int w, int h, SDL_WindowFlags flags);
void SDL_DestroyWindow(SDL_Window* window);
SDL_WindowID SDL_GetWindowID(SDL_Window* window);
// Events carry the ID and not the pointer, so this is the way back. An event can still be queued
// when its window is gone, so expect null.
SDL_Window* SDL_GetWindowFromID(SDL_WindowID id);
SDL_PropertiesID SDL_GetWindowProperties(SDL_Window* window);
SDL_WindowFlags SDL_GetWindowFlags(SDL_Window* window);
SDL_DisplayID SDL_GetDisplayForWindow(SDL_Window* window);
float SDL_GetWindowDisplayScale(SDL_Window* window);
// Pixels per unit of window size: a window 800 wide with 1600 pixels has 2.
// SDL_GetWindowDisplayScale also takes in the enlargement that the display asks for, and so suits
// the size of text and controls.
float SDL_GetWindowPixelDensity(SDL_Window* window);
SDL_PixelFormat SDL_GetWindowPixelFormat(SDL_Window* window);
bool SDL_SetWindowTitle(SDL_Window* window, const char* title);
const char* SDL_GetWindowTitle(SDL_Window* window);
bool SDL_SetWindowIcon(SDL_Window* window, SDL_Surface* icon);
bool SDL_SetWindowPosition(SDL_Window* window, int x, int y);
bool SDL_GetWindowPosition(SDL_Window* window, int* x, int* y);
bool SDL_SetWindowSize(SDL_Window* window, int w, int h);
bool SDL_GetWindowSize(SDL_Window* window, int* w, int* h);
// Use this size for drawing, and SDL_GetWindowSize for layout in window coordinates. The two
// differ on a high-density display.
bool SDL_GetWindowSizeInPixels(SDL_Window* window, int* w, int* h);
bool SDL_GetWindowSafeArea(SDL_Window* window, SDL_Rect* area);
// The ratio is width over height. Passing 16.0f / 9.0f twice fixes it, and 0 leaves that side
// open.
bool SDL_SetWindowAspectRatio(SDL_Window* window, float least, float most);
bool SDL_GetWindowAspectRatio(SDL_Window* window, float* least, float* most);
// The order is top, left, bottom, right, not that of a rectangle. All four are `int*`, so the
// compiler doesn't notice a swap.
bool SDL_GetWindowBordersSize(SDL_Window* window, int* top, int* left, int* bottom, int* right);
bool SDL_SetWindowMinimumSize(SDL_Window* window, int w, int h);
bool SDL_GetWindowMinimumSize(SDL_Window* window, int* w, int* h);
bool SDL_SetWindowMaximumSize(SDL_Window* window, int w, int h);
bool SDL_GetWindowMaximumSize(SDL_Window* window, int* w, int* h);
bool SDL_SetWindowBordered(SDL_Window* window, bool bordered);
bool SDL_SetWindowResizable(SDL_Window* window, bool resizable);
bool SDL_ShowWindow(SDL_Window* window);
bool SDL_HideWindow(SDL_Window* window);
bool SDL_RaiseWindow(SDL_Window* window);
bool SDL_MaximizeWindow(SDL_Window* window);
bool SDL_MinimizeWindow(SDL_Window* window);
bool SDL_RestoreWindow(SDL_Window* window);
bool SDL_SetWindowFullscreen(SDL_Window* window, bool fullscreen);
// Chooses what fullscreen will look like; SDL_SetWindowFullscreen makes the switch. Null selects a
// borderless window in the desktop's own mode.
bool SDL_SetWindowFullscreenMode(SDL_Window* window, const SDL_DisplayMode* mode);
const SDL_DisplayMode* SDL_GetWindowFullscreenMode(SDL_Window* window);
// Window changes are requests that the system may carry out later or refuse. Wait here before
// reading back a size or state just set, since the getters may still give the old one.
bool SDL_SyncWindow(SDL_Window* window);
bool SDL_SetWindowMouseGrab(SDL_Window* window, bool grabbed);
bool SDL_GetWindowMouseGrab(SDL_Window* window);
bool SDL_SetWindowKeyboardGrab(SDL_Window* window, bool grabbed);
SDL_Window* SDL_GetGrabbedWindow();

using SDL_MessageBoxFlags = Uint32;
inline constexpr SDL_MessageBoxFlags SDL_MESSAGEBOX_ERROR = 0x10;
inline constexpr SDL_MessageBoxFlags SDL_MESSAGEBOX_WARNING = 0x20;
inline constexpr SDL_MessageBoxFlags SDL_MESSAGEBOX_INFORMATION = 0x40;
using SDL_MessageBoxButtonFlags = Uint32;
inline constexpr SDL_MessageBoxButtonFlags SDL_MESSAGEBOX_BUTTON_RETURNKEY_DEFAULT = 1;
inline constexpr SDL_MessageBoxButtonFlags SDL_MESSAGEBOX_BUTTON_ESCAPEKEY_DEFAULT = 2;
struct SDL_MessageBoxButtonData {
  SDL_MessageBoxButtonFlags flags;
  int buttonID;
  const char* text;
};
struct SDL_MessageBoxColorScheme;
// numbuttons is the length of `buttons`. SDL_ShowMessageBox answers with the buttonID of the
// chosen entry, not its index, so the IDs should differ from each other.
struct SDL_MessageBoxData {
  SDL_MessageBoxFlags flags;
  SDL_Window* window;
  const char* title;
  const char* message;
  int numbuttons;
  const SDL_MessageBoxButtonData* buttons;
  const SDL_MessageBoxColorScheme* colorScheme;
};
bool SDL_ShowMessageBox(const SDL_MessageBoxData* data, int* button);
bool SDL_ShowSimpleMessageBox(SDL_MessageBoxFlags flags, const char* title, const char* message, SDL_Window* window);

enum SDL_FileDialogType { SDL_FILEDIALOG_OPENFILE, SDL_FILEDIALOG_SAVEFILE, SDL_FILEDIALOG_OPENFOLDER };
// `pattern` lists extensions without dots and separated by semicolons, as in "png;jpg", or is "*"
// for any file.
struct SDL_DialogFileFilter {
  const char* name;
  const char* pattern;
};
// SDL 3 expects the array to stay in place until the callback has run, so it can't be a local of
// the function that opens the dialog. The next property holds its length.
inline constexpr const char* SDL_PROP_FILE_DIALOG_FILTERS_POINTER = "SDL.filedialog.filters";
inline constexpr const char* SDL_PROP_FILE_DIALOG_NFILTERS_NUMBER = "SDL.filedialog.nfilters";
inline constexpr const char* SDL_PROP_FILE_DIALOG_WINDOW_POINTER = "SDL.filedialog.window";
inline constexpr const char* SDL_PROP_FILE_DIALOG_LOCATION_STRING = "SDL.filedialog.location";
inline constexpr const char* SDL_PROP_FILE_DIALOG_MANY_BOOLEAN = "SDL.filedialog.many";
inline constexpr const char* SDL_PROP_FILE_DIALOG_TITLE_STRING = "SDL.filedialog.title";
inline constexpr const char* SDL_PROP_FILE_DIALOG_ACCEPT_STRING = "SDL.filedialog.accept";
inline constexpr const char* SDL_PROP_FILE_DIALOG_CANCEL_STRING = "SDL.filedialog.cancel";
// Null `files` is an error, and a list that begins with null a cancelled dialog; otherwise the
// paths run up to a null. SDL may call from another thread, so copy the paths and hand them over
// instead of working on shared state here.
typedef void (*SDL_DialogFileCallback)(void* user, const char* const* files, int filter);
void SDL_ShowFileDialogWithProperties(SDL_FileDialogType type, SDL_DialogFileCallback done, void* user,
                                      SDL_PropertiesID properties);

bool SDL_SetClipboardText(const char* text);
// The caller releases the text with SDL_free. SDL gives an empty string on failure, so that alone
// doesn't tell an error from an empty clipboard.
char* SDL_GetClipboardText();
bool SDL_HasClipboardText();

// ---- Keyboard, mouse, touch, pen -------------------------------------------------------------

enum SDL_Scancode {
  SDL_SCANCODE_UNKNOWN = 0,
  // The numbers are those of the USB keyboard usage table and name places by the US layout: the
  // key SDL_SCANCODE_A types q on a French keyboard. Entries without a number count on from the
  // one before, so an insertion would shift the rest of its run.
  SDL_SCANCODE_A = 4,
  SDL_SCANCODE_B,
  SDL_SCANCODE_C,
  SDL_SCANCODE_D,
  SDL_SCANCODE_E,
  SDL_SCANCODE_F,
  SDL_SCANCODE_G,
  SDL_SCANCODE_H,
  SDL_SCANCODE_I,
  SDL_SCANCODE_J,
  SDL_SCANCODE_K,
  SDL_SCANCODE_L,
  SDL_SCANCODE_M,
  SDL_SCANCODE_N,
  SDL_SCANCODE_O,
  SDL_SCANCODE_P,
  SDL_SCANCODE_Q,
  SDL_SCANCODE_R,
  SDL_SCANCODE_S,
  SDL_SCANCODE_T,
  SDL_SCANCODE_U,
  SDL_SCANCODE_V,
  SDL_SCANCODE_W,
  SDL_SCANCODE_X,
  SDL_SCANCODE_Y,
  SDL_SCANCODE_Z,
  // 1 to 9 take 30 to 38 and 0 follows as 39, so 30 + digit - 1 works for 1 to 9 but not for 0.
  SDL_SCANCODE_1 = 30,
  SDL_SCANCODE_2,
  SDL_SCANCODE_3,
  SDL_SCANCODE_4,
  SDL_SCANCODE_5,
  SDL_SCANCODE_6,
  SDL_SCANCODE_7,
  SDL_SCANCODE_8,
  SDL_SCANCODE_9,
  SDL_SCANCODE_0,
  SDL_SCANCODE_RETURN = 40,
  SDL_SCANCODE_ESCAPE,
  SDL_SCANCODE_BACKSPACE,
  SDL_SCANCODE_TAB,
  SDL_SCANCODE_SPACE,
  SDL_SCANCODE_MINUS,
  SDL_SCANCODE_EQUALS,
  SDL_SCANCODE_LEFTBRACKET,
  SDL_SCANCODE_RIGHTBRACKET,
  SDL_SCANCODE_BACKSLASH,
  SDL_SCANCODE_NONUSHASH,
  SDL_SCANCODE_SEMICOLON,
  SDL_SCANCODE_APOSTROPHE,
  SDL_SCANCODE_GRAVE,
  SDL_SCANCODE_COMMA,
  SDL_SCANCODE_PERIOD,
  SDL_SCANCODE_SLASH,
  SDL_SCANCODE_CAPSLOCK,
  SDL_SCANCODE_F1 = 58,
  SDL_SCANCODE_F2,
  SDL_SCANCODE_F3,
  SDL_SCANCODE_F4,
  SDL_SCANCODE_F5,
  SDL_SCANCODE_F6,
  SDL_SCANCODE_F7,
  SDL_SCANCODE_F8,
  SDL_SCANCODE_F9,
  SDL_SCANCODE_F10,
  SDL_SCANCODE_F11,
  SDL_SCANCODE_F12,
  SDL_SCANCODE_PRINTSCREEN = 70,
  SDL_SCANCODE_SCROLLLOCK,
  SDL_SCANCODE_PAUSE,
  SDL_SCANCODE_INSERT,
  SDL_SCANCODE_HOME,
  SDL_SCANCODE_PAGEUP,
  SDL_SCANCODE_DELETE,
  SDL_SCANCODE_END,
  SDL_SCANCODE_PAGEDOWN,
  SDL_SCANCODE_RIGHT,
  SDL_SCANCODE_LEFT,
  SDL_SCANCODE_DOWN,
  SDL_SCANCODE_UP,
  SDL_SCANCODE_NUMLOCKCLEAR,
  SDL_SCANCODE_KP_DIVIDE = 84,
  SDL_SCANCODE_KP_MULTIPLY,
  SDL_SCANCODE_KP_MINUS,
  SDL_SCANCODE_KP_PLUS,
  SDL_SCANCODE_KP_ENTER,
  SDL_SCANCODE_KP_1,
  SDL_SCANCODE_KP_2,
  SDL_SCANCODE_KP_3,
  SDL_SCANCODE_KP_4,
  SDL_SCANCODE_KP_5,
  SDL_SCANCODE_KP_6,
  SDL_SCANCODE_KP_7,
  SDL_SCANCODE_KP_8,
  SDL_SCANCODE_KP_9,
  SDL_SCANCODE_KP_0,
  SDL_SCANCODE_KP_PERIOD,
  SDL_SCANCODE_NONUSBACKSLASH = 100,
  SDL_SCANCODE_APPLICATION,
  SDL_SCANCODE_POWER,
  SDL_SCANCODE_KP_EQUALS,
  SDL_SCANCODE_F13 = 104,
  SDL_SCANCODE_F14,
  SDL_SCANCODE_F15,
  SDL_SCANCODE_F16,
  SDL_SCANCODE_F17,
  SDL_SCANCODE_F18,
  SDL_SCANCODE_F19,
  SDL_SCANCODE_F20,
  SDL_SCANCODE_F21,
  SDL_SCANCODE_F22,
  SDL_SCANCODE_F23,
  SDL_SCANCODE_F24,
  SDL_SCANCODE_MENU = 118,
  SDL_SCANCODE_KP_COMMA = 133,
  SDL_SCANCODE_LCTRL = 224,
  SDL_SCANCODE_LSHIFT,
  SDL_SCANCODE_LALT,
  SDL_SCANCODE_LGUI,
  SDL_SCANCODE_RCTRL,
  SDL_SCANCODE_RSHIFT,
  SDL_SCANCODE_RALT,
  SDL_SCANCODE_RGUI,
  SDL_SCANCODE_MODE = 257,
  // SDL 2 numbers this key 270, so its scancode can't simply be cast.
  SDL_SCANCODE_AC_BACK = 282,
  // This is a length for arrays indexed by scancode, not a key.
  SDL_SCANCODE_COUNT = 512
};

using SDL_Keycode = Uint32;
// Bit 30 lies above the largest Unicode character, 0x10FFFF, so keys without a character can't
// collide with those named by one.
inline constexpr SDL_Keycode SDLK_SCANCODE_MASK = 1u << 30;
// F1 gives 58 | 1 << 30 = 0x4000003A, the value of SDLK_F1. Removing the mask gives the scancode
// back, but only for keycodes that have the bit.
constexpr SDL_Keycode SDL_SCANCODE_TO_KEYCODE(SDL_Scancode code) { return SDL_Keycode(code) | SDLK_SCANCODE_MASK; }
enum : SDL_Keycode {
  SDLK_UNKNOWN = 0,
  SDLK_BACKSPACE = 8,
  SDLK_TAB = 9,
  SDLK_RETURN = 13,
  SDLK_ESCAPE = 27,
  SDLK_SPACE = 32,
  SDLK_EXCLAIM = '!',
  SDLK_DBLAPOSTROPHE = '"',
  SDLK_HASH = '#',
  SDLK_DOLLAR = '$',
  SDLK_PERCENT = '%',
  SDLK_AMPERSAND = '&',
  SDLK_APOSTROPHE = '\'',
  SDLK_LEFTPAREN = '(',
  SDLK_RIGHTPAREN = ')',
  SDLK_ASTERISK = '*',
  SDLK_PLUS = '+',
  SDLK_COMMA = ',',
  SDLK_MINUS = '-',
  SDLK_PERIOD = '.',
  SDLK_SLASH = '/',
  // Digits follow their characters with 0 first, so SDLK_0 + n works here, although the scancodes
  // put 0 last.
  SDLK_0 = '0',
  SDLK_1,
  SDLK_2,
  SDLK_3,
  SDLK_4,
  SDLK_5,
  SDLK_6,
  SDLK_7,
  SDLK_8,
  SDLK_9,
  SDLK_COLON = ':',
  SDLK_SEMICOLON = ';',
  SDLK_LESS = '<',
  SDLK_EQUALS = '=',
  SDLK_GREATER = '>',
  SDLK_QUESTION = '?',
  SDLK_AT = '@',
  SDLK_LEFTBRACKET = '[',
  SDLK_BACKSLASH = '\\',
  SDLK_RIGHTBRACKET = ']',
  SDLK_CARET = '^',
  SDLK_UNDERSCORE = '_',
  SDLK_GRAVE = '`',
  // The constants are the lower-case characters 97 to 122, with none for capitals. Typed text
  // comes through SDL_TextInputEvent, which takes layout and modifiers into account.
  SDLK_A = 'a',
  SDLK_B,
  SDLK_C,
  SDLK_D,
  SDLK_E,
  SDLK_F,
  SDLK_G,
  SDLK_H,
  SDLK_I,
  SDLK_J,
  SDLK_K,
  SDLK_L,
  SDLK_M,
  SDLK_N,
  SDLK_O,
  SDLK_P,
  SDLK_Q,
  SDLK_R,
  SDLK_S,
  SDLK_T,
  SDLK_U,
  SDLK_V,
  SDLK_W,
  SDLK_X,
  SDLK_Y,
  SDLK_Z,
  SDLK_LEFTBRACE = '{',
  SDLK_PIPE = '|',
  SDLK_RIGHTBRACE = '}',
  SDLK_TILDE = '~',
  SDLK_DELETE = 127,
  SDLK_CAPSLOCK = SDLK_SCANCODE_MASK | 57,
  SDLK_F1 = SDLK_SCANCODE_MASK | 58,
  SDLK_F2,
  SDLK_F3,
  SDLK_F4,
  SDLK_F5,
  SDLK_F6,
  SDLK_F7,
  SDLK_F8,
  SDLK_F9,
  SDLK_F10,
  SDLK_F11,
  SDLK_F12,
  SDLK_PRINTSCREEN,
  SDLK_SCROLLLOCK,
  SDLK_PAUSE,
  SDLK_INSERT,
  SDLK_HOME,
  SDLK_PAGEUP,
  // The run restarts at 77 because 76, the place after SDLK_PAGEUP, is the scancode of Delete,
  // whose keycode is the character 127 instead. Counting on would put End on 76 and shift the
  // names down to SDLK_KP_PERIOD by one.
  SDLK_END = SDLK_SCANCODE_MASK | 77,
  SDLK_PAGEDOWN,
  SDLK_RIGHT,
  SDLK_LEFT,
  SDLK_DOWN,
  SDLK_UP,
  SDLK_NUMLOCKCLEAR,
  SDLK_KP_DIVIDE,
  SDLK_KP_MULTIPLY,
  SDLK_KP_MINUS,
  SDLK_KP_PLUS,
  SDLK_KP_ENTER,
  SDLK_KP_1,
  SDLK_KP_2,
  SDLK_KP_3,
  SDLK_KP_4,
  SDLK_KP_5,
  SDLK_KP_6,
  SDLK_KP_7,
  SDLK_KP_8,
  SDLK_KP_9,
  SDLK_KP_0,
  SDLK_KP_PERIOD,
  SDLK_APPLICATION = SDLK_SCANCODE_MASK | 101,
  SDLK_F13 = SDLK_SCANCODE_MASK | 104,
  SDLK_F14,
  SDLK_F15,
  SDLK_F16,
  SDLK_MENU = SDLK_SCANCODE_MASK | 118,
  SDLK_LCTRL = SDLK_SCANCODE_MASK | 224,
  SDLK_LSHIFT,
  SDLK_LALT,
  SDLK_LGUI,
  SDLK_RCTRL,
  SDLK_RSHIFT,
  SDLK_RALT,
  SDLK_RGUI,
  SDLK_AC_BACK = SDLK_SCANCODE_MASK | 282
};

using SDL_Keymod = Uint16;
// Left and right have bits of their own, and the last four names combine them: 0x40 | 0x80 = 0xC0
// for Ctrl. Test with `modifiers & SDL_KMOD_CTRL`. Equality would ask for both keys at once and
// would fail while Num Lock is on, which has a bit here too.
inline constexpr SDL_Keymod SDL_KMOD_NONE = 0, SDL_KMOD_LSHIFT = 0x1, SDL_KMOD_RSHIFT = 0x2, SDL_KMOD_LCTRL = 0x40,
                            SDL_KMOD_RCTRL = 0x80, SDL_KMOD_LALT = 0x100, SDL_KMOD_RALT = 0x200, SDL_KMOD_LGUI = 0x400,
                            SDL_KMOD_RGUI = 0x800, SDL_KMOD_NUM = 0x1000, SDL_KMOD_CAPS = 0x2000,
                            SDL_KMOD_MODE = 0x4000, SDL_KMOD_SCROLL = 0x8000, SDL_KMOD_SHIFT = 0x3,
                            SDL_KMOD_CTRL = 0xC0, SDL_KMOD_ALT = 0x300, SDL_KMOD_GUI = 0xC00;

const char* SDL_GetKeyName(SDL_Keycode key);
SDL_Keycode SDL_GetKeyFromName(const char* name);
const char* SDL_GetScancodeName(SDL_Scancode scancode);
SDL_Scancode SDL_GetScancodeFromName(const char* name);
SDL_Keycode SDL_GetKeyFromScancode(SDL_Scancode scancode, SDL_Keymod modifiers, bool key_event);
SDL_Scancode SDL_GetScancodeFromKey(SDL_Keycode key, SDL_Keymod* modifiers);
// The index is a scancode, not a keycode, which with bit 30 set would point far outside. The array
// belongs to SDL, isn't freed by the caller and changes as events are pumped.
const bool* SDL_GetKeyboardState(int* count);
// Releases the keys held down and sends key-up events for them, so that listeners don't go on
// treating a key as pressed.
void SDL_ResetKeyboard();
SDL_Keymod SDL_GetModState();
void SDL_SetModState(SDL_Keymod modifiers);
SDL_Window* SDL_GetKeyboardFocus();
// Text events come while this is on for the window, and SDL 3 starts with it off. It may bring up
// a screen keyboard, so match it with SDL_StopTextInput.
bool SDL_StartTextInput(SDL_Window* window);
bool SDL_StopTextInput(SDL_Window* window);
bool SDL_TextInputActive(SDL_Window* window);
// The area is in window coordinates and tells an input method where to put its own window;
// `cursor` is an offset from the area's x.
bool SDL_SetTextInputArea(SDL_Window* window, const SDL_Rect* area, int cursor);
bool SDL_HasScreenKeyboardSupport();

using SDL_MouseID = Uint32;
using SDL_TouchID = Uint64;
using SDL_FingerID = Uint64;
using SDL_PenID = Uint32;
using SDL_MouseButtonFlags = Uint32;
// 0xFFFFFFFF in `which` marks mouse events made from touches. Code that handles fingers itself
// skips them, or one tap counts twice. The next constant does the same for pens.
inline constexpr SDL_MouseID SDL_TOUCH_MOUSEID = SDL_MouseID(-1);
inline constexpr SDL_MouseID SDL_PEN_MOUSEID = SDL_MouseID(-2);
// The reverse case, touch events made from the mouse. Touch IDs have 64 bits, so this isn't equal
// to SDL_TOUCH_MOUSEID widened.
inline constexpr SDL_TouchID SDL_MOUSE_TOUCHID = SDL_TouchID(-1);
inline constexpr SDL_TouchID SDL_PEN_TOUCHID = SDL_TouchID(-2);
inline constexpr int SDL_BUTTON_LEFT = 1, SDL_BUTTON_MIDDLE = 2, SDL_BUTTON_RIGHT = 3, SDL_BUTTON_X1 = 4,
                     SDL_BUTTON_X2 = 5;
// Buttons count from 1: button 3, the right one, gives 1 << 2 = 4. Button 0 would shift by -1,
// which is undefined.
constexpr SDL_MouseButtonFlags SDL_BUTTON_MASK(int button) { return 1u << (button - 1); }
inline constexpr SDL_MouseButtonFlags SDL_BUTTON_LMASK = 1, SDL_BUTTON_MMASK = 2, SDL_BUTTON_RMASK = 4;
// Flipped means that the system has reversed the scrolling direction and the amounts already
// follow it. Multiply them by -1 to get the physical movement.
enum SDL_MouseWheelDirection { SDL_MOUSEWHEEL_NORMAL, SDL_MOUSEWHEEL_FLIPPED };

SDL_MouseButtonFlags SDL_GetMouseState(float* x, float* y);
SDL_MouseButtonFlags SDL_GetGlobalMouseState(float* x, float* y);
SDL_Window* SDL_GetMouseFocus();
void SDL_WarpMouseInWindow(SDL_Window* window, float x, float y);
// While this is on, the cursor is hidden and xrel and yrel keep coming where a cursor would have
// stopped at an edge, so read those and not x and y. It applies to one window, where SDL 2 has a
// single switch.
bool SDL_SetWindowRelativeMouseMode(SDL_Window* window, bool enabled);
bool SDL_GetWindowRelativeMouseMode(SDL_Window* window);
bool SDL_CaptureMouse(bool enabled);
bool SDL_ShowCursor();
bool SDL_HideCursor();
bool SDL_CursorVisible();

// The explicit -1 makes the first real type 0. DIRECT is a touch screen, while the other two are
// pads apart from the picture, so a finger there doesn't point at what is under it.
enum SDL_TouchDeviceType {
  SDL_TOUCH_DEVICE_INVALID = -1,
  SDL_TOUCH_DEVICE_DIRECT,
  SDL_TOUCH_DEVICE_INDIRECT_ABSOLUTE,
  SDL_TOUCH_DEVICE_INDIRECT_RELATIVE
};
SDL_TouchDeviceType SDL_GetTouchDeviceType(SDL_TouchID touch);
SDL_TouchID* SDL_GetTouchDevices(int* count);

using SDL_PenInputFlags = Uint32;
inline constexpr SDL_PenInputFlags SDL_PEN_INPUT_DOWN = 1, SDL_PEN_INPUT_BUTTON_1 = 2, SDL_PEN_INPUT_BUTTON_2 = 4,
                                   SDL_PEN_INPUT_ERASER_TIP = 1u << 30;

// ---- Gamepads --------------------------------------------------------------------------------

using SDL_JoystickID = Uint32;
enum SDL_JoystickType {
  SDL_JOYSTICK_TYPE_UNKNOWN,
  SDL_JOYSTICK_TYPE_GAMEPAD,
  SDL_JOYSTICK_TYPE_WHEEL,
  SDL_JOYSTICK_TYPE_ARCADE_STICK,
  SDL_JOYSTICK_TYPE_FLIGHT_STICK,
  SDL_JOYSTICK_TYPE_DANCE_PAD,
  SDL_JOYSTICK_TYPE_GUITAR,
  SDL_JOYSTICK_TYPE_DRUM_KIT,
  SDL_JOYSTICK_TYPE_ARCADE_PAD,
  SDL_JOYSTICK_TYPE_THROTTLE,
  SDL_JOYSTICK_TYPE_COUNT
};
enum SDL_GamepadType {
  SDL_GAMEPAD_TYPE_UNKNOWN,
  SDL_GAMEPAD_TYPE_STANDARD,
  SDL_GAMEPAD_TYPE_XBOX360,
  SDL_GAMEPAD_TYPE_XBOXONE,
  SDL_GAMEPAD_TYPE_PS3,
  SDL_GAMEPAD_TYPE_PS4,
  SDL_GAMEPAD_TYPE_PS5,
  SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO,
  SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_LEFT,
  SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_RIGHT,
  SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_JOYCON_PAIR,
  SDL_GAMEPAD_TYPE_GAMECUBE,
  SDL_GAMEPAD_TYPE_COUNT
};
// Buttons are named by place: SOUTH is A on an Xbox pad, Cross on a PlayStation one and B on a
// Nintendo one. Valid values run from 0 to 25, so they index an array of SDL_GAMEPAD_BUTTON_COUNT
// once -1 is ruled out.
enum SDL_GamepadButton {
  SDL_GAMEPAD_BUTTON_INVALID = -1,
  SDL_GAMEPAD_BUTTON_SOUTH,
  SDL_GAMEPAD_BUTTON_EAST,
  SDL_GAMEPAD_BUTTON_WEST,
  SDL_GAMEPAD_BUTTON_NORTH,
  SDL_GAMEPAD_BUTTON_BACK,
  SDL_GAMEPAD_BUTTON_GUIDE,
  SDL_GAMEPAD_BUTTON_START,
  SDL_GAMEPAD_BUTTON_LEFT_STICK,
  SDL_GAMEPAD_BUTTON_RIGHT_STICK,
  SDL_GAMEPAD_BUTTON_LEFT_SHOULDER,
  SDL_GAMEPAD_BUTTON_RIGHT_SHOULDER,
  SDL_GAMEPAD_BUTTON_DPAD_UP,
  SDL_GAMEPAD_BUTTON_DPAD_DOWN,
  SDL_GAMEPAD_BUTTON_DPAD_LEFT,
  SDL_GAMEPAD_BUTTON_DPAD_RIGHT,
  SDL_GAMEPAD_BUTTON_MISC1,
  SDL_GAMEPAD_BUTTON_RIGHT_PADDLE1,
  SDL_GAMEPAD_BUTTON_LEFT_PADDLE1,
  SDL_GAMEPAD_BUTTON_RIGHT_PADDLE2,
  SDL_GAMEPAD_BUTTON_LEFT_PADDLE2,
  SDL_GAMEPAD_BUTTON_TOUCHPAD,
  SDL_GAMEPAD_BUTTON_MISC2,
  SDL_GAMEPAD_BUTTON_MISC3,
  SDL_GAMEPAD_BUTTON_MISC4,
  SDL_GAMEPAD_BUTTON_MISC5,
  SDL_GAMEPAD_BUTTON_MISC6,
  SDL_GAMEPAD_BUTTON_COUNT
};
// What is printed on a button, for prompts on screen. Input handling keeps to SDL_GamepadButton,
// which stays the same from pad to pad.
enum SDL_GamepadButtonLabel {
  SDL_GAMEPAD_BUTTON_LABEL_UNKNOWN,
  SDL_GAMEPAD_BUTTON_LABEL_A,
  SDL_GAMEPAD_BUTTON_LABEL_B,
  SDL_GAMEPAD_BUTTON_LABEL_X,
  SDL_GAMEPAD_BUTTON_LABEL_Y,
  SDL_GAMEPAD_BUTTON_LABEL_CROSS,
  SDL_GAMEPAD_BUTTON_LABEL_CIRCLE,
  SDL_GAMEPAD_BUTTON_LABEL_SQUARE,
  SDL_GAMEPAD_BUTTON_LABEL_TRIANGLE
};
// SDL reports sticks from -32768 to 32767, with y growing downwards, and triggers from 0 to 32767.
// Negating -32768 doesn't fit a Sint16, so widen it first.
enum SDL_GamepadAxis {
  SDL_GAMEPAD_AXIS_INVALID = -1,
  SDL_GAMEPAD_AXIS_LEFTX,
  SDL_GAMEPAD_AXIS_LEFTY,
  SDL_GAMEPAD_AXIS_RIGHTX,
  SDL_GAMEPAD_AXIS_RIGHTY,
  SDL_GAMEPAD_AXIS_LEFT_TRIGGER,
  SDL_GAMEPAD_AXIS_RIGHT_TRIGGER,
  SDL_GAMEPAD_AXIS_COUNT
};
enum SDL_GamepadBindingType {
  SDL_GAMEPAD_BINDTYPE_NONE,
  SDL_GAMEPAD_BINDTYPE_BUTTON,
  SDL_GAMEPAD_BINDTYPE_AXIS,
  SDL_GAMEPAD_BINDTYPE_HAT
};
// input_type says which member of `input` is valid, and output_type which one of `output`. The two
// may differ, as for a physical button that drives a trigger axis, so test both before reading.
struct SDL_GamepadBinding {
  SDL_GamepadBindingType input_type;
  union {
    int button;
    struct {
      int axis, axis_min, axis_max;
    } axis;
    // A hat reports its directions as bits, 1 for up, 2 for right, 4 for down and 8 for left, so
    // hat_mask tells which of them this binding stands for.
    struct {
      int hat, hat_mask;
    } hat;
  } input;
  SDL_GamepadBindingType output_type;
  union {
    SDL_GamepadButton button;
    struct {
      SDL_GamepadAxis axis;
      int axis_min, axis_max;
    } axis;
  } output;
};
// Accelerometers report metres per second squared with gravity included, so a pad at rest reads
// about 9.8 in all; gyroscopes report radians per second. L and R are for pads with a sensor in
// each half.
enum SDL_SensorType {
  SDL_SENSOR_INVALID = -1,
  SDL_SENSOR_UNKNOWN,
  SDL_SENSOR_ACCEL,
  SDL_SENSOR_GYRO,
  SDL_SENSOR_ACCEL_L,
  SDL_SENSOR_GYRO_L,
  SDL_SENSOR_ACCEL_R,
  SDL_SENSOR_GYRO_R,
  SDL_SENSOR_COUNT
};

struct SDL_Joystick;
struct SDL_Gamepad;
struct SDL_VirtualJoystickTouchpadDesc {
  Uint16 nfingers;
  Uint16 padding[3];
};
struct SDL_VirtualJoystickSensorDesc {
  SDL_SensorType type;
  float rate;
};
// The counts say how much the device has, and the masks which gamepad controls those are, one bit
// for an enumerator, such as 1 << SDL_GAMEPAD_BUTTON_SOUTH. ntouchpads and nsensors are the
// lengths of the arrays behind `touchpads` and `sensors`.
struct SDL_VirtualJoystickDesc {
  Uint32 version;
  Uint16 type, padding, vendor_id, product_id, naxes, nbuttons, nballs, nhats, ntouchpads, nsensors, padding2[2];
  Uint32 button_mask, axis_mask;
  const char* name;
  const SDL_VirtualJoystickTouchpadDesc* touchpads;
  const SDL_VirtualJoystickSensorDesc* sensors;
  void* userdata;
  // The callbacks get `userdata` back, so what it points to must live as long as the device. An
  // effect that isn't supported keeps its null, which SDL_INIT_INTERFACE provides.
  void (*Update)(void* userdata);
  void (*SetPlayerIndex)(void* userdata, int player_index);
  bool (*Rumble)(void* userdata, Uint16 low_frequency, Uint16 high_frequency);
  bool (*RumbleTriggers)(void* userdata, Uint16 left, Uint16 right);
  bool (*SetLED)(void* userdata, Uint8 red, Uint8 green, Uint8 blue);
  bool (*SendEffect)(void* userdata, const void* data, int size);
  bool (*SetSensorsEnabled)(void* userdata, bool enabled);
  void (*Cleanup)(void* userdata);
};
template <class T>
void SDL_INIT_INTERFACE(T* description) {
  *description = {};
  // The size has to follow the zeroing, which would wipe it. A receiver can tell from it which
  // layout of the struct the caller was built with.
  description->version = sizeof(T);
}

// 0 means failure. The ID alone can't set anything: open it with SDL_OpenJoystick and give that
// handle to the setters below.
SDL_JoystickID SDL_AttachVirtualJoystick(const SDL_VirtualJoystickDesc* description);
bool SDL_DetachVirtualJoystick(SDL_JoystickID id);
bool SDL_IsJoystickVirtual(SDL_JoystickID id);
SDL_Joystick* SDL_OpenJoystick(SDL_JoystickID id);
void SDL_CloseJoystick(SDL_Joystick* joystick);
// A trigger uses the full range here: at rest it is -32768, which SDL_GetGamepadAxis then reports
// as 0. SDL 3 applies new values at the next update of the joysticks, not at once.
bool SDL_SetJoystickVirtualAxis(SDL_Joystick* joystick, int axis, Sint16 value);
bool SDL_SetJoystickVirtualButton(SDL_Joystick* joystick, int button, bool down);
bool SDL_SetJoystickVirtualHat(SDL_Joystick* joystick, int hat, Uint8 value);
bool SDL_SetJoystickVirtualTouchpad(SDL_Joystick* joystick, int touchpad, int finger, bool down, float x, float y,
                                    float pressure);
bool SDL_SendJoystickVirtualSensorData(SDL_Joystick* joystick, SDL_SensorType type, Uint64 timestamp, const float* data,
                                       int count);

// An ID stands for one connection: a pad that is unplugged and put back gets a new one. The array
// is released with SDL_free.
SDL_JoystickID* SDL_GetGamepads(int* count);
bool SDL_IsGamepad(SDL_JoystickID id);
const char* SDL_GetGamepadNameForID(SDL_JoystickID id);
SDL_Gamepad* SDL_OpenGamepad(SDL_JoystickID id);
// Finds a pad that is already open and gives null for others. It doesn't count as another opening,
// so it needs no SDL_CloseGamepad of its own.
SDL_Gamepad* SDL_GetGamepadFromID(SDL_JoystickID id);
void SDL_CloseGamepad(SDL_Gamepad* gamepad);
SDL_JoystickID SDL_GetGamepadID(SDL_Gamepad* gamepad);
const char* SDL_GetGamepadName(SDL_Gamepad* gamepad);
SDL_GamepadType SDL_GetGamepadType(SDL_Gamepad* gamepad);
SDL_GamepadType SDL_GetRealGamepadType(SDL_Gamepad* gamepad);
Uint16 SDL_GetGamepadVendor(SDL_Gamepad* gamepad);
Uint16 SDL_GetGamepadProduct(SDL_Gamepad* gamepad);
bool SDL_GamepadConnected(SDL_Gamepad* gamepad);
bool SDL_GamepadHasButton(SDL_Gamepad* gamepad, SDL_GamepadButton button);
bool SDL_GamepadHasAxis(SDL_Gamepad* gamepad, SDL_GamepadAxis axis);
bool SDL_GetGamepadButton(SDL_Gamepad* gamepad, SDL_GamepadButton button);
Sint16 SDL_GetGamepadAxis(SDL_Gamepad* gamepad, SDL_GamepadAxis axis);
SDL_GamepadButtonLabel SDL_GetGamepadButtonLabel(SDL_Gamepad* gamepad, SDL_GamepadButton button);
SDL_GamepadBinding** SDL_GetGamepadBindings(SDL_Gamepad* gamepad, int* count);  // one block
int SDL_GetNumGamepadTouchpads(SDL_Gamepad* gamepad);
int SDL_GetNumGamepadTouchpadFingers(SDL_Gamepad* gamepad, int touchpad);
bool SDL_GamepadHasSensor(SDL_Gamepad* gamepad, SDL_SensorType type);
// Sensors start switched off in SDL, so without this call no SDL_EVENT_GAMEPAD_SENSOR_UPDATE
// arrives even if SDL_GamepadHasSensor is true.
bool SDL_SetGamepadSensorEnabled(SDL_Gamepad* gamepad, SDL_SensorType type, bool enabled);
bool SDL_GamepadSensorEnabled(SDL_Gamepad* gamepad, SDL_SensorType type);
// Strengths run from 0 to 65535. A new call replaces the effect that is running, and 0 for both
// stops it.
bool SDL_RumbleGamepad(SDL_Gamepad* gamepad, Uint16 low_frequency, Uint16 high_frequency, Uint32 milliseconds);
bool SDL_SetGamepadLED(SDL_Gamepad* gamepad, Uint8 red, Uint8 green, Uint8 blue);
bool SDL_SendGamepadEffect(SDL_Gamepad* gamepad, const void* data, int size);

// ---- Events ----------------------------------------------------------------------------------

enum SDL_EventType : Uint32 {
  SDL_EVENT_FIRST = 0,
  SDL_EVENT_QUIT = 0x100,
  SDL_EVENT_TERMINATING,
  SDL_EVENT_LOW_MEMORY,
  SDL_EVENT_WILL_ENTER_BACKGROUND,
  SDL_EVENT_DID_ENTER_BACKGROUND,
  SDL_EVENT_WILL_ENTER_FOREGROUND,
  SDL_EVENT_DID_ENTER_FOREGROUND,
  SDL_EVENT_LOCALE_CHANGED,
  SDL_EVENT_SYSTEM_THEME_CHANGED,
  // SDL 2 has one type for displays and one for windows, with the kind in a field; here the kinds
  // are types of their own. Displays take 0x151 to 0x157 and windows 0x202 to 0x21A without gaps,
  // so a range test covers a group.
  SDL_EVENT_DISPLAY_ORIENTATION = 0x151,
  SDL_EVENT_DISPLAY_ADDED,
  SDL_EVENT_DISPLAY_REMOVED,
  SDL_EVENT_DISPLAY_MOVED,
  SDL_EVENT_DISPLAY_DESKTOP_MODE_CHANGED,
  SDL_EVENT_DISPLAY_CURRENT_MODE_CHANGED,
  SDL_EVENT_DISPLAY_CONTENT_SCALE_CHANGED,
  SDL_EVENT_WINDOW_SHOWN = 0x202,
  SDL_EVENT_WINDOW_HIDDEN,
  SDL_EVENT_WINDOW_EXPOSED,
  SDL_EVENT_WINDOW_MOVED,
  // This one carries the size in window coordinates and the next one in pixels. A move to a
  // display of another density can change the second alone, so drawing buffers follow that.
  SDL_EVENT_WINDOW_RESIZED,
  SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED,
  SDL_EVENT_WINDOW_METAL_VIEW_RESIZED,
  SDL_EVENT_WINDOW_MINIMIZED,
  SDL_EVENT_WINDOW_MAXIMIZED,
  SDL_EVENT_WINDOW_RESTORED,
  SDL_EVENT_WINDOW_MOUSE_ENTER,
  SDL_EVENT_WINDOW_MOUSE_LEAVE,
  SDL_EVENT_WINDOW_FOCUS_GAINED,
  SDL_EVENT_WINDOW_FOCUS_LOST,
  SDL_EVENT_WINDOW_CLOSE_REQUESTED,
  SDL_EVENT_WINDOW_HIT_TEST,
  SDL_EVENT_WINDOW_ICCPROF_CHANGED,
  SDL_EVENT_WINDOW_DISPLAY_CHANGED,
  SDL_EVENT_WINDOW_DISPLAY_SCALE_CHANGED,
  SDL_EVENT_WINDOW_SAFE_AREA_CHANGED,
  SDL_EVENT_WINDOW_OCCLUDED,
  SDL_EVENT_WINDOW_ENTER_FULLSCREEN,
  SDL_EVENT_WINDOW_LEAVE_FULLSCREEN,
  SDL_EVENT_WINDOW_DESTROYED,
  SDL_EVENT_WINDOW_HDR_STATE_CHANGED,
  SDL_EVENT_KEY_DOWN = 0x300,
  SDL_EVENT_KEY_UP,
  SDL_EVENT_TEXT_EDITING,
  SDL_EVENT_TEXT_INPUT,
  SDL_EVENT_KEYMAP_CHANGED,
  SDL_EVENT_MOUSE_MOTION = 0x400,
  SDL_EVENT_MOUSE_BUTTON_DOWN,
  SDL_EVENT_MOUSE_BUTTON_UP,
  SDL_EVENT_MOUSE_WHEEL,
  SDL_EVENT_JOYSTICK_AXIS_MOTION = 0x600,
  SDL_EVENT_JOYSTICK_BALL_MOTION,
  SDL_EVENT_JOYSTICK_HAT_MOTION,
  SDL_EVENT_JOYSTICK_BUTTON_DOWN,
  SDL_EVENT_JOYSTICK_BUTTON_UP,
  SDL_EVENT_JOYSTICK_ADDED,
  SDL_EVENT_JOYSTICK_REMOVED,
  SDL_EVENT_GAMEPAD_AXIS_MOTION = 0x650,
  SDL_EVENT_GAMEPAD_BUTTON_DOWN,
  SDL_EVENT_GAMEPAD_BUTTON_UP,
  SDL_EVENT_GAMEPAD_ADDED,
  SDL_EVENT_GAMEPAD_REMOVED,
  SDL_EVENT_GAMEPAD_REMAPPED,
  SDL_EVENT_GAMEPAD_TOUCHPAD_DOWN,
  SDL_EVENT_GAMEPAD_TOUCHPAD_MOTION,
  SDL_EVENT_GAMEPAD_TOUCHPAD_UP,
  SDL_EVENT_GAMEPAD_SENSOR_UPDATE,
  SDL_EVENT_FINGER_DOWN = 0x700,
  SDL_EVENT_FINGER_UP,
  SDL_EVENT_FINGER_MOTION,
  // Ends a touch that the system took over. Clear the finger's state as for SDL_EVENT_FINGER_UP,
  // but don't count it as a tap.
  SDL_EVENT_FINGER_CANCELED,
  SDL_EVENT_PINCH_BEGIN = 0x710,
  SDL_EVENT_PINCH_UPDATE,
  SDL_EVENT_PINCH_END,
  SDL_EVENT_CLIPBOARD_UPDATE = 0x900,
  SDL_EVENT_DROP_FILE = 0x1000,
  SDL_EVENT_DROP_TEXT,
  // Despite the numbers, a drop starts with this event, goes on with one for each file or text and
  // ends with SDL_EVENT_DROP_COMPLETE.
  SDL_EVENT_DROP_BEGIN,
  SDL_EVENT_DROP_COMPLETE,
  SDL_EVENT_DROP_POSITION,
  SDL_EVENT_AUDIO_DEVICE_ADDED = 0x1100,
  SDL_EVENT_AUDIO_DEVICE_REMOVED,
  SDL_EVENT_AUDIO_DEVICE_FORMAT_CHANGED,
  SDL_EVENT_PEN_PROXIMITY_IN = 0x1300,
  SDL_EVENT_PEN_PROXIMITY_OUT,
  SDL_EVENT_PEN_DOWN,
  SDL_EVENT_PEN_UP,
  SDL_EVENT_PEN_BUTTON_DOWN,
  SDL_EVENT_PEN_BUTTON_UP,
  SDL_EVENT_PEN_MOTION,
  SDL_EVENT_PEN_AXIS,
  // The contents of target textures are lost but the textures remain. After
  // SDL_EVENT_RENDER_DEVICE_RESET the textures themselves must be made again.
  SDL_EVENT_RENDER_TARGETS_RESET = 0x2000,
  SDL_EVENT_RENDER_DEVICE_RESET,
  SDL_EVENT_RENDER_DEVICE_LOST,
  // The range from here to 0xFFFF is for the program's own types, which SDL_RegisterEvents hands
  // out.
  SDL_EVENT_USER = 0x8000,
  SDL_EVENT_LAST = 0xFFFF
};

// Every event begins with these three.
#define SDL_EVENT_HEAD \
  SDL_EventType type;  \
  Uint32 reserved;     \
  Uint64 timestamp
// `type` is a plain number here and in SDL_UserEvent, because registered types have no enumerator.
// The three fields take 4 + 4 + 8 = 16 bytes at the start of each event struct, so `common` can
// read them whatever the event is.
struct SDL_CommonEvent {
  Uint32 type;
  Uint32 reserved;
  Uint64 timestamp;
};
struct SDL_DisplayEvent {
  SDL_EVENT_HEAD;
  SDL_DisplayID displayID;
  Sint32 data1, data2;
};
// The meaning of data1 and data2 depends on the type: x and y after a move, width and height after
// a change of size.
struct SDL_WindowEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  Sint32 data1, data2;
};
// scancode is the place of the key, key its meaning under the current layout and raw the
// platform's own code. repeat is true for presses that come from holding the key, so actions meant
// to happen once skip those.
struct SDL_KeyboardEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  Uint32 which;
  SDL_Scancode scancode;
  SDL_Keycode key;
  SDL_Keymod mod;
  Uint16 raw;
  bool down, repeat;
};
// The text is provisional and replaces the one before; the final text comes as an
// SDL_TextInputEvent. start and length count characters rather than bytes, and are -1 if unset.
struct SDL_TextEditingEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  const char* text;
  Sint32 start, length;
};
// The text is UTF-8 and can hold several characters. The string belongs to SDL, so copy it if it
// must last beyond the handling of the event.
struct SDL_TextInputEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  const char* text;
};
struct SDL_MouseMotionEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  SDL_MouseID which;
  SDL_MouseButtonFlags state;
  float x, y, xrel, yrel;
};
struct SDL_MouseButtonEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  SDL_MouseID which;
  Uint8 button;
  bool down;
  Uint8 clicks, padding;
  float x, y;
};
// y is positive away from the user and x to the right. Both can be fractions, which integer_x and
// integer_y gather into whole steps: four moves of 0.25 give 0, 0, 0 and 1. mouse_x and mouse_y
// are the cursor's position.
struct SDL_MouseWheelEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  SDL_MouseID which;
  float x, y;
  SDL_MouseWheelDirection direction;
  float mouse_x, mouse_y;
  Sint32 integer_x, integer_y;
};
struct SDL_JoyDeviceEvent {
  SDL_EVENT_HEAD;
  SDL_JoystickID which;
};
// After the 16 bytes of the head, `which` and the four single bytes put value at offset 24. `axis`
// is a byte, so cast it to SDL_GamepadAxis.
struct SDL_GamepadAxisEvent {
  SDL_EVENT_HEAD;
  SDL_JoystickID which;
  Uint8 axis, padding1, padding2, padding3;
  Sint16 value;
  Uint16 padding4;
};
struct SDL_GamepadButtonEvent {
  SDL_EVENT_HEAD;
  SDL_JoystickID which;
  Uint8 button;
  bool down;
  Uint8 padding1, padding2;
};
struct SDL_GamepadDeviceEvent {
  SDL_EVENT_HEAD;
  SDL_JoystickID which;
};
struct SDL_GamepadTouchpadEvent {
  SDL_EVENT_HEAD;
  SDL_JoystickID which;
  Sint32 touchpad, finger;
  float x, y, pressure;
};
// sensor_timestamp comes from the sensor's side and suits the step between two readings; it
// needn't agree with the clock of `timestamp`.
struct SDL_GamepadSensorEvent {
  SDL_EVENT_HEAD;
  SDL_JoystickID which;
  Sint32 sensor;
  float data[3];
  Uint64 sensor_timestamp;
};
// Positions and movements are fractions of the window: x = 0.25 in a window 800 wide is 200. A
// fingerID identifies a finger while it is down and may come up again later.
struct SDL_TouchFingerEvent {
  SDL_EVENT_HEAD;
  SDL_TouchID touchID;
  SDL_FingerID fingerID;
  float x, y, dx, dy, pressure;
  SDL_WindowID windowID;
};
// scale is the change since the last update, so multiply the values: 1.1 and then 1.2 make 1.32 in
// all.
struct SDL_PinchFingerEvent {
  SDL_EVENT_HEAD;
  float scale;
  SDL_WindowID windowID;
};
struct SDL_PenProximityEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  SDL_PenID which;
};
struct SDL_PenMotionEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  SDL_PenID which;
  SDL_PenInputFlags pen_state;
  float x, y;
};
struct SDL_PenTouchEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  SDL_PenID which;
  SDL_PenInputFlags pen_state;
  float x, y;
  bool eraser, down;
};
struct SDL_PenButtonEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  SDL_PenID which;
  SDL_PenInputFlags pen_state;
  float x, y;
  Uint8 button;
  bool down;
};
// `data` is the path or the text and is null for the events that begin and complete a drop, so
// check the type before using it.
struct SDL_DropEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
  float x, y;
  const char* source;
  const char* data;
};
struct SDL_RenderEvent {
  SDL_EVENT_HEAD;
  SDL_WindowID windowID;
};
struct SDL_QuitEvent {
  SDL_EVENT_HEAD;
};
// SDL doesn't look at data1 and data2, so sender and receiver must agree on who frees them. An
// event flushed from the queue leaves whatever they point to unreleased.
struct SDL_UserEvent {
  Uint32 type;
  Uint32 reserved;
  Uint64 timestamp;
  SDL_WindowID windowID;
  Sint32 code;
  void* data1;
  void* data2;
};
#undef SDL_EVENT_HEAD

// The members share their memory, so read `type` first and then only the member that fits it.
union SDL_Event {
  Uint32 type;
  SDL_CommonEvent common;
  SDL_DisplayEvent display;
  SDL_WindowEvent window;
  SDL_KeyboardEvent key;
  SDL_TextEditingEvent edit;
  SDL_TextInputEvent text;
  SDL_MouseMotionEvent motion;
  SDL_MouseButtonEvent button;
  SDL_MouseWheelEvent wheel;
  SDL_JoyDeviceEvent jdevice;
  SDL_GamepadAxisEvent gaxis;
  SDL_GamepadButtonEvent gbutton;
  SDL_GamepadDeviceEvent gdevice;
  SDL_GamepadTouchpadEvent gtouchpad;
  SDL_GamepadSensorEvent gsensor;
  SDL_QuitEvent quit;
  SDL_UserEvent user;
  SDL_TouchFingerEvent tfinger;
  SDL_PinchFingerEvent pinch;
  SDL_PenProximityEvent pproximity;
  SDL_PenTouchEvent ptouch;
  SDL_PenMotionEvent pmotion;
  SDL_PenButtonEvent pbutton;
  SDL_RenderEvent render;
  SDL_DropEvent drop;
  // Sets the size to 128 bytes, above what the largest member needs, so that another member up to
  // that size wouldn't change arrays of events.
  Uint8 padding[128];
};

// For a watch the result is ignored. It can run on the thread that pushes the event, so state it
// shares needs a lock.
typedef bool (*SDL_EventFilter)(void* user, SDL_Event* event);
enum SDL_EventAction { SDL_ADDEVENT, SDL_PEEKEVENT, SDL_GETEVENT };
void SDL_PumpEvents();
// Both ends count: 0x400 to 0x403 covers the mouse events. SDL_PEEKEVENT leaves them queued and
// SDL_GETEVENT removes them. It doesn't pump, so new input shows up after SDL_PumpEvents, and -1
// means failure.
int SDL_PeepEvents(SDL_Event* events, int count, SDL_EventAction action, Uint32 first, Uint32 last);
bool SDL_HasEvent(Uint32 type);
void SDL_FlushEvent(Uint32 type);
void SDL_FlushEvents(Uint32 first, Uint32 last);
// Loop until it returns false, or the queue grows from frame to frame. Null asks whether an event
// waits without removing it.
bool SDL_PollEvent(SDL_Event* event);
bool SDL_WaitEvent(SDL_Event* event);
bool SDL_WaitEventTimeout(SDL_Event* event, Sint32 milliseconds);
bool SDL_PushEvent(SDL_Event* event);
bool SDL_AddEventWatch(SDL_EventFilter filter, void* user);
// Both arguments must match those given to SDL_AddEventWatch, and it has to happen before what
// `user` points to is destroyed.
void SDL_RemoveEventWatch(SDL_EventFilter filter, void* user);
// Returns the first of `count` consecutive numbers. SDL 3 gives 0 when too few are left, where SDL
// 2 gives 0xFFFFFFFF.
Uint32 SDL_RegisterEvents(int count);

// ---- The renderer ----------------------------------------------------------------------------

using SDL_BlendMode = Uint32;
// The premultiplied modes expect colours already multiplied by their alpha. Colour 0.8 with alpha
// 0.5 over 0.4 gives 0.8 * 0.5 + 0.4 * 0.5 = 0.6 in SDL_BLENDMODE_BLEND; the premultiplied mode
// gets there from 0.4 + 0.4 * 0.5. Using the wrong one darkens or brightens soft edges.
inline constexpr SDL_BlendMode SDL_BLENDMODE_NONE = 0, SDL_BLENDMODE_BLEND = 1, SDL_BLENDMODE_ADD = 2,
                               SDL_BLENDMODE_MOD = 4, SDL_BLENDMODE_MUL = 8, SDL_BLENDMODE_BLEND_PREMULTIPLIED = 0x10,
                               SDL_BLENDMODE_ADD_PREMULTIPLIED = 0x20, SDL_BLENDMODE_INVALID = 0x7FFFFFFF;
enum SDL_BlendOperation {
  SDL_BLENDOPERATION_ADD = 1,
  SDL_BLENDOPERATION_SUBTRACT,
  SDL_BLENDOPERATION_REV_SUBTRACT,
  SDL_BLENDOPERATION_MINIMUM,
  SDL_BLENDOPERATION_MAXIMUM
};
enum SDL_BlendFactor {
  SDL_BLENDFACTOR_ZERO = 1,
  SDL_BLENDFACTOR_ONE,
  SDL_BLENDFACTOR_SRC_COLOR,
  SDL_BLENDFACTOR_ONE_MINUS_SRC_COLOR,
  SDL_BLENDFACTOR_SRC_ALPHA,
  SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA,
  SDL_BLENDFACTOR_DST_COLOR,
  SDL_BLENDFACTOR_ONE_MINUS_DST_COLOR,
  SDL_BLENDFACTOR_DST_ALPHA,
  SDL_BLENDFACTOR_ONE_MINUS_DST_ALPHA
};
// Colour comes first and alpha second, each as source factor, target factor and operation. ONE,
// ONE_MINUS_SRC_ALPHA and ADD for both halves make the premultiplied blend.
// SDL_BLENDOPERATION_SUBTRACT takes the target from the source, and REV_SUBTRACT the reverse.
SDL_BlendMode SDL_ComposeCustomBlendMode(SDL_BlendFactor source_colour, SDL_BlendFactor target_colour,
                                         SDL_BlendOperation colour, SDL_BlendFactor source_alpha,
                                         SDL_BlendFactor target_alpha, SDL_BlendOperation alpha);

enum SDL_ScaleMode { SDL_SCALEMODE_INVALID = -1, SDL_SCALEMODE_NEAREST, SDL_SCALEMODE_LINEAR, SDL_SCALEMODE_PIXELART };
// The choice limits later calls: SDL_LockTexture needs STREAMING and SDL_SetRenderTarget needs
// TARGET. STATIC is for pictures that seldom change.
enum SDL_TextureAccess { SDL_TEXTUREACCESS_STATIC, SDL_TEXTUREACCESS_STREAMING, SDL_TEXTUREACCESS_TARGET };
enum SDL_TextureAddressMode {
  SDL_TEXTURE_ADDRESS_INVALID = -1,
  SDL_TEXTURE_ADDRESS_AUTO,
  SDL_TEXTURE_ADDRESS_CLAMP,
  SDL_TEXTURE_ADDRESS_WRAP
};
// A 320 by 180 picture in a 1280 by 800 window has the ratios 4 and 4.44. LETTERBOX takes the
// smaller, 1280 by 720 with bars of 40 above and below; OVERSCAN takes the larger and cuts off the
// sides; INTEGER_SCALE rounds down to whole factors; STRETCH uses both and distorts.
enum SDL_RendererLogicalPresentation {
  SDL_LOGICAL_PRESENTATION_DISABLED,
  SDL_LOGICAL_PRESENTATION_STRETCH,
  SDL_LOGICAL_PRESENTATION_LETTERBOX,
  SDL_LOGICAL_PRESENTATION_OVERSCAN,
  SDL_LOGICAL_PRESENTATION_INTEGER_SCALE
};
// A positive number n waits for every n-th refresh. Adaptive shows a late frame at once instead of
// waiting, and a driver may refuse it, so check the result of SDL_SetRenderVSync.
inline constexpr int SDL_RENDERER_VSYNC_DISABLED = 0, SDL_RENDERER_VSYNC_ADAPTIVE = -1;
inline constexpr const char* SDL_SOFTWARE_RENDERER = "software";
inline constexpr const char* SDL_PROP_RENDERER_NAME_STRING = "SDL.renderer.name";
inline constexpr const char* SDL_PROP_RENDERER_MAX_TEXTURE_SIZE_NUMBER = "SDL.renderer.max_texture_size";
inline constexpr const char* SDL_PROP_WINDOW_X11_WINDOW_NUMBER = "SDL.window.x11.window";

struct SDL_Renderer;
// These fields are for reading. Textures come from SDL_CreateTexture or
// SDL_CreateTextureFromSurface, and one declared by value isn't a texture that SDL knows.
struct SDL_Texture {
  SDL_PixelFormat format;
  int w, h;
  int refcount;
};
struct SDL_GPUDevice;

int SDL_GetNumRenderDrivers();
const char* SDL_GetRenderDriver(int index);
SDL_Renderer* SDL_CreateRenderer(SDL_Window* window, const char* name);
// SDL frees the renderer's textures along with it, so their pointers are dead afterwards and must
// not go to SDL_DestroyTexture.
void SDL_DestroyRenderer(SDL_Renderer* renderer);
SDL_Renderer* SDL_GetRenderer(SDL_Window* window);
SDL_Window* SDL_GetRenderWindow(SDL_Renderer* renderer);
const char* SDL_GetRendererName(SDL_Renderer* renderer);
SDL_PropertiesID SDL_GetRendererProperties(SDL_Renderer* renderer);
SDL_GPUDevice* SDL_GetGPURendererDevice(SDL_Renderer* renderer);
SDL_PropertiesID SDL_GetGPUDeviceProperties(SDL_GPUDevice* device);
bool SDL_GetRenderOutputSize(SDL_Renderer* renderer, int* w, int* h);
bool SDL_GetCurrentRenderOutputSize(SDL_Renderer* renderer, int* w, int* h);
bool SDL_SetRenderVSync(SDL_Renderer* renderer, int vsync);
bool SDL_GetRenderVSync(SDL_Renderer* renderer, int* vsync);

SDL_Texture* SDL_CreateTexture(SDL_Renderer* renderer, SDL_PixelFormat format, SDL_TextureAccess access, int w, int h);
SDL_Texture* SDL_CreateTextureFromSurface(SDL_Renderer* renderer, SDL_Surface* surface);
void SDL_DestroyTexture(SDL_Texture* texture);
SDL_PropertiesID SDL_GetTextureProperties(SDL_Texture* texture);
bool SDL_GetTextureSize(SDL_Texture* texture, float* w, float* h);
bool SDL_UpdateTexture(SDL_Texture* texture, const SDL_Rect* area, const void* pixels, int pitch);
// The pixels are for writing: their old contents aren't promised, so fill the whole area. `pixels`
// points at the area's first pixel and rows are `pitch` bytes apart. The changes take effect at
// SDL_UnlockTexture.
bool SDL_LockTexture(SDL_Texture* texture, const SDL_Rect* area, void** pixels, int* pitch);
void SDL_UnlockTexture(SDL_Texture* texture);
// The values multiply the texture's colours: 255 leaves them as they are and 0 turns them black.
// They stay with the texture until set again.
bool SDL_SetTextureColorMod(SDL_Texture* texture, Uint8 r, Uint8 g, Uint8 b);
bool SDL_SetTextureAlphaMod(SDL_Texture* texture, Uint8 alpha);
bool SDL_SetTextureAlphaModFloat(SDL_Texture* texture, float alpha);
bool SDL_GetTextureAlphaModFloat(SDL_Texture* texture, float* alpha);
bool SDL_SetTextureBlendMode(SDL_Texture* texture, SDL_BlendMode mode);
bool SDL_GetTextureBlendMode(SDL_Texture* texture, SDL_BlendMode* mode);
bool SDL_SetTextureScaleMode(SDL_Texture* texture, SDL_ScaleMode mode);
bool SDL_GetTextureScaleMode(SDL_Texture* texture, SDL_ScaleMode* mode);

// Null goes back to the window. SDL 3 keeps viewport, clip, scale and logical presentation for
// each target, so they change with this call.
bool SDL_SetRenderTarget(SDL_Renderer* renderer, SDL_Texture* texture);
SDL_Texture* SDL_GetRenderTarget(SDL_Renderer* renderer);
bool SDL_SetRenderLogicalPresentation(SDL_Renderer* renderer, int w, int h, SDL_RendererLogicalPresentation mode);
bool SDL_GetRenderLogicalPresentation(SDL_Renderer* renderer, int* w, int* h, SDL_RendererLogicalPresentation* mode);
bool SDL_GetRenderLogicalPresentationRect(SDL_Renderer* renderer, SDL_FRect* area);
bool SDL_RenderCoordinatesFromWindow(SDL_Renderer* renderer, float window_x, float window_y, float* x, float* y);
bool SDL_RenderCoordinatesToWindow(SDL_Renderer* renderer, float x, float y, float* window_x, float* window_y);
// Rewrites the positions inside the event, so converting the same event twice gives wrong
// coordinates.
bool SDL_ConvertEventToRenderCoordinates(SDL_Renderer* renderer, SDL_Event* event);
// Moves the origin too: with an area at x = 100, drawing at 10 lands at 110. The clip rectangle is
// relative to this area, and null means the whole target.
bool SDL_SetRenderViewport(SDL_Renderer* renderer, const SDL_Rect* area);
bool SDL_GetRenderViewport(SDL_Renderer* renderer, SDL_Rect* area);
bool SDL_SetRenderClipRect(SDL_Renderer* renderer, const SDL_Rect* area);
bool SDL_GetRenderClipRect(SDL_Renderer* renderer, SDL_Rect* area);
bool SDL_RenderClipEnabled(SDL_Renderer* renderer);
bool SDL_SetRenderScale(SDL_Renderer* renderer, float x, float y);
bool SDL_GetRenderScale(SDL_Renderer* renderer, float* x, float* y);
bool SDL_SetRenderDrawColor(SDL_Renderer* renderer, Uint8 r, Uint8 g, Uint8 b, Uint8 a);
bool SDL_GetRenderDrawColor(SDL_Renderer* renderer, Uint8* r, Uint8* g, Uint8* b, Uint8* a);
bool SDL_SetRenderDrawColorFloat(SDL_Renderer* renderer, float r, float g, float b, float a);
bool SDL_GetRenderDrawColorFloat(SDL_Renderer* renderer, float* r, float* g, float* b, float* a);
bool SDL_SetRenderDrawBlendMode(SDL_Renderer* renderer, SDL_BlendMode mode);
bool SDL_GetRenderDrawBlendMode(SDL_Renderer* renderer, SDL_BlendMode* mode);
bool SDL_SetRenderTextureAddressMode(SDL_Renderer* renderer, SDL_TextureAddressMode u, SDL_TextureAddressMode v);
bool SDL_GetRenderTextureAddressMode(SDL_Renderer* renderer, SDL_TextureAddressMode* u, SDL_TextureAddressMode* v);
bool SDL_RenderClear(SDL_Renderer* renderer);
bool SDL_RenderPoint(SDL_Renderer* renderer, float x, float y);
bool SDL_RenderLine(SDL_Renderer* renderer, float x1, float y1, float x2, float y2);
bool SDL_RenderRect(SDL_Renderer* renderer, const SDL_FRect* area);
bool SDL_RenderFillRect(SDL_Renderer* renderer, const SDL_FRect* area);
// The tint comes from the texture's own colour and alpha, not from the draw colour. A null source
// takes the whole texture, and a null target fills the whole viewport.
bool SDL_RenderTexture(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect* source, const SDL_FRect* target);
// tex_coord is a fraction of the texture from 0 to 1, not a pixel. color holds floats, where SDL
// 2's vertex has bytes, so a vertex array can't be shared with it.
struct SDL_Vertex {
  SDL_FPoint position;
  SDL_FColor color;
  SDL_FPoint tex_coord;
};
// Three indices make a triangle, so a rectangle of four vertices needs six, such as 0, 1, 2, 0, 2,
// 3. Without indices, the vertices themselves are taken three at a time.
bool SDL_RenderGeometry(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_Vertex* vertices, int vertex_count,
                        const int* indices, int index_count);
// Strides are in bytes, so the three arrays can lie within one: for SDL_Vertex each is its 8 + 16
// + 8 = 32 bytes. index_bytes is the size of one index: 1, 2 or 4.
bool SDL_RenderGeometryRaw(SDL_Renderer* renderer, SDL_Texture* texture, const float* xy, int xy_stride,
                           const SDL_FColor* color, int color_stride, const float* uv, int uv_stride, int vertices,
                           const void* indices, int index_count, int index_bytes);
// The caller destroys the surface. Read before SDL_RenderPresent, since the contents of the back
// buffer aren't defined after it.
SDL_Surface* SDL_RenderReadPixels(SDL_Renderer* renderer, const SDL_Rect* area);
// Drawing calls are collected first. Flush before using the graphics library beneath directly, or
// the two come out in the wrong order.
bool SDL_FlushRenderer(SDL_Renderer* renderer);
bool SDL_RenderPresent(SDL_Renderer* renderer);

struct SDL_GLContextState;
using SDL_GLContext = SDL_GLContextState*;
SDL_GLContext SDL_GL_GetCurrentContext();
SDL_FunctionPointer SDL_GL_GetProcAddress(const char* name);

// ---- Audio -----------------------------------------------------------------------------------

enum SDL_AudioFormat : Uint32 {
  SDL_AUDIO_UNKNOWN = 0,
  // The low byte is the size in bits, 0x8000 marks signed and 0x100 floating-point samples:
  // SDL_AUDIO_F32LE is 0x8000 | 0x100 | 0x20 = 0x8120. The names without LE stand for the
  // machine's own order, set here to little-endian.
  SDL_AUDIO_U8 = 0x0008,
  SDL_AUDIO_S8 = 0x8008,
  SDL_AUDIO_S16LE = 0x8010,
  SDL_AUDIO_S32LE = 0x8020,
  SDL_AUDIO_F32LE = 0x8120,
  SDL_AUDIO_S16 = SDL_AUDIO_S16LE,
  SDL_AUDIO_S32 = SDL_AUDIO_S32LE,
  SDL_AUDIO_F32 = SDL_AUDIO_F32LE
};
constexpr int SDL_AUDIO_BITSIZE(SDL_AudioFormat format) { return int(Uint32(format) & 0xff); }
constexpr int SDL_AUDIO_BYTESIZE(SDL_AudioFormat format) { return SDL_AUDIO_BITSIZE(format) / 8; }
struct SDL_AudioSpec {
  SDL_AudioFormat format;
  int channels, freq;
};
// A frame is one sample for each channel. S16 in stereo takes 2 * 2 = 4 bytes, so a second at
// 48000 Hz is 192000 bytes. Keep buffers to whole frames, or the channels swap.
constexpr int SDL_AUDIO_FRAMESIZE(const SDL_AudioSpec& spec) { return SDL_AUDIO_BYTESIZE(spec.format) * spec.channels; }

using SDL_AudioDeviceID = Uint32;
// A request and not a real device: opening it returns another ID, which the later calls take.
inline constexpr SDL_AudioDeviceID SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK = 0xFFFFFFFFu;
struct SDL_AudioStream;
// `additional` is what is missing right now and `total` the whole request, both in bytes. SDL
// calls it on the audio thread with the stream locked, so put the data in quickly and don't wait
// for the main thread.
typedef void (*SDL_AudioStreamCallback)(void* user, SDL_AudioStream* stream, int additional, int total);
// The length is in bytes although the buffer holds floats: 4096 bytes in stereo are 4096 / (4 * 2)
// = 512 frames. Changes are made in place on the mixed sound.
typedef void (*SDL_AudioPostmixCallback)(void* user, const SDL_AudioSpec* spec, float* buffer, int bytes);

int SDL_GetNumAudioDrivers();
const char* SDL_GetAudioDriver(int index);
const char* SDL_GetCurrentAudioDriver();
SDL_AudioDeviceID SDL_OpenAudioDevice(SDL_AudioDeviceID device, const SDL_AudioSpec* spec);
void SDL_CloseAudioDevice(SDL_AudioDeviceID device);
bool SDL_PauseAudioDevice(SDL_AudioDeviceID device);
bool SDL_ResumeAudioDevice(SDL_AudioDeviceID device);
bool SDL_AudioDevicePaused(SDL_AudioDeviceID device);
bool SDL_GetAudioDeviceFormat(SDL_AudioDeviceID device, SDL_AudioSpec* spec, int* sample_frames);
const char* SDL_GetAudioDeviceName(SDL_AudioDeviceID device);
bool SDL_SetAudioPostmixCallback(SDL_AudioDeviceID device, SDL_AudioPostmixCallback callback, void* user);
// In SDL 3 the device starts paused, so nothing is heard until SDL_ResumeAudioStreamDevice.
// Destroying the stream closes the device as well.
SDL_AudioStream* SDL_OpenAudioDeviceStream(SDL_AudioDeviceID device, const SDL_AudioSpec* spec,
                                           SDL_AudioStreamCallback callback, void* user);
SDL_AudioStream* SDL_CreateAudioStream(const SDL_AudioSpec* from, const SDL_AudioSpec* to);
void SDL_DestroyAudioStream(SDL_AudioStream* stream);
bool SDL_BindAudioStream(SDL_AudioDeviceID device, SDL_AudioStream* stream);
void SDL_UnbindAudioStream(SDL_AudioStream* stream);
SDL_AudioDeviceID SDL_GetAudioStreamDevice(SDL_AudioStream* stream);
bool SDL_SetAudioStreamGetCallback(SDL_AudioStream* stream, SDL_AudioStreamCallback callback, void* user);
bool SDL_GetAudioStreamFormat(SDL_AudioStream* stream, SDL_AudioSpec* from, SDL_AudioSpec* to);
// Null for one of the two formats leaves that side as it is, so the source can change between
// sounds without touching the output.
bool SDL_SetAudioStreamFormat(SDL_AudioStream* stream, const SDL_AudioSpec* from, const SDL_AudioSpec* to);
bool SDL_SetAudioStreamGain(SDL_AudioStream* stream, float gain);
float SDL_GetAudioStreamGain(SDL_AudioStream* stream);
bool SDL_PutAudioStreamData(SDL_AudioStream* stream, const void* data, int bytes);
// Returns the bytes actually read, which can be fewer than asked for, or -1 on failure.
int SDL_GetAudioStreamData(SDL_AudioStream* stream, void* data, int bytes);
// Counts bytes after conversion, whereas SDL_GetAudioStreamQueued counts those put in and not yet
// converted. A second of S16 mono at 22050 Hz is 44100 bytes queued, but 352800 available as F32
// stereo at 44100 Hz.
int SDL_GetAudioStreamAvailable(SDL_AudioStream* stream);
int SDL_GetAudioStreamQueued(SDL_AudioStream* stream);
// The stream holds back some samples at the end to resample them with what follows. Flush after
// the last data, or a short sound loses its tail; SDL_ClearAudioStream throws the data away
// instead.
bool SDL_FlushAudioStream(SDL_AudioStream* stream);
bool SDL_ClearAudioStream(SDL_AudioStream* stream);
// Keeps the stream's callback from running, so state shared with it can be changed. Hold it
// briefly, since playback waits meanwhile.
bool SDL_LockAudioStream(SDL_AudioStream* stream);
bool SDL_UnlockAudioStream(SDL_AudioStream* stream);
bool SDL_PauseAudioStreamDevice(SDL_AudioStream* stream);
bool SDL_ResumeAudioStreamDevice(SDL_AudioStream* stream);
bool SDL_AudioStreamDevicePaused(SDL_AudioStream* stream);
// With `close` true the stream is closed even if loading fails, so don't close it again. The
// samples are released with SDL_free.
bool SDL_LoadWAV_IO(SDL_IOStream* stream, bool close, SDL_AudioSpec* spec, Uint8** samples, Uint32* bytes);
