/*
 * Builds the workbench window, places its controls and keeps them in step with the controller.
 * create() makes the preview, the controls and the callbacks, then lays them out and fills them.
 * open() and select() change the controller first and then call refresh(), which copies its state
 * into the controls. Pointer input moves the camera and asks for a repaint, and paint() does the
 * drawing when the preview calls for it.
 */
#include "workbench/window.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace kry::workbench {
namespace {

using forms::Kind;

constexpr int timer_ms = 16;
// A drag of 100 pixels turns the camera by 1 radian, about 57 degrees. Two notches scale by 0.85 *
// 0.85 = 0.7225, and a notch back undoes a notch forward.
constexpr float radians_a_pixel = 0.01f, zoom_a_notch = 0.85f;
// In the order of the ids from health to death, because layout() puts label i above field i.
constexpr const char* number_labels[] = {"Health %", "Heading", "Pitch", "Death %"};

// `text` is the caption of a button, check or label, and the starting content of an edit field.
struct Row {
  int control;
  Kind kind;
  const char* text = "";
  unsigned style = 0;
};

// In the order in which Tab reaches them.
constexpr Row rows[] = {
    {id::choose_content, Kind::button, "Content folder..."},
    {id::content_path, Kind::edit},
    {id::choose_visuals, Kind::button, "Visuals folder..."},
    {id::visuals_path, Kind::edit},
    {id::load, Kind::button, "Load"},
    {id::filter, Kind::edit},
    {id::unit_list, Kind::list},
    {id::detail, Kind::choice},
    {id::team, Kind::choice},
    {id::view, Kind::choice},
    {id::smoke, Kind::choice},
    {id::ground, Kind::check, "Ground"},
    {id::shadows, Kind::check, "Shadows"},
    {id::sky_lighting, Kind::check, "Sky lighting"},
    {id::hidden_parts, Kind::check, "Hidden parts"},
    {id::situation, Kind::choice},
    {id::run_situation, Kind::button, "Run situation"},
    {id::pause, Kind::button, "Pause"},
    {id::one_tick, Kind::button, "One tick"},
    {id::reset, Kind::button, "Reset"},
    {id::health, Kind::edit, "100"},
    {id::heading, Kind::edit, "0"},
    {id::pitch, Kind::edit, "10"},
    {id::death, Kind::edit, "50"},
    {id::run_tests, Kind::button, "Run shared runtime tests"},
    {id::link, Kind::button, "Link game"},
    {id::unlink, Kind::button, "Unlink"},
    {id::show_in_game, Kind::button, "Show in game"},
    {id::follow, Kind::check, "Follow game selection"},
    {id::inspection, Kind::text, "", forms::read_only | forms::unwrapped},
    {id::test_results, Kind::text, "", forms::read_only},
    {id::status, Kind::label, "Choose content and matching replacement visuals."},
};

}  // namespace

// Controls are added with empty rectangles, so nothing has a place until layout() runs.
void WindowsWorkbench::add_controls() {
  for (const Row& row : rows) {
    forms::Control& control = window_.add(row.control, row.kind, {}, row.text, row.style);
    if (row.control == id::filter) control.cue = "Find unit key or name";
    // Compares id numbers: ground, shadows and sky lighting are 110 to 112 and start checked,
    // while hidden parts, 113, starts clear. An id put between them would start checked as well.
    control.checked = row.control >= id::ground && row.control <= id::sky_lighting;
  }
  for (int i = 0; i < std::ssize(number_labels); ++i)
    window_.add(id::first_label + i, Kind::label, {}, number_labels[i]);
  // For detail, team and smoke the order of the items must follow the controller's enum values,
  // since refresh() selects a row by the value's number.
  window_.set_items(id::detail, {"Near", "Middle", "Far"});
  window_.set_items(id::team, {std::begin(team_names), std::end(team_names)});
  window_.set_items(id::view, {"3/4", "Front", "Rear", "Side", "Top"});
  window_.set_items(id::smoke, {"Today's puffs", "Wispy smoke", "Smoke side by side"});
  // refresh() does not set the view, so its first choice is made here.
  window_.select(id::view, 0);
  // Link and Unlink carry the same ids as their buttons, so command() gets the same number from
  // either.
  window_.set_menu({
      {0,
       "Game",
       {{id::choose_game, "Choose game executable..."},
        {id::launch_game, "Launch game with Workbench control"},
        {id::link, "Link running game"},
        {id::unlink, "Unlink"}}},
      {0, "Compare", {{id::compare, "Compare another visuals pack..."}, {id::clear_comparison, "Clear comparison"}}},
      {0,
       "Capture",
       {{id::save_snapshot, "Save PNG snapshot..."}, {id::capture_sequence, "Capture control sequence..."}}},
  });
}

