/*
 * Offers the two sides' campaigns as a pair of cards with a choice of difficulty, painted in high
 * resolution. First the game's campaigns are checked and their missions counted; only then does
 * the screen apply. Its layout is placed next, the pictures and fonts are opened, and draw paints
 * cards and buttons from the placed gadgets' states. A side's number indexes the cards, their
 * pictures and the mission counts alike, so all three keep the order Arm, Core. The finished frame
 * is kept until the size, the controls, the side or the difficulty changes.
 */
#include "ui/campaign/presentation-campaign.h"

#include <algorithm>
#include <cmath>

#include "base/ascii.h"
#include "data/campaigns/campaign.h"
#include "ui/campaign/briefing-pictures.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/presentation/panels/layout-slots.h"
#include "ui/presentation/panels/presentation-menu.h"
#include "ui/presentation/player-marks.h"
#include "ui/presentation/presentation-buttons.h"

namespace zq::ui::campaign {
namespace {

namespace kinds = gui_layout::kinds;
namespace style = frontend_renderer::presentation_style;
using base::same_letters;
using namespace frontend_renderer;

constexpr u32 button = kind_bit(kinds::button), list = kind_bit(kinds::list_box), bar = kind_bit(kinds::scroll_bar),
              label = kind_bit(kinds::label);
// Each card is two buttons, one on top of the other: the picture from 112 to 336 and the name from
// 336 to 400. The card drawing below repeats these numbers instead of reading the gadgets, so both
// have to change together.
constexpr LayoutSlot slots[] = {{"PrevMenu", nullptr, button, {24, 432, 120, 32}},
                                {"Start", nullptr, button, {416, 432, 200, 32}},
                                {"Difficulty", nullptr, button, {156, 432, 150, 32}},
                                {"Side0", nullptr, button, {40, 112, 268, 224}},
                                {"Arm", nullptr, button, {40, 336, 268, 64}},
                                {"Side1", nullptr, button, {332, 112, 268, 224}},
                                {"Core", nullptr, button, {332, 336, 268, 64}},
                                {"Campaign", nullptr, list, {}, false, true},
                                {"Missions", nullptr, list, {}, false, true},
                                {"CampaignKnob", nullptr, bar, {}, false, true},
                                {"MissionsKnob", nullptr, bar, {}, false, true},
                                {"SIDENAME", nullptr, label, {}, false},
                                {"TEXT", nullptr, label, {}, false}};

// --- The campaigns ---

std::optional<i32> missions_of(const data::campaign::CampaignEnv& env, std::initializer_list<const char*> names,
                               PresentationAsset first) {
  data::campaign::CampaignFile campaign;
  campaign_file_construct(campaign, data::campaign::SessionKind::campaign, env);
  // The names are tried in order, and the first that loads ends the search.
  const bool loaded =
      std::ranges::any_of(names, [&](const char* name) { return campaign_load_file(campaign, env, name); });
  // A matching file name isn't enough: the first mission must also have the expected picture. A
  // campaign of other content, or one whose first mission has no picture, gives nothing.
  if (!loaded || !campaign_bind_mission(campaign, env, 0) || presentation_briefing_asset(campaign) != first) return {};
  const i32 missions = campaign_count_missions(campaign);
  // A count outside 1 to max_missions is treated like a campaign that wasn't found.
  if (missions < 1 || missions > static_cast<i32>(data::campaign::max_missions)) return {};
  return missions;
}

// --- The picture ---

struct Control {
  // Refers into the screen's layout and is valid only as long as that is.
  const gui_layout::Gadget& gadget;
  // Null when the button has no entry in the list.
  const ButtonPresentation* shown;
  PresentationControlState state;
  bool visible;
};

struct Card {
  const char *picture, *name;  // of gadgets
  i32 x;
  Colour colour;
};
// The index is the side, which draw_card_name works out from a card's address.
constexpr Card cards[] = {{"Side0", "Arm", 40, {170, 223, 198}}, {"Side1", "Core", 332, {235, 193, 135}}};

struct Painter {
  Surface& surface;
  FontStack& fonts;
  const ScreenResources& screen;
  std::span<const ButtonPresentation> buttons;
  const OutputSize output;

