/*
 * Runs the mission briefing, both before a mission and from the pause menu of a match. The two
 * show functions set in_match and then load the screen; enter_briefing prepares buttons, art,
 * fonts, text and narration, clicks and ticks change them, and leave_in_game_briefing goes back to
 * the match. The shared state is the BriefingState of the campaign: in_match decides what the
 * buttons are called and where they lead, and narration_on is what the narration button shows.
 * in_match therefore has to be set before the screen is loaded.
 */
#include "app/screens/campaign/briefing.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <exception>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "app/match/menus/match-menus.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-campaigns.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/notices/start-notices.h"
#include "app/sound/sounds.h"
#include "base/ascii.h"
#include "base/measures.h"
#include "data/languages.h"
#include "formats/decoded.h"
#include "ui/campaign/planet-art.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using data::campaign::CampaignPath;
using ui::frontend_renderer::SpriteSet;

// The delay is in game ticks, the time between two looks in milliseconds.
constexpr u32 narration_delay = 60, look_every = 25;

BriefingState& briefing_of(Runtime& runtime) { return campaign_state(runtime).briefing; }

// Panels bring fonts of their own, numbered in the order of the file.
std::optional<formats::fnt::Font> panel_font(Runtime& runtime, i32 number) {
  for (const auto& gadget : frontend_view(runtime).resources.layout) {
    constexpr u8 font_resource = 7;
    // The number goes down only at font resources, since the first test cuts the second short.
    // Number 1 passes over the first font and takes the second; a number beyond the last one ends
    // in nullopt.
    if (gadget.common.id != font_resource || number-- != 0) continue;
    const auto* file = std::get_if<ui::gui_layout::FileResourceFields>(&gadget.fields);
    // A font entry that can't be used ends the search, too, and the callers fall back on the
    // screen's font.
    if (!file || file->filename.empty()) return std::nullopt;
    auto font = formats::fnt::load_named_fnt(runtime.assets, file->filename, data::languages::installed_word());
    if (font) return std::move(*font.value);
    std::fprintf(stderr, "briefing font unavailable: %s\n", ui::decoded::describe(font.error, file->filename).c_str());
    return std::nullopt;  // the screen's own font will do
  }
  return std::nullopt;
}

// The art depends on the campaign's planet and the player's side. Its file must be appended first,
// as the sequences are then looked up among the screen's sprites.
void load_planet(Runtime& runtime) {
  FrontendView& view = frontend_view(runtime);
  const auto& art = ui::campaign::planet_art(data::campaign::campaign_planet(&campaign_state(runtime).campaign),
                                             frontend_session(runtime).preferences.side);
  append_gaf_file(runtime, view.resources.sprites, std::string{"anims/"} + art.file + ".gaf");
  const auto show = [&](const char* gadget, const char* sequence) {
    const auto* picture = formats::gaf::frame_at(gaf_sequence(view.resources.sprites, sequence), 0);
    // Without a first frame that can be drawn normally, the gadget keeps the picture it had.
    if (!picture || !formats::gaf::render_normal(*picture)) return;
    view.images_of[gadget] = {SpriteSet::screen, sequence};
    view.frames_of[gadget] = 0;
  };
  show("PANORAMA", art.panorama);
  show("PLANET", art.rotation);
}

