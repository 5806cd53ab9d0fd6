/*
 * Keeps the graphics preset in a preferences file and offers the presets in a small form behind a
 * window menu item. Installing loads the file and puts its preset in force; if that yields no
 * menu, no item is added. Each time the item is chosen the form is refreshed and then run, and a
 * click selects the preset, saves it and hides the form. The map that was loaded is the one
 * written back. While a preset is forced, the choices are disabled and a click changes nothing.
 */
#include "app/drawing/metal/quality-menu.h"

#include <iostream>

#include "app/controls/input/window-menu.h"
#include "data/languages.h"
#include "render/scene/quality.h"

namespace zq::app {
namespace {

namespace forms = platform::forms;
namespace render = kry::render;
using data::languages::interface_text;

constexpr const char *title = "Graphics Quality", *file_name = "graphics-quality.prefs";
constexpr const char *format_key = "format", *our_format = "1", *preset_key = "quality_preset";
// The five rows are three choices, the sample line and the button. The form is thus 324 wide and 5
// * 28 + 3 * 12 = 176 high; a further choice needs a further row here.
constexpr int margin = 12, width = 300, row_height = 28, rows = 5;

constexpr struct {
  int id;
  render::QualityPreset preset;
  const char* label;
} choices[] = {{QualityMenu::low_id, render::QualityPreset::low, "Low quality"},
               {QualityMenu::standard_id, render::QualityPreset::standard, "Standard"},
               {QualityMenu::high_id, render::QualityPreset::high, "High quality"}};

void report(const std::exception& error) { std::cerr << "Graphics quality settings: " << error.what() << '\n'; }

std::string samples_line() {
  const auto counts = render::reported_sample_counts();
  if (!counts) return std::string{interface_text("Native MSAA: not yet rendered")};
  std::string text{interface_text("Native MSAA: %u requested, %u active")};
  // Each pass replaces the first placeholder still left, so counts of 8 and 4 give "8 requested, 4
  // active". A translation must keep that order; a missing placeholder is passed over.
  for (const u32 count : {counts->requested, counts->active})
    if (const std::size_t at = text.find("%u"); at != text.npos) text.replace(at, 2, std::to_string(count));
  return text;
}

}  // namespace

std::unique_ptr<QualityMenu> QualityMenu::open(const std::filesystem::path& file) {
  platform::preferences::Map stored;
  try {
    stored = platform::preferences::load(file);
  } catch (const std::exception& error) {
    report(error);
    return nullptr;
  }
  // A file without a format entry is accepted, but any value other than ours is turned away before
  // its preset is read.
  if (stored.contains(format_key) && stored[format_key] != our_format) return nullptr;
  if (stored.contains(preset_key))
    if (const auto preset = render::parse_preset(stored[preset_key])) render::select_quality_preset(*preset);
  return std::make_unique<QualityMenu>(file, std::move(stored));
}

QualityMenu::QualityMenu(std::filesystem::path file, platform::preferences::Map preferences)
    : file_(std::move(file)),
      preferences_(std::move(preferences)),
      form_({{}, width + 2 * margin, rows * row_height + 3 * margin}) {
  int top = margin;
  const auto next_row = [&] { return forms::Rect{margin, std::exchange(top, top + row_height), width, row_height}; };
  for (const auto& choice : choices) form_.add(choice.id, forms::Kind::check, next_row());
  form_.add(samples_id, forms::Kind::label, next_row());
  // The choices start at 12, 40 and 68 and the label at 96; this extra margin puts the button at
  // 136, which leaves 12 below it.
  top += margin;
  form_.add(forms::cancel_id, forms::Kind::button, next_row());
  // As in a menu, one click chooses and closes.
  form_.on_command = [this](int id, forms::Notice) {
    // The Close button arrives here too: its id is not among the choices, so pick returns at once
    // and the form just hides.
    pick(id);
    form_.hide();
  };
  refresh();
}

// Language, sample counts and the preset in force can change between two showings, so everything
// is set afresh.
void QualityMenu::refresh() {
  form_.title(std::string{interface_text(title)});
  form_.set_text(forms::cancel_id, interface_text("Close"));
  for (const auto& choice : choices) {
    form_.set_text(choice.id, interface_text(choice.label));
    form_.enable(choice.id, !render::forced_preset());
    form_.check(choice.id, choice.preset == render::quality_preset());
  }
  form_.set_text(samples_id, samples_line());
}

void QualityMenu::pick(int id) {
  const auto choice = std::ranges::find_if(choices, [&](const auto& c) { return c.id == id; });
  if (choice == std::end(choices) || render::forced_preset()) return;
  // The preset takes effect before the file is written, so a failed save does not undo it.
  render::select_quality_preset(choice->preset);
  preferences_[format_key] = our_format;
  preferences_[preset_key] = render::preset_name(choice->preset);
  try {
    platform::preferences::save(file_, preferences_);
  } catch (const std::exception& error) {
    report(error);  // the choice holds for this run
  }
  refresh();
}

void install_quality_menu() {
  try {
    const std::shared_ptr menu = QualityMenu::open(platform::preferences::data_directory() / file_name);
    if (!menu) return;
    // The callback shares ownership of the menu, which keeps the form and its preferences alive
    // after this function returns.
    add_window_menu_item(title, [menu](SDL_Window* window) {
      menu->refresh();
      run_over_game_window(window, menu->form());
    });
  } catch (const std::exception& error) {
    report(error);
  }
}

}  // namespace zq::app
