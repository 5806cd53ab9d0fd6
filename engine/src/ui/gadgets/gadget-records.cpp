/*
 * Finds, reads, writes and adds gadgets in a panel's array of 520-byte records, where record 0 is
 * the header and its `last_index` tells how far the array is in use. Texts and partial copies go
 * by byte positions, so the record's layout and the numbers here must change together. Searches
 * start at record 1 and stop at the count from `records_in_use`. New gadgets take the slot after
 * the last one through `append`, which raises `last_index` but clears nothing, so whatever a
 * caller doesn't write stays as the slot had it.
 */
#include "ui/gadgets/gadget-records.h"

#include <algorithm>
#include <cstring>

namespace zq::ui::gui_layout {
namespace {

constexpr std::size_t name_length = 16, label_text = 127;
// One beyond the highest index that fits the header's i16: after 32767 comes 32768, which is
// refused.
constexpr i32 no_more = 32'768;

// What the texts' positions rely on.
static_assert(offsetof(GadgetRecord, name) == 2 && offsetof(GadgetRecord, help) == 51 && text_position == 182);
static_assert(offsetof(GadgetRecord, header.enter_default) == 204 && offsetof(GadgetRecord, label.link) == 310);

char* bytes_of(GadgetRecord& record) { return reinterpret_cast<char*>(&record); }
const char* bytes_of(const GadgetRecord& record) { return reinterpret_cast<const char*>(&record); }

void clear(GadgetRecord& record, std::size_t first, std::size_t end) {
  std::memset(bytes_of(record) + first, 0, end - first);
}
void copy(GadgetRecord& to, const GadgetRecord& from, std::size_t first, std::size_t end) {
  std::memcpy(bytes_of(to) + first, bytes_of(from) + first, end - first);
}

// The next free record, which is in use afterwards.
GadgetRecord* append(GadgetSpan records) {
  // The sum is an i32, so 32767 + 1 can't wrap before the test. The header is read first, so the
  // span must hold at least that one record.
  const i32 index = records[0].header.last_index + 1;
  if (index < 0 || index >= no_more || static_cast<std::size_t>(index) >= records.size()) return nullptr;
  records[0].header.last_index = static_cast<i16>(index);
  return &records[static_cast<std::size_t>(index)];
}

}  // namespace

std::string_view record_string(const GadgetRecord& record, std::size_t position) {
  if (position >= text_end) return {};
  const std::string_view text{bytes_of(record) + position, text_end - position};
  return text.substr(0, text.find('\0'));
}

void set_record_string(GadgetRecord& record, std::size_t position, std::string_view text, std::size_t capacity) {
  if (position >= text_end) return;
  capacity = std::min(capacity, text_end - position);
  text = text.substr(0, capacity);
  // A caption at 182 with a capacity of 128 fills 182 to 309. `text` must not lie in the bytes
  // written, as memcpy needs separate ranges.
  std::memcpy(bytes_of(record) + position, text.data(), text.size());
  clear(record, position + text.size(), position + capacity);
}

void copy_record_cstring(GadgetRecord& record, std::size_t position, std::string_view text) {
  if (position >= text_end) return;
  // Leaves room for the NUL: at position 346, the last one allowed, no character fits and only the
  // NUL is written. What follows the NUL stays as it was.
  text = text.substr(0, text_end - 1 - position);
  std::memcpy(bytes_of(record) + position, text.data(), text.size());
  bytes_of(record)[position + text.size()] = 0;
}

std::string_view gadget_name(const GadgetRecord& record) { return field_text(record.name); }
void set_gadget_name(GadgetRecord& record, std::string_view name) {
  set_record_string(record, offsetof(GadgetRecord, name), name, name_length);
  // A name of 16 characters fills its field without a NUL; this byte behind it supplies one.
  record.name_end = 0;
}

std::size_t records_in_use(ConstGadgetSpan records) {
  // Never more than the span holds, whatever the header says: a `last_index` of 4 gives 5 records,
  // but 3 in a span of 3, and a value below -1 gives 0.
  return records.empty()
             ? 0
             : std::min(static_cast<std::size_t>(std::max(records[0].header.last_index + 1, 0)), records.size());
}

bool gadget_name_matches(ConstGadgetSpan records, i32 index, std::string_view name) {
  if (index < 0 || static_cast<std::size_t>(index) >= records.size()) return false;
  // Cut just as stored names are, so a name of 20 characters still finds the gadget that keeps its
  // first 16.
  name = name.substr(0, std::min(name.find('\0'), name_length));
  return gadget_name(records[static_cast<std::size_t>(index)]) == name;
}

i32 find_gadget(ConstGadgetSpan records, std::string_view name) {
  const auto count = static_cast<i32>(records_in_use(records));
  for (i32 i = 1; i < count; ++i) {
    if (gadget_name_matches(records, i, name)) return i;
  }
  return -1;
}

GadgetRecord* find_gadget_record(GadgetSpan records, std::string_view name) {
  const i32 index = find_gadget(records, name);
  return index < 0 ? nullptr : &records[static_cast<std::size_t>(index)];
}

// Not called by the engine.
GadgetRecord* require_gadget(GadgetSpan records, std::string_view name, void (*report)(const char* problem)) {
  GadgetRecord* found = find_gadget_record(records, name);
  if (!found && report) report("Error in GUI layout");
  return found;
}

// Not called by the engine.
i32 find_gadget_containing(ConstGadgetSpan records, std::string_view text) {
  const std::size_t count = records_in_use(records);
  for (std::size_t i = 1; i < count; ++i) {
    // An empty text is found in every name, so it answers 1 as soon as there is a gadget.
    if (gadget_name(records[i]).find(text) != std::string_view::npos) return static_cast<i32>(i);
  }
  return -1;
}

// Not called by the engine.
std::array<char, 17> copy_gadget_name(ConstGadgetSpan records, i32 index) {
  std::array<char, 17> name{};
  // At most 16 characters come over, so the last of the 17 stays NUL.
  std::ranges::copy(gadget_name(records[static_cast<std::size_t>(index)]), name.begin());
  return name;
}

// The first match in the array wins, and the gadget asked about is itself a candidate if it is of
// that kind. Group 0 counts like any other number here.
i32 find_group_member(ConstGadgetSpan records, i32 index, u8 kind) {
  const u8 group = records[static_cast<std::size_t>(index)].group;
  const std::size_t count = records_in_use(records);
  for (std::size_t i = 1; i < count; ++i) {
    if (records[i].kind == kind && records[i].group == group) return static_cast<i32>(i);
  }
  return 0;
}

GadgetRect panel_relative_rect(const GadgetRecord& record) {
  // The header's x and y are its place on the screen, so relative to itself it starts at 0. Right
  // and lower edges are the last pixels inside: x 10 and width 50 give 10 to 59.
  const i32 x = record.kind == kinds::panel_header ? 0 : record.x,
            y = record.kind == kinds::panel_header ? 0 : record.y;
  return {x, y, x + record.width - 1, y + record.height - 1};
}

GadgetRect screen_rect(ConstGadgetSpan records, i32 index) {
  const GadgetRecord& header = records[0];
  const GadgetRect rect = panel_relative_rect(records[static_cast<std::size_t>(index)]);
  return {rect.left + header.x, rect.top + header.y, rect.right + header.x, rect.bottom + header.y};
}

void scroll_bar_rects(const GadgetRecord& record, GadgetRect& track, GadgetRect& knob) {
  const i32 x = record.x, y = record.y, knob_pos = record.scroll_bar.knob_pos, size = record.scroll_bar.knob_size;
  track = {x, y, x + record.width, y + record.height};
  // With `knob_pos` 5 and size 10, a horizontal bar at x 20 has its knob from 26 to 36, an upright
  // one at y 20 from 27 to 37. Crosswise the knob stays one pixel inside the track.
  knob = record.attribs & attrib::horizontal
             ? GadgetRect{x + knob_pos + 1, y + 1, x + knob_pos + size + 1, y + record.height - 1}
             : GadgetRect{x + 1, y + knob_pos + 2, x + record.width - 1, y + knob_pos + size + 2};
}

i32 add_gadget(GadgetSpan records, u8 kind) {
  GadgetRecord* record = append(records);
  if (!record) return -1;
  clear(*record, 0, text_end);
  // Bytes 347 to 351 keep what they held; no part has a named field there.
  clear(*record, 352, sizeof(GadgetRecord));
  record->kind = kind;
  record->active = 1;
  return records[0].header.last_index;
}

i32 add_label(GadgetSpan records, std::string_view name, std::string_view text, i16 x, i16 y, i16 width, u32 attribs) {
  GadgetRecord* record = append(records);
  if (!record) return -1;
  record->kind = kinds::label;
  record->group = 0;
  set_gadget_name(*record, name);
  record->x = x;
  record->y = y;
  // -1 stretches the label to 5 pixels before the panel's right edge: a panel 200 wide and x 20
  // give 175.
  record->width = width == -1 ? static_cast<i16>(records[0].width - x - 5) : width;
  record->height = 15;
  record->attribs = attribs;
  record->colour = 15;
  record->back_colour = 0;
  record->texture = record->font = record->common_attribs = 0;
  record->active = 1;
  set_record_string(*record, text_position, text.substr(0, label_text), label_text + 1);
  return records[0].header.last_index;
}

// Not called by the engine.
bool append_button_copy(GadgetSpan records, const GadgetRecord& source) {
  GadgetRecord* record = append(records);
  if (!record) return false;
  // The first range goes through `grayed` at 316, so stage, status and quick key come along; the
  // second starts with `art` at 424. Bytes between the ranges stay as the slot had them, among
  // them `own_art` at 376.
  copy(*record, source, 0, 318);
  copy(*record, source, 424, 480);
  copy(*record, source, 504, 520);
  record->kind = kinds::button;
  return true;
}

// Not called by the engine.
bool append_hot_surface_copy(GadgetSpan records, const GadgetRecord& source) {
  GadgetRecord* record = append(records);
  if (!record) return false;
  copy(*record, source, 0, 204);
  copy(*record, source, 424, 456);
  copy(*record, source, 504, 520);
  record->kind = kinds::hot_surface;
  // Must follow the copies, since it wipes part of what they brought: the handler, the frame index
  // and bytes 432 to 455.
  reset_hot_surface(*record);
  return true;
}

// Not called by the engine.
bool append_progress_copy(GadgetSpan records, const GadgetRecord& source) {
  GadgetRecord* record = append(records);
  if (!record) return false;
  // The fields of ProgressPart fill 182 to 213, so the value, the step and `running` come along.
  copy(*record, source, 0, 214);
  copy(*record, source, 424, 456);
  copy(*record, source, 472, 480);
  copy(*record, source, 504, 520);
  record->kind = kinds::progress_bar;
  return true;
}

// The positions stand for fields: 198 is the frame index, 400 and 408 are the art and the sprite.
// `hot` at 200 lies outside the ranges and keeps its value.
void reset_hot_surface(GadgetRecord& record) {
  record.hot_surface.on_update = nullptr;
  clear(record, 182, 186);
  clear(record, 190, 200);
  clear(record, 400, 416);
  clear(record, 432, 456);
}

}  // namespace zq::ui::gui_layout
