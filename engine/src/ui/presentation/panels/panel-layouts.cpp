/*
 * Decides whether a layout has the gadgets that a kind of panel needs, and gives the captions,
 * headings and roles that go with it. place_presentation_panel ticks the gadgets off a table of
 * expected names and kinds, passing over decoration, and writes places into the layout only when
 * the whole check has succeeded. A skirmish has numbered gadgets besides its table; row_binding
 * splits their names into a binding and a row, for the check as well as for the captions.
 */
#include "ui/presentation/panels/panel-layouts.h"

#include <algorithm>
#include <span>
#include <stdexcept>
#include <utility>

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "present/text/game-text.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/presentation/player-marks.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace kinds = gui_layout::kinds;
using base::same_letters;

// A gadget that the panel must have exactly once, under this name and of this kind.
struct Expected {
  const char* name;
  u8 kind;
  SourceRect place;  // where the panel shows it; empty: where it is
};
// The only table here with places, in pixels of the 640 by 480 panel. The five choices are 44 high
// at steps of 56, from 112 down to 336, and PrevMenu stands apart at 424.
constexpr Expected single_player[] = {
    {"NewCamp", kinds::button, {24, 112, 284, 44}},  {"AnyMsn", kinds::button, {24, 168, 284, 44}},
    {"Skirmish", kinds::button, {24, 224, 284, 44}}, {"Options", kinds::button, {24, 280, 284, 44}},
    {"LoadGame", kinds::button, {24, 336, 284, 44}}, {"PrevMenu", kinds::button, {24, 424, 120, 32}}};
constexpr Expected load_game[] = {{"GAMES", kinds::list_box, {}},    {"LOAD", kinds::button, {}},
                                  {"CANCEL", kinds::button, {}},     {"SLIDER", kinds::scroll_bar, {}},
                                  {"GAMENAME", kinds::text_box, {}}, {"RADAR", kinds::hot_surface, {}},
                                  {"DELETE", kinds::button, {}}};
constexpr Expected skirmish[] = {{"Start", kinds::button, {}},          {"PrevMenu", kinds::button, {}},
                                 {"SelectMap", kinds::button, {}},      {"StartLocation", kinds::button, {}},
                                 {"CommanderDeath", kinds::button, {}}, {"Mapping", kinds::button, {}},
                                 {"LineOfSight", kinds::button, {}},    {"Difficulty", kinds::button, {}}};
constexpr Expected any_mission[] = {{"PrevMenu", kinds::button, {}},
                                    {"Start", kinds::button, {}},
                                    {"Campaign", kinds::list_box, {}},
                                    {"CampaignKnob", kinds::scroll_bar, {}},
                                    {"MissionsKnob", kinds::scroll_bar, {}},
                                    {"Missions", kinds::list_box, {}},
                                    {"Side0", kinds::button, {}},
                                    {"Side1", kinds::button, {}},
                                    {"Difficulty", kinds::button, {}},
                                    {"Arm", kinds::button, {}},
                                    {"Core", kinds::button, {}}};

// What a row of the skirmish consists of. SkirmishBinding::none has no entry, so it has to be
// ruled out before a binding is used as an index.
constexpr struct Binding {
  SkirmishBinding binding;
  const char* name;
  u8 kind;
} bindings[] = {
    {SkirmishBinding::player, "Player", kinds::button},     {SkirmishBinding::side, "Side", kinds::button},
    {SkirmishBinding::colour, "Color", kinds::hot_surface}, {SkirmishBinding::allies, "Allies", kinds::hot_surface},
    {SkirmishBinding::metal, "Metal", kinds::button},       {SkirmishBinding::energy, "Energy", kinds::button}};
// Checklist::take uses the value of a binding as the index into this table, so both must keep the
// same order.
static_assert(base::rows_in_order(bindings, &Binding::binding));
// One for each digit that can end a name, so the row from row_binding is a valid index into the
// checklist.
constexpr std::size_t rows = 10;

std::span<const Expected> expected_on(PresentationPanelKind kind) {
  switch (kind) {
    case PresentationPanelKind::single_player:
      return single_player;
    case PresentationPanelKind::load_game:
      return load_game;
    case PresentationPanelKind::skirmish:
      return skirmish;
    default:
      return any_mission;
  }
}

// The check passes over these kinds, so a panel may have them in any number and under any name.
bool only_decorates(u8 kind) {
  return kind == kinds::label || kind == kinds::font_resource || kind == kinds::art_resource ||
         kind == kinds::placeholder || kind == kinds::image;
}

