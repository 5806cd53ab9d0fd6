/*
 * Makes the window's SDL renderer, and another when it fails, keeping facts, layer formats and
 * tier inputs in step with the current one. create() opens the records and calls make_renderer(),
 * which walks the drivers through hooks; take_renderer() then reads what was made.
 * decide_start_tier() comes after create() and works from those inputs. A lost device only sets a
 * flag in take_event(); service() acts on it later through rebuild(), which notes the failure,
 * destroys the old renderer and walks the drivers again.
 */
#include "app/drawing/renderer/renderer-host.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "app/drawing/renderer/acceleration-facts.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "base/float-precision.h"
#include "platform/machine.h"

namespace zq::app {
namespace {

// SDL_GetVersion() counts a major version as 1,000,000 and a minor one as 1,000, so this is 3.4.0.
constexpr int version_with_framebuffer_lists = 3'004'000;

std::string text(const char* value) { return value ? value : ""; }

CreationInputs creation_inputs() {
  CreationInputs inputs;
  for (int i = 0; i < SDL_GetNumRenderDrivers(); ++i)
    if (const char* name = SDL_GetRenderDriver(i)) inputs.drivers.emplace_back(name);
  const std::string hint = text(SDL_GetHint(SDL_HINT_RENDER_DRIVER));
  inputs.hinted = split_driver_list(hint);
  inputs.hint_set = !hint.empty();
  inputs.native_framebuffer = platform::render_probe::native_window_framebuffer(text(SDL_GetCurrentVideoDriver()));
  inputs.framebuffer_lists = SDL_GetVersion() >= version_with_framebuffer_lists;
  return inputs;
}

}  // namespace

namespace render_policy {

// The first case that holds wins. Software on an RGB565 window changes opaque alone. Software on
// another window, or a driver named by the environment, gets the three defaults. Other renderers
// get ARGB8888 for each layer.
LayerFormats layer_formats(bool software, bool rgb565_window, bool driver_named) {
  if (software && rgb565_window) return {.opaque = SDL_PIXELFORMAT_RGB565};
  if (software || driver_named) return {};
  return {SDL_PIXELFORMAT_ARGB8888, SDL_PIXELFORMAT_ARGB8888, SDL_PIXELFORMAT_ARGB8888};
}

}  // namespace render_policy

void RendererHost::create(SDL_Window* game_window, RenderFaultHooks fault_hooks,
                          const std::optional<std::filesystem::path>& records_place) {
  // SDL allows one renderer for a window, so the old one goes first.
  destroy();
  window = game_window;
  faults = std::move(fault_hooks);
  adapter_read_forced = device_lost = false;
  tier_inputs = {};
  start_inputs = {.before_vista = platform::running_on_windows_before_vista()};
  // Must come before make_renderer(), which takes the list of failed drivers from the records.
  if (records_place) open_records(*records_place);
  make_renderer("", false);
}

bool RendererHost::take_event(const SDL_Event& event) {
  // Relies on SDL numbering its render events in one run. An event of another window also returns
  // true, but doesn't set device_lost.
  if (event.type < SDL_EVENT_RENDER_TARGETS_RESET || event.type > SDL_EVENT_RENDER_DEVICE_LOST) return false;
  const bool ours = window && event.render.windowID == SDL_GetWindowID(window);
  if (ours && renderer && event.type == SDL_EVENT_RENDER_DEVICE_LOST) device_lost = true;
  return true;
}

void RendererHost::service() {
  // The flag is cleared even without a renderer, so an old loss can't hit one made later.
  if (std::exchange(device_lost, false) && renderer) {
    rebuild(device_lost_reason, {renderer_state::StrikeKind::lost});
  }
}

void RendererHost::rebuild(std::string_view reason, const renderer_state::Strike& strike) {
  // Copied, because destroy() empties facts before make_renderer() needs the name.
  const std::string failed = facts.renderer;
  log_graphics(failed + " failed: " + std::string{reason} + "; making another renderer");
  note_running_failure(strike);
  end_path_stage();
  records.erase_trial();
  life.trial_pending = device_lost = false;
  destroy();
  make_renderer(failed, true);
  tier_inputs.function_test = render_policy::FunctionTestState::not_run;
  // A reason that is already set stays; this one only fills the gap.
  if (tier_inputs.running_failure == render_policy::Drop::none)
    tier_inputs.running_failure = render_policy::Drop::driver_failed;
  log_graphics(graphics_log_line(facts, "standard tier: the processor draws everything (the graphics driver failed)"));
}

void RendererHost::destroy() {
  renderer.reset();
  facts = {};
  tier_inputs.renderer_ready = false;
}

void RendererHost::make_renderer(std::string_view failed_driver, bool rebuilding) {
  CreationInputs inputs = creation_inputs();
  // If the start needed a second walk, a rebuild leaves this list empty, so the records don't
  // count against the drivers that are left.
  if (!rebuilding || !records_ignored) inputs.failed = renderer_state::failed_driver_list(records.records);
  if (!rebuilding) driver_named = inputs.hint_set;
  const CreationHooks hooks{.set_framebuffer_hint =
                                [this](const std::string& value, std::string& error) {
                                  framebuffer_drivers = split_driver_list(value == "0" ? "" : value);
                                  SDL_ClearError();
                                  const bool taken = SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, value.c_str());
                                  if (!taken) error = SDL_GetError();
                                  return taken;
                                },
                            .create_renderer =
                                [this](const std::string& driver, std::string& error) {
                                  // Noted before SDL starts the driver: if that ends the process,
                                  // the next start can tell which driver it was. With an empty
                                  // name SDL chooses, so there is none to note.
                                  if (!driver.empty()) step_sentinel(renderer_state::LifeEvent::creating, {}, driver);
                                  if (faults.refuse && faults.refuse(driver)) {
                                    error = "refused by --render-fault create";
                                    return false;
                                  }
                                  renderer.reset(SDL_CreateRenderer(window, driver.empty() ? nullptr : driver.c_str()));
                                  if (!renderer) error = SDL_GetError();
                                  return renderer != nullptr;
                                },
                            .log_line = log_graphics};
  CreationOutcome outcome =
      rebuilding ? walk_rebuild_drivers(inputs, failed_driver, hooks) : walk_render_drivers(inputs, hooks);
  // Stored before the throw below, so the attempts can still be read after a failure.
  attempts = std::move(outcome.attempts);
  if (!rebuilding) {
    records_ignored = outcome.second_walk;
    skipped_drivers = std::move(outcome.skipped);
  }
  if (!outcome.made) throw std::runtime_error(outcome.error);
  function_test_ran = false;
  take_renderer();
  step_sentinel(renderer_state::LifeEvent::renderer_made);
  begin_stage();
  const bool known = facts.adapter_source == platform::render_probe::AdapterSource::named;
  // Another driver has other words for the same card.
  if (!rebuilding && !outcome.records_skipped && known && renderer_state::note_adapter(records.records, facts.adapter))
    records.write();
  sync_record_facts();
}

