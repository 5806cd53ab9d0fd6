// Room panel: the window from which rooms are listed, created and joined. In an online game it shows who is there.
#pragma once

#include <future>

#include "network/rooms/room-requests.h"
#include "platform/forms/forms.h"

namespace kry::network {

void set_online_game_directory(std::filesystem::path folder);  // the one that the panel offers

namespace windows {

// Closing only hides it, and a request goes on meanwhile. Its end waits for that request.
class RoomPanel {
 public:
  enum Id : int {
    server = 101,
    bundle,
    game_folder,
    player_name,
    room,
    join_code,
    game_executable,
    spectator,
    private_room,

    create_room = 201,
    join,
    list,
    close,
    output,
    participant,
    admit,
    refuse,
    status,
  };

  RoomPanel();
  void show(std::uintptr_t owner = 0);  // it does not take the keyboard from an owner; throws without a display
  zq::platform::forms::Form& window() { return form_; }

 private:
  void fields();
  RoomOptions options() const;
  void command(int id);
  void start_request(int id);
  void decide_on_participant(bool admitted);
  void collect_request();
  void show_room();
  void enabled(bool idle);
  void message(std::string_view text) { form_.set_text(status, text); }

  zq::platform::forms::Form form_{{"Online play", 760, 625}};
  std::future<std::string> pending_;
};

}  // namespace windows
}  // namespace kry::network
