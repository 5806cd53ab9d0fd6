// The share panel: a list of players, bars for what they get, and with some mods the player's rules of sharing.
#include <algorithm>

#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/team-gadgets.h"
#include "app/match/menus/team-menu.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/view-rules.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/gifts.h"
#include "sim/rules/scenario/player-setups.h"
#include "ui/console/console.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
namespace hud = ui::hud;
using ui::gui_input::GadgetPanel;
using ui::gui_layout::ScrollBarPart;

constexpr char player_list[] = "PLYRLIST", speed_bar[] = "SRL_GAMESPEED";
// Speeds run from 1 to 20 while a bar counts from 0, so the code below converts with `fastest - 1`
// and an offset of one.
constexpr i32 fastest = 20;

// What a mod's panel may have beside the game's own gadgets. Each stands for a command of the console.
constexpr struct {
  const char *gadget, *command;
  bool of_setup;  // else of the match's options
  u16 bit;
} switches[] = {{"EN_SHAREMETAL", "+sharemetal", true, setup_flag::shares_metal},
                {"EN_SHAREENERGY", "+shareenergy", true, setup_flag::shares_energy},
                {"EN_SHOOTALL", "+shootall", false, game_option::shoot_all},
                {"EN_NOSHAKE", "+noshake", false, game_option::no_shake}};
// The member pointers let one loop serve both resources. An entry's index is also its place in
// `TeamPanelSession::thresholds`.
constexpr struct Threshold {
  const char *bar, *label, *command;
  f32 Player::*value, Player::*storage;
} thresholds[] = {
    {"SRL_SETSHRMETAL", "SM#", "+setsharemetal ", &Player::metal_share_threshold, &Player::metal_storage},
    {"SRL_SETSHAREGRY", "SE#", "+setshareenergy ", &Player::energy_share_threshold, &Player::energy_storage}};

bool has_extras(const Runtime& runtime) { return ui_rules(runtime).share_dialog_and_lobby_buttons.on; }
const Player& own_player(const Runtime& runtime) {
  return runtime.match->world.players[runtime.match->world.local_player];
}

// --- Bars ---

ScrollBarPart* bar_named(GadgetPanel& panel, std::string_view name) {
  // Null when the panel lacks the gadget or has another kind under that name, which lets
  // `bind_bar` pass over bars that a panel doesn't have.
  auto* record = ui::gui_layout::find_gadget_record(panel.owner->records, name);
  return record && record->kind == ui::gui_layout::kinds::scroll_bar ? &record->scroll_bar : nullptr;
}

i32 amount_of(const ScrollBarPart& bar, i32 most) { return hud::slider_amount(bar.knob_pos, bar.range, most); }
i16 knob_for(const ScrollBarPart& bar, i32 amount, i32 most) {
  // Guards the division below against zero, and a bar with fewer than two places has nowhere to
  // move its knob.
  if (most <= 0 || bar.range < 2) return 0;
  // Rounds up, so a small amount still moves the knob: with a range of 101 and at most 1000, an
  // amount of 1 gives place 1 and 255 gives 26. The 64-bit product keeps large amounts from
  // overflowing.
  return static_cast<i16>(std::clamp<i64>((i64{amount} * (bar.range - 1) + most - 1) / most, 0, bar.range - 1));
}

// Without making the dialog anew, which would let go of the knob.
void show_amount(Runtime& runtime, GadgetPanel& panel, const char* label, i32 amount) {
  dialogs::Dialog& dialog = team_dialog(runtime.menus.make());
  const i32 place = team_panel_controls(runtime).find(&runtime, label);
  if (place < 0) return;
  auto& fields = dialog.resources.layout[static_cast<std::size_t>(place)].fields;
  // The number is written twice: into the dialog's resources and into the panel that is open now.
  if (auto* text = std::get_if<ui::gui_layout::LabelFields>(&fields)) text->text = std::to_string(amount);
  set_gadget_text(panel, place, std::to_string(amount), 0);
}

