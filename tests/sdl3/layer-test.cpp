// What the engine relies on in SDL, on every video driver and renderer that works without a screen.
#include <SDL3/SDL.h>
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <cstring>
#include <fstream>
#include <thread>
#include <vector>

#include "support/places.h"

namespace {

// Both names go to SDL as they are, one as the video driver hint and the other to
// SDL_CreateRenderer.
struct Screen {
  const char* video;
  const char* renderer;
};
// The first entry, which needs neither a display nor OpenGL, also serves alone in tests that do
// not depend on the driver.
const Screen screens[] = {{"dummy", "software"}, {"offscreen", "software"}, {"offscreen", "opengl"}};

// A window of 640 x 480 with its renderer, or none where the machine has no such renderer.
class Window {
 public:
  explicit Window(const Screen& screen) {
    // The driver is chosen during SDL_Init, so the hint has to come first, and the override
    // priority lets it win over the environment. If a step fails, the pointers not yet set stay
    // null and the tests look at renderer to see whether to go on.
    SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, screen.video, SDL_HINT_OVERRIDE);
    if (!SDL_Init(SDL_INIT_VIDEO)) return;
    window = SDL_CreateWindow("test", 640, 480, 0);
    if (window) renderer = SDL_CreateRenderer(window, screen.renderer);
  }
  ~Window() {
    // The renderer draws into the window and so goes first. SDL_Quit ends the whole library, which
    // lets the next Window start with another driver but also means that two must not live at
    // once.
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    SDL_Quit();
  }
  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;
};

// Gives 0xRRGGBB whatever the surface's own format, so that colours can be compared as one number.
Uint32 pixel(SDL_Surface* picture, int x, int y) {
  Uint8 r = 0, g = 0, b = 0;
  SDL_ReadSurfacePixel(picture, x, y, &r, &g, &b, nullptr);
  return Uint32(r) << 16 | Uint32(g) << 8 | b;
}

// The box of all pixels that are not black.
SDL_Rect lit(SDL_Renderer* renderer) {
  // Without a rectangle this reads the current viewport, so under a logical presentation the
  // positions count from the presented area and not from the window's corner.
  SDL_Surface* picture = SDL_RenderReadPixels(renderer, nullptr);
  if (!picture) return {};
  // The edges start out the wrong way round, so that the first lit pixel sets all four. A wholly
  // black picture of 640 x 480 therefore gives {640, 480, -640, -480}, which no expected box
  // equals.
  int x0 = picture->w, y0 = picture->h, x1 = -1, y1 = -1;
  for (int y = 0; y < picture->h; ++y)
    for (int x = 0; x < picture->w; ++x)
      if (static_cast<const Uint32*>(picture->pixels)[y * (picture->pitch / 4) + x] & 0xffffff) {
        x0 = std::min(x0, x), y0 = std::min(y0, y), x1 = std::max(x1, x), y1 = std::max(y1, y);
      }
  SDL_DestroySurface(picture);
  return {x0, y0, x1 - x0 + 1, y1 - y0 + 1};
}

// Leaves white as the drawing colour, so a shape filled next is what lit() finds on the black
// ground.
void clear(SDL_Renderer* renderer) {
  SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255);
  SDL_RenderClear(renderer);
  SDL_SetRenderDrawColor(renderer, 255, 255, 255, 255);
}

}  // namespace

// A program without a window asks, too, when it runs out of memory.
TEST(Sdl, NoWindowHoldsThePointerWithoutVideo) {
  // This holds only if the tests before it have shut the video down again.
  ASSERT_FALSE(SDL_WasInit(SDL_INIT_VIDEO));
  EXPECT_EQ(SDL_GetGrabbedWindow(), nullptr);
}

TEST(Sdl, KnowsTheOldNameOfTheVideoDriver) {
  // A hint set earlier or the variable's new name would answer in place of the old name, so both
  // are removed first.
  SDL_ResetHint(SDL_HINT_VIDEO_DRIVER);
  unsetenv("SDL_VIDEO_DRIVER");
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  EXPECT_STREQ(SDL_GetHint(SDL_HINT_VIDEO_DRIVER), "dummy");
  // A hint set by the program at normal priority wins over the variable's old name.
  SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "offscreen");
  EXPECT_STREQ(SDL_GetHint(SDL_HINT_VIDEO_DRIVER), "offscreen");
  SDL_ResetHint(SDL_HINT_VIDEO_DRIVER);
  unsetenv("SDL_VIDEODRIVER");
}

