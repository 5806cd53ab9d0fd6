#include "ui/frontend/exit-wording.h"

namespace zq::ui::frontend {
namespace {

bool name_fits(const ExitWording& wording) {
  return !wording.return_name.empty() && wording.return_name.size() <= longest_return_name;
}

}  // namespace

std::string exit_to_system_question(const ExitWording& wording) {
  if (wording.battle_only) return "Exit the Battle";
  return wording.exit_question.empty() ? "Surrender this battle and exit to the system?" : wording.exit_question;
}

std::string exit_to_menu_question(const ExitWording& wording) {
  return "Surrender this battle and return to " + (name_fits(wording) ? wording.return_name : "main menu") + "?";
}

NetworkExitMenu network_exit_menu(const ExitWording& wording) {
  const bool returns = !wording.return_name.empty();
  return {.main_menu = returns || !wording.battle_only,
          .exit_game = !returns,
          .main_menu_caption = name_fits(wording) ? wording.return_name : ""};
}

}  // namespace zq::ui::frontend