void share_bar_moved(GadgetPanel& panel, i32 place) {
  // A scroll handler is given only the panel and the place, so the runtime comes from the dialog
  // host.
  Runtime& runtime = runtime_of(dialogs::dialog_host().user);
  TeamPanelSession& session = team_session(runtime);
  const auto& record = ui::gui_input::gadget_at(panel, place);
  const std::string_view name = gadget_name(record);
  const ScrollBarPart& bar = record.scroll_bar;
  if (name == "METAL") {
    // The amount is kept in the session as well as shown; `click_share_panel` later gives what is
    // stored there.
    show_amount(runtime, panel, "METAL#", session.choice.metal = amount_of(bar, session.share.metal_available));
  } else if (name == "ENERGY") {
    show_amount(runtime, panel, "ENERGY#", session.choice.energy = amount_of(bar, session.share.energy_available));
  } else if (name == speed_bar) {
    const i32 speed = 1 + amount_of(bar, fastest - 1);
    // Neighbouring knob places can mean the same speed, so the speed is set only when it differs.
    // This one takes effect during the drag, without waiting for OK.
    if (speed != runtime.match->world.game_speed) set_game_speed(runtime, speed);
  }
  for (std::size_t i = 0; i < std::size(thresholds); ++i) {
    if (name != thresholds[i].bar) continue;
    const i32 amount = amount_of(bar, trunc_i32(own_player(runtime).*thresholds[i].storage));
    // Only remembered here. The command goes out when OK is pressed.
    session.thresholds[i] = amount;
    show_amount(runtime, panel, thresholds[i].label, amount);
  }
}

void bind_bar(GadgetPanel& panel, const char* name, i32 amount, i32 most) {
  ScrollBarPart* bar = bar_named(panel, name);
  if (!bar) return;
  bar->knob_pos = knob_for(*bar, amount, most);
  // The handler is tied to the gadget's index in the panel's records, so binding has to be done
  // for the panel that is actually open.
  bar->handler_value = ui::gui_layout::find_gadget(panel.owner->records, name);
  bar->on_scroll = share_bar_moved;
}

// --- Opening ---

void prepare_share_dialog_extras(Runtime& runtime, GadgetPanel& panel) {
  const World& world = runtime.match->world;
  const Player& own = own_player(runtime);
  const PlayerSetupInfo* setup = sim::scenario::setup_of(world, own);
  for (const auto& box : switches) {
    // Options of the match come from the world, the rest from the player's setup. A player without
    // a setup has those boxes unticked.
    const u16 bits = !box.of_setup ? world.game_options : setup ? setup->flags : u16{0};
    tick_team_box(runtime, box.gadget, bits & box.bit);
  }
  for (const Threshold& threshold : thresholds) {
    bind_bar(panel, threshold.bar, trunc_i32(own.*threshold.value), trunc_i32(own.*threshold.storage));
    show_amount(runtime, panel, threshold.label, trunc_i32(own.*threshold.value));
  }
  // The counterpart of the `1 +` in `share_bar_moved`: speed 10 is shown as 9 out of 19.
  bind_bar(panel, speed_bar, world.game_speed - 1, fastest - 1);
}

void fill_panel(Runtime& runtime, GadgetPanel& panel) {
  // This runs from the dialog's `on_open`, so it checks that the session is still one of sharing
  // before it reads its fields.
  if (!team_panel_open(runtime) || team_session(runtime).kind != TeamPanelKind::share) return;
  const TeamPanelSession& session = team_session(runtime);
  init_text_list(panel, player_list, session.names, static_cast<i32>(session.share.rows.size()));
  set_list_selection(panel, player_list, session.choice.row);
  if (auto* list = ui::gui_layout::find_gadget_record(panel.owner->records, player_list)) {
    // The list's callback reports the chosen row into the session, since the click handler reads
    // it from there and not from the list.
    list->list.on_select = [](GadgetPanel& changed, i32 place) {
      team_session(runtime_of(dialogs::dialog_host().user)).choice.row = gadget_at(changed, place).list.selected;
    };
  }
  bind_bar(panel, "METAL", session.choice.metal, session.share.metal_available);
  bind_bar(panel, "ENERGY", session.choice.energy, session.share.energy_available);
  show_amount(runtime, panel, "METAL#", session.choice.metal);
  show_amount(runtime, panel, "ENERGY#", session.choice.energy);
  if (has_extras(runtime)) prepare_share_dialog_extras(runtime, panel);
  present_team_panel(runtime.menus.make());
}

// --- Presses ---

// True when nothing more is to be done.
bool share_dialog_extras_click(Runtime& runtime, std::string_view gadget) {
  // OK sends the thresholds but doesn't return true, so `click_share_panel` goes on to handle the
  // same press as the giving of resources.
  if (gadget == "OK") {
    for (std::size_t i = 0; i < std::size(thresholds); ++i) {
      const std::optional<i32> amount = team_session(runtime).thresholds[i];
      // Empty means that the bar was not moved. The present value is truncated as it was for
      // display, so 500 against 500.7 sends nothing.
      if (!amount || *amount == trunc_i32(own_player(runtime).*thresholds[i].value)) continue;
      give_view_command(runtime, thresholds[i].command + std::to_string(*amount), false);
    }
  }
  if (gadget == "EN_READY") {
    give_view_command(runtime, ".ready", true);
    return true;
  }
  for (const auto& box : switches) {
    if (gadget != box.gadget) continue;
    // The box is flipped at once, and the command, which carries no on or off, goes out with it.
    tick_team_box(runtime, gadget, !team_box_ticked(runtime, gadget));
    give_view_command(runtime, box.command, false);
    return true;
  }
  return false;
}

