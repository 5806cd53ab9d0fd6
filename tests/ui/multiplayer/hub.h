// Several machines in one process, each with the fixture game's screens, on a network that the test can look into.
#pragma once

#include <gmock/gmock.h>

#include <deque>

#include "assets/store/asset-store.h"
#include "data/match-rules.h"
#include "support/places.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::ui::frontend_multiplayer {

// A record that one machine sends is copied at once into the inboxes of those it is meant for, and
// stays there until their screens ask the net's receive for it. Time stands still between calls of
// pass(), so a test decides when anything is noticed.
class Hub : public testing::Test {
 public:
  // The net's context is the address of this object, so a Machine must not move. The hub keeps
  // each behind a unique_ptr, and references from enter() stay good when more machines come in.
  struct Machine {
    Hub& hub;
    u32 number;  // from 1; the first hosts
    // Players on this machine in the order of their admission. The front one is the sender when no
    // sender is named; leaving empties the list, and id() then has nothing to return.
    std::vector<u32> ids{};
    std::deque<LobbyEvent> inbox{};
    // pass() skips a frozen machine, but its inbox goes on filling, so after thawing it meets the
    // whole backlog.
    bool frozen = false;
    i32 starts = 0;
    ScreenHost screens{};

    Lobby& lobby() { return screens.lobby; }
    u32 id() { return ids.front(); }
    bool press(std::string_view name, u8 value = left_button) { return multiplayer_click(name, value, screens); }
    Control& operator[](std::string_view name) { return *panel_control(multiplayer_top_panel(screens), name); }
    // The text goes to the panel on top and the press to the main one, so nothing may be open over
    // the room when this is called.
    void say(const std::string& line) {
      (*this)["MESSAGE"].text = line;
      panel_press(screens.main.panel, "MESSAGE");
      multiplayer_handle_press(screens);
    }
    i32 seat(u32 id) { return slot_for_player_id(lobby(), id); }
    Player& player(u32 id) { return slot_player(lobby(), seat(id)); }
    PlayerSetupInfo& setup(u32 id) { return slot_info(lobby(), seat(id)); }
    // One direction only, and as this machine knows it: ask with the ids swapped, or on another
    // machine, and the answer may differ.
    bool allied(u32 from, u32 to) { return player(from).allies[seat(to)]; }
    std::vector<std::string> chat() { return lobby_chat_lines(lobby()); }
  };

  Hub() { assets.discover("", {}); }

  // Takes the way that a player does, and ends in the battle room.
  Machine& enter(const std::string& name, const std::string& password = "") {
    // The size is read before the new element goes in, so the first machine gets number 1.
    Machine& machine = *machines.emplace_back(new Machine{*this, static_cast<u32>(machines.size() + 1)});
    ScreenHost& screens = machine.screens;
    screens.clock = [this] { return now_ms; };
    screens.start_match = [&machine](Lobby&) { ++machine.starts; };
    multiplayer_bind_net(net_of(machine), screens);
    multiplayer_bind_assets(&assets, screens);
    multiplayer_bind_rules(&rules, 0, screens);
    multiplayer_bind_wire_rules(wire, "Test", screens);
    multiplayer_open(screens);
    machine.press("SELECT");
    // Only the first machine goes on to the panel for a new game. The fields below are looked up
    // afterwards, in whichever panel is then on top.
    if (machine.number == 1) machine.press("STARTNEW"), machine["GAMENAME"].text = "Game";
    machine["NICKNAME"].text = name;
    machine["PASSWORD"].text = password;
    machine.press(machine.number == 1 ? "OK" : "JOINGAME");
    // ASSERT needs a function that returns nothing, so a failure here is reported and the test
    // runs on.
    EXPECT_EQ(screens.screen, MultiplayerScreen::battle_room) << screens.message;
    return machine;
  }

  // Machines tick in the order in which they entered. What the first sends can reach the second
  // within the same tick, while an answer to the first waits for the next one.
  void pass(i32 ticks = 3) {
    for (; ticks > 0; --ticks) {
      now_ms += 34;
      for (auto& machine : machines) {
        if (!machine->frozen) multiplayer_tick(machine->screens);
      }
    }
  }
  // 70 ticks of 34 ms are 2380 ms on the hub's clock.
  void settle() { pass(70); }

  // Tests may call this to slip in a record as if from any player; it then does not show in
  // traffic. The bytes are copied, so the caller's buffer may go, but they must fit into the
  // payload.
  static void deliver(Machine& machine, u32 from, std::span<const u8> record, u32 to = everybody) {
    LobbyEvent& event = machine.inbox.emplace_back(LobbyEvent{
        .kind = LobbyEventKind::message, .player_id = from, .to = to, .length = static_cast<u16>(record.size())});
    std::ranges::copy(record, event.payload);
  }

