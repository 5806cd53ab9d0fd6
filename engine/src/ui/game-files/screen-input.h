// Screen input: what presses and keys do on the game-files screen.
//
// They change what belongs to the screen itself, and answer what the program is to do. `handled` asks for nothing but a
// new picture.
#pragma once

#include "ui/game-files/screen-layout.h"

namespace zq::ui::game_files {

enum class Key : u8 {
  next,
  previous,
  activate,  // the focused control, or the main button
  back,
  scroll_up,
  scroll_down,
  page_up,
  page_down,
  activate_focus
};

struct Interaction {
  Control focus;
  bool focus_shown = false;
  Control pressed;
};

Control hit_test(const Layout& layout, Point point, i32 radius);        // a near miss hits, too
void mark_interaction(Layout& layout, const Interaction& interaction);  // for painting it

Outcome press_down(Interaction& interaction, const ScreenLayout& layout, Control control);
Outcome press_up(Model& model, Interaction& interaction, const ScreenLayout& layout, Control control);
Outcome press_key(Model& model, Interaction& interaction, const ScreenLayout& layout, Key key);
Outcome scroll(Model& model, const ScreenLayout& layout, f32 points);

}  // namespace zq::ui::game_files