// Only reads the renderer, so decide_start_tier() can call it again on the same one. facts must be
// filled first, as the formats, the texture limit and the assessment are derived from them.
void RendererHost::take_renderer() {
  base::float_precision::restore_program_float_control();  // drivers may have changed it
  facts = describe_game_renderer(renderer.get(), adapter_read_forced);
  if (!faults.adapter_name.empty()) {
    facts.adapter = faults.adapter_name;
    facts.adapter_source = platform::render_probe::AdapterSource::named;
  }
  const bool real_card = !facts.software_rasteriser && !facts.virtual_adapter;
  start_inputs.direct3d11 = real_card && platform::render_probe::accelerated_tier_run(facts.renderer);
  formats = render_policy::layer_formats(facts.renderer == platform::render_probe::software_renderer, rgb565_window(),
                                         driver_named);
  tier_inputs.renderer_ready = true;
  tier_inputs.assessment = assess_renderer(facts, texture_limit(), start_inputs.before_vista);
}

void RendererHost::take_request(const TierRequest& request) {
  tier_inputs.option = request.option;
  tier_inputs.force_capable = request.force_capable;
  tier_inputs.records_on_disk = request.records_on_disk;
  tier_inputs.setting = request.setting;
}

void RendererHost::decide_start_tier(const TierRequest& request) {
  const bool card_wanted = render_policy::flag_asks_for_card(request.option) || request.force_capable;
  // With a driver named by the environment the adapter may still be unread. A request for the card
  // needs it, so the same renderer is described again, at most once for each create(). The
  // exchange comes last, so the flag stays clear when no reading is needed.
  if (driver_named && card_wanted && !std::exchange(adapter_read_forced, true)) take_renderer();
  take_request(request);
  const platform::MachineTraits machine = platform::read_machine_traits();
  tier_inputs.memory = machine_memory();
  tier_inputs.left_over_sentinel = records.evidence_lost();
  tier_inputs.driver_named = driver_named;
  tier_inputs.windowless_video = render_policy::windowless_video_driver(text(SDL_GetCurrentVideoDriver()));
  start_inputs.processors = machine.processors;
  start_inputs.memory = tier_inputs.memory;
  start_inputs.light_machine = platform::light_machine(machine);
  start_inputs.raspberry_pi = platform::running_on_raspberry_pi();
  start_inputs.untried_arm = platform::render_probe::untried_arm_processor();

  // The inputs above must be set by now. The function test is a callback, which leaves it to
  // step_tier() whether it runs.
  const auto step = render_policy::step_tier(tier_inputs, false, [this] { return test_function(); });
  const std::string tier = tier_description(report_acceleration(tier_inputs, start_rung(), step.tier, record_facts()));
  log_graphics(graphics_log_line(facts, tier));
}

u32 RendererHost::texture_limit() const {
  return faults.texture_limit ? faults.texture_limit : corrected_texture_limit(facts);
}

platform::render_probe::DeviceState RendererHost::device_state() const {
  return faults.device_state ? faults.device_state() : platform::render_probe::device_state(renderer.get());
}

bool RendererHost::rgb565_window() const {
  // A fault of false still overrides the window; only an empty one falls back to it.
  return faults.rgb565_window.value_or(SDL_GetWindowPixelFormat(window) == SDL_PIXELFORMAT_RGB565);
}

// The software renderer draws into the window's own pixels, which change with the display that it is on.
SDL_PixelFormat RendererHost::opaque_format() const {
  const bool software = facts.renderer == platform::render_probe::software_renderer;
  // Worked out at each call for the software renderer, since formats.opaque dates from
  // take_renderer(). After a move to an RGB565 display this gives RGB565, not the stored XRGB8888.
  return software ? render_policy::layer_formats(true, rgb565_window(), driver_named).opaque : formats.opaque;
}

u64 RendererHost::machine_memory() const {
  // A fault of 0 bytes counts as a value here, while in texture_limit() 0 means no fault.
  return faults.machine_memory ? *faults.machine_memory : platform::read_machine_traits().memory;
}

}  // namespace zq::app
