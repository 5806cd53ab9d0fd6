// Commands are put on other keys, and stay there from one run to the next.
#include <gmock/gmock.h>

#include "platform/storage/preferences.h"
#include "support/places.h"
#include "support/virtual-display.h"
#include "ui/controls/keyboard-file.h"
#include "ui/controls/keyboard-panel.h"

using namespace kry::controls;
using testing::HasSubstr;

namespace {

// The fourth argument of assign() lets it swap: Attack goes to Q and the command that had Q goes
// to A, so no key is left without its command. The tests below compare whole profiles with this
// one.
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
  // With swapping off, a taken key is refused and the error names the command that holds it.
  EXPECT_FALSE(assign(profile, 0, SDL_SCANCODE_M, false, error));
  EXPECT_EQ(error, "Already assigned to Move");
  // Left Shift is refused even with swapping on. The comparison that follows shows that neither
  // refusal has touched the profile.
  EXPECT_FALSE(assign(profile, 0, SDL_SCANCODE_LSHIFT, true, error));
  EXPECT_EQ(profile, defaults());
  // physical_key() takes a command's default key and gives the one it lies on now, so after the
  // swap A and Q answer with each other.
  EXPECT_EQ(physical_key(attack_on_q(), SDL_SCANCODE_A), SDL_SCANCODE_Q);
  EXPECT_EQ(physical_key(attack_on_q(), SDL_SCANCODE_Q), SDL_SCANCODE_A);
}

TEST(KeyboardProfile, EventsGetTheGamesOwnKeyUnlessTheSystemsModifierIsHeld) {
  // Builds a fresh press of Q for each case, because remap() rewrites the event it is given. What
  // comes back is the key that the game will see.
  const auto key_after = [](SDL_Keymod modifiers, bool enabled) {
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.scancode = SDL_SCANCODE_Q;
    event.key.key = SDLK_Q;
    event.key.mod = modifiers;
    remap(event, attack_on_q(), enabled);
    return event.key.key;
  };
  // Ctrl is part of the game's own shortcuts, so Ctrl+Q still becomes Ctrl+A. With the system's
  // modifier held, or with remapping off, Q stays Q.
  EXPECT_EQ(key_after(SDL_KMOD_LCTRL, true), SDLK_A);
  EXPECT_EQ(key_after(SDL_KMOD_LGUI, true), SDLK_Q);
  EXPECT_EQ(key_after(SDL_KMOD_NONE, false), SDLK_Q);
}

// Their letters lie elsewhere, and the panel tells no places.
TEST(KeyboardProfile, KeysGoByTheirLabelsOnOtherKeyboards) {
  // Each row presses the key at a place, with the label that the player's layout gives it, after
  // two commands have been swapped. In the first row the key at A's place is labelled Q, which now
  // carries Attack, so the game gets A. In the fourth the place is M but the label is a comma, and
  // the swap of M and P must not touch it. The last row goes by the place instead: its label is a
  // minus, yet the 6 that was swapped gives B.
  const struct {
    SDL_Scancode place;
    SDL_Keycode label;
    SDL_Scancode swapped, with;
    SDL_Keycode expected;
    const char* what;
  } cases[] = {
      {SDL_SCANCODE_A, SDLK_Q, SDL_SCANCODE_A, SDL_SCANCODE_Q, SDLK_A, "French Q attacks"},
      {SDL_SCANCODE_Q, SDLK_A, SDL_SCANCODE_A, SDL_SCANCODE_Q, SDLK_Q, "and A does what Q did"},
      {SDL_SCANCODE_SEMICOLON, SDLK_M, SDL_SCANCODE_M, SDL_SCANCODE_P, SDLK_P, "French M patrols"},
      {SDL_SCANCODE_M, SDLK_COMMA, SDL_SCANCODE_M, SDL_SCANCODE_P, SDLK_COMMA, "and its neighbour stays what it was"},
      {SDL_SCANCODE_Y, SDLK_Z, SDL_SCANCODE_T, SDL_SCANCODE_Z, SDLK_T, "German Z"},
      {SDL_SCANCODE_6, SDLK_MINUS, SDL_SCANCODE_6, SDL_SCANCODE_B, SDLK_B, "French 6, which writes a minus"}};
  for (const auto& c : cases) {
    Profile profile = defaults();
    std::string error;
    ASSERT_TRUE(assign(profile, *assigned_to(profile, c.swapped), c.with, true, error)) << error;
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.scancode = c.place;
    event.key.key = c.label;
    remap(event, profile, true);
    EXPECT_EQ(event.key.key, c.expected) << c.what;
  }
}

TEST(KeyboardProfile, ComesBackFromItsFileAndADamagedOneGivesTheDefaults) {
  const zq::test::TemporaryFolder folder;
  const auto file = folder / profile_file_name;
  Profile loaded;
  std::string error;
  // Nothing has been saved in the folder yet, and a missing file counts as success with the
  // defaults, unlike a damaged one.
  EXPECT_TRUE(load_profile(file, loaded, error));
  EXPECT_EQ(loaded, defaults());
  ASSERT_TRUE(save_profile(file, attack_on_q(), error)) << error;
  EXPECT_TRUE(load_profile(file, loaded, error));
  EXPECT_EQ(loaded, attack_on_q());

  // The entries of a good file, from which each damage below starts anew, so that no case inherits
  // the fault of the one before.
  const auto sound = zq::platform::preferences::load(file);
  // A null value means that the entry is only taken out. Read as SDL scancodes, 225 is left Shift,
  // which no command may have, and 5 is B, which another command holds already.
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
    // Filled with something other than the defaults first. Otherwise the last check would pass
    // even if a failed load left the profile as it was.
    loaded = attack_on_q();
    EXPECT_FALSE(load_profile(file, loaded, error));
    EXPECT_THAT(error, HasSubstr(damage.told));
    EXPECT_EQ(loaded, defaults());
  }
}

