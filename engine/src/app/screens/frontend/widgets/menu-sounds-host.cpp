// The sounds and movies that the front end's states ask for.
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/pictures/movies.h"
#include "app/sound/sounds.h"

namespace zq::app {

void FrontendHosts::play_sound(front::main_menu::Sound sound, u32) {
  constexpr const char* names[] = {"BigButton", "smlButton", "exit"};
  play_interface_sound(runtime, names[static_cast<std::size_t>(sound)]);
}
void FrontendHosts::play_sound(front::game_entry::Sound sound, u32) {
  constexpr const char* names[] = {"BigButton", "skirmish", "options", "Previous", "bigButton"};
  play_interface_sound(runtime, names[static_cast<std::size_t>(sound)]);
}
void FrontendHosts::play_movie(front::State&, std::string_view name) { app::play_movie(runtime, name); }

}  // namespace zq::app
