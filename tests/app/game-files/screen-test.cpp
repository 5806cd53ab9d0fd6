// The game-files screen on the ways that its self-check doesn't take.
#include "app/files/game-files/screen/screen.h"

#include "../output-window.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/files/game-files/screen/time-left.h"
#include "app/files/game-files/sheet-pointer.h"
#include "app/files/game-files/staging/chunked-copy.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/settings-state.h"
#include "assets/store/asset-store.h"
#include "import-ground.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::game_files;
using namespace zq::ui::game_files;
using testing::ElementsAre;
using Kind = ControlKind;

namespace {

// One step of a scripted visit. It waits until the screen shows both this step and this sheet,
// runs the check in `before`, and then taps the control.
struct Move {
  Step step;
  Control control{};  // none: the window is closed
  std::function<void(const Model&)> before{};
  Sheet sheet = Sheet::none;
};

// Plays the screen in a hidden window with a scripted picker. The hooks stand in for the device,
// and what they record is checked after the visit.
struct GameFilesOnScreen : ImportGround {
  test::HiddenWindow shown{900, 900};
  std::deque<PickerAnswer> answers;  // when there are no more: the source
  std::vector<PickKind> picks;
  std::vector<std::string> released;

  GameFilesOnScreen() {
    hooks.capabilities = [] { return u8{7}; };
    hooks.game_folder = [this] { return paths.destination.string(); };
    hooks.free_space = [](const std::string&) { return u64{5'000'000'000}; };
    hooks.release_source = [this](const std::string& path) { released.push_back(path); };
    hooks.show_picker = [this](PickKind kind, const auto& answer) {
      picks.push_back(kind);
      if (answers.empty()) answers.push_back({{source}});
      // The answer comes from another thread, as a system picker may give it, but the join makes
      // sure it has arrived before the hook returns.
      std::thread{answer, answers.front()}.join();
      answers.pop_front();
    };
  }
  // The hooks are global and capture this fixture, so they have to be gone before it is.
  ~GameFilesOnScreen() override { set_game_files_hooks({}); }

  GameFilesResult play(bool manage, const std::vector<Move>& moves) {
    // Set here rather than in the constructor, so that changes a test makes to its hooks still
    // count.
    set_game_files_hooks(hooks);
    std::size_t next = 0;
    u32 waited = 0;
    const auto pass = [&](GameFilesScreen& screen) {
      const Model& model = screen.model();
      const bool due = next < moves.size() && model.step == moves[next].step && model.sheet == moves[next].sheet;
      // Passes without a due move are waited out. The limit of 60000 is for the whole visit, not
      // for each move; beyond it the screen is closed and the check of `next` below reports where
      // the script stopped.
      if (!due) return ++waited > 60'000 ? screen.request_quit() : void();
      // The index moves on before the tap, so the number in the failure message counts from 1.
      const Move& move = moves[next++];
      if (move.before) move.before(model);
      if (!move.control) return screen.request_quit();
      EXPECT_TRUE(screen.tap(move.control)) << "move " << next;
    };
    const GameFilesResult result = run_game_files_screen({.window = shown.window,
                                                          .renderer = shown.renderer,
                                                          .manage = manage,
                                                          .paths = paths,
                                                          .preferences_file = folder / "preferences.conf",
                                                          .pass_hook = pass});
    // Tells a finished script from one that ran out of patience or whose screen closed early.
    EXPECT_EQ(next, moves.size());
    return result;
  }
};

// Makes a check for the `before` of a move; the detail is printed when another problem is shown.
auto has_problem(Problem problem) {
  return [problem](const Model& model) { EXPECT_EQ(model.problem, problem) << model.problem_detail; };
}

}  // namespace

TEST_F(GameFilesOnScreen, APartThatIsSwitchedOffIsNotCopiedAndTheOldFolderGoesOnlyWhenAsked) {
  // The game lies one folder below the one that is picked, which leads to the offer of the nested
  // folder.
  write_tree(source / "Disc", new_game);
  write_tree(paths.destination, old_game);
  // Three visits to the picker: the first fails, the second gives the source, and the third is
  // cancelled and must leave the plan as it was.
  answers = {{.error = "no portal"}, {{source}}, {}};
  const u16 music = 4;
  const auto without_music = [this](const Model& model) {
    // With the music switched off, only the archive is left to count.
    EXPECT_EQ(model.source_bytes, new_game.at("brunma1.hpi").size());
    EXPECT_EQ(released.size(), 0u) << "a picker that was cancelled leaves the source readable";
  };
  EXPECT_EQ(play(false, {{Step::first_run, {Kind::choose_folder}},
                         {Step::problem, {Kind::problem_action}, has_problem(Problem::picker_failed)},
                         {Step::nested_offer, {Kind::use_nested}},
                         {Step::ready_to_copy, {Kind::toggle_part, music}},
                         {Step::ready_to_copy, {Kind::choose_folder}},
                         {Step::ready_to_copy, {Kind::copy}, without_music},
                         {Step::ready_to_copy, {Kind::sheet_action}, {}, Sheet::replace_files},
                         {Step::ready_to_play,
                          {Kind::remove_old_folder},
                          [this](auto&) { EXPECT_EQ(read_tree(old_folder), old_game); }},
                         {Step::ready_to_play, {Kind::sheet_action}, {}, Sheet::remove_old_folder},
                         {Step::ready_to_play, {Kind::play}}}),
            GameFilesResult::finished);
  // The first entry is brunma1.hpi, so the folder may hold the archive and no music.
  EXPECT_EQ(read_tree(paths.destination), (Tree{*new_game.begin()}));
  EXPECT_FALSE(fs::exists(old_folder));
  // One release for the whole visit, although the picker was opened three times.
  EXPECT_THAT(released, ElementsAre(source));
}

TEST_F(GameFilesOnScreen, ASourceThatChangedUnderTheCopyIsReadAgain) {
  write_tree(source, new_game);
  const Tree changed{{"music/02.mp3", "another length"}};
  play(false, {{Step::first_run, {Kind::choose_folder}},
               {Step::ready_to_copy, {Kind::copy}, [&](auto&) { write_tree(source, changed); }},
               {Step::problem, {Kind::problem_action}, has_problem(Problem::source_changed)},
               {Step::ready_to_copy, {Kind::copy}, [](const Model& model) { EXPECT_EQ(model.source_bytes, 14u); }},
               {Step::ready_to_play}});
  EXPECT_EQ(read_tree(paths.destination), new_game + changed);
}

TEST_F(GameFilesOnScreen, ACommitThatFailedIsTriedAgainWithoutCopying) {
  write_tree(source, new_game);
  // A plain file takes the name of the destination's parent, so no folder can be made there until
  // the file is gone.
  write_tree(folder.path(), {{"Documents", "a file where the folder belongs"}});
  const auto clear_the_way = [this](const Model& model) {
    EXPECT_EQ(model.problem, Problem::staging_unwritable);
    fs::remove(paths.destination_parent);
    // With the source gone too, the retry can succeed only from the files that are already staged.
    fs::remove_all(source);
  };
  play(false, {{Step::first_run, {Kind::choose_folder}},
               {Step::ready_to_copy, {Kind::copy}},
               {Step::problem, {Kind::problem_action}, clear_the_way},
               {Step::ready_to_play}});
  EXPECT_EQ(read_tree(paths.destination), new_game);
}

TEST_F(GameFilesOnScreen, TheRunningGameIsReplacedOnlyAtTheNextStartEvenByACopyThatWasContinued) {
  write_tree(source, new_game);
  write_tree(paths.destination, old_game);
  // Holds each music file until the run is told to stop, so the window is sure to close in the
  // middle of the copy.
  hooks.copy_file = [](const FileCopy& file, std::string& error) {
    while (file.source.ends_with(".mp3") && !*file.stop) base::threads::sleep_ms(1);
    return file.copy(file.source, file, error);
  };
  EXPECT_EQ(play(true, {{Step::manage, {Kind::replace_files}},
                        {Step::ready_to_copy, {Kind::copy}},
                        {Step::ready_to_copy, {Kind::sheet_action}, {}, Sheet::replace_files},
                        {Step::copying}}),
            GameFilesResult::quit);
  // The second visit copies normally and picks up what the first left unfinished.
  hooks.copy_file = nullptr;
  set_game_files_hooks(hooks);
  bool tapped = false;
  run_game_files_screen({.window = shown.window,
                         .renderer = shown.renderer,
                         .manage = true,
                         .paths = paths,
                         .preferences_file = folder / "preferences.conf",
                         .pass_hook = [&](GameFilesScreen& screen) {
                           // exchange makes this tap happen in the first pass only. If there is no
                           // such control, nothing can be continued and the screen is closed.
                           if (!std::exchange(tapped, true) && !screen.tap({Kind::choose_folder, 1}))
                             screen.request_quit();
                           // Both have to be far enough: the screen's step and the phase of the
                           // run behind it. The comparisons rely on the order of the two enums.
                           const bool ended = screen.model().step >= Step::ready_to_play &&
                                              screen.run().phase >= app::game_files::RunPhase::checked;
                           if (ended || screen.model().step == Step::problem) screen.request_quit();
                         }});
  // The game in use is untouched even though the copy is complete; the recovery below, as at the
  // next start, makes the switch.
  EXPECT_EQ(read_tree(paths.destination), old_game);
  EXPECT_TRUE(recover_import(hooks, paths, false).ok);
  EXPECT_EQ(read_tree(paths.destination), new_game);
}

TEST_F(GameFilesOnScreen, AnotherFolderForAnAdditionIsAnAdditionToo) {
  // A mod profile alone is a complete addition, so it adds exactly one file to the game.
  write_tree(source, {{"zqmod.yaml", mod_profile_text("winter")}});
  write_tree(paths.destination, old_game);
  const auto says_what_waits = [](const Model& model) {
    EXPECT_THAT(model.waiting_removals, ElementsAre("Mod winter"));
  };
  play(true, {{Step::manage, {Kind::add_files}},
              {Step::manage, {Kind::sheet_action}, {}, Sheet::add_files},
              {Step::ready_to_copy, {Kind::choose_folder}, [this](auto&) { answers = {{}}; }},
              {Step::ready_to_copy, {Kind::copy}},
              {Step::manage, {Kind::remove_part, 1}},
              {Step::manage, {Kind::sheet_action}, {}, Sheet::remove_part},
              {Step::manage, {}, says_what_waits}});
  EXPECT_THAT(picks, ElementsAre(PickKind::additions_folder, PickKind::additions_folder));
  // The removal only waits at this point, so the added file still counts; the recovery takes it
  // away.
  EXPECT_EQ(read_tree(paths.destination).size(), old_game.size() + 1);
  recover_import(hooks, paths, false);
  EXPECT_EQ(read_tree(paths.destination), old_game);
}

TEST_F(GameFilesOnScreen, TheKeyThatOpensAQuestionDoesNotAnswerIt) {
  write_tree(paths.destination, old_game);
  set_game_files_hooks(hooks);
  const struct {
    Sheet question;
    SDL_Keymod way;  // to the second button from the beginning or from the end
    bool held;       // else Return is pressed twice
  } cases[] = {{Sheet::add_files, SDL_KMOD_NONE, true}, {Sheet::remove_all, SDL_KMOD_SHIFT, false}};
  for (const auto& c : cases) {
    bool used = false;
    const auto pass = [&](GameFilesScreen& screen) {
      // The first pass sends the keys, and the second looks at what became of them.
      if (std::exchange(used, true)) {
        EXPECT_EQ(screen.model().sheet, c.question);
        return screen.request_quit();
      }
      for (const SDL_Keycode key : {SDLK_TAB, SDLK_TAB, SDLK_RETURN}) screen.press_key(key, c.way);
      SDL_Event again{};
      again.key.type = SDL_EVENT_KEY_DOWN;
      again.key.key = SDLK_RETURN;
      again.key.repeat = c.held;
      // This Return goes through the event queue, so the screen handles it after the question has
      // opened. If it answered, the sheet would be gone in the next pass.
      SDL_PushEvent(&again);
    };
    run_game_files_screen({.window = shown.window,
                           .renderer = shown.renderer,
                           .manage = true,
                           .paths = paths,
                           .preferences_file = folder / "preferences.conf",
                           .pass_hook = pass});
  }
}

TEST_F(GameFilesOnScreen, TheSettingsTellOfTheFilesAndOpenTheScreen) {
  using ui::engine_settings::DialogAction;
  // The 1500 bytes appear as 1.5 KB, and the 5000000000 free ones as 5 GB, so the units are steps
  // of 1000.
  write_tree(paths.destination, {{"brunma1.hpi", std::string(1500, 'x')}, {"music/1.mp3", ""}});
  std::vector<bool> backups;
  hooks.set_backed_up = [&backups](const std::string&, bool on) { return backups.push_back(on), true; };
  hooks.platform_text = [](GameFilesText which) { return which == GameFilesText::device ? "tablet" : ""; };
  // Comes after the last change to the hooks and before the dialog opens, which reads its texts
  // and sizes through them.
  set_game_files_hooks(hooks);
  AssetStore assets{test::program_folder() / "Content", 10'000};
  assets.discover("", {});
  Options options;
  options.game_dir = test::program_folder() / "Content";
  options.preferences_file = folder / "preferences.conf";
  options.data_dir = paths.data_folder;
  options.mute = options.unattended = true;
  Runtime runtime{options, assets, Extension{}, shown.window, shown.renderer, nullptr};
  open_engine_settings_dialog(runtime, ui::engine_settings::DialogKind::engine);
  ui::engine_settings::Dialog& dialog = *engine_settings_dialog(runtime);
  EXPECT_EQ(dialog.installed_first, "Brunmark · music");
  EXPECT_EQ(dialog.installed_second, "1.5 KB · 5 GB free on this tablet");
  dialog.draft.game_files_backed_up = true;
  take_engine_settings_action(runtime, DialogAction::changed);
  // One change of the draft gives exactly one call of the hook.
  EXPECT_THAT(backups, ElementsAre(true));

  std::string error;
  ASSERT_TRUE(runtime.language.make().catalogue.add("[music] { de=Musik; }", error)) << error;
  // Going to German and back shows that the summary is made anew at each change and not translated
  // once.
  for (const auto& [language, summary] : {std::pair{"de", "Brunmark · Musik"}, {"en", "Brunmark · music"}}) {
    dialog.draft.language = language;
    take_engine_settings_action(runtime, DialogAction::changed);
    EXPECT_EQ(dialog.installed_first, summary);
  }

  // The folder changes behind the open dialog, so the shorter summary below proves that the files
  // are looked at again after the screen closes.
  fs::remove_all(paths.destination / "music");
  SDL_Event close{};
  close.type = SDL_EVENT_WINDOW_CLOSE_REQUESTED;
  // Queued before the screen opens, because the action returns only when the screen has ended.
  SDL_PushEvent(&close);
  take_engine_settings_action(runtime, DialogAction::manage_game_files);
  EXPECT_EQ(dialog.installed_first, "Brunmark");
  // Closing the window inside the screen must close the program as well, so a quit event has to be
  // left for the main loop.
  EXPECT_TRUE(SDL_HasEvent(SDL_EVENT_QUIT));
  SDL_FlushEvents(SDL_EVENT_QUIT, SDL_EVENT_QUIT);  // or it ends the match of a later test
}

TEST_F(GameFilesOnScreen, ALanguageIsSavedOnlyWhenItIsConfirmed) {
  const fs::path file = folder / "preferences.conf";
  // An entry that has nothing to do with the language shows that saving keeps the rest of the
  // file.
  platform::preferences::save(file, {{"kept", "1"}});
  for (const SDL_Keycode end : {SDL_Keycode{SDLK_ESCAPE}, SDL_Keycode{SDLK_RETURN}}) {
    bool opened = false, used = false;
    const auto pass = [&](GameFilesScreen& screen) {
      // Three stages over the passes: open the languages, send the keys once, and leave when the
      // sheet has closed. A key that failed to close it would keep the screen running.
      if (!std::exchange(opened, true)) return void(screen.tap({Kind::language}));
      if (!screen.language_open()) return screen.request_quit();
      if (std::exchange(used, true)) return;
      for (const SDL_Keycode key : {SDLK_TAB, SDLK_RIGHT, SDLK_RIGHT}) screen.press_key(key);
      screen.press_key(end);
    };
    run_game_files_screen({.window = shown.window,
                           .renderer = shown.renderer,
                           .paths = paths,
                           .preferences_file = file,
                           .pass_hook = pass});
    const auto saved = platform::preferences::load(file);
    // Both rounds move through the list in the same way, so only the last key makes the
    // difference: Escape leaves the file without a language, Return writes one.
    EXPECT_EQ(saved.contains("zaqmire.language"), end == SDLK_RETURN);
    EXPECT_TRUE(saved.contains("kept"));
  }
}

TEST(GameFilesTimeLeft, FollowsTheSpeedOfTheLastSeconds) {
  constexpr u64 second = 1'000'000'000;
  TimeLeft left{100 * second};
  EXPECT_FALSE(left.update(100 * second, 0, 10'000));
  EXPECT_FALSE(left.update(104 * second, 400, 10'000)) << "too early to tell";
  // 500 units in 5 seconds are 100 a second, and the remaining 9500 take 95 seconds. One second
  // earlier there was no estimate yet.
  EXPECT_EQ(left.update(105 * second, 500, 10'000), 95u);
  left.update(120 * second, 510, 10'000);
  // Only 10 units came in the last 10 seconds, so the remaining 9480 take 9480 seconds. An average
  // since the start would promise about 547.
  EXPECT_EQ(left.update(130 * second, 520, 10'000), 9480u);
  EXPECT_FALSE(TimeLeft{}.update(50 * second, 0, 10));
}

TEST(SheetPointer, FollowsOnePressAtATime) {
  const Viewport viewport{200, 100, 2};
  // One pointer goes through the whole sequence, so each expectation depends on the press that the
  // lines before it left open.
  SheetPointer pointer;
  const auto finger = [&](SDL_EventType type, SDL_TouchID touch, SDL_FingerID id) {
    SDL_Event event{};
    // The event is a union whose members all begin with the type, so filling tfinger also sets
    // event.type.
    event.tfinger = {type, 0, 0, touch, id, 0.5f, 0.5f, 0, 0, 1, 0};
    return pointer.take(event, viewport).has_value();
  };
  const auto mouse = [&](SDL_EventType type, SDL_MouseID which) {
    SDL_Event event{};
    event.button = {type, 0, 0, 0, which, SDL_BUTTON_LEFT, true, 1, 0, 10, 20};
    return pointer.take(event, viewport);
  };
  // SDL can make touches out of the mouse and mouse events out of touches. Both kinds are ignored,
  // or one press would count twice.
  EXPECT_FALSE(finger(SDL_EVENT_FINGER_DOWN, SDL_MOUSE_TOUCHID, 1));
  EXPECT_FALSE(mouse(SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_TOUCH_MOUSEID));
  EXPECT_TRUE(finger(SDL_EVENT_FINGER_DOWN, scripted_touch_screen, 1));
  // While the first finger is down, a second finger and the mouse are ignored, and lifting the
  // second doesn't end the press.
  EXPECT_FALSE(finger(SDL_EVENT_FINGER_DOWN, scripted_touch_screen, 2));
  EXPECT_FALSE(finger(SDL_EVENT_FINGER_UP, scripted_touch_screen, 2));
  EXPECT_FALSE(mouse(SDL_EVENT_MOUSE_BUTTON_DOWN, 1));
  // A cancelled touch ends the press like a lifted finger. The mouse button released next belongs
  // to no accepted press and gives nothing; only a new one starts again.
  EXPECT_TRUE(finger(SDL_EVENT_FINGER_CANCELED, scripted_touch_screen, 1));
  EXPECT_FALSE(mouse(SDL_EVENT_MOUSE_BUTTON_UP, 1));
  const auto press = mouse(SDL_EVENT_MOUSE_BUTTON_DOWN, 1);
  ASSERT_TRUE(press);

  const Layout layout{{}, {0, 0, 200, 100}, 50, 2};
  // The drag starts from the accepted press at y = 20, so a move to 20 is no movement and gives 0.
  SheetDrag drag{*press};
  EXPECT_EQ(drag.move_to(20, layout), 0);
  EXPECT_EQ(drag.move_to(19, layout), 10);
  EXPECT_EQ(drag.move_to(18, layout), 1) << "halves add up";
}
