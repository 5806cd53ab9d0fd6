// The settings reach the pace of frames, the renderer and the graphics card.
#include "app/core/options/options.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/settings/next-game.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "checks/headless/headless-match.h"
#include "platform/graphics/render-probe.h"

namespace zq::app {
namespace {

using render_policy::FunctionTestState;
using settings::EngineSettings;
using settings::HardwareAcceleration;
using settings::Lock;
using settings::Setting;

// Sets a rate through the driver and reads back the limit that frames are really paced by, not the
// stored setting. A run started with --max-fps is left out, because the option would hold the
// limit whatever the setting says.
void frame_rate(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  if (runtime.options.max_fps_given) return;
  const auto limit_with = [&](i32 rate) {
    driver.set(&EngineSettings::max_fps, rate);
    return frame_stats_notes(runtime).limit;
  };
  driver.require(limit_with(60) == 60, "the maximum frame rate did not take effect");
  driver.require(limit_with(30) == 30, "the lowest maximum frame rate did not take effect");
  {
    // The flag stands for this block alone. The option's 90 must win over the setting's 120, and
    // the row must say why it is locked. The 90 stays in the options afterwards, but with the flag
    // gone the last call has to read 120 again.
    const base::ScopedValue given{runtime.options.max_fps_given, true};
    runtime.options.max_fps = 90;
    driver.require(limit_with(120) == 90, "the setting changed the frame rate --max-fps gave");
    driver.require(engine_settings_locks(runtime).max_fps_lock == Lock::set_on_command_line,
                   "--max-fps does not lock the maximum frame rate");
  }
  driver.require(limit_with(120) == 120, "the maximum frame rate did not go back");
}

// What the units of the last frame were drawn with.
u32 finest_supersampling(Runtime& runtime) {
  // Zero means that no model was drawn. Even the level off expects a factor of 1, so an empty draw
  // list fails the check instead of passing as unsmoothed.
  u32 finest = 0;
  for (const ModelDraw& draw : match_models(runtime).draws.models)
    finest = std::max<u32>(finest, draw.supersampling.factor);
  return finest;
}

// The match stands still meanwhile, so that only the units' edges can change.
void anti_aliasing(SettingsDriver& driver) {
  using settings::AntiAliasing;
  // Renders before composing, and leaves behind the model draws that finest_supersampling() reads.
  // A caller must therefore take the picture first and ask for the factor afterwards.
  const auto drawn_with = [&](AntiAliasing level) {
    driver.set(&EngineSettings::anti_aliasing, level);
    Surface frame;
    render(driver.runtime);
    compose_match_frame(driver.runtime, frame);
    return frame;
  };
  const Surface plain = drawn_with(AntiAliasing::off);
  // The closing off is a test too: after 16x the picture must match the plain one pixel for pixel
  // and the factor must fall back to 1. It also leaves the setting off for the checks that follow.
  constexpr std::pair<AntiAliasing, u32> levels[] = {{AntiAliasing::x2, 2},
                                                     {AntiAliasing::x4, 4},
                                                     {AntiAliasing::x8, 8},
                                                     {AntiAliasing::x16, 16},
                                                     {AntiAliasing::off, 1}};
  for (const auto& [level, samples] : levels) {
    // Two signs must agree. At 4x, for instance, the picture has to differ from the plain one and
    // the finest factor has to be 4, so a level that is recorded but not drawn is caught, as is a
    // change drawn with the wrong factor.
    const bool finer = differing_pixels(drawn_with(level), plain);
    driver.require(finer == (samples > 1) && finest_supersampling(driver.runtime) == samples,
                   "enhanced anti-aliasing did not set the units' drawing");
  }
}

// Reads the units' factor while the dialog is still open: 4x must give 4 and Restore defaults must
// give 1 before anything closes it. Cancel then ends the dialog, and the match's pause is lifted
// so that later checks find it running.
void anti_aliasing_by_dialog(SettingsDriver& driver) {
  const auto require_units_at = [&driver](u32 samples, const char* text) {
    render(driver.runtime);
    driver.require(finest_supersampling(driver.runtime) == samples, text);
  };
  driver.open_by_shortcut("for Enhanced anti-aliasing");
  driver.open_page(settings::Page::graphics);
  driver.choose(Setting::anti_aliasing, "4x");
  require_units_at(4, "Enhanced anti-aliasing at 4x did not draw units finer");
  driver.click_control(settings::control::restore, {}, "Restore defaults");
  require_units_at(1, "Restore defaults did not reset every setting at once");
  driver.click_control(settings::control::cancel, {}, "Cancel");
  resume_match_pause(driver.runtime);
}

// Works out from the live renderer's name whether waiting for the display can be reached, then
// holds the renderer, the frame clock, the status report and the lock to that answer, first with
// the test override as given and then without it.
void vertical_sync(SettingsDriver& driver) {
  namespace probe = platform::render_probe;
  Runtime& runtime = driver.runtime;
  const std::string_view renderer = SDL_GetRendererName(runtime.sdl.renderer);
  const bool software = renderer == probe::software_renderer;
  // SDL's software renderer counts as able only when forced. A renderer whose device would be
  // reset, or a failure already recorded, rules the setting out even then. The failure flag is
  // read anew at each call, so the expectation follows what happened before it.
  const auto reachable = [&](bool forced) {
    return (!software || forced) && !probe::vertical_sync_resets_device(renderer) &&
           !engine_settings_state(runtime).vertical_sync_failed;
  };
  // SDL's own interval and the frame clock's record must both match. If they parted, frames would
  // be paced for a display wait that does not take place, or the other way round.
  const auto require_waits = [&](bool expected, const char* text) {
    driver.require(driver.waits_for_display() == expected && frame_clock(runtime).vertical_sync == expected, text);
  };
  const auto choose = [&](bool on) { driver.set(&EngineSettings::vertical_sync, on); };

  if (const RendererHost* host = renderer_host(runtime))
    driver.require(host->facts.renderer == renderer,
                   "the vertical sync capability names a different renderer than its SDL target");
  require_waits(false, "the renderer waits for the display with Vertical sync Off");
  // Taken before the setting is touched, so the later choice is measured against an answer it
  // could not influence. The report states the opposite, so a reachable setting needs its
  // unavailable flag to be false.
  const bool free = reachable(runtime.options.force_capable);
  settings::AccelerationStatus status;
  driver.require(acceleration_report(runtime, status).vertical_sync_unavailable != free,
                 "Vertical sync reachability does not follow the live renderer's capability");
  choose(true);
  require_waits(free, "Vertical sync On did not reach the renderer as its lock allows");
  choose(false);
  require_waits(false, "Vertical sync Off did not stop the renderer waiting");
  {
    // Without the override the software renderer can no longer wait, so On must have no effect
    // there and the row must be locked. The tier is worked out again at once, because it was
    // settled under the old option.
    const base::ScopedValue capable{runtime.options.force_capable, false};
    update_render_tier(runtime);
    const bool free_alone = reachable(false);
    choose(true);
    require_waits(free_alone, "Vertical sync without the test override did not follow the live renderer");
    const settings::Locks locks = engine_settings_locks(runtime);
    driver.require(locks.vertical_sync_lock == (free_alone ? Lock::none : Lock::not_available_here),
                   "the live renderer's Vertical sync lock does not follow its capability");
    choose(false);
    require_waits(false, "Vertical sync Off without the test override did not stop the renderer waiting");
    // Reads as a condition: with the software renderer and no acceleration option, the
    // acceleration row must be locked as well. An option on the command line gives that row a
    // different lock, so it is excused.
    driver.require(
        !software || runtime.options.hardware_acceleration || locks.acceleration_lock == Lock::not_available_here,
        "SDL's software renderer under the dummy video driver does not lock both rows");
  }
  // The override is back in force here, but the tier was last settled without it.
  update_render_tier(runtime);
}

// Tries each level as if it came from the command line; all three must lock the row. Only off goes
// on to the status, where too little memory is named ahead of the option as the reason.
void acceleration_options(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  for (const auto level : {HardwareAcceleration::off, HardwareAcceleration::full, HardwareAcceleration::basic}) {
    const base::ScopedValue option{runtime.options.hardware_acceleration, level};
    driver.require(engine_settings_locks(runtime).acceleration_lock == Lock::set_on_command_line,
                   "an acceleration flag does not lock Hardware acceleration");
    if (level != HardwareAcceleration::off) continue;
    update_render_tier(runtime);
    driver.require(acceleration_status(runtime).state ==
                       (driver.enough_memory() ? AccelerationState::off_by_option : AccelerationState::little_memory),
                   "--no-hardware-acceleration does not say it turned acceleration off, or why not under 2 GiB");
  }
  // The pass for off settled the tier under an option that is now gone, so it is settled again
  // before the lock is compared.
  update_render_tier(runtime);
  // A real command line option comes before the machine's own limits, which are asked about only
  // when no option was given.
  const Lock own =
      runtime.options.hardware_acceleration ? Lock::set_on_command_line : driver.acceleration_lock_of_machine();
  driver.require(engine_settings_locks(runtime).acceleration_lock == own,
                 "Hardware acceleration's lock did not go back");
}

// Drives the acceleration row through the dialog. The three steps depend on their order: tiers()
// leaves the dialog open on the Graphics page with Off chosen, retries() goes on from there and
// cancels it, and restore_defaults() opens it afresh and expects the setting to be Off again at
// the end.
class AccelerationCheck {
 public:
  explicit AccelerationCheck(SettingsDriver& driver) : driver_(driver) {}

