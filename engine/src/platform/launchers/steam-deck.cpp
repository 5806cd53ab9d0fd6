/*
 * Recognizes a Steam Deck by the vendor and product names that Linux publishes in small text
 * files, and the game mode by two environment variables. The functions for the running machine
 * fetch these texts and pass them to functions that merely compare, which therefore work on any
 * folder or text given to them. The model found can then be turned into a refresh rate.
 */
#include "platform/launchers/steam-deck.h"

#include "base/ascii.h"
#include "platform/environment.h"
#include "platform/storage/files.h"

namespace zq::platform {
namespace {

constexpr char dmi_system_vendor[] = "sys_vendor";
constexpr char dmi_product_name[] = "product_name";
constexpr char dmi_board_vendor[] = "board_vendor";
constexpr char dmi_board_name[] = "board_name";
constexpr std::size_t dmi_bytes_read = 256;

constexpr char steam_gamepad_ui_variable[] = "SteamGamepadUI";
constexpr char current_desktop_variable[] = "XDG_CURRENT_DESKTOP";

std::string_view without_trailing_blanks(std::string_view text) {
  // The length is spelled out because the list starts with a NUL, at which a view made from the
  // bare literal would end.
  constexpr std::string_view blanks{"\0\t\n\v\f\r ", 7};
  // For text of nothing but blanks the search gives npos, and npos + 1 wraps to 0, which leaves an
  // empty view.
  return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Both files must be readable; one name without the other settles nothing.
SteamDeckModel model_from(const std::filesystem::path& folder, const char* vendor_file, const char* name_file) {
  const auto vendor = file_start(folder / vendor_file, dmi_bytes_read);
  const auto name = file_start(folder / name_file, dmi_bytes_read);
  return vendor && name ? steam_deck_model(*vendor, *name) : SteamDeckModel::none;
}

}  // namespace

SteamDeckModel steam_deck_model(std::string_view system_vendor, std::string_view product_name) {
  if (without_trailing_blanks(system_vendor) != "Valve") return SteamDeckModel::none;
  const auto product = without_trailing_blanks(product_name);
  if (product == "Jupiter") return SteamDeckModel::jupiter;
  if (product == "Galileo") return SteamDeckModel::galileo;
  return SteamDeckModel::none;
}

SteamDeckModel steam_deck_model_in(const std::filesystem::path& folder) {
  const auto model = model_from(folder, dmi_system_vendor, dmi_product_name);
  // The board's names are asked only if the system's name no known model. Vendor and product are
  // taken from the same pair, not mixed.
  return model != SteamDeckModel::none ? model : model_from(folder, dmi_board_vendor, dmi_board_name);
}

SteamDeckModel running_steam_deck_model() { return steam_deck_model_in("/sys/class/dmi/id"); }

u32 steam_deck_refresh_hz(SteamDeckModel model) {
  switch (model) {
    case SteamDeckModel::galileo:
      return 90;
    case SteamDeckModel::jupiter:
      return 60;
    default:
      return 0;
  }
}

bool steam_game_mode(std::string_view gamepad_ui, std::string_view current_desktop) {
  if (gamepad_ui == "1") return true;
  // The desktop variable is a list separated by colons, and one matching name is enough.
  // "KDE:gamescope" is compared as "KDE", then cut to "gamescope", which matches. Without a colon,
  // substr with npos takes all that remains.
  for (;;) {
    const auto colon = current_desktop.find(':');
    if (base::same_letters(current_desktop.substr(0, colon), "gamescope")) return true;
    if (colon == current_desktop.npos) return false;
    current_desktop.remove_prefix(colon + 1);
  }
}

bool running_in_steam_game_mode() {
  return steam_game_mode(environment_value(steam_gamepad_ui_variable).value_or(""),
                         environment_value(current_desktop_variable).value_or(""));
}

}  // namespace zq::platform
