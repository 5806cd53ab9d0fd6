// Unit language check: the bottom bar has the texts of the unit files in the player's language, and the menus fit it.
#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/text/interface-language.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/menus/pause-menu.h"
#include "assets/store/asset-store.h"
#include "checks/frames/frame-comparison.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/synthetic-clicks.h"
#include "data/data-layout.h"
#include "formats/tdf.h"
#include "ui/hud/readouts.h"

namespace zq::app {
namespace {

using data::languages::Language;
using present::world_renderer::Surface;
using ui::hud::Readout;

// Compares the HUD's unit texts in the chosen language with texts read afresh from the unit files,
// then looks for exit menu captions that run past their buttons. check_unit_language sets the
// language that the methods share, starts a match and opens the commander's first build page. The
// buttons found there are hovered one by one, and the first whose texts differ from the file's
// plain ones serves for a change to English and back, judged by the pixels of the bottom bar. The
// pause menu comes last, because it covers the match until it is resumed.
constexpr std::size_t longest_name = 31, longest_description = 63;

// The name does double duty: it is the gadget's name in the page and the unit type whose file is
// read.
struct Button {
  std::string name;
  MapPoint centre;
};

std::string in_quotes(std::string_view text) { return "'" + std::string{text} + "'"; }

// Points outside the first picture count as equal, so callers may scan past its edges. The second
// picture must be at least as large as the first, since its size is not tested.
bool differs_at(const Surface& a, const Surface& b, i32 x, i32 y) {
  if (x < 0 || y < 0 || x >= static_cast<i32>(a.width) || y >= static_cast<i32>(a.height)) return false;
  return colour_at(a, x, y) != colour_at(b, x, y);
}

// In a line of text that begins at `line`.
i32 differing_pixels(const Surface& a, const Surface& b, const ui::hud::HudRect& line) {
  // Scans at least 9 rows and 200 columns beyond the line's width, so that text running past its
  // box still counts. A line with no width or height of its own is scanned as 201 by 9 pixels.
  i32 count = 0;
  for (i32 y = line.y; y < line.y + std::max(line.h, 9); ++y)
    for (i32 x = line.x; x < line.x + std::max(line.w, 1) + 200; ++x) count += differs_at(a, b, x, y);
  return count;
}

struct LanguageCheck : HudCheck {
  using HudCheck::HudCheck;
  // Null until check_unit_language has set it; the methods below use it without a test, so it must
  // be set and required first.
  const Language* language = nullptr;

  void picture(const char* suffix) const { snapshot("native-unit-language-" + std::string{language->tag} + suffix); }

