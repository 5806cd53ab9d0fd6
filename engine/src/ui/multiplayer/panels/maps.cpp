// The panels on which the host chooses a map and the others look at it.
#include <algorithm>

#include "base/ascii.h"
#include "base/measures.h"
#include "data/campaigns/campaign.h"
#include "formats/tnt.h"
#include "present/model/textures/textured-quads.h"
#include "present/text/game-text.h"
#include "ui/multiplayer/panels/side-panels.h"
#include "ui/multiplayer/room/messages.h"

namespace zq::ui::frontend_multiplayer {
namespace {

constexpr i32 dead_columns = 32, dead_rows = 128;  // at a map's right and lower edge nobody plays
constexpr i32 largest_picture = 65535, largest_box = 2048;

bool within(PictureSize size, i32 largest) {
  return size.width >= 1 && size.height >= 1 && size.width <= largest && size.height <= largest;
}

// Multiplies in 64 bits, as a picture side of up to 65535 times a map side may not fit 32. The
// result is rounded down: share(128, 1920, 2016) is 121.
i32 share(i32 whole, i32 part, i32 of) { return static_cast<i32>(i64{whole} * part / of); }

const data::campaign::CampaignFile* map_of(const Lobby& lobby) {
  return lobby.maps.bound_map_context ? lobby.maps.bound_map_context() : nullptr;
}

std::string map_name(const Lobby& lobby) { return lobby.maps.name ? lobby.maps.name() : ""; }

// An empty answer means no picture: there is no terrain path, no read service, or the radar
// picture can't be loaded.
std::vector<u8> map_picture(Lobby& lobby, PictureSize box) {
  const std::string* terrain = campaign_path(map_of(lobby), data::campaign::CampaignPath::terrain);
  if (!terrain || !lobby.maps.read) return {};
  // The map services travel as the reader's context pointer, so the function itself captures
  // nothing.
  const formats::tnt::FileReader reader{&lobby.maps,
                                        [](void* maps, const char* path, u32 offset, u32 count, void* out) {
                                          return static_cast<MapServices*>(maps)->read(path, offset, count, out);
                                        }};
  const auto radar = load_radar_picture(reader, terrain->c_str());
  if (!radar) return {};
  // Just the low 16 bits of a side count. The map's sides come in plots and are scaled by
  // plot_size, to match the unit of the dead margins.
  const auto size = [](u32 width, u32 height, i32 scale) {
    return PictureSize{static_cast<i32>(width & 0xFFFF) * scale, static_cast<i32>(height & 0xFFFF) * scale};
  };
  return fit_map_picture(radar->picture.pixels, size(radar->picture.width, radar->picture.height, 1), box,
                         size(radar->map_width, radar->map_height, plot_size));
}

// Used both for a new choice and for going back to the old one, so either is sent on. The
// selection is taken over before anything goes out.
void tell_map(Lobby& lobby) {
  take_selected_map(lobby);
  lobby_send_player_info(lobby);
  lobby_publish_session(lobby);
}

}  // namespace

// Draws the playable part of a radar picture centred in a box. The answer is empty when a size is
// out of range, the map is all margin or there are too few pixels; otherwise it holds box.width *
// box.height bytes, with 0 wherever nothing is drawn.
std::vector<u8> fit_map_picture(std::span<const u8> pixels, PictureSize picture, PictureSize box, PictureSize map) {
  const i32 width = map.width - dead_columns, height = map.height - dead_rows;
  if (!within(picture, largest_picture) || !within(box, largest_box) || width < 1 || height < 1 ||
      std::ssize(pixels) < i64{picture.width} * picture.height) {
    return {};
  }
  // The longer playable side fills the box and the other shrinks. A map of 2048 by 2048 leaves
  // 2016 by 1920, so in a box of 128 by 128 it is drawn 128 by 121. The picture is cut by the same
  // ratio, which leaves the dead margin out.
  const bool upright = width < height;
  const PictureSize drawn = upright ? PictureSize{share(box.width, width, height), box.height}
                                    : PictureSize{box.width, share(box.height, height, width)};
  const PictureSize source = upright ? PictureSize{share(picture.width, width, height), picture.height}
                                     : PictureSize{picture.width, share(picture.height, height, width)};
  // Both sides are at most 2048 by now, so the product fits an i32.
  std::vector<u8> fitted(static_cast<std::size_t>(box.width * box.height));
  // A very narrow map can round a side down to 0: 128 * 10 / 2000. The box then stays blank.
  if (!within(drawn, largest_box) || !within(source, largest_picture)) return fitted;

  std::vector<u8> padded{pixels.begin(), pixels.end()};  // the textures of models are read this far
  padded.resize(std::max<std::size_t>(padded.size(), 65536));
  // Sides were held to 65535 above, so these casts lose nothing.
  const Sprite texture{
      .width = static_cast<u16>(picture.width), .height = static_cast<u16>(picture.height), .pixels = padded.data()};
  Surface surface;
  present::init_surface(surface, box.width, box.height, box.width, fitted.data());
  const i32 left = (box.width - drawn.width) / 2, top = (box.height - drawn.height) / 2;
  // u and v name the last column and row, not the size: 240 rows end at v = 239.
  const i32 right = left + drawn.width, bottom = top + drawn.height, u = source.width - 1, v = source.height - 1;
  const present::PolygonVertex corners[] = {{left, top}, {right, top}, {right, bottom}, {left, bottom}};
  const present::model::TexturePoint points[] = {{0, 0}, {u, 0}, {u, v}, {0, v}};
  present::model::texture_quad(&surface, &texture, corners, points);
  return fitted;
}

std::string selected_map_title(const Lobby& lobby) {
  const std::string_view title = campaign_localized_name(map_of(lobby));
  return title.empty() ? present::file_name_text(map_name(lobby)) : std::string{title};
}

void map_summary_update(Lobby& lobby, Panel& panel) {
  const auto* map = map_of(lobby);
  panel_set_text(panel, "MAPNAME", selected_map_title(lobby));
  // Without a campaign file the map services give the size text, and without those the line is
  // cleared.
  panel_set_text(panel, "SIZE",
                 map               ? map->memory + "  " + lobby_translate(lobby, "Players") + ": " + map->num_players
                 : lobby.maps.size ? lobby.maps.size()
                                   : "");
  panel_set_text(panel, "DESCRIPTION", lobby.maps.description ? lobby.maps.description() : "");
  // A control's picture must be as large as the control, so its own size is the box.
  if (Control* place = panel_control(panel, "MAPPIC"))
    place->picture = map_picture(lobby, {place->width, place->height});
}

void viewmap_open(Lobby& lobby, Panel& panel) { map_summary_update(lobby, panel); }

// Answers whether the panel has changed. The title is compared as well as the file name: after a
// map that can't be selected here, the panel shows the host's map while the local selection may
// still be the old one, and the host's return to that old map must refresh the panel.
bool viewmap_follow_host(Lobby& lobby, Panel& panel, const std::string& map) {
  const bool shown = panel_text(panel, "MAPNAME") == selected_map_title(lobby);  // not after one that is missing here
  if (shown && base::same_letters(map, map_name(lobby))) return false;
  if (lobby.maps.select && lobby.maps.select(map)) {
    map_summary_update(lobby, panel);
    return true;
  }
  // The map can't be selected here, so its file name stands alone and the details of the last map
  // are cleared.
  panel_set_text(panel, "MAPNAME", present::file_name_text(map));
  for (const char* name : {"SIZE", "DESCRIPTION"}) panel_set_text(panel, name, "");
  if (Control* place = panel_control(panel, "MAPPIC")) place->picture.clear();
  return true;
}

bool viewmap_handle_event(Lobby& lobby, Panel& panel) {
  // The temporary Press ends with this condition and clears the pending press, whichever control
  // it was.
  if (!Press{panel}.is("OK")) return false;
  lobby_sound(lobby, "Multi");
  return true;
}

// Keeps the map that was selected on entry, so that PREVMENU can bring it back. Answers false,
// after a message, when there is nothing to choose from.
bool mapselect_open(Lobby& lobby, MapSelect& choice, Panel& panel) {
  choice = {map_name(lobby), lobby.maps.list ? lobby.maps.list() : std::vector<std::string>{}};
  if (choice.map_names.empty()) {
    lobby_message(lobby, "There are no multiplayer maps to choose from");
    return false;
  }
  // Must come before the rows are made: a row's number later serves as the index into map_names.
  std::ranges::sort(choice.map_names);
  std::vector<std::string> rows;
  for (const std::string& name : choice.map_names) rows.push_back(present::file_name_text(name));
  panel_fill_list(panel, "MAPNAMES", rows);
  const auto current = std::ranges::find(choice.map_names, choice.current_map);
  // A current map that is not in the list leaves the selection as panel_fill_list made it.
  if (current != choice.map_names.end())
    panel_select_list_row(panel, "MAPNAMES", static_cast<i32>(current - choice.map_names.begin()));
  mapselect_preview(lobby, choice, panel);
  return true;
}

void mapselect_preview(Lobby& lobby, const MapSelect& choice, Panel& panel) {
  const Control* list = panel_control(panel, "MAPNAMES");
  // A missing list or a row of -1 turns into the largest size_t, which fails the range test below.
  const auto row = static_cast<std::size_t>(list ? list->selected_row : -1);
  // This really selects the map in the services, so a preview changes the lobby's selection and
  // leaving without a choice has to undo it.
  const bool selected = row < choice.map_names.size() && lobby.maps.select && lobby.maps.select(choice.map_names[row]);
  panel_set_active(panel, "MAPPIC", selected);
  if (selected) map_summary_update(lobby, panel);
}

// Answers true when the choosing is over. A press in the list already selects the map and
// announces it; LOAD does the same and also ends the choice.
bool mapselect_handle_event(Lobby& lobby, const MapSelect& choice, Panel& panel) {
  const Press press{panel};
  if (press.is("PREVMENU")) {
    lobby_sound(lobby, "Previous");
    // Earlier previews may have moved the selection, so the map from mapselect_open is selected
    // again and then announced.
    if (lobby.maps.select) lobby.maps.select(choice.current_map);
    tell_map(lobby);
    return true;
  }
  if (!press.is("MAPNAMES") && !press.is("LOAD")) return false;
  lobby_sound(lobby, "Multi");
  mapselect_preview(lobby, choice, panel);
  tell_map(lobby);
  lobby_notice(lobby, LobbyNotice::map_changed);
  for (const Player& player : seats(*lobby.game)) {  // until they say so again: they may lack it
    if (!runs_here(player)) set_option(player_info(lobby, player), setup_option::ready, false);
  }
  return press.is("LOAD");
}

}  // namespace zq::ui::frontend_multiplayer
