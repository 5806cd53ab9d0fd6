// The editor's controls, and where they stand.
#include <algorithm>

#include "editor/window/app.h"

namespace kry::editor {
namespace {

using forms::Kind;

// Creates the window's controls and places them. create_controls fills the four side pages through
// Page, which notes the control numbers in App::pages and the number behind every field key in
// App::fields. lay_out then walks those lists to work out positions from the window's size, and
// show_tabs reveals the view and the page that the two tab rows select. Controls must therefore
// exist before lay_out runs, and the order in which a page is filled is its order on screen.
constexpr std::size_t max_text_length = 16u << 20, max_field_length = 16384;
// From left to right. With 80 wide buttons every 83, the twelfth starts at 919 and ends at 999,
// within the window's smallest width of 1100.
constexpr std::pair<int, const char*> tool_bar[] = {{id::new_map, "New"},
                                                    {id::open, "Open"},
                                                    {id::import_tnt, "Import TNT"},
                                                    {id::save, "Save"},
                                                    {id::save_as, "Save as"},
                                                    {id::export_package, "Export"},
                                                    {id::playtest, "Playtest"},
                                                    {id::undo, "Undo"},
                                                    {id::redo, "Redo"},
                                                    {id::validate, "Validate"},
                                                    {id::apply_edits, "Apply edits"},
                                                    {id::cancel_work, "Cancel work"}};

// Fills one page of the side panel, from the top.
struct Page {
  App& app;
  // Refers to the entry in App::pages, so a Page can be passed by value and still fill the
  // window's own list.
  std::vector<int>& controls;

  forms::Control& add(int control, Kind kind, std::string_view text = {}) {
    controls.push_back(control);
    // The rectangle stays empty until lay_out places the control.
    return app.window.add(control, kind, {}, text);
  }

  void list(int control, std::vector<std::string> items) {
    add(control, Kind::choice).items = std::move(items);
    app.window.select(control, 0);
  }

