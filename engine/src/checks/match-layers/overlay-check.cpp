// What is drawn over the battlefield, judged in the drawn frame.
#include <SDL3/SDL.h>

#include <iostream>
#include <set>
#include <sstream>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/battle-panels/message-log.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/extension-overlay.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/radar.h"
#include "base/scoped-value.h"
#include "checks/frames/presented-frames.h"
#include "checks/match-layers/match-layers-check.h"
#include "checks/match-units.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/match.h"
#include "view/speed.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

constexpr const char* sample_text = "match overlay check";
// Least numbers that still pass: a text that changes 39 pixels fails, one that changes 40 does
// not.
constexpr u64 least_of_text = 40, least_of_outline = 128;  // changed pixels

[[noreturn]] void fail(const std::string& text) { throw std::runtime_error("match overlay check: " + text); }

Area area_of(const ui::display_layout::Rect& rect) { return {rect.x, rect.y, rect.width, rect.height}; }

template <class Visit>
void each_colour(const FramePicture& picture, const Area& area, Visit&& visit) {
  // Clipped first, so that colour_at is not asked for a pixel outside the picture. An empty area
  // visits nothing.
  const Area inside = area.within(picture.width, picture.height);
  for (i32 y = inside.y; y < inside.y + inside.height; ++y) {
    for (i32 x = inside.x; x < inside.x + inside.width; ++x) visit(colour_at(picture, x, y));
  }
}

// What an extension would draw: a text in each font, and a bar.
struct Probe {
  // Sizes at scale 1; draw_probe and check_extension both multiply them by the scale.
  static constexpr i32 above_bottom = 63, bar_width = 65, bar_height = 9, second_text_x = 130, text_width = 120;

  i32 calls = 0, label_height = 0, message_height = 0;
  u8 colour = 0;
} probe;  // the hook's user data is that of the extensions

// Notes how it was called and draws shapes whose places check_extension works out again for
// itself. At scale 2 the texts start 126 pixels above the bottom, and the bar is 130x18.
void draw_probe(void*, Runtime&, const MatchOverlay& overlay) {
  ++probe.calls;
  probe.label_height = overlay.font_height(overlay.context, OverlayFont::label);
  probe.message_height = overlay.font_height(overlay.context, OverlayFont::message);
  const i32 scale = overlay.scale, x = overlay.left + scale, y = overlay.bottom - Probe::above_bottom * scale;
  overlay.draw_text(overlay.context, OverlayFont::label, x, y, sample_text, probe.colour);
  // The bar hangs directly below the label text. The font height is unscaled, so it is multiplied
  // here too.
  overlay.fill_rect(overlay.context, x, y + probe.label_height * scale, Probe::bar_width * scale,
                    Probe::bar_height * scale, probe.colour);
  overlay.draw_text(overlay.context, OverlayFont::message, overlay.left + Probe::second_text_x * scale, y, sample_text,
                    probe.colour);
}

// Keeps the last two pictures, so a step draws, changes one thing, draws again and asks changed()
// what became different. The areas are worked out once, on construction, so the layout must stay
// as it is while the object lives. bottom is computed from field and has to be declared after it.
struct OverlayCheck {
  Runtime& runtime;
  // References: the callback and the path must outlive this object.
  const DrawMatch& draw_match;
  const std::filesystem::path& snapshot;

  World& world = runtime.match->world;
  const Area field = battlefield_area(runtime);
  const i32 bar = runtime.layout.top_bar_height, bottom = field.y + field.height;
  FramePicture picture{}, before{};
  std::ostringstream report{};

  // The new picture is drawn first and the old one moves to `before` afterwards. Calling this
  // twice without a change between gives a fresh baseline, free of what earlier steps left on the
  // screen.
  void draw() { before = std::exchange(picture, draw_match()); }

  u64 changed(const Area& area, const char* what, u64 least = least_of_text) const {
    return changed_since(before, area, what, least);
  }
  // Takes the earlier picture as an argument for the cases where `before` already holds what is
  // being looked for.
  u64 changed_since(const FramePicture& earlier, const Area& area, const char* what, u64 least) const {
    const u64 pixels = compare(picture, earlier, area, {}).differing;
    if (pixels < least) fail(std::string{what} + " changed " + std::to_string(pixels) + " pixels of the frame");
    return pixels;
  }

  Area message_log() {
    // A negative capacity is taken as no lines.
    return area_of(message_log_rect(runtime, std::max(sim::messages::line_capacity(*runtime.view), 0)));
  }

  // Goes through the chat line as a player would: Enter opens it, Enter again sends the text. The
  // same command turns the clock on and off, so calls must come in pairs.
  void toggle_clock() {
    press_check_key(runtime, SDLK_RETURN);
    type_check_text(runtime, "+clock");
    press_check_key(runtime, SDLK_RETURN);
  }

