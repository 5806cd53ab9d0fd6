// Forms without a display, and on one with real events.
#include <gmock/gmock.h>
#include <sys/wait.h>

#include <fstream>
#include <thread>

#include "platform/forms/dialogs.h"
#include "platform/forms/loop.h"
#include "platform/processes/detached-program.h"
#include "support/command.h"
#include "support/hand.h"
#include "support/places.h"
#include "support/virtual-display.h"

namespace zq::platform::forms {
namespace {

using testing::ElementsAre;
// The numbers run on from 10 to quit = 20 and appear in the expected texts below, such as "12
// changed" for name. A new entry belongs at the end, or those texts shift.
enum Id { go = 10, tick, name, number, notes, rows, colour, pages, bar, view, quit };

// A form with many kinds of control that notes what it is told: commands as "id notice", pointer
// events as they come. Its handlers hold a pointer to the object, so it must not be copied or
// moved.
struct Sample {
  Form form{{.title = "Sample", .w = 500, .h = 400, .min_w = 300, .min_h = 200}};
  std::vector<std::string> heard;
  std::vector<PointerEvent> pointed;

  Sample() {
    form.add(go, Kind::button, {10, 10, 80, 26}, "&Go");
    form.add(tick, Kind::check, {100, 10, 80, 26}, "Tick");
    form.add(name, Kind::edit, {10, 44, 170, 26}).cue = "A name";
    form.add(number, Kind::edit, {10, 78, 170, 26}, "", digits).limit = 3;
    form.add(notes, Kind::text, {10, 112, 170, 80}, "one\r\ntwo");
    form.add(rows, Kind::list, {10, 200, 170, 120}).items = {"a", "b@", "c"};
    form.add(colour, Kind::choice, {200, 10, 120, 200}).items = {"red", "3/4", "blue"};
    form.add(pages, Kind::tabs, {330, 10, 160, 200}).items = {"One", "Two"};
    form.add(bar, Kind::progress, {10, 330, 170, 20}).range = 400;
    form.add(view, Kind::canvas, {200, 44, 200, 200});
    form.on_command = [this](int id, Notice notice) {
      // Indexed by the value of Notice, so the words have to follow the order of that enumeration.
      const char* names[] = {"clicked", "changed", "selected", "activated"};
      heard.push_back(std::to_string(id) + ' ' + names[static_cast<int>(notice)]);
    };
    form.on_pointer = [this](int, const PointerEvent& event) { return pointed.push_back(event), true; };
  }
};

TEST(Forms, TellWhatAUserDoesAndRefuseWhatHeCannot) {
  Sample s;
  s.form.set_menu({{0, "File", {{quit, "Quit"}, {99, "Grey", {}, false, false}}}});
  // Line ends given as "\r\n" come back as "\n".
  EXPECT_EQ(s.form.text(notes), "one\ntwo");
  // Setting the long text and selecting a row from code tell nothing. Setting the edit field does,
  // but only when its text differs, so the two "loud" calls are heard once.
  s.form.set_text(notes, "quiet");
  s.form.select(rows, 2);
  s.form.set_text(name, "loud");
  s.form.set_text(name, "loud");
  EXPECT_TRUE(s.form.click(tick) && s.form.click(quit) && s.form.choose(colour, 1) && s.form.type(number, "123"));
  s.form.enable(go, false);
  // Refused in turn: a disabled button, a disabled menu entry, a control that has no click, item 3
  // where the last is 2, a letter among digits, and a fourth digit where three are allowed. None
  // of them may be heard.
  EXPECT_FALSE(s.form.click(go) || s.form.click(99) || s.form.click(name) || s.form.choose(colour, 3) ||
               s.form.type(number, "1x") || s.form.type(number, "1234"));
  EXPECT_THAT(s.heard, ElementsAre("12 changed", "11 clicked", "20 clicked", "16 selected", "13 changed"));
  s.form.set_items(rows, {"only"});
  // New items drop the old selection, which was 2.
  EXPECT_EQ(s.form.at(rows).selection, -1);
}

TEST(Forms, RunPostsInOrderAndEndTimersWithTheirForm) {
  // Held by pointer so that a posted call can destroy the form further down.
  auto s = std::make_unique<Sample>();
  std::vector<int> order;
  int fired = 0;
  std::string error;
  s->form.on_error = [&](const std::string& what) { error = what; };
  // A timer goes on while its function returns true, so this one stops itself at the third call,
  // however many turns follow.
  s->form.every(1, [&] { return ++fired < 3; });
  // The thread only posts and is joined at once. The calls themselves run in wait on this thread,
  // so order needs no lock. The exception from the first one must not keep the other 1000 from
  // running.
  std::jthread{[&] {
    s->form.post([] { throw std::runtime_error("thrown"); });
    for (int i = 0; i < 1000; ++i) s->form.post([&, i] { order.push_back(i); });
  }}.join();
  for (int turn = 0; turn < 20; ++turn) wait(5);
  EXPECT_EQ(order.size(), 1000u);
  EXPECT_TRUE(std::ranges::is_sorted(order));
  EXPECT_EQ(fired, 3);
  EXPECT_EQ(error, "thrown");

  s->form.every(0, [&] { return ++fired; });
  // The form dies inside its own posted call while its timer is already due. The timer must not
  // fire any more, so the count stays at 3.
  s->form.post([&] { s.reset(); });
  wait(0);
  EXPECT_EQ(fired, 3);
}

// The fixture is itself a Sample, so tests use form and heard directly. The hand and the form
// share this thread: the hand is given a wait to call, so that the form's loop turns while the
// hand waits for an effect.
struct ShownForm : testing::Test, Sample {
  test::Hand hand{test::display_of_this_process().name(), [] { wait(2); }};
  void SetUp() override {
    ASSERT_TRUE(form.show());
    hand.await("Sample");
  }
  bool hears(std::size_t count) {
    return hand.until([&] { return heard.size() >= count; });
  }
};

TEST_F(ShownForm, EveryControlAnswersRealEvents) {
  hand.click(20, 20);
  hand.click(110, 22);
  hand.click(100, 90);
  // The field takes digits only, so "x" is dropped and a single change is heard.
  hand.type("7x");
  hand.click(150, 180);
  hand.type("!");
  hand.key("Escape");
  // Heard as one selection followed by one activation.
  hand.double_click(50, 226);
  hand.click(250, 20);
  // The click before opened the list; this one picks its second item.
  hand.click(250, 61);
  hand.click(400, 20);
  hand.key("Alt_L+g");
  hand.drag(210, 54, 450, 300);
  hand.click(300, 100, 4);
  // Button 4 is the wheel turned up. It is the last event sent, so once it has arrived the earlier
  // ones have been handled too.
  ASSERT_TRUE(hand.until([&] { return !pointed.empty() && pointed.back().kind == Pointer::wheel; }));
  EXPECT_THAT(heard, ElementsAre("10 clicked", "11 clicked", "13 changed", "14 changed", "15 selected", "15 activated",
                                 "16 selected", "17 selected", "10 clicked"));
  EXPECT_TRUE(form.at(tick).checked && form.shown());
  EXPECT_EQ(form.text(number), "7");
  EXPECT_EQ(form.text(notes), "one\ntwo!");
  for (const int id : {rows, colour, pages}) EXPECT_EQ(form.at(id).selection, 1) << id;
  const auto release = std::ranges::find(pointed, Pointer::left_up, &PointerEvent::kind);
  ASSERT_NE(release, pointed.end());
  // Counted from the canvas's corner at (200, 44): 450 - 200 = 250 and 300 - 44 = 256. The canvas
  // is only 200 wide and high, but keeps the pointer until the button is released.
  EXPECT_EQ(std::pair(release->x, release->y), std::pair(250, 256));  // outside, and still its own
  EXPECT_EQ(pointed.back().notches, 1);
}

TEST(FormsOnADisplay, AClickInAnOpenListIsNotOneOnWhatLiesBelow) {
  Form form{{.title = "Covered", .w = 300, .h = 300}};
  form.add(colour, Kind::choice, {10, 10, 200, 26}).items = {"red", "green", "blue"};
  Control& covered = form.add(rows, Kind::list, {10, 40, 200, 200});
  covered.items = {"a", "b", "c"};
  covered.selection = 0;
  form.add(go, Kind::button, {10, 260, 80, 26}, "Go");
  std::vector<int> heard;
  form.on_command = [&](int id, Notice) { heard.push_back(id); };
  test::Hand hand{test::display_of_this_process().name(), [] { wait(2); }};
  ASSERT_TRUE(form.show());
  hand.await("Covered");
  hand.click(50, 20);
  // This point lies in the open list and also in the rows control, which begins at y = 40. Only
  // the open list may take it.
  hand.click(50, 62);
  hand.click(50, 270);
  // Waiting for the last click makes sure that a stray notice from the rows would already have
  // been heard.
  ASSERT_TRUE(hand.until([&] { return !heard.empty() && heard.back() == go; }));
  EXPECT_THAT(heard, ElementsAre(colour, go));
  EXPECT_EQ(form.at(colour).selection, 1);
}

TEST(FormsOnADisplay, ATypedLetterChoosesTheItemThatBeginsWithIt) {
  Form form{{.title = "Typed", .w = 300, .h = 300}};
  form.add(colour, Kind::choice, {10, 10, 200, 26}).items = {"A", "Backspace", "F1", "B", "F"};
  test::Hand hand{test::display_of_this_process().name(), [] { wait(2); }};
  ASSERT_TRUE(form.show());
  hand.await("Typed");
  hand.click(50, 20);
  hand.key("f");
  hand.key("Return");
  // Both F1 and F begin with the letter, and F1 comes first in the list; the item that is just the
  // letter wins. In the same way "b" finds B at 3, not Backspace at 1.
  EXPECT_TRUE(hand.until([&] { return form.at(colour).selection == 4; })) << "sooner than F1";
  hand.key("b");  // closed, it still has the keys
  EXPECT_TRUE(hand.until([&] { return form.at(colour).selection == 3; }));
}

TEST(FormsOnADisplay, AFormIsNoLargerThanTheScreenUnlessItHasToBe) {
  // The width may shrink from 9000 to fit the screen, as its minimum is 300. The height stops at
  // its minimum of 6000 even where the screen is lower. The display has to be narrower than 6000
  // for this to hold.
  Form form{{.title = "Large", .w = 9000, .h = 9000, .min_w = 300, .min_h = 6000}};
  test::Hand hand{test::display_of_this_process().name(), [] { wait(2); }};
  int told = 0;
  form.on_size = [&](int w, int) { told = w; };
  ASSERT_TRUE(form.show());
  hand.await("Large");
  EXPECT_GE(told, 300);
  EXPECT_LT(told, 6000);
  EXPECT_EQ(form.setup().w, told);
  EXPECT_EQ(form.setup().h, 6000);
  const int wider = told + 50;
  hand.resize(wider, 6000);
  EXPECT_TRUE(hand.until([&] { return told == wider; })) << "its user may still make it larger";
}

TEST_F(ShownForm, TypingGoesOnAfterEverythingWasDisabled) {
  hand.click(100, 55);
  hand.type("ac");
  ASSERT_TRUE(hears(2));
  // Puts the caret between "a" and "c". That gives no notice, so the wheel event after it shows
  // when the key has been handled.
  hand.key("Left");
  hand.click(300, 100, 4);
  ASSERT_TRUE(hand.until([&] { return !pointed.empty() && pointed.back().kind == Pointer::wheel; }));
  // Disabling everything and enabling it again must keep both the focus and the caret, so " b"
  // lands in the middle and makes "a bc".
  for (const bool enabled : {false, true}) {
    for (const Control& control : form.controls()) form.enable(control.id, enabled);
    wait(2);
  }
  hand.type(" b");
  ASSERT_TRUE(hears(4));
  EXPECT_EQ(form.text(name), "a bc");
}

TEST_F(ShownForm, ClicksThatFollowADialogFindWhatTheOneBeforeThemOpened) {
  form.enable(tick, false);
  form.on_command = [&](int id, Notice) { heard.push_back(std::to_string(id)), form.enable(tick, true); };
  Form dialog{{.title = "Dialog", .w = 100, .h = 60, .modal = true}};
  dialog.add(quit, Kind::button, {10, 10, 80, 26}, "OK");
  dialog.on_command = [&](int, Notice) { dialog.hide(); };
  test::Hand swift{test::display_of_this_process().name()};  // all its clicks wait when the dialog's loop looks
  bool clicked = false;
  ASSERT_TRUE(dialog.show(form.native()));
  run_modal(dialog, [&] {
    // Sends the clicks just once, as soon as the dialog's window can be found.
    if (clicked || !swift.find("Dialog")) return true;
    // The first click closes the dialog, the second presses Go, whose command enables Tick, and
    // the third needs Tick enabled. Each click therefore has to be judged when its turn comes, not
    // when it arrives.
    for (const auto& [title, x] : {std::pair{"Dialog", 20}, {"Sample", 20}, {"Sample", 110}}) {
      swift.use(swift.find(title));
      swift.click(x, 22);
    }
    return clicked = true;
  });
  ASSERT_TRUE(hears(2));
  EXPECT_THAT(heard, ElementsAre("10", "11"));
}

TEST_F(ShownForm, PaintsResizesAndAsksBeforeClosing) {
  int painted = 0, asked = 0;
  form.on_paint = [&](int id) { ++painted, form.show_picture(id, {2, 1, {255, 0, 0, 255, 255, 0, 0, 255}}); };
  form.on_close = [&] { return ++asked > 1; };
  // Five requests before the loop turns are merged into one painting.
  for (int i = 0; i < 5; ++i) form.repaint(view);
  // Fitted to the canvas, the 2 by 1 picture is 200 wide and 100 high and covers y from 94 to 194.
  // So y = 144 is red, and y = 50 lies in the black above it.
  EXPECT_TRUE(hand.until([&] { return hand.pixel(300, 144) == 0xFF0000; }));
  EXPECT_EQ(hand.pixel(300, 50), 0u);
  EXPECT_EQ(painted, 1);
  hand.resize(640, 480);
  EXPECT_TRUE(hand.until([&] { return form.setup().w == 640; }));
  hand.close();
  ASSERT_TRUE(hand.until([&] { return asked == 1; }));
  EXPECT_TRUE(form.shown());
  hand.close();
  ASSERT_TRUE(hand.until([&] { return !form.shown(); }));
  const Picture picture = form.print();
  // Has to hold before the next line, whose index counts rows of 640 pixels with 4 bytes each.
  ASSERT_EQ(picture.w, 640);
  EXPECT_THAT(std::span(picture.rgba).subspan(4 * (144 * 640 + 300), 4), ElementsAre(255, 0, 0, 255));
}

TEST_F(ShownForm, ADockedFormTakesPressesAndLeavesTheKeys) {
  Sample panel;
  // Within a parent the place counts from the parent's corner, while frame gives it on the screen.
  // Docking again moves the form, and a parent of 0 sets it free.
  panel.form.dock(form.native(), {250, 250, 200, 100});
  ASSERT_TRUE(panel.form.show());
  EXPECT_EQ(panel.form.frame(), (Rect{form.frame().x + 250, form.frame().y + 250, 200, 100}));
  panel.form.dock(form.native(), {200, 200, 220, 120});
  EXPECT_EQ(panel.form.frame(), (Rect{form.frame().x + 200, form.frame().y + 200, 220, 120}));
  // With the panel at (200, 200) this is its own point (20, 20), the Go button. The form below
  // must hear nothing.
  hand.click(220, 220);
  ASSERT_TRUE(hand.until([&] { return !panel.heard.empty(); }));
  EXPECT_THAT(panel.heard, ElementsAre("10 clicked"));
  EXPECT_TRUE(heard.empty());
  panel.form.dock(0, {20, 30, 500, 400});
  EXPECT_EQ(panel.form.frame(), (Rect{20, 30, 500, 400}));
}

TEST_F(ShownForm, TheChooserTakesATypedPathAndTimersWaitForIt) {
  test::TemporaryFolder folder;
  std::filesystem::create_directory(folder / "x.krymap");
  bool fired = false;
  form.every(0, [&] { return fired = true; });
  // open_folder does not return until the choice is made, so a second thread with its own hand
  // does the typing. Declared after the folder, it is joined before the folder goes away.
  std::jthread user{[&] {
    test::Hand other{test::display_of_this_process().name()};
    other.await("Choose");
    other.type((folder / "none").string());
    other.key("Return");  // it stays open, and asks nothing
    // Selects the refused path so that the next one replaces it.
    other.key("Control_L+a");
    other.type((folder / "x.krymap/").string());
    other.key("Return");
  }};
  // The slash typed at the end is not part of the answer.
  EXPECT_EQ(open_folder(&form, "Choose"), folder / "x.krymap");
  EXPECT_FALSE(fired);
}

TEST_F(ShownForm, TheChooserOfANewFileRefusesOneThatIsThere) {
  test::TemporaryFolder folder;
  std::ofstream{folder / "old.png"};
  std::jthread user{[&] {
    test::Hand other{test::display_of_this_process().name()};
    other.await("Save");
    // This one exists, so the chooser has to stay open until a new name is typed.
    other.type((folder / "old.png").string());
    other.key("Return");  // it stays open, and asks nothing
    other.key("Control_L+a");
    other.type((folder / "new.png").string());
    other.key("Return");
  }};
  EXPECT_EQ(save_file(&form, "Save", {"PNG image", "*.png"}, "a.png"), folder / "new.png");
}

TEST(DetachedProgram, GetsItsWordsAsTheyAreAndLeavesNoChild) {
  test::TemporaryFolder folder;
  int error = 0;
  EXPECT_EQ(start_detached(folder / "none", {}, {}, error), 0);
  EXPECT_EQ(error, ENOENT);
  const int process =
      start_detached("/bin/sh", {"-c", "printf %s \"$0$X\" >a; mv a b", "a \"b\" & $c"}, folder.path(), error, {"X=!"});
  ASSERT_GT(process, 0);
  // The process is not a child of this one, so there is nothing to wait for and its end is seen
  // only by b appearing.
  EXPECT_EQ(waitpid(process, nullptr, WNOHANG), -1);
  for (int turn = 0; turn < 6000 && !std::filesystem::exists(folder / "b"); ++turn) wait(10);
  const auto bytes = test::read_file(folder / "b");
  EXPECT_EQ(std::string(bytes.begin(), bytes.end()), "a \"b\" & $c!");
}

}  // namespace
}  // namespace zq::platform::forms