// Fills the pager with the mission's text, broken into lines. Fonts and presentation must be
// settled before, because one of them measures the words.
void lay_out_text(Runtime& runtime) {
  BriefingState& briefing = briefing_of(runtime);
  const auto& font = briefing.text_font ? *briefing.text_font : frontend_view(runtime).resources.font;
  const auto* region = widget(runtime, "TextRegion");
  const std::string* file = data::campaign::campaign_briefing_text(&campaign_state(runtime).campaign);
  auto* presentation = runtime.presentations.make().briefing.get();
  // Emptied first, so a panel without a text region or a mission without a text shows no lines of
  // an earlier briefing.
  briefing.pager = {};
  if (presentation) briefing.pager.lines_per_page = ui::campaign::presentation_briefing_lines;
  if (!region || !file) return;
  // The presentation has a fixed width and measures for itself, so the region's size does not
  // count here.
  if (presentation) {
    briefing.pager.fill(
        ui::campaign::lay_out_briefing(*file, ui::campaign::presentation_briefing_width,
                                       [&](std::string_view part) { return presentation->measure(part); }));
    return;
  }
  // Whole lines only: a height of 200 with lines of 15 gives 13. A line height of zero counts as
  // 1, which avoids a division by zero.
  briefing.pager.lines_per_page =
      static_cast<std::size_t>(region->common.height / std::max<i32>(formats::fnt::line_height(font), 1));
  briefing.pager.fill(ui::campaign::lay_out_briefing(*file, region->common.width, [&](std::string_view part) {
    // A part of 200 pixels counts as 210 when it needs text runs, so such lines break earlier.
    const i32 width = ui::frontend_renderer::measure_fnt_game_text({font, part});
    // Outline fonts take whole pixels in a larger window, too, where a line may be a twentieth longer than enlarged.
    return ui::frontend_renderer::needs_text_runs(part, false) ? width * 21 / 20 : width;
  }));
}

void show_narration(Runtime& runtime) { set_button_stage(runtime, "SHUTUP", briefing_of(runtime).narration_on); }

// A mission without a narration file stays silent, and narration_on is left for the next tick to
// correct.
void narrate(Runtime& runtime, u32 delay) {
  const std::string* file = campaign_path(&campaign_state(runtime).campaign, CampaignPath::narration);
  if (file) play_briefing_narration(runtime, *file, delay);
}

// One campaign calls its narrations otherwise than its files.
std::string narration_file(Runtime& runtime, const std::string& file) {
  const auto& mission = campaign_state(runtime).campaign;
  if (!base::same_letters(mission.campaign_name, "dominion_reclamation")) return file;
  if (!plays_plain_game(runtime.options) || !ui::campaign::presentation_briefing_asset(mission)) return file;
  // Mission index 4 gives "05.WAV". Only a file that is exactly the folder's name, an underscore
  // and that number gets the hyphen instead; any other name comes back unchanged.
  const std::string folder = "camps/briefs/dominion", number = std::to_string(mission.mission_index + 1),
                    rest = (number.size() < 2 ? "0" : "") + number + ".WAV";
  return base::same_letters(file, folder + "_" + rest) ? folder + "-" + rest : file;
}

// In a match the same buttons lead back to it.
void name_match_buttons(Runtime& runtime) {
  auto& layout = frontend_view(runtime).resources.layout;
  // Thrown out of the loading of the screen; show_in_game_briefing catches it and returns to the
  // match.
  if (layout.empty()) throw std::runtime_error("mission briefing has no panel");
  const auto rename = [&](const char* name, const char* new_name, const char* caption, char key) {
    auto* gadget = widget(runtime, name);
    auto* button = gadget ? std::get_if<ui::gui_layout::ButtonFields>(&gadget->fields) : nullptr;
    // A missing button, or a gadget of another kind, keeps its name. Without an "OK" the in-game
    // briefing then gives up.
    if (!button) return;
    gadget->common.name = new_name;
    button->text = translate_ui(caption);
    button->quickkey = static_cast<u8>(key);
  };
  rename("PrevMenu", "BACK", "Back", 'B');
  rename("Start", "OK", "Resume", 'R');
  // The focus goes by name, and "Start" has just been renamed.
  if (auto* panel = std::get_if<ui::gui_layout::PanelFields>(&layout.front().fields)) panel->defaultfocus = "OK";
}

// Switching on starts the narration after the usual delay, switching off stops the stream. The
// button itself is brought up to date by click_briefing_gadget afterwards.
void switch_narration(Runtime& runtime) {
  bool& on = briefing_of(runtime).narration_on;
  play_interface_sound(runtime, "Options");
  on = !on;
  on ? narrate(runtime, narration_delay) : stop_briefing_audio(sounds(runtime));
  play_interface_sound(runtime, "SmallButton");
}

}  // namespace