TEST(Sdl, LogicalPresentationPutsThingsWhereTheQueriesSay) {
  // The picture is 320 x 200. Letterbox in 640 x 480 scales by min(2, 2.4) = 2, giving 640 x 400
  // with bars of 40; in 800 x 500 both factors are 2.5 and no bars remain. Integer scale stays at
  // 2 there and leaves (800 - 640) / 2 = 80 and (500 - 400) / 2 = 50 at the sides.
  const struct {
    SDL_RendererLogicalPresentation mode;
    SDL_FRect area;          // in the window of 640 x 480
    SDL_FRect area_resized;  // in one of 800 x 500
  } cases[] = {
      {SDL_LOGICAL_PRESENTATION_STRETCH, {0, 0, 640, 480}, {0, 0, 800, 500}},
      {SDL_LOGICAL_PRESENTATION_LETTERBOX, {0, 40, 640, 400}, {0, 0, 800, 500}},
      {SDL_LOGICAL_PRESENTATION_INTEGER_SCALE, {0, 40, 640, 400}, {80, 50, 640, 400}},
  };
  for (const Screen& screen : screens) {
    Window w{screen};
    if (!w.renderer) continue;
    for (const auto& c : cases) {
      // The case before left the window at 800 x 500.
      SDL_SetWindowSize(w.window, 640, 480);
      SDL_SyncWindow(w.window);
      SDL_SetRenderLogicalPresentation(w.renderer, 320, 200, c.mode);
      // The first pass ends by resizing the window for the second. The presentation is not set
      // again in between, so the second pass shows that it follows the window by itself.
      for (const SDL_FRect& area : {c.area, c.area_resized}) {
        SDL_FRect found;
        SDL_GetRenderLogicalPresentationRect(w.renderer, &found);
        // Comparing the bytes asks for exactly these floats, with no tolerance.
        EXPECT_EQ(std::memcmp(&found, &area, sizeof area), 0)
            << screen.renderer << " mode " << c.mode << ": " << found.x << ' ' << found.y << ' ' << found.w << ' '
            << found.h;
        clear(w.renderer);
        // The box starts at a quarter of the picture both ways and is an eighth of it wide, so it
        // must appear 640 / 8 = 80 or 800 / 8 = 100 pixels wide.
        const SDL_FRect box{80, 50, 40, 20};
        SDL_RenderFillRect(w.renderer, &box);
        const SDL_Rect seen = lit(w.renderer);  // relative to the presented area
        float x = 0, y = 0;
        SDL_RenderCoordinatesToWindow(w.renderer, 80, 50, &x, &y);
        // The window coordinate includes the bars and the seen one does not, hence the sum. With
        // integer scale in 800 x 500 the box is seen at 80 * 2 = 160, and 160 + 80 = 240 in the
        // window.
        EXPECT_EQ(seen.x + int(area.x), int(x)) << screen.renderer << " mode " << c.mode;
        EXPECT_EQ(seen.y + int(area.y), int(y)) << screen.renderer << " mode " << c.mode;
        EXPECT_EQ(seen.w, int(area.w) / 8) << screen.renderer << " mode " << c.mode;
        SDL_SetWindowSize(w.window, 800, 500);
        SDL_SyncWindow(w.window);
      }
    }
  }
}

TEST(Sdl, AFittedPictureReachesTheWindowsEdges) {
  Window w{screens[0]};
  ASSERT_TRUE(w.renderer);
  // A 4:3 picture as wide as the window would be 1200 high, so at none of these heights does the
  // width limit it more than the height.
  for (const int height : {1000, 1080, 1100, 1200}) {
    SDL_SetWindowSize(w.window, 1600, height);
    SDL_SyncWindow(w.window);
    SDL_SetRenderLogicalPresentation(w.renderer, 640, 480, SDL_LOGICAL_PRESENTATION_LETTERBOX);
    SDL_FRect found;
    SDL_GetRenderLogicalPresentationRect(w.renderer, &found);
    // The cast cuts off the fraction, so a rounding error that gave 999.99 in place of 1000 would
    // leave a dark line and fail here.
    EXPECT_EQ(int(found.h), height);
  }
}

