// What the battle room shows: a row for each seat, the host's options, the map and the chat.
#include <algorithm>

#include "present/text/game-text.h"
#include "ui/multiplayer/panels/side-panels.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/room-screen.h"
#include "ui/multiplayer/room/seating.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// Copies a template row of controls once for each seat, then refreshes the copies from the lobby's
// state on each status update. lobby_build_rows has to run before the rows can be seen, because
// the refresh finds controls by name and seat number, and writes to a name it cannot find go
// nowhere. lobby_update_status settles readiness, the host's rules and the alliances first and
// draws the rows last, so they show the settled state. It does more than draw: it can reject
// computers, take the watching option from a seat, and send player info.
constexpr std::string_view kRowKeys[] = {"PLAYERx", "READYx", "LOGOx", "SIDEx",     "PINGx",
                                         "MEMx",    "RESx",   "ALLYx", "TEAMICONSx"};
constexpr i32 row_height = 20;
constexpr u32 watching_side = 2;  // stage of the side button

// The local row is tested first for PLAYERx: his own name turns into a plain label, while the
// other names stay controls that can be pressed. RESx is the reverse, a label in the other rows
// and a control in his own. ALLYx starts hidden until show_player_row decides on it.
void adapt_copy(Control& copy, std::string_view key, bool local_row) {
  copy.active = true;
  copy.quick_key = 0;
  if (key == "PLAYERx" && local_row) {
    control_make_label(copy);
    copy.attribs = control_attrib::left | control_attrib::no_sprite;
  } else if (key == "PLAYERx") {
    copy.attribs |= control_attrib::plain_face | control_attrib::no_quick_key;
  } else if (key == "PINGx" || key == "MEMx" || (key == "RESx" && !local_row)) {
    control_make_label(copy);
  } else if (key == "RESx") {
    copy.attribs |= control_attrib::no_quick_key;
  } else if (key == "ALLYx") {
    copy.active = false;
  }
}

struct Row {
  Panel& panel;
  i32 seat;

  // One that the layout lacks is changed to no effect.
  Control& operator[](std::string_view name) {
    // All names that the layout lacks share the one `missing` control of this Row, so a value read
    // back from it may belong to another name. The reference lives no longer than the Row.
    Control* control = panel_control(panel, numbered(name, seat));
    return control ? *control : missing;
  }
  Control missing{};
};

// No translation can be filed under a name with brackets.
std::string blocked_text(const Lobby& lobby) {
  // A lookup that hands back its own key counts as untranslated, and the bracketed word is shown
  // instead.
  const std::string text = lobby_translate(lobby, "BLOCKED");
  return text == "BLOCKED" ? "[BLOCKED]" : text;
}

bool occupied(const Lobby& lobby, const Player& player) { return slot_active(player) || slot_watches(lobby, player); }

// `ready`: the local player is, and changes nothing any more.
void show_empty_row(const Lobby& lobby, Row row, bool ready) {
  const bool blocked = slot_player(lobby, row.seat).controller == blocked_seat;
  row["PLAYER"].text = blocked ? blocked_text(lobby) : lobby_translate(lobby, "UNUSED");
  row["PLAYER"].grayed = ready;
  // PLAYER is left out of this list, so an empty or blocked seat still shows its text and can be
  // pressed until the local player is ready.
  for (const char* name : {"LOGO", "SIDE", "TEAMICONS", "RES", "PING", "MEM", "ALLY", "READY"})
    row[name].active = false;
  // The controls are reused for whoever sits here, so the mark of the last player has to be
  // cleared.
  row["READY"].value = 0;
  row["READY"].grayed = true;
}

std::string ping_text(const Lobby& lobby, const Player& player) {
  if (!slot_remote_playing(lobby, player)) return lobby_translate(lobby, "n/a");
  // The mark appears on the host's machine alone, once the unit comparison with that player is
  // complete: a ping of 85 then reads "85:s".
  const bool compared = local_seat_hosts(lobby) && unit_sync_peer_complete(lobby, id_of(player));
  return std::to_string(player.link.ping) + (compared ? ":s" : "");
}