void share_map(void* user, u8 from, u8 to) {
  Runtime& runtime = runtime_of(user);
  // The area is shared in this match first, then the others are told.
  share_mapped_area(*runtime.match, from, to);
  const hud::TeamPanelHost others = team_host(runtime);
  hud::tell(others.share_sight, others.user_data, from, to);
}

// The callbacks have no argument for the kind of resource, so it is fixed at compile time, with
// one function for each.
template <bool metal>
void send_resource(void* user, u8 from, u8 to, f32 amount) {
  const hud::TeamPanelHost others = team_host(runtime_of(user));
  hud::tell(others.send_give, others.user_data, from, to, metal, amount);
}

}  // namespace

void open_team_share_panel(Runtime& runtime) {
  if (!team_menu_offered(runtime) || !multiplayer_session(runtime)) return;
  const World& world = runtime.match->world;
  // Checked before a dialog is loaded, so without anyone to share with no panel appears.
  std::optional<hud::SharePanel> share = hud::open_share_panel(world);
  if (!share || share->rows.empty()) return;
  dialogs::Dialog* dialog = load_team_panel(runtime, TeamPanelKind::share, "SHARE.GUI", dialogs::flag::shades_below);
  if (!dialog) return;
  TeamPanelSession& session = team_session(runtime);
  session.share = std::move(*share);
  session.choice.row = 0;
  // One line per row, in the order of `share.rows`, so the list's selection serves as an index
  // into those rows.
  for (const auto& row : session.share.rows) session.names += hud::player_name(world.players[row.player]) + "\n";
  dialog->on_open = [&runtime](GadgetPanel& panel) { fill_panel(runtime, panel); };
  runtime.state.status_text = "Share";
}

void click_share_panel(Runtime& runtime, std::string_view gadget) {
  if (has_extras(runtime) && share_dialog_extras_click(runtime, gadget)) return;
  // The two boxes are flipped before the choice is read from them below, so a press counts at
  // once.
  if (gadget == "SHARUNIT" || gadget == "MAPINFO") tick_team_box(runtime, gadget, !team_box_ticked(runtime, gadget));
  TeamPanelSession& session = team_session(runtime);
  session.choice.units = team_box_ticked(runtime, "SHARUNIT");
  session.choice.map = team_box_ticked(runtime, "MAPINFO");
  // The sender is left unnamed because the gift is made from the local selection.
  const auto give_units = [](void* user, u8, u8 to) { give_selected_units_to(runtime_of(user), to); };
  // Order matters: the first of the two senders passes `metal` as false, the second as true.
  const hud::ShareHost host{&runtime, send_resource<false>, send_resource<true>, give_units, share_map};
  // A true result ends the panel's work, and the match is let go as if the player had resumed it.
  if (share_panel_click(runtime.match->world, session.share, gadget, session.choice, team_panel_events(), host)) {
    resume_match_pause(runtime);
  }
}

void give_selected_units_to(Runtime& runtime, u8 player) {
  // The player number is checked here because callers can pass any `u8`, and there need not be a
  // match.
  if (!runtime.match || player >= player_count) return;
  auto& match = *runtime.match;
  const auto give = [](void* user, Unit& unit, const Player& receiver) {
    share_gift_unit(*static_cast<sim::match_runtime::Match*>(user), unit.index, receiver.player_id);
  };
  // Begin and end enclose the whole selection, so the units count as one gift, and
  // `end_share_gift` returns a single total of what was put off.
  begin_share_gift(match);
  hud::give_selected_units(match.world, player, category_registry_find(match_content(runtime).categories, "Commander"),
                           {&match, give});
  const auto gift = end_share_gift(match);
  adopt_selected_units(runtime);
  // Units that change hands at once need no message. With three put off for ten seconds, the line
  // speaks of 3 structures and 10 seconds.
  if (gift.deferred == 0) return;
  const std::string line = "Sharing " + std::to_string(gift.deferred) + " structures - transfer will complete in " +
                           std::to_string(gift.seconds) + " seconds.";
  post_match_message(runtime, line, sim::messages::report, 0, no_player);
}

}  // namespace zq::app
