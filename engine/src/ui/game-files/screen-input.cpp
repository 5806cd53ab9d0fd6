/*
 * Turns presses, keys and scrolling into changes of the model and the interaction, and answers
 * with a request for the caller. A pointer's control, such as hit_test finds, goes through
 * press_down and press_up, while keys enter at press_key. Both ways end in act, which hands over
 * to act_on_sheet as long as a sheet is open. Controls are looked up among the open items of the
 * layout passed in, so that layout should be the one made from the current model. The page and the
 * sheet share model.scroll, which is why opening or closing a sheet sets it to 0.
 */
#include "ui/game-files/screen-input.h"

#include <utility>

#include "ui/game-files/contents.h"
#include "ui/game-files/sheet-parts.h"

namespace zq::ui::game_files {
namespace {

constexpr Outcome handled{Request::handled};
// In points, not pixels. A page is nine tenths of the view, so a strip of the old text stays
// visible for orientation.
constexpr f32 scroll_step = 40, page_part = 0.9f;

// Searches only what lies above the last scrim, so a control behind an open sheet is not found.
// The empty control is turned away first, since it would match items that have none. The pointer
// leads into the layout and lasts only while its items stay unchanged.
const Item* item_of(const ScreenLayout& layout, Control control) {
  if (!control) return nullptr;
  const auto items = open_items(layout.sheet);
  const auto item = std::find_if(items.begin(), items.end(), [&](const Item& one) { return one.control == control; });
  return item == items.end() ? nullptr : &*item;
}

bool usable(const ScreenLayout& layout, Control control) {
  const Item* item = item_of(layout, control);
  return item && item->enabled;
}

Outcome open_sheet(Model& model, Sheet sheet, u16 row = 0) {
  model.sheet = sheet;
  model.sheet_row = row;
  model.scroll = 0;
  return handled;
}

// Leaves sheet_row as it is; act_on_sheet still reads it after closing.
void close_sheet(Model& model) {
  model.sheet = Sheet::none;
  model.scroll = 0;
}

const Action* action_of(const std::vector<Action>& actions, Control control) {
  const auto action = std::find_if(actions.begin(), actions.end(),
                                   [&](const Action& one) { return one.control == control && one.enabled; });
  return action == actions.end() ? nullptr : &*action;
}

// The content is fetched before the sheet closes, because it is made from the model, and the
// action found points into that copy. A control that is not among the enabled actions does nothing
// and leaves the sheet open.
Outcome act_on_sheet(Model& model, Control control) {
  const SheetContent content = sheet_content(model);
  const Action* action = action_of(content.actions, control);
  if (!action) return {};
  close_sheet(model);
  if (action->request == Request::none) return handled;
  // Only these two requests concern the part whose sheet was open, so only they carry its row.
  // Others get 0.
  const bool of_row = action->request == Request::remove_part_later || action->request == Request::remove_demo_data;
  return {action->request, of_row ? model.sheet_row : u16{0}};
}

// Checks the model again instead of relying on the layout: row indexes must lie within
// model.parts, and changes to installed files are refused while a replacement waits.
Outcome act(Model& model, Control control) {
  if (model.sheet != Sheet::none) return act_on_sheet(model, control);
  const bool is_row = control.index < model.parts.size(), may_change = !model.replacement_waiting;
  switch (control.kind) {
    case ControlKind::none:
    case ControlKind::sheet_action:
      return {};
    case ControlKind::language:
      return {model.embedded ? Request::none : Request::open_language};
    case ControlKind::choose_folder:
      return {Request::pick_folder};
    case ControlKind::copied_it:
      return {Request::check_copied};
    case ControlKind::choose_installer:
      return {Request::pick_installer};
    case ControlKind::banner_check_again:
    case ControlKind::banner_discard:
    case ControlKind::cancel_replacement: {
      // The banner is built anew to learn which request its button stands for. If the button is
      // gone or disabled by now, nothing happens.
      const BannerContent content = banner_content(model);
      const Action* action = action_of(content.actions, control);
      return action ? Outcome{action->request} : Outcome{};
    }
    case ControlKind::cancel_looking:
      return {Request::cancel_scan};
    case ControlKind::use_nested:
      return control.index < model.nested_folders.size() ? Outcome{Request::use_nested, control.index} : Outcome{};
    case ControlKind::check_it:
      return {Request::accept_folder};
    case ControlKind::toggle_part:
      if (!is_row || !model.parts[control.index].optional) return {};
      model.parts[control.index].included = !model.parts[control.index].included;
      return handled;
    case ControlKind::mod_details:
      return is_row ? open_sheet(model, Sheet::refused_mod, control.index) : Outcome{};
    case ControlKind::left_out_details:
      return open_sheet(model, Sheet::left_out);
    case ControlKind::copy:
      // Without enough space nothing starts. If game files would be replaced, a sheet asks first
      // and its action carries the request.
      if (model.short_of_space) return {};
      return model.replaces_game_files ? open_sheet(model, Sheet::replace_files) : Outcome{Request::start_copy};
    case ControlKind::check_space:
      return {Request::recheck_space};
    case ControlKind::stop_copy:
      return open_sheet(model, Sheet::stop_copying);
    case ControlKind::play:
      return {Request::go_home};
    case ControlKind::remove_old_folder:
      return open_sheet(model, Sheet::remove_old_folder);
    case ControlKind::problem_action: {
      const ProblemContent content = problem_content(model);
      const Action* action = action_of(content.actions, control);
      return action ? Outcome{action->request, control.index} : Outcome{};
    }
    case ControlKind::go_back:
      return {Request::back};
    case ControlKind::check_again:
      return {Request::check_installed};
    case ControlKind::add_files:
      return may_change ? open_sheet(model, Sheet::add_files) : Outcome{};
    case ControlKind::remove_part:
      return may_change && is_row ? open_sheet(model, Sheet::remove_part, control.index) : Outcome{};
    case ControlKind::replace_files:
      return {may_change ? Request::pick_replacement : Request::none};
    case ControlKind::remove_all:
      return may_change ? open_sheet(model, Sheet::remove_all) : Outcome{};
    case ControlKind::done_manage:
      return change_waits(model) ? open_sheet(model, Sheet::from_next_start) : Outcome{Request::leave};
  }
  return {};
}

// An open sheet takes the first step back. After that the step decides: copying asks before it
// stops, checking ignores the key, and managing does the same as its done button.
Outcome go_back(Model& model) {
  if (model.sheet != Sheet::none) {
    close_sheet(model);
    return handled;
  }
  switch (model.step) {
    case Step::first_run:
    case Step::ready_to_play:
      return {model.embedded ? Request::back : Request::none};
    case Step::looking:
      return {Request::cancel_scan};
    case Step::nested_offer:
    case Step::already_there:
    case Step::ready_to_copy:
    case Step::problem:
      return {Request::back};
    case Step::copying:
      return open_sheet(model, Sheet::stop_copying);
    case Step::checking:
      return {};
    case Step::manage:
      return act(model, {ControlKind::done_manage});
  }
  return {};
}

void scroll_into_view(Model& model, const ScreenLayout& layout, Control control) {
  const Item* item = item_of(layout, control);
  const Rect& view = layout.sheet.scroll_view;
  if (!item || view.height <= 0 || item->clip.height <= 0) return;
  const i32 above = item->rect.y - view.y, below = above + item->rect.height - view.height;
  const i32 distance = above < 0 || item->rect.height > view.height ? above : std::max(below, 0);
  const f32 points = static_cast<f32>(distance) / layout.sheet.scale;
  scroll(model, layout, distance > 0 ? std::ceil(points) : std::floor(points));
}

Outcome move_focus(Model& model, Interaction& interaction, const ScreenLayout& layout, bool forward) {
  const auto& order = layout.focus_order;
  if (order.empty()) return {};
  const auto place = std::find(order.begin(), order.end(), interaction.focus);
  // The focus can be missing from the order, for instance after a sheet has opened. It then enters
  // at the first or last control, depending on the direction.
  if (place == order.end()) {
    interaction.focus = forward ? order.front() : order.back();
  } else if (interaction.focus_shown) {  // else the first key only shows where the player is
    const std::size_t at = static_cast<std::size_t>(place - order.begin()), count = order.size();
    // Adding count - 1 steps back without going below zero in an unsigned number: from 0 of 4, (0
    // + 3) % 4 gives 3, the last one.
    interaction.focus = order[(at + (forward ? 1 : count - 1)) % count];
  }
  interaction.focus_shown = true;
  scroll_into_view(model, layout, interaction.focus);
  return handled;
}

// A focus that is not shown does not count, as the player cannot see what the key would trigger.
// The main button steps in only if the caller allows it.
Outcome activate(Model& model, Interaction& interaction, const ScreenLayout& layout, bool or_main_button) {
  Control control;
  if (interaction.focus_shown && usable(layout, interaction.focus)) {
    control = interaction.focus;
  } else if (or_main_button) {
    const auto items = open_items(layout.sheet);
    const auto main = std::find_if(items.begin(), items.end(), [](const Item& item) {
      return item.role == ItemRole::primary_button && item.enabled && item.control;
    });
    if (main != items.end()) control = main->control;
  }
  if (!control) return {};
  interaction.pressed = {};
  return act(model, control);
}

}  // namespace

Control hit_test(const Layout& layout, Point point, i32 radius) {
  const Item* item = pressed_box(open_items(layout), point, std::max(radius, 0),
                                 [](const Item& one) { return one.control && one.enabled; });
  return item ? item->control : Control{};
}

// The test for a control comes first because an item without one would equal an empty focus or
// press and be marked.
void mark_interaction(Layout& layout, const Interaction& interaction) {
  for (Item& item : layout.items) {
    item.focused = item.control && interaction.focus_shown && item.control == interaction.focus;
    item.pressed = item.control && item.control == interaction.pressed;
  }
}

// Asks for a new picture also when an earlier press ends on an unusable control, since its mark
// must go.
Outcome press_down(Interaction& interaction, const ScreenLayout& layout, Control control) {
  const bool was_pressed{interaction.pressed};
  interaction.pressed = usable(layout, control) ? control : Control{};
  return was_pressed || interaction.pressed ? handled : Outcome{};
}

// The press is cleared before anything else, so every way out ends it. Letting go over another
// control does nothing but redraw. With no press on record, a usable control acts at once.
Outcome press_up(Model& model, Interaction& interaction, const ScreenLayout& layout, Control control) {
  const Control pressed = std::exchange(interaction.pressed, {});
  const Outcome released = pressed ? handled : Outcome{};
  if ((pressed && control != pressed) || !usable(layout, control)) return released;
  interaction.focus = control;
  const Outcome outcome = act(model, control);
  return outcome ? outcome : released;
}

Outcome press_key(Model& model, Interaction& interaction, const ScreenLayout& layout, Key key) {
  // A view of 500 pixels at scale 2 is 250 points, so a page moves 225. In a tiny view it still
  // moves one scroll_step.
  const f32 page =
      std::max(static_cast<f32>(layout.sheet.scroll_view.height) / layout.sheet.scale * page_part, scroll_step);
  switch (key) {
    case Key::next:
    case Key::previous:
      return move_focus(model, interaction, layout, key == Key::next);
    case Key::activate:
    case Key::activate_focus:
      return activate(model, interaction, layout, key == Key::activate);
    case Key::back:
      interaction.pressed = {};
      return go_back(model);
    case Key::scroll_up:
      return scroll(model, layout, -scroll_step);
    case Key::scroll_down:
      return scroll(model, layout, scroll_step);
    case Key::page_up:
      return scroll(model, layout, -page);
    case Key::page_down:
      return scroll(model, layout, page);
  }
  return {};
}

// The clamp on points keeps the rounded value within i32, and the sum is made in i64 so that it
// cannot overflow. From 30 with a maximum of 50, 40 points end at 50. At the edge nothing changes,
// and no new picture is asked for.
Outcome scroll(Model& model, const ScreenLayout& layout, f32 points) {
  const i32 before = model.scroll;
  const auto moved = static_cast<i32>(std::lround(std::clamp(points, -1e6f, 1e6f)));
  model.scroll = static_cast<i32>(std::clamp<i64>(i64{before} + moved, 0, std::max(layout.sheet.max_scroll, 0)));
  return model.scroll == before ? Outcome{} : handled;
}

}  // namespace zq::ui::game_files
