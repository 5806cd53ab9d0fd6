// Wire rules: what a mod changes in the way that machines talk to each other.
#pragma once

#include "base/numbers.h"

namespace zq {
struct PlayerSetupInfo;
}
namespace zq::data::mod_profile {
struct ModProfile;
}

namespace zq::netgame {

constexpr u8 current_recorder_protocol = 6;
constexpr u8 launched_version_offset = 100;  // on the version of a game that a launcher started

struct WireRules {
  u8 version_major = 3, version_minor = 1;
  u8 exact_version = 0;
  u8 newer_numbering = 1;  // launched games carry the offset
  u8 chat_extension = 0;   // chat whose first byte is 0 is no chat
  u8 recorder_session_commands = 0;
  u8 recorder_protocol = 0;  // 0: no recorder
  u8 recorder_speed_commands = 0;
};

// Those of the plain game without a profile.
WireRules wire_rules(const data::mod_profile::ModProfile* profile);

// May a machine of that version play with the one whose record this is?
bool info_version_compatible(const PlayerSetupInfo& setup, u32 version, const WireRules& rules);

}  // namespace zq::netgame
