// The settings over the menu of a match: they take effect at once, Cancel takes them back, and the match stays held.
#include <iostream>

#include "app/drawing/output/captures/ppm.h"
#include "app/match/match-clock.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/profile-layers.h"
#include "checks/aspects/native-aspects.h"
#include "checks/match-dialogs/dialog-driver.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "checks/settings-clicks.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/engine-settings/dialog/setting-table.h"
#include "ui/engine-settings/drawing/draw-dialog.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using ui::engine_settings::Page;
using ui::engine_settings::Setting;

// Speed numbers fall as the game gets faster: the speed check taps Left until the draft has come
// down to this one.
constexpr i32 fastest = 20;

// Five checks run in turn on one paused match. The first leaves Options open and the second goes
// on from there, while the other three open it themselves from the pause menu. The last one
// resumes the match, so nothing that needs the pause can follow it.
class MatchOptions : DialogDriver {
 public:
  explicit MatchOptions(Runtime& program) : DialogDriver(program, "match dialog check") {
    start_skirmish();
    select_local_commander(runtime);
    show_match_pause_menu(runtime);
    // Taken once the pause menu is up, so that later comparisons are with the paused match and not
    // with the running one.
    held_ = held();
    // Cancel and Escape have to come back to these values, and the speed check applies them again
    // at its end.
    opening_ = engine_settings(runtime);
  }

  void run() {
    check_picture();
    check_volume_and_cancel();
    check_speed_and_enter();
    check_escape_and_f2();
    check_closing_the_window();
    std::cout << "match preferences check: unified Options over modern pause, dispatched controls, volume "
                 "preview/Cancel, speed/Enter, Escape rollback/latch and modal F2"
              << std::endl;
  }

 private:
  // Follows the dialog's pointer as it is, so it may be called only while Options is open.
  const ui::engine_settings::GameOptions& draft() const { return engine_settings_dialog(runtime)->draft.game_options; }
  i32 live_volume() const { return frontend_session(runtime).preferences.fx_volume; }
  // The volume stands in two places, the session's preferences and the engine settings. A preview
  // or a rollback that reached just one of them fails here.
  bool volume_is(i32 volume) const {
    return live_volume() == volume && engine_settings(runtime).game_options.effects_volume == volume;
  }

  // Asks for the pause menu as well as for the same held state, so a match that was resumed fails
  // even before its first tick.
  void require_held(const std::string& where) const {
    require(match_menu_shown(runtime) && held() == held_, "the paused tick, selection or camera changed " + where);
  }
  void require_closed(const std::string& where) const {
    require(!engine_settings_dialog(runtime) && shows_pause_menu(),
            "Options did not return to the modern pause menu " + where);
    require_held(where);
  }
  // Needs the pause menu on top, as PREFS is a button there. The menu has to stay beneath Options,
  // because closing Options must lead back to it.
  void open() {
    activate({"PREFS"});
    require(engine_settings_dialog(runtime) && shows_pause_menu(),
            "PREFS did not open unified Options over the modern pause menu");
    require_held("while opening Options");
  }
  void reveal(Page page, Setting setting) {
    require(engine_settings_dialog(runtime), "the settings dialog closed before a click");
    turn_settings_page(runtime, page);
    // The dialog is asked for anew, since the page turn is made of clicks and might have closed
    // it.
    const auto* dialog = engine_settings_dialog(runtime);
    require(dialog && dialog->page == page, "the settings section's pointer hit did not select it");
    require(reveal_setting(runtime, setting), "settings scrolling stopped before the requested row became visible");
  }
  void set(Page page, Setting setting, ControlPart part) {
    reveal(page, setting);
    click_setting(runtime, setting, part);
  }

  // Draws the dialog once more at its natural size, stretches it to its place on a copy of the
  // frame, and counts the pixels that differ. Outside that place the two pictures are the same, so
  // the count speaks of the dialog alone.
  u64 unlike_its_face(const Surface& frame, const Area& place) const {
    using ui::engine_settings::dialog_height, ui::engine_settings::dialog_width;
    Surface face{static_cast<u32>(dialog_width), static_cast<u32>(dialog_height), {}};
    face.pixels.resize(std::size_t{face.width} * face.height * 3);
    draw_dialog(face, {0, 0, 1, {}}, *engine_settings_dialog(runtime), *engine_settings_fonts(runtime),
                engine_settings_icon(runtime));
    Surface expected = frame;
    ui::frontend_renderer::stretch(expected, {place.x, place.y, place.width, place.height}, face,
                                   {0, 0, dialog_width, dialog_height});
    return differing_pixels(frame, expected);
  }

  void check_picture() {
    require(shows_pause_menu() && runtime.state.status_text == "Game paused",
            "the modern pause menu is not open for PREFS");
    // The menu without Options is what the later pictures are compared with, so it has to be taken
    // before the dialog opens.
    const Surface paused = picture();
    open();
    idle_over_settings(runtime);
    require_held("during Options idle frames");
    const auto rect = engine_settings_match_rect(runtime);
    const Area place{rect.x, rect.y, rect.width, rect.height};
    const Surface options = keep_picture("native-match-unified-options", 9);
    // Clipping to the picture changes the size only if some of the dialog lies outside it, so
    // equal sizes mean that it fits.
    const Area seen = place.within(options.width, options.height);
    require(seen.width == place.width && seen.height == place.height,
            "unified Options does not fit wholly inside the composed match");
    const auto painted = [&](const Surface& shown) {
      require(covers(paused, shown, place), "unified Options is not painted at its declared pointer-hit rectangle");
    };
    painted(options);
    require(engine_settings_fonts(runtime), "unified Options has no fonts");
    const u64 unlike = unlike_its_face(options, place);
    require(!unlike, joined("unified Options differs from its shared face at ", unlike, " pixels"));
    const Surface presented = presented_frame(runtime);
    write_ppm(report_folder / "native-match-unified-options-presented.ppm", presented);
    capture_dialog_aspects(runtime, 10);
    // The shapes have to agree before the next comparison, which uses one rectangle for both
    // pictures.
    require(same_shape(presented, options),
            "the native Options readback has a different extent from the composed match");
    painted(presented);
    // A click near the canvas corner must not close the dialog. It stays open here for the volume
    // check.
    click_check_point(runtime, {1, 1});
    require(engine_settings_dialog(runtime), "an outside click dismissed Options");
    require_held("after an outside Options click");
  }

