/*
 * Chooses the texts and buttons for leaving a match from one `ExitWording`. A name for the place
 * to return to is used only if it fits, and otherwise the main menu's wording stands in for it.
 */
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

// The sentence is translated with `{place}` still in it, and the name goes in afterwards,
// untranslated: "Lobby" gives "return to Lobby?". A translation without the placeholder is
// returned as it is.
std::string exit_to_menu_question(const ExitWording& wording,
                                  const std::function<std::string(const std::string&)>& translate) {
  if (!name_fits(wording)) return translate("Surrender this battle and return to main menu?");
  constexpr std::string_view place = "{place}";
  std::string question = translate("Surrender this battle and return to {place}?");
  const std::size_t at = question.find(place);
  return at == question.npos ? question : question.replace(at, place.size(), wording.return_name);
}

NetworkExitMenu network_exit_menu(const ExitWording& wording) {
  // Any name counts here, even one of ten bytes that is too long to show: the return button is
  // still offered, but with the game's own caption.
  const bool returns = !wording.return_name.empty();
  return {.main_menu = returns || !wording.battle_only,
          .exit_game = !returns,
          .main_menu_caption = name_fits(wording) ? wording.return_name : ""};
}

}  // namespace zq::ui::frontend
