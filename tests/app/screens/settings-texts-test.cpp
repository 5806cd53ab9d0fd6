// The words of the settings in each language, as wide as the program's own fonts draw them.
#include <gmock/gmock.h>

#include "../quiet-program.h"
#include "support/catalogue.h"
#include "ui/engine-settings/dialog/mods-page.h"
#include "ui/engine-settings/dialog/rows.h"
#include "ui/engine-settings/drawing/dialog-fonts.h"

namespace zq::ui::engine_settings {
namespace {

// Measures the labels, captions, hints, choices and slider values of the settings in each known
// language with the loaded dialog fonts, and gathers those that are wider than their place. The
// fixture starts the program, has the text hooks answer with the modern style, loads the fonts,
// and puts hooks and language back at the end. The first test walks languages, pages, states and
// rows; its measurements end in expect_room, which fills too_long for one language at a time. The
// second test looks for cut lines in the question about a mod.
struct SettingsTexts : testing::Test, app::QuietProgram {
  // set_interface_language is given a pointer to this, so the destructor sets the language back
  // with a null catalogue while this member still exists.
  data::languages::InterfaceText catalogue = test::program_catalogue();
  present::GameTextHooks usual;
  DialogFonts fonts;
  std::vector<std::string> too_long;

  SettingsTexts() {
    start();
    usual = present::game_text_hooks();
    present::GameTextHooks modern = usual;
    // The answer is constant and ignores the pointer it gets. The other hooks stay as the program
    // set them.
    modern.settings = [](void*) {
      return present::GameTextSettings{.style = {.modern = true}, .modern_interface = true};
    };
    present::set_game_text_hooks(modern);
    fonts = load_dialog_fonts(assets);
  }
  ~SettingsTexts() override {
    data::languages::set_interface_language(nullptr, data::languages::english());
    present::set_game_text_hooks(usual);
  }

  // Takes the untranslated words and translates them itself. Nothing is drawn, so an empty surface
  // is enough for measuring.
  i32 width(std::string_view text, DialogFont font) {
    frontend_renderer::Surface surface{};
    return boxed_text_width({surface, {}, fonts}, translated(text), {.font = font, .wording = Wording::caption});
  }
  // A text exactly as wide as the room passes. Misfits are collected instead of failing at once,
  // so that one run names them all, in their translated form.
  void expect_room(i32 room, std::string_view text, DialogFont font = DialogFont::small) {
    if (width(text, font) > room) too_long.push_back(translated(text));
  }

  // Beside the control and the reason why it can't be used.
  void check_label(const Row& row) {
    const SourceRect &label = row.label_rect, &lock = row.lock_rect;
    // A control on the label's own line ends the label where it begins; with a control on another
    // line, the label has the width of the view.
    i32 end = row.control_rect.y == label.y ? row.control_rect.x : label.x + geometry::view.width;
    // The lock's words end at the right of their rectangle, and the label has to stop 8 before
    // them. With a lock at 200, 100 wide, and words of 60, the end is 200 + 100 - 60 - 8 = 232.
    if (row.lock != Lock::none) end = lock.x + lock.width - width(lock_text(row.lock), DialogFont::small) - 8;
    expect_room(end - label.x, label_of(row.setting), DialogFont::regular);
  }
  void check_control(const Row& row) {
    const Strip strip = strip_of(row.setting);
    for (const Level& level : strip.levels) {
      expect_room(strip.cell_width, level.caption);
      for (const std::string_view hint : level.hints) expect_room(geometry::view.width, hint);
    }
    for (const std::string_view hint : setting_row(row.setting).hints) expect_room(geometry::view.width, hint);
    for (i32 i = 0; i < choice_count(row.setting); ++i)
      expect_room(row.control_rect.width - 22, choice_text(row.setting, i, nullptr), DialogFont::regular);
    if (setting_row(row.setting).control != Control::slider) return;
    EngineSettings settings;
    // From the control's right edge to that of the value. A control at 100, 120 wide, and a value
    // at 230, 50 wide, leave 230 + 50 - 100 - 120 = 60.
    const i32 room = row.value_rect.x + row.value_rect.width - row.control_rect.x - row.control_rect.width;
    for (i32 stop = 0; stop < stops_of(settings, row.setting, {}); ++stop) {
      // The words depend on the stop, so each one is set in turn and measured.
      set_stop(settings, row.setting, stop, {});
      expect_room(room, value_text(settings, row.setting), DialogFont::regular);
    }
  }
};

TEST_F(SettingsTexts, FitWhereTheyStand) {
  const GameState states[] = {{},
                              {.in_match = true},
                              {.in_match = true, .network_match = true},
                              {.acceleration_unavailable = true, .vertical_sync_unavailable = true},
                              {.max_fps_from_command_line = true,
                               .acceleration_from_command_line = true,
                               .language_from_command_line = true,
                               .native_density_from_command_line = true}};
  for (const data::languages::Language& language : data::languages::known_languages()) {
    data::languages::set_interface_language(&catalogue, language);
    too_long.clear();
    for (u8 page = 0; page < page_count; ++page) {
      expect_room(126, page_name(Page{page}), DialogFont::regular);  // to the list's edge
      for (const GameState& state : states) {
        Dialog dialog;
        // Pages before mod_keys are opened in the engine dialog, that page and later ones in the
        // mod options.
        dialog.kind = Page{page} < Page::mod_keys ? DialogKind::engine : DialogKind::mod_options;
        dialog.page = Page{page};
        dialog.locks = settings_locks(state);
        if (mods_page(dialog)) continue;
        for (const Row& row : open_rows(dialog).rows) {
          check_label(row);
          // The addresses are equal for the first state alone, so controls are measured once a
          // page; check_control doesn't look at the lock.
          if (&state == states) check_control(row);
        }
      }
    }
    for (const PlayerFolder folder : {PlayerFolder::saves, PlayerFolder::screenshots, PlayerFolder::mods})
      expect_room(folder_button({}, folder).width, folder_button_text(folder));
    // In English one label ends in dots beside its lock.
    const bool english = language.tag == "en";
    // The match is exact: the label is gathered once for each state in which it is too wide, so a
    // second such state fails the test as well.
    EXPECT_THAT(too_long, testing::ElementsAreArray(english ? std::vector<std::string>{"Native pixel density"}
                                                            : std::vector<std::string>{}))
        << language.tag;
  }
}

TEST_F(SettingsTexts, TheQuestionBeforeAnotherModIsWhole) {
  Dialog dialog;
  dialog.mods.names = dialog.mods.folders = {"Winter War"};
  dialog.mods.details.resize(1);  // without a profile, which is told as well
  dialog.question_row = 0;
  for (const data::languages::Language& language : data::languages::known_languages()) {
    data::languages::set_interface_language(&catalogue, language);
    // Asked for anew after each change of language, since the lines are made in the language set
    // at that moment.
    const auto shown = question_text_lines(dialog, width_in(&fonts, DialogFont::small));
    EXPECT_THAT(shown.lines, testing::Each(testing::Not(testing::EndsWith("...")))) << language.tag;
  }
}

}  // namespace
}  // namespace zq::ui::engine_settings
