/*
 * Gathers the art, fonts, colour tables and layout of one front-end screen from the asset store,
 * and decides which sprite a button is drawn with. Both full loaders take one path: art first,
 * then the layout, then the fitting of buttons, which reads the two before it. The art loader
 * reports a failed piece to a callback and goes on; the full loaders pass a callback that throws
 * again, so there the first failure ends the load. Sprite lookups return pointers into the
 * archives of the ScreenResources, so these must stay alive and unchanged while a result is in
 * use.
 */
#include "ui/frontend-renderer/screen-resources.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>

#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "formats/decoded.h"
#include "ui/frontend-renderer/screen-art.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/gadgets/texts/game-translation.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace fs = std::filesystem;
using formats::gaf::Archive;
using formats::gaf::Sequence;
using gui_layout::Gadget;

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;

// Gadgets with either attribute are drawn only with a sprite of their own name or an override,
// never with a plain shared button, and they keep the size that the layout gives them.
constexpr u32 no_fallback_sprite = attrib::release_toggle | attrib::radio;
constexpr std::size_t palette_bytes = 1024, colour_table_bytes = 32 * 256;
constexpr std::string_view main_menu_picture = "bitmaps/frontendx.pcx";

// The name is taken by value because a copy in the language folder may replace it, and the error
// text then names the file that was really read.
Image load_background(const AssetStore& assets, std::string name) {
  if (const auto translated = data::languages::language_folder_path(name);
      translated && assets.file_size(*translated)) {
    name = *translated;
  }
  return decoded::require(decode_pcx(assets.read(name).bytes), name);
}

std::array<u8, 1024> load_palette(const AssetStore& assets, std::string_view name) {
  const auto bytes = assets.read(name).bytes;
  // The size must match exactly, because the copy below writes into a fixed array of 1024 bytes
  // and would run past its end for a longer file.
  if (bytes.size() != palette_bytes) {
    throw std::runtime_error("GUI palette must contain 256 four-byte RGB entries");
  }
  std::array<u8, 1024> palette;
  std::ranges::copy(bytes, palette.begin());
  return palette;
}

Archive load_sprites(const AssetStore& assets, std::string_view name, const std::string& failure) {
  auto parsed = formats::gaf::parse(assets.read(name).bytes, formats::gaf::PixelData::decode, 65535);
  if (!parsed) throw std::runtime_error(decoded::describe(parsed.error, failure));
  return std::move(*parsed.value);
}

// The layout comes as bytes because the main menu's may be taken from another archive than the one
// that its path finds. Here names.layout serves only the error message.
ScreenResources load_with_layout(const AssetStore& assets, const ScreenAssetNames& names, std::span<const u8> layout) {
  // The bare throw passes on the exception being handled. It works only because load_screen_art
  // calls this from inside its catch block; called with no exception in flight it would end the
  // program.
  ScreenResources screen = load_screen_art(assets, names, [](std::string_view, const char*) { throw; });
  auto parsed = gui_layout::parse(layout, gui_layout::game_translation_lookup());
  if (!parsed) {
    throw std::runtime_error(decoded::describe(parsed.error, "cannot parse GUI layout '" + names.layout + "'"));
  }
  screen.layout = std::move(*parsed.value);
  bind_screen_buttons(screen, 0);
  return screen;
}

bool holds_file(const HpiArchive& archive, std::string_view name) {
  // The lookup also finds folders, so a folder of that name must not count as the file.
  const auto node = archive.lookup(name);
  return node && !archive.nodes()[*node].directory();
}

// Does the archive lie in one of the folders that stand before the game's own?
bool in_added_folder(const AssetStore& assets, const fs::path& archive) {
  // The game's own folder is the last root, so with fewer than two roots there is no added folder
  // to compare with.
  const auto roots = assets.loose_roots();
  if (roots.size() < 2) return false;
  return std::ranges::any_of(roots.first(roots.size() - 1), [&](const fs::path& root) {
    std::error_code error;
    // With an error code, a folder that cannot be examined counts as no match instead of throwing.
    return fs::equivalent(archive.parent_path(), root, error) && !error;
  });
}

