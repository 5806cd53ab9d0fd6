// Commands are put on other keys, and stay there from one run to the next.
#include <gmock/gmock.h>

#include "platform/preferences.h"
#include "support/places.h"
#include "ui/controls/keyboard-file.h"

using namespace kry::controls;
using testing::HasSubstr;

namespace {

Profile attack_on_q() {
  Profile profile = defaults();
  std::string error;
  EXPECT_TRUE(assign(profile, *assigned_to(profile, SDL_SCANCODE_A), SDL_SCANCODE_Q, true, error)) << error;
  return profile;
}

}  // namespace

TEST(KeyboardProfile, AKeyInUseIsSwappedOrRefused) {
  Profile profile = defaults();
  std::string error;
  EXPECT_FALSE(assign(profile, 0, SDL_SCANCODE_M, false, error));
  EXPECT_EQ(error, "Already assigned to Move");
  EXPECT_FALSE(assign(profile, 0, SDL_SCANCODE_LSHIFT, true, error));
  EXPECT_EQ(profile, defaults());
  EXPECT_EQ(physical_key(attack_on_q(), SDL_SCANCODE_A), SDL_SCANCODE_Q);
  EXPECT_EQ(physical_key(attack_on_q(), SDL_SCANCODE_Q), SDL_SCANCODE_A);
}

TEST(KeyboardProfile, EventsGetTheGamesOwnKeyUnlessTheSystemsModifierIsHeld) {
  const auto key_after = [](SDL_Keymod modifiers, bool enabled) {
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.scancode = SDL_SCANCODE_Q;
    event.key.key = SDLK_Q;
    event.key.mod = modifiers;
    remap(event, attack_on_q(), enabled);
    return event.key.key;
  };
  EXPECT_EQ(key_after(SDL_KMOD_LCTRL, true), SDLK_A);
  EXPECT_EQ(key_after(SDL_KMOD_LGUI, true), SDLK_Q);
  EXPECT_EQ(key_after(SDL_KMOD_NONE, false), SDLK_Q);
}

TEST(KeyboardProfile, ComesBackFromItsFileAndADamagedOneGivesTheDefaults) {
  const zq::test::TemporaryFolder folder;
  const auto file = folder / profile_file_name;
  Profile loaded;
  std::string error;
  EXPECT_TRUE(load_profile(file, loaded, error));
  EXPECT_EQ(loaded, defaults());
  ASSERT_TRUE(save_profile(file, attack_on_q(), error)) << error;
  EXPECT_TRUE(load_profile(file, loaded, error));
  EXPECT_EQ(loaded, attack_on_q());

  const auto sound = zq::platform::preferences::load(file);
  const struct {
    const char *entry, *value, *told;
  } damages[] = {{"format", "2", "unsupported format"},
                 {"binding.m", nullptr, "incomplete"},
                 {"binding.m", "16x", "unsupported key"},
                 {"binding.m", "225", "reserved"},
                 {"binding.m", "5", "same physical key"}};
  for (const auto& damage : damages) {
    auto entries = sound;
    entries.erase(damage.entry);
    if (damage.value) entries[damage.entry] = damage.value;
    zq::platform::preferences::save(file, entries);
    loaded = attack_on_q();
    EXPECT_FALSE(load_profile(file, loaded, error));
    EXPECT_THAT(error, HasSubstr(damage.told));
    EXPECT_EQ(loaded, defaults());
  }
}
