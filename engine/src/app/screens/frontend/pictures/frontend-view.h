// Front-end view: the open screen's layout and pictures, and what the pointer and the keys do on it.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "formats/pictures/gaf.h"
#include "present/world/viewport.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/frontend-renderer/menu-sparks.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;

// What typed characters are looked through for.
enum class TypedKeys : u8 { ignored, single_player_code, player_count_code };

struct FrontendView {
  static constexpr i32 none = -1;

  ui::frontend_renderer::ScreenResources resources;
  present::world_renderer::Surface frame;     // the composed picture of the front end, 640 x 480 pixels
  present::world_renderer::Surface backdrop;  // what the map selection lies over
  u64 frames = 0;                             // composed so far

  // Pictures behind screens, of which `resources` has the one that shows.
  std::vector<std::unique_ptr<Image>> backgrounds;
  std::optional<std::array<u8, 1024>> background_palette;

  // By the names of gadgets; a change of the screen empties them.
  std::map<std::string, u16> frames_of;
  std::map<std::string, u8> stages_of;
  std::map<std::string, ui::frontend_renderer::SpriteOverride> images_of;

  i32 selected_gadget = none;  // pressed and not yet released
  std::optional<std::size_t> hovered_gadget;
  i32 last_button = 0;  // 1 the left, 2 the right one
  i32 focus_index = none;
  std::string focused_list;  // on campaign screens, whose layout changes, the focus has a name
  bool input_enabled = true;
  u32 menu_flags = 0;

  TypedKeys typed_keys = TypedKeys::ignored;
  std::array<u8, 15> typed{};  // newest last

  ui::frontend_renderer::LayoutScrolls scrolls;
  std::size_t bound_gadgets = 0;  // how many the layout had when they were bound; 0: they aren't
  bool own_scroll_art = false;    // the screen's own sprites have it

  ui::frontend_renderer::MenuSparks sparks;
  formats::gaf::Archive logos;
  std::optional<u32> held_clock;  // a check holds the front end's clock at this tick
};

FrontendView& frontend_view(Runtime&);

void dim_frontend(FrontendView&);  // all that the frame shows so far

// Thirty to the second.
u32 frontend_tick(const Runtime&);

}  // namespace zq::app