  // Read here anew, and not through what the game has made of the file. Without a prefix: the file's own texts.
  Readout file_texts(const std::string& type, std::string_view prefix) const {
    const std::string path =
        data::defs::data_path(data::defs::DataDirectory::units, type + "." + data::defs::unit_extension());
    const std::vector<u8> bytes = runtime.assets.read(path).bytes;
    formats::tdf::OwnedDocument file;
    const bool parsed = file.parse({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    const auto* info = parsed ? formats::tdf::find_child(&file.root, "UNITINFO") : nullptr;
    require(info, "cannot read the unit file", path);
    // Looks for the key with the language's prefix first and falls back to the plain key, so a
    // unit without a translation answers its own texts. Both are cut at 31 or 63 characters,
    // because the text shown is compared with them whole.
    const auto value = [&](const char* key, std::size_t longest) {
      const char* own = formats::tdf::find_value(info, (std::string{prefix} + key).c_str());
      return std::string{(own ? std::string_view{own} : formats::tdf::find_text(info, key)).substr(0, longest)};
    };
    return {value("name", longest_name), value("description", longest_description)};
  }

  // Moves the pointer and makes sure that the HUD reports this very gadget under it before reading
  // the texts. The caller passes the message for a missing readout, so that a failure tells which
  // step it came from.
  Readout point_at(const Button& button, const char* nothing_shown) const {
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, button.centre);
    require(hovered_gadget_name(hud_page(runtime)) == button.name, "the pointer is not over the build button",
            button.name);
    const auto readout = ui::hud::build_button_readout(world(), button.name);
    require(readout.has_value(), nothing_shown, button.name);
    return *readout;
  }
  // Draws the match first, so that the picture has the pointer and the language as they are now.
  Surface bars() const {
    render_match_surface(runtime);
    return match_pictures(runtime).hud;
  }

  std::vector<Button> open_first_page() const {
    select_alone(commander());
    require(page().build_page == 1, "did not open the commander's first build page");
    std::vector<Button> buttons;
    const auto& gadgets = hud_gadgets(runtime);
    for (std::size_t i = 0; i < gadgets.size(); ++i) {
      const auto& common = gadgets[i].common;
      // Keeps gadgets that have a size and whose name is a unit type. CORBUILD is left out by
      // name, before it is looked up as a type.
      if (common.width > 0 && common.height > 0 && common.name != "CORBUILD" && type(common.name) != 0)
        buttons.push_back({common.name, hud_gadget_centre(runtime, i)});
    }
    require(!buttons.empty(), "found no build button on the commander's first page");
    return buttons;
  }

  // True when the language has texts of its own for it.
  bool check_button(const Button& button) const {
    const Readout shown = point_at(button, "the bottom bar shows nothing for");
    const Readout wanted = file_texts(button.name, language->game_name), plain = file_texts(button.name, "");
    // The bar writes more after the name, beginning with two spaces and "M:", so only the start
    // can be compared. With the separator included, a name that merely begins with the wanted one
    // does not pass.
    require(shown.name.starts_with(wanted.name + "  M:"),
            "NAME shows " + in_quotes(shown.name) + " for " + button.name + ", not", in_quotes(wanted.name));
    require(shown.description == wanted.description,
            "DESCRIPTION shows " + in_quotes(shown.description) + " for " + button.name + ", not",
            in_quotes(wanted.description));
    // A language whose keys are missing from the file fell back to the plain texts above, so both
    // readings are equal and the answer is false.
    return plain.name != wanted.name || plain.description != wanted.description;
  }

  // The commander's name is compared whole, as unit_display_name adds no cost after it, and is
  // answered for the closing message.
  std::string check_commander() const {
    const std::string wanted = file_texts(type_name(commander()), language->game_name).name;
    const UnitDef* definition = definition_of(world(), unit(commander()));
    require(definition, "the commander has no unit type");
    const std::string_view shown = data::languages::unit_display_name(*definition);
    require(shown == wanted, "UNITNAME shows " + in_quotes(shown) + " for the commander, not", in_quotes(wanted));
    return wanted;
  }

  // Takes three pictures with the pointer on the same button: in the language, in English and in
  // the language again. The pointer is sent anew after each change, before the bar is read or
  // drawn.
  void change_to_english_and_back(const Button& button) const {
    constexpr i32 least_change = 8;  // pixels
    const Language& english = data::languages::english();
    const auto& lines = hud_look(runtime).layout;
    point_at(button, "the bottom bar shows nothing for");
    const Surface before = bars();

    set_language_choice(runtime, english.tag);
    const Readout shown = point_at(button, "the bottom bar shows nothing in English for");
    const Readout wanted = file_texts(button.name, english.game_name),
                  own = file_texts(button.name, language->game_name);
    require(shown.name.starts_with(wanted.name + "  M:") && shown.description == wanted.description,
            "English does not show the unit file's own texts for", button.name);
    const Surface changed = bars();
    // Texts that are equal in both languages need not change a pixel, so such a line passes
    // without a comparison. Otherwise at least 8 pixels must differ.
    require(wanted.name == own.name || differing_pixels(before, changed, lines.name) >= least_change,
            "NAME did not change between the language and English for", button.name);
    require(
        wanted.description == own.description || differing_pixels(before, changed, lines.description) >= least_change,
        "DESCRIPTION did not change between the language and English for", button.name);
    picture("-english.ppm");

    set_language_choice(runtime, language->tag);
    point_at(button, "the bottom bar shows nothing for");
    // Coming back is held to a stricter measure than changing: not one pixel of the name's line
    // may differ from the first picture.
    require(differing_pixels(before, bars(), lines.name) == 0, "NAME did not come back in the language for",
            button.name);
  }

  // The highest dialog's buttons exchange their captions with these.
  static void swap_captions(std::vector<std::string>& captions) {
    // Called with an empty list, it blanks the captions and keeps them in the list; called again
    // with the same list, it puts them back. Entries stand at their gadget's index, and those of
    // gadgets that are no buttons stay empty. A dialog must be open.
    ui::frontend_dialogs::Dialog& dialog = *ui::frontend_dialogs::dialog_top();
    captions.resize(dialog.resources.layout.size());
    for (std::size_t i = 0; i < captions.size(); ++i) {
      if (auto* button = std::get_if<ui::gui_layout::ButtonFields>(&dialog.resources.layout[i].fields))
        std::swap(button->text, captions[i]);
    }
    dialog_changed(dialog);
  }

  // Draws the panel with and without its captions, so that the pixels that differ are those the
  // captions draw. Of these it counts the ones that lie in no active gadget.
  i32 caption_pixels_outside_buttons() const {
    const Rect32 panel = open_panel_rect(runtime);
    std::vector<Rect32> gadgets;
    // Leaves out the layout's first entry. A rectangle as large as the panel in this list would
    // cover each pixel, and the count would always be 0.
    for (const auto& gadget : std::span{ui::frontend_dialogs::dialog_top()->resources.layout}.subspan(1))
      if (gadget.common.active) gadgets.push_back(panel_gadget_rect(runtime, gadget.common.name));

    std::vector<std::string> captions;
    const Surface with = frame();
    swap_captions(captions);
    const Surface without = frame();
    // The captions go back before the counting, so that the dialog is whole again for the steps
    // after it.
    swap_captions(captions);
    i32 count = 0;
    // The right and bottom edges belong to the panel, hence <= in both loops.
    for (i32 y = panel.top; y <= panel.bottom; ++y) {
      for (i32 x = panel.left; x <= panel.right; ++x) {
        const auto covers = [x, y](const Rect32& rect) { return base::geometry::rect_contains_point(&rect, x, y); };
        count += differs_at(with, without, x, y) && std::ranges::none_of(gadgets, covers);
      }
    }
    return count;
  }

  // Answers what its RESTART says.
  std::string check_exit_menu() const {
    const std::string path = data::defs::gui_path("EXITMENU.GUI");
    show_match_pause_menu(runtime);
    picture("-menu.ppm");
    activate_pause_gadget(runtime, "EXIT");
    require(top_panel_is("EXITMENU"), "EXIT did not open", path);
    picture("-exit-menu.ppm");

    // Without a translation the button is expected to keep the English word.
    const char* translated = game_translation(runtime, "Restart");
    const std::string wanted = translated ? translated : "Restart", shown = panel_text("RESTART");
    require(shown == wanted, "RESTART reads " + in_quotes(shown) + ", not", in_quotes(wanted));
    const i32 outside = caption_pixels_outside_buttons();
    require(outside == 0,
            "the captions of " + path + " draw " + std::to_string(outside) + " pixels past their buttons in",
            language->tag);
    // Closes the exit menu and then the pause, so that the match is not left paused for what
    // follows.
    activate_pause_gadget(runtime, "CANCEL");
    resume_match_pause(runtime);
    return shown;
  }
};

}  // namespace

void check_unit_language(Runtime& runtime) {
  LanguageCheck check{runtime, "unit language check"};
  const std::string& tag = runtime.options.check_unit_language;
  // One assignment for both: the local pointer is for this function, the member for the check's
  // methods.
  const Language* language = check.language = data::languages::find_by_tag(tag);
  check.require(language, "names no language the game knows:", tag);
  const std::string_view shown = shown_language(runtime).tag;
  // Without this, a match shown in another language would fail later at a unit's text, far from
  // the cause.
  check.require(shown == language->tag, "shows " + std::string{shown} + ", not " + tag);
  check.start_skirmish();

  const std::vector<Button> buttons = check.open_first_page();
  const Button* translated = nullptr;
  for (const Button& button : buttons) {
    // check_button stands first in the condition so that it runs for each button, also after a
    // translated one is found. The pointer kept here points into the list, which must not change
    // until it has been used.
    if (check.check_button(button) && !translated) translated = &button;
  }
  check.picture("-build-menu.ppm");
  const std::string commander = check.check_commander();
  // In English the files' own texts are the expected ones, so finding no difference is a failure
  // for the other languages only.
  check.require(translated || language == &data::languages::english(),
                "found no unit on the commander's first page whose file differs in", language->tag);
  if (translated) check.change_to_english_and_back(*translated);
  const std::string restart = check.check_exit_menu();

  check.say(std::string{language->english_name} + ", " + std::to_string(buttons.size()) +
            " build buttons showed their unit files' names and descriptions in it" +
            (translated ? ", and " + translated->name + "'s changed back to English and returned" : "") +
            "; the commander is " + in_quotes(commander) + "; the exit menu's RESTART reads " + in_quotes(restart) +
            ", each caption within its button");
}

}  // namespace zq::app
