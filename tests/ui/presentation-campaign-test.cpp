// Campaigns in high resolution: their pictures, their screens, the letters on them, and how a match ends.
#include "ui/campaign/presentation-campaign.h"

#include <gtest/gtest.h>

#include "data/campaigns/campaign.h"
#include "data/languages.h"
#include "panel-fixture.h"
#include "ui/campaign/briefing-pictures.h"
#include "ui/campaign/presentation-briefing.h"
#include "ui/presentation/player-marks.h"
#include "ui/presentation/presentation-ending.h"

using namespace zq;
using namespace zq::ui::frontend_renderer;
using namespace zq::ui::campaign;
using data::campaign::CampaignFile;
using data::campaign::CampaignPath;
using test::gadget;
using ui::gui_layout::Layout;
namespace kinds = ui::gui_layout::kinds;

namespace {

using Picture = ui::frontend_renderer::Surface;

Picture dark() { return {640, 480, std::vector<u8>(std::size_t{640} * 480 * 3)}; }
// Three bytes for a pixel, row by row. The point must lie within the picture.
Colour at(const Picture& surface, u32 x, u32 y) {
  const u8* pixel = &surface.pixels[(std::size_t{y} * surface.width + x) * 3];
  return {pixel[0], pixel[1], pixel[2]};
}
// May be null when the fonts can't be opened, so the tests assert it before they use it.
std::unique_ptr<FontStack> fonts() { return FontStack::open(platform::text_font::bundled_font_directory()); }

// Sets what the choice of a briefing picture is tested with, and leaves the rest of the file at
// its defaults.
CampaignFile mission(i32 index, const char* campaign, const char* name, const char* planet, const char* map,
                     const char* briefing) {
  CampaignFile file;
  file.kind = data::campaign::SessionKind::campaign;
  file.campaign_name = campaign, file.mission_name = name, file.planet = planet, file.mission_index = index;
  file.paths[static_cast<std::size_t>(CampaignPath::terrain)] = map;
  file.paths[static_cast<std::size_t>(CampaignPath::briefing)] = briefing;
  return file;
}

// Tests reach the gadgets by index: 1 is the text, 3 the start button, 4 the way back and 6 the
// planet. All but the header start at 1, 1, so that a gadget that was moved can be told from one
// that wasn't.
Layout briefing_panel(const char* start = "Start", const char* back = "PrevMenu") {
  Layout layout{gadget(kinds::panel_header, "MSNBRIEF.GUI", 0, 0, 640, 480)};
  for (const char* name : {"TextRegion", "MOREBAR"}) layout.push_back(gadget(kinds::label, name, 1, 1));
  for (const char* name : {start, back, "SHUTUP"}) layout.push_back(gadget(kinds::button, name, 1, 1));
  layout.push_back(gadget(kinds::hot_surface, "PLANET", 1, 1));
  return layout;
}

}  // namespace