TEST(KeyboardPanel, EditsADraftThatCountsOnceItIsSaved) {
  using enum KeyboardPanel::Id;
  const zq::test::TemporaryFolder folder;
  KeyboardPanel panel{folder / profile_file_name, "The file was damaged"};
  auto& form = panel.form();
  // Goes the way of a player: row 0 is chosen, then the key, then a plain assignment that is
  // refused with the holder's name, then the swap. The columns of a row are the command, its
  // default key and its present key, so only the last one changes.
  const auto put_attack_on_q = [&] {
    panel.begin();
    form.choose(list, 0);
    EXPECT_EQ(form.at(list).items[0], "Attack / Ctrl: select all\tA\tA");
    form.choose(chooser, static_cast<int>(*assigned_to(defaults(), SDL_SCANCODE_Q)));
    form.click(assign_key);
    EXPECT_EQ(form.at(status).text, "Already assigned to Context command Q");
    form.click(swap_keys);
    EXPECT_EQ(form.at(list).items[0], "Attack / Ctrl: select all\tA\tQ");
  };
  put_attack_on_q();
  // Choosing a row also moves the chooser to the key of that command. The swap gave A to the
  // command of this row, and A is the chooser's entry 0.
  form.choose(list, 16);
  EXPECT_EQ(form.at(chooser).selection, 0) << "the key of that row";
  form.click(cancel);
  EXPECT_EQ(current_profile(), defaults());
  // The notice given to the constructor is still told after a cancel. It gives way to the usual
  // help only once a profile has been saved.
  panel.begin();
  EXPECT_EQ(form.at(status).text, "The file was damaged");

  put_attack_on_q();
  form.click(save);
  Profile saved;
  std::string error;
  // Read back through the file and not through current_profile(), so that the save itself is
  // proven.
  load_profile(folder / profile_file_name, saved, error);
  EXPECT_EQ(saved, attack_on_q());
  panel.begin();
  EXPECT_THAT(form.at(status).text, HasSubstr("Select a command"));
  // Resetting changes the draft alone, and the saved profile counts until the next save.
  form.click(reset_all);
  EXPECT_EQ(current_profile(), attack_on_q());
  // Also cleans up: current_profile() belongs to no single panel, and a later test in the same
  // process expects the defaults from it.
  form.click(save);
  EXPECT_EQ(current_profile(), defaults());
}

TEST(KeyboardPanel, KeepsItsDraftWhenItIsAskedForAgain) {
  using enum KeyboardPanel::Id;
  // The form is really shown here, which needs a display. The other tests of the panel work on a
  // form that stays hidden.
  zq::test::display_of_this_process();
  const zq::test::TemporaryFolder folder;
  KeyboardPanel panel{folder / profile_file_name, ""};
  panel.begin();
  ASSERT_TRUE(panel.form().show());
  // No row is chosen first, so the swap acts on row 0, which begin() has selected.
  panel.form().choose(chooser, static_cast<int>(*assigned_to(defaults(), SDL_SCANCODE_Q)));
  panel.form().click(swap_keys);
  // While the form is on show, begin() must not start a new draft, or asking for the panel twice
  // would lose the changes made so far.
  panel.begin();
  EXPECT_EQ(panel.form().at(list).items[0], "Attack / Ctrl: select all\tA\tQ");
}

TEST(KeyboardPanel, ShrinksToAPhone) {
  const zq::test::TemporaryFolder folder;
  KeyboardPanel panel{folder / profile_file_name, ""};
  auto& form = panel.form();
  // A phone on its side and upright, a very small window and a larger one. At each size every
  // control must lie wholly inside the window and be at least 24 units wide and high.
  for (const auto& [w, h] : {std::pair{844, 390}, {390, 844}, {360, 320}, {784, 644}}) {
    form.resize(w, h);
    for (const auto& control : form.controls()) {
      const auto& rect = control.rect;
      EXPECT_TRUE(rect.x >= 0 && rect.x + rect.w <= w && rect.y >= 0 && rect.y + rect.h <= h) << w << ' ' << control.id;
      EXPECT_TRUE(rect.w >= 24 && rect.h >= 24) << w << ' ' << control.id;
    }
    EXPECT_GE(form.at(KeyboardPanel::list).rect.h, 60) << w;
  }
}

TEST(KeyboardPanel, AProfileThatCannotBeSavedDoesNotCount) {
  using enum KeyboardPanel::Id;
  const zq::test::TemporaryFolder folder;
  // A folder stands where the file should go, and it isn't empty, so it can't simply be replaced
  // by a file. That makes the save fail on purpose.
  std::filesystem::create_directories(folder / profile_file_name / "in the way");
  KeyboardPanel panel{folder / profile_file_name, ""};
  panel.begin();
  panel.form().choose(chooser, 1);
  panel.form().click(swap_keys);
  // The status after the swap, kept so that the failed save can be seen to say something else.
  const std::string told = panel.form().at(status).text;
  panel.form().click(save);
  EXPECT_NE(panel.form().at(status).text, told);
  EXPECT_EQ(current_profile(), defaults());
}
