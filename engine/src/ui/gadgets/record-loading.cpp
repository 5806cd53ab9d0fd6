// Fills gadget records from a parsed layout.
#include <algorithm>

#include "ui/gadgets/gadget-records.h"

namespace zq::ui::gui_layout {
namespace {

// A label text is cut one character shorter than a button caption: of 128 characters a label keeps
// 127 and a button all of them.
constexpr std::size_t gadget_name_length = 16, caption_length = 128, label_length = 127, file_length = 31;

// The field is zeroed as a whole first, so nothing of a longer former name stays behind the new
// one. With n at 16, a name of 5 characters is followed by 11 zeros, but one of 16 or more fills
// the field and has no zero at its end. Whoever needs that zero has to cut the name to n - 1
// first, as is done for `help`.
template <std::size_t n>
void set_name(char (&field)[n], std::string_view name) {
  std::ranges::fill(field, '\0');
  std::ranges::copy(name.substr(0, n), field);
}
// `most` is how much of the text this kind may keep; the limit handed on to set_record_string is
// caption_length for each kind.
void set_text(GadgetRecord& record, std::string_view text, std::size_t most) {
  set_record_string(record, text_position, text.substr(0, most), caption_length);
}

void load_gadget_common(GadgetRecord& record, const CommonFields& fields) {
  record.kind = fields.id;
  record.group = fields.assoc;
  set_gadget_name(record, std::string_view{fields.name}.substr(0, gadget_name_length));
  record.x = fields.xpos;
  record.y = fields.ypos;
  record.width = fields.width;
  record.height = fields.height;
  record.attribs = fields.attribs;
  // Both colours are narrowed here, so just the low 16 bits reach the record.
  record.colour = static_cast<u16>(fields.colorf);
  record.back_colour = static_cast<u16>(fields.colorb);
  record.texture = fields.texturenumber;
  record.font = fields.fontnumber;
  record.active = fields.active;
  record.common_attribs = fields.commonattribs;
  set_name(record.help, std::string_view{fields.help}.substr(0, sizeof record.help - 1));
  record.gaf_file = fields.gaffile;
}

// Visitor for the part of a record that depends on its kind. The overload follows from the
// alternative that the layout entry holds, not from `record.kind`, and an alternative that no
// overload takes stops the build.
struct LoadFields {
  GadgetRecord& record;

  void operator()(const PanelFields& fields) const {
    HeaderPart& header = record.header;
    // For the first record this total doesn't last: load_gadget_records puts its own in its place.
    header.last_index = fields.totalgadgets;
    header.version_major = fields.version_major;
    header.version_minor = fields.version_minor;
    header.version_revision = fields.version_revision;
    set_name(header.panel_name, fields.panel);
    set_name(header.enter_default, fields.crdefault);
    set_name(header.escape_default, fields.escdefault);
    set_name(header.default_focus, fields.defaultfocus);
  }
  void operator()(const ButtonFields& fields) const {
    set_text(record, fields.text, caption_length);
    record.button.status = fields.status;
    record.button.quick_key = fields.quickkey;
    record.button.grayed = fields.grayedout;
    record.button.stages = fields.stages;
  }
  void operator()(const ListBoxFields& fields) const { record.list.item_height = fields.itemheight; }
  void operator()(const TextBoxFields& fields) const {
    set_text(record, fields.text, caption_length);
    record.text_box.max_chars = fields.maxchars;
  }
  void operator()(const ScrollBarFields& fields) const {
    set_text(record, fields.text, label_length);
    record.scroll_bar.range = fields.range;
    record.scroll_bar.thick = static_cast<u32>(fields.thick);
    record.scroll_bar.knob_pos = fields.knobpos;
    record.scroll_bar.knob_size = fields.knobsize;
  }
  void operator()(const LabelFields& fields) const {
    set_text(record, fields.text, label_length);
    set_name(record.label.link, fields.link);
  }
  void operator()(const HotSurfaceFields& fields) const { record.hot_surface.hot = fields.hotornot; }
  void operator()(const FileResourceFields& fields) const {
    set_name(record.resource.file_name, std::string_view{fields.filename}.substr(0, file_length));
  }
  void operator()(const NullResourceFields& fields) const { record.placeholder = fields.nuttin; }
  void operator()(const CommonOnlyFields&) const {}
};

}  // namespace

// Fills as many records as both sides have and answers that number. Layout entries beyond the span
// are dropped and records beyond the layout stay as they were; with either side empty nothing is
// written.
std::size_t load_gadget_records(const Layout& layout, GadgetSpan records) {
  const std::size_t count = std::min(layout.size(), records.size());
  if (!count) return 0;
  for (std::size_t i = 0; i < count; ++i) {
    load_gadget_common(records[i], layout[i].common);
    std::visit(LoadFields{records[i]}, layout[i].fields);
  }
  // This has to come after the visit, which stores the total from the file. A layout of 10 gadgets
  // in a span of 6 gives 5 here, so that the index never points behind what was loaded.
  records[0].header.last_index = static_cast<i16>(count - 1);
  return count;
}

}  // namespace zq::ui::gui_layout