// Opens the briefing of the selected mission, or a message if there is none to bind. The way back
// is remembered here: the mission list and the campaign's end return to themselves, every other
// screen leads to the new campaign screen.
void show_mission_briefing(Runtime& runtime) {
  CampaignState& state = campaign_state(runtime);
  const Screen from = runtime.state.screen;
  const bool returns = from == Screen::any_mission || from == Screen::campaign_end;
  briefing_of(runtime).return_screen = returns ? from : Screen::new_campaign;
  briefing_of(runtime).in_match = false;  // that may have ended during its own
  // Campaigns are looked for only while none are known.
  if (state.campaign_names.empty()) discover_campaigns(runtime);
  if (!bind_selected_mission(runtime)) {
    runtime.state.status_text = campaign_problem().empty() ? "No campaign mission is selected." : campaign_problem();
    const bool ended = from == Screen::campaign_end;
    if (ended) std::fprintf(stderr, "zaqmire: %s\n", runtime.state.status_text.c_str());
    return show_frontend_message(runtime, runtime.state.status_text, ended ? 480 : 320);
  }
  load(runtime, Screen::briefing);
}

// Opens the briefing over a running match. It stays open only if loading did not throw, the panel
// has its "OK" button and there is a presentation; every other way ends in leaving it again.
void show_in_game_briefing(Runtime& runtime) {
  close_menu_panels_from(runtime.menus.make(), 0);
  briefing_of(runtime).in_match = true;
  // Holds the reason for the step that comes next, so it already fits if the button turns out to
  // be missing.
  std::string problem = "in-game briefing: mission briefing has no return button";
  try {
    load(runtime, Screen::briefing);
    if (widget(runtime, "OK")) {
      if (runtime.presentations.make().briefing) return;
      problem = "In-game briefing presentation unavailable";
    }
  } catch (const std::exception& error) {
    problem = std::string{"in-game briefing: "} + error.what();
  }
  // Leaving comes before the message, because it brings back the match screen and its pause menu,
  // over which the message is then shown.
  leave_in_game_briefing(runtime);
  runtime.state.status_text = problem;
  show_frontend_message(runtime, problem, 320);
}

// Does nothing outside an in-game briefing, and so nothing on a second call, since the first one
// clears in_match.
void leave_in_game_briefing(Runtime& runtime) {
  BriefingState& briefing = briefing_of(runtime);
  if (!briefing.in_match) return;
  briefing.in_match = briefing.narration_on = false;
  briefing.pager = {};
  stop_briefing_audio(sounds(runtime));
  // The presentation goes with the briefing; the next one has to prepare its own.
  runtime.presentations.make().briefing.reset();
  runtime.state.screen = Screen::match;
  switch_output_mode(runtime);
  show_match_pause_menu(runtime);
  rebuild_surface(runtime);
}

bool briefing_as_configured(Runtime& runtime) {
  return runtime.options.visuals_dir.empty() || native_frontend_shown(runtime);
}

const char* briefing_background(const ScreenContext& context, void*) {
  return frontend_session(*context.runtime).preferences.side ? "mbriefcor" : "mbriefarm";
}

void enter_briefing(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  BriefingState& briefing = briefing_of(runtime);
  // These are the panel's own names, so the gadgets are made active before name_match_buttons
  // renames two of them.
  for (const char* name : {"Start", "PLANET", "SHUTUP", "MOREBAR", "PANORAMA", "PrevMenu", "TextRegion"}) {
    if (auto* gadget = widget(runtime, name)) gadget->common.active = 1;
  }
  if (briefing.in_match) name_match_buttons(runtime);
  load_planet(runtime);
  prepare_presentation_briefing(runtime);
  // Side 0 takes font number 1 and side 1 number 2, counted from zero. Without such a font the
  // text is measured and drawn with the screen's.
  briefing.text_font = panel_font(runtime, frontend_session(runtime).preferences.side + 1);
  const auto* more = widget(runtime, "MOREBAR");
  briefing.more_font = more ? panel_font(runtime, more->common.fontnumber) : std::nullopt;
  lay_out_text(runtime);
  briefing.touched = SDL_GetTicks();
  // Zero lets the very first tick look at the stream.
  briefing.next_look = 0;
  // In a match a muted game starts with the narration off. Before a mission it starts on even
  // then, and the tick that finds no stream playing turns it off.
  briefing.narration_on = !briefing.in_match || !runtime.options.mute;
  show_narration(runtime);
  // A delay before a mission, none in a match.
  narrate(runtime, briefing.in_match ? 0 : narration_delay);
}

