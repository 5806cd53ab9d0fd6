/*
 * Prepares lobby records for sending and makes received ones fit for use. Setups lose their
 * password in both directions, and arriving ones have the map's name ended and their numbers
 * checked; chat is cut between characters and cleared of control letters. Nothing is kept between
 * calls.
 */
#include "netgame/lobby-records.h"

#include <algorithm>

#include "base/utf8.h"

namespace zq::netgame {
namespace {

// The upper limit keeps the units of all ten seats together within 16 bits: 10 x 6,553 is 65,530.
constexpr u16 least_unit_limit = 20, greatest_unit_limit = 0xFFFF / player_count;

}  // namespace

PlayerInfoRecord player_info_record(const PlayerSetupInfo& setup, u32 player_id, u8 recorder_protocol) {
  PlayerInfoRecord record{.setup = setup};
  set_text(record.setup.password, "");
  record.setup.player_id = player_id;
  record.setup.recorder_protocol = recorder_protocol;
  return record;
}

bool accept_setup(PlayerSetupInfo& setup, u32 side_count) {
  setup.map_name[sizeof setup.map_name - 1] = 0;
  set_text(setup.password, "");
  const u16 limit = setup.max_units;  // 0 until its player has entered the room
  return (setup.state == controller::human || setup.state == controller::computer) &&
         setup.side < std::max(side_count, 1u) && (setup.colour < colour_count || setup.colour == no_colour) &&
         (limit == 0 || (limit >= least_unit_limit && limit <= greatest_unit_limit));
}

std::string_view cut_chat(std::string_view text, std::size_t bytes) {
  if (text.size() <= bytes) return text;
  // Looks up to three bytes back for a character that crosses the cut. With "abé" and 3 bytes, the
  // é fills bytes 2 and 3, ends at 4, and the text is cut to "ab".
  for (std::size_t back = 1; back <= 3 && back <= bytes; ++back) {
    std::string_view rest = text.substr(bytes - back);
    if (base::take_utf8(rest) && text.size() - rest.size() > bytes) return text.substr(0, bytes - back);
  }
  return text.substr(0, bytes);
}

ChatRecord chat_record(std::string_view line) {
  ChatRecord record;
  cut_chat(line, sizeof record.text).copy(record.text, sizeof record.text);
  return record;
}

std::string plain_chat(std::string line) {
  std::ranges::replace_if(
      line, [](char letter) { return static_cast<u8>(letter) < ' '; }, ' ');
  return line;
}

std::string plain_name(std::string name) {
  std::ranges::replace(name, '>', ')');
  return name;
}

}  // namespace zq::netgame