  void tiers();
  void retries();
  void restore_defaults();

 private:
  // True for Basic and Full alike, since it asks only that the processor is not the painter.
  bool accelerated() const { return flat_painter(runtime_) != FramePainter::processor; }
  bool says(std::initializer_list<AccelerationState> states) const {
    return std::ranges::count(states, acceleration_status(runtime_).state);
  }
  bool reveal(const std::function<bool()>& found) {
    return driver_.page_down_until(found, "Page Down did not reveal the requested Graphics control or status");
  }
  // The row may be scrolled out of view, so it is paged to first. The part is then looked up again
  // for the click, because paging moves it.
  void choose(std::string_view level) {
    driver_.require(driver_.is_open(), "the dialog is not open");
    const i32 control = driver_.row(Setting::hardware_acceleration);
    driver_.require(reveal([&] { return driver_.find(control, level).has_value(); }),
                    "a control of the dialog does not show");
    driver_.click_part(driver_.find(control, level), std::string{level});
  }
  // Requires the standard tier after Off but says nothing about the result of Basic, since one
  // caller expects that second step to fail.
  void off_and_on() {
    choose("Off");
    driver_.require(!accelerated(), "Off did not switch the accelerated tier off");
    choose("Basic");
  }
  // Records the drop and settles the tier at once, so that the painter and status read next
  // already reflect it.
  void drop() {
    drop_acceleration(runtime_, "the engine settings check drops it", render_policy::Drop::driver_failed);
    update_render_tier(runtime_);
  }

