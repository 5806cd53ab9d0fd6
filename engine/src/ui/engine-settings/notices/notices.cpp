/*
 * Lays out notices and prompts and turns pointer, finger and key input into a chosen button.
 * Layout runs downwards: paragraphs are broken into lines, the box height follows from them, and
 * buttons are set below the rule. The input functions keep hover, press, focus and finger offset
 * in the box itself and test against a layout the caller passes in, so that layout has to match
 * what is on screen. A press is remembered on the way down and answered on the way up.
 */
#include "ui/engine-settings/notices/notices.h"

#include <algorithm>

#include "ui/engine-settings/notices/text-breaking.h"

namespace zq::ui::engine_settings {
namespace {

// The text width is the box's 400 less 12 on either side.
constexpr i32 left = 12, text_width = 376, first_line = 38;
constexpr i32 paragraph_gap = 6, path_line = 16, text_line = 12;
constexpr i32 footer_height = 34, air_above_rule = 5;
// The 44 covers the footer of 34, the 5 of air that a line must keep above the rule, and 5 to
// spare.
constexpr i32 lowest_box = 150, highest_box = 440, around_text = 44;
constexpr i32 button_height = 17, buttons_right = 388, button_gap = 5;
constexpr i32 narrow_button = 52, action_width = 96;
// The room is the paragraph gap of 6 plus the bar's 8.
constexpr i32 progress_height = 8, room_for_progress = 14;
// Kept apart from the button numbers, which are used as control numbers too.
constexpr i32 progress_control = 100;
constexpr std::size_t most_buttons = 3;
constexpr SourceRect icon{12, 4, 20, 20}, title{38, 1, 350, 26};

struct PlacedText {
  std::vector<NoticeLine> lines;
  i32 bottom = first_line;
};

// `shown` makes of a text what the player reads.
template <class Shown>
PlacedText place_text(const std::vector<NoticeParagraph>& paragraphs, std::string_view note, const DialogFonts* fonts,
                      Shown&& shown) {
  const TextWidth regular = width_in(fonts, DialogFont::regular), small = width_in(fonts, DialogFont::small);
  PlacedText placed;
  bool first = true;
  const auto add = [&](std::vector<std::string> lines, bool path, bool is_note) {
    // The gap goes before each paragraph but the first. Two text paragraphs of one line each stand
    // at 38 and 56, and the bottom is then 68.
    if (!std::exchange(first, false)) placed.bottom += paragraph_gap;
    for (std::string& text : lines) {
      const i32 height = path ? path_line : text_line;
      placed.lines.push_back({std::move(text), path, is_note, {left, placed.bottom, text_width, height}});
      placed.bottom += height;
    }
  };
  for (const NoticeParagraph& paragraph : paragraphs) {
    // Paths are neither translated nor measured in the small font; other text is translated first,
    // since breaking depends on the final words.
    add(paragraph.path ? broken_path(paragraph.text, text_width, regular)
                       : broken_words(shown(paragraph.text), text_width, small),
        paragraph.path, false);
  }
  // The note comes last, so it is the first text to go when the box is full.
  if (!note.empty()) add(broken_words(shown(note), text_width, small), false, true);
  return placed;
}

bool fits(const SourceRect& rect, i32 rule) { return rect.y + rect.height <= rule - air_above_rule; }

PlacedNotice place(PlacedText text, bool progress) {
  PlacedNotice placed;
  if (progress) {
    placed.progress_rect = {left, text.bottom + paragraph_gap, text_width, progress_height};
    text.bottom += room_for_progress;
  }
  // A bottom of 68 would give 112 and is raised to 150, with the rule at 116. At the upper limit
  // of 440 the rule is at 406, and lines must end by 401.
  placed.height = std::clamp(text.bottom + around_text, lowest_box, highest_box);
  placed.rule = placed.height - footer_height;
  placed.title_rect = title;
  // Lines only go downwards, so once one doesn't fit, none after it does, and the rest can be cut
  // off in one go. The rule must be set before this search.
  const auto hidden = std::find_if(text.lines.begin(), text.lines.end(),
                                   [&placed](const NoticeLine& line) { return !fits(line.rect, placed.rule); });
  // Has to be settled before the erase, which makes the iterator invalid.
  placed.clipped = hidden != text.lines.end() || (progress && !fits(placed.progress_rect, placed.rule));
  text.lines.erase(hidden, text.lines.end());
  placed.lines = std::move(text.lines);
  // An empty rectangle tells drawing and layout to leave the bar out.
  if (progress && !fits(placed.progress_rect, placed.rule)) placed.progress_rect = {};
  return placed;
}

// From the right. By characters, so that buttons don't move with the fonts.
std::vector<SourceRect> button_rects(const std::vector<PromptButton>& buttons, i32 rule) {
  std::vector<SourceRect> rects(std::min(buttons.size(), most_buttons));
  // Without fonts the width is an estimate, the same whichever fonts are loaded.
  const TextWidth estimated = width_in(nullptr, DialogFont::small);
  i32 right = buttons_right;
  // The last button ends at 388 and earlier ones go to its left. Two labels estimated at 30 each
  // get the least width of 52, at 336 and 279.
  for (std::size_t i = rects.size(); i-- > 0;) {
    const i32 width = std::max(estimated(buttons[i].label) + 16, narrow_button);
    rects[i] = {right - width, rule + 8, width, button_height};
    right -= width + button_gap;
  }
  return rects;
}

i32 button_at(const PlacedNotice& placed, i32 x, i32 y) {
  const auto& rects = placed.button_rects;
  const auto found =
      std::find_if(rects.begin(), rects.end(), [x, y](const SourceRect& rect) { return rect.contains(x, y); });
  return found == rects.end() ? -1 : static_cast<i32>(found - rects.begin());
}

NoticeInput move_focus(i32& focused, i32 count, bool forward) {
  // With fewer than two buttons there is nowhere to go, and no redraw is asked for.
  if (count < 2) return {};
  // Going back adds count - 1 so that the remainder never sees a negative number: from 0 of 3 it
  // gives 2.
  focused = (focused + (forward ? 1 : count - 1)) % count;
  return {true, -1};
}

std::vector<LayoutPart> list_text(const PlacedNotice& placed, std::string heading) {
  std::vector<LayoutPart> parts{{icon, "", DialogFont::regular, 0, control::none},
                                {placed.title_rect, std::move(heading), DialogFont::regular, 1, control::none}};
  for (const NoticeLine& line : placed.lines)
    parts.push_back({line.rect, line.text, line.path ? DialogFont::regular : DialogFont::small, 0, control::none});
  return parts;
}

}  // namespace

PlacedNotice place_notice(const Notice& notice, const DialogFonts* fonts) {
  PlacedNotice placed = place(place_text(notice.paragraphs, notice.note, fonts, translated), false);
  const i32 y = placed.rule + 8;
  // OK has index 0 but stands on the right, from 336; the action, index 1, is to its left from
  // 235.
  placed.button_rects = {{buttons_right - narrow_button, y, narrow_button, button_height},
                         {buttons_right - narrow_button - button_gap - action_width, y, action_width, button_height}};
  return placed;
}

// The texts pass through unchanged, as a prompt is already in the player's language. A progress of
// 0 still gets a bar, an empty one.
PlacedNotice place_prompt(const Prompt& prompt, const DialogFonts* fonts) {
  PlacedNotice placed =
      place(place_text(prompt.paragraphs, prompt.note, fonts, [](std::string_view text) { return text; }),
            prompt.progress >= 0);
  placed.button_rects = button_rects(prompt.buttons, placed.rule);
  return placed;
}

std::vector<LayoutPart> notice_layout(const Notice& notice, const DialogFonts* fonts) {
  const PlacedNotice placed = place_notice(notice, fonts);
  std::vector<LayoutPart> parts = list_text(placed, translated(notice.title));
  // Listed from left to right, so the action with number 1 comes before OK with number 0.
  parts.push_back({placed.button_rects[1], translated(notice.action_label), DialogFont::small, 0, 1});
  parts.push_back({placed.button_rects[0], translated("OK"), DialogFont::small, 0, 0});
  return parts;
}

std::vector<LayoutPart> prompt_layout(const Prompt& prompt, const DialogFonts* fonts) {
  const PlacedNotice placed = place_prompt(prompt, fonts);
  std::vector<LayoutPart> parts = list_text(placed, prompt.title);
  if (!placed.progress_rect.empty())
    parts.push_back({placed.progress_rect, "", DialogFont::small, 0, progress_control});
  for (std::size_t i = 0; i < placed.button_rects.size(); ++i)
    parts.push_back({placed.button_rects[i], prompt.buttons[i].label, DialogFont::small, 0, static_cast<i32>(i)});
  return parts;
}

template <class Box>
NoticeInput notice_pointer_move(Box& box, const PlacedNotice& placed, i32 x, i32 y) {
  // During a press the finger's offset still applies, so a touch that began beside a button keeps
  // counting as on it.
  if (box.pressed >= 0) x += box.finger_offset_x, y += box.finger_offset_y;
  const i32 before = std::exchange(box.hovered, button_at(placed, x, y));
  return {box.hovered != before, -1};
}

template <class Box>
NoticeInput notice_pointer_down(Box& box, const PlacedNotice& placed, i32 x, i32 y) {
  // An offset from an earlier touch must not shift this press.
  box.finger_offset_x = box.finger_offset_y = 0;
  box.hovered = button_at(placed, x, y);
  if (box.hovered >= 0) box.pressed = box.hovered;
  return {box.hovered >= 0, -1};
}

template <class Box>
NoticeInput notice_finger_down(Box& box, const PlacedNotice& placed, i32 x, i32 y, i32 reach) {
  i32 meant_x = x, meant_y = y;
  // The extra 1 lets a distance of exactly `reach` pass the strict comparison below. The squares
  // are 64 bit, as they could overflow 32.
  i64 least = i64{reach} * reach + 1;
  for (const SourceRect& rect : placed.button_rects) {
    // Nearest pixel inside the button. For OK in a box 150 high, a touch at 340, 145 with a reach
    // of 10 becomes 340, 140, and the offset is 0, -5.
    const i32 near_x = std::clamp(x, rect.x, rect.x + rect.width - 1),
              near_y = std::clamp(y, rect.y, rect.y + rect.height - 1);
    const i64 dx = near_x - x, dy = near_y - y;
    // Equal distances keep the earlier button, and without a reach the touch is taken as it is.
    if (reach <= 0 || dx * dx + dy * dy >= least) continue;
    least = dx * dx + dy * dy;
    meant_x = near_x;
    meant_y = near_y;
  }
  // The offsets have to be stored after this call, since it clears them.
  const NoticeInput result = notice_pointer_down(box, placed, meant_x, meant_y);
  if (result.redraw) {
    box.finger_offset_x = meant_x - x;
    box.finger_offset_y = meant_y - y;
  }
  return result;
}

template <class Box>
NoticeInput notice_pointer_up(Box& box, const PlacedNotice& placed, i32 x, i32 y) {
  // Comes first because it needs both the press and the offset, which are cleared next; it brings
  // the hovered button up to the point of release.
  notice_pointer_move(box, placed, x, y);
  box.finger_offset_x = box.finger_offset_y = 0;
  const i32 pressed = std::exchange(box.pressed, -1);
  // Chosen only if released on the button where the press began; a release elsewhere just redraws.
  return {pressed >= 0, pressed >= 0 && box.hovered == pressed ? pressed : -1};
}

// The header only declares these templates, so another type of box needs its own instantiations
// here to link.
template NoticeInput notice_pointer_move(Notice&, const PlacedNotice&, i32, i32);
template NoticeInput notice_pointer_move(Prompt&, const PlacedNotice&, i32, i32);
template NoticeInput notice_pointer_down(Notice&, const PlacedNotice&, i32, i32);
template NoticeInput notice_pointer_down(Prompt&, const PlacedNotice&, i32, i32);
template NoticeInput notice_finger_down(Notice&, const PlacedNotice&, i32, i32, i32);
template NoticeInput notice_finger_down(Prompt&, const PlacedNotice&, i32, i32, i32);
template NoticeInput notice_pointer_up(Notice&, const PlacedNotice&, i32, i32);
template NoticeInput notice_pointer_up(Prompt&, const PlacedNotice&, i32, i32);

NoticeInput notice_key(Notice& notice, DialogKey key) {
  switch (key) {
    case DialogKey::up:
    case DialogKey::down:
    case DialogKey::left:
    case DialogKey::right:
    case DialogKey::next:
    case DialogKey::previous:
      // With two buttons, forward and back lead to the same one, so every direction goes forward.
      return move_focus(notice.focused, 2, true);
    case DialogKey::accept:
    case DialogKey::back:
      // Both keys answer OK wherever the focus is; only activate follows the focus.
      return {true, 0};
    case DialogKey::activate:
      return {true, notice.focused};
    default:
      return {};
  }
}

NoticeInput prompt_key(Prompt& prompt, DialogKey key) {
  const i32 shown = static_cast<i32>(std::min(prompt.buttons.size(), most_buttons));
  const auto choose = [&prompt](i32 button) {
    // An index outside the buttons answers nothing. This covers a prompt without buttons, whose
    // focus is still 0, and a cancel button of -1.
    const bool known = button >= 0 && static_cast<std::size_t>(button) < prompt.buttons.size();
    return known ? NoticeInput{true, button} : NoticeInput{};
  };
  switch (key) {
    case DialogKey::up:
    case DialogKey::left:
    case DialogKey::previous:
      return move_focus(prompt.focused, shown, false);
    case DialogKey::down:
    case DialogKey::right:
    case DialogKey::next:
      return move_focus(prompt.focused, shown, true);
    case DialogKey::accept:
    case DialogKey::activate:
      return choose(prompt.focused);
    case DialogKey::back:
    case DialogKey::no:
      return choose(prompt.cancel_button);
    case DialogKey::yes:
      return choose(prompt.yes_button);
    default:
      return {};
  }
}

}  // namespace zq::ui::engine_settings
