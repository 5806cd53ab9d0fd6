/*
 * Paints the main menu: a plate picture, shading and a heading at the back, with up to five fixed
 * buttons on top, all described in 640x480 layout units and scaled to the output. A layout has to
 * go through place_presentation_menu before PresentationMenu::draw, which repeats the placement on
 * a copy and throws if that changes anything. For each gadget, control_of merges the layout's
 * fields with the live button state and draw_control paints the result. Two pictures are kept: the
 * background without buttons, and the finished frame, which is reused while output size, language
 * and control key stay the same.
 */
#include "ui/presentation/panels/presentation-menu.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"
#include "data/languages.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace kinds = gui_layout::kinds;
namespace style = presentation_style;

struct Slot {
  const char* gadget;
  SourceRect rect;
  const char* title;
  const char* caption;
  PresentationRole role;
};
// Two columns, 24 to 308 and 332 to 616, leave a margin of 24 on both sides of the 640 units. The
// order matters: place_presentation_menu counts gadgets by their index here.
constexpr Slot slots[] = {
    {"SINGLE", {24, 340, 284, 44}, "Single player", "Campaigns and skirmishes", PresentationRole::primary},
    {"INTRO", {332, 340, 284, 44}, "Cinematics", "Opening sequence", PresentationRole::secondary},
    {"MULTI", {24, 398, 284, 44}, "Multiplayer", "Network operations", PresentationRole::secondary},
    {"EXIT", {332, 398, 284, 44}, "Quit", "Return to desktop", PresentationRole::back},
    {"Credits", {500, 456, 116, 18}, "Credits", "", PresentationRole::minor}};
// Both the index of the last slot and the number of slots before it that a menu must have. A new
// required slot goes in front of Credits, and this number grows with it.
constexpr std::size_t credits = 4;

// Returns a pointer into `slots` itself, not a copy: callers subtract the table's start to get an
// index, and draw_control compares addresses.
const Slot* slot_for(std::string_view name) {
  const auto* found =
      std::ranges::find_if(slots, [name](const Slot& slot) { return base::same_letters(slot.gadget, name); });
  return found == std::end(slots) ? nullptr : found;
}

void put(gui_layout::CommonFields& gadget, const SourceRect& rect) {
  gadget.xpos = static_cast<i16>(rect.x);
  gadget.ypos = static_cast<i16>(rect.y);
  gadget.width = static_cast<i16>(rect.width);
  gadget.height = static_cast<i16>(rect.height);
}

// What draw_control needs for one button. The slot refers to the constant table, so it outlives
// the control; `rect` is already in output pixels.
struct Control {
  const Slot& slot;
  SourceRect rect;
  PresentationControlState state;
  u8 quick_key = 0;
};

// Nothing for a control that doesn't show.
std::optional<Control> control_of(const gui_layout::Gadget& gadget, std::span<const ButtonPresentation> buttons,
                                  OutputSize output) {
  const Slot* slot = slot_for(gadget.common.name);
  const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
  // Labels, the panel itself and inactive buttons end here, so draw can pass in every gadget of
  // the layout.
  if (!slot || !gadget.common.active || !button) return std::nullopt;
  const auto& c = gadget.common;
  Control control{*slot, presentation_rectangle({c.xpos, c.ypos, c.width, c.height}, output), {}, button->quickkey};
  const auto shown = std::ranges::find_if(
      buttons, [&](const ButtonPresentation& b) { return base::same_letters(b.gadget, slot->gadget); });
  // Without a live entry the layout decides: a greyed button is disabled and never active,
  // whatever its status.
  if (shown == buttons.end()) {
    control.state.disabled = button->grayedout;
    control.state.active = !button->grayedout && button->status != 0;
    return control;
  }
  if (shown->condition == ButtonCondition::hidden) return std::nullopt;
  control.state = {shown->condition == ButtonCondition::greyed, shown->condition == ButtonCondition::hovered,
                   shown->condition == ButtonCondition::pressed, shown->focused};
  // A live key of 0 means none was given, and the key from the layout stays.
  if (shown->quick_key) control.quick_key = shown->quick_key;
  return control;
}

