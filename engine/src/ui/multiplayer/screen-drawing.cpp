/*
 * Paints the multiplayer screens into one RGB frame: the main panel, a side panel over it, and a
 * message box over both. For each panel a PanelPainter draws the face, then walks the controls:
 * some are drawn at once, others are gathered as gadgets, lists and scroll bars and handed to the
 * shared frontend renderer at the end. The panel's ScreenResources supply fonts, sprites and
 * palette, and their layout is rebuilt at each painting. Later layers darken what lies below and
 * cover its text, so the order of drawing matters.
 */
#include "ui/multiplayer/screen-drawing.h"

#include <algorithm>

#include "base/ascii.h"
#include "present/text/modern-text.h"
#include "ui/frontend-renderer/colours/grayed-shade.h"
#include "ui/frontend-renderer/colours/panel-shading.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/frontend-renderer/screen-rendering.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/multiplayer/panels/loading.h"
#include "ui/multiplayer/room/chat.h"
#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using namespace frontend_renderer;
using Frame = present::world_renderer::Surface;
using formats::gaf::Sequence;
using gui_layout::Gadget;

// Right and bottom edges are inclusive here, hence the -1.
constexpr Rect32 whole_screen{0, 0, screen_width - 1, screen_height - 1};
constexpr u32 caret_blink_ms = 500;

// A sequence without frames is treated as missing, so callers may read frames[0] of whatever they
// get.
const Sequence* find_sequence(const formats::gaf::Archive& archive, std::string_view name) {
  const auto found =
      std::ranges::find_if(archive.sequences, [&](const Sequence& s) { return base::same_letters(s.name, name); });
  return found == archive.sequences.end() || found->frames.empty() ? nullptr : &*found;
}

// The edges are inclusive: x 10 with width 5 gives a right edge of 14. Whoever needs the width
// back must add 1, as draw_skin and draw_image do.
Rect32 rect_at(i32 x, i32 y, i32 width, i32 height) { return {x, y, x + width - 1, y + height - 1}; }

// The control as the renderer knows it, in a panel that stands at (x, y).
Gadget gadget_of(const Control& control, i32 x, i32 y) {
  // Labels, lists and buttons get fields of their own; other kinds keep the default ones and carry
  // just the common part.
  Gadget gadget;
  gui_layout::CommonFields& common = gadget.common;
  common.id = static_cast<u8>(control.kind);
  common.name = control.name;
  common.active = 1;
  common.attribs = control.attribs;
  common.xpos = static_cast<i16>(x + control.x), common.ypos = static_cast<i16>(y + control.y);
  common.width = control.width, common.height = control.height;
  if (control.kind == ControlType::label) gadget.fields.emplace<gui_layout::LabelFields>().text = control.text;
  if (control.kind == ControlType::list) gadget.fields = gui_layout::ListBoxFields{control.row_pitch};
  if (control.kind == ControlType::button) {
    auto& button = gadget.fields.emplace<gui_layout::ButtonFields>();
    button.text = control.text;
    button.stages = control.stages;
  }
  return gadget;
}

// Fills the rectangle with nine tiles of the game's common art, or with black when it has none of that name.
void draw_skin(Frame& frame, const ScreenResources& art, const char* name, const Rect32& rect) {
  const Sequence* tiles = find_sequence(art.shared_sprites, name);
  const i32 width = rect.right - rect.left + 1, height = rect.bottom - rect.top + 1;
  // Must come before the buffer is made, since a negative size would turn into a huge one there.
  if (width < 1 || height < 1) return;
  // The tiles are put together in a picture of their own, which starts out black. With fewer than
  // nine frames nothing is blitted, and the black rectangle is what reaches the frame.
  Frame skin{static_cast<u32>(width), static_cast<u32>(height),
             std::vector<u8>(static_cast<std::size_t>(width * height * 3))};
  if (tiles && tiles->frames.size() >= 9) {
    // The first frame sets the tile size by which the whole rectangle is laid out.
    for (const auto& tile : gui_layout::skin_tiles(width, height, tiles->frames[0].width, tiles->frames[0].height)) {
      if (const auto picture = render_normal(tiles->frames[tile.frame]))
        blit(skin, *picture.value, tile.x, tile.y, screen_palette(art));
    }
  }
  stretch(frame, {rect.left, rect.top, width, height}, skin, {0, 0, width, height});
}

