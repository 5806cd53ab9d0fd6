/*
 * Turns the command line into room requests. With no arguments it opens the panel and runs its
 * event loop; otherwise the first word picks the command and the rest are parsed into
 * `RoomOptions` before that command is even looked at. A missing option value is therefore
 * reported ahead of an unknown command. Failures travel as exceptions to `room_main`, which prints
 * them to the error stream and turns them into exit code 1.
 */
#include "network/rooms/room-command-line.h"

#include <unistd.h>

#include <iostream>
#include <map>
#include <span>

#include "base/utf8.h"
#include "content/installed-content.h"
#include "network/rooms/game-launch.h"
#include "network/rooms/refusal.h"
#include "network/rooms/room-panel.h"
#include "platform/forms/loop.h"

namespace kry::network {
namespace {

using namespace windows;

constexpr const char* usage =
    "kry-room list|create|join --server HTTPS_ORIGIN --ca PEM --content GAME_FOLDER [--room ID_OR_NAME] [--name "
    "PLAYER] "
    "[--code PRIVATE_CODE] [--game EXECUTABLE] [--session-dir PRIVATE_DIRECTORY] [--no-launch] [--spectator] "
    "[--private]\n";

RoomOptions options_of(std::span<const char* const> words) {
  RoomOptions options;
  const std::map<std::string_view, bool*> flags = {
      {"--private", &options.private_room}, {"--no-launch", &options.no_launch}, {"--spectator", &options.spectator}};
  // Defaults are entered first and words from the command line overwrite them, so the last of
  // several equal options wins. Options never given read as empty strings further down.
  std::map<std::string_view, std::string> values = {
      {"--name", options.player_name}, {"--ca", default_ca().string()}, {"--game", configured_game().string()}};
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string_view name = words[i];
    if (flags.contains(name)) {
      *flags.at(name) = true;
    } else {
      // The next word is taken as the value whatever it looks like: `--name --private` names the
      // player `--private` and leaves the room public.
      require(++i < words.size(), "Missing online option value");
      values[name] = words[i];
    }
  }
  options.server = values["--server"];
  options.player_name = values["--name"];
  options.room = values["--room"];
  options.join_code = values["--code"];
  options.certificate_bundle = values["--ca"];
  options.game_executable = values["--game"];
  options.session_directory = values["--session-dir"];
  options.content_directory =
      values.contains("--content")
          ? std::filesystem::path{values["--content"]}
          : initial_content_directory(current_executable().parent_path(), content::default_destination(), {});
  return options;
}

// A terminal would obey what else a service may send.
std::string readable(std::string_view text) {
  std::string plain;
  while (!text.empty()) {
    const auto character = zq::base::take_utf8(text);
    // An undecodable byte is dropped by hand, since otherwise the loop could stay on it for ever.
    // It comes out as one space.
    if (!character) text.remove_prefix(1);
    // Control characters below the space, DEL and the range 0x80 to 0x9F become spaces, with the
    // newline let through on the next line. An escape sequence such as ESC `[2J` thus prints as `
    // [2J`.
    const bool shows = character && *character >= ' ' && (*character < 0x7F || *character >= 0xA0);
    zq::base::append_utf8(plain, shows || character == U'\n' ? *character : U' ');
  }
  return plain;
}

void run_command(std::string_view command, RoomOptions options) {
  if (command == "list") {
    const std::string rooms = list_rooms(options);
    // Only a terminal gets the filtered text. Output sent to a file or pipe stays as the service
    // gave it, so that programs can read it.
    std::cout << (isatty(STDOUT_FILENO) ? readable(rooms) : rooms) << '\n';
    return;
  }
  require(command == "create" || command == "join", "Expected list, create or join");
  options.create = command == "create";
  const JoinedRoom joined = join_room(options);
  // `std::endl` flushes, so the room and its file are on the screen before the game is launched,
  // and remain known if the launch fails.
  std::cout << "Room " << joined.room_id << "\nSession file: " << joined.session_file.string() << std::endl;
  if (!options.no_launch) launch_room_game(options, joined);
}

}  // namespace

int room_main(int count, const char* const* arguments) {
  const std::span words{arguments, static_cast<std::size_t>(count)};
  try {
    // Every word is checked before any is used, the program's own name included.
    for (const char* word : words) require(zq::base::well_formed_utf8(word), "Invalid online command-line text");
    if (count <= 1) {
      RoomPanel panel;
      panel.show();
      zq::platform::forms::run(panel.window());
    } else if (std::string_view{words[1]} == "--help") {
      std::cout << usage;
    } else {
      run_command(words[1], options_of(words.subspan(2)));
    }
    return 0;
  } catch (const std::exception& failure) {
    std::cerr << "Online play: " << failure.what() << '\n';
    return 1;
  }
}

}  // namespace kry::network
