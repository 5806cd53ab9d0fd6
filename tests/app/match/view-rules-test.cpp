// View settings and what a mod adds to the view of a match.
#include "app/match/view/view-rules.h"

#include <map>

#include "../match-mouse.h"
#include "app/controls/input/match-hotkeys.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/battle-panels/message-log.h"
#include "app/match/hud/match-messages.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/profile-texts.h"
#include "data/mods/mod-profile.h"
#include "view/speed.h"

using namespace zq;
using namespace zq::app;

namespace {

// Holds settings in two maps in place of the player's stored ones, so that reading and writing
// them can be tested without touching a real store. The tests then go on to what these settings
// and a mod's profile change in a match: the chat macro, message texts, the black behind messages
// and the speed keys. Profile and settings work together, as the profile brings defaults and
// limits, switches features on, and gives way where the player has chosen for himself.
struct StoredSettings {
  std::map<std::string, u32, std::less<>> numbers;
  std::map<std::string, std::string, std::less<>> texts;

  // Passes two lookups to the reader, one for numbers and one for texts. A name that was never
  // stored yields no value rather than zero, which lets the reader tell a missing setting from a
  // stored 0.
  ViewSettings read(const data::mod_profile::ModProfile& profile = {}) const {
    const auto find = [](const auto& values, std::string_view name) {
      const auto at = values.find(name);
      return at == values.end() ? std::nullopt : std::optional{at->second};
    };
    return read_view_settings(profile.ui, profile.match_rules.orders_con_patrol_guard_options,
                              {[&](std::string_view name) { return find(numbers, name); },
                               [&](std::string_view name) { return find(texts, name); }});
  }
};

}  // namespace

