/*
 * Acts as the user's hands and eyes for the settings checks: it sends keys, clicks and wheel turns
 * through the program's own event path, and reads back the dialog's parts, the live settings and
 * the preferences file. Clicks look a part up by control number and text, page down to it if need
 * be, and press its centre. The small classes at the end hold a menu still, pose as a shared game
 * or lengthen a section for as long as they live.
 */
#include "checks/engine-settings/settings-driver.h"

#include <algorithm>

#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/screens/frontend/main-menu-screen.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "app/screens/settings/menu-host.h"
#include "checks/aspects/native-aspects.h"
#include "checks/settings-clicks.h"
#include "ui/engine-settings/dialog/rows.h"
#include "ui/frontend-state/preferences.h"

namespace zq::app {

using platform::preferences::Map;
using settings::Setting;
using Part = SettingsDriver::Part;

namespace {

// Makes the possessive for messages: "Unit limit" gives "Unit limit's", while a name ending in s
// takes the apostrophe alone.
std::string of(std::string_view name) { return joined(name, name.ends_with('s') ? "'" : "'s"); }

}  // namespace

std::string choice_in_words(std::string_view text) {
  return std::string{text == "ON" ? "On" : text == "OFF" ? "Off" : text};
}

// Takes copies so that it can rewrite them. The Alt bit in the visual flags repeats
// select_groups_without_alt, so it is set from that field in both before comparing; two settings
// that differ only in a stale bit then count as equal.
bool same_settings(settings::EngineSettings a, settings::EngineSettings b) {
  constexpr u16 switch_alt = ui::frontend_state::initialization::visual::switch_alt;
  for (settings::EngineSettings* one : {&a, &b}) {
    u16& flags = one->game_options.visual_flags;
    flags = static_cast<u16>((flags & ~switch_alt) | (one->select_groups_without_alt ? switch_alt : 0));
  }
  return a == b;
}

// --- The settings ---

void SettingsDriver::forget_preferences() {
  // Marks the emptied store as changed so that the flush writes it out. Both loaders run after
  // that, or the values in memory would outlive the file's.
  PreferenceStore& store = runtime.preferences.make();
  store.values.clear();
  store.changed = true;
  flush_preferences(runtime);
  load_frontend_preferences(runtime);
  load_engine_settings(runtime);
}

// Reads the file itself and not the store in memory, so it shows what has really been written.
Map SettingsDriver::saved() const { return platform::preferences::load(runtime.preferences.make().file); }

Map SettingsDriver::saved_engine_keys() const {
  Map values = saved();
  std::erase_if(values, [](const auto& entry) { return !entry.first.starts_with("zaqmire."); });
  return values;
}

std::optional<u32> SettingsDriver::saved_switch_alt() const {
  // The reader looks in the store, so the file's values stand in for the store's during this one
  // call and the live ones return afterwards.
  const base::ScopedValue from_file{runtime.preferences.make().values, saved()};
  return read_preference_number(runtime, general_preferences, "SwitchAlt");
}

bool SettingsDriver::waits_for_display() const {
  int interval = 0;
  // Only an interval of exactly 1 counts; adaptive waiting, longer intervals and a failed query
  // all give false.
  return SDL_GetRenderVSync(runtime.sdl.renderer, &interval) && interval == 1;
}

// A missing renderer host counts as too little memory, so callers may use the host once this is
// true.
bool SettingsDriver::enough_memory() const {
  const RendererHost* host = renderer_host(runtime);
  return host && host->machine_memory() >= render_policy::least_memory;
}

// Foretells the lock from the machine alone. Too little memory cannot be overridden, whereas a
// named driver, a video driver without a display or the software renderer gives way to
// force_capable.
settings::Lock SettingsDriver::acceleration_lock_of_machine() const {
  if (!enough_memory()) return settings::Lock::not_available_here;
  const std::string_view video = SDL_GetCurrentVideoDriver(), renderer = SDL_GetRendererName(runtime.sdl.renderer);
  const bool decided =
      renderer_host(runtime)->driver_named || video == "dummy" || video == "offscreen" || renderer == "software";
  return decided && !runtime.options.force_capable ? settings::Lock::not_available_here : settings::Lock::none;
}

// --- The dialog ---

settings::Dialog& SettingsDriver::dialog() const {
  require(is_open(), "the dialog is not open");
  return *engine_settings_dialog(runtime);
}

bool SettingsDriver::shows(std::string_view text) const { return last_labelled(text).has_value(); }

bool SettingsDriver::shows_beginning(std::string_view text) const {
  return std::ranges::any_of(parts(), [text](const Part& part) { return part.text.starts_with(text); });
}

// An empty text matches whatever the control shows, and the first matching part is returned.
std::optional<Part> SettingsDriver::find(i32 control, std::string_view text) const {
  for (const Part& part : parts()) {
    if (part.control == control && (text.empty() || part.text == text)) return part;
  }
  return std::nullopt;
}

// The same text can appear more than once, and the part listed last wins.
std::optional<Part> SettingsDriver::last_labelled(std::string_view text) const {
  std::optional<Part> last;
  for (const Part& part : parts()) {
    if (part.text == text) last = part;
  }
  return last;
}

// Finds a half of the switch by its place beside the label: one unit lower and beyond the label's
// right edge. For a label at x 10, y 40 and 80 wide, that is a part at y 41 with x above 90.
std::optional<Part> SettingsDriver::hack_switch(std::string_view hack, std::string_view half) const {
  const auto label = last_labelled(hack);
  for (const Part& part : parts()) {
    if (label && part.text == half && part.rect.y == label->rect.y + 1 &&
        part.rect.x > label->rect.x + label->rect.width)
      return part;
  }
  return std::nullopt;
}

// Counts from the open section's first row, so the third setting listed gets first_row + 2. The
// number holds only while that section is open and its rows stay the same.
i32 SettingsDriver::row(Setting setting) const {
  const auto rows = section_settings(dialog());
  const auto place = std::ranges::find(rows, setting);
  require(place != rows.end(), joined(label_of(setting), " is not in the ", page_name(dialog().page), " section"));
  return settings::control::first_row + static_cast<i32>(place - rows.begin());
}

i32 SettingsDriver::scroll() const { return open_rows(dialog()).scrolling.scroll; }
i32 SettingsDriver::scroll_limit() const { return open_rows(dialog()).scrolling.limit; }

// --- Hands ---

void SettingsDriver::resize_window(MapSize size) {
  // SDL may carry out a resize later, so the sync waits for it before the window is settled and
  // measured.
  if (!SDL_SetWindowSize(runtime.sdl.window, size.width, size.height) || !SDL_SyncWindow(runtime.sdl.window))
    throw std::runtime_error(std::string{"SDL_SetWindowSize: "} + SDL_GetError());
  settle_window();
}

void SettingsDriver::hold(const KeyStroke& stroke) {
  key_down(stroke);
  require_running();
}

void SettingsDriver::let_go(const KeyStroke& stroke) {
  key_up(stroke);
  require_running();
}

void SettingsDriver::tap(const KeyStroke& stroke) {
  hold(stroke);
  let_go(stroke);
}

void SettingsDriver::turn_wheel(MapPoint at, f32 notches, bool flipped) {
  SDL_Event event = check_wheel_event(runtime, static_cast<f32>(at.x), static_cast<f32>(at.y), notches, flipped);
  dispatch_event(runtime, event, running);
  require(running, is_open() ? "the wheel in the dialog ended the run" : "an event ended the run");
}

void SettingsDriver::open_by_shortcut(const std::string& what) {
  tap(settings_shortcut);
  require(is_open(), joined("the shortcut did not open the dialog", what.empty() ? "" : " ", what));
  // In a match the pointer stays where it is.
  if (runtime.state.screen != Screen::match) rest_pointer();
}

void SettingsDriver::open_page(settings::Page page, const std::string& otherwise) {
  click_control(page_control(page), {}, of(page_name(page)) + " entry");
  require(dialog().page == page, otherwise);
}

// Presses the middle of the part: one at x 10 and 25 wide is pressed at 22, as the division drops
// the half. settings_point() converts from the dialog's units to the window's point.
void SettingsDriver::click_part(const std::optional<Part>& part, const std::string& what) {
  require(part.has_value(), "the dialog shows no " + what);
  click_check_point(runtime,
                    settings_point(runtime, part->rect.x + part->rect.width / 2, part->rect.y + part->rect.height / 2));
}

void SettingsDriver::click_control(i32 control, std::string_view text, const std::string& what) {
  require(is_open(), "the dialog closed before " + what);
  const auto seen = [&] { return find(control, text).has_value(); };
  // Only rows scroll, so a fixed control such as Cancel is never paged for; if it is absent, the
  // click below reports it.
  if (!seen() && control >= settings::control::first_row) page_down_until(seen, "Page Down did not reveal " + what);
  click_part(find(control, text), what);
}

void SettingsDriver::choose(Setting setting, std::string_view text) {
  click_control(row(setting), text, joined(of(label_of(setting)), ' ', choice_in_words(text)));
}

void SettingsDriver::focus(Setting setting) {
  // Room for the controls outside the rows. With nine rows Down is pressed at most 29 times, so a
  // focus that never arrives ends in a failure and not in an endless loop.
  constexpr std::size_t other_controls = 20;
  const i32 control = row(setting);
  for (std::size_t left = section_settings(dialog()).size() + other_controls; left && dialog().focused != control;
       --left)
    tap({SDLK_DOWN});
  require(dialog().focused == control, joined("Down never reached ", label_of(setting)));
}

// Starts from the top with Home, so nothing above the present position is missed. Reaching the end
// returns false and leaves the verdict to the caller, while a Page Down that does not move the
// rows is a failure, which also keeps the loop finite.
bool SettingsDriver::page_down_until(const std::function<bool()>& found, const std::string& otherwise) {
  for (tap({SDLK_HOME}); !found();) {
    const i32 before = scroll();
    if (before >= scroll_limit()) return false;
    tap({SDLK_PAGEDOWN});
    require(scroll() > before, otherwise);
  }
  return true;
}

bool SettingsDriver::reveal(std::string_view text) {
  return page_down_until([&] { return shows(text); }, joined("Page Down did not reveal ", text));
}

// Edits the draft directly, then reports the change as an action of the dialog; without that
// second step the program would not be told of the new draft.
void SettingsDriver::change_draft(const std::function<void(settings::EngineSettings&)>& change) {
  change(dialog().draft);
  take_engine_settings_action(runtime, settings::DialogAction::changed);
}

// --- Stages ---

void SettingsDriver::match_checkpoint(i32 number) const {
  capture_native_ui_aspects(runtime, joined("runtime_engine_settings_match_check-checkpoint-", number));
}

void SettingsDriver::keep_dialog(const std::string& name) {
  if (runtime.options.snapshot.empty()) return;
  const auto& layout = runtime.layout;
  // Moves the pointer to the canvas's last pixel before the picture is taken, so that it does not
  // rest on the dialog's controls.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, {layout.canvas_width - 1, layout.canvas_height - 1});
  Surface frame;
  render(runtime);
  compose_match_frame(runtime, frame);
  const std::string size = joined(layout.canvas_width, 'x', layout.canvas_height);
  write_ppm(step_snapshot(runtime.options.snapshot, joined(name, '-', size)), frame);
  match_checkpoint(1);
}

// Holds the menu's clock at 1000 before the menu loads, and keeps a copy of its sparks once it
// has.
StillMenu::StillMenu(SettingsDriver& driver)
    : runtime_(driver.runtime), clock_(frontend_view(runtime_).held_clock, 1000) {
  load(runtime_, Screen::main_menu);
  driver.require(runtime_.state.screen == Screen::main_menu, "the main menu did not open");
  sparks_ = frontend_view(runtime_).sparks;
}

Surface StillMenu::frame() const {
  // Each picture starts from the kept sparks, so that two pictures differ by what the check
  // changed and not by the animation.
  frontend_view(runtime_).sparks = sparks_;
  return frame_without_cursor(runtime_);
}

Surface StillMenu::presented() const {
  frontend_view(runtime_).sparks = sparks_;
  return presented_frame(runtime_);
}

void StillMenu::keep(std::string_view name, std::string_view checkpoint) const {
  if (!runtime_.options.snapshot.empty()) write_ppm(step_snapshot(runtime_.options.snapshot, name), frame());
  capture_native_ui_aspects(runtime_, checkpoint);
}

// The program's extension is kept before its state function is replaced. A replay reports
// replaying alone, without the network flags.
SharedSession::SharedSession(Runtime& runtime, bool replay) : extension_(runtime.extension, runtime.extension) {
  runtime.extension.state = [](void*, const Runtime&) -> unsigned { return network_session | network_match; };
  if (replay) runtime.extension.state = [](void*, const Runtime&) -> unsigned { return replaying; };
}

TallSection::TallSection(SettingsDriver& driver) : runtime_(driver.runtime) {
  // Both tables are static because the dialog goes on pointing at them after this constructor
  // returns. The nine rows are given for whichever page is asked about, which makes a section long
  // enough to scroll.
  static constexpr Setting rows[] = {Setting::pathfinding_cycles, Setting::wheel_zoom,  Setting::escape_opens_menu,
                                     Setting::groups_without_alt, Setting::unit_limit,  Setting::max_frame_rate,
                                     Setting::anti_aliasing,      Setting::screen_size, Setting::frame_stats};
  static constexpr settings::SectionHooks hooks{
      .rows = [](void*, settings::Page) { return std::span<const Setting>{rows}; }};
  driver.dialog().hooks = &hooks;
}

// The dialog may have closed in the meantime, and then there is nothing to undo. Otherwise the
// scroll positions are cleared too, since they were reached in the longer list.
TallSection::~TallSection() {
  settings::Dialog* dialog = engine_settings_dialog(runtime_);
  if (!dialog) return;
  dialog->hooks = nullptr;
  dialog->page_scroll = {};
}

}  // namespace zq::app
