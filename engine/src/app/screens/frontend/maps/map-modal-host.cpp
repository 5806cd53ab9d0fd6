// What the map selection asks of the program.
#include <cstdio>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/setup/seats/seating.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/maps/map-picture.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "assets/store/asset-store.h"
#include "data/data-warnings.h"
#include "formats/decoded.h"
#include "present/text/game-text.h"

namespace zq::app {

using front::map_selection::PictureHandle;

namespace {

constexpr u32 modal_flags = 0x880;
constexpr std::size_t palette_bytes = 1024;

// Turns the minimap's palette indexes into red, green and blue bytes, ready for drawing. The
// palette has four bytes for each colour, of which the first three are taken, and its colour 0
// becomes the backdrop.
void take_minimap(Runtime& runtime, const formats::tnt::Minimap& minimap, MapPictureState& picture) {
  const auto palette = runtime.assets.read(ui::frontend_renderer::game_palette_file).bytes;
  // With exactly 1024 bytes every 8-bit index stays inside the palette: index 255 reads bytes 1020
  // to 1022.
  if (palette.size() != palette_bytes) throw std::runtime_error("game palette has invalid size");
  std::copy_n(palette.begin(), 3, picture.backdrop.begin());
  picture.pixels.clear();
  picture.pixels.reserve(minimap.pixels.size() * 3);
  for (const u8 index : minimap.pixels) {
    const u8* colour = &palette[index * std::size_t{4}];
    picture.pixels.insert(picture.pixels.end(), colour, colour + 3);
  }
  // At first the whole minimap counts as content. `fit_map_picture` later cuts one of the two
  // sides down to the map's shape.
  picture.source_width = picture.content_width = minimap.width;
  picture.source_height = picture.content_height = minimap.height;
}

}  // namespace

std::size_t FrontendHosts::map_count() { return frontend_session(runtime).skirmish_maps.size(); }
std::vector<std::string> FrontendHosts::copy_map_names() { return frontend_session(runtime).skirmish_maps; }

// Serves one layout with one set of flags, and anything else throws before the screen changes. The
// handle is the constant 1, which `close_map_modal` uses as well.
front::MenuHandle FrontendHosts::load_modal(std::string_view layout, u32 flags) {
  if (layout != "SELMAP.GUI" || flags != modal_flags) throw std::runtime_error("unexpected map modal setup");
  keep_picture_below_panel(runtime);
  load(runtime, Screen::map_selection);
  return front::MenuHandle{1};
}
void FrontendHosts::install_map_event_callback(front::MenuHandle) {}
// `modal_maps` and `modal_rows` run in parallel: the same row has the file name in one and the
// text to show in the other. `try_row` checks a row against the first and then reads the second,
// so both must be filled together.
void FrontendHosts::bind_map_names(std::span<const std::string> names) {
  FrontendSession& session = frontend_session(runtime);
  session.modal_maps.assign(names.begin(), names.end());
  session.modal_rows.clear();
  for (const std::string& name : names) session.modal_rows.push_back(present::file_name_text(name));
  fill_frontend_list(runtime, "MAPNAMES", names.size());
  // A map whose file can't be read is reported on the error stream only; the rows are bound all
  // the same.
  if (const std::string why = unreadable_map(runtime.assets); !why.empty())
    std::fprintf(stderr, "zaqmire: %s\n", why.c_str());
}
// Nothing is kept, since the rows are chosen through `try_row`, which calls the preview directly.
void FrontendHosts::install_map_selection_callback() {}
void FrontendHosts::set_selected_map_index(i16 index) {
  frontend_session(runtime).modal_row = index;
  // A negative index is stored as "no row", and the list's highlight is left alone.
  if (index >= 0) select_frontend_list_row(runtime, "MAPNAMES", static_cast<std::size_t>(index));
}
i16 FrontendHosts::selected_map_index() { return frontend_session(runtime).modal_row; }

// Records the damaged map as a data warning and passes the same exception on, because callers
// differ in what they do with it: `can_select` moves on to another map, `try_row` shows the
// message.
bool FrontendHosts::select_map(const std::string& name) {
  try {
    return app::select_map(runtime, name);
  } catch (const std::runtime_error& error) {
    data::warn_of_data("maps/" + name, {}, error.what());
    throw;
  }
}
// More than a question: the call also records the player count in the selected map and, where a
// section fits, lays out its start markers anew.
i32 FrontendHosts::map_player_capacity() {
  return app::map_player_capacity(runtime, frontend_session(runtime).state.player_count);
}
void FrontendHosts::apply_skirmish_players() { app::apply_skirmish_players(runtime); }
void FrontendHosts::set_parent_map_name(front::MenuHandle, const std::string& name) {
  frontend_session(runtime).parent_map_name = name;
}
bool FrontendHosts::has_map_name_widget() { return widget(runtime, "MAPNAME"); }

std::string FrontendHosts::map_display_name() {
  const auto& metadata = app::selected_map(runtime).metadata;
  return metadata ? metadata->mission_name : "";
}
std::string FrontendHosts::map_description() {
  const auto& metadata = app::selected_map(runtime).metadata;
  return metadata ? metadata->mission_description : "";
}
// The metadata is tested although the text comes from the scenario. A refused map resets the
// metadata but leaves the scenario of the map before in place, whose text would otherwise appear
// here.
std::string FrontendHosts::map_memory_requirement_text() {
  return app::selected_map(runtime).metadata ? scenario_text(runtime, "memory") : "";
}
std::string FrontendHosts::permitted_player_counts_text() {
  return app::selected_map(runtime).metadata ? scenario_text(runtime, "numplayers") : "";
}
std::string FrontendHosts::terrain_resource_path() { return "maps/" + app::selected_map(runtime).name + ".tnt"; }

void FrontendHosts::set_modal_text(const std::string& gadget, const std::string& text, i32) {
  set_widget_text(runtime, gadget, text);
}

PictureHandle FrontendHosts::picture() { return PictureHandle{map_picture(runtime).picture}; }
void FrontendHosts::set_picture(PictureHandle picture) { map_picture(runtime).picture = static_cast<u64>(picture); }
// Empties the pixels and sizes, after which `draw_map_picture` draws nothing. The stored handle
// and the count of loads stay, so the next picture gets a new number.
void FrontendHosts::release_picture(PictureHandle) {
  MapPictureState& state = map_picture(runtime);
  state.pixels.clear();
  state.source_width = state.source_height = state.content_width = state.content_height = 0;
  state.box_x = state.box_y = state.box_width = state.box_height = 0;
}
// Gives back the size of the map, not of its minimap, since `fit_picture` needs the map's
// proportions. A terrain without a minimap still yields a handle and a size, but leaves the
// picture state as it is.
front::map_selection::LoadedPicture FrontendHosts::load_picture(const std::string& path) {
  const auto map =
      ui::decoded::require(formats::tnt::parse(runtime.assets.read(path).bytes), "cannot parse map terrain");
  MapPictureState& state = map_picture(runtime);
  if (map.minimap) take_minimap(runtime, *map.minimap, state);
  // Counting before use makes the first handle 1, distinct from the 0 that a new state starts
  // with.
  return {PictureHandle{++state.loads}, map.width, map.height};
}
// Gives nothing if the layout has no place for the picture, which is not an error.
std::optional<front::map_selection::PictureSize> FrontendHosts::picture_size() {
  const ui::gui_layout::Gadget* place = widget(runtime, "MAPPIC");
  if (!place) return std::nullopt;
  return front::map_selection::PictureSize{place->common.width, place->common.height};
}
// The handle isn't needed, because the runtime keeps a single picture state.
void FrontendHosts::fit_picture(PictureHandle, i32 box_width, i32 box_height, u32 map_width, u32 map_height) {
  fit_map_picture(map_picture(runtime), box_width, box_height, map_width, map_height);
}

}  // namespace zq::app
