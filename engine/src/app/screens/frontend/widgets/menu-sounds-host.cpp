// The sounds and movies that the front end's states ask for.
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/pictures/movies.h"
#include "app/sound/sounds.h"
#include "base/enum-rows.h"

namespace zq::app {

// The table turns the enum into the name of a sound; the second parameter is not used.
void FrontendHosts::play_sound(front::main_menu::Sound sound, u32) {
  using enum front::main_menu::Sound;
  constexpr base::EnumRow<front::main_menu::Sound, const char*> names[] = {
      {big_button, "BigButton"}, {small_button, "smlButton"}, {front::main_menu::Sound::exit, "exit"}};
  // Checked at compile time: the rows must stand in the order of the enum, so a new sound needs
  // its row in the matching place.
  static_assert(base::rows_in_order(names));
  play_interface_sound(runtime, base::said_of(names, sound));
}
void FrontendHosts::play_sound(front::game_entry::Sound sound, u32) {
  using enum front::game_entry::Sound;
  // Two entries, big_button and any_mission, differ only in the case of their first letter; the
  // names are passed on just as they are written here.
  constexpr base::EnumRow<front::game_entry::Sound, const char*> names[] = {{big_button, "BigButton"},
                                                                            {skirmish, "skirmish"},
                                                                            {options, "options"},
                                                                            {previous, "Previous"},
                                                                            {any_mission, "bigButton"}};
  static_assert(base::rows_in_order(names));
  play_interface_sound(runtime, base::said_of(names, sound));
}
// The app:: is needed, since the member of the same name hides the free function.
void FrontendHosts::play_movie(front::State&, std::string_view name) { app::play_movie(runtime, name); }

}  // namespace zq::app
