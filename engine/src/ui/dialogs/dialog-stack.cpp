/*
 * Keeps the process-wide stack of open dialogs together with the host's callbacks, and builds,
 * places, measures and closes dialogs. dialog_push loads the layout, settles the palette, converts
 * the background into it and only then moves the finished dialog onto the stack. dialog_place
 * later writes the position for a given frame into the layout's root gadget. Callers hold pointers
 * into the stack's vector, so it must not reallocate while dialogs open. A dialog's layout and its
 * stages run in parallel, and whoever changes the layout drops the live panel.
 */
#include "ui/dialogs/dialog-stack.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "data/data-layout.h"
#include "formats/pictures/palette.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/gadgets/texts/panel-text.h"
#include "ui/screens/screen-registry.h"

namespace zq::ui::frontend_dialogs {
namespace {

constexpr std::size_t most_dialogs = 4, most_text = 127;
constexpr i16 largest_panel = 2048;
constexpr i32 usual_strip = 128;

struct Stack {
  std::vector<Dialog> dialogs;
  DialogHost host;
};

// Built on the first call, so the stack exists for whoever asks first, whatever the order in which
// static objects are set up.
Stack& stack() {
  static Stack the_stack;
  return the_stack;
}

// Without a separator, find_last_of answers npos, and adding 1 wraps it to 0, so the whole path
// stays. The cut is at the first dot of the name: "guis/help.old.gui" gives "help".
std::string stem(std::string_view path) {
  path.remove_prefix(path.find_last_of("/\\") + 1);
  return std::string{path.substr(0, path.find('.'))};
}

// Pictures may come with a palette of their own.
present::SurfaceBuffer take_background(frontend_renderer::ScreenResources& resources,
                                       const std::array<u8, 1024>& palette) {
  // Moves the picture out of the resources, so its indices are freed on return and don't stay
  // beside the converted copy.
  const Image picture = std::exchange(resources.background, {});
  const std::size_t pixels = static_cast<std::size_t>(picture.width) * static_cast<std::size_t>(picture.height);
  // A picture without pixels, or with a number of indices other than width times height, counts as
  // no background.
  if (!pixels || picture.indices.size() != pixels) return {};
  present::SurfaceBuffer background = present::create_surface(picture.width, picture.height);
  std::ranges::copy(picture.indices, background.storage.begin());
  if (picture.palette) {
    // The table gives for each index of the picture's palette an index of the dialog's, so each
    // pixel takes one lookup.
    const auto indices = remap_palette(*picture.palette, palette);
    for (u8& pixel : background.storage) pixel = indices[pixel];
  }
  return background;
}

}  // namespace

void dialogs_bind_host(const DialogHost& host) {
  stack().host = host;
  forget_dialog_art();  // it belongs to the files of the program that goes
}
const DialogHost& dialog_host() { return stack().host; }
std::vector<Dialog>& open_dialogs() { return stack().dialogs; }
Dialog* dialog_top() { return open_dialogs().empty() ? nullptr : &open_dialogs().back(); }

Dialog* dialog_push(const app::ScreenContext& context, DialogKind kind, const char* layout, const char* picture,
                    u32 flags) {
  auto& dialogs = open_dialogs();
  // Checked before anything is loaded or changed, so a refusal leaves the open dialogs as they
  // were.
  if (!context.assets || dialogs.size() >= most_dialogs || !dialog_art(*context.assets)) return nullptr;
  dialogs.reserve(most_dialogs);  // callers hold on to dialogs while others open
  Dialog dialog;
  dialog.resources = frontend_renderer::load_screen(*context.assets, {.layout = data::defs::gui_path(layout),
                                                                      .background = picture ? picture : "",
                                                                      .palette = "palettes/guipal.pal",
                                                                      .sprites = "",
                                                                      .shared_sprites = "anims/commongui.gaf"});
  auto& gadgets = dialog.resources.layout;
  // root() takes the front gadget without a check, so a dialog with an empty layout must never get
  // onto the stack.
  if (gadgets.empty()) return nullptr;
  gadgets.resize(std::min(gadgets.size(), gui_layout::most_gadgets));  // the live panel has no room for more
  dialog.kind = kind;
  dialog.flags = flags;
  dialog.name = stem(layout);
  const DialogHost& host = dialog_host();
  // Must be settled before the background is taken, whose pixels are converted into this palette.
  // The dialog's own serves when the host has no such slot or answers false.
  if (!host.active_palette || !host.active_palette(host.user, dialog.palette))
    dialog.palette = dialog.resources.palette;
  dialog.background = take_background(dialog.resources, dialog.palette);
  // One stage for each gadget, the root included, so the same index fits both lists.
  dialog.stages.resize(gadgets.size());
  const auto& panel = dialog.root().common;
  // The dialog is still a local here, so the throw leaves the stack unchanged.
  if (panel.width > largest_panel || panel.height > largest_panel)
    throw std::runtime_error(std::string{layout} + ": the panel is larger than any screen");
  // The file's position is kept apart, because dialog_place overwrites the one in the layout.
  dialog.x = panel.xpos;
  dialog.y = panel.ypos;
  if (Dialog* below = dialog_top()) let_go_of_panel(*below);  // the button comes up over the new one
  return &dialogs.emplace_back(std::move(dialog));
}

void dialog_close(const Dialog& dialog) {
  auto& dialogs = open_dialogs();
  // Compares addresses, not contents. Closing a dialog below the top moves those above it down one
  // slot, so pointers to them must be fetched again.
  std::erase_if(dialogs, [&](const Dialog& open) { return &open == &dialog; });
}
void dialog_pop() {
  if (!open_dialogs().empty()) open_dialogs().pop_back();
}
void reset_dialogs() { open_dialogs().clear(); }

i32 dialog_find(const Dialog& dialog, std::string_view gadget) {
  const auto& layout = dialog.resources.layout;
  // Starts at 1, because gadget 0 is the panel itself. Of gadgets with the same name, the first is
  // found.
  for (std::size_t i = 1; i < layout.size(); ++i) {
    if (layout[i].common.name == gadget) return static_cast<i32>(i);
  }
  return -1;
}

bool dialog_add_label(Dialog& dialog, std::string_view text, i16 x, i16 y, i16 width, u32 attribs) {
  auto& layout = dialog.resources.layout;
  if (layout.size() >= gui_layout::most_gadgets) return false;
  gui_layout::Gadget label;
  label.common.id = gui_layout::kinds::label;
  label.common.name = "TEXT";
  label.common.xpos = x;
  label.common.ypos = y;
  // To the edge leaves 5 pixels free at the right: in a panel 300 wide, a label at x 20 becomes
  // 300 - 20 - 5 = 275 wide.
  label.common.width = width == to_the_edge ? static_cast<i16>(dialog.root().common.width - x - 5) : width;
  label.common.height = 15;
  label.common.attribs = attribs;
  label.common.colorf = 15;
  label.common.active = 1;
  gui_layout::LabelFields fields;
  fields.text = text.substr(0, most_text);
  label.fields = std::move(fields);
  layout.push_back(std::move(label));
  // Keeps the stages as long as the layout.
  dialog.stages.push_back(0);
  dialog_changed(dialog);
  return true;
}

void dialog_place(Dialog& dialog, i32 frame_width, i32 frame_height) {
  dialog.placed_width = frame_width;
  dialog.placed_height = frame_height;
  const DialogHost& host = dialog_host();
  auto& panel = dialog.root().common;
  // A room from the host goes before the dialog's own position and flags. Its right and bottom
  // edges are inclusive: from 0 to 639, a panel 300 wide lands at (0 + 639 + 1 - 300) / 2 = 170.
  // One that is larger than the room begins at its left or top edge.
  if (Rect32 room; host.room && host.room(host.user, room)) {
    panel.xpos = static_cast<i16>(std::max(room.left, (room.left + room.right + 1 - panel.width) / 2));
    panel.ypos = static_cast<i16>(std::max(room.top, (room.top + room.bottom + 1 - panel.height) / 2));
    return;
  }
  const i32 strip = host.hud_strip_width ? host.hud_strip_width(host.user) : 0;
  // Starts from the file's position, not from the last placement, so placing again for another
  // frame size doesn't build on the old result.
  const gui_input::PanelPlace place =
      gui_input::place_root({dialog.x, dialog.y}, panel.width, panel.height, dialog.flags | flag::opening, frame_width,
                            frame_height, strip < 1 ? usual_strip : strip);
  panel.xpos = static_cast<i16>(place.x);
  panel.ypos = static_cast<i16>(place.y);
}

std::string dialog_translate(const std::string& text) {
  const DialogHost& host = dialog_host();
  const char* translated = host.translate ? host.translate(host.user, text.c_str()) : nullptr;
  return translated ? translated : text;
}

void dialog_play_sound(const char* name) {
  if (dialog_host().play_sound) dialog_host().play_sound(dialog_host().user, name);
}

i32 dialog_text_width(const Dialog& dialog, std::string_view text) {
  return static_cast<i32>(formats::fnt::measure_text(dialog.resources.font, text));
}

// Borrows the line breaking of gadget panels: a temporary panel gets only the hook that measures
// text, which leads back to the dialog's font.
std::vector<std::string> dialog_wrap(const Dialog& dialog, std::string_view text, i32 width) {
  gui_input::GadgetPanel panel;
  panel.hooks.host = const_cast<Dialog*>(&dialog);  // only measured with
  panel.hooks.text_width = [](void* host, const present::GafSprites*, const char* line) {
    return dialog_text_width(*static_cast<const Dialog*>(host), line);
  };
  // A word is only measured when something follows it.
  std::string wrapped = gui_input::wrap_text(panel, std::string{text} + "\n", width, -1);
  std::erase(wrapped, '\r');
  std::vector<std::string> lines;
  // Takes one line for each line end and keeps empty ones: "a\n\nb\n" gives "a", "" and "b". The
  // last line end adds no further line, and the min keeps a text without one from being cut past
  // its end.
  for (std::string_view rest = wrapped; !rest.empty();) {
    const std::size_t end = std::min(rest.find('\n'), rest.size());
    lines.emplace_back(rest.substr(0, end));
    rest.remove_prefix(std::min(end + 1, rest.size()));
  }
  return lines;
}

}  // namespace zq::ui::frontend_dialogs
