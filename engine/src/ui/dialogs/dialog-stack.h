// Dialogs: small panels that lie over every screen and take all input until they are answered.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "present/surface.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/gadgets/gadget-panel.h"

namespace zq::app {
struct ScreenContext;
struct ScreenInput;
}  // namespace zq::app

namespace zq::ui::frontend_dialogs {

enum class DialogKind : u8 { none, message_box, help = 3, question, notice, panel };
enum class NoticeChoice : u8 { ok, action };

// `bare` ones have a picture instead of the game's own face.
namespace flag = gui_input::panel_flag;

struct DialogPanel;

struct Dialog {
  DialogKind kind = DialogKind::none;
  u32 flags = 0;
  std::string name;                              // of its layout's file, without folder and ending
  frontend_renderer::ScreenResources resources;  // its layout begins with the panel, which is placed on the frame
  std::array<u8, 1024> palette{};                // of the screen that it lies over, which its sprites are made for
  present::SurfaceBuffer background;             // in that palette; empty when there is none
  std::vector<u8> stages;                        // of the layout's buttons
  i16 x = 0, y = 0;                              // where the file places it; (-1, -1): in the middle
  i32 placed_width = 0, placed_height = 0;       // of the frame that it was placed on
  std::shared_ptr<DialogPanel> live;             // made when it's needed; to be dropped when the layout changes
  i32 focus = -1;                                // of the live panel, also after it was dropped
  std::function<void(bool yes)> on_choice;
  std::function<void(NoticeChoice choice)> on_notice;
  std::function<void(const std::string& gadget)> on_button;    // or on the list or text box that was activated
  std::function<void(gui_input::GadgetPanel& panel)> on_open;  // fills lists and text boxes, which open empty
  // Offered every key and text before the gadgets, which then have no quick keys. Answers whether it took it.
  std::function<bool(const app::ScreenInput& input)> on_typing;
  bool in_column = false;  // of a match, whose scale it has
  bool held = false;       // the left button is down
  i32 clicks = 0;          // of its last press: 2 for the second of a double click
  i32 help_page = 0;
  std::size_t help_base = 0;  // gadgets before the lines of a page

  gui_layout::Gadget& root() { return resources.layout.front(); }
  const gui_layout::Gadget& root() const { return resources.layout.front(); }
};

// What dialogs ask of the program. Every slot may be empty.
struct DialogHost {
  void* user = nullptr;
  void (*play_sound)(void* user, const char* name) = nullptr;
  const char* (*translate)(void* user, const char* text) = nullptr;             // null for the text itself
  bool (*active_palette)(void* user, std::array<u8, 1024>& palette) = nullptr;  // false: the dialog's own
  bool (*panel_below)(void* user, Rect32& panel) = nullptr;                     // what the lowest dialog shades
  void (*report)(void* user, const char* problem) = nullptr;
  i32 (*hud_strip_width)(void* user) = nullptr;                    // of a match's side column, on the frame
  bool (*room)(void* user, Rect32& room) = nullptr;                // where a phone shows them all, in the middle
  bool (*draws_layer)(void* user) = nullptr;                       // dialogs are drawn apart from the frame
  f64 (*layer_scale)(void* user, const Dialog& dialog) = nullptr;  // pixels that the pointer crosses for one of theirs
};

void dialogs_bind_host(const DialogHost& host);  // one for the process; an empty one when the program goes
const DialogHost& dialog_host();

// The lowest first; four at the most.
std::vector<Dialog>& open_dialogs();
Dialog* dialog_top();  // null when none is open

// Null when too many are open, or when there are no files to read from. A file that is missing throws.
Dialog* dialog_push(const app::ScreenContext& context, DialogKind kind, const char* layout, const char* picture,
                    u32 flags);
void dialog_close(const Dialog& dialog);
void dialog_pop();
void reset_dialogs();
inline void dialog_changed(Dialog& dialog) { dialog.live.reset(); }  // after its layout was changed

i32 dialog_find(const Dialog& dialog, std::string_view gadget);  // -1 when there is none
constexpr i16 to_the_edge = -1;
bool dialog_add_label(Dialog& dialog, std::string_view text, i16 x, i16 y, i16 width, u32 attribs);
void dialog_place(Dialog& dialog, i32 frame_width, i32 frame_height);

std::string dialog_translate(const std::string& text);
void dialog_play_sound(const char* name);
i32 dialog_text_width(const Dialog& dialog, std::string_view text);
// Lines end where the text has a line end, and at a space or a hyphen before they get too wide.
std::vector<std::string> dialog_wrap(const Dialog& dialog, std::string_view text, i32 width);

}  // namespace zq::ui::frontend_dialogs