// All that was written so far.
void cover_text(const Rect32& area) {
  const present::GameTextHooks& hooks = present::game_text_hooks();
  // Both hooks are needed: the mark tells how far the text has come, and cover_text hides what was
  // written up to it within the area.
  if (hooks.text_mark && hooks.cover_text) hooks.cover_text(hooks.context, hooks.text_mark(hooks.context), area);
}

// Scales the upper left width by height pixels of the image to the rectangle, taking the nearest
// lower source pixel without blending. From 96 source rows to 64, row 10 reads row 10 * 96 / 64 =
// 15. Multiplying before dividing keeps the fraction from being lost.
void draw_image(Frame& frame, const Image& image, const Rect32& to, i32 width, i32 height) {
  const i32 across = to.right - to.left + 1, down = to.bottom - to.top + 1;
  for (i32 y = 0; y < down; ++y) {
    const u8* row = &image.rgb[static_cast<std::size_t>(y * height / down * image.width) * 3];
    for (i32 x = 0; x < across; ++x) put_pixel(frame, to.left + x, to.top + y, row + x * width / across * 3);
  }
}

// Between words where it can be, and within one that is too wide.
std::vector<std::string> wrap(const formats::fnt::Font& font, std::string_view text, i32 width) {
  const auto fits = [&](const std::string& line) { return measure_fnt_game_text({font, line}) <= width; };
  std::vector<std::string> lines(1);
  while (!text.empty()) {
    const std::size_t end = std::min(text.find_first_of(" \n"), text.size());
    std::string_view word = text.substr(0, end);
    // After this either the word fits or the line is empty, so the loop below only ever cuts a
    // word that is too wide for a whole line.
    if (!lines.back().empty() && !fits(lines.back() + std::string{word})) lines.emplace_back();
    for (; !fits(lines.back() + std::string{word}); lines.emplace_back()) {
      std::size_t most = word.size();
      while (most > 1 && !fits(std::string{netgame::cut_chat(word, most)})) --most;
      // At least one byte is taken even if cut_chat gives back nothing; otherwise the loop would
      // never end.
      const std::size_t part = std::max<std::size_t>(netgame::cut_chat(word, most).size(), 1);
      lines.back() = word.substr(0, part);
      word.remove_prefix(part);
    }
    // The space after the word is not measured, so a full line may end in a space that reaches
    // past the width.
    lines.back() += std::string{word} + " ";
    // A line break opens a new line only when text follows it, so one at the very end adds no
    // empty row. Empty text still gives one empty line.
    if (end + 1 < text.size() && text[end] == '\n') lines.emplace_back();
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return lines;
}

// One panel on its way into the picture. What the game's other screens have too is handed to their renderer.
class PanelPainter {
 public:
  // Keeps references, so host, loaded panel and frame must outlive the painter. It gathers into
  // its members without clearing them and is therefore good for a single paint().
  PanelPainter(ScreenHost& host, LoadedPanel& loaded, Frame& frame, bool on_top)
      : host_(host), loaded_(loaded), panel_(loaded.panel), art_(loaded.resources), frame_(frame), on_top_(on_top) {}

  // Text boxes, indicators and pictures go into the frame during the loop, gadgets and lists after
  // it, and scroll bars last. Gathered controls thus lie above those drawn at once, whatever their
  // order in the panel.
  void paint() {
    draw_face();
    const Control& header = panel_.controls.front();
    // gadget_of adds the control's own position, so the header's is taken off beforehand and it
    // lands exactly on the panel's origin. The assignment also drops the layout of the previous
    // painting.
    art_.layout = {gadget_of(header, loaded_.x - header.x, loaded_.y - header.y)};
    for (i32 index = 1; Control* control = panel_at(panel_, index); ++index) {
      if (control->active) add(*control, index);
    }
    render_gadgets_onto(frame_, art_, buttons_, lists_);
    draw_layout_scrolls(frame_, art_, loaded_.own_scroll_art, scrolls_);
  }

 private:
  Rect32 area_of(const Control& c) const { return rect_at(loaded_.x + c.x, loaded_.y + c.y, c.width, c.height); }
  bool has_picture() const { return !art_.background.rgb.empty(); }

  void draw_face() {
    const Control& header = panel_.controls.front();
    // Text of the layers below is hidden first, or it would show through this panel.
    cover_text(rect_at(loaded_.x, loaded_.y, header.width, header.height));
    if (!has_picture())
      return draw_skin(frame_, art_, "BackTile", rect_at(loaded_.x, loaded_.y, header.width, header.height));
    const Image& picture = art_.background;
    // A picture larger than the header is cut off, not shrunk: the same size serves as source and
    // target below.
    const i32 width = std::min<i32>(picture.width, header.width), height = std::min<i32>(picture.height, header.height);
    // A background with as many bytes as the frame can be copied whole, without going pixel by
    // pixel.
    if (width == screen_width && picture.rgb.size() == frame_.pixels.size())
      return void(std::ranges::copy(picture.rgb, frame_.pixels.begin()));
    draw_image(frame_, picture, rect_at(loaded_.x, loaded_.y, width, height), width, height);
  }

  Gadget& add_gadget(const Control& control) {
    // The reference is meant for immediate use; adding the next gadget may move the ones before.
    return art_.layout.emplace_back(gadget_of(control, loaded_.x, loaded_.y));
  }

  void add(Control& control, i32 index) {
    switch (control.kind) {
      case ControlType::button:
        return add_button(control, index);
      case ControlType::list:
        return add_list(control);
      case ControlType::text_box:
        return draw_text_box(control, on_top_ && panel_.focus == index);
      case ControlType::scroll_bar:
        return add_scroll_bar(control, index);
      case ControlType::label:
        return add_label(control);
      case ControlType::surface:
        // A surface is first tried as a sprite, and its raw pixels are used only if it has none to
        // show.
        return draw_indicator(control) ? void() : draw_picture(control);
      default:
        return;
    }
  }

  // A control without a caption whose pictures are its stages.
  bool draw_indicator(const Control& control) {
    // Returns true when the control is dealt with, even if its frame could not be rendered, and
    // false when the caller has to draw it some other way. The panel's own sprite is preferred;
    // names beginning with LOGO fall back to the shared logos.
    const Sequence* own = find_sequence(art_.sprites, control.sprite);
    const Sequence* pictures = own                                  ? own
                               : control.sprite.starts_with("LOGO") ? find_sequence(art_.logos, "32xlogos")
                                                                    : nullptr;
    if (!pictures || !control.text.empty() || (control.attribs & control_attrib::toggle)) return false;
    const auto picture =
        render_normal(pictures->frames[std::min<std::size_t>(control.stage, pictures->frames.size() - 1)]);
    if (!picture) return true;
    const Rect32 area = area_of(control);
    // Own sprites keep their size, while logos are stretched to that of the control.
    blit_stretched(frame_, *picture.value, area.left, area.top, own ? picture.value->width : control.width,
                   own ? picture.value->height : control.height, screen_palette(art_));
    return true;
  }

  void add_button(const Control& control, i32 index) {
    if (draw_indicator(control)) return;
    Gadget& gadget = add_gadget(control);
    gadget.common.colorf = control.phase;
    const bool toggle = control.attribs & control_attrib::toggle;
    // A toggle looks pressed by its value, another button only while it is held and its panel is
    // on top.
    const bool down = toggle ? control.value != 0 : on_top_ && host_.held_control == index;
    ButtonPresentation& look = buttons_.emplace_back();
    look.gadget = control.name;
    look.stage = control.stage;
    look.focused = on_top_ && panel_.focus == index;
    const bool grayed = control.grayed && !(control.attribs & control_attrib::plain_face);  // names stay readable
    if (grayed) look.condition = ButtonCondition::greyed;
    // Comes after the graying on purpose: a grayed toggle that is on still looks pressed, whereas
    // another grayed button never does.
    if (down && (toggle || !control.grayed)) look.condition = ButtonCondition::pressed;
    // While a text box has the focus, no quick key is handed to the renderer.
    const Control* focus = panel_at(panel_, panel_.focus);
    if (!focus || focus->kind != ControlType::text_box) look.quick_key = static_cast<u8>(control.quick_key);
    const Sequence* own = find_sequence(art_.sprites, control.sprite);
    if (own) look.sprite = SpriteOverride{SpriteSet::screen, own->name};
    // A sprite with a single picture has none to spare for other states, so its frame is fixed.
    if (own && own->frames.size() < 2) look.frame = 0;
  }

  void add_label(const Control& control) {
    Gadget& gadget = add_gadget(control);
    if (!(control.attribs & control_attrib::no_sprite)) return;
    // It was a button, and keeps the caption's place.
    const i16 margin = static_cast<i16>(std::max((control.height - formats::fnt::line_height(art_.label_font)) / 2, 0));
    // Centres the caption by moving the top down: height 20 with a line of 12 gives a margin of 4,
    // so the label starts 4 lower and is 16 high. A font taller than the control gives 0.
    gadget.common.ypos += margin;
    gadget.common.height -= margin;
  }

  void add_list(const Control& control) {
    const bool chat = control.name == "OUTPUT";
    // A panel with a background picture gets no frame here; otherwise the box reaches 2 pixels
    // beyond the list on each side.
    if (const Rect32 area = area_of(control); !has_picture())
      draw_skin(frame_, art_, "LISTBOX", {area.left - 2, area.top - 2, area.right + 2, area.bottom + 2});
    Gadget& gadget = add_gadget(control);
    if (chat) return add_chat(control, gadget);
    // A negative top row would become a huge unsigned number, so it is raised to 0.
    lists_.push_back({control.name, control.items, static_cast<u64>(std::max<i16>(control.top_row, 0)), std::nullopt});
    if (control.selected_row >= 0) lists_.back().selected = control.selected_row;
  }

  // The newest lines, as many as there is room for.
  void add_chat(const Control& control, Gadget& gadget) {
    constexpr i32 margins = 4;
    gadget.fields = gui_layout::ListBoxFields{chat_line_height};
    for (const std::string& line : control.items)
      std::ranges::move(wrap(art_.font, line, control.width - margins), std::back_inserter(chat_));
    // With room for 8 rows and 20 wrapped ones, the last 8 are shown. The list refers to chat_ by
    // a span, so chat_ must stay unchanged until the gadgets are rendered.
    const std::size_t room = static_cast<std::size_t>(std::max(control.height / chat_line_height, 0));
    lists_.push_back({control.name, std::span{chat_}.last(std::min(chat_.size(), room)), 0, std::nullopt});
  }

  void add_scroll_bar(Control& control, i32 index) {
    gui_input::ScrollBar bar = slider_bar(control);
    // slider_bar places the parts within the panel; track and both arrows are moved to the screen
    // alike. The host's hold is passed on only for the top panel.
    for (gui_input::ScrollArea* part : {&bar.track, &bar.back, &bar.forward}) {
      part->x = static_cast<i16>(part->x + loaded_.x);
      part->y = static_cast<i16>(part->y + loaded_.y);
    }
    scrolls_.bars.push_back({static_cast<std::size_t>(index), bar});
    if (on_top_) scrolls_.hold = host_.hold;
  }

  void draw_text_box(const Control& control, bool typing) {
    constexpr i32 margin = 4;
    const Rect32 area = area_of(control);
    draw_skin(frame_, art_, "TEXTINPUT", area);
    // One star stands for each byte of the password, so a letter of several bytes shows as several
    // stars.
    const std::string whole = control.name == "PASSWORD" ? std::string(control.text.size(), '*') : control.text;
    // The caret is a letter as the others: a stretched picture spaces them anew.
    const std::string line = typing ? whole + "|" : whole;
    std::string_view text = line;  // its end stays in view
    const auto width = [&] { return measure_fnt_game_text({art_.font, text}); };
    // Drops bytes from the front until the rest fits, then goes on while it would begin inside a
    // UTF-8 letter. Dropping 0xC3 of "é" leaves 0xA9, whose top bits are 10, so that byte goes
    // too.
    while (!text.empty() &&
           (width() > control.width - 2 * margin || (text.size() < line.size() && (text[0] & 0xC0) == 0x80)))
      text.remove_prefix(1);
    const i32 left = area.left + margin, top = area.top + (control.height - panel_.row_pitch) / 2;
    // The caret is removed only after the line has been measured, so blinking does not shift the
    // text. At 700 ms 700 / 500 is 1, odd, and it is hidden; at 1200 ms it is 2, and it shows.
    if (typing && milliseconds(host_.lobby) / caret_blink_ms % 2 != 0) text.remove_suffix(1);
    draw_clipped_text(frame_, art_.font, text, left, top, area, screen_palette(art_));
  }

  void draw_picture(const Control& control) {
    // The pixels must fill the control exactly, since the loop derives each place from the index
    // alone: with width 64, pixel 130 lands in column 2 of row 2.
    if (std::ssize(control.picture) != control.width * control.height) return;
    const PaletteBytes& palette = art_.game_palette ? *art_.game_palette : screen_palette(art_);
    const Rect32 area = area_of(control);
    for (i32 i = 0; const u8 index : control.picture) {
      // Palette entries are four bytes apart, and put_pixel gets a pointer to the first of them.
      put_pixel(frame_, area.left + i % control.width, area.top + i / control.width, &palette[index * std::size_t{4}]);
      ++i;
    }
  }

  ScreenHost& host_;
  LoadedPanel& loaded_;
  Panel& panel_;
  ScreenResources& art_;
  Frame& frame_;
  bool on_top_;
  std::vector<ButtonPresentation> buttons_;
  std::vector<ListPresentation> lists_;
  std::vector<std::string> chat_;  // its rows
  LayoutScrolls scrolls_;
};

// A unit that will not be in the match is grayed.
void draw_unit_pictures(const ScreenHost& host, Frame& frame) {
  const Control* place = panel_control(host.over.panel, "PICLIST");
  const Control* texts = panel_control(host.over.panel, "DESCLIST");
  const RestrictPanel& state = host.restrictions;
  // Ends at the last visible row or the last entry, whichever comes first, and draws nothing if
  // either list is missing from the panel.
  for (i32 row = 0; place && texts && row < restrict_rows && state.first_entry + row < std::ssize(state.entries);
       ++row) {
    const RestrictEntry& entry = state.entries[static_cast<std::size_t>(state.first_entry + row)];
    const Rect32 box = rect_at(host.over.x + place->x, host.over.y + place->y + row * restrict_row_height + 1,
                               restrict_row_height - 1, restrict_row_height - 1);
    // Picture numbers start at 1. For 0 the subtraction wraps to a huge value in this unsigned
    // comparison, so an entry without a picture is passed over.
    if (entry.picture - 1 < host.pictures.size()) {
      const Image& picture = host.pictures[entry.picture - 1];
      if (!picture.rgb.empty()) draw_image(frame, picture, box, picture.width, picture.height);
    }
    // A limit of -1 means no limit and stays bright; 0 is grayed like an unavailable unit, from
    // the picture to the right end of the description.
    if (entry.available && entry.limit != 0) continue;
    gray_and_shade(frame, {box.left, box.top, host.over.x + texts->x + texts->width - 1, box.bottom},
                   host.over.resources);
  }
}

struct MessageBox {
  std::vector<std::string> lines;
  Rect32 box;
  i32 foot;  // of the text
};

constexpr i32 message_width = 360, message_margin = 20;
constexpr i16 answer_width = 96, answer_height = 20;

i32 message_pitch(const ScreenHost& host) { return host.main.panel.row_pitch + 2; }

// Height follows the text. Three lines at a pitch of 14 take 42, the margins 40 and the answer
// button with its gap 30, so the box is 112 high, or 82 while waiting, when there is no button.
// Lines are wrapped to 360 - 40 = 320 pixels.
MessageBox message_box(const ScreenHost& host) {
  MessageBox message;
  message.lines =
      wrap(host.main.resources.font, lobby_translate(host.lobby, host.message), message_width - 2 * message_margin);
  const i32 text_height = static_cast<i32>(message.lines.size()) * message_pitch(host);
  const i32 height =
      text_height + 2 * message_margin + (multiplayer_waits(host) ? 0 : answer_height + message_margin / 2);
  message.box = rect_at((screen_width - message_width) / 2, (screen_height - height) / 2, message_width, height);
  message.foot = message.box.top + message_margin + text_height;
  return message;
}

void draw_message(ScreenHost& host, Frame& frame) {
  ScreenResources& art = host.main.resources;
  const MessageBox message = message_box(host);
  cover_text(message.box);
  draw_skin(frame, art, "BackTile", message.box);
  for (i32 y = message.box.top + message_margin; const std::string& line : message.lines) {
    const i32 x = (screen_width - measure_fnt_game_text({art.font, line})) / 2;
    // The anchor lives until the end of the loop body, so it covers the drawing of exactly this
    // line.
    const present::TextAnchorScope anchor{present::TextAlignment::centre, screen_width / 2, x, line};
    draw_clipped_text(frame, art.font, line, x, y, message.box, screen_palette(art));
    y += message_pitch(host);
  }
  if (multiplayer_waits(host)) return;
  const Control button{.name = "OK",
                       .kind = ControlType::button,
                       .width = answer_width,
                       .height = answer_height,
                       .attribs = control_attrib::centre,
                       .text = lobby_translate(host.lobby, "OK")};
  // Replaces the main panel's layout with this one button. That panel has been painted by now, and
  // its next painting builds the layout anew.
  art.layout = {gadget_of(button, (screen_width - answer_width) / 2, message.foot + message_margin / 2)};
  render_gadgets_onto(frame, art, {}, {});
}

void darken(const ScreenHost& host, Frame& frame) {
  shade_panel_below(frame, whole_screen, screen_palette(host.main.resources), host.main.resources.shade);
}

}  // namespace

void multiplayer_draw(ScreenHost& host, Frame& frame) {
  if (!multiplayer_showing(host)) return;
  const bool asks = !host.message.empty(), covered = host.side != SidePanel::none;
  // A side panel at least as large as the screen hides the main one, which is then neither painted
  // nor darkened. The first control gives the panel's size, so there must be one.
  const bool hidden = covered && host.over.panel.controls.front().width >= screen_width &&
                      host.over.panel.controls.front().height >= screen_height;
  std::ranges::fill(frame.pixels, 0);
  // Only the topmost layer shows focus, held buttons and a caret: the main panel loses them to a
  // side panel, and both lose them to a message.
  if (!hidden) PanelPainter{host, host.main, frame, !covered && !asks}.paint();
  if (covered && !hidden) darken(host, frame);
  if (covered) PanelPainter{host, host.over, frame, !asks}.paint();
  // Has to follow the side panel's painting, as the pictures and the graying go on top of its
  // lists.
  if (host.side == SidePanel::restrictions) draw_unit_pictures(host, frame);
  if (!asks) return;
  // With a side panel open, the main panel is darkened a second time here, and the side panel for
  // the first.
  darken(host, frame);
  draw_message(host, frame);
}

}  // namespace zq::ui::frontend_multiplayer
