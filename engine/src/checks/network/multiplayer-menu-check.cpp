/*
 * Works through the multiplayer screens in one sitting: it picks a provider, hosts a game, sets
 * options, map and unit limits, receives and loses a guest, and looks at the game from the joining
 * side. The steps share one screen host, and each starts on the screen where the one before it
 * ended, so their order is fixed. The guest is no second machine but a series of events put into
 * the loopback network. Time is the check's own: the host reads a clock that moves only in pass,
 * which then ticks the screens.
 */
#include "checks/network/multiplayer-menu-check.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <vector>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/settings/dialog-actions.h"
#include "checks/network/multiplayer-hands.h"
#include "checks/synthetic-clicks.h"
#include "ui/multiplayer/screen-host.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using namespace ui::frontend_multiplayer;

constexpr u32 guest_id = 900, menu_frame_ms = 34;

class MenuCheck {
 public:
  explicit MenuCheck(Runtime& runtime) : runtime_(runtime), net_before_(host_.lobby.net) {
    host_.clock = [this] { return now_ms_; };
    multiplayer_bind_net({});
  }
  // The clock holds a pointer to this object, so it must be gone from the host before the object
  // is; the destructor also gives back the earlier network when a step throws.
  ~MenuCheck() {
    host_.clock = nullptr;
    multiplayer_bind_net(net_before_);
  }

  void run() {
    connect();
    host_a_game();
    set_options();
    choose_a_map();
    restrict_a_unit();
    receive_a_guest();
    lose_the_guest();
    leave();
    std::printf("multiplayer menu check: %zu screens shown and worked by pointer and keys\n", pictures_.size());
  }

 private:
  static void expect(bool holds, const std::string& what) {
    if (!holds) throw std::runtime_error("multiplayer menu check: " + what);
  }

  void pass(u32 ms = menu_frame_ms) {
    now_ms_ += ms;
    tick_screen_packages(runtime_);
  }
  void click(std::string_view name) {
    click_multiplayer_control(runtime_, name);
    pass();
  }
  void key(u32 code) {
    tap_check_key(runtime_, code);
    pass();
  }
  // Unlike the clicking helpers, this also finds hidden and grayed controls, whose state the steps
  // want to examine.
  const Control& control(std::string_view name) {
    const Control* found = panel_control(multiplayer_top_panel(), name);
    expect(found, "there is no " + std::string{name});
    return *found;
  }
  void expect_screen(std::string_view name) {
    expect(multiplayer_screen_name() == name,
           "expected " + std::string{name} + ", found " + std::string{multiplayer_screen_name()});
  }

  // Beside the picture that "--snapshot" names, each screen leaves its own.
  void look_at(std::string_view screen, const std::string& title = "") {
    expect_screen(screen);
    // The cursor is left out, as its place alone would make two equal screens differ and hide a
    // screen that failed to change.
    const auto picture = frame_without_cursor(runtime_);
    const std::string name = title.empty() ? std::string{screen} : title;
    expect(std::ranges::count(pictures_, picture.pixels) == 0, name + " looks like another screen");
    pictures_.push_back(picture.pixels);
    if (const std::filesystem::path snapshot = runtime_.options.snapshot; !snapshot.empty()) {
      // A snapshot of "out/menu.ppm" puts the screen "exit" into "out/menu-exit.ppm".
      write_ppm(snapshot.parent_path() / (snapshot.stem().string() + "-" + name + ".ppm"), picture);
    }
  }

  void connect() {
    exercise_click(runtime_, "MULTI");
    pass();
    look_at("providers");
    click("SETTINGS");
    expect(engine_settings_dialog(runtime_), "the settings did not open");
    key(SDLK_ESCAPE);
    click_multiplayer_row(runtime_, "DPLAY", "Modem");
    click("SELECT");
    expect(multiplayer_message() == "Modem and serial connections are not available in this build.",
           "a modem was accepted");
    look_at("providers", "message");
    key(SDLK_RETURN);
    click_multiplayer_row(runtime_, "DPLAY", "Internet");
    click("SELECT");
    fill_multiplayer_field(runtime_, "ADDRESS", "192.0.2.7");
    look_at("address");
    key(SDLK_RETURN);
    expect(host_.loopback.address == "192.0.2.7", "the address did not reach the network");
    expect(control("JOINGAME").grayed, "an empty list can be joined");
  }

  void host_a_game() {
    click("STARTNEW");
    // An empty text only clears the field, so that OK meets a missing name whatever the field held
    // before.
    fill_multiplayer_field(runtime_, "GAMENAME", "");
    click("OK");
    expect(multiplayer_message() == "You must enter a game name", "a game without a name was hosted");
    key(SDLK_ESCAPE);
    fill_multiplayer_field(runtime_, "GAMENAME", "Evening match");
    fill_multiplayer_field(runtime_, "NICKNAME", "Ada");
    fill_multiplayer_field(runtime_, "PASSWORD", "secret");
    look_at("new_game");
    click("OK");
    expect_screen("battle_room");
    expect(control("PLAYER0").text == "Ada" && control("START").grayed, "the host does not sit alone");
  }

