// Gadget records: the gadgets of an open panel, with all that operating and drawing them needs.
#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <string_view>

#include "base/geometry.h"
#include "formats/gui-layout.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq {
struct Sprite;
struct Surface;
}  // namespace zq
namespace zq::present {
struct GafSequence;
struct GafSprites;
}  // namespace zq::present
namespace zq::ui::gui_input {
struct GadgetPanel;
}

namespace zq::ui::gui_layout {

using GadgetHandler = void (*)(gui_input::GadgetPanel& panel, i32 value);
using GadgetRect = Rect32;

// One block of 520 bytes, in which texts are also found by their position. Records are copied and cleared in parts, and
// several texts may follow one another in a text field, each with its NUL.
#pragma pack(push, 1)
struct HeaderPart {
  i16 last_index;  // of the last gadget in use
  u8 space[17];
  u8 version_major, version_minor, version_revision;
  char enter_default[16], escape_default[16], default_focus[16], panel_name[16];
  u8 more_space[84];
  const Surface* surface;  // what the panel is drawn on
  present::GafSprites* panel_art;
  const present::GafSequence* backdrop_skin;
};
struct ButtonPart {
  char caption[128];  // one after the other for buttons of several stages
  u8 stages, stage;
  i16 status;  // 0: up
  u8 quick_key;
  u8 art_frame;
  u8 grayed;
  u8 space[107];
  const present::GafSequence* art;
};
struct ListPart {
  i32 repeat_time;  // of the clock, before which a drag past the edge doesn't scroll on
  i16 selected, top_line, last_top, line_count;
  u8 space[24];
  i16 item_height;  // from line to line; 0 follows the font
  u8 more_space[212];
  const char* text;  // lines end with a new line or a NUL
  u64 text_length;
  const void* images;  // an array of sprites, or a sequence that has one for each line
  const u8* colours;   // for each line: bit 0 darkens, bit 1 frames
  u64 spare;
  GadgetHandler on_select;  // gets the gadget's index
};
struct TextBoxPart {
  char text[129];
  u8 space;
  i16 max_chars;
};
struct ScrollBarPart {
  char text[128];
  i16 range;  // positions of the knob, in pixels
  u8 space[3];
  u8 art_frame;
  u32 thick;
  i16 knob_pos, knob_size;
  i32 spare;
  u8 more_space[2];
  i32 handler_value;  // what `on_scroll` gets
  u8 still_more[4];
  u8 slider_base;  // the first of its frames
  u8 yet_more[4];
  i32 disabled;
  u8 room[141];
  GadgetHandler on_scroll;
  const present::GafSequence* sliders;
};
struct LabelPart {
  char text[128];
  char link[16];  // the gadget that it stands for
  u8 space;
  u8 quick_key;
  u8 disabled;
};
struct HotSurfacePart {
  u8 space[16];
  i16 frame_index;
  u8 hot;  // reacts to the pointer
  u8 more_space[199];
  const present::GafSequence* art;
  const Sprite* sprite;
  u8 room[88];
  GadgetHandler on_update;
};
struct ResourcePart {
  char file_name[32];
  u8 space[202];
  const void* file;
  u8 more_space[40];
  const u8* font;
};
struct ImagePart {
  u8 space[6];
  u8 disabled;
  u8 more_space[323];
  const Sprite* image_frame;
};
struct ProgressPart {
  i32 full_scale, value, maximum;
  i32 interval;  // ticks of the clock between two steps
  i32 next_time;
  f32 step;
  i32 running;
  i32 show_value;
};
struct OwnArtPart {
  u8 space[194];
  present::GafSprites* own_art;  // of a gadget with a file of its own
};

struct GadgetRecord {
  u8 kind;
  u8 group;  // gadgets with the same number work together
  char name[16];
  u8 name_end;
  i16 x, y, width, height;  // the header's place is on the screen, all others are relative to it
  u32 attribs;
  i32 colour;  // of the panel's colours; a countdown for buttons and images
  i32 back_colour;
  u8 texture, font, active, common_attribs;
  u8 reserved[8];
  char help[129];
  u8 gaf_file;
  u8 spare;
  union {  // by kind
    u8 all[338];
    HeaderPart header;
    ButtonPart button;
    ListPart list;
    TextBoxPart text_box;
    ScrollBarPart scroll_bar;
    LabelPart label;
    HotSurfacePart hot_surface;
    ResourcePart resource;
    i32 placeholder;
    ImagePart image;
    ProgressPart progress;
    OwnArtPart with_art;  // beside any of the above
  };
};
#pragma pack(pop)
static_assert(sizeof(GadgetRecord) == 520);

inline constexpr std::size_t text_position = offsetof(GadgetRecord, all);  // of captions and texts
inline constexpr std::size_t text_end = 347;                               // texts neither begin nor go on there

using GadgetSpan = std::span<GadgetRecord>;  // the header first
using ConstGadgetSpan = std::span<const GadgetRecord>;

// Up to its NUL or the end of the texts.
std::string_view record_string(const GadgetRecord& record, std::size_t position);
// Fills up `capacity` with NULs, but ends a text that needs it all with none.
void set_record_string(GadgetRecord& record, std::size_t position, std::string_view text, std::size_t capacity);
void copy_record_cstring(GadgetRecord& record, std::size_t position, std::string_view text);
template <std::size_t n>
std::string_view field_text(const char (&field)[n]) {  // a full field has no NUL
  const std::string_view text{field, n};
  return text.substr(0, text.find('\0'));
}
std::string_view gadget_name(const GadgetRecord& record);
void set_gadget_name(GadgetRecord& record, std::string_view name);

// Into zeroed records. Answers how many there are now.
std::size_t load_gadget_records(const Layout& layout, GadgetSpan records);

std::size_t records_in_use(ConstGadgetSpan records);
// Names count up to 16 characters, with their case. -1 or null when there is none; the header is never found.
i32 find_gadget(ConstGadgetSpan records, std::string_view name);
GadgetRecord* find_gadget_record(GadgetSpan records, std::string_view name);
GadgetRecord* require_gadget(GadgetSpan records, std::string_view name, void (*report)(const char* problem));
bool gadget_name_matches(ConstGadgetSpan records, i32 index, std::string_view name);
i32 find_gadget_containing(ConstGadgetSpan records, std::string_view text);
std::array<char, 17> copy_gadget_name(ConstGadgetSpan records, i32 index);
i32 find_group_member(ConstGadgetSpan records, i32 index, u8 kind);  // 0 when there is none

GadgetRect panel_relative_rect(const GadgetRecord& record);
GadgetRect screen_rect(ConstGadgetSpan records, i32 index);
// Their right and lower edges lie one beyond the bar.
void scroll_bar_rects(const GadgetRecord& record, GadgetRect& track, GadgetRect& knob);

// Each answers the new gadget's index, or -1 when the panel is full.
i32 add_gadget(GadgetSpan records, u8 kind);
i32 add_label(GadgetSpan records, std::string_view name, std::string_view text, i16 x, i16 y, i16 width, u32 attribs);
// Copies of what a gadget is, without what it was doing. False when the panel is full.
bool append_button_copy(GadgetSpan records, const GadgetRecord& source);
bool append_hot_surface_copy(GadgetSpan records, const GadgetRecord& source);
bool append_progress_copy(GadgetSpan records, const GadgetRecord& source);
void reset_hot_surface(GadgetRecord& record);

}  // namespace zq::ui::gui_layout