TEST(MissionPictures, BelongToMissionsAsTheyWereMade) {
  // Capitals and the kind of slash make no difference, but another planet, another briefing
  // folder, a missing briefing or an index past the last mission means no picture. The title "x"
  // is accepted for the Arm and Core missions, while a Dominion mission with another title is
  // refused. Pictures don't simply count along with the missions: Arm mission 0 has 1, and 24 has
  // 28.
  const struct {
    CampaignFile file;
    i32 picture;  // -1: none
    bool right;
  } cases[] = {
      {mission(1, "Core Campaign", "x", "Metal", "maps\\cc02.tnt", "camps/briefs/CoreCampaign2.TXT"), 29, false},
      {mission(4, "core campaign", "x", "Lava", "maps/CC05.TNT", "camps/briefs/CoreCampaign5.TXT"), 32, true},
      {mission(4, "Core Campaign", "x", "Metal", "maps/CC05.TNT", "camps/briefs/CoreCampaign5.TXT"), -1, false},
      {mission(0, "Arm Campaign", "x", "Green planet", "maps/AC01.TNT", "camps/briefs/ArmCampaign1.TXT"), 1, false},
      {mission(0, "Arm Campaign", "x", "Green planet", "maps/AC01.TNT", "camps/briefs-german/ArmCampaign1.TXT"), -1,
       false},
      {mission(24, "Arm Campaign", "x", "Metal", "maps/AC25.TNT", "camps/briefs/ArmCampaign25.TXT"), 28, false},
      {mission(2, "CoalitionRecovery", "A Relay with No Crew", "Halcyon", "Maps/coalition-03-a-relay-with-no-crew.TNT",
               "camps/briefs/coalition-03.TXT"),
       6, false},
      {mission(24, "dominion_reclamation", "The Partition", "Mordant", "Maps/dominion_25.TNT",
               "camps/briefs/dominion_25.TXT"),
       52, true},
      {mission(24, "dominion_reclamation", "Another title", "Mordant", "Maps/dominion_25.TNT",
               "camps/briefs/dominion_25.TXT"),
       -1, false},
      {mission(25, "Arm Campaign", "x", "Metal", "maps/AC26.TNT", "camps/briefs/ArmCampaign26.TXT"), -1, false},
      {mission(0, "Arm Campaign", "x", "Green planet", "maps/AC01.TNT", ""), -1, false},
  };
  for (const auto& [file, picture, right] : cases) {
    const auto asset = presentation_briefing_asset(file);
    EXPECT_EQ(asset ? static_cast<i32>(*asset) : -1, picture) << file.campaign_name << " " << file.mission_index;
    // Without a picture there is no side to ask about.
    if (asset) {
      EXPECT_EQ(text_on_the_right(*asset), right) << picture;
    }
  }
}

TEST(PresentationCampaigns, MoveOnlyGadgetsThatTheyKnow) {
  const auto core = PresentationAsset::briefing_core_01;
  // Both sets of button names are accepted. Each layout is a copy, because placing changes it.
  for (Layout layout : {briefing_panel(), briefing_panel("OK", "BACK")}) {
    ASSERT_TRUE(place_presentation_briefing(layout, core));
    EXPECT_EQ(layout[1].common.xpos, 266);
    EXPECT_EQ(layout[3].common.xpos, 416);
    EXPECT_EQ(layout[6].common.width, 0) << "art of the small panel";
  }
  // One panel has two buttons for the start, "Start" and "OK", and the other has a button that
  // nobody knows.
  Layout twice = briefing_panel("Start", "OK"), unknown = briefing_panel();
  unknown.push_back(gadget(kinds::button, "Extra", 1, 1));
  for (Layout layout : {twice, unknown}) {
    const Layout before = layout;
    EXPECT_FALSE(place_presentation_briefing(layout, core));
    // A refusal must leave the layout whole, since a panel with some of its gadgets moved would
    // fit neither the old picture nor the new one.
    EXPECT_EQ(layout, before);
  }

  Layout sides{gadget(kinds::panel_header, "NEWGAME.GUI", 0, 0, 640, 480)};
  for (const char* name : {"PrevMenu", "Start", "Difficulty", "Side0", "Arm", "Side1", "Core"}) {
    sides.push_back(gadget(kinds::button, name, 1, 1));
  }
  sides.push_back(gadget(kinds::list_box, "Campaign", 7, 7));
  EXPECT_FALSE(place_presentation_campaign(sides)) << "there is something to choose in the list";
  // An inactive list offers no choice, so the same panel is now accepted, and the list stays at 7.
  sides.back().common.active = 0;
  EXPECT_TRUE(place_presentation_campaign(sides));
  EXPECT_EQ(sides.back().common.xpos, 7);
  // Index 4 is "Side0", after the header and three buttons.
  EXPECT_EQ(sides[4].common.width, 268);
}

