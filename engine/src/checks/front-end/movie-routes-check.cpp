/*
 * Plays five movie roles on a muted native window and checks each playback as it is reported. The
 * check registers itself as the session's movie watcher: begins starts the clock and may queue an
 * Escape, and played judges the result and counts it. run then compares that count and the last
 * role with what it asked for. Two roles are started by buttons of the main menu and three
 * directly, and one is replayed to be skipped.
 */
#include "checks/front-end/movie-routes-check.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/program/frame.h"
#include "app/screens/campaign/glamour.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/movies.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/front-end/screen-driver.h"
#include "checks/synthetic-clicks.h"
#include "media/intro-player.h"

namespace zq::app {
namespace {

class MovieRoutesCheck final : MovieWatcher, ScreenDriver {
 public:
  explicit MovieRoutesCheck(Runtime& program) : ScreenDriver(program, "movie routes check") {
    // The session keeps this bare address, which is why the object cannot be copied and must
    // withdraw itself when it ends.
    frontend_session(runtime).movie_watcher = this;
  }
  MovieRoutesCheck(const MovieRoutesCheck&) = delete;
  MovieRoutesCheck& operator=(const MovieRoutesCheck&) = delete;
  ~MovieRoutesCheck() override { frontend_session(runtime).movie_watcher = nullptr; }

  void run();

 private:
  void begins() override;
  void played(std::string_view name, const std::filesystem::path& file, const media::MovieInfo& movie,
              const media::PlaybackResult& result, bool muted) override;
  // Compares file names as the current mod profile resolves them, so a profile that replaces a
  // role's file is still matched.
  bool last_was(const char* role) const { return last_file_ == movie_file_of(runtime.options.mod_profile.get(), role); }
  void play_by_button(const char* button, const char* role);

  i32 plays_ = 0;
  std::string last_file_;
  bool escape_next_ = false, last_skipped_ = false;
  u64 started_ = 0;  // nanoseconds
};

void MovieRoutesCheck::begins() {
  if (escape_next_) {
    // The key waits in the event queue before playback starts, so the player meets it while the
    // movie runs.
    SDL_Event escape = check_key_event(runtime, SDLK_ESCAPE);
    require(SDL_PushEvent(&escape), "Escape enqueue failed");
  }
  // The clock starts last, so the time spent on the event does not count as playing time.
  started_ = SDL_GetTicksNS();
}

// Prints the figures before judging them, so a failing playback leaves them in the output. The
// counters change only after the requirement has held.
void MovieRoutesCheck::played(std::string_view name, const std::filesystem::path& file, const media::MovieInfo& movie,
                              const media::PlaybackResult& result, bool muted) {
  constexpr f64 early = 0.15;  // seconds by which a movie may end too soon
  const f64 seconds = static_cast<f64>(SDL_GetTicksNS() - started_) / 1e9;
  SDL_Point window{}, pixels{}, logical{};
  SDL_RendererLogicalPresentation mode = SDL_LOGICAL_PRESENTATION_DISABLED;
  SDL_GetWindowSize(runtime.sdl.window, &window.x, &window.y);
  SDL_GetRenderOutputSize(runtime.sdl.renderer, &pixels.x, &pixels.y);
  SDL_GetRenderLogicalPresentation(runtime.sdl.renderer, &logical.x, &logical.y, &mode);
  std::puts(joined("movie routes playback: role=", name, " source=", file, " video=", movie.width, 'x', movie.height,
                   " rate=", movie.frame_rate, " frames=", result.frames_presented, '/', movie.frames,
                   " seconds=", seconds, " window=", window.x, 'x', window.y, " pixels=", pixels.x, 'x', pixels.y,
                   " logical=", logical.x, 'x', logical.y, " logical_mode=", static_cast<i32>(mode), " muted=", muted,
                   " skipped=", result.skipped)
                .c_str());
  // A movie without size, rate or frames fails here, which also keeps the division below from
  // meeting a rate of 0.
  const bool shown = result.error.empty() && movie.width && movie.height && movie.frame_rate > 0 && movie.frames &&
                     window.x > 0 && window.y > 0 && pixels.x > 0 && pixels.y > 0;
  // The last frame is due after all the others. With 300 frames at 15 a second that is 299 / 15,
  // or about 19.93 seconds, so a playback of about 19.78 seconds or more is long enough.
  const bool whole = shown && result.frames_presented == movie.frames &&
                     seconds + early >= static_cast<f64>(movie.frames - 1) / movie.frame_rate;
  // The exchange compares the skip with what was asked for and clears the request at once, so the
  // next movie is expected to play whole. A movie nobody asked to skip must not report a skip.
  require(shown && muted && result.skipped == std::exchange(escape_next_, false) && (result.skipped || whole),
          "incomplete or non-natural playback");
  ++plays_;
  last_file_ = name;
  last_skipped_ = result.skipped;
}

// Clicks the button, lets the program run until the movie has been reported, and requires that it
// was the right one and that the main menu is back.
void MovieRoutesCheck::play_by_button(const char* button, const char* role) {
  const i32 before = plays_;
  exercise_click(runtime, button);
  // Gives the click at most eight ticks to start the movie and stops as soon as one has been
  // counted.
  for (i32 frames = 0; frames < 8 && plays_ == before; ++frames) idle_tick(runtime);
  run_frontend_states(runtime);
  require(plays_ == before + 1, "manual button must play exactly one role");
  require(last_was(role), "manual role binding differs");
  // The screen and the state behind it are separate values, so both must be back at the main menu.
  require(runtime.state.screen == Screen::main_menu &&
              frontend_session(runtime).state.state == ui::frontend_state::at::main_menu,
          "manual playback did not return to the main menu");
  rebuild_surface(runtime);
  tell(joined("manual ", button, " returned to main menu"));
}

void MovieRoutesCheck::run() {
  const Options& options = runtime.options;
  require(options.mute && !options.headless_check && !options.windowless_control, "requires a muted native window");
  // A limit on frames would end the run before the movies could play in their own time.
  require(!options.frames, "requires complete natural-rate startup playback");
  require(runtime.sdl.window && runtime.sdl.renderer && offers_movies(), "requires the complete movie pack");
  load(runtime, Screen::main_menu);
  play_by_button("INTRO", "2.zrb");
  play_by_button("Credits", "5.zrb");
  // These roles are played directly, without a button, and must leave the screen as it was.
  for (const char* role : {"1.zrb", "3.zrb", "4.zrb"}) {
    const i32 before = plays_;
    play_movie(runtime, role);
    require(plays_ == before + 1, "role playback was not received");
    require(last_was(role), "role binding differs");
    require_screen(Screen::main_menu, "role fixture changed the frontend screen");
  }
  // Must be set before the click, because begins reads it when the movie starts.
  escape_next_ = true;
  play_by_button("INTRO", "2.zrb");
  require(last_skipped_, "constructed Escape did not skip the manual replay");
  tell("complete five-role natural-rate muted playback and manual skip return passed");
  tell("earned coalition and dominion ending routes remain unverified");
}

}  // namespace

void check_movie_routes(Runtime& runtime) { MovieRoutesCheck{runtime}.run(); }

}  // namespace zq::app
