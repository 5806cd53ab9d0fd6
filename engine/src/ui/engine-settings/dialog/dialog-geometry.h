// Dialog geometry: where the fixed parts of the settings dialog are, in its own pixels, and how its controls divide
// their room.
#pragma once

#include "ui/engine-settings/dialog/dialog.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::ui::engine_settings {

using frontend_renderer::SourceRect;

// A visible part of a longer list, with its bar.
struct ScrollArea {
  SourceRect view, bar, bar_hit;
  i32 page_step = 0;
};

namespace geometry {

inline constexpr SourceRect whole{0, 0, dialog_width, dialog_height};
inline constexpr SourceRect header_mark{12, 4, 20, 20}, title{38, 1, 138, 26}, version{423, 1, 44, 26},
    shared_game{182, 1, 233, 26};
inline constexpr SourceRect view{158, 54, 309, 236}, heading{158, 38, 309, 12}, list_divider{11, 256, 124, 1};
inline constexpr SourceRect restore_button{12, 298, 110, 17}, cancel_button{358, 298, 52, 17},
    ok_button{415, 298, 52, 17};

inline constexpr ScrollArea section_scroll{view, {470, 54, 7, 236}, {467, 54, 12, 236}, 200};
inline constexpr ScrollArea developer_scroll{{158, 133, 309, 114}, {470, 133, 7, 114}, {467, 133, 12, 114}, 78};

inline constexpr SourceRect question_box{90, 84, 300, 150}, question_heading{102, 92, 276, 12},
    question_badge{102, 108, 20, 20}, question_title{128, 106, 250, 16}, question_version{128, 120, 250, 12},
    question_first_line{102, 134, 276, 12};
inline constexpr i32 small_line = 12;

inline constexpr SourceRect mods_lock_text{166, 54, 301, 12}, mods_folder_button{158, 241, 104, 17},
    mods_note_first{158, 262, 309, 12}, mods_note_second{158, 274, 309, 12};
inline constexpr SourceRect active_only_label{158, 251, 249, 16}, active_only_switch{415, 251, 52, 16},
    restore_profile_button{158, 271, 142, 17};

}  // namespace geometry

SourceRect footer_button(i32 control);
SourceRect dialog_list_item(const Dialog& dialog, Page page);  // a page's entry in the list

// --- Controls within their rectangles ---

i32 knob_column(const SourceRect& track, i32 stop, i32 stops);
i32 stop_at(const SourceRect& track, i32 x, i32 stops);
std::size_t level_at(const SourceRect& rect, const Strip& strip, i32 x);
SourceRect strip_cell(const SourceRect& rect, const Strip& strip, std::size_t level);
struct SwitchHalves {
  SourceRect off, on;
};
SwitchHalves switch_halves(const SourceRect& rect);
SourceRect folder_button(const SourceRect& rect, PlayerFolder folder);
PlayerFolder folder_button_at(const SourceRect& rect, i32 x, i32 y);
std::string_view folder_button_text(PlayerFolder folder);  // English

// --- The open list of a choice ---

i32 shown_choices(i32 count);
// Below the field, or above where there is no room.
SourceRect choice_list(const SourceRect& field, i32 count);
SourceRect choice_item(const SourceRect& list, i32 place);

// --- Scroll bars ---

struct Scrolling {
  i32 scroll = 0, limit = 0, content = 0;
};
SourceRect scroll_thumb(const ScrollArea& area, const Scrolling& scrolling);
i32 scroll_at(const ScrollArea& area, i32 thumb_top, const Scrolling& scrolling);

}  // namespace zq::ui::engine_settings