TEST(Sdl, TargetsKeepTheirPicturesAndTheWindowItsOwn) {
  for (const Screen& screen : screens) {
    Window w{screen};
    if (!w.renderer) continue;
    clear(w.renderer);
    // The texture belongs to the renderer and is freed along with it at the end of each round.
    SDL_Texture* target = SDL_CreateTexture(w.renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET, 64, 64);
    ASSERT_TRUE(SDL_SetRenderTarget(w.renderer, target));
    SDL_SetRenderDrawColor(w.renderer, 200, 100, 50, 255);
    SDL_RenderClear(w.renderer);
    int width = 0;
    SDL_GetRenderOutputSize(w.renderer, &width, nullptr);
    EXPECT_EQ(width, 640) << "the window's size, whatever the target";
    ASSERT_TRUE(SDL_SetRenderTarget(w.renderer, nullptr));
    // The texture is drawn at its own size of 64 x 64, so its corner lies at exactly (100, 60) and
    // the pixel to the left must still be the window's black.
    const SDL_FRect place{100, 60, 64, 64};
    SDL_RenderTexture(w.renderer, target, nullptr, &place);
    SDL_Surface* picture = SDL_RenderReadPixels(w.renderer, nullptr);
    ASSERT_NE(picture, nullptr) << SDL_GetError();
    // 200, 100 and 50 are C8, 64 and 32 in hexadecimal.
    EXPECT_EQ(pixel(picture, 100, 60), 0xC86432u) << screen.video << ' ' << screen.renderer;
    EXPECT_EQ(pixel(picture, 99, 60), 0u);
    SDL_DestroySurface(picture);
    EXPECT_TRUE(SDL_RenderPresent(w.renderer));
  }
}