// A second call changes nothing and returns true, whatever `visible` says.
bool WindowsWorkbench::create(bool visible, std::string& error) {
  error.clear();
  if (ready_) return true;
  // The preview can fail, so it comes before the controls; `ready_` is then still false.
  if (!preview_.create(window_, id::preview, error)) return false;
  add_controls();
  // The callbacks hold `this`, so the workbench must stay at its address once it is created.
  preview_.events([this](const forms::PointerEvent& event) { return pointed(event); }, [this] { paint(); });
  window_.on_command = [this](int control, forms::Notice notice) { command(control, notice); };
  window_.on_size = [this](int width, int height) { layout(width, height); };
  window_.on_error = [this](const std::string& text) { report(text); };
  ready_ = true;
  // Laid out by hand from the setup size, because a window that is never shown needs its places
  // too.
  layout(window_.setup().w, window_.setup().h);
  refresh();
  // A hidden window gets no timer from here, so nothing advances by itself.
  if (!visible) return true;
  if (!window_.show()) return error = "Cannot create Unit Workbench window.", false;
  window_.every(timer_ms, [this] { return timer(), true; });
  return true;
}

void WindowsWorkbench::layout(int width, int height) {
  // Below 900 by 600 the layout stops shrinking. At 1380 by 900, `half` is 510, `report_h` is 315
  // and the right column starts at x = 1050; the preview spans 230 to 1042, which leaves a gap of
  // 8.
  const int w = std::max(width, 900), h = std::max(height, 600);
  const int half = (w - 360) / 2, report_h = (h - 270) / 2, x = w - 330;
  const std::pair<int, forms::Rect> places[] = {
      {id::choose_content, {8, 8, 110, 26}},
      {id::content_path, {124, 8, half, 26}},
      {id::choose_visuals, {half + 130, 8, 110, 26}},
      {id::visuals_path, {half + 246, 8, half, 26}},
      {id::load, {w - 78, 8, 70, 26}},
      {id::filter, {8, 44, 214, 26}},
      {id::unit_list, {8, 76, 214, h - 108}},
      {id::preview, {230, 44, w - 568, h - 180}},
      {id::detail, {230, h - 128, 90, 26}},
      {id::team, {326, h - 128, 96, 26}},
      {id::view, {428, h - 128, 110, 26}},
      {id::smoke, {544, h - 128, 150, 26}},
      {id::link, {230, h - 64, 100, 26}},
      {id::unlink, {336, h - 64, 70, 26}},
      {id::show_in_game, {412, h - 64, 100, 26}},
      {id::follow, {518, h - 64, 200, 26}},
      {id::inspection, {x, 44, 322, report_h}},
      {id::situation, {x, report_h + 52, 220, 26}},
      {id::run_situation, {w - 104, report_h + 52, 96, 26}},
      {id::pause, {x, report_h + 86, 76, 26}},
      {id::one_tick, {w - 248, report_h + 86, 76, 26}},
      {id::reset, {w - 166, report_h + 86, 76, 26}},
      {id::run_tests, {x, report_h + 173, 200, 26}},
      {id::test_results, {x, report_h + 205, 322, std::max(40, h - report_h - 237)}},
      {id::status, {8, h - 24, w - 16, 20}},
  };
  for (const auto& [control, rect] : places) window_.place(control, rect);
  // Steps through three runs of four consecutive ids: the checks from ground, the labels, and the
  // fields from health. The checks land at x = 230, 338, 446 and 554.
  for (int i = 0; i < 4; ++i) {
    window_.place(id::ground + i, {230 + 108 * i, h - 96, 105, 24});
    window_.place(id::first_label + i, {x + 81 * i, report_h + 120, 78, 20});
    window_.place(id::health + i, {x + 81 * i, report_h + 141, 74, 24});
  }
}