  void field(const std::string& key, std::string_view label, std::string_view text = {}) {
    // Counts the fields of all pages so far, so label and edit share an offset: "radius" is 0 and
    // gets 2000 and 1000, "strength" gets 2001 and 1001. Keys must be unique: emplace ignores a
    // repeated one, the count stands still, and the next field would get the same numbers.
    const int number = static_cast<int>(app.fields.size());
    add(id::first_label + number, Kind::label, label);
    add(id::first_field + number, Kind::edit, text).limit = max_field_length;
    app.fields.emplace(key, id::first_field + number);
  }
};

void fill_brush_page(Page page) {
  // The position in this list is the tool number that App::stroke passes on and compares with
  // native::place_unit and others, so the order must match theirs.
  page.list(id::tool_list, {"Raise terrain", "Lower terrain", "Smooth terrain", "Flatten terrain", "Paint tile",
                            "Paint metal", "Place unit", "Place feature", "Set player start", "Erase placements",
                            "Paint terrain feature", "Erase terrain feature", "Scatter features"});
  // App::stroke and new_map look fields up by these keys. A label can be reworded freely, but a
  // key must change in both places. The ranges in the labels are not enforced here.
  page.field("radius", "Brush radius (cells, 0-64)", "3");
  page.field("strength", "Strength (1-255)", "2");
  page.field("value", "Height / metal / tile / feature index", "32");
  page.field("player", "Player slot (1-10)", "1");
  page.field("unit", "Unit definition", "ARMCOM");
  page.field("feature", "Feature definition");
  page.add(id::mirror_x, Kind::check, "Mirror X");
  page.add(id::mirror_z, Kind::check, "Mirror Z");
  page.field("width", "New map width (even cells, 16-1024)", "128");
  page.field("height", "New map height", "128");
  page.add(id::reset_camera, Kind::button, "Reset camera");
}

void fill_mission_page(Page page) {
  // Numbering goes on from the eight brush fields, so "id" is 1008 with its label 2008.
  page.field("id", "Map ID", "untitled");
  page.field("name", "Mission name");
  page.field("description", "Description");
  page.field("water", "Water height (0-255)", "0");
  page.field("surface", "Uniform surface metal", "1");
  page.field("humanmetal", "Human initial metal", "1000");
  page.field("humanenergy", "Human initial energy", "1000");
  page.field("computermetal", "Computer initial metal", "1000");
  page.field("computerenergy", "Computer initial energy", "1000");
  page.field("faction", "Campaign faction (ARM / CORE / ALL)", "ARM");
  page.field("following", "Following map IDs, comma separated");
}

void fill_objectives_page(Page page) {
  std::vector<std::string> keys;
  // Keeps the order of the templates, because change_condition uses the selection as an index into
  // them.
  for (const auto& objective : objective_templates()) keys.push_back(objective.first);
  page.list(id::objective_list, std::move(keys));
  page.field("condition", "Condition value", "1");
  page.add(id::set_condition, Kind::button, "Set condition");
  page.add(id::remove_condition, Kind::button, "Remove condition");
}

void fill_content_page(Page page) {
  page.add(id::choose_game_data, Kind::button, "Choose game data");
  page.list(id::installed_map_list, {});
  page.add(id::import_installed, Kind::button, "Import installed map");
  page.add(id::add_tiles, Kind::button, "Add terrain tiles");
  page.add(id::load_palette, Kind::button, "Load palette");
}

}  // namespace

void App::create_controls() {
  // show_tabs matches tabs by position, so these names must stay in the order of its views and of
  // App::pages.
  window.add(id::main_tabs, Kind::tabs, {}).items = {"Terrain and placements", "Mission source", "Briefing"};
  window.add(id::side_tabs, Kind::tabs, {}).items = {"Brush", "Mission", "Objectives", "Content"};
  window.select(id::main_tabs, 0);
  window.select(id::side_tabs, 0);
  window.add(id::source_edit, Kind::text, {}, {}, forms::fixed_font).limit = max_text_length;
  window.add(id::briefing_edit, Kind::text, {}).limit = max_text_length;
  int x = 6;
  for (const auto& [control, text] : tool_bar) {
    window.add(control, Kind::button, {x, 6, 80, 28}, text);
    x += 83;
  }
  window.add(id::schema_list, Kind::choice, {});
  fill_brush_page({*this, pages[0]});
  fill_mission_page({*this, pages[1]});
  fill_objectives_page({*this, pages[2]});
  fill_content_page({*this, pages[3]});
  window.add(id::status, Kind::label, {});
}

void App::lay_out(int width, int height) {
  // Below 870 the main area stops shrinking and the side panel gives way instead. At 1320 the
  // panel starts at 960 and is 344 wide; at 800 it starts at 510 and is 274 wide, still 16 short
  // of the window's edge.
  const int w = std::max(width, 870), h = std::max(height, 280);
  const int side_x = w - 360, side_width = width - w + 344;
  window.place(id::main_tabs, {6, 40, w - 382, h - 80});
  window.place(id::side_tabs, {w - 370, 40, side_width + 20, h - 80});
  window.place(id::schema_list, {side_x, 70, side_width, 26});
  for (const int view : {id::preview, id::source_edit, id::briefing_edit})
    window.place(view, {14, 74, w - 398, h - 120});
  for (const std::vector<int>& page : pages) {
    // All pages start at the same height, as one is shown at a time. A field takes 52 with its
    // label and gaps, so the eleven of the mission page end at 676; nothing here scrolls.
    int y = 108;
    for (const int control : page) {
      const int row = window.at(control).kind == Kind::label ? 18 : 26;
      window.place(control, {side_x, y, side_width, row});
      y += row + 4;
    }
  }
  window.place(id::status, {10, height - 26, width - 20, 22});
  show_tabs();
}

void App::show_tabs() {
  int tab = 0;
  for (const int view : {id::preview, id::source_edit, id::briefing_edit}) {
    // The three views share one rectangle, so exactly the selected one may be visible.
    window.reveal(view, selection(id::main_tabs) == tab++);
  }
  for (int page = 0; page < std::ssize(pages); ++page) {
    for (const int control : pages[page]) window.reveal(control, selection(id::side_tabs) == page);
  }
}

}  // namespace kry::editor
