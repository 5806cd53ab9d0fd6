// Notices: boxes in the settings dialog's style that tell something, ask something, or show how far something is.
//
// Coordinates are those of the box, which is `notice_width` wide and as high as its text needs.
#pragma once

#include <string>
#include <vector>

#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/drawing/dialog-layout.h"

namespace zq::ui::engine_settings {

inline constexpr i32 notice_width = 400;
inline constexpr i32 whole_progress = 1000;

struct NoticeParagraph {
  std::string text;
  bool path = false;  // of a file or folder, written as it is
};

struct PromptButton {
  std::string label;
  bool primary = false;
};

// A question with up to three answers. Its texts are in the interface's language already.
struct Prompt {
  std::string title;
  std::vector<NoticeParagraph> paragraphs;
  std::vector<PromptButton> buttons;
  i32 cancel_button = 0, yes_button = 0;  // for the keys Escape, N and Y
  std::string note;                       // below the others, as a warning
  i32 progress = -1;                      // thousandths; below 0 there is no bar

  i32 hovered = -1, pressed = -1, focused = 0;
  i32 finger_offset_x = 0, finger_offset_y = 0;
};

// A message with something to do about it. Button 0 is OK, button 1 the action.
struct Notice {
  std::string title, action_label;
  std::vector<NoticeParagraph> paragraphs;
  std::string note;

  i32 hovered = -1, pressed = -1, focused = 0;
  i32 finger_offset_x = 0, finger_offset_y = 0;
};

// --- Where everything is ---

struct NoticeLine {
  std::string text;
  bool path = false, note = false;
  SourceRect rect;
};
struct PlacedNotice {
  i32 height = 0, rule = 0;  // the rule above the buttons
  SourceRect title_rect;
  std::vector<NoticeLine> lines;
  bool clipped = false;  // not everything fits
  SourceRect progress_rect;
  std::vector<SourceRect> button_rects;
};
PlacedNotice place_notice(const Notice& notice, const DialogFonts* fonts);
PlacedNotice place_prompt(const Prompt& prompt, const DialogFonts* fonts);

std::vector<LayoutPart> notice_layout(const Notice& notice, const DialogFonts* fonts);
std::vector<LayoutPart> prompt_layout(const Prompt& prompt, const DialogFonts* fonts);

// --- Input ---

struct NoticeInput {
  bool redraw = false;
  i32 button = -1;  // chosen now
};

// `box`: a notice or a prompt; `placed`: where its parts are now.
template <class Box>
NoticeInput notice_pointer_move(Box& box, const PlacedNotice& placed, i32 x, i32 y);
template <class Box>
NoticeInput notice_pointer_down(Box& box, const PlacedNotice& placed, i32 x, i32 y);
template <class Box>
NoticeInput notice_finger_down(Box& box, const PlacedNotice& placed, i32 x, i32 y, i32 reach);
template <class Box>
NoticeInput notice_pointer_up(Box& box, const PlacedNotice& placed, i32 x, i32 y);
NoticeInput notice_key(Notice& notice, DialogKey key);
NoticeInput prompt_key(Prompt& prompt, DialogKey key);

}  // namespace zq::ui::engine_settings