// Returns true for what it used. A move with no button held falls through to false.
bool WindowsWorkbench::pointed(const forms::PointerEvent& event) {
  using enum forms::Pointer;
  if (event.kind == left_down) {
    drag_ = event;
  } else if (event.kind == left_up || event.kind == lost) {
    // Losing the pointer ends the drag like a release; otherwise later moves would go on turning
    // the camera.
    drag_.reset();
  } else if (event.kind == wheel) {
    controller_.zoom(std::pow(zoom_a_notch, event.notches));
    draw();
  } else if (event.kind == move && drag_) {
    controller_.orbit(radians_a_pixel * (event.x - drag_->x), radians_a_pixel * (event.y - drag_->y));
    // Each move counts from the one before, not from the press. Going from x = 100 to 110 turns by
    // 0.1 radian, and the next move starts at 110.
    drag_ = event;
    draw();
  } else {
    return false;
  }
  return true;
}

void WindowsWorkbench::paint() {
  // An empty picture takes the place of the last model drawn.
  if (!controller_.model) return window_.show_picture(id::preview, {});
  // Read at each paint, so a resized preview is not drawn stretched.
  controller_.camera.aspect = preview_.aspect();
  if (std::string error; !preview_.draw(controller_.scene(), controller_.camera, error)) report(error);
}

bool WindowsWorkbench::open(const std::filesystem::path& content, const std::filesystem::path& visuals,
                            std::string& error) {
  // On failure the paths, the list and the report stay as they were.
  if (!controller_.open(content, visuals, error)) return false;
  window_.set_text(id::content_path, content.string());
  window_.set_text(id::visuals_path, visuals.string());
  filter_units();
  refresh();
  return true;
}

bool WindowsWorkbench::select(std::string_view key, std::string& error) {
  bool selected = false;
  try {
    selected = controller_.select(key, error);
    // A plain refusal leaves the window as it is. An exception goes on to refresh(), yet the
    // answer is still false.
    if (!selected) return false;
  } catch (const std::exception& failure) {
    error = failure.what();  // of its script; the unit before it is gone all the same
  }
  refresh();
  return selected;
}

void WindowsWorkbench::report(std::string_view text) { window_.set_text(id::status, text); }

void WindowsWorkbench::refresh() {
  // Counted up first, so test results begun for the earlier state can be told from those for the
  // new one.
  ++refresh_generation_;
  window_.set_text(id::inspection, controller_.inspection());
  window_.select(id::detail, static_cast<int>(controller_.detail));
  window_.select(id::team, static_cast<int>(controller_.team));
  window_.select(id::smoke, static_cast<int>(controller_.smoke));
  std::vector<std::string> situations;
  if (controller_.unit) {
    for (const Situation& one : controller_.unit->situations)
      situations.push_back(one.label + " (" + one.script_name + ')');
  }
  // Rows follow the unit's own list of situations, so a row number is also an index into it.
  // Without a unit the list is emptied.
  window_.set_items(id::situation, std::move(situations));
  window_.select(id::situation, 0);
  window_.set_text(id::test_results,
                   "Run runtime tests to inspect this unit's loading, rig, geometry, script and death effects.");
  draw();
}

// Needs an open catalog. `visible_keys_` and the list are refilled together, so that row n shows
// the key at n; the selection is cleared because old row numbers no longer fit.
void WindowsWorkbench::filter_units() {
  visible_keys_ = controller_.filter(window_.text(id::filter));
  std::vector<std::string> lines;
  for (const std::string& key : visible_keys_) lines.push_back(key + "  " + controller_.catalog->title(key).first);
  window_.set_items(id::unit_list, std::move(lines));
  window_.select(id::unit_list, -1);
}

// No selection, -1, reads as row 0, even when the list is empty, so a caller must check the size
// before indexing.
std::size_t WindowsWorkbench::selection(int list) const { return std::max(window_.at(list).selection, 0); }

// What is no number counts as the least.
int WindowsWorkbench::number(int field, int least, int most) const {
  const char* text = window_.text(field).c_str();
  char* end = nullptr;
  const long value = std::strtol(text, &end, 10);
  // The whole text must be a number. With limits 0 and 100, "250" gives 100, while "12a" and an
  // empty field give 0. strtol stops at the limits of long on overflow, and the clamp brings that
  // into range.
  return end == text || *end ? least : static_cast<int>(std::clamp<long>(value, least, most));
}

}  // namespace kry::workbench
