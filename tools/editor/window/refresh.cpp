// The document in the window's controls, and the way back.
#include <algorithm>
#include <charconv>
#include <stdexcept>
#include <utility>

#include "base/utf8.h"
#include "editor/window/app.h"
#include "present/text/game-text.h"

namespace kry::editor {
namespace {

using native::Settings;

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

struct Refreshing {
  App& app;
  bool before = std::exchange(app.refreshing, true);
  ~Refreshing() { app.refreshing = before; }
};

std::string shown(const std::string& text, bool in_code_page) {
  return in_code_page || !zq::base::well_formed_utf8(text) ? zq::present::decode_game_text(text, false) : text;
}

// Texts that came in the game's code page go back to it, unless one has gained a letter that it lacks.
void encode_again(std::initializer_list<std::string*> texts) {
  for (const std::string* text : texts) {
    if (shown(zq::present::encode_game_text(*text, false), true) != *text) return;
  }
  for (std::string* text : texts) *text = zq::present::encode_game_text(*text, false);
}

std::vector<std::string> schema_rows(const Document& document) {
  std::vector<std::string> rows;
  for (int n = 0; n <= native::max_schema && document.find_schema(n); ++n) {
    rows.push_back(std::to_string(n) + ": " + shown(document.find_schema(n)->get("Type"), false));
  }
  return rows;
}

}  // namespace

void App::refresh() {
  show_texts();
  show_condition();
  window.set_items(id::schema_list, schema_rows(controller.document));
  window.select(id::schema_list, controller.schema);
  std::vector<std::string> maps = controller.catalog ? controller.catalog->map_files : std::vector<std::string>{};
  for (std::string& name : maps) name = shown(name, false);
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
  const std::string source = controller.document.mission.serialize(), &briefing = controller.document.briefing;
  mission_in_code_page = !zq::base::well_formed_utf8(source);
  briefing_in_code_page = !zq::base::well_formed_utf8(briefing);
  window.set_text(id::source_edit, shown(source, mission_in_code_page));
  window.set_text(id::briefing_edit, shown(briefing, briefing_in_code_page));
  const Settings settings = controller.settings();
  for (const auto& [key, member] : text_fields) write(key, shown(settings.*member, mission_in_code_page));
  for (const auto& [key, member] : number_fields) write(key, std::to_string(settings.*member));
  window.title(read("name") + " | " + program_title);
  draft_changed = header_changed = false;
}

void App::show_condition() {
  const Refreshing guard{*this};
  const auto [key, first_value] = objective_templates().at(selection(id::objective_list));
  write("condition", shown(controller.document.header().get(key, first_value), mission_in_code_page));
}

void App::enable_controls() {
  const bool uniform_metal = controller.document.map.version == zq::formats::tnt::plain_version;
  for (const forms::Control& control : window.controls()) {
    if (control.kind == forms::Kind::label) continue;
    const bool usable = !busy && (control.id != fields.at("surface") || uniform_metal);
    window.enable(control.id, control.id == id::cancel_work ? busy && job.cancellable : usable);
  }
}

void App::write(const std::string& key, std::string_view text) { window.set_text(fields.at(key), text); }
std::string App::read(const std::string& key) const { return window.text(fields.at(key)); }
int App::selection(int list) const { return std::max(window.at(list).selection, 0); }

int App::integer(const std::string& key) const {
  const std::string text = read(key);
  int number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
  if (error != std::errc{} || end != text.data() + text.size()) {
    throw std::runtime_error("Enter a whole number in each numeric field");
  }
  return number;
}

Settings App::read_settings() const {
  Settings settings;
  for (const auto& [key, member] : text_fields) settings.*member = read(key);
  for (const auto& [key, member] : number_fields) settings.*member = integer(key);
  return settings;
}

Draft App::read_draft() const {
  Draft draft{window.text(id::source_edit), window.text(id::briefing_edit), read_settings(), header_changed};
  if (mission_in_code_page) encode_again({&draft.source, &draft.settings.name, &draft.settings.description});
  if (briefing_in_code_page) encode_again({&draft.briefing});
  if (std::max(draft.source.size(), draft.briefing.size()) > max_text_bytes) {
    throw std::runtime_error("Text exceeds the editor size limit");
  }
  return draft;
}

std::string App::read_condition() const {
  std::string text = read("condition");
  if (mission_in_code_page) encode_again({&text});
  return text;
}

}  // namespace kry::editor