void draw_control(Surface& surface, FontStack& fonts, const Control& control, OutputSize output) {
  const auto size = [&](i32 length) { return presentation_pixel_size(length, output); };
  const SourceRect& r = control.rect;
  const Colour ink = draw_presentation_control(surface, r, control.slot.role, control.state, output);
  // Comparing addresses works because Control refers to the table entry. Credits is a single small
  // line, with neither keycap nor caption.
  if (&control.slot == &slots[credits]) {
    return draw_presentation_line(
        surface, fonts,
        {control.slot.title, r.x + size(8), presentation_centred_baseline(r, size(8)), size(8), ink, Weight::bold, r});
  }
  // The limit for the text on the right. A keycap moves it further left, so the words end before
  // the cap.
  i32 right = r.x + r.width - size(10);
  // Printable ASCII only; other key codes, and 0 for none, get no keycap.
  if (control.quick_key >= 32 && control.quick_key <= 126) {
    right = draw_presentation_keycap(surface, fonts, control.quick_key, right, r.y + r.height / 2, size(13),
                                     control.state.disabled, r) -
            size(6);
  }
  const i32 title = size(13), caption = size(8), gap = size(7), x = r.x + size(14);
  // Centres title, gap and caption as one block, counting letters as 7/10 of their size. With
  // sizes 13 and 8, a gap of 7 and a height of 44, the letters are 9 and 5 high, 23 pixels are
  // left over, and the title's baseline lies 11 + 9 = 20 below the top, the caption's 12 further
  // down.
  const i32 first = title * 7 / 10 + r.y + (r.height - gap - title * 7 / 10 - caption * 7 / 10) / 2;
  // On a narrow button the keycap may push the limit past the left edge; the width then stops at 0
  // instead of going negative.
  const SourceRect clip{r.x, r.y, std::max(0, right - r.x), r.height};
  const Colour quiet = control.state.disabled                           ? style::ink_disabled
                       : control.slot.role == PresentationRole::primary ? Colour{232, 216, 184}
                                                                        : style::ink_secondary;
  draw_presentation_line(surface, fonts, {control.slot.title, x, first, title, ink, Weight::bold, clip});
  draw_presentation_line(
      surface, fonts, {control.slot.caption, x, first + caption * 7 / 10 + gap, caption, quiet, Weight::regular, clip});
}

}  // namespace

// All checks run before the second loop moves anything, which is why a refused layout is left as
// it was. Placing a placed layout again changes nothing, and draw relies on that to recognise one.
bool place_presentation_menu(gui_layout::Layout& layout) {
  if (layout.size() < 2) return false;
  const auto& panel = layout.front().common;
  // Slot positions count from the screen's corner, so they only fit a panel that covers exactly
  // 640x480 from 0, 0.
  if (panel.xpos || panel.ypos || panel.width != 640 || panel.height != 480) return false;
  std::array<i32, std::size(slots)> count{};
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const auto& gadget = layout[i];
    if (gadget.common.id > kinds::hot_surface || gadget.common.id == kinds::label) continue;
    const Slot* slot = slot_for(gadget.common.name);
    // One unknown name, or a known name on something that isn't a button, refuses the whole menu.
    if (!slot || !std::get_if<gui_layout::ButtonFields>(&gadget.fields)) return false;
    ++count[static_cast<std::size_t>(slot - slots)];
  }
  // The four large buttons must be there exactly once; Credits may be missing but not doubled.
  if (count[credits] > 1 || std::any_of(count.begin(), count.begin() + credits, [](i32 n) { return n != 1; }))
    return false;
  for (gui_layout::Gadget& gadget : layout) {
    if (const Slot* slot = slot_for(gadget.common.name)) put(gadget.common, slot->rect);
    if (gadget.common.id == kinds::label) gadget.common.height = 0;  // isn't shown, and is not to cover a button
  }
  return true;
}