  void check_radar() {
    draw();
    std::set<RgbColour> colours;
    u32 pixels = 0, lit = 0;
    const RadarState* radar = runtime.radar.get();
    // Without a radar the area is empty, no colour is found, and the test below fails as it
    // should.
    each_colour(picture, radar ? area_of(radar->canvas) : Area{}, [&](const RgbColour& colour) {
      colours.insert(colour);
      ++pixels;
      lit += colour != RgbColour{};
    });
    // Asks for 16 different colours and for half of the pixels to be lit: of 100 pixels, 50 lit
    // pass and 49 fail. A flat fill would fail on the colours, a mostly black radar on the lit
    // pixels.
    if (colours.size() < 16 || lit * 2 < pixels) {
      fail("the radar picture is not visible (" + std::to_string(colours.size()) + " colours, " + std::to_string(lit) +
           " of " + std::to_string(pixels) + " pixels lit)");
    }
    report << "radar " << colours.size() << " colours";
  }

  void check_message_clock_and_pause() {
    constexpr u8 nobody = 10;
    post_match_message(runtime, "match overlay check message", sim::messages::news, 0, nobody);
    draw();
    report << "; message log " << changed(message_log(), "a posted message");

    // The clock stays on through the later steps; check_own_overlays turns it off.
    toggle_clock();
    draw();
    // Looks in the left half of a strip at the foot of the battlefield, as high as the top bar.
    report << ", clock " << changed({field.x, bottom - bar, field.width / 2, bar}, "the +clock game clock");

    // Lasts until the end of this method, so the next step starts unpaused.
    const base::ScopedValue paused{match_clock(runtime).paused, true};
    draw();
    // Two bars wide and one high, about the middle. With a bar of 32, a field 512 wide from x 128
    // and a canvas 480 high, it starts at 352,224 and measures 64x32.
    const Area title{field.x + field.width / 2 - bar, runtime.layout.canvas_height / 2 - bar / 2, 2 * bar, bar};
    report << ", paused title " << changed(title, "the paused title");
  }

  void check_speed_line() {
    // The last picture still shows the paused title, so a new baseline is drawn.
    draw();
    const u16 speed = world.game_speed;
    // Picks the direction by the current speed: 10 goes up with '+', 20 goes down with '-'. The
    // opposite key at the end then leads back to the start.
    const bool faster = speed < 20;
    const std::string key = faster ? "'+'" : "'-'";
    press_check_key(runtime, faster ? SDLK_EQUALS : SDLK_MINUS);
    char expected[100]{};
    // Built from the speed after the key press, so the newest line must name the new speed and not
    // the old one.
    sim::speed::format_message(expected, world.game_speed, message_hooks(runtime));
    const auto lines = match_message_lines(runtime);
    if (world.game_speed == speed || lines.empty() || lines.back() != expected)
      fail(key + " posted no game speed line");
    draw();
    report << ", " << key << " speed line " << changed(message_log(), "the game speed line");
    press_check_key(runtime, faster ? SDLK_MINUS : SDLK_EQUALS);
    if (world.game_speed != speed) fail("the speed keys did not restore the starting speed");
  }

  void check_outline_and_chat_line() {
    // Any side whose prefix is not "cor" gets the ARMMEX. Zero means that no such type was found.
    const u16 extractor =
        type_named(runtime, match_side_prefix(runtime.match.get(), side_table(runtime)) == "cor" ? "CORMEX" : "ARMMEX");
    if (extractor == 0) throw std::runtime_error("match overlay check lacks the side's metal extractor");
    const f32 pointer_x = runtime.state.pointer_x, pointer_y = runtime.state.pointer_y;
    const Area centre{field.x + field.width / 2, field.y + field.height / 2};
    // Moved before the baseline is drawn, so that the move itself does not count as a change.
    move_check_pointer(runtime, static_cast<f32>(centre.x), static_cast<f32>(centre.y));
    draw();
    // A copy, because the two draws that follow push this picture out of `before`.
    const FramePicture without_outline = picture;
    // The command and the type are both set, and both stay set to the end of the method, so that
    // the outline is still armed when the chat line opens.
    const base::ScopedValue armed{runtime.view->pointer_command, static_cast<u8>(OrderCommand::build_site)};
    const base::ScopedValue type{command_state(runtime).build_type, extractor};
    draw();
    report << ", build outline " << changed(centre.grown(64), "the build outline", least_of_outline);

    press_check_key(runtime, SDLK_RETURN);
    if (!chat_open(runtime)) fail("Enter did not open the chat line");
    type_check_text(runtime, sample_text);
    draw();
    // Written before the chat line is judged, so a failure there leaves the picture to look at.
    write_ppm(snapshot, picture);
    report << ", chat line "
           << changed({field.x, bottom, field.width, runtime.layout.bottom_bar_height}, "the open chat line");
    // Measured against the picture without an outline. `before` shows the outline already, so
    // comparing with it would find little or no change even when the outline is drawn properly.
    changed_since(without_outline, centre.grown(64), "the build outline under the chat line", least_of_outline);
    close_chat_line(runtime);
    move_check_pointer(runtime, pointer_x, pointer_y);
  }