// A unit pack may carry a main menu of its own. It counts only where the pack also brings the picture for it.
std::optional<std::vector<u8>> layout_beside_picture(const AssetStore& assets, std::string_view path) {
  const auto mounts = assets.mount_paths();
  // The first archive in mount order that passes both tests wins. The index serves both the list
  // of paths and the mounted archives, so the two must keep the same order.
  for (std::size_t i = 0; i < mounts.size(); ++i) {
    const HpiArchive& archive = assets.mounted(i);
    if (!holds_file(archive, path)) continue;
    // An archive in an added folder counts even without the picture.
    if (holds_file(archive, main_menu_picture) || in_added_folder(assets, mounts[i])) {
      return decoded::require(archive.read(path), path);
    }
  }
  return std::nullopt;
}

const Sequence* find_sequence(const Archive& archive, std::string_view name) {
  const auto found = std::ranges::find_if(
      archive.sequences, [&](const Sequence& sequence) { return base::same_letters(sequence.name, name); });
  return found == archive.sequences.end() ? nullptr : &*found;
}

std::string shared_button_name(const Gadget& gadget) {
  if (gadget.common.attribs & attrib::check_box) return "CHECKBOX";
  const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  if (!button || !button->stages) return "BUTTONS0";
  // "Off|On" takes the one-stage sprite even with 2 stages, giving "stagebuttn1", while three
  // stages without the two_stages attribute give "stagebuttn3".
  const bool one_sprite =
      button->text == "Off|On" || button->stages == 1 || (gadget.common.attribs & attrib::two_stages) != 0;
  return "stagebuttn" + (one_sprite ? std::string{"1"} : std::to_string(button->stages));
}

// Frames come in groups of four, one for each size of button.
std::size_t best_size(const Sequence& sequence, const Gadget& gadget) {
  std::size_t best = 0;
  i32 least = 1000;
  // Only the first frame of each group is measured, so the result is a multiple of four. For a
  // gadget of 100x20 and groups of 80x20 and 96x20 the differences are 20 and 4, and the result is
  // 4. On a tie the earlier group stays, and if no group differs by less than 1000 the result is
  // 0.
  for (std::size_t i = 0; i < sequence.frames.size(); i += 4) {
    const i32 difference = std::abs(sequence.frames[i].width - gadget.common.width) +
                           std::abs(sequence.frames[i].height - gadget.common.height);
    if (difference >= least) continue;
    least = difference;
    best = i;
  }
  return best;
}

}  // namespace

ScreenResources load_screen_art(const AssetStore& assets, const ScreenAssetNames& names, const SkippedArt& skipped) {
  ScreenResources screen;
  // Loads one piece on its own: an empty name is passed over without a report, and a failure
  // leaves the field as it was and lets the next piece load, unless the callback itself throws.
  const auto piece = [&](std::string_view file, auto load) {
    try {
      if (!file.empty()) load();
    } catch (const std::exception& error) {
      skipped(file, error.what());
    }
  };
  const auto sprites = [&](std::string_view file, formats::gaf::Archive& archive, const std::string& failure) {
    piece(file, [&] { archive = load_sprites(assets, file, failure); });
  };
  const auto font = [&](std::string_view file, formats::fnt::Font& letters) {
    piece(file, [&] { letters = decoded::require(formats::fnt::load_gaf(assets, file), file); });
  };
  piece(names.background, [&] { screen.background = load_background(assets, names.background); });
  piece(names.palette, [&] { screen.palette = load_palette(assets, names.palette); });
  sprites(names.sprites, screen.sprites, "cannot parse GUI sprites '" + names.sprites + "'");
  sprites(names.shared_sprites, screen.shared_sprites,
          "cannot parse shared GUI sprites '" + names.shared_sprites + "'");
  font(default_gui_font, screen.font);
  font(label_gui_font, screen.label_font);
  sprites(global_logo_sprites, screen.logos, "cannot parse global LOGOS.GAF sprites");
  piece(default_light_table, [&] {
    std::vector<u8> table = assets.read(default_light_table).bytes;
    // Checked before the move, so that a table of the wrong size never reaches the screen, where
    // its rows are found by index.
    if (table.size() != colour_table_bytes) throw std::runtime_error("PALETTE.LHT must contain 32x256 entries");
    screen.light = std::move(table);
  });
  // The shade table and the game palette are optional: if the file is absent or has another size,
  // they stay empty and the callback isn't told.
  if (assets.file_size(default_shade_table) == colour_table_bytes)
    screen.shade = assets.read(default_shade_table).bytes;
  if (assets.file_size(game_palette_file) == palette_bytes)
    screen.game_palette = load_palette(assets, game_palette_file);
  return screen;
}

