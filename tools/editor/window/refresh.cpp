// The document in the window's controls, and the way back.
#include <algorithm>
#include <charconv>
#include <stdexcept>
#include <utility>

#include "editor/window/app.h"
#include "present/text/game-text.h"

namespace kry::editor {
namespace {

using native::Settings;

// 16 MiB, 16,777,216 bytes. read_draft holds the source and the briefing to it separately, counted
// after conversion by stored().
constexpr std::size_t max_text_bytes = 16u << 20;

constexpr std::pair<const char*, std::string Settings::*> text_fields[] = {
    {"id", &Settings::map_id},       {"name", &Settings::name},           {"description", &Settings::description},
    {"faction", &Settings::faction}, {"following", &Settings::following},
};
constexpr std::pair<const char*, int Settings::*> number_fields[] = {
    {"water", &Settings::water},
    {"surface", &Settings::surface_metal},
    {"humanmetal", &Settings::human_metal},
    {"humanenergy", &Settings::human_energy},
    {"computermetal", &Settings::computer_metal},
    {"computerenergy", &Settings::computer_energy},
};

// Marks the time in which the editor itself fills the controls. The destructor puts back the value
// it found instead of false, so a guard inside another one leaves the flag raised until the outer
// ends, and an exception cannot leave it stuck.
struct Refreshing {
  App& app;
  bool before = std::exchange(app.refreshing, true);
  ~Refreshing() { app.refreshing = before; }
};

std::string shown(const std::string& text) { return zq::present::decode_game_text(text, true); }

// The game reads its own code page. Letters that it lacks stay UTF-8, so that at least the editor knows them again.
std::string stored(const std::string& text) {
  std::string bytes;
  // Takes one letter at a time. A byte that starts no valid UTF-8 sequence counts as a letter of
  // length 1 and is copied as it is, so the loop always moves on.
  for (std::string_view rest = text; !rest.empty();) {
    const auto letter = zq::present::utf8_sequence(rest);
    const auto byte = letter ? zq::present::code_page_byte(letter->code_point) : std::nullopt;
    const std::size_t length = letter ? letter->length : 1;
    byte ? void(bytes += static_cast<char>(*byte)) : void(bytes += rest.substr(0, length));
    rest.remove_prefix(length);
  }
  // The bytes are used only if shown() turns them back into the same text. Otherwise the whole
  // text stays UTF-8, not just the letters at fault.
  return shown(bytes) == text ? bytes : text;  // a few pairs of bytes would be read as one letter
}

// Stops at the first missing number, so the row index is also the schema number; show_texts relies
// on that when it selects controller.schema.
std::vector<std::string> schema_rows(const Document& document) {
  std::vector<std::string> rows;
  for (int n = 0; n <= native::max_schema && document.find_schema(n); ++n) {
    rows.push_back(std::to_string(n) + ": " + shown(document.find_schema(n)->get("Type")));
  }
  return rows;
}

}  // namespace

void App::refresh() {
  show_texts();
  show_condition();
  std::vector<std::string> maps = controller.catalog ? controller.catalog->map_files : std::vector<std::string>{};
  for (std::string& name : maps) name = shown(name);
  window.set_items(id::installed_map_list, std::move(maps));
  window.select(id::installed_map_list, 0);
  enable_controls();
  const auto& map = controller.document.map;
  report(std::to_string(map.width) + " x " + std::to_string(map.height) + " cells; " +
         (preview.software_device() ? "Direct3D software preview" : "Direct3D hardware preview"));
  window.repaint(id::preview);
}

void App::show_texts() {
  const Refreshing guard{*this};
  // An edit may have removed the chosen difficulty.
  const std::vector<std::string> schemas = schema_rows(controller.document);
  // With rows 0 to 2, a chosen schema 3 falls back to 0 before the list is asked to select it.
  if (controller.schema >= std::ssize(schemas)) controller.schema = 0;
  window.set_items(id::schema_list, schemas);
  window.select(id::schema_list, controller.schema);
  // Kept as the last mission text known to parse: autosave falls back on it while the typed source
  // is not a valid mission.
  sound_source = controller.document.mission.serialize();
  window.set_text(id::source_edit, shown(sound_source));
  window.set_text(id::briefing_edit, shown(controller.document.briefing));
  const Settings settings = controller.settings();
  for (const auto& [key, member] : text_fields) write(key, shown(settings.*member));
  for (const auto& [key, member] : number_fields) write(key, std::to_string(settings.*member));
  window.title(read("name") + " | " + program_title);
  // Cleared last, when controls and document agree again. autosave skips a document that is
  // neither dirty nor has a changed draft.
  draft_changed = header_changed = false;
}

void App::show_condition() {
  const Refreshing guard{*this};
  // The chosen row picks the header key; a document without that key shows the template's first
  // value instead.
  const auto [key, first_value] = objective_templates().at(selection(id::objective_list));
  write("condition", shown(controller.document.header().get(key, first_value)));
}

void App::enable_controls() {
  const bool uniform_metal = controller.document.map.version == zq::formats::tnt::plain_version;
  for (const forms::Control& control : window.controls()) {
    if (control.kind == forms::Kind::label) continue;
    // The surface field is open only for maps of the plain version. Cancel works the other way
    // round from the rest: it needs a running job that can be cancelled.
    const bool usable = !busy && (control.id != fields.at("surface") || uniform_metal);
    window.enable(control.id, control.id == id::cancel_work ? busy && job.cancellable
                              : control.id == id::preview   ? true
                                                            : usable);
  }
}

void App::write(const std::string& key, std::string_view text) { window.set_text(fields.at(key), text); }
std::string App::read(const std::string& key) const { return window.text(fields.at(key)); }
int App::selection(int list) const { return std::max(window.at(list).selection, 0); }

// The whole text must be one number that fits an int. "-5" passes; an empty field, " 12", "+5",
// "12a" and 3000000000 throw.
int App::integer(const std::string& key) const {
  const std::string text = read(key);
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc{} || end != text.data() + text.size()) {
    throw std::runtime_error("Enter a whole number in each numeric field");
  }
  return number;
}

// Fields that nobody changed are the document's own.
Draft App::read_draft(bool leave_out_unusable) const {
  Draft draft{stored(window.text(id::source_edit)), stored(window.text(id::briefing_edit)), controller.settings(),
              header_changed};
  if (std::max(draft.source.size(), draft.briefing.size()) > max_text_bytes) {
    throw std::runtime_error("Text exceeds the editor size limit");
  }
  for (const auto& [key, member] : text_fields) {
    // Compared in shown form, so a value that would not survive the way through the control and
    // back is left alone unless somebody edited it.
    if (read(key) != shown(draft.settings.*member)) draft.settings.*member = stored(read(key));
  }
  for (const auto& [key, member] : number_fields) {
    try {
      // integer() throws before the assignment, so with leave_out_unusable, as autosave asks for,
      // a half-typed number leaves the document's own value in place.
      draft.settings.*member = integer(key);
    } catch (const std::runtime_error&) {
      if (!leave_out_unusable) throw;
    }
  }
  return draft;
}

std::string App::read_condition() const { return stored(read("condition")); }

}  // namespace kry::editor
