/*
 * Loads the pointer pictures, keeps track of the chosen one and paints its current frame over the
 * composed screen. load_game_cursors has to run first: it fills the palette and the archive and
 * selects the normal pointer. After that, select_game_cursor changes the sequence and its starting
 * tick, and shown_frame works out the frame from the ticks gone by since. Both the painting and
 * shown_cursor_frame go through shown_frame, which also notes whether the pointer is over the top
 * panel.
 */
#include "app/match/view/pointer/game-cursors.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "app/controls/game-code-services.h"
#include "app/core/options/options.h"
#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/drawn-hand.h"
#include "app/match/view/pointer/replacement-cursors.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "base/enum-rows.h"

namespace zq::app {
namespace {

using formats::gaf::Frame;
using formats::gaf::Sequence;
using sim::gameplay_input::OrderCursor;

// cursor_sequence uses a pointer's number as the index into this table, so the rows must stay in
// the order of their numbers: 20 has to find cursorhourglass. Row 0 has no picture and is refused
// there.
constexpr base::EnumRow<OrderCursor, const char*> names[] = {{OrderCursor{}, ""},
                                                             {OrderCursor::attack, "cursorattack"},
                                                             {OrderCursor::air_strike, "cursorairstrike"},
                                                             {OrderCursor::too_far, "cursortoofar"},
                                                             {OrderCursor::capture, "cursorcapture"},
                                                             {OrderCursor::defend, "cursordefend"},
                                                             {OrderCursor::repair, "cursorrepair"},
                                                             {OrderCursor::patrol, "cursorpatrol"},
                                                             {OrderCursor::pickup, "cursorpickup"},
                                                             {OrderCursor::teleport, "cursorteleport"},
                                                             {OrderCursor::revive, "cursorrevive"},
                                                             {OrderCursor::reclamate, "cursorreclamate"},
                                                             {OrderCursor::load, "cursorload"},
                                                             {OrderCursor::unload, "cursorunload"},
                                                             {OrderCursor::move, "cursormove"},
                                                             {OrderCursor::select, "cursorselect"},
                                                             {OrderCursor::find_site, "cursorfindsite"},
                                                             {OrderCursor::red, "cursorred"},
                                                             {OrderCursor::green, "cursorgrn"},
                                                             {OrderCursor::normal, "cursornormal"},
                                                             {OrderCursor{20}, "cursorhourglass"},
                                                             {OrderCursor{21}, "pathicon"},
                                                             {OrderCursor{22}, "cursorhand"}};
static_assert(base::rows_in_order(names));
constexpr char hand[] = "cursorhand";

// Copies the file only if it has exactly 1024 bytes, four for each of 256 colours. A wrong size or
// a failed read is reported on stderr, the palette stays as it was, and loading goes on.
void load_palette(Runtime& runtime, GameCursors& cursors) {
  constexpr const char* file = "palettes/palette.pal";
  try {
    const auto bytes = runtime.assets.read(file).bytes;
    if (bytes.size() == cursors.palette.size()) {
      std::ranges::copy(bytes, cursors.palette.begin());
    } else {
      std::fprintf(stderr, "%s holds %zu bytes, not a palette's %zu\n", file, bytes.size(), cursors.palette.size());
    }
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s unavailable: %s\n", file, error.what());
  }
}

// The frame that shows so many ticks after the first one. Pointers go round without end.
const Frame* frame_after(const Sequence* sequence, u32 ticks) {
  if (!sequence || sequence->frames.empty()) return nullptr;
  // A frame lasts at least one tick. With durations of 0 the round could be 0, and the remainder
  // below would divide by it.
  const auto duration = [](const Frame& frame) { return static_cast<u32>(std::max<i32>(frame.duration, 1)); };
  u32 round = 0;
  for (const Frame& frame : sequence->frames) round += duration(frame);
  // With durations 3 and 1 the round is 4. Tick 7 becomes 3, the first frame uses up 3, and the
  // remaining 0 falls into the second frame.
  ticks %= round;
  for (const Frame& frame : sequence->frames) {
    if (ticks < duration(frame)) return &frame;
    ticks -= duration(frame);
  }
  return nullptr;
}

// Over the top panel the first frame of the normal pointer shows, whatever is selected. When the
// pointer leaves the panel, the animation of the selected one starts again from its first frame.
const Frame* shown_frame(Runtime& runtime, GameCursors& cursors) {
  const bool over_panel = pointer_over_top_panel(frontend_view(runtime), runtime.state);
  if (cursors.over_panel && !over_panel) cursors.started = frontend_tick(runtime);
  cursors.over_panel = over_panel;
  if (over_panel) return formats::gaf::frame_at(cursor_sequence(runtime, normal_cursor), 0);
  return frame_after(cursors.sequence, frontend_tick(runtime) - cursors.started);
}

// Places the picture with its origin at x, y and clips it pixel by pixel at the frame's edges. The
// palette has four bytes to a colour and the frame three to a pixel, so index 5 copies the
// palette's bytes 20 to 22.
void paint(const formats::gaf::RenderedFrame& picture, const std::array<u8, 1024>& palette, i32 x, i32 y,
           present::world_renderer::Surface& frame) {
  for (i32 row = 0; row < picture.height; ++row) {
    const i32 to_y = y + row - picture.origin_y;
    if (to_y < 0 || to_y >= static_cast<i32>(frame.height)) continue;
    for (i32 column = 0; column < picture.width; ++column) {
      const i32 to_x = x + column - picture.origin_x;
      const auto from = static_cast<std::size_t>(row * picture.width + column);
      if (to_x < 0 || to_x >= static_cast<i32>(frame.width) || !picture.mask[from]) continue;
      std::copy_n(&palette[picture.pixels[from] * std::size_t{4}], 3,
                  &frame.pixels[(static_cast<std::size_t>(to_y) * frame.width + static_cast<u32>(to_x)) * 3]);
    }
  }
}

}  // namespace

GameCursors& game_cursors(Runtime& runtime) { return runtime.cursors.make(); }

void load_game_cursors(Runtime& runtime) {
  GameCursors& cursors = game_cursors(runtime);
  // The palette comes first, because both the replacement pictures and the drawn hand are made
  // from it.
  load_palette(runtime, cursors);
  auto& sequences = cursors.archive.sequences;
  if (!runtime.options.visuals_dir.empty()) {
    const char* texts[std::size(names)];
    std::ranges::transform(names, texts, &base::EnumRow<OrderCursor, const char*>::said);
    cursors.archive = replacement_cursors::make(cursors.palette, texts);
  } else if (append_gaf_file(runtime, cursors.archive, "anims/CURSORS.GAF"); !sequences.empty()) {
    // A hand already in the archive is removed, so that the name finds the drawn one. With no
    // pictures at all the hand isn't added either, since it alone would make the game's pointer
    // count as available.
    std::erase_if(sequences, [](const Sequence& sequence) { return base::same_letters(sequence.name, hand); });
    sequences.push_back(drawn_hand(cursors.palette));
  }
  cursors.available = !sequences.empty();
  // The old sequence pointer may refer to pictures that are gone. Forgetting the current number
  // keeps the next call from returning early, so the sequence is looked up anew.
  cursors.current = GameCursors::none_chosen;
  select_game_cursor(runtime, normal_cursor);
}

// The result points into the archive and holds only until its sequences change. Numbers outside 1
// to 22 give null.
const Sequence* cursor_sequence(Runtime& runtime, i32 number) {
  if (number < 1 || number >= static_cast<i32>(std::size(names))) return nullptr;
  return gaf_sequence(game_cursors(runtime).archive, names[number].said);
}

void select_game_cursor(Runtime& runtime, i32 number) {
  GameCursors& cursors = game_cursors(runtime);
  // Choosing the same pointer again must not restart its animation, so callers may repeat the
  // choice freely.
  if (number == cursors.current) return;
  cursors.current = number;
  cursors.sequence = cursor_sequence(runtime, number);
  // A missing picture falls back to the normal pointer, while `current` keeps the number asked
  // for. If the normal one is missing too, the sequence stays null.
  if (!cursors.sequence) cursors.sequence = cursor_sequence(runtime, normal_cursor);
  cursors.started = frontend_tick(runtime);
}

const Frame* shown_cursor_frame(Runtime& runtime) {
  GameCursors& cursors = game_cursors(runtime);
  if (!cursors.available) return nullptr;
  // Worked out before the visibility is tested, so that entering and leaving the panel is noted
  // even while the pointer is hidden.
  const Frame* frame = shown_frame(runtime, cursors);
  return cursors.shown && pointer_shows_cursor(runtime) ? frame : nullptr;
}

// Tests against the first gadget of the open layout; in a match the answer is false. The right and
// lower edges lie outside: a panel at 10 with width 5 covers 10 to 14.
bool pointer_over_top_panel(const FrontendView& view, const RunState& state) {
  if (state.screen == Screen::match || view.resources.layout.empty()) return false;
  const auto& panel = view.resources.layout.front().common;
  const i32 x = trunc_i32(state.pointer_x), y = trunc_i32(state.pointer_y);
  return x >= panel.xpos && x < panel.xpos + panel.width && y >= panel.ypos && y < panel.ypos + panel.height;
}

void tick_and_draw_cursor(Runtime& runtime) {
  GameCursors& cursors = game_cursors(runtime);
  if (!cursors.available || end_screen_hides_cursor(runtime.endgame.get(), runtime.state)) return;
  auto& frame = frontend_view(runtime).frame;
  const Frame* shown = shown_frame(runtime, cursors);
  // No pointer is painted when it is hidden, has no frame, or there is no composed picture to
  // paint on.
  if (!cursors.shown || !shown || frame.pixels.empty() || !pointer_shows_cursor(runtime)) return;
  const auto picture = formats::gaf::render_normal(*shown);
  if (!picture) return;
  paint(*picture.value, cursors.palette, trunc_i32(runtime.state.pointer_x), trunc_i32(runtime.state.pointer_y), frame);
}

}  // namespace zq::app