// Notices that the narration has ended by itself and resets the button. It looks at the stream at
// most once in 25 milliseconds, however often it is called.
void tick_mission_briefing(Runtime& runtime) {
  BriefingState& briefing = briefing_of(runtime);
  const u32 now = static_cast<u32>(SDL_GetTicks());
  if (now < briefing.next_look) return;
  briefing.next_look = now + look_every;
  if (!briefing.narration_on || sounds(runtime).player.stream_busy()) return;
  briefing.narration_on = false;
  show_narration(runtime);
}

// Takes clicks on the panel and the default keys alike. Buttons that lead away return early; all
// else falls through to the end, where the narration button and the picture are renewed.
void click_briefing_gadget(Runtime& runtime, const std::string& gadget) {
  BriefingState& briefing = briefing_of(runtime);
  if (briefing.in_match && (gadget == "OK" || gadget == "BACK")) {
    play_interface_sound(runtime, "Options");
    leave_in_game_briefing(runtime);
    // Leaving has opened the pause menu. "BACK" stays there, while "OK" also resumes the match.
    return gadget == "OK" ? resume_match_pause(runtime) : void();
  }
  const auto pressed = [&](std::string_view name) { return base::same_letters(gadget, name); };
  if (pressed("Start")) {
    play_interface_sound(runtime, "BigButton");
    // The stream has to be stopped by hand here, as nothing in the start of the mission below is
    // told of it.
    stop_briefing_audio(sounds(runtime));
    return start_campaign_mission(runtime);
  }
  if (pressed("PrevMenu")) {
    stop_briefing_audio(sounds(runtime));
    play_interface_sound(runtime, "Previous");
    return load(runtime, briefing.return_screen);
  }
  if (pressed("SHUTUP")) {
    switch_narration(runtime);
  } else if (pressed("TextRegion") || pressed("MOREBAR")) {
    // An empty briefing makes no sound for a page that isn't there.
    if (!briefing.pager.lines.empty()) play_interface_sound(runtime, "More");
    briefing.pager.next_page();
    // Starts the blinking afresh, so the new page can be read steadily at first.
    briefing.touched = SDL_GetTicks();
  }
  show_narration(runtime);
  rebuild_surface(runtime);
}

// Finds the button that stands for "go on" or "back" under its present name and clicks it. False
// means that it is missing or inactive, and nothing has happened.
bool press_briefing_default(Runtime& runtime, bool back) {
  const bool in_match = briefing_of(runtime).in_match;
  const char* name = back ? (in_match ? "BACK" : "PrevMenu") : in_match ? "OK" : "Start";
  const auto* gadget = widget(runtime, name);
  if (!gadget || !gadget->common.active) return false;
  click_briefing_gadget(runtime, name);
  return true;
}

// Being muted, having sounds off or having no file is no error: it returns without a message. Only
// a stream that fails to start is reported.
void play_briefing_narration(Runtime& runtime, const std::string& file, u32 delay) {
  if (runtime.options.mute || !sounds_on(runtime) || file.empty()) return;
  std::string error;
  // Turns ticks into milliseconds, multiplying first so that the whole-number division loses less:
  // at 30 ticks a second, 60 would become 2000.
  if (sounds(runtime).player.play_stream(narration_file(runtime, file), delay * 1000 / ticks_a_second, error)) return;
  audio::tell_sound_problem("briefing narration", error);
}

void stop_briefing_audio(Sounds& sounds) { sounds.player.stop_stream(); }

}  // namespace zq::app