  void set_options() {
    // Bound before the clicks and read after them, so this must refer to the lobby's live entry,
    // not a copy.
    const PlayerSetupInfo& setup = local_info(host_.lobby);
    click("WATCHING");
    click("SIDE0");
    click("TEAMICONS0");
    drag_multiplayer_knob(runtime_, "METAL", 100);
    expect(has_option(setup, setup_option::watchers_allowed) && setup.side == 1, "options do not follow their buttons");
    // The setup holds metal in hundreds: 100 stands for the 10000 on the screen.
    expect(setup.metal == 100 && control("METALTEXT").text == "10000", "the metal does not follow its knob");
    for (const char* seat : {"PLAYER9", "PLAYER1", "PLAYER1"}) click(seat);  // blocked; blocked, then a computer
    expect(control("PLAYER1").text == "AI:Ada" || host_.lobby.rules, "no computer took the seat");
    // PLAYER9 stays blocked and takes one from the offered seats, whereas PLAYER1's second click
    // turned its block into a computer.
    expect(host_.loopback.sessions.front().max_players == player_count - 1, "a blocked seat is still offered");
  }

  void choose_a_map() {
    click("MAP");
    // A copy, because the name is still needed after LOAD has left the panel with its list; the
    // last row also makes a long list scroll.
    const std::string last = control("MAPNAMES").items.back();
    click_multiplayer_row(runtime_, "MAPNAMES", last);
    expect(!control("MAPPIC").picture.empty(), "the map has no picture");
    look_at("map_choice");
    click("LOAD");
    expect(text_of(local_info(host_.lobby).map_name) == last, "the chosen map is not the room's");
  }

  void restrict_a_unit() {
    click("RESTRICTIONS");
    drag_multiplayer_knob(runtime_, "SLIDER0", 0);
    drag_multiplayer_knob(runtime_, "SLIDER1", 25);
    for (i32 frame = 0; frame < 3 * restrict_rows; ++frame) pass();
    look_at("restrictions");
    // The first entry is the one SLIDER0 set to 0. Its unit's id is kept before OK, since the
    // lookup comes after the panel closes.
    const u32 unit = host_.lobby.units[host_.restrictions.entries.front().unit].id;
    click("OK");
    expect(!unit_sync_lookup(host_.lobby, unit).enabled, "a unit with a limit of 0 is still in the match");
  }

  // Delivers a record as though the guest had sent it; the record must fit the event's payload.
  void hear(std::span<const u8> record) {
    LobbyEvent event{.kind = LobbyEventKind::message, .player_id = guest_id, .length = static_cast<u16>(record.size())};
    std::ranges::copy(record, event.payload);
    loopback_inject(host_.loopback, event);
  }

  void receive_a_guest() {
    using namespace zq::netgame;
    loopback_inject(host_.loopback, {.kind = LobbyEventKind::joined, .player_id = guest_id, .name = "Brian"});
    // The guest starts from the host's setup, so fields not set here agree with the room; clearing
    // the flags drops the host's own options before ready is set.
    PlayerSetupInfo setup = local_info(host_.lobby);
    setup.flags = setup.side = 0;
    setup.colour = 4;
    set_option(setup, setup_option::ready, true);
    hear(record_bytes(player_info_record(setup, guest_id, 0)));
    hear(record_bytes(chat_record("<Brian> Good evening")));
    pass();
    fill_multiplayer_field(runtime_, "MESSAGE", "Welcome");
    key(SDLK_RETURN);
    click("ALLY2");
    const std::vector<std::string>& chat = control("OUTPUT").items;
    const std::string expected[] = {"<Brian> Good evening", "<Ada> Welcome"};
    // The two lines must stand next to each other in this order; older lines may precede them, but
    // just one may follow.
    const auto said = std::ranges::search(chat, expected);
    expect(!said.empty() && chat.end() - said.end() == 1, "the chat lost a line");  // about the ally comes last
    expect(!control("START").active, "the match could start before the units are agreed");
    look_at("battle_room");
    click("PLAYER2");
    expect(control("TITLE").text == "Reject Brian?", "the question is not about the guest");
    look_at("rejection");
    key(SDLK_ESCAPE);
  }

  void lose_the_guest() {
    // One jump takes the guest a second past the limit: a player_timeout of 20 gives 21000 ms.
    pass(static_cast<u32>(host_.lobby.session.player_timeout + 1) * 1000);
    look_at("timeout");
    click("REJECT");
    expect(control("PLAYER2").text == translate_ui("UNUSED"), "the silent guest is still seated");
    multiplayer_request_exit_confirm();
    look_at("exit");
    key(SDLK_RETURN);
  }

  // The game stays listed on the loopback network, and so can be looked at from a guest's side.
  void leave() {
    click("PREVMENU");
    expect(control("STATUS").items == std::vector<std::string>{"Open"} && control("PASSWORD").active,
           "the game is not listed with its password");
    look_at("game_list");
    click("JOINGAME");
    expect(control("COMMANDER").grayed, "a guest may change the rules");
    click("MAP");
    look_at("map_view");
    // Each Escape goes back one screen, from the map view to the providers; the one after the loop
    // leaves for the main menu.
    for (const char* screen : {"battle_room", "game_list", "providers"}) {
      key(SDLK_ESCAPE);
      expect_screen(screen);
    }
    key(SDLK_ESCAPE);
    expect(runtime_.state.screen == Screen::main_menu, "the way back does not end in the main menu");
  }

  Runtime& runtime_;
  ScreenHost& host_ = multiplayer_host();
  // Declared after host_, as members are initialised in order of declaration and this one is read
  // from it.
  LobbyNet net_before_;
  u32 now_ms_ = 0;
  std::vector<std::vector<u8>> pictures_;
};

}  // namespace

void check_multiplayer_screens(Runtime& runtime) { MenuCheck{runtime}.run(); }

}  // namespace zq::app