TEST(PresentationCampaigns, DontShout) {
  // Between the asterisks the first letter keeps its capital and the rest become small.
  EXPECT_EQ(briefing_display_row("** PRIORITY CRITICAL **"), "** Priority critical **");
  // With a number and a colon, the word before them is made small and the title after them keeps
  // its capitals. Without a number the row stays as it is.
  EXPECT_EQ(briefing_display_row("MISSION 12: HOLD"), "Mission 12: HOLD");
  EXPECT_EQ(briefing_display_row("MISSION TO HOLD"), "MISSION TO HOLD");
  EXPECT_EQ(briefing_display_row(" * "), " * ");
}

TEST(PresentationCampaigns, LettersTakeTheColoursOfTheirWords) {
  const auto stack = fonts();
  ASSERT_TRUE(stack);
  const PresentationText text{"red green", 10, 40, 20, {0, 200, 0}, Weight::regular, {}};
  Picture plain = dark(), coloured = dark(), same = dark();
  draw_presentation_line(plain, *stack, text);
  // The span of the same colour cuts the line at the same place as the red one. Its pixels must
  // equal those of the uncut line, which shows that cutting moves no letter.
  const PresentationTextSpan red{0, 3, {200, 0, 0}}, no_change{0, 3, text.colour};
  draw_presentation_coloured_line(coloured, *stack, text, {&red, 1});
  draw_presentation_coloured_line(same, *stack, text, {&no_change, 1});
  EXPECT_EQ(same.pixels, plain.pixels);
  // The line starts at 10, so this is where the pixels of "red" should end.
  const i32 end_of_red = 10 + measure_presentation_line(*stack, "red", 20, Weight::regular);
  std::size_t red_left = 0, green_left = 0, red_right = 0;
  for (u32 y = 0; y < 60; ++y) {
    for (u32 x = 0; x < 200; ++x) {
      const Colour pixel = at(coloured, x, y);
      const bool left = static_cast<i32>(x) < end_of_red;
      // Each sum adds 1 for a pixel that has any of that channel, however faint, so soft edges
      // count as well.
      red_left += left && pixel[0], green_left += left && pixel[1], red_right += !left && pixel[0];
    }
  }
  EXPECT_GT(red_left, 20u);
  // A few green pixels may reach over the border from the next word, but no red may go the other
  // way.
  EXPECT_LT(green_left, red_left / 4);
  EXPECT_EQ(red_right, 0u);
}

TEST(PresentationCampaigns, PlayersAreKnownByTheirMarks) {
  Picture surface = dark();
  draw_player_mark(surface, {0, 0, 40, 40}, 11);
  const Colour red = presentation_player_color(11);
  // The pixels at 4, 8 and 16 have the player's colour, and the one at 12 between them doesn't.
  for (const u32 square : {1u, 2u, 4u}) EXPECT_EQ(at(surface, 4 * square, 32), red) << square;
  EXPECT_NE(at(surface, 12, 32), red);
  Picture other = dark();
  draw_player_mark(other, {0, 0, 40, 40}, 1);
  // Players 1 and 11 can't be told apart by colour, so the whole pictures are compared.
  EXPECT_NE(other.pixels, surface.pixels) << "of one colour, and without the other's squares";
  draw_player_mark(other, {0, 0, 40, 40}, 9);
  // The corner must be much brighter than the player's own colour, which would be lost on the dark
  // surface.
  EXPECT_GT(at(other, 0, 0)[1], presentation_player_color(9)[1] + 80) << "black is seen, too";
}

