// The chat of a match and the commands that can be typed into it.
#include "app/console/match-console.h"

#include "app/console/chat-line.h"
#include "app/frontend/frontend-session.h"
#include "app/hud/hud-pages.h"
#include "app/hud/match-messages.h"
#include "app/pacing/frame-pacing.h"
#include "app/services/offline-services.h"
#include "app/settings/apply-settings.h"
#include "app/settings/settings-state.h"
#include "data/legacy-defs.h"
#include "match-mouse.h"
#include "ui/engine-settings/settings.h"
#include "ui/hud/chat.h"

using namespace zq;
using namespace zq::app;
using namespace zq::ui::console;

// Types chat lines and commands into a running match and checks what is said, what is run and who
// hears it. type() sends text events and key() sends key events: letters come from the former,
// while opening, sending, erasing and cancelling come from the latter. say() strings them together
// as Return, text, Return. Some tests skip the keyboard and call the console or send_chat_line()
// directly, the latter with a host that records what it is given.
struct MatchConsoleTest : MatchMouse {
  void type(const char* text) {
    SDL_Event event{};
    event.type = SDL_EVENT_TEXT_INPUT;
    event.text.text = text;
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  void say(const char* text) {
    key(SDLK_RETURN, SDL_SCANCODE_RETURN);
    type(text);
    key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  }
  std::string last_message() {
    const auto lines = match_message_lines(*runtime);
    return lines.empty() ? "" : lines.back();
  }
};

TEST_F(MatchConsoleTest, WhatIsTypedIsSaid) {
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  EXPECT_TRUE(chat_open(*runtime));
  // The bytes C3 B6 are one letter in UTF-8. The single backspace has to take both away, or a
  // stray byte would stand before the "o" and "hello" would not be found.
  type("hell\xC3\xB6");
  key(SDLK_BACKSPACE, SDL_SCANCODE_BACKSPACE);
  type("o");
  // Only the key event goes in here, without a text event, so the line still reads "hello".
  key(SDLK_T, SDL_SCANCODE_T);
  EXPECT_EQ(match_camera(*runtime).tracked_unit, 0) << "keys write now";
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  EXPECT_FALSE(chat_open(*runtime));
  EXPECT_NE(last_message().find("> hello"), std::string::npos) << last_message();

  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  type("never mind");
  key(SDLK_ESCAPE, SDL_SCANCODE_ESCAPE);
  EXPECT_FALSE(chat_open(*runtime));
  EXPECT_NE(last_message().find("> hello"), std::string::npos);
}

TEST_F(MatchConsoleTest, WhatAnInputMethodPutsTogetherShowsBeforeItIsTyped) {
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  SDL_Event event{};
  event.type = SDL_EVENT_TEXT_EDITING;
  event.edit.text = "ka";
  bool running = true;
  dispatch_event(*runtime, event, running);
  const ChatState& chat = *runtime->chat.get();
  // The bar parts typed text from composition: "|ka" has nothing typed yet, and "か|" shows that
  // the finished text has replaced the composition.
  EXPECT_EQ(chat.text + "|" + chat.composition, "|ka");
  type("か");
  EXPECT_EQ(chat.text + "|" + chat.composition, "か|");
}

TEST_F(MatchConsoleTest, PlusBeginsACommand) {
  say("+showranges");
  EXPECT_TRUE(world().view.show_ranges);
  const u16 before = world().view.display_flags;
  // Blanks before the plus and the capital letter don't matter. The command flips the bit of value
  // 4 and leaves the rest, so flags of 5 would become 1, and 1 would become 5.
  say("  +Shadow");
  EXPECT_EQ(world().view.display_flags, before ^ 4);
  EXPECT_EQ(frontend_session(*runtime).preferences.visual_flags, before ^ 4) << "it's kept for the next match";
}

TEST_F(MatchConsoleTest, FrameStatisticsAreAWordAway) {
  say("+stats");
  EXPECT_TRUE(engine_settings(*runtime).frame_stats);
  // With a number the command reaches the frame clock but not the setting, which stays as the bare
  // command left it.
  say("+stats 0");
  EXPECT_FALSE(frame_clock(*runtime).stats_shown);
  EXPECT_TRUE(engine_settings(*runtime).frame_stats) << "a number is for now only";
}

TEST_F(MatchConsoleTest, CheatsNeedPermission) {
  Console& console = *match_console(*runtime);
  console.session_cheats = false;
  const f32 metal = world().players[0].metal;
  // The return value tells who gets the line. A refused cheat keeps the audience it came with and
  // changes nothing.
  EXPECT_EQ(console_submit_chat_line(console, "+atm", to_allies), to_allies) << "said like any other line";
  EXPECT_EQ(world().players[0].metal, metal);
  console.session_cheats = true;
  EXPECT_EQ(console_submit_chat_line(console, "+atm", to_allies), to_everyone) << "nobody cheats in secret";
  EXPECT_EQ(world().players[0].metal, metal + 1000);
  EXPECT_EQ(console_submit_chat_line(console, "+clock", to_allies), to_nobody);
  EXPECT_EQ(console_submit_chat_line(console, "+kill 1", to_allies), to_allies);
}

TEST_F(MatchConsoleTest, UnitsAppearByName) {
  Console& console = *match_console(*runtime);
  const auto units = [&] {
    u32 count = 0;
    // A type_index of 0 marks a slot without a unit.
    for (const Unit& unit : runtime->match->state.units) count += unit.type_index != 0;
    return count;
  };
  const u32 before = units();
  std::string name = definition_of(world(), unit())->unit_name;
  // The question mark stands for one character, so the name still fits the commander's type and
  // perhaps others. That's why more units are expected, not exactly one more.
  name.back() = '?';
  console_execute(console, name, developer_group);
  EXPECT_GT(units(), before);
}

TEST(ConsoleNames, MayHaveWildcards) {
  // A star stands for any run of characters, even an empty one, and a question mark for exactly
  // one. Case is ignored, and the pattern has to cover the whole name, so "arm" fails where "arm*"
  // fits.
  for (const char* pattern : {"arm*", "ARM?OLAR", "*", "*sol*r", "armsolar**"}) {
    EXPECT_TRUE(console_name_matches("ARMSOLAR", pattern)) << pattern;
  }
  for (const char* pattern : {"*SOL", "", "armsolar?", "arm"}) {
    EXPECT_FALSE(console_name_matches("ARMSOLAR", pattern)) << pattern;
  }
}

TEST(Chat, NamesWhomItIsFor) {
  World world{};
  world.players[3].active = 1;
  std::snprintf(world.players[3].name, sizeof world.players[3].name, "Ann");
  world.chat_mode = to_everyone;
  struct Sent {
    World& world;
    std::string text, to;
    u8 mode = 0;
    u16 targets = 0;
  } sent{world, {}, {}};
  // The host notes mode and targets during the call, because chat_mode is back at to_everyone once
  // send_chat_line() returns.
  const ui::hud::ChatHost host{&sent, nullptr,
                               [](void* user, const Player&, const std::string& text, u8, const char* recipients) {
                                 Sent& s = *static_cast<Sent*>(user);
                                 s.text = text;
                                 s.to = recipients ? recipients : "";
                                 s.mode = s.world.chat_mode;
                                 s.targets = s.world.chat_targets;
                               }};
  // A prefix before a colon, semicolon or comma picks the audience for one line. "3:come" is for
  // player 3, so targets is 1 << 3 = 8. "x:" names nobody and stays in the text.
  const struct {
    const char* typed;
    const char* text;
    const char* to;
    u8 mode;
    u16 targets;
  } cases[] = {{"3:come", "come", "Ann", to_chosen, 8},
               {" A;help", "help", "Allies", to_allies, 0},
               {"e,ha", "ha", "Enemies", to_enemies, 0},
               {"x:plain", "x:plain", "", to_everyone, 0}};
  for (const auto& c : cases) {
    send_chat_line(world, c.typed, host);
    EXPECT_EQ(sent.text, c.text);
    EXPECT_EQ(sent.to, c.to);
    EXPECT_EQ(sent.mode, c.mode);
    EXPECT_EQ(sent.targets, c.targets);
    EXPECT_EQ(world.chat_mode, to_everyone);
  }
  // Emptied first, so that a call to the host would show. Player 4 isn't active and the other line
  // is blank, and neither may be sent.
  sent.text.clear();
  send_chat_line(world, "4:nobody there", host);
  send_chat_line(world, "   ", host);
  EXPECT_EQ(sent.text, "");
}

TEST_F(MatchConsoleTest, AQuickKeyOfTheColumnWritesNothing) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  auto& gadgets = hud_page(*runtime).resources.layout;
  const auto button = std::find_if(gadgets.begin() + 1, gadgets.end(), [](const auto& gadget) {
    return std::holds_alternative<ui::gui_layout::ButtonFields>(gadget.fields);
  });
  ASSERT_NE(button, gadgets.end());
  std::get<ui::gui_layout::ButtonFields>(button->fields).quickkey = 'M';
  key(SDLK_M, SDL_SCANCODE_M);
  runtime->chat.make().open = true;  // as if the key had opened it
  // The first text after the quick key belongs to the same press and is dropped; the second is new
  // and is written.
  type("m");
  EXPECT_EQ(runtime->chat.make().text, "");
  type("m");
  EXPECT_EQ(runtime->chat.make().text, "m") << "only what the key itself wrote";
}

TEST_F(MatchConsoleTest, UnitsSingUntilToldToStop) {
  say("+sing");
  EXPECT_TRUE(match_services(*runtime).offline.gates.novelty_voice);
  start_skirmish(*runtime, 250);
  EXPECT_TRUE(match_services(*runtime).offline.gates.novelty_voice) << "in the next match, too";
  // The same word works as a switch, so saying it again turns the voice off.
  say("+sing");
  EXPECT_FALSE(match_services(*runtime).offline.gates.novelty_voice);
}