  void check_extension() {
    draw();
    // Sets the counters back to zero, so that `calls` covers just the one frame drawn with the
    // hook in place.
    probe = {.colour = ui_colour_index(runtime, hud_colour::plain)};
    const base::ScopedValue hook{runtime.extension.draw_match_overlay, {draw_probe}};
    draw();
    // Goes beside the snapshot: native-match-presented.ppm gives
    // native-match-presented-overlay.ppm.
    write_ppm(snapshot.parent_path() / (snapshot.stem() += "-overlay.ppm"), picture);

    const formats::fnt::Font* label_font = match_label_font(runtime);
    // A missing label font counts as height 0, which the next test refuses.
    const i32 label = label_font ? label_font->height : 0, message = message_font(runtime).height;
    if (probe.calls != 1 || probe.label_height != label || probe.message_height != message || label == 0) {
      fail("the overlay hook ran " + std::to_string(probe.calls) + " times with font heights " +
           std::to_string(probe.label_height) + " and " + std::to_string(probe.message_height) +
           ", expected once with " + std::to_string(label) + " and " + std::to_string(message));
    }
    // Repeats the arithmetic of draw_probe from the battlefield's own figures; a change to one
    // needs the same change in the other.
    const i32 scale = hud_text_scale(runtime), y = bottom - Probe::above_bottom * scale;
    const Area box{field.x + scale, y + label * scale, Probe::bar_width * scale, Probe::bar_height * scale};
    const RgbColour ink = palette_rgb(runtime, probe.colour);
    i32 shown = 0;
    each_colour(picture, box, [&](const RgbColour& colour) { shown += colour == ink; });
    // The bar must be whole: at scale 1 that is 65 * 9 = 585 pixels of ink. The comparison with
    // `before` rules out a background that had this colour already.
    if (shown != box.width * box.height || compare(picture, before, box, {}).differing == 0) {
      fail("the overlay's bar shows in " + std::to_string(shown) + " of its " + std::to_string(box.width * box.height) +
           " pixels at " + std::to_string(box.x) + "," + std::to_string(box.y));
    }
    // The label's area ends at 1 + 120 = 121 before scaling, short of the second text at 130, so
    // neither text can stand in for the other.
    const i32 width = Probe::text_width * scale;
    report << ", extension overlay bar " << shown << " and text "
           << changed({box.x, y, width, label * scale}, "the overlay's text") << " and "
           << changed({field.x + Probe::second_text_x * scale, y, width, std::max(message, 1) * scale},
                      "the overlay's text in the message log's font");
  }

  // On a map that is lit all over, with an empty log.
  void check_own_overlays() {
    // The entries are copied because the steps post messages over them. Equal head and tail make
    // the log empty.
    const auto messages = std::to_array(runtime.view->messages);
    const base::ScopedValue head{runtime.view->message_head, u16{0}}, tail{runtime.view->message_tail, u16{0}};
    // Clears one bit and keeps the other sight rules; the reset that follows makes the
    // presentation take up the change.
    const base::ScopedValue sight{world.sight_rules, static_cast<u8>(world.sight_rules & ~sight_flag::hides_ground)};
    reset_sight_presentation(runtime, false);
    check_radar();
    check_message_clock_and_pause();
    check_speed_line();
    check_outline_and_chat_line();
    // The second toggle, which turns off the clock that the message step turned on.
    toggle_clock();
    std::ranges::copy(messages, runtime.view->messages);
  }
};

}  // namespace

void check_match_overlays(Runtime& runtime, const DrawMatch& draw, const std::filesystem::path& snapshot) {
  OverlayCheck check{runtime, draw, snapshot};
  check.check_own_overlays();
  // The sight rules are back to their former value by now, so the presentation is reset once more
  // before the extension is judged.
  reset_sight_presentation(runtime, false);
  check.check_extension();
  // Reached when no step has thrown; the report was gathered piece by piece on the way.
  std::cout << "match overlay check: " << check.report.str() << " pixels at " << runtime.layout.canvas_width << "x"
            << runtime.layout.canvas_height << std::endl;
}

}  // namespace zq::app
