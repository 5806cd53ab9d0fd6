// Hands: a battle of clicks, keys and chat.
#include "sim/battles/hands/hands.h"

#include "sim/match-runtime/match-outcome.h"
#include "view/world-view.h"

namespace zq::test {
namespace {

// What all this leaves on the screen.
void look(Field& field) {
  // Reads and changes nothing, so it can stand last and show the sum of the tick. Empty unit
  // slots, those with type 0, leave no note.
  const World& world = field.match.world;
  const WorldView& view = field.view;
  field.note({view.panel_unit, view.hud_flags, world.followed_unit.number(), view.info_unit, view.visible_count,
              view.hover_unit, world.game_speed, view.message_head, view.message_tail});
  for (const zq::Unit& unit : field.match.state.units) {
    if (unit.type_index != 0) field.note({unit.state_flags, unit.squad, unit.activation});
  }
  for (const MessageEntry& entry : view.messages) {
    for (const char letter : entry.text) field.note({letter});
    field.note({entry.tick, entry.unit, entry.player_byte, entry.flags});
  }
}

}  // namespace

void play_with_both_hands(Field& field, u32 tick) {
  if (tick == 0) {
    const char* const ours[] = {"ARMPW", "ARMPW", "ARMFLASH", "FXAWRIT", "FXAWRIT", "ARMCOM", "ARMFAV", "FXAFIGH"};
    // Two rows of four, at z 600 and 690. They are added before all else so that their numbers can
    // follow on from "first", which queueing relies on.
    for (i32 i = 0; i < 8; ++i) {
      const u16 unit = field.add(0, ours[i], 480 + 70 * (i % 4), 600 + 90 * (i / 4));
      if (i == 0) field.named["first"] = unit;
    }
    field.named["works"] = field.add(0, "ARMLAB", 800, 640);
    field.add(0, "FXAAIRW", 900, 800);
    field.named["sun"] = field.add(0, "ARMSOLAR", 520, 800);
    field.add(1, "CORAK", 620, 760), field.add(1, "CORMSTOR", 1500, 1500);
    follow_player_alliances(field.match, 0);
  }
  // Selecting goes first because it places the camera from which pointing casts its rays. All four
  // need the names that tick 0 has stored.
  select_by_hand(field, tick);
  queue_by_hand(field, tick);
  point_by_hand(field, tick);
  chat_by_hand(field, tick);
  look(field);
  if (tick % 100 == 0) field.pay();
}

}  // namespace zq::test
