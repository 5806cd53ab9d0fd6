// What the front end's preferences ask of the program.

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/user-folder/player-folder.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/sound/sounds.h"
#include "platform/environment.h"

namespace zq::app {

using front::initialization::AudioMode;

std::optional<u32> FrontendHosts::read_number(std::string_view section, std::string_view key) {
  return read_preference_number(runtime, section, key);
}
void FrontendHosts::write_number(std::string_view section, std::string_view key, u32 value) {
  write_preference_number(runtime, section, key, value);
}
// A text that reaches the limit is treated as missing, not cut short: with a limit of 16, 15 bytes
// still pass.
std::optional<std::string> FrontendHosts::read_string(std::string_view section, std::string_view key, u32 limit) {
  auto text = read_preference_text(runtime, section, key);
  return text && text->size() < limit ? text : std::nullopt;
}
void FrontendHosts::write_string(std::string_view section, std::string_view key, std::string_view text) {
  write_preference_text(runtime, section, key, text);
}

void FrontendHosts::audio_mode(AudioMode mode) {
  // The mode unchanged keeps the earlier choice; any other mode than placed turns placed sounds
  // off.
  if (mode != AudioMode::unchanged) frontend_session(runtime).placed_sounds = mode == AudioMode::placed;
}
void FrontendHosts::mixing_buffers(u32 count) { frontend_session(runtime).mixing_buffers = count; }
u32 FrontendHosts::mixing_buffer_count() { return frontend_session(runtime).mixing_buffers; }
void FrontendHosts::wave_volume(u32 value) {
  // Stored first, since apply_saved_volumes() is given no value of its own. The CD volume below is
  // only kept in the session.
  sounds(runtime).wave_volume = value;
  apply_saved_volumes(runtime);
}
u32 FrontendHosts::wave_out_volume() { return sounds(runtime).wave_volume; }
void FrontendHosts::cd_volume(u32 value) { frontend_session(runtime).cd_volume = value; }
u32 FrontendHosts::cd_audio_volume() { return frontend_session(runtime).cd_volume; }

// More than a question: it asks the extension afresh and stores both overrides, null becoming
// empty. nickname_override() and game_name_override() only return what the latest call stored, so
// this has to run before them. The answer depends on the nickname alone; a game name without one
// is stored, yet the result is false.
bool FrontendHosts::nickname_override_enabled() {
  FrontendSession& session = frontend_session(runtime);
  FrontendEntry entry;
  call_hook_or_raise(runtime.extension, &Extension::frontend_entry, entry);
  session.game_name_override = entry.first ? entry.first : "";
  session.nickname_override = entry.nickname ? entry.nickname : "";
  return !session.nickname_override.empty();
}
std::string FrontendHosts::nickname_override() { return frontend_session(runtime).nickname_override; }
std::string FrontendHosts::game_name_override() { return frontend_session(runtime).game_name_override; }

std::optional<std::string> FrontendHosts::user_name() {
  for (const char* name : {"USER", "USERNAME"}) {
    // A variable that is set but empty is passed over, so an empty USER still lets USERNAME
    // answer.
    if (auto value = platform::environment_value(name); value && !value->empty()) return value;
  }
  return std::nullopt;
}
std::string FrontendHosts::application_directory() { return path_to_utf8(runtime.options.game_dir); }
std::string FrontendHosts::own_image_output_directory() { return path_to_utf8(user_folder(runtime)); }
bool FrontendHosts::keep_stored_password() {
  return call_hook_or_raise(runtime.extension, &Extension::keep_stored_password);
}

void FrontendHosts::save_preferences() {
  FrontendSession& session = frontend_session(runtime);
  // The swaps form a pair: the first puts the kept skirmish in place for saving, the second
  // restores the session as it was. A return added between them would leave the two exchanged.
  swap_kept_skirmish(session);
  front::initialization::save_preferences(session.state, session.skirmish, session.preferences, *this);
  swap_kept_skirmish(session);
  // Comes last, because the values written through this host reach only the store in memory. A
  // failed write does not throw from here; flush_preferences() deals with it.
  flush_preferences(runtime);
}

}  // namespace zq::app