  SourceRect place(const SourceRect& rect) const { return presentation_rectangle(rect, output); }
  i32 size(i32 length) const { return presentation_pixel_size(length, output); }
  i32 unit() const { return presentation_unit(output); }
  void write(std::string_view text, i32 x, i32 baseline, i32 type, const Colour& colour, Weight weight,
             const SourceRect& clip = {}) const {
    const SourceRect pen = place({x, baseline, 0, 0});
    draw_presentation_line(surface, fonts, {text, pen.x, pen.y, size(type), colour, weight, clip});
  }
  // The name, in any letter case, has to be one that the layout holds, since the search's result
  // is used as it is. A button without an entry is visible whenever its gadget is active.
  Control control(std::string_view name) const {
    const auto gadget =
        std::ranges::find_if(screen.layout, [&](const auto& g) { return same_letters(g.common.name, name); });
    const ButtonPresentation* shown = presentation_of(buttons, name);
    const bool hidden = shown && shown->condition == ButtonCondition::hidden;
    return {*gadget, shown, presentation_state(*gadget, shown), gadget->common.active && !hidden};
  }
};

void draw_card_picture(const Painter& painter, const Card& card, const PresentationPicture& picture,
                       const Control& control, bool selected) {
  const SourceRect g = painter.place({card.x, 112, 268, 224});
  // The larger ratio makes the picture cover the whole card. For 536 by 600 in a card of 268 by
  // 224 the ratios are 0.5 and about 0.37; 0.5 gives 268 by 300, and the 76 rows too many are cut
  // off.
  const f64 scale = std::max(g.width / f64{1.0 * picture.width}, g.height / f64{1.0 * picture.height});
  // Rounded up, so that no gap of a pixel is left at the card's edge.
  const i32 width = trunc_i32(std::ceil(scale * picture.width)), height = trunc_i32(std::ceil(scale * picture.height));
  // Centred across but kept at the top, so that what is too high is lost at the bottom.
  draw_picture(painter.surface, {0, 0, 1, g}, {g.x + (g.width - width) / 2, g.y, width, height}, picture.view());
  // A disabled card gets the strongest shade, an idle one a light shade; a usable card that is
  // selected or focused keeps its full brightness.
  if (control.state.disabled) {
    blend_source_rect(painter.surface, as_it_is, g, {12, 20, 27}, 168);
  } else if (!selected && !control.state.focused) {
    blend_source_rect(painter.surface, as_it_is, g, style::shade, 92);
  }
  if (!selected) return;
  const SourceRect tag = painter.place({card.x + 12, 124, 77, 19});
  blend_source_rect(painter.surface, as_it_is, tag, style::shade, 228);
  draw_outline(painter.surface, as_it_is, tag, style::accent);
  draw_presentation_line(painter.surface, painter.fonts,
                         {"Selected", tag.x + painter.size(8), presentation_centred_baseline(tag, painter.size(8)),
                          painter.size(8), style::accent_light, Weight::bold, tag});
}

void draw_card_name(const Painter& painter, const Card& card, i32 missions, const Colour& colour, bool disabled,
                    bool selected) {
  const SourceRect g = painter.place({card.x, 336, 268, 64});
  fill_source_rect(painter.surface, as_it_is, g, selected ? Colour{24, 21, 15} : style::surface);
  // Half a unit can round to 0, so the line is at least one pixel high.
  blend_source_rect(painter.surface, as_it_is, {g.x, g.y, g.width, std::max(1, painter.unit() / 2)},
                    selected ? style::accent : style::edge_light, selected ? 200 : 110);
  // Works only for a reference to an element of cards; a copy of a card would give a meaningless
  // side.
  const auto side = static_cast<u32>(&card - cards);
  draw_faction_mark(painter.surface, painter.place({card.x + 228, 348, 28, 28}), side, colour);
  painter.write(presentation_side_name(side), card.x + 12, 360, 18, colour, Weight::bold, g);
  painter.write(std::to_string(missions) + " missions", card.x + 12, 386, 9,
                disabled ? style::ink_disabled : style::ink_secondary, Weight::regular, g);
}

void draw_card(const Painter& painter, const Card& card, const PresentationPicture& picture, i32 missions,
               bool selected) {
  static constexpr Colour dull{103, 119, 126};
  const Control top = painter.control(card.picture), bottom = painter.control(card.name);
  // From here on at least one half is visible; without this the frame would be drawn around
  // nothing.
  if (!top.visible && !bottom.visible) return;
  // A hidden half doesn't count. The card is disabled only when no visible half can be used, so a
  // disabled picture above a usable name leaves it enabled.
  const bool disabled = (!top.visible || top.state.disabled) && (!bottom.visible || bottom.state.disabled);
  const bool focused = top.state.focused || bottom.state.focused;
  if (top.visible) draw_card_picture(painter, card, picture, top, selected);
  if (bottom.visible) draw_card_name(painter, card, missions, disabled ? dull : card.colour, disabled, selected);

  const SourceRect g = painter.place({card.x, 112, 268, 288});
  // A selected card has the thicker frame: with a unit of 1 it is 2 pixels against 1, with a unit
  // of 6 it is 6 against 3.
  const i32 rings = selected ? std::max(2, painter.unit()) : std::max(3, painter.unit()) / 2;
  // Disabled outweighs selected, and selected outweighs focused.
  const Colour& edge = disabled   ? style::edge_quiet
                       : selected ? style::accent
                       : focused  ? style::edge_light
                                  : style::edge;
  // Each outline lies one pixel further in and is smaller by two, so together they make a solid
  // frame that doesn't grow outwards.
  for (i32 i = 0; i < rings; ++i) {
    draw_outline(painter.surface, as_it_is, {g.x + i, g.y + i, g.width - 2 * i, g.height - 2 * i}, edge);
  }
  // Drawn apart from the edge's colour, so that focus shows on a selected or disabled card too.
  if (focused) draw_presentation_focus_ring(painter.surface, g, painter.unit());
}

void draw_buttons(const Painter& painter, i32 difficulty) {
  const auto draw = [&](const char* name, PresentationRole role, const std::string& caption) {
    const Control control = painter.control(name);
    const auto& c = control.gadget.common;
    if (!control.visible) return;
    draw_presentation_button(painter.surface, painter.fonts, painter.output,
                             {.rect = painter.place({c.xpos, c.ypos, c.width, c.height}),
                              .role = role,
                              .state = control.state,
                              .caption = caption,
                              .key = presentation_key(control.gadget, control.shown)});
  };
  draw("PrevMenu", PresentationRole::back, "Back");
  // The gadget's text holds the captions of all stages, and the difficulty picks one. The gadget
  // must therefore hold button fields.
  const std::string& stages = std::get<gui_layout::ButtonFields>(painter.control("Difficulty").gadget.fields).text;
  draw("Difficulty", PresentationRole::secondary,
       "Difficulty: " + std::string{staged_caption(stages, static_cast<u64>(difficulty))});
  draw("Start", PresentationRole::primary, "Begin campaign");
}

}  // namespace

std::optional<MissionCounts> presentation_campaign_info(const data::campaign::CampaignEnv& env) {
  // Exactly two campaign files are expected; a game with a further one isn't offered this screen.
  if (!env.files || campaign_count_files(*env.files) != 2) return {};
  // The second name is tried only when the first doesn't load.
  const auto arm = missions_of(env, {"Arm Campaign", "CoalitionRecovery"}, PresentationAsset::briefing_arm_01);
  const auto core = missions_of(env, {"Core Campaign", "dominion_reclamation"}, PresentationAsset::briefing_core_01);
  if (!arm || !core) return {};
  return MissionCounts{*arm, *core};
}

bool place_presentation_campaign(gui_layout::Layout& layout) { return place_in_slots(layout, slots); }

std::unique_ptr<PresentationCampaign> PresentationCampaign::open(const std::filesystem::path& folder,
                                                                 const MissionCounts& missions, std::string& message) {
  message.clear();
  const auto pack = PresentationPack::open(folder, message);
  if (!pack) return nullptr;
  auto plate = pack->picture(PresentationAsset::main_menu, message);
  // Each picture is asked for only if the one before was there. The message then stays that of the
  // first failure, and testing core alone covers all three.
  auto arm = plate ? pack->picture(PresentationAsset::campaign_arm_card, message) : std::nullopt;
  auto core = arm ? pack->picture(PresentationAsset::campaign_core_card, message) : std::nullopt;
  if (!core) return nullptr;
  auto campaign = std::make_unique<PresentationCampaign>();
  campaign->missions_ = missions;
  campaign->plate_ = std::move(*plate);
  // In the order of cards, since draw pairs them by index.
  campaign->cards_ = {std::move(*arm), std::move(*core)};
  campaign->fonts_ = FontStack::open(platform::text_font::bundled_font_directory());
  if (campaign->fonts_) return campaign;
  message = "presentation campaign fonts are unavailable";
  return nullptr;
}

const Surface& PresentationCampaign::draw(const ScreenResources& screen, i32 side, i32 difficulty,
                                          std::span<const ButtonPresentation> buttons, OutputSize output) {
  // The sum tells all choices apart as long as the difficulty stays within 0 to 2: side 0 gives 0
  // to 2, side 1 gives 3 to 5. The mission counts and pictures are set on opening and needn't be
  // in the key.
  std::string key = presentation_control_key(screen.layout, buttons) + std::to_string(side * 3 + difficulty);
  if (frame_.size() == output && key == key_) return frame_.logical();
  Surface picture = presentation_plate(plate_, output);
  const Painter painter{picture, *fonts_, screen, buttons, output};
  // Dims the whole layout area before anything is written on it.
  blend_source_rect(picture, as_it_is, painter.place({0, 0, 640, 480}), style::shade, 200);
  const SourceRect pen = painter.place({24, 66, 0, 0});
  draw_presentation_heading(picture, *fonts_,
                            {"New campaign", pen.x, pen.y, painter.size(26), style::ink, Weight::bold, {}});
  painter.write("Select a side and difficulty, then begin your campaign.", 24, 90, 9, style::ink_secondary,
                Weight::regular);
  for (std::size_t i = 0; i < 2; ++i) {
    draw_card(painter, cards[i], cards_[i], missions_[i], static_cast<i32>(i) == side);
  }
  draw_buttons(painter, difficulty);
  frame_.reset(std::move(picture));
  // Kept only once the frame is replaced, so that key and frame belong together.
  key_ = std::move(key);
  return frame_.logical();
}

}  // namespace zq::ui::campaign