  AssetStore assets{test::program_folder() / "Content", 10'000};
  data::match_rules::MatchRules rules;
  netgame::WireRules wire;
  u32 now_ms = 1000, next_id = 100;
  // The one game on this network. It is listed only while somebody is present.
  SessionEntry session;
  std::vector<std::unique_ptr<Machine>> machines;
  std::vector<LobbyEvent> present;  // how everybody was announced
  std::string traffic;              // every byte that was sent

 private:
  static Machine& of(void* context) { return *static_cast<Machine*>(context); }

  // Serves hosting, joining and adding a further player alike. It returns 0 in each case, so this
  // network turns nobody away.
  static int admit(Machine& machine, const char* name, u32* id) {
    Hub& hub = machine.hub;
    LobbyEvent event{.kind = LobbyEventKind::joined,
                     .player_id = *id = hub.next_id++,
                     .machine = machine.number,
                     .hosts = machine.number == 1};
    set_text(event.name, name);
    // The new id is not yet in the machine's own list, so a machine hears of its second player but
    // not of its first.
    for (auto& other : hub.machines) {
      if (!other->ids.empty()) other->inbox.push_back(event);
    }
    // A machine's first player replaces whatever was left in its inbox with the announcements of
    // those already there. The third to enter finds two. The newcomer's own event joins the list
    // only after this.
    if (machine.ids.empty()) machine.inbox.assign(hub.present.begin(), hub.present.end());
    machine.ids.push_back(*id);
    hub.present.push_back(event);
    return 0;
  }

  static void remove(void* context, u32 id) {
    Hub& hub = of(context).hub;
    std::erase(of(context).ids, id);
    std::erase_if(hub.present, [&](const LobbyEvent& event) { return event.player_id == id; });
    // The machine that the player leaves is told too, as are those without any player.
    for (auto& other : hub.machines) other->inbox.push_back({.kind = LobbyEventKind::left, .player_id = id});
  }

  static void send(void* context, u32 from, u32 to, const u8* bytes, std::size_t length, bool) {
    Hub& hub = of(context).hub;
    hub.traffic.append(bytes, bytes + length);
    for (auto& other : hub.machines) {
      // A broadcast passes over machines that have no player yet. The sender's own machine gets
      // nothing, even when the record names a player of its own.
      const bool addressed = to == everybody ? !other->ids.empty() : std::ranges::count(other->ids, to) > 0;
      if (addressed && other.get() != context) deliver(*other, from, {bytes, length}, to);
    }
  }

  // The lambdas capture nothing and find their machine through the context pointer.
  static LobbyNet net_of(Machine& machine) {
    return {.context = &machine,
            .providers = [](void*, Provider* out, int) { return *out = {.name = "Hub"}, 1; },
            .open = [](void*, const Provider*, const char*) { return true; },
            .enumerate = [](void* c, SessionEntry* out,
                            int) { return *out = of(c).hub.session, of(c).hub.present.empty() ? 0 : 1; },
            .host = [](void* c, const HostRequest* request, u32* id) { return admit(of(c), request->player_name, id); },
            .join = [](void* c, const JoinRequest* request, u32* id) { return admit(of(c), request->player_name, id); },
            .send = [](void* c, u32 to, const u8* bytes,
                       std::size_t length) { send(c, of(c).id(), to, bytes, length, false); },
            .receive =
                [](void* c, LobbyEvent* event) {
                  if (of(c).inbox.empty()) return false;
                  *event = of(c).inbox.front();
                  of(c).inbox.pop_front();
                  return true;
                },
            .describe =
                [](void* c, const char* name, const u8* data, u32 flags, u32 most) {
                  // The whole entry is replaced, so fields not named here fall back to their
                  // defaults. The data must be at least as long as session_data, since its size
                  // decides how much is copied.
                  SessionEntry& session = of(c).hub.session = {.max_players = most, .flags = flags};
                  set_text(session.name, name);
                  std::copy_n(data, session.session_data.size(), session.session_data.begin());
                },
            .leave =
                [](void* c) {
                  while (!of(c).ids.empty()) remove(c, of(c).ids.back());
                },
            .add_player = [](void* c, const char* name, const char*, u32* id) { return admit(of(c), name, id); },
            .remove_player = remove,
            .send_from = send};
  }
};

}  // namespace zq::ui::frontend_multiplayer
