// The rows of the skirmish screen: who plays, with which side, colour, friends and resources.
#include "ui/frontend-state/skirmish-slots.h"

#include <algorithm>
#include <stdexcept>

namespace zq::ui::frontend_state::skirmish_ui {
namespace {

namespace controller = game_entry::controller;

constexpr i32 colors = 10, ally_groups = 6, hidden_icon = 10;

struct Column {
  const char* name;
  i16 x;
  u16 width;
  bool picture;
  u16 second_attrib;
  i32 stages;
  const char* sprite;
  const char* help;
};
// Here the names link up with the rest: show_slot, side_fields and press_slot_widget use the same
// words, so a change here has to be made there too.
constexpr Column columns[] = {
    {"Player", 45, 112, false, 0, 0, "skirmname", ""},
    {"Side", 163, 45, false, 0, 2, "SIDEx", ""},
    {"Color", 214, 20, true, 0, 0, "",
     "Left click for the next color. Right click for the previous color. An occupied color swaps the two players' "
     "colors."},
    {"Allies", 241, 40, true, 0, 0, "", "Click to select an allegiance symbol."},
    {"Metal", 286, 45, false, 1, 0, "skirmmet", "Left click to increase metal. Right click to decrease metal."},
    {"Energy", 337, 45, false, 1, 0, "skirmmet", "Left click to increase energy. Right click to decrease energy."},
};
constexpr const char* side_fields[] = {"Side", "Allies", "Metal", "Energy", "Color"};

// "Metal" and 3 give "Metal3". handle_event reads the slot back from the last character alone, so
// this holds for slots 0 to 9.
std::string numbered(const char* name, i32 slot) { return name + std::to_string(slot); }

// Goes from open to computer to human and back to open, but skips human if there is one already.
// The count is taken while this slot is still a computer, so a human it finds sits in another row.
i32 next_controller(const SkirmishSettings& settings, i32 current) {
  switch (current) {
    case controller::open:
      return controller::computer;
    case controller::human:
      return controller::open;
    case controller::computer:
      return game_entry::human_count(settings) ? controller::open : controller::human;
    default:
      return current;
  }
}

void set_color(SkirmishSettings& settings, i32 slot, i32 color, Host& host) {
  slot_at(settings, slot).color = color;
  host.set_image_frame(numbered("Color", slot), color);
}

}  // namespace

std::span<game_entry::SkirmishSlot> slots_in_use(SkirmishSettings& settings) {
  if (settings.slot_count > settings.slots.size()) {
    throw std::invalid_argument("skirmish slot count outside the slot storage");
  }
  return std::span{settings.slots}.first(settings.slot_count);
}
std::span<const game_entry::SkirmishSlot> slots_in_use(const SkirmishSettings& settings) {
  return slots_in_use(const_cast<SkirmishSettings&>(settings));
}

game_entry::SkirmishSlot& slot_at(SkirmishSettings& settings, i32 slot) {
  const auto slots = slots_in_use(settings);
  if (slot < 0 || static_cast<std::size_t>(slot) >= slots.size()) throw std::out_of_range("skirmish slot index");
  return slots[static_cast<std::size_t>(slot)];
}

// Each field is replaced on its own, and only when out of range. A bad color in slot 3 becomes 3,
// even if another slot has that color; metal and energy stay as they are. With a side_count of 0
// every side becomes 0.
void settle_slots(SkirmishSettings& settings, i32 side_count) {
  const auto below = [](i32 value, i32 limit) { return value >= 0 && value < limit; };
  i32 index = 0;
  for (game_entry::SkirmishSlot& slot : slots_in_use(settings)) {
    if (!below(slot.controller, controller::computer + 1)) slot.controller = controller::open;
    if (!below(slot.side, side_count)) slot.side = 0;
    if (!below(slot.color, colors)) slot.color = index % colors;
    if (!below(slot.ally_group, ally_groups)) slot.ally_group = game_entry::no_alliance;
    ++index;
  }
}

// Spreads the rows evenly around y 169. For 4 slots step is 50 and y starts at (180 - 150) / 2 +
// 79 = 94, giving rows at 94, 144, 194 and 244. For 10 slots step is 20, the height of a gadget,
// so the rows just touch.
void create_slot_widgets(const SkirmishSettings& settings, Host& host) {
  const i32 count = static_cast<i32>(slots_in_use(settings).size());
  if (!count) throw std::runtime_error("skirmish layout requires player slots");
  const i32 step = 200 / count;
  i32 y = (180 - step * (count - 1)) / 2 + 79;
  for (i32 slot = 0; slot < count; ++slot, y += step) {
    for (const Column& column : columns) {
      SlotWidget widget;
      widget.picture = column.picture;
      widget.name = numbered(column.name, slot);
      widget.x = column.x;
      widget.y = static_cast<i16>(y);
      widget.width = column.width;
      widget.height = 20;
      widget.attribs[0] = column.picture ? 0 : 2;
      widget.attribs[1] = column.second_attrib;
      widget.stages = column.stages;
      widget.sprite = column.sprite;
      if (*column.help) widget.help = host.translate_ui(column.help);
      host.create_slot_widget(widget);
    }
  }
}

void show_controller(i32 slot, i32 controller, Host& host) {
  // Indexed by the controller's value, so the order has to follow the controller constants.
  constexpr const char* labels[] = {"Open", "Player", "Computer"};
  if (controller < 0 || controller > 2) return;
  host.set_text(host.frontend_menu(), numbered("Player", slot), host.translate_ui(labels[controller]), 0);
}

void show_slot(const game_entry::SkirmishSlot& slot, i32 index, Host& host) {
  show_controller(index, slot.controller, host);
  if (!slot.enabled()) enable_slot(index, false, host);
  host.set_side_stage(numbered("Side", index), slot.side);
  host.set_text(host.frontend_menu(), numbered("Metal", index), std::to_string(slot.metal), 10);
  host.set_text(host.frontend_menu(), numbered("Energy", index), std::to_string(slot.energy), 10);
  host.set_image(numbered("Color", index), Sprite::player_colors, slot.color);
  // The right sign depends on the other rows too, so the hidden one stands here until populate has
  // shown each row and calls update_alliance_images.
  host.set_image(numbered("Allies", index), Sprite::ally_icons, hidden_icon);
}

void cycle_player(SkirmishSettings& settings, i32 slot, Host& host) {
  game_entry::SkirmishSlot& player = slot_at(settings, slot);
  player.controller = next_controller(settings, player.controller);
  show_controller(slot, player.controller, host);
  // An open slot doesn't hold its color, so another row may have taken it meanwhile. With ten rows
  // and a clash, at most nine colors are taken and one is free; if none is, the clash stays.
  if (player.enabled() && color_in_use(settings, player.color, slot)) {
    const u32 free = first_unused_color(settings);
    if (free != no_color) set_color(settings, slot, static_cast<i32>(free), host);
  }
  enable_slot(slot, player.enabled(), host);
  update_alliance_images(settings, host);
}

void cycle_color(SkirmishSettings& settings, i32 slot, bool backward, Host& host) {
  const i32 frames = host.color_frame_count();
  if (frames <= 0) throw std::runtime_error("empty player color animation");
  const i32 count = std::min(frames, colors);
  const i32 old = slot_at(settings, slot).color;
  // Adding count keeps a step back from going negative: from color 0 with 10 colors, -1 % 10 is
  // -1, and (-1 + 10) % 10 gives 9.
  const i32 next = ((old + (backward ? -1 : 1)) % count + count) % count;
  for (i32 other = 0; other < static_cast<i32>(settings.slot_count); ++other) {
    const game_entry::SkirmishSlot& player = slot_at(settings, other);
    // The enabled holder of the new color gets the old one in exchange. Open rows are passed over;
    // cycle_player settles a clash when they come back.
    if (other != slot && player.enabled() && player.color == next) set_color(settings, other, old, host);
  }
  set_color(settings, slot, next, host);
  host.invalidate_menu();
}

void cycle_alliance(SkirmishSettings& settings, i32 slot, Host& host) {
  i32& group = slot_at(settings, slot).ally_group;
  // Both the group left and the group joined change size, so other rows may need a new sign too.
  group = (group + 1) % ally_groups;
  update_alliance_images(settings, host);
}

i32 advance_side(SkirmishSettings& settings, i32 slot, i32 side_count) {
  if (side_count <= 0) throw std::runtime_error("empty side table");
  i32& side = slot_at(settings, slot).side;
  // With 3 sides, side 2 gives next 3: the side becomes 0 and the result 1. From side 0 or 1 the
  // result is 0.
  const i32 next = side + 1;
  side = next % side_count;
  return next / side_count;
}

void enable_slot(i32 slot, bool enabled, Host& host) {
  // Stays on even for an open row, since this button is the way to give the row a player again.
  host.set_enabled(numbered("Player", slot), true);
  for (const char* field : side_fields) host.set_enabled(numbered(field, slot), enabled);
}

// Two signs for each group, and for nobody's allies: of several players, and of one alone. Some files lack the last.
void update_alliance_images(const SkirmishSettings& settings, Host& host) {
  const i32 signs = host.team_icon_frame_count().value_or(0);
  i32 index = 0;
  for (const game_entry::SkirmishSlot& slot : slots_in_use(settings)) {
    const u32 members = alliance_members(settings, slot.ally_group);
    // Group 2 shows frame 4 with several members and 5 with one. Only enabled slots count, so an
    // open row may find no members and get the hidden sign.
    const i32 sign = members ? 2 * slot.ally_group + (members == 1) : hidden_icon;
    // With 11 frames there is no frame 11, so a lone member of group 5 falls back to 10. Lower
    // signs pass through unchanged, even when the count is unknown and taken as 0.
    host.set_image_frame(numbered("Allies", index++), sign < signs ? sign : std::min(sign, hidden_icon));
  }
  host.invalidate_menu();
}

bool all_slots_disabled(const SkirmishSettings& settings) {
  return std::ranges::none_of(slots_in_use(settings), &game_entry::SkirmishSlot::enabled);
}

bool color_in_use(const SkirmishSettings& settings, i32 color, i32 except_slot) {
  i32 index = 0;
  return std::ranges::any_of(slots_in_use(settings), [&](const game_entry::SkirmishSlot& slot) {
    // The counter has to stay in the first operand, so that it moves on for open slots too. An
    // except_slot of -1 excludes nobody.
    return index++ != except_slot && slot.enabled() && slot.color == color;
  });
}

u32 first_unused_color(const SkirmishSettings& settings) {
  for (i32 color = 0; color < colors; ++color) {
    if (!color_in_use(settings, color, -1)) return static_cast<u32>(color);
  }
  return no_color;
}

u32 alliance_members(const SkirmishSettings& settings, i32 group) {
  return static_cast<u32>(std::ranges::count_if(slots_in_use(settings), [&](const game_entry::SkirmishSlot& slot) {
    return slot.enabled() && slot.ally_group == group;
  }));
}

}  // namespace zq::ui::frontend_state::skirmish_ui