TEST(Sdl, EventsArePushedWatchedAndWakeWaiters) {
  Window w{screens[0]};
  // A lambda that serves as a C callback cannot capture, so the counter is static, and it is set
  // to 0 for the case that the test is repeated. It is atomic because the watch runs on the thread
  // that pushes the event.
  static std::atomic<int> watched;
  watched = 0;
  const auto watch = [](void*, SDL_Event* event) {
    if (event->type == SDL_EVENT_FINGER_DOWN) ++watched;
    return true;
  };
  SDL_AddEventWatch(watch, nullptr);
  // The window's own events must be out of the queue, or one of them would end the wait below.
  SDL_SyncWindow(w.window);
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  std::thread other([] {
    // The delay gives the main thread time to be waiting already when the event is pushed.
    SDL_Delay(30);
    SDL_Event event{};
    event.type = SDL_EVENT_FINGER_DOWN;
    event.tfinger.touchID = 77;
    event.tfinger.pressure = 0.5f;
    SDL_PushEvent(&event);
  });
  SDL_Event event{};
  const Uint64 start = SDL_GetTicks();
  // The timeout is far longer than the 30 ms needed, so a slow machine does not fail; the later
  // limit of 100 seconds still tells being woken from running out of time.
  ASSERT_TRUE(SDL_WaitEventTimeout(&event, 200'000));
  other.join();
  EXPECT_LT(SDL_GetTicks() - start, 100'000u);
  EXPECT_EQ(event.type, Uint32(SDL_EVENT_FINGER_DOWN));
  EXPECT_EQ(event.tfinger.touchID, 77u);
  EXPECT_EQ(event.tfinger.pressure, 0.5f);
  EXPECT_EQ(watched, 1);
  SDL_RemoveEventWatch(watch, nullptr);
  // The queue has to be empty again: the one push must not arrive twice.
  EXPECT_FALSE(SDL_WaitEventTimeout(&event, 5));
}

// A program that is busy for a while still tells a tap from a long press.
TEST(Sdl, AFingerIsDatedByWhenItMovedAndNotByWhenTheProgramLooks) {
  // This follows the layout of a finger event in SDL 2, with its timestamp of 32 bits in
  // milliseconds. The rest makes it longer than a whole SDL 2 event, which the push may copy in
  // full.
  struct OlderFinger {
    Uint32 type, timestamp = 0;
    Sint64 touch = 1, finger = 1;
    float x = 0.5f, y = 0.5f, dx = 0, dy = 0, pressure = 1;
    Uint32 window = 0;
    Uint8 rest[64]{};
  };
  // RTLD_NOLOAD gives a handle only if SDL 2 is already in the process, which is so when SDL 3's
  // functions are provided on top of it. Its SDL_PushEvent must be looked up through this handle,
  // since the plain name means SDL 3's.
  void* older = dlopen("libSDL2-2.0.so.0", RTLD_LAZY | RTLD_NOLOAD);
  if (!older) GTEST_SKIP() << "SDL 3 itself is here";
  const auto push = reinterpret_cast<int (*)(void*)>(dlsym(older, "SDL_PushEvent"));
  const Window w{screens[0]};
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  // Nothing is polled between the two pushes or after them, so dates taken at polling time would
  // lie almost together and close to now.
  for (const Uint32 type : {0x700, 0x701}) {  // down and up
    OlderFinger finger{.type = type};
    ASSERT_EQ(push(&finger), 1);
    SDL_Delay(60);
  }
  std::vector<Uint64> times;
  for (SDL_Event event; SDL_PollEvent(&event);)
    if (event.type == SDL_EVENT_FINGER_DOWN || event.type == SDL_EVENT_FINGER_UP)
      times.push_back(event.common.timestamp);
  ASSERT_EQ(times.size(), 2u);
  // SDL 3 dates events in nanoseconds: 60 ms less 5 ms for SDL 2's coarser clock. The next check
  // asks for the same distance between the second event and the present.
  EXPECT_GE(times[1] - times[0], 55'000'000u);
  EXPECT_GE(SDL_GetTicksNS() - times[1], 55'000'000u);
  dlclose(older);
}

TEST(Sdl, FullScreenGivesItsEventsAndTheSizeComesBack) {
  for (const Screen& screen : screens) {
    Window w{screen};
    if (!w.renderer) continue;
    // Events from the window's creation are cleared away, so those found below come from the
    // switch. SDL_HasEvent looks at the queue without taking anything out.
    SDL_SyncWindow(w.window);
    SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
    SDL_SetWindowFullscreen(w.window, true);
    SDL_SyncWindow(w.window);
    EXPECT_TRUE(SDL_HasEvent(SDL_EVENT_WINDOW_ENTER_FULLSCREEN));
    SDL_SetWindowFullscreen(w.window, false);
    SDL_SyncWindow(w.window);
    EXPECT_TRUE(SDL_HasEvent(SDL_EVENT_WINDOW_LEAVE_FULLSCREEN));
    int width = 0, height = 0;
    SDL_GetWindowSize(w.window, &width, &height);
    EXPECT_EQ(width, 640) << screen.video;
    EXPECT_EQ(height, 480) << screen.video;
  }
}

TEST(Sdl, StreamsOfDifferentFormatsSumUp) {
  zq::test::TemporaryFolder folder;
  const std::string file = (folder / "sound.raw").string();
  // The disk driver writes the mixed sound to a file. These hints must be set before the audio
  // starts, and the timescale of 0.1 shortens the waits between blocks to a tenth, so that a short
  // delay yields many samples.
  SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
  SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, file.c_str(), SDL_HINT_OVERRIDE);
  SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_TIMESCALE, "0.1", SDL_HINT_OVERRIDE);
  ASSERT_TRUE(SDL_Init(SDL_INIT_AUDIO)) << SDL_GetError();
  // Fills each request with one constant level. The stream's source format decides between floats
  // and 16-bit integers, where 0.5 becomes 16384; a level of 1 would not fit.
  const auto level = [](void* value, SDL_AudioStream* stream, int bytes, int) {
    SDL_AudioSpec from;
    SDL_GetAudioStreamFormat(stream, &from, nullptr);
    if (from.format == SDL_AUDIO_F32LE) {
      const std::vector<float> data(std::size_t(bytes) / 4, *static_cast<float*>(value));
      SDL_PutAudioStreamData(stream, data.data(), int(data.size() * 4));
    } else {
      const std::vector<Sint16> data(std::size_t(bytes) / 2, Sint16(*static_cast<float*>(value) * 32768));
      SDL_PutAudioStreamData(stream, data.data(), int(data.size() * 2));
    }
  };
  float quarter = 0.25f, half = 0.5f, paused = 0.125f;
  // The second format differs from the first in sample type, channels and rate, so all three have
  // to be converted before the streams can be summed.
  const SDL_AudioSpec a{SDL_AUDIO_F32LE, 2, 48000}, b{SDL_AUDIO_S16LE, 1, 22050};
  SDL_AudioStream* first = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &a, level, &quarter);
  SDL_AudioStream* second = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &b, level, &half);
  // A stream opened this way starts paused, and this one is never resumed. If it played all the
  // same, the sum would be 0.875 and not 0.75.
  SDL_AudioStream* third = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &b, level, &paused);
  ASSERT_TRUE(first && second && third) << SDL_GetError();
  SDL_ResumeAudioStreamDevice(first);
  SDL_ResumeAudioStreamDevice(second);
  SDL_Delay(150);
  // Closing the audio ends the callbacks and completes the file before it is read.
  SDL_QuitSubSystem(SDL_INIT_AUDIO);
  SDL_Quit();
  std::ifstream stream{file, std::ios::binary};
  const std::string bytes{std::istreambuf_iterator<char>(stream), {}};
  std::vector<float> samples(bytes.size() / 4);
  std::memcpy(samples.data(), bytes.data(), samples.size() * 4);
  // Without enough samples the count below could pass on next to nothing.
  ASSERT_GT(samples.size(), 8192u);
  int off = 0;
  // The first half is left out, since the streams start one after the other. After that each
  // sample must be 0.25 + 0.5, give or take what the conversion costs.
  for (std::size_t i = samples.size() / 2; i < samples.size(); ++i) off += std::abs(samples[i] - 0.75f) > 0.01f;
  EXPECT_EQ(off, 0) << "of " << samples.size() / 2;
}

