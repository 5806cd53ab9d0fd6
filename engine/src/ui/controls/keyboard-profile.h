// Keyboard profile: players put the game's commands on other keys.
//
// The game goes on asking for its own keys. Events are rewritten on their way in, and polls on their way out.
#pragma once

#include <SDL3/SDL.h>

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kry::controls {

// All that one key does, with and without modifiers.
struct Command {
  std::string_view id;  // in the profile's file
  std::string_view label;
  SDL_Scancode scancode;  // of its own key
  SDL_Keycode keycode;
};
std::span<const Command> commands();

// The key for each command. A valid profile has the commands' own keys, in any order.
struct Profile {
  std::vector<SDL_Scancode> keys;
  bool operator==(const Profile&) const = default;
};
Profile defaults();
std::optional<std::string> validate(const Profile& profile);  // what is wrong with it
std::optional<std::size_t> assigned_to(const Profile& profile, SDL_Scancode key);
// With `swap` the command that had the key gets the one that comes free; without, a key in use is refused.
bool assign(Profile& profile, std::size_t command, SDL_Scancode key, bool swap, std::string& error);

// Profiles name keys by their places on an American keyboard. Which key that is, says its label: the Z of a German one
// lies where Americans have their Y.
SDL_Scancode named_key(SDL_Scancode place, SDL_Keycode label);
SDL_Scancode place_of(SDL_Scancode named);
std::string key_label(SDL_Scancode named);

SDL_Scancode physical_key(const Profile& profile, SDL_Scancode own_key);
bool remap(SDL_Event& event, const Profile& profile, bool enabled);  // true when the event has changed

// --- The profile of the process. Keys that go with the system's own modifier are never moved. ---

Profile current_profile();
bool set_profile(const Profile& profile, std::string& error);

// While it lives, the event has the key that the game expects, and the modifiers are those of the event.
class EventScope {
 public:
  EventScope(SDL_Event& event, bool enabled);
  EventScope(const EventScope&) = delete;
  EventScope& operator=(const EventScope&) = delete;
  ~EventScope();

 private:
  SDL_Event& event_;
  SDL_Event original_;
  std::optional<SDL_Keymod> outer_modifiers_;
  bool rewritten_ = false;
};
SDL_Keymod effective_modifiers(SDL_Keymod held);
bool key_down(SDL_Scancode own_key, bool enabled);
char moved_letter(char own);  // on the key that has its command now; 0 when that has none

}  // namespace kry::controls
