// The editor's window: hidden and worked through its form, and as the real program under real events.
#include <signal.h>

#include <chrono>
#include <set>

#include "editor/document/map-import.h"
#include "editor/editor-test.h"
#include "editor/playtest.h"
#include "editor/window/app.h"
#include "platform/forms/loop.h"
#include "support/command.h"
#include "support/hand.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace kry::editor {
namespace {

using forms::Pointer;
using testing::HasSubstr;

// A press or a stroke goes through the window as a user's would, and the results are read from the
// document behind it. Questions are answered from one queue for the whole process.
struct EditorWindow : testing::Test {
  test::TemporaryFolder home;
  std::unique_ptr<App> app;

  // The data folder and the missing display must be in place before the App is made.
  EditorWindow() {
    setenv("XDG_DATA_HOME", home.path().c_str(), 1);
    unsetenv("DISPLAY");
    start();
  }
  // The queue outlives the test, so an answer left over would otherwise go to the next one.
  ~EditorWindow() override { forms::scripted_answers().clear(); }

  void start() {
    // The new App is made before the assignment destroys the old one, and is initialized only
    // after that. Calling start again therefore acts as the next run of the editor.
    app = std::make_unique<App>();
    app->initialize();
    settle();
  }
  // Keeps the window's events going until no work is left. A failure here ends only this function,
  // not the test that called it.
  void settle() {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes{10};
    while (!app->settled() && std::chrono::steady_clock::now() < deadline) forms::wait(10);
    ASSERT_TRUE(app->settled());
  }
  // The answers are given in the order of the questions. Any that remain mean that an expected
  // question was not asked, which fails the test.
  void press(int control, std::deque<std::string> answers = {}) {
    forms::scripted_answers() = std::move(answers);
    ASSERT_TRUE(app->window.click(control));
    settle();
    EXPECT_TRUE(forms::scripted_answers().empty());
  }
  void type(const std::string& key, const std::string& text) { app->window.type(app->fields.at(key), text); }
  // On a new map of 128 by 128 cells this place in the preview is cell 64, 64, where later tests
  // look for the height.
  void point(Pointer kind) { app->window.point(id::preview, {kind, 460, 390}); }
  Document& document() { return app->controller.document; }
};

TEST_F(EditorWindow, ALaterDraftDoesNotUndoEarlierEdits) {
  // The name is only a draft until something applies it, here the validation.
  type("name", "Dunes");
  press(id::validate, {"ok"});
  EXPECT_EQ(forms::last_scripted_question(), "No structural issues found.");
  app->window.choose(id::tool_list, native::place_unit);
  point(Pointer::left_down);
  point(Pointer::left_up);
  app->window.click(id::cancel_work);
  settle();
  // The unit is in the document but was not in the drafts typed before it. Applying the briefing
  // must not bring back an older source without the unit.
  app->window.type(id::briefing_edit, "Go");
  press(id::apply_edits);
  EXPECT_EQ(app->window.setup().title, "Dunes | Map and Mission Editor");
  // The two commanders of a new map and the unit that was placed.
  EXPECT_EQ(document().schema(0).child("units").children.size(), 3u);
}

TEST_F(EditorWindow, BadNumbersAreToldAndChangeNothing) {
  // Neither a trailing letter nor a plus sign is taken for a number. -16 is a number, and is
  // refused only as a size.
  for (const auto& [width, text] : {std::pair{"12x", "Enter a whole number"},
                                    {"+16", "Enter a whole number"},
                                    {"33", "Map dimensions must be even"},
                                    {"-16", "Map dimensions must be even"}}) {
    type("width", width);
    press(id::new_map, {"ok"});
    EXPECT_THAT(forms::last_scripted_question(), HasSubstr(text));
    EXPECT_TRUE(document().map.width == 128 && !document().dirty());
  }
}

TEST_F(EditorWindow, QuickStrokesAllArrive) {
  const auto paint = [&](int strokes) {
    // No settling between the strokes, so they come faster than the preview can follow.
    for (int i = 0; i < strokes; ++i) point(Pointer::left_down), point(Pointer::left_up);
  };
  const auto height = [&] { return document().map.attributes[64 * 128 + 64].height; };
  const int before = height();
  paint(1);
  const int step = height() - before;
  // With a step of 0 the comparisons below would hold without any stroke arriving.
  ASSERT_GT(step, 0);
  paint(49);
  // Checked before settling: the document has all strokes at once, and only the preview is brought
  // up to date later.
  EXPECT_EQ(height(), before + 50 * step);
  settle();
  EXPECT_EQ(app->terrain_preview.terrain.heights[64 * 128 + 64], height());

  // Those made while a job runs come right after it.
  forms::scripted_answers() = {home.path()};
  // Clicked directly, since press would wait for the end of the job, and the strokes must come
  // while it runs.
  app->window.click(id::save);
  EXPECT_TRUE(app->busy);
  paint(3);
  settle();
  while (height() == before + 50 * step) forms::wait(10);
  EXPECT_EQ(height(), before + 53 * step);
}

// Undo ends the stroke that is under way. If the later movement still painted, the terrain would
// differ from the one before.
TEST_F(EditorWindow, AStrokeThatIsUndoneUnderWayEndsThere) {
  const auto before = document().terrain_bytes();
  point(Pointer::left_down);
  app->window.click(id::undo);
  app->window.point(id::preview, {Pointer::move, 660, 390});
  point(Pointer::left_up);
  settle();
  EXPECT_EQ(document().terrain_bytes(), before);
}

TEST_F(EditorWindow, AQuickStrokeLeavesNoGaps) {
  // A single cell per dab, so that a wide brush does not cover the gaps.
  type("radius", "0");
  point(Pointer::left_down);
  app->window.point(id::preview, {Pointer::move, 660, 390});
  app->window.point(id::preview, {Pointer::move, 660, 190});
  app->window.point(id::preview, {Pointer::move, 3000, 190});  // beside the map
  // This part runs wholly beside the map. Were it drawn along the border, more than two cells of
  // the last column would be raised.
  app->window.point(id::preview, {Pointer::move, 3000, 390});
  app->window.point(id::preview, {Pointer::move, 660, 390});
  point(Pointer::left_up);
  settle();
  const auto& map = document().map;
  std::set<unsigned> columns, rows;
  unsigned at_edge = 0;
  for (unsigned cell = 0; cell < map.attributes.size(); ++cell) {
    // A new map is 32 high everywhere, so whatever is higher was painted.
    if (map.attributes[cell].height <= 32) continue;
    columns.insert(cell % map.width), rows.insert(cell / map.width);
    at_edge += cell % map.width == map.width - 1;
  }
  for (const auto& places : {columns, rows}) {
    ASSERT_GT(places.size(), 10u);
    // The sets hold each number once, so they are without gaps just when the span equals the size:
    // 5, 6, 7 gives 7 - 5 + 1 = 3.
    EXPECT_EQ(*places.rbegin() - *places.begin() + 1, places.size());
  }
  EXPECT_EQ(at_edge, 2u);  // where it left the map, and where it came in again
}

TEST_F(EditorWindow, AQuickStrokeAcrossACornerOfTheMapPaintsThere) {
  // The movement cuts off the upper left corner of the map in one long step, so the cells in
  // between must be worked out from the line.
  const auto cross_corner = [&] {
    app->window.point(id::preview, {Pointer::left_down, 95, 150});
    app->window.point(id::preview, {Pointer::move, 175, 70});
    app->window.point(id::preview, {Pointer::left_up, 175, 70});
    settle();
  };
  type("radius", "0");
  cross_corner();
  const auto& map = document().map;
  std::set<unsigned> columns, rows;
  for (unsigned cell = 0; cell < map.attributes.size(); ++cell) {
    if (map.attributes[cell].height > 32) columns.insert(cell % map.width), rows.insert(cell / map.width);
  }
  for (const auto& places : {columns, rows}) {
    ASSERT_GT(places.size(), 5u);
    EXPECT_EQ(*places.begin(), 0u);
    // Beginning at 0 and ending at size - 1 means that no column or row is left out on the way.
    EXPECT_EQ(*places.rbegin() + 1, places.size());
  }

  app->window.choose(id::tool_list, native::place_unit);
  const auto units = [&] { return document().schema(0).child("units").children.size(); };
  const std::size_t before = units();
  // With the unit tool the same movement sets nothing, although the line between its ends crosses
  // the map.
  cross_corner();
  EXPECT_EQ(units(), before);
}

// A stroke and a save both apply the draft first, so one unusable field must stop either of them
// with its own message.
TEST_F(EditorWindow, AFieldThatCannotBeUsedStopsAllWorkAndStaysAsItIs) {
  const auto before = document().terrain_bytes();
  for (const auto& [key, text, refusal] :
       {std::tuple{"id", "a b", "Invalid map ID"},
        {"water", "", "Enter a whole number in each numeric field"},
        {"description", "Hold; then go", "A text field contains a reserved TDF delimiter"}}) {
    // Put back at the end of the turn, so that only one field is wrong at a time.
    const std::string usable = app->read(key);
    type(key, text);
    forms::scripted_answers() = {"ok"};
    point(Pointer::left_down);
    point(Pointer::left_up);
    settle();
    EXPECT_EQ(forms::last_scripted_question(), refusal);
    // The only question is the message itself. No folder is asked for, so the save has not begun.
    press(id::save, {"ok"});
    EXPECT_TRUE(app->draft_changed && app->read(key) == text && document().terrain_bytes() == before);
    type(key, usable);
  }
  press(id::save, {home.path()});
  EXPECT_FALSE(app->draft_changed || document().dirty());
}

TEST_F(EditorWindow, UnsavedWorkIsOfferedAgainButNotSavedInsideAStroke) {
  // A finished stroke, so that there is unsaved work and only the second, open stroke can keep the
  // copy from being made.
  point(Pointer::left_down);
  point(Pointer::left_up);
  settle();
  point(Pointer::left_down);
  app->autosave();
  EXPECT_FALSE(app->busy);
  point(Pointer::left_up);
  settle();
  // Water and briefing can be used; the metal, the identifier and the source cannot. The copy must
  // keep the good ones in spite of the others.
  type("water", "9");
  type("humanmetal", "x");
  type("id", "a b");
  app->window.type(id::briefing_edit, "Hold");
  app->window.type(id::source_edit, "[GlobalHeader");
  app->autosave();
  EXPECT_FALSE(app->busy);
  // Making the copy must not lock the window. Only the two controls named here may be disabled.
  for (const forms::Control& control : app->window.controls())
    EXPECT_TRUE(control.enabled || control.id == id::cancel_work || control.id == app->fields.at("surface"))
        << control.id;
  // The drafts go into the copy alone; the document itself still has its old water level.
  EXPECT_TRUE(app->draft_changed && document().map.sea_level == 0);

  forms::scripted_answers() = {"yes"};
  start();
  EXPECT_EQ(document().map.sea_level, 9u);
  EXPECT_EQ(document().briefing, "Hold");
  EXPECT_EQ(document().map_id, "untitled");
  // Both strokes are in the copy, each of them having raised the ground by 2 from 32.
  EXPECT_EQ(document().map.attributes[64 * 128 + 64].height, 36);
  press(id::undo);
  // The recovered work counts as unsaved and has no place of its own yet, so a save must ask for a
  // folder and cannot go to that of the copy.
  EXPECT_TRUE(document().dirty() && document().path.empty() && app->controller.catalog);
  press(id::save, {home.path()});
  // Once the work is saved for good, there is nothing left to offer.
  EXPECT_FALSE(fs::exists(app->recovery_path));
}

TEST_F(EditorWindow, TwoThatAreOpenAtOnceKeepTheirUnsavedWorkApart) {
  // Moving it out leaves app empty, so start does not destroy the first window and both are open
  // together.
  std::unique_ptr<App> first = std::move(app);
  first->window.type(first->fields.at("water"), "8");
  first->autosave();
  // Waits for the copy of the first window, as settle looks only at the one in app.
  first->finish_recovery_copy();
  start();
  type("water", "9");
  app->autosave();
  const fs::path copy = app->recovery_path;
  EXPECT_NE(copy, first->recovery_path);

  first.reset();
  forms::scripted_answers() = {"yes"};  // to the next, as if both had been killed
  start();
  EXPECT_EQ(app->recovery_path, copy);
  // Two copies were left, and the one made later, with 9 and not 8, is offered.
  EXPECT_EQ(document().map.sea_level, 9u);
}

TEST_F(EditorWindow, ADifficultyThatIsGoneIsNoLongerWorkedOn) {
  // The typed source leaves only one of the schemas that a new map has, and it has no units. It is
  // still a draft when the stroke begins, which must apply it first.
  app->window.type(id::source_edit, "[GlobalHeader] { [Schema 0] { Type=Network 1; } }");
  app->window.choose(id::tool_list, native::place_unit);
  point(Pointer::left_down);
  point(Pointer::left_up);
  EXPECT_THAT(app->window.at(id::schema_list).items, testing::ElementsAre("0: Network 1"));
  // The stroke must not bring back a schema that the source has dropped.
  EXPECT_EQ(document().header().children.size(), 1u);
  // Only the unit just placed, as the commanders went with the old source.
  EXPECT_EQ(document().schema(0).child("units").children.size(), 1u);
}

TEST_F(EditorWindow, TheMapChosenBeforeASaveIsTheOneImported) {
  type("name", "Unsaved");
  app->window.choose(id::installed_map_list, 3);
  // The first answer agrees to save the unsaved work, the second names the folder. The choice in
  // the list has to last through that save.
  press(id::import_installed, {"yes", home.path()});
  EXPECT_TRUE(document().sources.at(0).ends_with(':' + app->controller.catalog->map_files[3]));
  EXPECT_EQ(Document::open(home / "untitled.krymap").header().get("MissionName"), "Unsaved");

  app->window.choose(id::installed_map_list, 2);
  press(id::import_installed, {"yes", "/proc", "ok"});  // nothing can be saved there, so nothing is imported
  app->window.choose(id::installed_map_list, 1);
  // The question comes again, so the failed save left the work marked as unsaved. This time it is
  // given up, and map 1 is imported.
  press(id::import_installed, {"no"});
  EXPECT_TRUE(document().sources.at(0).ends_with(':' + app->controller.catalog->map_files[1]));
}

TEST_F(EditorWindow, APlaytestPlaysTheSchemaThatIsShownAtAnyDifficulty) {
  app->window.choose(id::schema_list, 1);
  app->window.choose(id::tool_list, native::place_unit);
  point(Pointer::left_down);
  point(Pointer::left_up);
  settle();
  // Ends at once without doing anything, so that here only the package is made.
  app->game_executable = "/bin/true";
  press(id::playtest);
  // The document keeps its own schemas; the one that is shown is put in place of others only in
  // the copy for the game.
  EXPECT_EQ(document().schema(0).child("units").children.size(), 2u);

  const fs::path package = app->recovery_path.parent_path() / "Playtest.krymap";
  EXPECT_EQ(Document::open(package).schema(2).get("Type"), "Hard");
  EXPECT_EQ(Document::open(package).schema(3).find("units"), nullptr);
  auto words = native::playtest_arguments(app->game_data, package, "untitled");
  // The real game now runs that package for one tick. Its 3 units are the two commanders and the
  // one placed in schema 1; schema 0 of the document would give 2.
  words.insert(words.begin(), {"HalveksBrunmark", "--headless-check", "--match-ticks", "1"});
  test::StartedProgram game{words, home.path()};
  game.finish();
  EXPECT_THAT(game.output(), HasSubstr("with 3 placed units"));
}

TEST(EditorPlaytest, AMapForSkirmishesBeginsWithItsCommanders) {
  Document map = Document::create(32, 32);
  Node& header = map.header();
  // The braces copy the schema before the old children are replaced, so the pointer into them is
  // still good when it is read.
  header.children = {*map.find_schema(3)};
  header.children[0].name = "Schema 0";
  map.place_unit(0, "ARMFLASH", neutral_player, 64, 64);
  const Document copy = native::playtest_copy(map, 0);
  const Node* units = copy.find_schema(0)->find("units");
  // The unit placed above and a commander for each of the two starts.
  ASSERT_TRUE(units && units->children.size() == 3);
  EXPECT_EQ(units->children[0].get("Player"), "2");  // a mission would leave out what is nobody's
  // The commander stands at the second start, which on a map of 32 cells is cell 24: 24 * 16 =
  // 384.
  EXPECT_EQ(units->children[2].get("UnitName") + units->children[2].get("XPos"), "CORCOM384");
  EXPECT_EQ(copy.find_schema(0)->get("Type"), "Easy");
}

// The bytes are those of Windows-1252, with one for each accented letter, while the window works
// in UTF-8. The texts are converted both ways.
TEST_F(EditorWindow, TextsInTheGamesCodePageAreShownAndKept) {
  Document old = Document::create(16, 16);
  old.header().set("MissionName", "D\xFCne");
  old.briefing = "caf\xE9";
  old.write_package(home / "old");
  press(id::open, {home / "old"});
  EXPECT_EQ(app->read("name"), "Düne");
  type("description", "Ödland");
  app->window.type(id::briefing_edit, app->window.text(id::briefing_edit) + " Ω");
  press(id::apply_edits);
  // The literal is divided because the letter d is a hexadecimal digit and would be read as part
  // of the escape before it.
  EXPECT_EQ(document().header().get("MissionName") + document().header().get("MissionDescription"),
            "D\xFCne\xD6"
            "dland");
  EXPECT_EQ(document().briefing, "caf\xE9 Ω");  // the game has no omega
}

TEST_F(EditorWindow, AccentedLettersOfANewMapAreWrittenAsTheGameReadsThem) {
  type("name", "Café");
  app->window.type(id::briefing_edit, "Über die Dünen");
  press(id::save, {home.path()});
  // The document may hold the text in another form; what counts is the single byte E9 in the file
  // that the game reads.
  EXPECT_THAT(read_text(home / "untitled.krymap/maps/untitled.ota"), HasSubstr("MissionName=Caf\xE9;"));
  EXPECT_EQ(read_text(home / "untitled.krymap/camps/briefs/untitled.txt"),
            "\xDC"
            "ber die D\xFCnen");
  // After the save the field must still show the letter and not the byte that was written.
  EXPECT_EQ(app->read("name"), "Café");
}

// The editor makes a small campaign, and the real game then plays it: what the editor calls a
// victory or a defeat must end as one.
TEST(EditorProgram, ItsSelfTestMakesMissionsThatEndAsTold) {
  test::TemporaryFolder home;
  for (const std::string outcome : {"victory", "defeat"}) {
    const fs::path work = home / outcome;
    test::StartedProgram editor{{"kry-editor", "--self-test", work, outcome}, home.path()};
    ASSERT_EQ(editor.finish(), 0) << editor.output();
    EXPECT_EQ(editor.output(), "editor_" + outcome + '\n');
    EXPECT_EQ(std::distance(fs::directory_iterator{work}, {}), 4);
    test::StartedProgram game{{"HalveksBrunmark", "--headless-check", "--game-dir", test::program_folder() / "Content",
                               "--content-overlay", work / "Exports" / ("editor_" + outcome + ".krymap"), "--campaign",
                               "editor_" + outcome, "--mission", "0", "--match-ticks", "600"},
                              home.path()};
    game.finish();
    // The pattern stays within one line, so the word must stand on the same line as the outcome.
    EXPECT_THAT(game.output(), testing::ContainsRegex("outcome[^\n]*" + outcome));
    // The folder is in use now, and a second run must fail instead of writing into it again.
    EXPECT_EQ(test::StartedProgram({"kry-editor", "--self-test", work, outcome}, home.path()).finish(), 1);
  }
}

// The real program on a display of its own.
struct EditorOnDisplay : testing::Test {
  test::TemporaryFolder home;
  test::VirtualDisplay display;
  // Needs the display's name and so comes after it. The members go in reverse order: first the
  // program, then the hand, then the display.
  test::Hand hand{display.name()};
  std::optional<test::StartedProgram> editor;

