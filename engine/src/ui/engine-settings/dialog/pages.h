// Pages: which pages the kinds of settings dialog have, and which settings stand on each.
#pragma once

#include <span>
#include <string_view>

#include "ui/engine-settings/dialog/setting-table.h"

namespace zq::ui::engine_settings {

enum class DialogKind : u8 {
  engine,
  mod_options,   // how the view of a match behaves, where the mod lets players choose
  language_text  // the language alone, while game files are brought in
};

enum class Page : u8 {
  mods,
  controls,
  common_tweaks,
  language,
  graphics,
  audio,
  gameplay,
  touch,
  controller,
  developer,
  game_files,
  mod_keys,
  patrolling,
  guarding,
  build_tools,
  snap_and_chat
};
inline constexpr std::size_t page_count = 16;

std::string_view page_name(Page page);     // English
std::string_view page_heading(Page page);  // English
std::span<const Setting> page_settings(Page page);
std::span<const Setting> steam_input_controller_settings();  // the controller's, after a word on Steam's own

struct OfferedPages {
  bool touch = false, controller = false, game_files = false;
};
std::span<const Page> dialog_pages(DialogKind kind, const OfferedPages& offered);

}  // namespace zq::ui::engine_settings
