/*
 * Loads small panels onto a display in memory, draws their gadgets and looks at the pixels, mostly
 * by asking whether two states look different and not which colours they have. A test builds a
 * layout, loads it, changes the state of a gadget, draws it and reads its place back from the
 * panel's face. The display, the shared art and the text hooks belong to the whole process, so
 * what a test binds it must also release. The last two tests draw nothing and check how text is
 * sorted before drawing.
 */
#include "ui/gadget-render/panel-drawing.h"

#include <gtest/gtest.h>

#include "assets/store/asset-store.h"
#include "panel-fixture.h"
#include "present/display-context.h"
#include "support/places.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/frontend-renderer/text/gadget-text.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/gadget-render/gadget-drawing.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"

using namespace zq;
using namespace zq::ui::gadget_render;
namespace attrib = ui::gui_layout::attrib;
namespace kinds = ui::gui_layout::kinds;
using test::gadget;
using ui::gui_layout::Layout;

namespace {

// Panels on a display of 320 x 200 that shows colour 50, drawn with the art of the game.
struct PanelDrawing : testing::Test {
  AssetStore assets{test::program_folder() / "Content", 10'000};
  // Stands before the display, which keeps a pointer to this surface.
  present::SurfaceBuffer screen = present::create_surface(320, 200);
  present::DisplayContext display;
  // Not owned: it points into the shared art, which the destructor drops.
  ui::frontend_dialogs::DialogArt* art = nullptr;
  GadgetPanel panel;

  PanelDrawing() {
    assets.discover("", {});
    // The art is read from the assets, so they must be discovered first.
    art = ui::frontend_dialogs::dialog_art(assets);
    display.width = 320, display.height = 200;
    display.light_table = art->light.data(), display.shade_table = art->shade.data();
    display.flags = present::light_table_present | present::shade_table_present;
    display.active_surface = &screen.surface, display.active_in_use = true;
    present::bind_display(&display);
    // The ground colour by which the tests tell untouched pixels from drawn ones.
    std::ranges::fill(screen.storage, u8{50});
    ui::gui_input::init_gadget_panel(panel);
    bind_renderer(panel, art->renderer);
    panel.fonts = {&art->font, &art->label_font, nullptr, &art->font};
    panel.default_art = art->common;
    // Each colour stands for itself, so the art's colours reach the face unchanged.
    for (std::size_t i = 0; i < 256; ++i) panel.colour_table[i] = static_cast<u8>(i);
  }
  // Panels are closed first, while the display that they put back and the art that they draw with
  // are both still there.
  ~PanelDrawing() override {
    while (panel.owner) ui::gui_input::close_top_panel(panel);
    present::bind_display(nullptr);
    ui::frontend_dialogs::forget_dialog_art();
  }

  // The header is gadget 0, so the one given is gadget 1 and any that a test appends go on from 2.
  Layout layout(ui::gui_layout::Gadget made, i16 width = 200, i16 height = 100) {
    return {gadget(kinds::panel_header, "", 10, 20, width, height), std::move(made)};
  }
  // The colours of the face in a gadget's place, after it was drawn in a new state.
  std::vector<u8> look(i32 index) {
    const Surface& face = *panel_face(panel);
    const Rect32 rect = ui::gui_layout::panel_relative_rect(ui::gui_input::gadget_at(panel, index));
    std::vector<u8> pixels;
    // The last row and column belong to the gadget, so both loops run up to and including them.
    for (i32 y = rect.top; y <= rect.bottom; ++y)
      for (i32 x = rect.left; x <= rect.right; ++x) pixels.push_back(face.pixels[y * face.pitch + x]);
    return pixels;
  }
};

}  // namespace

TEST_F(PanelDrawing, LeavesTheDisplayAsItWas) {
  const std::vector<u8> before = screen.storage;
  ASSERT_TRUE(load_panel(panel, layout(gadget(kinds::button, "OK", 20, 20, 80, 20)), "ONE", 0));
  blit_panel_stack(panel, screen.surface, nullptr);
  // Without this, a panel that was not drawn at all would pass the last check.
  EXPECT_NE(screen.storage, before);
  ASSERT_TRUE(load_panel(panel, layout(gadget(kinds::button, "OK", 20, 20, 80, 20), 100, 60), "TWO", 0));
  blit_panel_stack(panel, screen.surface, nullptr);
  // The smaller panel lies over the first, so each closing has to bring back what that panel
  // covered, the upper one first.
  close_top_panel(panel);
  close_top_panel(panel);
  EXPECT_EQ(screen.storage, before);
}

// One pixel wider than the display is too wide, and the stack holds eight panels. The destructor
// closes those eight.
TEST_F(PanelDrawing, RefusesWhatItHasNoRoomFor) {
  EXPECT_FALSE(load_panel(panel, layout(gadget(kinds::button, "OK", 0, 0), 321, 10), "WIDE", 0));
  for (i32 i = 0; i < 8; ++i) ASSERT_TRUE(load_panel(panel, layout(gadget(kinds::button, "OK", 0, 0)), "P", 0));
  EXPECT_FALSE(load_panel(panel, layout(gadget(kinds::button, "OK", 0, 0)), "NINTH", 0));
}

// The bar asked for 30 x 100. It takes its width from its pictures and gives up 9 pixels at each
// end, which leaves 82. The arrows become gadgets 2 and 3, and the lower one begins at 91.
TEST_F(PanelDrawing, ScrollBarsGetTheirArrows) {
  ASSERT_TRUE(load_panel(panel, layout(gadget(kinds::scroll_bar, "BAR", 150, 0, 30, 100)), "P", 0));
  const auto& bar = ui::gui_input::gadget_at(panel, 1);
  // The plus makes a plain value of the field, so that the macro need not bind a reference to it.
  EXPECT_EQ(+bar.width, 16) << "as its pictures";
  EXPECT_EQ(+bar.height, 100 - 2 * 9);
  EXPECT_EQ(ui::gui_input::last_gadget(panel), 3);
  EXPECT_EQ(+ui::gui_input::gadget_at(panel, 3).y, 100 - 9);
}

TEST_F(PanelDrawing, ButtonsShowTheirState) {
  Layout buttons = layout(gadget(kinds::button, "PLAIN", 20, 20, 80, 20, attrib::centre));
  buttons.push_back(gadget(kinds::button, "STAGES", 20, 60, 80, 20));
  std::get<ui::gui_layout::ButtonFields>(buttons[1].fields).text = "Exit";
  auto& stages = std::get<ui::gui_layout::ButtonFields>(buttons[2].fields);
  stages.text = "Off|On", stages.stages = 2;
  // The second round goes without art, as buttons must tell their states apart in that case too.
  for (const bool with_art : {true, false}) {
    if (!with_art) panel.default_art = nullptr;
    ASSERT_TRUE(load_panel(panel, buttons, "P", 0));
    std::vector<std::vector<u8>> looks;
    // Compares each look with all the earlier ones, so three states must differ pair by pair and
    // not just from their neighbour.
    const auto draw = [&](i32 index) {
      draw_button(panel, index);
      for (const auto& earlier : looks) EXPECT_NE(look(index), earlier) << with_art << looks.size();
      looks.push_back(look(index));
    };
    draw(1);
    ui::gui_input::set_status(panel, 1, 1);
    draw(1);
    // Released before it is grayed, so that the third look comes from the graying alone.
    ui::gui_input::set_status(panel, 1, 0);
    ui::gui_input::set_grayed(panel, 1, true);
    draw(1);
    // The next button has other text in another place, and comparing it with the first would prove
    // nothing.
    looks.clear();
    draw(2);
    ui::gui_input::set_button_stage(panel, 2, 1);
    draw(2);
  }
}

TEST_F(PanelDrawing, ListsShowWhatIsSelectedAndMarked) {
  // Rows count from 0, and &G makes row 1 a heading.
  const std::string lines = "one\n&Gtwo\nthree\n";
  ASSERT_TRUE(load_panel(panel, layout(gadget(kinds::list_box, "LIST", 20, 20, 100, 60, attrib::left)), "P", 0));
  ui::gui_input::init_text_list(panel, "LIST", lines, 3);
  draw_list(panel, 1);
  const std::vector<u8> first = look(1);
  ui::gui_input::set_list_selection(panel, "LIST", 2);
  draw_list(panel, 1);
  EXPECT_NE(look(1), first);
  ui::gui_input::set_list_selection(panel, "LIST", 1);
  draw_list(panel, 1);
  const std::vector<u8> marked = look(1);
  // The heading stays selected while the list is disabled. Equal pixels are taken to mean that
  // there was no highlight to lose.
  ui::gui_input::set_gadget_disabled(panel, 1, true);
  draw_list(panel, 1);
  EXPECT_EQ(look(1), marked) << "a heading never shines as the selected line";
}

TEST_F(PanelDrawing, TextsKeepToTheirWidth) {
  const auto& font = art->font;
  const i32 one = ui::frontend_renderer::measure_gadget_text({&font, "H"});
  std::array<i32, 3> rightmost{};
  // A width of -1 sets no limit, so all five letters appear and the last pixel lies in letter 4,
  // counted from 0. Room for exactly three letters shows three, and one pixel less shows two: a
  // letter that does not fit is left out whole.
  const i32 widths[] = {-1, 3 * one, 3 * one - 1};
  for (std::size_t i = 0; i < 3; ++i) {
    // The texts are drawn straight onto the screen, so the one before must be wiped out.
    std::ranges::fill(screen.storage, u8{50});
    draw_text(panel, nullptr, "HHHHH", 0, 50, widths[i], 0);
    for (std::size_t p = 0; p < screen.storage.size(); ++p)
      if (screen.storage[p] != 50) rightmost[i] = std::max(rightmost[i], static_cast<i32>(p % 320));
  }
  EXPECT_EQ(rightmost[0] / one, 4);
  EXPECT_EQ(rightmost[1] / one, 2);
  EXPECT_EQ(rightmost[2] / one, 1);

  const i32 step = text_height(panel) + 2;
  // Three letter widths hold "H H" but not the rest, so there are two lines, and the result is the
  // height at which a third would begin.
  EXPECT_EQ(draw_wrapped_text(panel, nullptr, "H H H", 0, 10, 3 * one, 3 * step, 0), 10 + 2 * step);
  // Each \r begins a new line, but there is room for one only.
  EXPECT_EQ(draw_wrapped_text(panel, nullptr, "H\rH\rH", 0, 10, 3 * one, step, 0), 10 + step) << "no more room";
}

// No pixels are compared: the point is that drawing comes to an end when not even one letter fits.
TEST_F(PanelDrawing, TextBoxesMayBeNarrowerThanWhatIsTyped) {
  for (const i16 width : {0, 1, 60}) {
    ASSERT_TRUE(load_panel(panel, layout(gadget(kinds::text_box, "NAME", 20, 20, width, 18)), "P", 0));
    // A text box takes the input as soon as its panel is loaded.
    ASSERT_EQ(panel.captured, 1);
    ui::gui_input::set_text_box_text(panel, 1, "A long name, no. 1");
    draw_text_box(panel, 1);
    close_top_panel(panel);
  }
}

// Data such as names and paths must come back letter for letter, and captions must not. The same
// SAVE is a caption on OK and a name in PLAYER1. PLAYERS has no number and counts as a caption.
// For TITLE and TEXT the words decide, and a slash between spaces does not make a path.
TEST_F(PanelDrawing, CaptionsAreNotData) {
  const struct {
    const char* gadget;
    const char* text;
    bool data;
  } cases[] = {{"OK", "SAVE", false},           {"PLAYER1", "SAVE", true},
               {"LIVEPLYR1", "AI:Ada", true},   {"TITLE", "Reject Ada?", true},
               {"TITLE", "Save Game", false},   {"PLAYERS", "SAVE", false},
               {"SIDE", "ARM", false},          {"TEXT", "Cannot write /home/Ada/Duel.sav", true},
               {"TEXT", "Mission / MAP", false}};
  present::GameTextHooks hooks;
  hooks.settings = [](void*) {
    return present::GameTextSettings{.style = {}, .utf8 = false, .modern_interface = true};
  };
  present::set_game_text_hooks(hooks);
  for (const auto& c : cases) {
    ui::gui_input::GadgetRecord record{};
    ui::gui_layout::set_gadget_name(record, c.gadget);
    EXPECT_EQ(record_caption(record, c.text) == c.text, c.data) << c.gadget << " " << c.text;
  }
  // The hooks hold for the whole process and would otherwise reach into later tests.
  present::set_game_text_hooks({});
}

TEST(GameText, ResultsOfMissionsAreDrawnWithTheGamesFont) {
  present::GameTextHooks hooks;
  // Gives no picture for any text, which is enough here, since only the splitting is checked.
  hooks.text_mask = [](void*, std::string_view, present::TextFace, i32, i32) {
    return std::shared_ptr<const present::TextMask>{};
  };
  present::set_game_text_hooks(hooks);
  // In the third round the same byte comes twice: followed by a space it is a mark for the game's
  // font, and standing alone at the end it is a letter.
  for (const std::string mark : {"\xFD ", "\xFE ", "\xFF "}) {
    const auto runs = ui::frontend_renderer::split_game_text(mark + "\xFF", {}, false);
    ASSERT_EQ(runs.size(), 2u);
    EXPECT_FALSE(runs[0].modern);
    EXPECT_EQ(runs[0].text, mark);
    EXPECT_TRUE(runs[1].modern) << "a letter that the font lacks";
  }
  present::set_game_text_hooks({});
}