  void start() {
    editor.emplace(
        std::vector<std::string>{"kry-editor"}, home.path(),
        std::vector<std::string>{"DISPLAY=" + display.name(), "KRY_RENDERER=classic", "SDL_AUDIODRIVER=dummy"});
    hand.await(program_title);
  }

  // A click during a job is lost, so it is repeated, but not so soon that a slow program finds many of them waiting.
  void press_until(int control, const std::string& title) {
    const auto main = hand.await(program_title);
    // The earliest time there is, so the first click is made without delay.
    std::chrono::steady_clock::time_point next_click{};
    ASSERT_TRUE(hand.until([&] {
      // Looked for before clicking, so that no further click is made once the window is there.
      if (hand.find(title)) return true;
      if (std::chrono::steady_clock::now() < next_click) return false;
      hand.use(main);
      // The buttons lie 83 pixels apart in the order of their numbers: the second after new_map is
      // at 46 + 166 = 212.
      hand.click(46 + 83 * (control - id::new_map), 20);
      next_click = std::chrono::steady_clock::now() + std::chrono::seconds{2};
      return false;
    }));
    hand.await(title);
  }

  void answer(const std::string& title, const std::string& text) {
    hand.type(text);
    hand.key("Return");
    // Waits until the question is gone, so that the next input does not end up in it.
    ASSERT_TRUE(hand.until([&] { return !hand.find(title); }));
  }