ScreenResources load_screen(const AssetStore& assets, const ScreenAssetNames& names) {
  return load_with_layout(assets, names, assets.read(names.layout).bytes);
}

ScreenResources load_main_menu(const AssetStore& assets, MainMenuLayout layout) {
  const std::string path = data::defs::gui_path("mainmenu.gui");
  AssetData file = assets.read(path);
  // Only a layout that came from an archive may be exchanged. A loose file stands as it was read,
  // and so does the archived one when no other qualifies.
  if (layout == MainMenuLayout::beside_picture && file.archived) {
    if (auto other = layout_beside_picture(assets, path)) file.bytes = std::move(*other);
  }
  ScreenResources screen = load_with_layout(assets,
                                            {.layout = path,
                                             .background = std::string{main_menu_picture},
                                             .palette = "palettes/guipal.pal",
                                             .sprites = "anims/mainmenu.gaf",
                                             .shared_sprites = "anims/commongui.gaf"},
                                            file.bytes);
  // The language folder may have supplied another picture, and that one must have this size too.
  if (screen.background.width != 640 || screen.background.height != 480) {
    throw std::runtime_error("FrontendX must be the game's 640x480 image");
  }
  return screen;
}

void bind_screen_buttons(ScreenResources& screen, std::size_t first) {
  for (std::size_t i = first; i < screen.layout.size(); ++i) {
    gui_layout::CommonFields& common = screen.layout[i].common;
    // Labels lose only the first colour, buttons lose both.
    if (common.id == kinds::button || common.id == kinds::label) common.colorf = 0;
    if (common.id == kinds::button) common.colorb = 0;
  }
  fit_buttons_to_frames(screen, first);
}

void fit_buttons_to_frames(ScreenResources& screen, std::size_t first) {
  for (std::size_t i = first; i < screen.layout.size(); ++i) {
    Gadget& gadget = screen.layout[i];
    if (gadget.common.id != kinds::button || (gadget.common.attribs & no_fallback_sprite)) continue;
    // No presentation is passed, so the size follows the gadget's own sprite and not an override
    // that holds for one frame.
    const ButtonSprite sprite = resolve_button_sprite(screen, gadget, nullptr);
    // A sequence found by name may be empty and still come back with frame 0, so the frame number
    // has to be checked here.
    if (!sprite.sequence || sprite.frame >= sprite.sequence->frames.size()) continue;
    // After this a plain button differs by 0 from its frame, so later lookups settle on a frame of
    // the same size.
    gadget.common.width = static_cast<i16>(sprite.sequence->frames[sprite.frame].width);
    gadget.common.height = static_cast<i16>(sprite.sequence->frames[sprite.frame].height);
  }
}

ButtonSprite resolve_button_sprite(const ScreenResources& screen, const Gadget& gadget,
                                   const ButtonPresentation* presentation) {
  // An override is final: if its sequence isn't found, the result is null and the gadget's own
  // name isn't tried. Otherwise the screen's sprites come before the shared ones, and a plain
  // button comes last.
  if (presentation && presentation->sprite) {
    const SpriteOverride& sprite = *presentation->sprite;
    const Archive& archive = sprite.set == SpriteSet::screen   ? screen.sprites
                             : sprite.set == SpriteSet::shared ? screen.shared_sprites
                                                               : screen.logos;
    return {find_sequence(archive, sprite.sequence), 0};
  }
  if (const Sequence* own = find_sequence(screen.sprites, gadget.common.name)) return {own, 0};
  if (const Sequence* shared = find_sequence(screen.shared_sprites, gadget.common.name)) return {shared, 0};
  if (gadget.common.attribs & no_fallback_sprite) return {};
  const Sequence* plain = find_sequence(screen.shared_sprites, shared_button_name(gadget));
  if (!plain || plain->frames.empty()) return {};
  return {plain, best_size(*plain, gadget)};
}

std::string_view staged_caption(std::string_view text, u64 stage) {
  // Without a bar the stage doesn't matter and the whole text is shown.
  if (text.find('|') == text.npos) return text;
  // Each turn cuts off one part. Of "Low|Mid|High" stage 2 leaves "High", and stage 3 finds no
  // more bars and gives an empty caption. The result points into `text`, which must outlive it.
  for (; stage > 0; --stage) {
    const std::size_t bar = text.find('|');
    if (bar == text.npos) return {};
    text.remove_prefix(bar + 1);
  }
  return text.substr(0, text.find('|'));
}

}  // namespace zq::ui::frontend_renderer