// The load game panel may be a smaller one anywhere inside 640 by 480: at x 160 a width of 480
// still fits, 481 doesn't. The others must fill the whole area.
bool panel_fits(const gui_layout::CommonFields& panel, PresentationPanelKind kind) {
  if (panel.id != kinds::panel_header) return false;
  if (kind != PresentationPanelKind::load_game) {
    return !panel.xpos && !panel.ypos && panel.width == 640 && panel.height == 480;
  }
  return panel.xpos >= 0 && panel.ypos >= 0 && panel.width > 0 && panel.height > 0 && panel.xpos + panel.width <= 640 &&
         panel.ypos + panel.height <= 480;
}

// Ticks off what was expected. False for what wasn't, and for what comes twice.
class Checklist {
 public:
  Checklist(PresentationPanelKind kind, std::span<const Expected> expected)
      : kind_(kind), expected_(expected), found_(expected.size()) {}

  // A name from the table is settled there, and fails on the wrong kind or when it was already
  // ticked off. Only a skirmish goes on to the numbered names: "Metal3" ticks off rows_[3][4].
  bool take(const gui_layout::CommonFields& gadget) {
    for (std::size_t i = 0; i < expected_.size(); ++i) {
      if (!same_letters(expected_[i].name, gadget.name)) continue;
      return gadget.id == expected_[i].kind && !std::exchange(found_[i], u8{1});
    }
    if (kind_ != PresentationPanelKind::skirmish) return false;
    const RowBinding row = row_binding(gadget.name);
    if (row.binding == SkirmishBinding::none) return false;
    const auto binding = static_cast<std::size_t>(row.binding);
    return gadget.id == bindings[binding].kind && !std::exchange(rows_[row.row][binding], u8{1});
  }
  // Rows must be filled from 0 without a gap. With rows 0 to 3 full and 4 to 9 empty it is
  // complete; a row with five of its six gadgets, or a full one after an empty one, makes it fail.
  // For other panels the rows stay empty and only the table counts.
  bool complete() const {
    const auto full = [](const auto& row) { return std::ranges::count(row, 1) == std::ssize(row); };
    const auto used = std::ranges::find_if_not(rows_, full);
    const bool rest_empty =
        std::all_of(used, rows_.end(), [](const auto& row) { return std::ranges::count(row, 1) == 0; });
    return std::ranges::count(found_, 0) == 0 && rest_empty;
  }

 private:
  PresentationPanelKind kind_;
  std::span<const Expected> expected_;
  std::vector<u8> found_;
  std::array<std::array<u8, std::size(bindings)>, rows> rows_{};
};

std::string button_caption(const gui_layout::Gadget& gadget, const gui_layout::ButtonFields& button,
                           const ButtonPresentation* shown, PresentationPanelKind kind) {
  const std::string& name = gadget.common.name;
  const RowBinding row = kind == PresentationPanelKind::skirmish ? row_binding(name) : RowBinding{};
  // Names of sides replace whatever text the button has, so these tests come before the staged
  // caption.
  if (row.binding == SkirmishBinding::side) return presentation_side_name(shown ? shown->stage.value_or(0) : 0);
  if (same_letters(name, "Side0") || same_letters(name, "Arm")) return presentation_side_name(0);
  if (same_letters(name, "Side1") || same_letters(name, "Core")) return presentation_side_name(1);
  // The stage that is shown goes before the one in the layout. A negative status counts as stage
  // 0, since the cast to u64 would turn it into a huge number.
  const u64 stage = shown && shown->stage ? *shown->stage : static_cast<u64>(std::max<i16>(button.status, 0));
  const std::string text{staged_caption(button.text, stage)};
  if (text.empty()) {
    return kind == PresentationPanelKind::single_player && same_letters(name, "AnyMsn") ? "Any mission" : "";
  }
  // A player's caption keeps its letters as they are; the others are put into sentence case.
  return row.binding == SkirmishBinding::player ? text : present::sentence_case_caption(text);
}

}  // namespace

// Adds the number of the panel to the first asset, so the assets must follow each other in the
// order of PresentationPanelKind. A value past any_mission throws instead of naming an unrelated
// asset.
PresentationAsset presentation_panel_asset(PresentationPanelKind kind) {
  if (kind > PresentationPanelKind::any_mission) throw std::runtime_error("unknown presentation panel");
  return static_cast<PresentationAsset>(static_cast<u32>(PresentationAsset::single_player) + static_cast<u32>(kind));
}