  // All jobs before it have ended.
  void validate() {
    press_until(id::validate, "Project validation");
    answer("Project validation", "");
    hand.await(program_title);
  }
};

TEST_F(EditorOnDisplay, AHillIsRaisedSavedAndOpenedAgain) {
  start();
  // The first validation shows that the editor has finished loading, and the second that the
  // stroke is done.
  validate();
  hand.drag(460, 460, 490, 460);
  validate();
  hand.click(1040, 52);
  // This click reaches the field with the mission's name. Its whole text is selected and replaced,
  // as the title after reopening shows.
  hand.click(1200, 194);
  hand.key("Control_L+a");
  hand.type("Hill");
  press_until(id::save, "parent folder");
  answer("parent folder", home.path());
  validate();
  // Everything is saved, so the window closes without a question and the program ends with 0.
  hand.close();
  ASSERT_EQ(editor->finish(), 0) << editor->output();
  const Document saved = Document::open(home / "untitled.krymap");
  // Two cells in the row that the drag followed, some way apart, so the hill must extend along the
  // stroke.
  for (const int x : {61, 66}) EXPECT_GT(saved.map.attributes[64 * 128 + x].height, 32) << x;

  start();
  press_until(id::open, ".krymap project");
  answer(".krymap project", home / "untitled.krymap/");
  hand.await("Hill | ");
  fs::create_directory(home / "again");
  press_until(id::save_as, "parent folder");
  answer("parent folder", home / "again");
  validate();
  // Opening and saving again must change nothing, so these files are the same byte for byte in
  // both projects.
  for (const char* file : {"maps/untitled.tnt", "manifest.tdf", "camps/untitled.tdf"}) {
    EXPECT_EQ(read_text(home / "again/untitled.krymap" / file), read_text(home / "untitled.krymap" / file)) << file;
  }
}

}  // namespace
}  // namespace kry::editor
