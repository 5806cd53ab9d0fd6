/*
 * Prepares the panels for a new campaign game by sending gadget changes to the host, and keeps the
 * choices in CampaignSetup. new_game_enter first settles whether any mission may be chosen and
 * whether the campaigns are fixed, because the layout, lists and focus that follow depend on both.
 * Lists are filled from the campaign files, names before missions, since the selected name decides
 * which file supplies the titles. A typed code toggles the flag that makes the choice of any
 * mission available. The difficulty functions translate between a row and the name that a mod
 * gives it.
 */
#include "ui/campaign/campaign-setup.h"

#include <algorithm>

#include "base/ascii.h"
#include "data/data-layout.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/frontend-state/state-machine.h"

namespace zq::ui::campaign {
namespace {

constexpr u8 list_kind = 2, scroll_bar = 4;
constexpr std::string_view any_mission_code = "QUILBOX";
constexpr const char* side_words[] = {"ARM", "CORE"};

// The lists move down to make room for the missions.
void arrange_any_mission(const FrontendHost* host) {
  tell(host, &FrontendHost::background, "playanygame4");
  tell(host, &FrontendHost::control_y, "Campaign", list_kind, i16{308});
  tell(host, &FrontendHost::control_y, "CampaignKnob", scroll_bar, i16{308});
  tell(host, &FrontendHost::control_height, "Campaign", list_kind, i16{48});
  tell(host, &FrontendHost::control_height, "CampaignKnob", scroll_bar, i16{48});
  tell(host, &FrontendHost::control_height, "Missions", list_kind, i16{62});
}

// Only what there is to choose from.
void show_list_gadgets(const CampaignSetup& setup, const FrontendHost* host) {
  for (const char* gadget : {"Campaign", "CampaignKnob"}) {
    // A fixed choice gives 0, which takes the gadget away; otherwise it gets 1.
    tell(host, &FrontendHost::control_value, gadget, i32{!setup.fixed_campaigns});
  }
  for (const char* gadget : {"Missions", "MissionsKnob"}) {
    tell(host, &FrontendHost::control_value, gadget, i32{setup.any_mission});
  }
}

void fill_lists(CampaignSetup& setup, const FrontendHost* host) {
  tell(host, &FrontendHost::mission_mode, setup.any_mission);
  tell(host, &FrontendHost::sound, "smlbutton");
  const bool known = setup.side >= 0 && setup.side < 2;
  // A side other than 0 or 1 is looked up with an empty word. The files in the environment must be
  // set, as they are used without a check.
  setup.campaign_names = data::campaign::campaign_load_names(*setup.env.files, known ? side_words[setup.side] : "");
  // The new list may be shorter than the one the selection was made in. This has to happen before
  // the missions are filled in, which load the selected campaign.
  if (setup.selected_campaign >= setup.campaign_names.size()) setup.selected_campaign = 0;
  tell(host, &FrontendHost::set_list, "Campaign", std::span<const std::string>{setup.campaign_names});
  if (setup.any_mission) populate_mission_list(setup, host);
}

}  // namespace

void single_player_enter(const CampaignSetup& setup, const FrontendHost* host, std::string_view language) {
  // Only ever switches the gadget on; while locked, it is left as the layout has it.
  if (setup.mission_flags & any_mission_unlocked) tell(host, &FrontendHost::control_value, "AnyMsn", 1);
  if (base::same_letters(language, "spanish")) tell(host, &FrontendHost::set_hotkey, "Skirmish", 's');
  tell(host, &FrontendHost::cursor, frontend_state::cursor::normal);
}

void check_cheat_code(CampaignSetup& setup, const FrontendHost* host, std::string_view typed) {
  // The code has seven letters, as many as `typed` holds, so this compares the whole of it.
  if (!typed.starts_with(any_mission_code)) return;
  // Toggles the bit, so that typing the code again locks the choice. The other flags keep their
  // values.
  setup.mission_flags ^= any_mission_unlocked;
  const bool unlocked = setup.mission_flags & any_mission_unlocked;
  tell(host, &FrontendHost::control_value, "AnyMsn", i32{unlocked});
  tell(host, &FrontendHost::store_any_mission, unlocked);
  tell(host, &FrontendHost::mark_dirty);
}

bool goes_on_with_cheat_code(std::string_view typed) {
  // Tries the beginnings of the code from two letters up: text ending in "QU" or "QUI" counts, a
  // single "Q" doesn't.
  for (std::size_t letters = 2; letters <= any_mission_code.size(); ++letters) {
    if (typed.ends_with(any_mission_code.substr(0, letters))) return true;
  }
  return false;
}

void new_game_enter(CampaignSetup& setup, const FrontendHost* host, bool any_mission) {
  tell(host, &FrontendHost::redraw);
  setup.any_mission = any_mission;
  // With two campaign files or fewer there is nothing to choose, but choosing any mission always
  // needs the lists.
  setup.fixed_campaigns = !any_mission && data::campaign::campaign_count_files(*setup.env.files) <= 2;
  if (any_mission) {
    arrange_any_mission(host);
  } else {
    tell(host, &FrontendHost::background, setup.fixed_campaigns ? "newcampaign4x" : "newcampaign4");
  }
  // Any side but 0 selects the second side's buttons.
  const int side = setup.side != 0;
  tell(host, &FrontendHost::select_group, std::string{data::defs::side_name(side)}.c_str());
  tell(host, &FrontendHost::select_group, side ? "Side1" : "Side0");
  show_difficulty(static_cast<i32>(setup.difficulty), host, setup.env.difficulty_names);
  show_list_gadgets(setup, host);
  // Fixed campaigns skip this, so campaign_names keeps what it held before.
  if (!setup.fixed_campaigns) fill_lists(setup, host);
  tell(host, &FrontendHost::focus_list, any_mission ? "Missions" : setup.fixed_campaigns ? "Difficulty" : "Campaign");
  tell(host, &FrontendHost::mark_dirty);
  tell(host, &FrontendHost::cursor, frontend_state::cursor::normal);
}

void populate_mission_list(CampaignSetup& setup, const FrontendHost* host) {
  // Cleared before the check, so that without a campaign file no old titles remain. The host's
  // list isn't touched in that case.
  setup.mission_titles.clear();
  if (!setup.file) return;
  const bool named = setup.selected_campaign < setup.campaign_names.size();
  // The titles below are read from this file, so it has to be loaded first. An empty list of names
  // loads with an empty name.
  data::campaign::campaign_load_file(*setup.file, setup.env,
                                     named ? setup.campaign_names[setup.selected_campaign] : "");
  const char* language = setup.env.files->language_word;
  setup.mission_titles = data::campaign::campaign_load_mission_titles(*setup.file, language ? language : "");
  if (setup.selected_mission >= setup.mission_titles.size()) setup.selected_mission = 0;
  tell(host, &FrontendHost::set_list, "Missions", std::span<const std::string>{setup.mission_titles});
  tell(host, &FrontendHost::mark_dirty);
}

void name_difficulties(gui_layout::Layout& layout, const data::match_rules::AiDifficultyNames& names) {
  for (gui_layout::Gadget& gadget : layout) {
    auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
    if (!button || button->stages != 3 || !base::same_letters(gadget.common.name, "Difficulty")) continue;
    // Collected apart from the button's text, which staged_caption still reads during the loop.
    // With names 2, 0, 1, "Easy|Medium|Hard" becomes "Hard|Easy|Medium". A second call on the same
    // layout would reorder the result once more.
    std::string captions;
    for (const u8 name : names.names)
      captions += (captions.empty() ? "" : "|") + std::string{frontend_renderer::staged_caption(button->text, name)};
    button->text = captions;
  }
}

// The stage follows the row, but the label follows the name given to that row: with names 2, 0, 1,
// row 0 sets stage 0 and selects "Hard". Names above 2 count as "Hard", and a row outside 0 to 2
// only marks the screen dirty.
void show_difficulty(i32 row, const FrontendHost* host, const data::match_rules::AiDifficultyNames& names) {
  constexpr const char* labels[] = {"Easy", "Medium", "Hard"};
  if (row >= 0 && row <= 2) {
    tell(host, &FrontendHost::stage, "Difficulty", static_cast<u8>(row));
    tell(host, &FrontendHost::select_group, labels[std::min<u8>(names.names[row], 2)]);
  }
  tell(host, &FrontendHost::mark_dirty);
}

}  // namespace zq::ui::campaign
