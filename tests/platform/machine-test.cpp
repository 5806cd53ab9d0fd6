/*
 * Checks how the program recognises the machine it runs on: weak hardware, a Raspberry Pi, a Steam
 * Deck and Steam's game mode. Most inputs are given as values, or as small files in a temporary
 * folder, so the hardware running the tests hardly matters. Only the machine's own traits and its
 * clock are read for real.
 */
#include "platform/machine.h"

#include <gtest/gtest.h>

#include <fstream>

#include "platform/launchers/steam-deck.h"
#include "platform/processes/threads.h"
#include "support/places.h"

using namespace zq::platform;
using namespace std::string_view_literals;

TEST(Machine, LightMachines) {
  constexpr zq::u64 mib = 1 << 20;
  // One processor is light whatever the memory, and so is anything below 512 MiB, one byte less
  // included. A memory size of 0 does not count as small. Traits that are not known make even 64
  // processors light.
  const struct {
    MachineTraits traits;
    bool light;
  } cases[] = {
      {{1, 8192 * mib, true}, true}, {{4, 256 * mib, true}, true},     {{4, 0, true}, false},
      {{2, 512 * mib, true}, false}, {{4, 512 * mib - 1, true}, true}, {{64, 8192 * mib, false}, true},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(light_machine(c.traits), c.light) << c.traits.processors << " with " << c.traits.memory;
  }
  const MachineTraits own = read_machine_traits();
  EXPECT_TRUE(own.known);
  EXPECT_GE(own.processors, 1u);
  EXPECT_GT(own.memory, 64 * mib);
}

TEST(Machine, RaspberryPi) {
  // The sv suffix keeps the zero byte as part of the text; a plain literal would end before it.
  EXPECT_TRUE(raspberry_pi_model("Raspberry Pi 4 Model B Rev 1.4\0"sv));
  for (const auto text : {"Raspberry P"sv, "raspberry pi 4"sv, "Raspberry\0 Pi"sv, ""sv}) {
    EXPECT_FALSE(raspberry_pi_model(text)) << text;
  }
  const zq::test::TemporaryFolder folder;
  std::ofstream{folder / "model"} << "Raspberry Pi Zero";
  EXPECT_TRUE(model_file_names_raspberry_pi(folder / "model"));
  EXPECT_FALSE(model_file_names_raspberry_pi(folder / "missing"));
}

TEST(Machine, SteamDeckModels) {
  // White space and zero bytes are cut from the end but not from the start, and letters must match
  // in case. Vendor and product both have to fit.
  const struct {
    std::string_view vendor, product;
    SteamDeckModel model;
  } cases[] = {
      {"Valve\n", "Jupiter\n", SteamDeckModel::jupiter},
      {"Valve", "Galileo  ", SteamDeckModel::galileo},
      {"Valve\0\n"sv, "Jupiter", SteamDeckModel::jupiter},
      {"valve", "Jupiter", SteamDeckModel::none},
      {" Valve", "Jupiter", SteamDeckModel::none},
      {"Valve", " \n", SteamDeckModel::none},
      {"", "Jupiter", SteamDeckModel::none},
      {"Valve", "Index", SteamDeckModel::none},
  };
  for (const auto& c : cases) EXPECT_EQ(steam_deck_model(c.vendor, c.product), c.model) << c.vendor << c.product;
  EXPECT_EQ(steam_deck_refresh_hz(SteamDeckModel::galileo), 90u);
  EXPECT_EQ(steam_deck_refresh_hz(SteamDeckModel::jupiter), 60u);
  EXPECT_EQ(steam_deck_refresh_hz(SteamDeckModel::none), 0u);
}

TEST(Machine, SteamDeckIsAlsoKnownByItsBoard) {
  const zq::test::TemporaryFolder folder;
  std::ofstream{folder / "sys_vendor"} << "To be filled";
  std::ofstream{folder / "product_name"} << "Jupiter";
  // The right product name does not make up for a wrong vendor, and there are no board files yet.
  EXPECT_EQ(steam_deck_model_in(folder.path()), SteamDeckModel::none);
  std::ofstream{folder / "board_vendor"} << "Valve\n";
  std::ofstream{folder / "board_name"} << "Galileo\n";
  // The board's two files are enough, and their model wins over the product name.
  EXPECT_EQ(steam_deck_model_in(folder.path()), SteamDeckModel::galileo);
}

TEST(Machine, SteamGameMode) {
  // The first value must be exactly "1". Otherwise one whole entry of the colon-separated list has
  // to be gamescope, in any case of letters.
  const struct {
    const char* gamepad_ui;
    const char* desktop;
    bool game_mode;
  } cases[] = {{"1", "", true},
               {"0", "KDE:Gamescope", true},
               {"", "gamescope:GNOME", true},
               {"", "gamescope-session", false},
               {"", "GNOME:", false},
               {"11", "", false}};
  for (const auto& c : cases) {
    EXPECT_EQ(steam_game_mode(c.gamepad_ui, c.desktop), c.game_mode) << c.gamepad_ui << "," << c.desktop;
  }
}

TEST(Machine, ItsClockRuns) {
  const zq::u32 before = tick_ms();
  sleep_ms(30);
  // Unsigned subtraction stays right even if the counter wraps during the sleep. One millisecond
  // is allowed for rounding.
  EXPECT_GE(tick_ms() - before, 29u);
  EXPECT_LT(tick_ms() - before, 100'000u);
}