TEST(ViewSettings, KeepToTheirBounds) {
  data::mod_profile::ModProfile profile;
  profile.ui.click_snap = {.on = true, .mex_default = 3, .mex_max = 5, .wreck_default = 2, .wreck_max = 9};
  // The guard option at index 2 gets a default other than 0, so that falling back to it can be
  // told from a stored 0.
  profile.match_rules.orders_con_patrol_guard_options.guard[2] = 2;
  const struct {
    const char* name;
    u32 stored;
    i32 (*value)(const ViewSettings&);
    // A value just over the limit is cut, one far out is dropped: with a default of 3 and a
    // maximum of 5, a stored 7 reads as 5 but 12 reads as 3. Zero is a proper choice and stays,
    // for the radius as for the guard option, where 3 falls back to the profile's 2.
    i32 read;
  } cases[] = {
      {"MexSnapRadius", 12, [](const ViewSettings& s) { return s.mex_snap_radius; }, 3},
      {"MexSnapRadius", 7, [](const ViewSettings& s) { return s.mex_snap_radius; }, 5},
      {"WreckSnapRadius", 0, [](const ViewSettings& s) { return s.wreck_snap_radius; }, 0},
      {"ConUnitsGuardRoamOption", 3, [](const ViewSettings& s) { return i32{s.guard[2]}; }, 2},
      {"ConUnitsGuardRoamOption", 0, [](const ViewSettings& s) { return i32{s.guard[2]}; }, 0},
      {"BackGround", 4, [](const ViewSettings& s) { return i32{s.panel_background}; }, 1},
      {"FullRings", 0, [](const ViewSettings& s) { return i32{s.full_rings}; }, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(c.value(StoredSettings{{{c.name, c.stored}}, {}}.read(profile)), c.read) << c.name << " " << c.stored;
  }
  // A text that is too long is cut to 512 characters, not refused.
  EXPECT_EQ((StoredSettings{{}, {{"ShareText", std::string(600, 'x')}}}.read().chat_macro.size()), 512u);
}

TEST(ViewSettings, AreReadAsTheyWereWritten) {
  ViewSettings settings;
  settings.rotate_build_key = SDLK_R;
  settings.patrol[1] = 2;
  settings.mex_snap_radius = 4;
  settings.optimize_dt_rows = false;
  settings.chat_macro = "hello";
  StoredSettings stored;
  write_view_settings(
      settings, [&](std::string_view name, u32 value) { stored.numbers.emplace(name, value); },
      [&](std::string_view name, std::string_view value) { stored.texts.emplace(name, value); });
  data::mod_profile::ModProfile profile;
  // The maximum is set to 9, so the 4 that was written lies within the limit and comes back
  // unchanged.
  profile.ui.click_snap.mex_max = 9;
  const ViewSettings read = stored.read(profile);
  EXPECT_EQ(read.rotate_build_key, static_cast<u32>(SDLK_R));
  EXPECT_EQ(read.patrol[1], 2);
  EXPECT_EQ(read.mex_snap_radius, 4);
  EXPECT_FALSE(read.optimize_dt_rows);
  // This one was not changed before writing, so it must come back with its default.
  EXPECT_TRUE(read.full_rings);
  EXPECT_EQ(read.chat_macro, "hello");
}

TEST(ChatMacro, HasALineForEachPart) {
  // The carriage return and the line feed both part lines, and the empty pieces between them are
  // left out.
  EXPECT_EQ(chat_macro_lines("one\r\n\r\ntwo"), (std::vector<std::string>{"one", "two"}));
  EXPECT_TRUE(chat_macro_lines("\r").empty());
}

TEST_F(MatchMouse, AKeySaysTheMacroWhereTheModHasIt) {
  data::mod_profile::ModProfile profile;
  use_profile(profile);
  view_settings(*runtime).chat_macro = "first\rsecond";
  const std::size_t before = match_message_lines(*runtime).size();
  key(SDLK_F11, SDL_SCANCODE_F11);
  // The profile has no options dialog yet, so the key must say nothing even though a macro is set.
  EXPECT_EQ(match_message_lines(*runtime).size(), before);
  profile.ui.options_dialog.on = true;
  use_profile(profile);
  view_settings(*runtime).chat_macro = "first\r+logo 99";
  key(SDLK_F11, SDL_SCANCODE_F11);
  const auto lines = match_message_lines(*runtime);
  // Three lines are added: the two parts of the macro, and the answer to the second. A part that
  // begins with a plus is thus both shown as said and carried out as a command, which here turns
  // down the number 99.
  ASSERT_EQ(lines.size(), before + 3);
  EXPECT_NE(lines[before + 1].find("+logo 99"), std::string::npos);
  EXPECT_EQ(lines.back(), "Invalid logo setting");
}

TEST(ProfileTexts, LeaveTheGamesOwnWordsToBeTranslated) {
  data::mod_profile::ModProfile profile;
  profile.strings.message.elimination[1] = "is gone";
  const auto texts = view_rules::profile_texts(&profile);
  // A text that the profile leaves empty comes out as a null pointer, not as an empty string, and
  // so does each entry of the list on its own.
  EXPECT_EQ(texts.nanolathing, nullptr);
  EXPECT_EQ(texts.elimination[0], nullptr);
  EXPECT_STREQ(texts.elimination[1], "is gone");
}

TEST_F(MatchMouse, MessagesStandOnBlackWhereThePlayerChoseIt) {
  data::mod_profile::ModProfile profile;
  profile.ui.text_rendering.on = true;
  profile.ui.text_rendering.chat_backdrop = false;
  use_profile(profile);
  // With the sight rules off no land is blackened for being unseen, so a black pixel can only come
  // from the backdrop.
  world().sight_rules = 0;
  post_match_message(*runtime, "Hello", 8, 0, 10);
  const auto black_beside_text = [&] {
    render_match_surface(*runtime);
    const auto& picture = match_pictures(*runtime).battlefield;
    const auto log = message_log_rect(*runtime, 1);
    const MapPoint corner = battlefield_corner(runtime->layout);
    // Looks four pixels to the left of the first message line, outside its letters. The log's
    // position counts from the window and the picture from the battlefield's corner, hence the
    // subtraction; each pixel takes three bytes.
    const u8* pixel = &picture.pixels[((log.y - corner.y) * picture.width + log.x - corner.x - 4) * 3];
    return pixel[0] + pixel[1] + pixel[2] == 0;
  };
  EXPECT_FALSE(black_beside_text());
  // The player's own setting wins over the profile, which still says no.
  view_settings(*runtime).chat_backdrop = true;
  EXPECT_TRUE(black_beside_text());
}

TEST(GameSpeedKeys, GoByTheirSignBeforeTheirPlace) {
  const auto step = [](SDL_Keycode sign, SDL_Scancode place) {
    SDL_KeyboardEvent key{};
    key.key = sign;
    key.scancode = place;
    return game_speed_key_step(key);
  };
  EXPECT_EQ(step(SDLK_PLUS, SDL_SCANCODE_MINUS), 1) << "as on a Swedish keyboard";
  EXPECT_EQ(step(SDLK_MINUS, SDL_SCANCODE_SLASH), -1);
  // 0xDF is the sharp s, which means nothing for the speed, so the place of the key decides. A
  // plus sign on that same place raised the speed above.
  EXPECT_EQ(step(0xDF, SDL_SCANCODE_MINUS), -1) << "as on a German one";
  EXPECT_EQ(step(SDLK_SLASH, SDL_SCANCODE_SLASH), 0);
}

TEST_F(MatchMouse, WhoOnlyWatchesKeepsTheSpeed) {
  const u16 speed = world().game_speed;
  key(SDLK_PLUS, SDL_SCANCODE_EQUALS);
  EXPECT_EQ(world().game_speed, speed + 1);
  // From here on the same key must change nothing, so the speed stays one above where it began.
  match_content(*runtime).local_watches = true;
  key(SDLK_PLUS, SDL_SCANCODE_EQUALS);
  EXPECT_EQ(world().game_speed, speed + 1);
}
