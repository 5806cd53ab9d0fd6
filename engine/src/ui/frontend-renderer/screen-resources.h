// Screen resources: the layout, pictures, sprites, fonts and colour tables of one screen of the front end.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "formats/fnt.h"
#include "formats/gui-layout.h"
#include "formats/pictures/gaf.h"
#include "formats/pictures/pcx.h"

namespace zq {
class AssetStore;
}

namespace zq::ui::frontend_renderer {

inline constexpr std::string_view default_gui_font = "anims/hattfont12.gaf", label_gui_font = "anims/hattfont11.gaf",
                                  global_logo_sprites = "textures/logos.gaf",
                                  default_light_table = "palettes/palette.lht",
                                  default_shade_table = "palettes/palette.shd",
                                  game_palette_file = "palettes/palette.pal";

// Background and sprites may be empty.
struct ScreenAssetNames {
  std::string layout, background, palette, sprites, shared_sprites;
};

struct ScreenResources {
  Image background;
  std::array<u8, 1024> palette{};  // red, green, blue and a byte that is not used
  gui_layout::Layout layout;       // the panel first
  formats::gaf::Archive sprites, shared_sprites, logos;
  formats::fnt::Font font, label_font;
  std::vector<u8> light, shade;  // 32 rows of 256 indices; the shade table may be empty
  std::optional<std::array<u8, 1024>> game_palette;
};

// What the screen's sprites and letters are drawn in: the colours of its picture, where that has its own.
inline const std::array<u8, 1024>& screen_palette(const ScreenResources& screen) {
  return screen.background.palette ? *screen.background.palette : screen.palette;
}

enum class ButtonCondition : u8 { normal, hovered, pressed, greyed, hidden };
enum class SpriteSet : u8 { screen, shared, logos };

struct SpriteOverride {
  SpriteSet set = SpriteSet::screen;
  std::string sequence;
};

// How a gadget is to be drawn in this frame. Matched to the gadget by name, in any case.
struct ButtonPresentation {
  std::string gadget;
  ButtonCondition condition = ButtonCondition::normal;
  std::optional<u64> frame;  // beyond the sprite's own first frame
  std::optional<u64> stage;  // which part of a caption such as "Off|On"
  std::optional<SpriteOverride> sprite;
  u8 quick_key = 0;
  bool focused = false;
  bool modern_text = false;         // outline letters for all of the caption, where the player wants them
  std::optional<std::string> text;  // for presentations of higher resolution
};

struct ListPresentation {
  std::string gadget;
  std::span<const std::string> rows;
  u64 first = 0;
  std::optional<u64> selected;
  bool modern_text = false;
};

// Which copy of the main menu's layout counts.
enum class MainMenuLayout : u8 { as_found, beside_picture };

// All throw std::runtime_error that names what is missing or wrong.
ScreenResources load_screen(const AssetStore& assets, const ScreenAssetNames& names);
ScreenResources load_main_menu(const AssetStore& assets, MainMenuLayout layout);

// From gadget `first` on: clears colours, and makes plain buttons as large as their sprites.
void bind_screen_buttons(ScreenResources& screen, std::size_t first);
void fit_buttons_to_frames(ScreenResources& screen, std::size_t first);

struct ButtonSprite {
  const formats::gaf::Sequence* sequence = nullptr;  // null: the button is drawn without a sprite
  std::size_t frame = 0;
};
ButtonSprite resolve_button_sprite(const ScreenResources& screen, const gui_layout::Gadget& gadget,
                                   const ButtonPresentation* presentation);

// The part that is visible at a stage: of "Off|On" it is "On" at stage 1.
std::string_view staged_caption(std::string_view text, u64 stage);

}  // namespace zq::ui::frontend_renderer
