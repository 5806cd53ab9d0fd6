/*
 * Holds what the player types during a match, from the opening of the line to the message that is
 * sent. SDL text events add to runtime.chat, key events edit, send or drop it, and a sent text
 * goes through say_in_match to the callbacks of chat_host, which hand it to the console and to the
 * message log. Opening starts the text input and closing stops it, so the state is changed through
 * these functions and not by hand. The text is kept as UTF-8, but its limit is counted on what
 * typed_game_text makes of it.
 */
#include "app/match/console/chat-line.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <utility>

#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/text-input.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/talk-panel.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/text/game-text.h"
#include "data/match-rules.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/players/chat.h"
#include "ui/hud/players/resource-sharing.h"
#include "ui/hud/players/team-panels.h"

namespace zq::app {
namespace {

constexpr std::size_t longest_text = 255;  // bytes, as the game writes it

// A mod may refuse the units of a player whose commander has fallen.
bool refuse_take_line(Runtime& runtime, const std::string& text) {
  const World& world = runtime.match->world;
  // Only a take command can be refused, and only under this rule; other text goes on as ordinary
  // chat.
  if (!runtime.match->rules_view()->sharing_take_requires_live_commander.on || !ui::hud::is_take_command(text))
    return false;
  const u8 fallen = ui::hud::commander_destroyed_elsewhere(
      world, world.local_player, category_registry_find(match_content(runtime).categories, "Commander"));
  if (fallen == no_player) return false;
  console_post_message(runtime, ui::hud::format_take_refusal(world.players[fallen]), sim::messages::report);
  return true;
}

ui::hud::ChatHost chat_host(Runtime& runtime) {
  return {&runtime,
          [](void* user, const std::string& text, u8 mode) { return run_console_line(runtime_of(user), text, mode); },
          [](void* user, const Player& from, const std::string& text, u8 kind, const char* recipients) {
            Runtime& runtime = runtime_of(user);
            // A refused line ends here: it is not posted, and the status text keeps the refusal.
            if (refuse_take_line(runtime, text)) return;
            sim::messages::post_chat(*runtime.view, from, text.c_str(), kind, recipients, message_hooks(runtime));
            runtime.state.status_text = text;
            runtime.state.status_text.in_log = true;
            read_speed_lock_line(runtime, text.c_str());
          }};
}

void add_text(Runtime& runtime, const std::string& more) {
  std::string& text = runtime.chat.make().text;
  text += more;
  // This first cut, to 4 * 255 = 1020 bytes, bounds the loop below, which converts the whole text
  // again for each character that it drops.
  text.resize(std::min(text.size(), 4 * longest_text));  // no character takes more than four bytes
  while (typed_game_text(runtime, text).size() > longest_text) text.resize(present::last_character_start(text));
}

}  // namespace

bool chat_open(const Runtime& runtime) { return runtime.chat && runtime.chat.get()->open; }

void open_chat_line(Runtime& runtime) {
  if (!runtime.match || chat_open(runtime) || local_player_watches(runtime)) return;
  // Clears when_closed too, so a caller who wants to hear of the closing must set it after this.
  runtime.chat.make() = {true, {}, {}, {}};
  runtime.state.status_text = "Message";
  if (risen_chat_line_height(runtime) > 0) close_unit_info(runtime);  // it would lie over the line
  const auto area = chat_text_area(runtime);
  // The far edges are inclusive: an area at 10 with a width of 100 ends at 109.
  start_text_input(runtime, Rect32{area.x, area.y, area.x + area.width - 1, area.y + area.height - 1});
}

void close_chat_line(Runtime& runtime) {
  // The state is emptied before the callback runs, so the callback finds the line closed and may
  // open it again.
  const auto when_closed = std::exchange(runtime.chat.make(), {}).when_closed;
  stop_text_input(runtime);
  if (when_closed) when_closed();
}

void submit_chat_line(Runtime& runtime) {
  // Returns before anything is closed, so the text stays and can be sent later.
  if (net_input_suspended(runtime)) {
    runtime.state.status_text = "Connection recovery in progress";
    return;
  }
  // Taken before the closing, which empties the state.
  const std::string text = typed_game_text(runtime, runtime.chat.make().text);
  close_chat_line(runtime);
  if (runtime.match) say_in_match(runtime, text);
}

// Not every keyboard on a screen has an Enter, and one that was put away leaves the line open.
void press_chat(Runtime& runtime) {
  if (!chat_open(runtime)) return open_chat_line(runtime);
  add_text(runtime, std::exchange(runtime.chat.get()->composition, {}));  // it shows like the rest
  runtime.chat.get()->text.empty() ? close_chat_line(runtime) : submit_chat_line(runtime);
}

void say_in_match(Runtime& runtime, const std::string& text) {
  ui::hud::send_chat_line(*runtime.view, text, chat_host(runtime));
}

bool chat_line_key(Runtime& runtime, const SDL_KeyboardEvent& key) {
  if (!chat_open(runtime)) return false;
  std::string& text = runtime.chat.make().text;
  // Stands before the test for repeats, so that a held Backspace goes on deleting, while Escape
  // and Enter need a fresh press.
  if (key.key == SDLK_BACKSPACE) text.resize(present::last_character_start(text));
  if (key.repeat) return true;  // the Enter that opened the line may still be down
  if (key.key == SDLK_ESCAPE) close_chat_line(runtime);
  if (key.key == SDLK_RETURN || key.key == SDLK_KP_ENTER) submit_chat_line(runtime);
  // An open line takes the other keys as well, so that typing sets off nothing else.
  return true;
}

bool chat_line_text(Runtime& runtime, const SDL_Event& event) {
  if (!chat_open(runtime)) return false;
  std::string& composition = runtime.chat.make().composition;
  if (event.type == SDL_EVENT_TEXT_EDITING) {
    composition = event.edit.text ? event.edit.text : "";
    return true;
  }
  if (event.type != SDL_EVENT_TEXT_INPUT) return false;
  composition.clear();
  add_text(runtime, event.text.text);
  return true;
}

}  // namespace zq::app