TEST(Sdl, ProcessesReadEndEarlyOrDoNotExist) {
  // Three megabytes are far more than a pipe holds, so the write can finish only if the other
  // process reads.
  const std::string data(3 << 20, 'x');
  const struct {
    const char* command;
    bool all_written;
    int exit_code;
  } cases[] = {{"cat >/dev/null; exit 3", true, 3}, {"exit 0", false, 0}};
  for (const auto& c : cases) {
    const char* arguments[] = {"sh", "-c", c.command, nullptr};
    const SDL_PropertiesID properties = SDL_CreateProperties();
    SDL_SetPointerProperty(properties, SDL_PROP_PROCESS_CREATE_ARGS_POINTER, arguments);
    SDL_SetNumberProperty(properties, SDL_PROP_PROCESS_CREATE_STDIN_NUMBER, SDL_PROCESS_STDIO_APP);
    SDL_Process* process = SDL_CreateProcessWithProperties(properties);
    SDL_DestroyProperties(properties);
    ASSERT_NE(process, nullptr) << SDL_GetError();
    EXPECT_EQ(SDL_WriteIO(SDL_GetProcessInput(process), data.data(), data.size()) == data.size(), c.all_written);
    // cat ends when its input is closed; without this the wait below would never return.
    SDL_CloseIO(SDL_GetProcessInput(process));
    int exit_code = -1;
    EXPECT_TRUE(SDL_WaitProcess(process, true, &exit_code));
    EXPECT_EQ(exit_code, c.exit_code) << c.command;
    SDL_DestroyProcess(process);
  }
  const char* missing[] = {"/no/such/program", nullptr};
  EXPECT_EQ(SDL_CreateProcess(missing, false), nullptr);
  // The failure is known when the process is created, with the system's own text, and not only
  // later as an exit code.
  EXPECT_STREQ(SDL_GetError(), "No such file or directory");
}

TEST(Sdl, WithoutAProgramForThemNoAddressIsOpened) {
  // A copy is taken, because setenv may invalidate the pointer that getenv returned. The old value
  // goes back at the end for the tests that follow.
  const std::string path = std::getenv("PATH");
  setenv("PATH", "/nix", 1);
  EXPECT_FALSE(SDL_OpenURL("file:///tmp"));
  setenv("PATH", path.c_str(), 1);
}

