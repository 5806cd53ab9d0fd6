/*
 * Translates a mod's profile into the few values that govern talk between machines, and judges by
 * them whether another machine's version fits. Options that are switched off in the profile become
 * 0, whatever their other settings say.
 */
#include "netgame/wire-rules.h"

#include "data/mods/mod-profile.h"
#include "netgame/lobby-records.h"

namespace zq::netgame {

WireRules wire_rules(const data::mod_profile::ModProfile* profile) {
  WireRules rules;
  if (!profile) return rules;
  const auto& network = profile->network;
  const auto& speeds = profile->match_rules.console_game_speed_range;
  rules.version_major = static_cast<u8>(profile->identity.network_version[0]);
  rules.version_minor = static_cast<u8>(profile->identity.network_version[1]);
  rules.exact_version = network.vercheck.on && network.vercheck.revision != 0;
  rules.chat_extension = network.chat_extension_channel.on ? network.chat_extension_channel.framing : 0;
  rules.recorder_session_commands = network.recorder_session_commands.on && network.recorder_session_commands.available;
  rules.recorder_protocol = profile->recorder.bm_demo_recorder.on ? current_recorder_protocol : 0;
  rules.recorder_speed_commands = speeds.on && speeds.syncon;
  return rules;
}

bool info_version_compatible(const PlayerSetupInfo& setup, u32 version, const WireRules& rules) {
  // A launched game with major version 103 counts as 3. That passes against 3, and against 2 as
  // well unless versions must match exactly. The minor version isn't looked at.
  const bool offset = rules.newer_numbering == 1 && (setup.flags2 & setup_flag2::launched);
  const i64 theirs = setup.version_major - (offset ? launched_version_offset : 0);
  return rules.exact_version == 1 ? theirs == version : theirs >= version;
}

}  // namespace zq::netgame