  // These initialise in the order of declaration, each from the one before it, so they must not be
  // rearranged.
  SettingsDriver& driver_;
  Runtime& runtime_ = driver_.runtime;
  // Dereferenced without a test: the caller builds this class only after enough_memory(), which is
  // false when there is no renderer host.
  RendererHost& host_ = *renderer_host(runtime_);
  FunctionTestState& function_test_ = host_.tier_inputs.function_test;
};

// Expects to begin in the standard tier, and goes through Basic, Full and Off. Each painter is
// read straight after the click, with no frame drawn in between.
void AccelerationCheck::tiers() {
  using enum AccelerationState;
  driver_.require(!accelerated(), "the accelerated tier drew before it was asked for");
  driver_.open_by_shortcut("for Hardware acceleration");
  driver_.open_page(settings::Page::graphics);
  choose("Basic");
  driver_.require(accelerated() && function_test_ == FunctionTestState::passed,
                  "Hardware acceleration Basic did not draw in the accelerated tier at once");
  // Basic has three wordings for being in use, depending on smoothing and earlier failures, and
  // any of them will do.
  driver_.require(says({basic, basic_unsmoothed, basic_after_failures}),
                  "Hardware acceleration Basic does not say it is in use");
  choose("Full");
  driver_.require(flat_painter(runtime_) == FramePainter::card,
                  "Hardware acceleration Full did not draw in the full tier at once");
  // Brings the open dialog up to date before its text is searched. The status line may lie below
  // the visible rows, hence the paging.
  refresh_engine_settings_dialog(runtime_);
  const auto told = [this] { return driver_.shows("Full in use: the graphics card draws the view."); };
  driver_.require(says({full}) && reveal(told), "Hardware acceleration Full does not say it is in use");
  choose("Off");
  driver_.require(!accelerated(), "Hardware acceleration Off did not draw in the standard tier at once");
}

// Shows that Off followed by Basic is a fresh attempt, both after a dropped driver and after a
// failed function test. The dropped state must leave the row unlocked, or the user could not make
// that attempt.
void AccelerationCheck::retries() {
  choose("Basic");
  drop();
  driver_.require(
      says({AccelerationState::driver_failed}) && !accelerated() && !acceleration_status(runtime_).setting_locked,
      "a drop did not keep the standard tier with the row within reach");
  off_and_on();
  driver_.require(accelerated(), "Off then On did not lift a drop");
  {
    // The fault makes the repeated function test draw wrongly, so choosing Basic again has to end
    // in failed and stay in the standard tier. Once the block ends the fault is gone, and the same
    // two clicks must pass.
    const base::ScopedValue draws_wrongly{host_.faults.function_test.nearest_reduction, true};
    function_test_ = FunctionTestState::failed;
    off_and_on();
    driver_.require(!accelerated() && function_test_ == FunctionTestState::failed,
                    "a function test that drew wrongly did not keep the standard tier");
  }
  off_and_on();
  driver_.require(accelerated() && function_test_ == FunctionTestState::passed,
                  "Off then On did not run the function test again");
  driver_.click_control(settings::control::cancel, {}, "Cancel");
}

void AccelerationCheck::restore_defaults() {
  {
    // The option asks for Basic here while the setting stays Off, so acceleration coming back
    // after Restore defaults can be put down to the lifted drop. Once the option is gone, the tier
    // must fall back to the standard one.
    const base::ScopedValue option{runtime_.options.hardware_acceleration, HardwareAcceleration::basic};
    update_render_tier(runtime_);
    drop();
    driver_.require(!accelerated(), "a drop did not keep the standard tier");
    driver_.open_by_shortcut("for Restore defaults");
    driver_.click_control(settings::control::restore, {}, "Restore defaults");
    update_render_tier(runtime_);
    driver_.require(accelerated(), "Restore defaults did not lift a drop");
    driver_.click_control(settings::control::cancel, {}, "Cancel");
  }
  update_render_tier(runtime_);
  driver_.require(
      !driver_.is_open() && driver_.live().hardware_acceleration == HardwareAcceleration::off && !accelerated(),
      "Cancel did not put Hardware acceleration back Off");
}

}  // namespace

// Looks at the defaults and the next game's unit limit before any game exists, then starts a
// skirmish, which the remaining checks draw and which is left running.
void settings_check::output_obeys(SettingsDriver& driver) {
  Runtime& runtime = driver.runtime;
  const FlatDrawing flat{runtime};  // the tiers are those of the flat battlefield
  const EngineSettings defaults = driver.defaults();
  driver.require(!defaults.escape_opens_menu, "Escape opens the menu by default with a named file");
  driver.require(defaults.unit_limit == 250, "the unit limit's default moved");
  driver.require(engine_settings_state(runtime).installation_ini.empty(), "the installation's brunma.ini was read");
  driver.require(run_unit_limit(runtime) == driver.live().unit_limit,
                 "the next game's unit limit is not the setting's");
  const base::ScopedValue keys{driver.keys, std::string{"an event"}};
  driver.tap({SDLK_ESCAPE, 0, true});
  start_benchmark_skirmish(runtime);
  // Read while the skirmish runs: a game played alone locks the rows that would change its
  // simulation, but must not count as a shared one.
  const settings::Locks locks = engine_settings_locks(runtime);
  driver.require(locks.path_search_lock == Lock::during_a_game && locks.unit_limit_lock == Lock::during_a_game &&
                     locks.shared_game_lock == Lock::none,
                 "a game played alone does not lock Pathfinding cycles and Unit limit");

  frame_rate(driver);
  anti_aliasing(driver);
  anti_aliasing_by_dialog(driver);
  vertical_sync(driver);
  acceleration_options(driver);
  // An option would lock the row these steps click, and too little memory would keep the standard
  // tier, so the tiers are tried only where they can be reached.
  if (runtime.options.force_capable && !runtime.options.hardware_acceleration && driver.enough_memory()) {
    AccelerationCheck check{driver};
    check.tiers();
    check.retries();
    check.restore_defaults();
  }
  driver.set(&EngineSettings::frame_stats, true);
  driver.require(frame_clock(runtime).stats_shown, "Show performance statistics did not show the panel");
  driver.set(&EngineSettings::frame_stats, false);
  driver.require(!frame_clock(runtime).stats_shown, "Show performance statistics did not hide the panel");
}

}  // namespace zq::app
