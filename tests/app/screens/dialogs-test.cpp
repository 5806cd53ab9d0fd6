/*
 * Exercises the stack of front-end dialogs against the program's own content and a plain frame of
 * 640 by 480 in memory, without a window. A test opens a dialog, hands ScreenInput records to the
 * first registered overlay, and then looks at the answer, the focus, the records of the panel or
 * the pixels. Where the mouse or the live panel is used, compose_stack has to come after the
 * opening, since it places the dialog and builds that panel. The open dialogs, the bound host and
 * the text hooks are shared by the whole process, so what a test sets there has to be undone
 * before the next one.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "assets/store/asset-store.h"
#include "present/text/game-text.h"
#include "support/clipboard.h"
#include "support/places.h"
#include "ui/dialogs/dialog-composition.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/gadget-render/gadget-drawing.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/screens/screen-registry.h"

using namespace zq;
using namespace zq::ui::frontend_dialogs;
using app::ScreenInput;
using app::ScreenInputKind;
using ui::gui_input::GadgetPanel;

namespace {

// The context borrows pointers to the assets and the frame. Both are declared before it, so they
// are destroyed after it. The frame starts as an even 200 grey, against which darkening and
// drawing show.
struct Dialogs : testing::Test {
  AssetStore assets{test::program_folder() / "Content", 10'000};
  present::world_renderer::Surface frame{640, 480, std::vector<u8>(640 * 480 * 3, 200)};
  app::ScreenContext context;
  app::ScreenRegistry registry;

  Dialogs() {
    assets.discover("", {});
    context.assets = &assets;
    context.frame = &frame;
    register_frontend_dialog_screens(registry);
  }
  // A test may end with dialogs still open, or stop at a failed ASSERT. Left on the stack, they
  // would reach the next test with callbacks that refer to locals of this one.
  ~Dialogs() override { reset_dialogs(); }

  // Returns whether the dialogs took the input; false lets it pass to what lies below. The context
  // points to the parameter, which lives no longer than this call, so a handler must not keep the
  // pointer.
  bool send(ScreenInput input) {
    context.input = &input;
    return registry.overlays[0].input(context, nullptr);
  }
  bool key(i32 code) {
    ScreenInput input;
    input.key = code;
    return send(input);
  }
  // Text is an input of its own beside the key, as in SDL: one press of a letter arrives first as
  // a key and then as text.
  bool type(const char* text) {
    ScreenInput input;
    input.kind = ScreenInputKind::text;
    input.text = text;
    return send(input);
  }
};

}  // namespace

TEST_F(Dialogs, TheDefeatedAreAsked) {
  EXPECT_FALSE(key('y')) << "nothing is open";
  const struct {
    i32 key;
    // Empty where the key answers nothing. The dialog still takes such a key, so 'x' returns true
    // as the others do.
    std::string answer;
  } cases[] = {{13, "yes"}, {27, "no"}, {'y', "yes"}, {'n', "no"}, {'x', ""}};
  for (const auto& c : cases) {
    std::string answer;
    ASSERT_TRUE(open_continue_watching(context, [&](bool yes) {
      answer = yes ? "yes" : "no";
      // The dialog has left the stack before its callback runs, so a callback can open the next
      // one in its place.
      EXPECT_EQ(dialog_count(), 0u) << "another may open at once";
    }));
    EXPECT_TRUE(key(c.key));
    EXPECT_EQ(answer, c.answer) << c.key;
    // Needed after 'x', which leaves its dialog open under the next one.
    reset_dialogs();
  }
  open_continue_watching(context, nullptr);
  key('y');
  // The key closes the dialog, but its letter is still to come. It is swallowed once, or it would
  // press something on the screen below; a second letter passes through.
  EXPECT_TRUE(type("y")) << "the letter of the key that has answered";
  EXPECT_FALSE(type("y"));
}

TEST_F(Dialogs, TheMousePressesButtons) {
  // A gadget's position counts from the corner of its panel, so the two are added, with 3 more to
  // land inside. A dialog must be open and placed by then.
  const auto send_mouse = [&](ScreenInputKind kind, const char* gadget) {
    const auto& panel = dialog_top()->root().common;
    const auto& button =
        dialog_top()->resources.layout[static_cast<std::size_t>(dialog_find(*dialog_top(), gadget))].common;
    ScreenInput input;
    input.kind = kind;
    input.button = 1;
    input.x = static_cast<f32>(panel.xpos + button.xpos + 3);
    input.y = static_cast<f32>(panel.ypos + button.ypos + 3);
    EXPECT_TRUE(send(input));
  };
  std::string answer;
  open_continue_watching(context, [&](bool yes) { answer = yes ? "yes" : "no"; });
  compose_stack(frame);  // which places it
  const auto look = frame.pixels;
  send_mouse(ScreenInputKind::motion, "CHOICE1");
  send_mouse(ScreenInputKind::button_down, "CHOICE1");
  compose_stack(frame);
  EXPECT_NE(frame.pixels, look) << "the button is down";
  // Pressed on one button and released over the other: neither counts as chosen, and the dialog
  // stays open for the next attempt.
  send_mouse(ScreenInputKind::button_up, "CHOICE2");
  EXPECT_EQ(answer, "") << "let go elsewhere";
  send_mouse(ScreenInputKind::button_down, "CHOICE2");
  send_mouse(ScreenInputKind::button_up, "CHOICE2");
  EXPECT_EQ(answer, "no");
}

TEST_F(Dialogs, TabAndSpaceDoWithoutAMouse) {
  constexpr i32 tab = 9, space = 32;
  std::string answer;
  open_continue_watching(context, [&](bool yes) { answer = yes ? "yes" : "no"; });
  compose_stack(frame);
  const i32 first = dialog_top()->focus;
  EXPECT_EQ(first, dialog_find(*dialog_top(), "CHOICE1"));
  key(tab);
  EXPECT_EQ(dialog_top()->focus, dialog_find(*dialog_top(), "CHOICE2"));
  ScreenInput back;
  // Bit 1 of the modifiers is the left shift key in SDL, which turns the direction of the tab key
  // round.
  back.key = tab, back.modifiers = 1;
  send(back);
  EXPECT_EQ(dialog_top()->focus, first);
  // Moves the focus from CHOICE1 to CHOICE2 again, so that the space bar gives "no" and not the
  // "yes" of the button focused at first.
  key(tab);
  key(space);
  EXPECT_EQ(answer, "no");
}

TEST_F(Dialogs, PanelsHaveListsAndTextBoxes) {
  std::string pressed;
  const std::string games = "first\nsecond\nthird\n";
  Dialog* dialog =
      open_panel(context, "loadgame.gui", flag::centred, [&](const std::string& gadget) { pressed = gadget; });
  ASSERT_NE(dialog, nullptr);
  // Set after open_panel but before the first compose_stack, which makes the live panel and so
  // calls this. The list refers to the text of three rows held above.
  dialog->on_open = [&](GadgetPanel& panel) { init_text_list(panel, "GAMES", games, 3); };
  compose_stack(frame);
  GadgetPanel& panel = dialog->live->panel;
  const auto record = [&](const char* name) { return ui::gui_layout::find_gadget_record(panel.owner->records, name); };
  // Presses and releases at a height of `down` below the gadget's top. With clicks at 2 the same
  // pair counts as a double click.
  const auto click = [&](const char* name, i32 down, u8 clicks) {
    const auto& gadget = *record(name);
    const auto& root = dialog->root().common;
    for (const auto kind : {ScreenInputKind::button_down, ScreenInputKind::button_up}) {
      ScreenInput input;
      input.kind = kind;
      input.button = 1, input.clicks = clicks;
      input.x = static_cast<f32>(root.xpos + gadget.x + 5);
      input.y = static_cast<f32>(root.ypos + gadget.y + down);
      send(input);
    }
  };
  click("GAMES", 5, 1);
  // SDL's code of the down arrow. The click chose row 0, so this gives row 1; neither of them
  // reports anything to the callback, as the double click below does.
  key(0x40000051);
  EXPECT_EQ(record("GAMES")->list.selected, 1);
  EXPECT_EQ(pressed, "");
  click("GAMES", 5, 2);
  EXPECT_EQ(pressed, "GAMES");

  click("GAMENAME", 5, 1);
  type("My game");
  key(8);
  EXPECT_EQ(ui::gui_input::gadget_text(*record("GAMENAME")), "My gam");
  constexpr i32 eth = 0xF0;
  // A letter outside ASCII, first as a bare key and then as UTF-8 text of several bytes. None of
  // it may enter the box or shift the caret, or the "e" would not land behind "My gam".
  key(eth);
  for (const char* text : {"\xF0\x9F\x98\x80", "\xEF\xBC\x8C", "e"}) type(text);
  EXPECT_EQ(ui::gui_input::gadget_text(*record("GAMENAME")), "My game") << "other letters move no caret";
  {
    record("GAMENAME")->text_box.max_chars = 8;
    // The two bytes of the one letter outside ASCII drop out, which leaves "Fjrd at dawn" on the
    // first line. A limit of 8 keeps 7 characters, "Fjrd at", and these replace what stood in the
    // box.
    const test::Clipboard clipboard{"Fj\xC3\xB8rd at dawn\nand more"};
    ScreenInput paste;
    paste.key = 'v', paste.modifiers = SDL_KMOD_LCTRL;
    send(paste);
    EXPECT_EQ(ui::gui_input::gadget_text(*record("GAMENAME")), "Fjrd at") << "letters that can be typed, and one less";
  }
  key(13);
  EXPECT_EQ(pressed, "LOAD") << "as the panel says";
}

TEST_F(Dialogs, LetGoWhenAnotherOpensOverThem) {
  std::string games;
  for (i32 i = 0; i < 40; ++i) games += "game\n";
  Dialog* dialog = open_panel(context, "loadgame.gui", flag::centred, nullptr);
  ASSERT_NE(dialog, nullptr);
  dialog->on_open = [&](GadgetPanel& panel) { init_text_list(panel, "GAMES", games, 40); };
  compose_stack(frame);
  auto& records = dialog->live->panel.owner->records;
  const auto& list = *ui::gui_layout::find_gadget_record(records, "GAMES");
  const auto mouse = [&](ScreenInputKind kind, i32 line) {
    ScreenInput input;
    input.kind = kind;
    input.button = 1;
    input.x = static_cast<f32>(records[0].x + list.x + 5);
    // Aims at a row by its number: row 3 lies three item heights below row 0. The first record is
    // the panel, from whose corner the list is placed.
    input.y = static_cast<f32>(records[0].y + list.y + 5 + line * list.list.item_height);
    send(input);
  };
  mouse(ScreenInputKind::button_down, 1);
  EXPECT_EQ(list.list.selected, 1);
  // Opens while the button is held on the list. The release then goes to the message box and the
  // list does not see it, so the opening itself has to end the drag. Otherwise the motion to row 3
  // would move the selection.
  ASSERT_TRUE(open_message_box(context, "It cannot be read.", 300, true, false));
  mouse(ScreenInputKind::button_up, 1);
  key(13);
  ASSERT_EQ(dialog_top(), dialog);
  mouse(ScreenInputKind::motion, 3);
  EXPECT_EQ(list.list.selected, 1) << "no button is down";
}

TEST_F(Dialogs, WhatCannotBeDrawnIsReportedAndCloses) {
  // Static, because the report hook is a lambda without captures and could not reach a local
  // variable.
  static std::string problem;
  DialogHost host;
  host.report = [](void*, const char* text) { problem = text; };
  dialogs_bind_host(host);
  open_message_box(context, "below", 200, true, true);
  open_message_box(context, "too large", 200, true, true);
  open_message_box(context, "above", 200, true, true);
  // The middle one of three, made wider than the frame of 640. It alone has to close: the ones
  // below and above remain, which makes two.
  open_dialogs()[1].root().common.width = 700;
  compose_stack(frame);
  EXPECT_EQ(problem, "cannot draw a frontend dialog: the panel does not fit the frame");
  EXPECT_EQ(dialog_count(), 2u);
  // The host is shared by the process, so it is unbound here and not left to the following tests.
  dialogs_bind_host({});
}

TEST_F(Dialogs, APanelHasNoMoreGadgetsThanItHasRoomFor) {
  const test::TemporaryFolder mod;
  const auto read = assets.read("guis/msgbox.gui");
  std::string layout{read.bytes.begin(), read.bytes.end()};
  for (int i = 0; i < 4000; ++i)
    layout += "[GADGET" + std::to_string(100 + i) + "]{[COMMON]{id=1;name=MORE;width=9;height=9;active=1;}stages=2;}\n";
  std::filesystem::create_directory(mod / "guis");
  std::ofstream{mod / "guis/msgbox.gui"} << layout;
  // The folder of the mod stands first, so its msgbox.gui is found before the one in Content, of
  // which it is a copy with 4000 gadgets more.
  AssetStore with_mod{{mod.path(), test::program_folder() / "Content"}, 10'000};
  with_mod.discover("", {});
  context.assets = &with_mod;
  ASSERT_TRUE(open_message_box(context, "Well?", 200, true, true));
  compose_stack(frame);
  EXPECT_EQ(dialog_count(), 1u);
  // The surplus is cut off at the limit and the dialog still opens.
  EXPECT_EQ(dialog_top()->resources.layout.size(), ui::gui_layout::most_gadgets);
}

TEST_F(Dialogs, FourLieOverEachOther) {
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(open_message_box(context, "Well?", 200, true, true));
  // The stack holds four; a fifth is refused with false and changes nothing.
  EXPECT_FALSE(open_help(context));
  EXPECT_TRUE(dialog_click(context, "OK"));
  // The top box has nothing to press by that name, so it stays: four less the one closed by OK are
  // three.
  EXPECT_FALSE(dialog_click(context, "Cancel"));
  EXPECT_EQ(dialog_count(), 3u);
}

TEST_F(Dialogs, HelpHasThreePages) {
  ASSERT_TRUE(open_help(context));
  // A line of help takes two gadgets, and these follow the others from help_base on. The 17 lines
  // of the first page are thus 34 gadgets.
  const auto lines = [] { return (dialog_top()->resources.layout.size() - dialog_top()->help_base) / 2; };
  EXPECT_EQ(lines(), 17u);
  dialog_click(context, "Page");
  dialog_click(context, "Page");
  EXPECT_EQ(lines(), 7u);
  // The third press leads from the last page round to the first.
  dialog_click(context, "Page");
  EXPECT_EQ(lines(), 17u);
  dialog_click(context, "OK");
  EXPECT_EQ(dialog_count(), 0u);
}

TEST_F(Dialogs, DarkenWhatLiesBelow) {
  open_message_box(context, "A message", 200, true, true);
  compose_stack(frame);
  EXPECT_LT(frame.pixels[0], 150);
  auto layer = dialog_draw_layer(640, 480);
  // Offsets of the alpha byte in pixels of four bytes: the corner is 3, and the middle, at 320
  // across and 240 down, is 615683.
  const std::size_t corner = 3, middle = (240 * 640 + 320) * 4 + 3;
  EXPECT_EQ(layer[corner], 0);
  EXPECT_EQ(layer[middle], 255);
  // Shades what is still transparent. The corner goes from 0 to 128, while the opaque dialog in
  // the middle keeps its 255.
  dialog_shade_layer_below(layer, 640, 480, {0, 0, 639, 479}, 128);
  EXPECT_EQ(layer[corner], 128);
  EXPECT_EQ(layer[middle], 255);
}

TEST_F(Dialogs, TakeTheColoursOfWhatTheyLieOver) {
  DialogHost host;
  // Fills a palette in which entry i is the red value i with no green or blue, four bytes to an
  // entry. Any green or blue in the drawn box would then come from some other palette.
  host.active_palette = [](void*, std::array<u8, 1024>& palette) {
    for (std::size_t i = 0; i < 256; ++i)
      palette[i * 4] = static_cast<u8>(i), palette[i * 4 + 1] = palette[i * 4 + 2] = 0;
    return true;
  };
  dialogs_bind_host(host);
  open_message_box(context, "A message", 200, true, true);
  compose_stack(frame);
  dialogs_bind_host({});
  u32 red = 0, others = 0;
  for (std::size_t x = 300; x < 340; ++x) {
    for (std::size_t y = 220; y < 260; ++y) {
      const u8* pixel = &frame.pixels[(y * 640 + x) * 3];
      red += pixel[0] != 0;
      others += pixel[1] || pixel[2];
    }
  }
  EXPECT_GT(red, 0u);
  EXPECT_EQ(others, 0u);
}

TEST_F(Dialogs, LinesBreakWhereTheyCan) {
  open_message_box(context, "", 100, true, true);
  // Just wide enough for "one two", and by the check below too narrow for "one-four". A hyphen at
  // a break is dropped, an empty line is kept, and a word that is too long stays whole on its own
  // line.
  const i32 width = dialog_text_width(*dialog_top(), "one two") + 1;
  ASSERT_GT(dialog_text_width(*dialog_top(), "one-four"), width);
  const struct {
    const char* text;
    std::vector<std::string> lines;
  } cases[] = {{"one two", {"one two"}},
               {"one two three four", {"one two", "three", "four"}},
               {"one\n\ntwo", {"one", "", "two"}},
               {"one-four-three-four-five-six", {"one", "four", "three", "four", "five", "six"}},
               {"indivisible word", {"indivisible", "word"}}};
  for (const auto& c : cases) EXPECT_EQ(dialog_wrap(*dialog_top(), c.text, width), c.lines) << c.text;
}

TEST_F(Dialogs, OnlySentencesBeginWithACapitalAndPathsKeepTheirLetters) {
  present::GameTextHooks hooks;
  hooks.settings = [](void*) { return present::GameTextSettings{.style = {}, .modern_interface = true}; };
  present::set_game_text_hooks(hooks);
  // Joins the captions of the TEXT gadgets with a bar behind each, so the expected strings show
  // both the letters and where the lines break.
  const auto shown = [&](const char* message) {
    open_message_box(context, message, 120, true, true);
    compose_stack(frame);
    std::string lines;
    for (const ui::gui_input::GadgetRecord& record : dialog_top()->live->panel.owner->records) {
      if (ui::gui_layout::gadget_name(record) == "TEXT")
        lines += ui::gadget_render::record_caption(record, ui::gui_input::gadget_text(record)) + "|";
    }
    return lines;
  };
  // "goes on below here." stays small, as it continues a sentence over a break made by wrapping.
  // "and here" follows a break in the message itself and gets a capital.
  EXPECT_EQ(shown("a long sentence that goes on below here. Another begins\nand here"),
            "A long sentence that|goes on below here.|Another begins|And here|");
  EXPECT_EQ(shown("No file is in /home/Ada Long Name/saves"), "No file is in|/home/Ada Long|Name/saves|");
  present::set_game_text_hooks({});
}
