/*
 * Gathers what a match's display takes from the watched side: its number, the colours, the
 * column's layout, the fonts and the names of its files. load_side_hud starts from an empty look
 * and fills it in steps; a step that throws is reported and the next one still runs, so readers
 * have to expect a missing font or a default layout. The side is found through the viewing
 * player's setup, and a lookup that fails there gives a fixed fallback instead of an error.
 */
#include "app/match/hud/side-column/side-hud.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/setup/seats/side-table.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "formats/decoded.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

// look.side has to be set before this runs, as it selects the side whose layout is parsed.
void load_layout(Runtime& runtime, HudLook& look) {
  const auto file =
      runtime.assets.read(data::defs::data_path(data::defs::DataDirectory::gamedata, "sidedata.tdf")).bytes;
  ui::hud::parse_side_layout({reinterpret_cast<const char*>(file.data()), file.size()}, look.side, look.layout);
}

// Throws when the font can't be decoded, so callers go through load_or_tell. Without a language
// state the word handed on is empty.
formats::fnt::Font load_engine_font(Runtime& runtime, const char* name) {
  const LanguageState* language = runtime.language.get();
  const std::string word = language ? language->data_words.front() : std::string{};
  return ui::decoded::require(formats::fnt::load_named_fnt(runtime.assets, name, word), name);
}

// Sets both fonts, so that labels have letters even if the side's own font then fails to load.
void load_message_font(Runtime& runtime, HudLook& look) {
  look.font = look.message_font = load_engine_font(runtime, "COMIX");
}

void load_small_font(Runtime& runtime, HudLook& look) { look.font = load_engine_font(runtime, "smlfont"); }

void load_side_font(Runtime& runtime, HudLook& look) {
  // Cleared first, so that it stays false both when the side has no font and when reading it
  // throws.
  look.side_font = false;
  const std::string path = match_side_file(runtime, data::defs::SideFile::font);
  if (path.empty()) return;
  look.font = ui::decoded::require(formats::fnt::load_fnt(runtime.assets, path), path);
  look.side_font = true;
}

template <class Load>
void load_or_tell(Runtime& runtime, HudLook& look, const char* what, Load load) {
  try {
    load(runtime, look);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s unavailable: %s\n", what, error.what());
  }
}

}  // namespace

HudLook& hud_look(Runtime& runtime) { return runtime.hud_look.make(); }

void load_side_hud(Runtime& runtime) {
  // Dropping the old look also drops its talk panel, which is then read anew when it is next
  // needed.
  runtime.hud_look.reset();
  HudLook& look = hud_look(runtime);
  // This comes before the layout, which is parsed for the side set here.
  look.side = match_view_side(runtime.match.get());
  static_cast<GameColours&>(look) = load_game_colours(runtime.assets);
  load_or_tell(runtime, look, "sidedata HUD", load_layout);
  load_hud_fonts(runtime);
}

// The order decides which font labels get: COMIX fills both, the side's font then replaces that of
// labels, and smlfont is tried only if neither gave one.
void load_hud_fonts(Runtime& runtime) {
  HudLook& look = hud_look(runtime);
  look.font.reset();
  look.message_font.reset();
  load_or_tell(runtime, look, "COMIX font", load_message_font);
  const std::string side_font = "match font " + match_side_file(runtime, data::defs::SideFile::font);
  load_or_tell(runtime, look, side_font.c_str(), load_side_font);
  if (!look.font) load_or_tell(runtime, look, "smlfont font", load_small_font);
}

const formats::fnt::Font& message_font(Runtime& runtime) {
  // Static, since a reference to it is returned and has to outlive the call.
  static const formats::fnt::Font none;
  const HudLook& look = hud_look(runtime);
  return look.message_font ? *look.message_font : look.font ? *look.font : none;
}

std::optional<formats::gaf::RenderedFrame> player_logo_frame(Runtime& runtime, u32 player) {
  const World& world = runtime.match->world;
  const u32 setup = player < player_count ? world.players[player].setup_index : 0u;
  // Setup numbers count from 1, with 0 for none: number 3 reads setups[2].
  if (setup < 1 || setup > std::size(world.setups)) return {};
  const auto* logos = gaf_sequence(hud_page(runtime).resources.logos, "32xlogos");
  const auto* frame = formats::gaf::frame_at(logos, world.setups[setup - 1].colour);
  if (!frame) return {};
  auto picture = formats::gaf::render_normal(*frame);
  return picture ? std::optional{std::move(*picture.value)} : std::nullopt;
}

u32 match_view_side(const sim::match_runtime::Match* match) {
  if (!match) return 0;
  const World& world = match->world;
  // A viewer outside the player table gets side 0, as does one without a valid setup.
  if (world.viewing_player >= player_count) return 0;
  const u32 setup = world.players[world.viewing_player].setup_index;
  return setup >= 1 && setup <= std::size(world.setups) ? world.setups[setup - 1].side : 0u;
}

std::string match_side_prefix(const sim::match_runtime::Match* match, const data::defs::SideTable& sides) {
  return base::same_letters(match_side_name_prefix(match, sides), "COR") ? "cor" : "arm";
}

std::string match_side_name_prefix(const sim::match_runtime::Match* match, const data::defs::SideTable& sides) {
  const u32 side = match_view_side(match);
  if (side >= sides.count) return "ARM";
  const auto& prefix = sides.sides[side].name_prefix;
  return {prefix, std::find(std::begin(prefix), std::end(prefix), '\0')};
}

std::string match_side_file(Runtime& runtime, data::defs::SideFile kind) {
  const SideTable& sides = runtime.sides.make();
  char path[256];
  const bool named = data::defs::side_file_path(data::defs::asset_files(runtime.assets), sides.table,
                                                match_view_side(runtime.match.get()), kind, sides.language_word.c_str(),
                                                path, sizeof path);
  // A path that can be named but for which the store reports no size counts as no file.
  return named && runtime.assets.file_size(path) ? path : "";
}

}  // namespace zq::app
