// Exit wording: what the exit menu of a match offers, and what it asks before the player leaves.
#pragma once

#include <functional>
#include <string>

namespace zq::ui::frontend {

inline constexpr std::size_t longest_return_name = 9;  // that buttons and questions have room for

struct ExitWording {
  std::string return_name;    // of the place that the player goes back to; empty for the main menu
  std::string exit_question;  // a mod's own, about the way to the system
  bool battle_only = false;   // the program is there for this one battle
};

std::string exit_to_system_question(const ExitWording& wording);
std::string exit_to_menu_question(const ExitWording& wording,
                                  const std::function<std::string(const std::string&)>& translate);

struct NetworkExitMenu {
  bool main_menu = true, exit_game = true;  // these buttons are offered
  std::string main_menu_caption;            // empty: the game's own
};
NetworkExitMenu network_exit_menu(const ExitWording& wording);

}  // namespace zq::ui::frontend