// Each name ends in a zero byte and each number in a comma, so that neighbours can't run together:
// 1 and 12 give "1,12,", 11 and 2 give "11,2,". Positions aren't part of it; the panel's key adds
// them itself.
std::string presentation_control_key(const gui_layout::Layout& layout, std::span<const ButtonPresentation> buttons) {
  std::string key;
  const auto add = [&key](auto value) { key.append(std::to_string(static_cast<i64>(value))).append(1, ','); };
  for (const gui_layout::Gadget& gadget : layout) {
    key.append(gadget.common.name).append(1, '\0');
    add(gadget.common.active);
    const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields);
    if (button) add(button->grayedout), add(button->status != 0), add(button->quickkey);
  }
  for (const ButtonPresentation& button : buttons) {
    key.append(button.gadget).append(1, '\0');
    add(button.condition), add(button.focused), add(button.quick_key);
  }
  return key;
}

std::unique_ptr<PresentationMenu> PresentationMenu::open(const std::filesystem::path& folder, std::string& message) {
  const auto pack = PresentationPack::open(folder, message);
  auto plate = pack ? pack->picture(PresentationAsset::main_menu, message) : std::nullopt;
  // A pack that opens but yields neither plate nor message gets a reason here, so that null isn't
  // returned without one.
  if (pack && !plate && message.empty()) message = "presentation pack has no main-menu plate";
  if (!plate) return nullptr;
  auto menu = std::make_unique<PresentationMenu>();
  menu->plate_ = std::move(*plate);
  menu->fonts_ = FontStack::open(platform::text_font::bundled_font_directory());
  if (!menu->fonts_) message = "presentation fonts are unavailable";
  return menu->fonts_ ? std::move(menu) : nullptr;
}

void PresentationMenu::draw_background(OutputSize output) {
  background_ = presentation_plate(plate_, output);
  const i32 width = static_cast<i32>(output.width), height = static_cast<i32>(output.height);
  for (i32 y = 0; y < height; ++y) {  // darker towards the top and the bottom
    const f64 at = f64{1.0 * y} / height;
    // Alpha by height: 190 at the top, 100 at a tenth, nothing between 0.2 and 0.45, then rising
    // to about 214 at the bottom, behind the buttons.
    const f64 alpha = std::max(std::clamp((0.2 - at) * 1000, 0.0, 190.0), std::clamp((at - 0.45) * 390, 0.0, 225.0));
    blend_source_rect(background_, as_it_is, {0, y, width, 1}, style::shade, static_cast<u32>(alpha));
  }
  const SourceRect pen = presentation_rectangle({24, 36, 0, 0}, output);
  draw_presentation_heading(
      background_, *fonts_,
      {"Operations", pen.x, pen.y, presentation_pixel_size(30, output), style::ink, Weight::bold, {}});
}

const Surface& PresentationMenu::draw(const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                                      OutputSize output) {
  gui_layout::Layout placed = screen.layout;
  // Checked before the kept frame is looked at, because the key wouldn't notice a button that had
  // moved.
  if (!place_presentation_menu(placed) || placed != screen.layout) {
    throw std::runtime_error("presentation menu controls must be placed before drawing");
  }
  // The key holds no language, so a change of it has to drop both the background, which contains
  // the heading, and the key, which forces a new frame.
  if (std::string language = data::languages::installed_word(); language != language_) {
    language_ = std::move(language);
    background_ = {};
    control_key_.clear();
  }
  std::string key = presentation_control_key(screen.layout, buttons);
  if (frame_.size() == output && key == control_key_) return frame_.logical();
  if (size_of(background_) != output) draw_background(output);
  // Buttons go onto a copy; background_ stays free of them for the next redraw.
  Surface picture = background_;
  for (const gui_layout::Gadget& gadget : screen.layout) {
    if (const auto control = control_of(gadget, buttons, output)) draw_control(picture, *fonts_, *control, output);
  }
  frame_.reset(std::move(picture));
  // Stored only once the frame is in place, so an exception while drawing can't pair the new key
  // with the old picture.
  control_key_ = std::move(key);
  return frame_.logical();
}

}  // namespace zq::ui::frontend_renderer