TEST(PresentationCampaigns, TheEndOfAMatchFitsEveryWindow) {
  const auto stack = fonts();
  ASSERT_TRUE(stack);
  ScreenResources screen;
  screen.layout.resize(1);
  EndingScore score;
  score.rect = {16, 93, 90, 20};
  score.name = "Ada";
  // 5 of 10, so the bar is half full. The window is twice 640 x 480, which puts the cell at 224 to
  // 360 across and 186 to 224 down: 230 is in the full half, 350 in the empty one.
  score.cells[0] = {{112, 93, 68, 19}, 5, 10, true};
  EndingPresentation ending;
  ending.victory = true;
  // The ending refers to this score and doesn't copy it, so the changes to name and mark below
  // show in the next picture.
  ending.scores = {&score, 1};
  const Picture won = render_presentation_end(screen, *stack, ending, {1280, 960}, {}, {}, nullptr);
  EXPECT_EQ(at(won, 0, 0), (Colour{137, 188, 162}));
  const Colour bar = presentation_player_color(0);
  EXPECT_EQ(at(won, 230, 222), bar);
  EXPECT_NE(at(won, 350, 222), bar) << "half of it is full";
  const auto named = [&](const char* name) {
    score.name = name;
    return render_presentation_end(screen, *stack, ending, {1280, 960}, {}, {}, nullptr).pixels;
  };
  // A byte that couldn't be drawn would give the same picture as an empty name.
  EXPECT_NE(named("\xF6"), named("")) << "letters of the game's own bytes";
  for (const u32 light : {3u, 5u, 8u}) {
    score.mark = light;
    const Picture picture = render_presentation_end(screen, *stack, ending, {1280, 960}, {}, {}, nullptr);
    u8 darkest = 255;
    // One row through the full half of the bar. On these light colours something dark in it must
    // be a letter.
    for (u32 x = 228; x < 250; ++x) darkest = std::min(darkest, at(picture, x, 198)[1]);
    EXPECT_LT(darkest, 100) << "letters can be read on a bar of colour " << light;
  }
  const std::vector<EndingScore> eleven(11);
  ending.scores = eleven;
  EXPECT_THROW(render_presentation_end(screen, *stack, ending, {1280, 960}, {}, {}, nullptr), std::runtime_error);
  // The scores are taken away first, so that the window, one pixel too narrow, is the only reason
  // left to throw.
  ending.scores = {};
  EXPECT_THROW(render_presentation_end(screen, *stack, ending, {639, 480}, {}, {}, nullptr), std::runtime_error);
}

TEST(PresentationCampaigns, MissionsKeepTheirNamesAfterAMatch) {
  const auto stack = fonts();
  ASSERT_TRUE(stack);
  ScreenResources screen;
  screen.layout = {gadget(kinds::panel_header, "ENDMSN.GUI", 0, 0, 640, 480),
                   gadget(kinds::list_box, "Missions", 120, 250, 380, 60)};
  std::get<ui::gui_layout::ListBoxFields>(screen.layout[1].fields).itemheight = 14;
  const auto pictures = [&](const std::string& name) {
    // The presentation refers to these rows, so they have to live until the picture is drawn.
    const std::vector<std::string> rows{"\xFE " + name, name};
    const ListPresentation missions{.gadget = "Missions", .rows = rows, .first = 0, .selected = 0};
    EndingPresentation ending;
    ending.mission_summary = true;
    ending.mission_name = name;
    return render_presentation_end(screen, *stack, ending, {640, 480}, {}, {&missions, 1}, nullptr).pixels;
  };
  const auto shown = pictures("Core");
  // Shows that the name is visible in the picture at all; otherwise the comparison after the
  // translation would prove nothing.
  EXPECT_NE(pictures("Dominion"), shown);
  // From here on "Core" would be translated as "Dominion", and a null leaves other texts as they
  // are. A picture that changes would mean that a mission's name went through the translation.
  data::languages::set_translation_hooks(
      {nullptr, [](void*, const char* text) { return text == std::string_view{"Core"} ? "Dominion" : nullptr; },
       nullptr});
  EXPECT_TRUE(pictures("Core") == shown);
  // The hooks belong to the whole program, so later tests would get this translation too.
  data::languages::set_translation_hooks({});
}
