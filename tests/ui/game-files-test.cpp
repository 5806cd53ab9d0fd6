/*
 * Puts a Model through the screen for game files and checks what is offered, what is said and
 * which Request comes back. The model holds the state, lay_out turns it into a ScreenLayout, and
 * press_down, press_up and press_key work from that layout. A layout does not follow the model by
 * itself, so a changed model needs another lay_out before controls or texts are looked at; show,
 * click and press see to that. While a sheet is open, its items are the ones that count.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "ui/game-files/contents.h"
#include "ui/game-files/screen-input.h"
#include "ui/game-files/texts.h"

using namespace zq;
using namespace zq::ui::game_files;

namespace {

// The screen in the hands of a player. Letters are half as wide as the text is high.
struct GameFiles : testing::Test {
  Model model;
  Interaction interaction;
  Viewport viewport{1280, 800};
  ScreenLayout layout;
  const TextMeasure measure{
      [](std::string_view text, i32 size, bool) { return static_cast<i32>(text.size()) * size / 2; },
      [](i32 size, bool) { return size * 5 / 4; }};

  GameFiles() {
    model.can_pick_folders = model.can_copy_by_hand = model.offer_demo = true;
    model.embedded = true;  // without a language button
    model.free_bytes = 5'000'000'000;
    model.location = "/card/Brunmark";
    // The place of a part in this list is also the index of its controls: 2 is the music and 3 the
    // mod.
    model.parts = {{.kind = PartKind::game_archives, .bytes = 300'000'000},
                   {.kind = PartKind::update, .state = PartState::missing},
                   {.kind = PartKind::music, .bytes = 600'000'000, .count = 16, .optional = true},
                   {.kind = PartKind::mod,
                    .name = "Winter",
                    .state = PartState::refused,
                    .removable = true,
                    .problems = {"no name"}}};
  }

  void lay_out() { layout = ui::game_files::lay_out(model, viewport, measure); }
  void show(Step step) {
    model.step = step;
    lay_out();
  }
  // Looks only among the items that are open now and throws if the control is not there. The
  // reference must not be kept over the next lay_out, which replaces the layout.
  const Item& item(ControlKind kind, u16 index = 0) const {
    const auto items = open_items(layout.sheet);
    const auto found = std::ranges::find(items, Control{kind, index}, &Item::control);
    if (found == items.end()) throw std::runtime_error("no such control");
    return *found;
  }
  std::vector<ControlKind> controls() const {
    std::vector<ControlKind> kinds;
    for (const Control control : layout.focus_order) kinds.push_back(control.kind);
    return kinds;
  }
  std::string texts() const {
    std::string all;
    // Lines are joined with spaces, so that says also finds words that wrapping has spread over
    // two of them.
    for (const Item& one : open_items(layout.sheet)) {
      for (const std::string& line : one.lines) all += line + " ";
    }
    return all;
  }
  bool says(std::string_view words) const { return texts().find(words) != std::string::npos; }

  // Names the control directly instead of asking hit_test, so a test can also try one that is
  // disabled or lies under a sheet and show that nothing comes of it.
  Request click(ControlKind kind, u16 index = 0) {
    press_down(interaction, layout, {kind, index});
    const Outcome outcome = press_up(model, interaction, layout, {kind, index});
    lay_out();
    return outcome.request;
  }
  Request press(Key key) {
    const Outcome outcome = press_key(model, interaction, layout, key);
    lay_out();
    return outcome.request;
  }
};

using Kind = ControlKind;

}  // namespace

TEST_F(GameFiles, EachStepOffersWhatCanBeDone) {
  model.nested_folders = {"Games/Brunmark", "Old"};
  // The controls stand in focus order. The two nested folders give a button each; only the music
  // is optional and can be toggled, and only the mod is removable and has problems to show.
  const std::pair<Step, std::vector<Kind>> steps[] = {
      {Step::first_run, {Kind::choose_folder, Kind::copied_it, Kind::choose_installer}},
      {Step::looking, {Kind::cancel_looking}},
      {Step::nested_offer, {Kind::use_nested, Kind::use_nested, Kind::choose_folder}},
      {Step::already_there, {Kind::check_it, Kind::choose_folder}},
      {Step::ready_to_copy, {Kind::toggle_part, Kind::mod_details, Kind::choose_folder, Kind::copy}},
      {Step::copying, {Kind::stop_copy}},
      {Step::checking, {}},
      {Step::ready_to_play, {Kind::go_back}},
      {Step::problem, {Kind::choose_folder, Kind::go_back}},
      {Step::manage,
       {Kind::check_again, Kind::add_files, Kind::remove_part, Kind::replace_files, Kind::remove_all,
        Kind::done_manage}}};
  // The last window has insets, and no item may reach into those at the left and right.
  for (const Viewport& window : {Viewport{1280, 800}, Viewport{640, 400}, Viewport{2400, 1080, 3, 90, 0, 90, 0}}) {
    viewport = window;
    for (const auto& [step, expected] : steps) {
      show(step);
      EXPECT_EQ(controls(), expected) << "step " << static_cast<int>(step) << " in " << window.width;
      for (const Item& one : layout.sheet.items) {
        EXPECT_GE(one.rect.x, window.inset_left) << "step " << static_cast<int>(step) << ": " << texts();
        EXPECT_LE(one.rect.x + one.rect.width, window.width - window.inset_right)
            << "step " << static_cast<int>(step) << ": " << texts();
      }
    }
  }
}

TEST_F(GameFiles, WaysToAddFilesStandSideBySideWhereThereIsRoom) {
  show(Step::first_run);
  EXPECT_EQ(item(Kind::choose_folder).rect.y, item(Kind::choose_installer).rect.y);
  EXPECT_TRUE(says("5 GB free on this device."));
  // Too narrow for a row: equal x now shows a column, as equal y showed a row before.
  viewport = {700, 900};
  lay_out();
  EXPECT_EQ(item(Kind::choose_folder).rect.x, item(Kind::choose_installer).rect.x);

  model.can_pick_folders = false;
  lay_out();
  EXPECT_EQ(controls(), std::vector{Kind::copied_it});
  EXPECT_EQ(item(Kind::copied_it).role, ItemRole::primary_button);
}

TEST_F(GameFiles, PartsAreChosenBeforeTheyAreCopied) {
  model.left_out = {{"setup.exe", 9000, LeftOutReason::program}, {"readme.txt", 500, LeftOutReason::document}};
  model.left_out_bytes = 9500;
  // Sizes count in thousands, and the plan states this sum, not the 900 MB that its parts add up
  // to.
  model.source_bytes = 912'345'678;
  show(Step::ready_to_copy);
  EXPECT_TRUE(says("Copies 912 MB."));
  EXPECT_TRUE(says("16 tracks · optional"));
  EXPECT_TRUE(says("Recommended: shared games")) << "an update that is missing";
  EXPECT_EQ(click(Kind::toggle_part, 2), Request::handled);
  EXPECT_FALSE(model.parts[2].included);
  EXPECT_FALSE(item(Kind::toggle_part, 2).on);
  EXPECT_EQ(click(Kind::toggle_part, 0), Request::none) << "the game can't do without its archives";

  EXPECT_EQ(click(Kind::left_out_details), Request::handled);
  EXPECT_TRUE(says("setup.exe") && says("Windows program or shortcut"));
  EXPECT_EQ(press(Key::back), Request::handled);
  click(Kind::mod_details, 3);
  EXPECT_TRUE(says("no name"));
  EXPECT_EQ(press(Key::activate), Request::handled) << "OK";
  EXPECT_EQ(model.sheet, Sheet::none);
  EXPECT_EQ(click(Kind::copy), Request::start_copy);

  model.short_of_space = true;
  model.fit_parts = {PartKind::music, PartKind::movies};
  lay_out();
  EXPECT_TRUE(says("Turning off Music or Movies would make them fit."));
  EXPECT_EQ(click(Kind::copy), Request::none);
  EXPECT_EQ(click(Kind::check_space), Request::recheck_space);

  model.short_of_space = false;
  // Now copy opens a sheet that asks first. The button beneath has no effect until the question is
  // answered, and answer 0 is what starts the copy.
  model.replaces_game_files = true;
  lay_out();
  EXPECT_EQ(click(Kind::copy), Request::handled) << "a question comes first";
  EXPECT_EQ(click(Kind::copy), Request::none) << "under the sheet";
  EXPECT_EQ(click(Kind::sheet_action, 0), Request::start_copy);
}

TEST_F(GameFiles, TheCopyShowsHowFarItIsAndIsNotStoppedUnasked) {
  model.total_bytes = 1'000'000'000;
  // A quarter of the total, so the fill is a quarter of the track, give or take a pixel of
  // rounding.
  model.done_bytes = 250'000'000;
  model.seconds_left = 300;
  show(Step::copying);
  EXPECT_TRUE(says("250 MB of 1 GB") && says("about 5 minutes left"));
  const auto bar = [this](ItemRole role) { return std::ranges::find(layout.sheet.items, role, &Item::role)->rect; };
  EXPECT_NEAR(bar(ItemRole::progress_fill).width, bar(ItemRole::progress_track).width / 4, 1);

  const std::pair<u16, Request> answers[] = {
      {0, Request::stop_keep}, {1, Request::stop_discard}, {2, Request::handled}};
  for (const auto& [answer, request] : answers) {
    // During a copy, back asks instead of stopping. Each answer closes the sheet, so it has to be
    // opened anew for the next one.
    press(Key::back);
    ASSERT_EQ(model.sheet, Sheet::stop_copying);
    EXPECT_EQ(click(Kind::sheet_action, answer), request);
    EXPECT_EQ(model.sheet, Sheet::none);
  }
}

TEST_F(GameFiles, ProblemsSayWhatToDo) {
  const std::tuple<Problem, std::string, std::vector<Request>> problems[] = {
      {Problem::not_a_game, "Choose the folder that holds brunma1.hpi.", {Request::pick_folder, Request::back}},
      {Problem::cannot_play,
       "missing brunma1.hpi",
       {Request::pick_folder, Request::pick_folder, Request::discard_copy}},
      {Problem::short_space, "has 5 GB free", {Request::recheck_space, Request::show_plan}},
      {Problem::source_unreadable, "could not read a file: gone", {Request::continue_copy, Request::discard_copy}},
      {Problem::found_misnamed, "Use that folder?", {Request::adopt_copied, Request::back}}};
  model.problem_detail = "gone";
  for (const auto& [problem, words, requests] : problems) {
    model.problem = problem;
    show(Step::problem);
    EXPECT_TRUE(says(words)) << texts();
    // Has to hold before the loop, which reads focus_order at each index. Every click lays out
    // again, and the controls must come out in the same order for the next one.
    ASSERT_EQ(layout.focus_order.size(), requests.size());
    for (u16 i = 0; i < requests.size(); ++i) {
      EXPECT_EQ(click(layout.focus_order[i].kind, layout.focus_order[i].index), requests[i]) << words;
    }
  }
}

TEST_F(GameFiles, ChangesOfInstalledFilesWaitForTheNextStart) {
  show(Step::manage);
  EXPECT_EQ(press(Key::back), Request::leave);
  click(Kind::remove_part, 3);
  ASSERT_EQ(model.sheet, Sheet::remove_part);
  // Calls press_up itself because click returns only the request, and here the index of the part,
  // 3, matters as much.
  const Outcome remove = press_up(model, interaction, layout, {Kind::sheet_action, 0});
  EXPECT_EQ(remove, (Outcome{Request::remove_part_later, 3}));

  // A waiting replacement disables the buttons that would change the files again, and offers
  // cancel_replacement.
  model.replacement_waiting = true;
  lay_out();
  EXPECT_TRUE(says("used from the next start"));
  for (const Kind kind : {Kind::add_files, Kind::replace_files, Kind::remove_all}) {
    EXPECT_FALSE(item(kind).enabled);
    EXPECT_EQ(click(kind), Request::none);
  }
  EXPECT_EQ(click(Kind::cancel_replacement), Request::cancel_waiting);
  // No longer leaves at once, as it did at the start of this test: a notice opens, and activating
  // its button leaves.
  press(Key::back);
  EXPECT_EQ(press(Key::activate), Request::leave) << "told that the changes wait";
}

TEST_F(GameFiles, KeysReachEverythingThatScrolls) {
  // Enough mods to make the list longer than its view, which the rest of the test depends on.
  for (int i = 0; i < 40; ++i) {
    model.parts.push_back({.kind = PartKind::mod, .name = "Mod " + std::to_string(i), .removable = true});
  }
  show(Step::manage);
  ASSERT_GT(layout.sheet.max_scroll, 0);
  // With nothing focused yet, previous goes to the last control.
  EXPECT_EQ(press(Key::previous), Request::handled);
  EXPECT_EQ(interaction.focus.kind, Kind::done_manage);
  EXPECT_EQ(model.scroll, 0) << "the buttons below the list stay in place";
  const std::size_t count = layout.focus_order.size();
  for (std::size_t i = 0; i < count; ++i) {
    press(Key::next);
    const Item& focused = item(interaction.focus.kind, interaction.focus.index);
    const ui::game_files::Rect& view = layout.sheet.scroll_view;
    // An empty clip marks an item outside the scrolled list, which need not lie in the view.
    if (focused.clip.height == 0) continue;
    EXPECT_GE(focused.rect.y, view.y);
    EXPECT_LE(focused.rect.y + focused.rect.height, view.y + view.height + 1);
  }
  // The round has led back to the last control, so this goes on to the first.
  press(Key::next);
  press(Key::page_down);
  const i32 scrolled = model.scroll;
  EXPECT_EQ(press(Key::page_up), Request::handled);
  EXPECT_LT(model.scroll, scrolled);
  // The amount is far beyond what an i32 holds and has to be limited to the top. Either the call
  // reports a change or the scroll is at 0 already; moving up from there gives an empty Outcome.
  EXPECT_FALSE(scroll(model, layout, -1e30f) == Outcome{} && model.scroll > 0);
  EXPECT_EQ(scroll(model, layout, -40), Outcome{}) << "at the top";
}

TEST_F(GameFiles, AControlIsUsedWhereThePressBeganAndEnded) {
  show(Step::already_there);
  const Control check{Kind::check_it}, other{Kind::choose_folder};
  const ui::game_files::Rect rect = item(check.kind).rect;
  EXPECT_EQ(hit_test(layout.sheet, {rect.x + 3, rect.y + 3}, 0), check);
  EXPECT_EQ(hit_test(layout.sheet, {rect.x + 3, rect.y - 9}, 0), Control{});
  // A reach of 22 covers the 9 above the edge; with 0 the point has to lie inside.
  EXPECT_EQ(hit_test(layout.sheet, {rect.x + 3, rect.y - 9}, 22), check) << "a near miss";
  EXPECT_EQ(press_down(interaction, layout, check).request, Request::handled);
  // The items learn of the press only through this call.
  mark_interaction(layout.sheet, interaction);
  EXPECT_TRUE(item(check.kind).pressed);
  // Letting go elsewhere ends the press without using either control. No press is left after it,
  // so the next release gives none.
  EXPECT_EQ(press_up(model, interaction, layout, other).request, Request::handled) << "only a new picture";
  EXPECT_EQ(press_up(model, interaction, layout, {}).request, Request::none);
}

TEST(GameFilesTexts, SizesAndTimesAreRoundedForPeople) {
  // Units are powers of 1000. 999'950 would round to 1000 KB and so moves on to 1 MB, precise
  // gives a second decimal, and 1.149 GB is rounded to 1.1.
  const std::tuple<u64, bool, std::string> sizes[] = {{1, false, "1 byte"},
                                                      {999, false, "999 bytes"},
                                                      {1234, false, "1.2 KB"},
                                                      {999'950, false, "1 MB"},
                                                      {1'234'567, true, "1.23 MB"},
                                                      {20'000'000, false, "20 MB"},
                                                      {1'149'000'000, false, "1.1 GB"}};
  for (const auto& [bytes, precise, text] : sizes) EXPECT_EQ(size_text(bytes, precise), text);
  // 100 seconds are 1.67 minutes and round to 2; 4000 are 1.11 hours and 7300 are 2.03, which give
  // one hour and two.
  const std::pair<u32, std::string> times[] = {{10, "a few seconds left"},
                                               {60, "about a minute left"},
                                               {100, "about 2 minutes left"},
                                               {4000, "about an hour left"},
                                               {7300, "about 2 hours left"}};
  for (const auto& [seconds, text] : times) EXPECT_EQ(time_left_text(seconds), text);
  PartsPresent parts{};
  for (const PartKind kind :
       {PartKind::game_archives, PartKind::update, PartKind::velmoran, PartKind::music, PartKind::movies}) {
    // The flags are indexed by the value of PartKind.
    parts[static_cast<std::size_t>(kind)] = true;
  }
  EXPECT_EQ(ready_text(parts, false), "Brunmark 3.1c with Velmoran, music and movies.");
  EXPECT_EQ(summary_text(parts, 3, false), "3.1c · Velmoran · music · movies · 3 mods");
  EXPECT_EQ(summary_text({}, 1, true), "The Brunmark demo (1997) · 1 mod");
  EXPECT_EQ(summary_text({}, 0, false), "No game files");
}