const char* presentation_panel_heading(PresentationPanelKind kind) {
  switch (kind) {
    case PresentationPanelKind::single_player:
      return "Single player";
    case PresentationPanelKind::load_game:
      return "Load game";
    case PresentationPanelKind::skirmish:
      return "Skirmish setup";
    case PresentationPanelKind::any_mission:
      return "Any mission";
  }
  return "";
}

// Only the last character is the row, so "Player12" is looked up as "Player1", matches no binding
// and gives none. The test for an empty name must come first, as back() needs a character.
RowBinding row_binding(std::string_view name) {
  if (name.empty() || name.back() < '0' || name.back() > '9') return {};
  for (const Binding& known : bindings) {
    if (same_letters(known.name, name.substr(0, name.size() - 1))) {
      return {known.binding, static_cast<u32>(name.back() - '0')};
    }
  }
  return {};
}

// On false nothing has moved, because the places are written after the last check. The first
// gadget is the panel itself and is checked by panel_fits, not by the list.
bool place_presentation_panel(gui_layout::Layout& layout, PresentationPanelKind kind) {
  if (layout.empty() || !panel_fits(layout.front().common, kind)) return false;
  const std::span<const Expected> expectations = expected_on(kind);
  Checklist checklist{kind, expectations};
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const gui_layout::Gadget& gadget = layout[i];
    const u8 id = gadget.common.id;
    if (only_decorates(id)) continue;
    // From button to scroll_bar the number of the kind is also the index of the variant's
    // alternative. A gadget with other fields is refused here, since std::get in the painter's
    // draw_button would throw on it.
    const bool has_fields = id < kinds::button || id > kinds::scroll_bar || gadget.fields.index() == id;
    if (!has_fields || !checklist.take(gadget.common)) return false;
  }
  if (!checklist.complete()) return false;
  for (gui_layout::Gadget& gadget : layout) {
    for (const Expected& expected : expectations) {
      // A gadget with an empty place stays where the layout has it, which goes for all of the load
      // game, skirmish and any mission tables.
      if (expected.place.empty() || !same_letters(expected.name, gadget.common.name)) continue;
      gadget.common.xpos = static_cast<i16>(expected.place.x);
      gadget.common.ypos = static_cast<i16>(expected.place.y);
      gadget.common.width = static_cast<i16>(expected.place.width);
      gadget.common.height = static_cast<i16>(expected.place.height);
    }
  }
  return true;
}

// Chosen by the fields that the gadget holds: a button's staged caption, a text box's content
// unchanged, or a label's text. Other gadgets give an empty string.
std::string presentation_caption(const gui_layout::Gadget& gadget, const ButtonPresentation* shown,
                                 PresentationPanelKind kind) {
  const std::string& name = gadget.common.name;
  if (kind == PresentationPanelKind::single_player && same_letters(name, "PrevMenu")) return "Back";
  if (const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields)) {
    return button_caption(gadget, *button, shown, kind);
  }
  if (const auto* text = std::get_if<gui_layout::TextBoxFields>(&gadget.fields)) return text->text;
  const auto* label = std::get_if<gui_layout::LabelFields>(&gadget.fields);
  if (!label) return {};
  // Labels with these names show their text letter for letter, as sentence case would change the
  // data in it.
  constexpr std::string_view data[] = {"GAMETYPE", "MISSION", "DIFF", "TIME", "MAPNAME"};
  const bool shows_data = std::ranges::any_of(data, [&](std::string_view other) { return same_letters(other, name); });
  return shows_data ? label->text : present::sentence_case_caption(label->text);
}

// Back is tested first. "Start" is the primary button on whichever panel has it, while "NewCamp"
// and "LOAD" are so only on their own panels.
PresentationRole presentation_button_role(std::string_view name, PresentationPanelKind kind) {
  if (same_letters(name, "PrevMenu") || same_letters(name, "CANCEL")) return PresentationRole::back;
  const bool main = same_letters(name, "Start") ||
                    (kind == PresentationPanelKind::single_player && same_letters(name, "NewCamp")) ||
                    (kind == PresentationPanelKind::load_game && same_letters(name, "LOAD"));
  return main ? PresentationRole::primary : PresentationRole::secondary;
}

}  // namespace zq::ui::frontend_renderer
