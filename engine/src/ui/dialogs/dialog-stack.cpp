#include "ui/dialogs/dialog-stack.h"

#include <algorithm>
#include <utility>

#include "app/frontend/screen-registry.h"
#include "data/data-layout.h"

namespace zq::ui::frontend_dialogs {
namespace {

constexpr std::size_t most_dialogs = 4, most_gadgets = 200, most_text = 127;
constexpr i32 usual_column = 128;
constexpr u8 label_kind = 5;

struct Stack {
  std::vector<Dialog> dialogs;
  DialogHost host;
};

Stack& stack() {
  static Stack the_stack;
  return the_stack;
}

// Where the next line has to begin. Spaces go with the line that they end.
std::size_t line_length(const formats::fnt::Font& font, std::string_view text, i32 width) {
  std::size_t last_break = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const i32 needed = static_cast<i32>(formats::fnt::measure_text(font, text.substr(0, i + 1)));
    if (text[i] != ' ' && needed > width && last_break) return last_break;
    if (text[i] == ' ' || text[i] == '-') last_break = i + 1;
  }
  return text.size();
}

}  // namespace

void dialogs_bind_host(const DialogHost& host) { stack().host = host; }
const DialogHost& dialog_host() { return stack().host; }
std::vector<Dialog>& open_dialogs() { return stack().dialogs; }
Dialog* dialog_top() { return open_dialogs().empty() ? nullptr : &open_dialogs().back(); }

Dialog* dialog_push(const app::ScreenContext& context, DialogKind kind, const char* layout, const char* picture,
                    u32 flags) {
  auto& dialogs = open_dialogs();
  if (!context.assets || dialogs.size() >= most_dialogs) return nullptr;
  dialogs.reserve(most_dialogs);  // callers hold on to dialogs while others open
  Dialog dialog;
  dialog.resources = frontend_renderer::load_screen(*context.assets, {.layout = data::defs::gui_path(layout),
                                                                      .background = picture ? picture : "",
                                                                      .palette = "palettes/guipal.pal",
                                                                      .sprites = "",
                                                                      .shared_sprites = "anims/commongui.gaf"});
  if (dialog.resources.layout.empty()) return nullptr;
  dialog.kind = kind;
  dialog.flags = flags;
  dialog.own_picture = picture != nullptr;
  dialog.stages.resize(dialog.resources.layout.size());
  dialog.x = dialog.root().common.xpos;
  dialog.y = dialog.root().common.ypos;
  return &dialogs.emplace_back(std::move(dialog));
}

void dialog_pop() {
  if (!open_dialogs().empty()) open_dialogs().pop_back();
}
void reset_dialogs() { open_dialogs().clear(); }

i32 dialog_find(const Dialog& dialog, std::string_view gadget) {
  const auto& layout = dialog.resources.layout;
  for (std::size_t i = 1; i < layout.size(); ++i) {
    if (layout[i].common.name == gadget) return static_cast<i32>(i);
  }
  return -1;
}

bool dialog_add_label(Dialog& dialog, std::string_view text, i16 x, i16 y, i16 width, u32 attribs) {
  auto& layout = dialog.resources.layout;
  if (layout.size() >= most_gadgets) return false;
  gui_layout::Gadget label;
  label.common.id = label_kind;
  label.common.name = "TEXT";
  label.common.xpos = x;
  label.common.ypos = y;
  label.common.width = width == to_the_edge ? static_cast<i16>(dialog.root().common.width - x - 5) : width;
  label.common.height = 15;
  label.common.attribs = attribs;
  label.common.colorf = 15;
  label.common.active = 1;
  gui_layout::LabelFields fields;
  fields.text = text.substr(0, most_text);
  label.fields = std::move(fields);
  layout.push_back(std::move(label));
  dialog.stages.push_back(0);
  return true;
}

void dialog_place(Dialog& dialog, i32 frame_width, i32 frame_height) {
  dialog.placed_width = frame_width;
  dialog.placed_height = frame_height;
  const DialogHost& host = dialog_host();
  i32 column = host.column_width ? host.column_width(host.user) : 0;
  if (column < 1) column = usual_column;
  auto& panel = dialog.root().common;
  i32 x = dialog.x, y = dialog.y;
  const i32 middle_x = (frame_width - panel.width) / 2, middle_y = (frame_height - panel.height) / 2;
  if (dialog.flags & flag::centred || x < 0) x = middle_x, y = middle_y;
  if (dialog.flags & flag::beside_column) x = column + (frame_width - panel.width - column) / 2, y = middle_y;
  if (x + panel.width > frame_width) x = middle_x;
  if (y + panel.height > frame_height) y = middle_y;
  panel.xpos = static_cast<i16>(x);
  panel.ypos = static_cast<i16>(y);
}

std::string dialog_translate(const std::string& text) {
  const DialogHost& host = dialog_host();
  const char* translated = host.translate ? host.translate(host.user, text.c_str()) : nullptr;
  return translated ? translated : text;
}

void dialog_play_sound(const char* name) {
  if (dialog_host().play_sound) dialog_host().play_sound(dialog_host().user, name);
}

std::vector<std::string> wrap_lines(const formats::fnt::Font& font, std::string_view text, i32 width) {
  std::vector<std::string> lines;
  while (!text.empty()) {
    std::string_view paragraph = text.substr(0, text.find('\n'));
    text.remove_prefix(std::min(paragraph.size() + 1, text.size()));
    if (paragraph.empty()) lines.emplace_back();
    while (!paragraph.empty()) {
      const std::size_t length = line_length(font, paragraph, width);
      std::string_view line = paragraph.substr(0, length);
      while (line.ends_with(' ') || line.ends_with('\r')) line.remove_suffix(1);
      lines.emplace_back(line);
      paragraph.remove_prefix(length);
    }
  }
  return lines;
}

}  // namespace zq::ui::frontend_dialogs