void show_player_row(const Lobby& lobby, Row row, bool ready) {
  const Player& player = slot_player(lobby, row.seat);
  const Player& self = local_player(lobby);
  const PlayerSetupInfo& setup = player_info(lobby, player);
  const bool human = slot_human(lobby, player), watches = slot_watches(lobby, player);
  // `fixed` and `own` differ for computers that run here: their side, colour and team can be
  // changed, but their READY stays grayed, since it is copied from the local player in
  // lobby_share_readiness.
  const bool fixed = ready || !runs_here(player), own = player.controller == controller::human;
  const auto show = [&](const char* name, bool active, bool grayed) -> Control& {
    Control& control = row[name];
    control.active = active;
    control.grayed = grayed;
    return control;
  };
  show("PLAYER", true, ready).text = text_of(player.name);
  // The logo stays hidden until the seat has a colour, because the colour is also the stage to
  // draw.
  Control& logo = show("LOGO", setup.colour != no_colour, fixed);
  logo.stage = setup.colour;
  logo.hot = !ready;
  show("SIDE", true, fixed).stage = static_cast<u8>(watches ? watching_side : setup.side);
  show("TEAMICONS", !watches, fixed);
  show("RES", true, ready).text =
      human ? std::to_string(setup.screen_width) + "x" + std::to_string(setup.screen_height) : "";
  show("PING", true, false).text = ping_text(lobby, player);
  show("MEM", true, false).text = human ? std::to_string(setup.memory) : "";
  const bool may_ally = !slot_watches(lobby, self) && !watches && !runs_here(player) && !slot_computer(lobby, player);
  // Two bits make four stages: 2 when that player has allied with us, 1 when we have allied with
  // him. So 0 is no alliance, 1 is our offer alone, 2 is his alone and 3 is mutual.
  show("ALLY", may_ally, ready).stage = static_cast<u8>(self.allied_by[row.seat] * 2 + self.allies[row.seat]);
  show("READY", true, !own).value = has_option(setup, setup_option::ready);
}

void show_map_line(const Lobby& lobby, Panel& panel) {
  const PlayerSetupInfo* host = host_info(lobby);
  // A guest without the host's map has no title to look up, so the file name from the host's
  // record is shown and the MAP button is grayed. The host himself is never treated as lacking it.
  const bool lacking = host && !local_seat_hosts(lobby) && !lobby_has_host_map(lobby);
  panel_set_text(panel, "MAPNAME",
                 lacking                ? present::file_name_text(text_of(host->map_name))
                 : lobby_has_map(lobby) ? selected_map_title(lobby)
                                        : lobby_translate(lobby, "NOT SELECTED"));
  panel_set_grayed(panel, "MAP", lacking);
}

// Runs with every status update on every machine, not only the host's. The game mode is read from
// the local player's info, but the watching rule from the host's, so without a known host no
// watcher is touched.
void enforce_host_options(Lobby& lobby) {
  const PlayerSetupInfo* host = host_info(lobby);
  for (Player& player : seats(*lobby.game)) {
    if (commander_mode(local_info(lobby)) == deathmatch && slot_computer(lobby, player)) {
      lobby_reject(lobby, id_of(player), refusal::no_computers);
      lobby_send_player_info(lobby);
    } else if (host && !has_option(*host, setup_option::watchers_allowed) && slot_watches(lobby, player)) {
      // Clearing the option also ends this case: the next update no longer finds a watcher here
      // and sends nothing more for him. Side 0 gives him a playing side again.
      set_option(player_info(lobby, player), setup_option::watching, false);
      player_info(lobby, player).side = 0;
      lobby_send_player_info(lobby);
    }
  }
}

void publish_best_ping(Lobby& lobby) {
  PlayerSetupInfo& own = local_info(lobby);
  for (const Player& player : seats(*lobby.game)) {
    const u32 ping = player.link.ping;
    // Zero means not measured, both for a player's ping and for best_ping. The lowest value wins:
    // after 120, a ping of 80 is stored and published, and a later 90 is passed over, so the
    // session is published only when the value improves.
    if (!slot_remote_playing(lobby, player) || ping == 0 || (own.best_ping != 0 && ping >= own.best_ping)) continue;
    own.best_ping = static_cast<u16>(ping);
    lobby_publish_session(lobby);
  }
}

}  // namespace