  void check_volume_and_cancel() {
    set(Page::audio, Setting::sound_mode, ControlPart::right_end);
    set(Page::audio, Setting::effects_volume, ControlPart::left_end);
    // At the left end the draft, the preferences and the engine settings all have to say 0 before
    // anything is confirmed.
    require(volume_is(0) && draft().effects_volume == 0,
            "the effects slider's first pointer stop did not preview zero volume");
    set(Page::audio, Setting::effects_volume, ControlPart::right_end);
    // The value at the right end is not fixed here: it has to be above 0, and the same in the
    // draft and in both live places.
    require(live_volume() > 0 && volume_is(draft().effects_volume),
            "the effects slider did not apply its pointer-selected value immediately");
    keep_picture("native-match-unified-options-audio", 11);
    // One Cancel has to take back two changes, the sound mode and the volume.
    cancel_settings(runtime);
    require_closed("after pointer Cancel");
    require(volume_is(opening_.game_options.effects_volume) &&
                engine_settings(runtime).game_options.sound_mode == opening_.game_options.sound_mode,
            "Cancel did not restore the opened effects volume and sound mode");
  }

  void check_speed_and_enter() {
    open();
    set(Page::gameplay, Setting::game_speed, ControlPart::right_end);
    // The click before this made the slider the control that the keys move. The limit of 32 taps
    // ends the loop if a tap has no effect, and the next condition then reports it.
    for (i32 step = 0; step < 32 && draft().game_speed > fastest; ++step) tap(SDLK_LEFT);
    // The world, the match clock and the draft each hold the speed, and the preview has to reach
    // all three before Enter.
    require(world().game_speed == fastest && match_clock(runtime).timing.chosen_speed == fastest &&
                draft().game_speed == fastest,
            "the Gameplay speed slider did not preview the fastest running-game rate");
    tap(SDLK_RETURN);
    require_closed("after Enter commits speed");
    require(world().game_speed == fastest, "Enter did not retain the applied Gameplay speed");
    open();
    require(draft().game_speed == fastest, "reopening Options lost the committed Gameplay speed");
    // These rows are just scrolled into view and not clicked, so Cancel has no change to take
    // back.
    reveal(Page::graphics, Setting::brightness);
    for (const Setting setting : {Setting::play_track, Setting::test_effects_volume}) reveal(Page::audio, setting);
    cancel_settings(runtime);
    require_closed("after visiting Graphics and Audio transport controls");
    // Enter has committed the new speed, so Cancel can't undo it. The opening settings are put
    // back for the checks that follow.
    apply_engine_settings(runtime, opening_);
  }

  void check_escape_and_f2() {
    // The preview has to differ from the opening volume: 0 goes to the right end, and another
    // value, such as 7, goes to the left end and becomes 0.
    const i32 volume = opening_.game_options.effects_volume;
    open();
    set(Page::audio, Setting::effects_volume, volume ? ControlPart::left_end : ControlPart::right_end);
    require(live_volume() != volume, "the Escape check did not create a volume preview");
    key_down({.key = SDLK_ESCAPE});
    require_closed("after Escape cancels a preview");
    require(volume_is(volume), "Escape did not roll back the volume preview");
    // The press that closed Options is still down. It must not go on to act on the pause menu
    // beneath.
    hold(SDLK_ESCAPE);
    require_closed("while Escape remains held");
    // Ends that press, so that the Escape further down counts as a new one.
    key_up({.key = SDLK_ESCAPE});
    open();
    tap(SDLK_F2);
    require(engine_settings_dialog(runtime), "F2 escaped the modal Options input boundary");
    require_held("after F2 over Options");
    tap(SDLK_ESCAPE);
    require_closed("after cancelling the F2 modal check");
  }

  void check_closing_the_window() {
    open();
    // Closing the window during a match asks a question first, so the request to quit must not be
    // set yet.
    require(close_window() && !runtime.state.quit_requested && asks(surrender_to_system),
            "closing the window over Options did not ask to surrender");
    // Options is looked for after one tick of the screens, and the question must then stand
    // without it.
    tick_screen_packages(runtime);
    require(!engine_settings_dialog(runtime), "Options remained open over the window-close confirmation");
    require_held("during the Options close confirmation");
    // The answer No leads back to the pause menu, not to Options.
    activate({"CHOICE2"});
    require_closed("after No to closing over Options");
    activate({"OK"});
    // The clock may step again, but no tick has run yet, so the held state still has to be the
    // same.
    require(match_clock_steps(runtime) && held() == held_,
            "Resume did not restore the live match after Options and close confirmation");
  }

  HeldMatch held_;
  ui::engine_settings::EngineSettings opening_;
};

}  // namespace

void check_match_options(Runtime& runtime) {
  // Declared first, so it outlives the temporary object below, whose checks change and commit
  // settings.
  const ScratchUserFolder scratch{runtime, "match-options"};
  MatchOptions{runtime}.run();
}

}  // namespace zq::app
