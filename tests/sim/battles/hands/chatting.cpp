// Chatting: lines that come, stay and go, and those of them that change the speed.
#include <string>

#include "sim/battles/hands/hands.h"
#include "sim/match-runtime/match.h"
#include "view/messages.h"
#include "view/speed.h"
#include "view/world-view.h"

namespace zq::test {
namespace {

namespace messages = sim::messages;
namespace speed = sim::speed;

// Posts chat, notices and speed changes by step number, and notes the sounds, changes and camera
// jumps they cause. heard_by makes the callbacks, which reach the field through user, so the field
// must outlive them. chat_by_hand passes them to each call that can report back, and goes through
// nine kinds of line in turn.
messages::Hooks heard_by(Field& field) {
  return {.user = &field,
          .play_sound =
              [](void* user, const char* name) {
                static_cast<Field*>(user)->note({7, name[0]});
              },
          .changed = [](void* user) { static_cast<Field*>(user)->note({8}); },
          .random = [](void*) { return 1u; },
          .center_on =
              [](void* user, i32 x, i32 z, bool) {
                static_cast<Field*>(user)->note({9, x, z});
              }};
}

}  // namespace

// The first speaker is player 0 and the other player 1. All lines go to field.view, which keeps
// them between steps, while the players are read from the world.
void chat_by_hand(Field& field, u32 step) {
  const messages::Hooks log = heard_by(field);
  const World& world = field.match.world;
  WorldView& view = field.view;
  const zq::Player &we = world.players[0], &they = world.players[1];
  if (step == 0) messages::set_log_options(view, 5, 90, 1, 1);
  switch (step % 9) {
    // Comes at steps 0, 9, 18 and so on, so calls without and with a name to address take turns.
    case 0:
      messages::post_chat(view, we,
                          "All hands to the gravel pit, and bring the long ladders, the ropes and the lamps with you",
                          1, step % 2 ? "them" : nullptr, log);
      break;
    case 1:
      messages::post_message(view, "A drill stands still", 1, field.named["first"], 0, log);
      break;
    // The string is a temporary that lives until the call returns. Its dots number 50 at step 2,
    // 51 at step 11 and 54 at step 38.
    case 2:
      // Too long for a line, which must not end within a letter.
      messages::post_notice(view, (std::string(50 + step / 9 % 5, '.') + "Grüße aus Ærøskøbing, 我们在这里 𝄞").c_str(),
                            log);
      break;
    case 3:
      messages::post_kill_lead(view, they, 3, log);
      break;
    case 4:
      messages::post_elimination(view, they, log);
      break;
    case 5:
      messages::cycle_reported_units(view, log);
      break;
    case 6:
      // Asks for speeds from 8 to 12: step 6 gives 9, step 15 gives 8, step 24 gives 12.
      speed::set_speed(view, 8 + static_cast<i32>(step % 5), log, {});
      break;
    case 7:
      step % 2 ? speed::raise_speed(view, log, {}) : speed::lower_speed(view, log, {1, 9});
      break;
    default: {
      const auto lock = speed::read_lock_line(step % 2 ? ".syncon  -3 12" : ".SyncOff");
      field.note({static_cast<i64>(lock.mode), lock.low, lock.high, messages::expire_oldest_message(view)});
      if (step % 4 == 0) messages::post_departure(view, 1, log);
    }
  }
}

}  // namespace zq::test