void lobby_build_rows(Lobby& lobby, Panel& panel) {
  // On a second build the panel is cut back to its size before the first one, which drops the old
  // copies. Without this each build would stack another set of rows on top. On the first build the
  // count is zero and nothing is cut.
  if (lobby.saved_control_count > 0) panel.controls.resize(static_cast<std::size_t>(lobby.saved_control_count));
  lobby.saved_control_count = static_cast<i32>(panel.controls.size());
  // The templates themselves are hidden; adapt_copy sets the active state of each copy.
  for (const std::string_view key : kRowKeys) panel_set_active(panel, key, false);
  for (i32 row = 0; row < seat_count; ++row) {
    for (const std::string_view key : kRowKeys) {
      // Each row lies 20 below the one before, so row 3 is moved down by 60. The pointer is
      // fetched after the copy has been added, as adding to the controls may move them in memory.
      Control* copy =
          panel_at(panel, panel_clone(panel, panel_find(panel, key), static_cast<char>('0' + row), row * row_height));
      if (copy) adapt_copy(*copy, key, row == lobby.game->local_player);
    }
  }
  lobby.rows_built = true;
}

void lobby_update_option_buttons(const Lobby& lobby, Panel& panel) {
  using namespace setup_option;
  // Until the host's info is known, the local player's own options are shown.
  const PlayerSetupInfo& rules = host_info(lobby) ? *host_info(lobby) : local_info(lobby);
  panel_set_stage(panel, "COMMANDER", commander_mode(rules));
  panel_set_stage(panel, "MAPPING", !has_option(rules, mapping));
  // Three stages: 0 is line of sight with altitude, 1 is line of sight without it, and 2 is no
  // line of sight, where the altitude option does not matter.
  panel_set_stage(panel, "LOSTYPE", has_option(rules, line_of_sight) ? !has_option(rules, altitude_sight) : 2);
  panel_set_stage(panel, "WATCHING", has_option(rules, watchers_allowed));
  panel_set_stage(panel, "CHEATING", has_option(rules, cheats));
  panel_set_stage(panel, "FIXEDLOC", has_option(rules, fixed_starts));
  panel_set_stage(panel, "GAMEOPEN", !has_option(rules, closed));
}

// lobby_ready_to_start waits for every active seat, so a computer that did not follow the local
// player's flag would hold up the start.
void lobby_share_readiness(Lobby& lobby) {
  const bool ready = has_option(local_info(lobby), setup_option::ready);
  for (const Player& player : seats(*lobby.game)) {
    if (runs_here(player)) set_option(player_info(lobby, player), setup_option::ready, ready);
  }
}

void lobby_update_status(Lobby& lobby, Panel& panel) {
  if (const Control* output = panel_control(panel, "OUTPUT")) {
    // As many lines as fit the control are asked for. A negative height has to be raised to zero
    // before the cast, or it would become a huge count.
    panel_set_items(panel, "OUTPUT",
                    lobby_chat_lines(lobby, static_cast<std::size_t>(std::max(output->height / chat_line_height, 0))));
  }
  lobby_update_option_buttons(lobby, panel);
  show_map_line(lobby, panel);
  lobby_share_readiness(lobby);
  enforce_host_options(lobby);
  lobby_update_ally_matrix(lobby);
  lobby_update_team_icons(lobby, panel);
  const bool ready = has_option(local_info(lobby), setup_option::ready);
  for (i32 seat = 0; seat < seat_count; ++seat) {
    const Player& player = slot_player(lobby, seat);
    occupied(lobby, player) ? show_player_row(lobby, {panel, seat}, ready)
                            : show_empty_row(lobby, {panel, seat}, ready);
  }
  panel.redraw = true;
  if (local_seat_hosts(lobby)) publish_best_ping(lobby);
}

}  // namespace zq::ui::frontend_multiplayer
