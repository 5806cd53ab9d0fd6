// Dialog: all that the settings dialog shows and edits. It changes nothing but itself; the program carries out the
// actions that its inputs answer.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "ui/engine-settings/developer/developer-list.h"
#include "ui/engine-settings/dialog/controls.h"
#include "ui/engine-settings/dialog/dialog-records.h"
#include "ui/engine-settings/dialog/pages.h"
#include "ui/engine-settings/locks.h"
#include "ui/engine-settings/settings.h"

namespace zq::ui::engine_settings {

inline constexpr i32 dialog_width = 480, dialog_height = 324;  // pixels of its own

// Controls by number: pages of the list from 0 on, these, and the rows of the page from `first_row` on.
namespace control {
inline constexpr i32 none = -1, question_yes = -2, question_no = -3;
inline constexpr i32 restore = 11, cancel = 12, ok = 13, scroll_bar = 14, first_row = 15;
inline constexpr i32 active_only = 17, restore_profile = 18, first_list_row = 19;  // of the developer page
}  // namespace control

// Shows other rows than a page has, as checks do.
struct SectionHooks {
  void* user_data = nullptr;
  std::span<const Setting> (*rows)(void* user_data, Page page) = nullptr;
  Lock (*lock)(void* user_data, Setting setting, Lock found) = nullptr;
  bool (*status_hint)(void* user_data, Setting setting) = nullptr;
};

// What the mods page offers. The lists go together.
struct ModOffer {
  std::vector<std::string> names, folders;
  std::vector<ModDetails> details;
  std::string active_folder;  // of the mod in use; empty for none
};

inline constexpr i32 no_question = -2, question_without_mod = -1;
enum class QuestionKind : u8 { switch_mod, roll_back };
enum class PlayerFolder : u8 { saves, screenshots, mods, none };

struct Dialog {
  DialogKind kind = DialogKind::engine;
  EngineSettings initial, draft, defaults;
  Locks locks;
  AccelerationStatus acceleration;
  std::string version;
  bool defaults_restored = false;
  i32 acceleration_retries = 0;  // rises when the player asks for more of the graphics card than before

  // Pages, rows and pointer.
  Page page = Page::mods;
  i32 hovered = control::none, pressed = control::none, focused = control::none;
  bool dragging = false;  // the pressed control follows the pointer
  std::array<i32, page_count> page_scroll{};
  f32 wheel_rest = 0;
  i32 thumb_grab = 0;  // where the scroll bar's thumb was taken, from its top
  bool pointer_seen = false;
  i32 pointer_x = 0, pointer_y = 0;
  i32 finger_offset_x = 0, finger_offset_y = 0;  // from a finger to the control that it meant
  const SectionHooks* hooks = nullptr;

  // What the machine and the program offer.
  OfferedPages offered;
  Ceilings ceilings = {};
  bool steam_input = false;
  u32 steam_deck_rate = 0;  // hertz
  const data::languages::Language* system_language = nullptr;

  // Mods.
  ModOffer mods;
  i32 question_row = no_question;  // else the mod that it is about, or `question_without_mod`
  bool question_no_focused = false;
  QuestionKind question_kind = QuestionKind::switch_mod;
  std::string roll_back_folder;

  // The player's folders and the game's files.
  std::string player_folder;
  PlayerFolder chosen_folder_button = PlayerFolder::saves, hovered_folder_button = PlayerFolder::none,
               folder_to_open = PlayerFolder::saves;
  std::string folder_notice;  // why a folder didn't open
  std::string installed_first, installed_second, files_place, device_name;

  DeveloperList developer;

  // The open list of a choice.
  i32 open_choice_row = control::none;
  i32 choice_highlight = 0, choice_pressed = -1, choice_first = 0;
};

struct DialogOpening {
  const EngineSettings& settings;
  const EngineSettings& defaults;
  Locks locks;
  std::string version;
  Page page = Page::mods;  // another one when it isn't offered
  AccelerationStatus acceleration;
  Ceilings ceilings = {};
  ModOffer mods;
  std::span<const data::mod_profile::HackState> hack_states;  // of the mod's profile; none: the game's own
  const data::languages::Language* system_language = nullptr;
  OfferedPages offered;
};
void open_dialog(Dialog& dialog, const DialogOpening& opening);
void open_mod_options_dialog(Dialog& dialog, const DialogOpening& opening);
void open_language_text_dialog(Dialog& dialog, const DialogOpening& opening);

// Each answers whether the dialog looks different now.
bool set_acceleration_status(Dialog& dialog, const AccelerationStatus& status);
bool set_touch_controls(Dialog& dialog, bool on);
bool set_controller_section(Dialog& dialog, bool controller, bool steam_input);
bool set_folder_notice(Dialog& dialog, std::string_view text);

std::span<const Page> dialog_pages(const Dialog& dialog);
i32 page_control(Page page);
// What the open page shows.
std::span<const Setting> section_settings(const Dialog& dialog);
std::span<const Setting> section_settings(const Dialog& dialog, Page page);
bool mods_page(const Dialog& dialog);       // drawn and handled as such, and not as rows
bool developer_page(const Dialog& dialog);  // with its list of rules

void show_page(Dialog& dialog, Page page);
void close_choices(Dialog& dialog);

}  // namespace zq::ui::engine_settings