TEST(Sdl, AVirtualPadReportsAllItsParts) {
  ASSERT_TRUE(SDL_Init(SDL_INIT_GAMEPAD | SDL_INIT_EVENTS));
  SDL_VirtualJoystickDesc description;
  // Clears the description and records its size, which SDL checks, so it has to come before the
  // fields are filled in.
  SDL_INIT_INTERFACE(&description);
  // The first touchpad takes two fingers and the second one.
  const SDL_VirtualJoystickTouchpadDesc touchpads[] = {{2, {}}, {1, {}}};
  const SDL_VirtualJoystickSensorDesc sensors[] = {{SDL_SENSOR_GYRO, 250}};
  static int rumbles = 0;
  description.type = SDL_JOYSTICK_TYPE_GAMEPAD;
  description.naxes = SDL_GAMEPAD_AXIS_COUNT;
  description.nbuttons = SDL_GAMEPAD_BUTTON_COUNT;
  description.ntouchpads = 2;
  description.touchpads = touchpads;
  description.nsensors = 1;
  description.sensors = sensors;
  description.Rumble = [](void*, Uint16, Uint16) { return ++rumbles > 0; };
  const SDL_JoystickID id = SDL_AttachVirtualJoystick(&description);
  ASSERT_NE(id, 0u);
  // The joystick handle is used to move the parts and the gamepad handle to see what a program
  // would see.
  SDL_Joystick* stick = SDL_OpenJoystick(id);
  SDL_Gamepad* pad = SDL_OpenGamepad(id);
  SDL_PumpEvents();
  EXPECT_TRUE(SDL_HasEvent(SDL_EVENT_GAMEPAD_ADDED));
  // From here on each change must bring its event at the next poll, so nothing may be left over
  // from attaching the pad.
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  // A gamepad's trigger runs from 0 to 32767, while a joystick axis has its lowest value at
  // -32768; rest must read as 0 and not as half pulled.
  EXPECT_EQ(SDL_GetGamepadAxis(pad, SDL_GAMEPAD_AXIS_LEFT_TRIGGER), 0) << "at rest";
  SDL_Event event;
  for (int button = 0; button < SDL_GAMEPAD_BUTTON_COUNT; ++button) {
    SDL_SetJoystickVirtualButton(stick, button, true);
    ASSERT_TRUE(SDL_PollEvent(&event)) << button;
    EXPECT_EQ(event.type, Uint32(SDL_EVENT_GAMEPAD_BUTTON_DOWN));
    EXPECT_EQ(event.gbutton.button, button);
  }
  SDL_SetJoystickVirtualAxis(stick, SDL_GAMEPAD_AXIS_RIGHT_TRIGGER, 32767);
  ASSERT_TRUE(SDL_PollEvent(&event));
  // The value passes through the rescaling from axis to trigger, hence the tolerance of 1.
  EXPECT_NEAR(event.gaxis.value, 32767, 1);
  // This is finger 0 on the second touchpad.
  SDL_SetJoystickVirtualTouchpad(stick, 1, 0, true, 0.25f, 0.75f, 1);
  ASSERT_TRUE(SDL_PollEvent(&event));
  EXPECT_EQ(event.type, Uint32(SDL_EVENT_GAMEPAD_TOUCHPAD_DOWN));
  EXPECT_EQ(event.gtouchpad.y, 0.75f);
  const float turn[3] = {1, 2, 3};
  // A sensor sends nothing until it is enabled, so the same data is sent once before that and once
  // after.
  SDL_SendJoystickVirtualSensorData(stick, SDL_SENSOR_GYRO, 5, turn, 3);
  EXPECT_FALSE(SDL_PollEvent(&event)) << "the sensor is switched off";
  SDL_SetGamepadSensorEnabled(pad, SDL_SENSOR_GYRO, true);
  SDL_SendJoystickVirtualSensorData(stick, SDL_SENSOR_GYRO, 5, turn, 3);
  ASSERT_TRUE(SDL_PollEvent(&event));
  EXPECT_EQ(event.gsensor.data[2], 3.0f);
  EXPECT_TRUE(SDL_RumbleGamepad(pad, 1, 1, 10));
  EXPECT_EQ(rumbles, 1);
  EXPECT_TRUE(SDL_DetachVirtualJoystick(id));
  SDL_Quit();
}
