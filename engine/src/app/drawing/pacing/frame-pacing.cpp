/*
 * Runs the clockwork of the program's loop: when a frame begins, which moment it shows, and how
 * long to wait for the next. begin_loop_frame stamps the frame, take_frame_time or
 * step_match_frame uses that stamp, and pace_next_frame measures the work and sleeps. They share
 * the FrameClock: the rate and the kind of wait chosen at the end of one frame set the allowance
 * at the beginning of the next. The last two functions turn the same state into texts and numbers
 * for the statistics.
 */
#include "app/drawing/pacing/frame-pacing.h"

#include <SDL3/SDL.h>

#include <bit>

#include "app/controls/input/dispatch.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/output/captures/captures.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/match/match-clock.h"
#include "base/measures.h"

namespace zq::app {

using namespace frame_pacing;

namespace {

// An input event counts as recent for half a second.
constexpr u64 input_ages = 500 * ns_in_ms;
// An ease lasts a 120th of a second. Eight of them, about 67 ms, are the longest gap that is
// caught up on.
constexpr u64 ease_period = 8'333'333, most_eases = 8;

// Turns the time since the anchor into whole eases and leaves the rest for the next frame. A frame
// 20 ms after the anchor yields 2 eases and moves the anchor by 16,666,666 ns, so 3,333,334 ns
// carry over. Where ticks make the time, pending_eases stays empty.
void count_readout_eases(Runtime& runtime) {
  FrameClock& clock = frame_clock(runtime);
  clock.pending_eases.reset();
  if (ticks_make_time(runtime)) return;
  if (clock.ease_anchor && clock.frame_time >= *clock.ease_anchor &&
      clock.frame_time - *clock.ease_anchor <= most_eases * ease_period) {
    const u64 eases = (clock.frame_time - *clock.ease_anchor) / ease_period;
    *clock.ease_anchor += eases * ease_period;
    clock.pending_eases = static_cast<u32>(eases);
    return;
  }
  // No anchor yet, a clock that went back or too long a gap: begin again from this frame with a
  // single ease.
  clock.ease_anchor = clock.frame_time;
  clock.pending_eases = 1;
}

bool counts_as_input(u32 type) {
  // Ranges of SDL's event numbers with both ends included. They rely on SDL numbering related
  // events in a row: motion, the two button events and the wheel, for instance.
  constexpr struct {
    u32 first, last;
  } kinds[] = {{SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_UP},
               {SDL_EVENT_TEXT_INPUT, SDL_EVENT_TEXT_INPUT},
               {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_WHEEL},
               {SDL_EVENT_GAMEPAD_AXIS_MOTION, SDL_EVENT_GAMEPAD_BUTTON_UP},
               {SDL_EVENT_GAMEPAD_TOUCHPAD_DOWN, SDL_EVENT_GAMEPAD_TOUCHPAD_UP},
               {SDL_EVENT_FINGER_DOWN, SDL_EVENT_FINGER_CANCELED},
               {SDL_EVENT_PINCH_BEGIN, SDL_EVENT_PINCH_END}};
  for (const auto& kind : kinds)
    if (type >= kind.first && type <= kind.last) return true;
  return false;
}

FrameActivity frame_activity(Runtime& runtime) {
  const FrameClock& clock = frame_clock(runtime);
  // A last_input of zero means that there has been no input yet. Held buttons and resting fingers
  // are asked for separately below, because they send no new events while nothing changes.
  const bool typed = clock.last_input && steady_now_ns() - clock.last_input < input_ages;
  return {.match_running = match_clock_steps(runtime) && !match_clock(runtime).paused,
          .view_moved = runtime.state.view_moved,
          .input_recent = typed || SDL_GetMouseState(nullptr, nullptr) != 0 || touch_finger_count(runtime) > 0 ||
                          pad_input_held(runtime.pad.get()),
          .unattended = runtime.options.unattended};
}

// Zero stands for an unknown rate: no window, or no mode to be had from SDL.
f32 display_refresh_rate(const Runtime& runtime) {
  if (!runtime.sdl.window) return 0;
  const SDL_DisplayMode* mode = SDL_GetCurrentDisplayMode(SDL_GetDisplayForWindow(runtime.sdl.window));
  return mode ? mode->refresh_rate : 0;
}

}  // namespace

void begin_loop_frame(FrameClock& clock, const Options& options) {
  const u64 now = steady_now_ns();
  // Worked out before the pacer moves on, from the rate and the wait that pace_next_frame chose
  // for the frame now ending. Until the pacer is anchored, the limit from the options stands in.
  clock.stats.allowance_ns = frame_allowance_ns(clock.pacer.anchored ? clock.rate : options.max_fps, clock.wait);
  clock.frame_time = begin_paced_frame(clock.pacer, clock.fixed_time.value_or(now));
  clock.frame_time_fresh = true;
  roll_frame_stats(clock.stats, now);
  const u64 previous = clock.previous_loop_frame_begin;
  // The first frame has no predecessor, and a gap of a second or more is a pause rather than a
  // frame, so neither is noted.
  if (previous && now > previous && now - previous < ns_in_second)
    note_frame_measure(clock.stats, FrameMeasure::frame, now - previous);
  clock.previous_loop_frame_begin = clock.loop_frame_begin = now;
}

void take_frame_time(Runtime& runtime) {
  FrameClock& clock = frame_clock(runtime);
  // The stamp of begin_loop_frame serves once. A second call within the same loop frame finds it
  // used and reads the clock anew.
  if (!clock.frame_time_fresh) clock.frame_time = frame_clock_ns(clock);
  clock.frame_time_fresh = false;
  count_readout_eases(runtime);
}

void note_input_activity(FrameClock& clock, const SDL_Event& event) {
  if (counts_as_input(event.type)) clock.last_input = steady_now_ns();
}

void step_match_frame(Runtime& runtime) {
  FrameClock& clock = frame_clock(runtime);
  const base::game_loop::Timing& timing = match_clock(runtime).timing;
  // Must be read before the clock advances; present_frame_between_ticks subtracts it to learn how
  // many ticks this frame ran.
  const u32 before = timing.tick;
  const u32 now = static_cast<u32>(frame_clock_milliseconds(runtime));
  const u32 reading = base::game_loop::scaled_clock(now, match_clock_scale);
  // The frame that loaded the match began before it did. One that is further behind has started over.
  constexpr u32 most_behind = 60 * match_clock_scale;
  // Unsigned arithmetic makes this one comparison cover both ends: it holds when last_clock is
  // ahead of the reading by 1 to most_behind. With 105 against 100 the result is 4, so the match
  // waits; with 100 against 100 it wraps to a huge number and the match advances.
  const bool behind = !ticks_make_time(runtime) && timing.last_clock - reading - 1 < most_behind;
  const bool advance = match_clock_steps(runtime) && !behind;
  if (advance) advance_match_clock(runtime, now);
  present_frame_between_ticks(runtime, advance, before);
  clock.frame_time_fresh = false;
}

f32 present_frame_between_ticks(Runtime& runtime, bool stepped, u32 ticks_before) {
  FrameClock& clock = frame_clock(runtime);
  const MatchClock& match = match_clock(runtime);
  // Without a step, a match or running time there is nothing to place the frame between, so the
  // settled picture is asked for.
  const FrameTicks ticks{
      .show_settled = !stepped || !runtime.match || ticks_make_time(runtime) || match.paused || film_frame_due(runtime),
      .due_ticks = stepped ? match.timing.due_ticks : 0,
      .stepped_ticks = match.timing.tick - ticks_before,
      .paced_at_thirty = (clock.fixed_time ? clock.fixed_rate : clock.pacer.rate) == idle_rate};
  return runtime.state.tick_alpha = next_presentation_alpha(clock.presentation, match.timing, ticks, clock.frame_time);
}

void pace_next_frame(Runtime& runtime, bool& running) {
  FrameClock& clock = frame_clock(runtime);
  const u64 now = steady_now_ns();
  if (now > clock.loop_frame_begin) note_frame_measure(clock.stats, FrameMeasure::work, now - clock.loop_frame_begin);

  const FrameActivity activity = frame_activity(runtime);
  clock.rate = paced_frame_rate(runtime.options.max_fps, activity);
  // With vertical sync the display's rate caps the chosen one; display_refresh_rate may hand in
  // zero here.
  if (clock.vertical_sync) clock.rate = capped_frame_rate(clock.rate, vsync_frame_cap(display_refresh_rate(runtime)));
  // An idle window sleeps until an event arrives, so input ends the wait early. Activity or a
  // missing window calls for the precise delay.
  clock.wait = !activity.any() && runtime.sdl.window ? FrameWait::events : FrameWait::precise;
  const u64 wait = end_paced_frame(clock.pacer, frame_clock_ns(clock), clock.rate);
  if (!wait) return;
  if (clock.wait == FrameWait::precise) {
    SDL_DelayPrecise(wait);
    return;
  }
  SDL_Event event{};
  // Rounded up to whole milliseconds: 1.5 ms becomes 2, and a wait below a millisecond doesn't
  // shrink to zero. The call takes the event off the queue, so it has to be dispatched here or it
  // would be lost.
  if (SDL_WaitEventTimeout(&event, static_cast<Sint32>((wait + ns_in_ms - 1) / ns_in_ms)))
    dispatch_event(runtime, event, running);
}

FrameStatsNotes frame_stats_notes(Runtime& runtime) {
  const FrameClock& clock = frame_clock(runtime);
  const u32 limit = runtime.options.max_fps;
  return {.limit = limit,
          .rate = clock.pacer.anchored ? clock.pacer.rate : limit,
          .units_drawn = clock.units_drawn,
          .units_between_ticks = clock.units_between_ticks};
}

FrameStatsRenderer frame_stats_renderer(Runtime& runtime) {
  const OutputLayers& layers = output_layers(runtime);
  constexpr std::string_view samples[] = {"", "", "2x2", "4x4", "8x8", "16x16"};
  const FramePainter painter = flat_painter(runtime);
  return {.tier = painter == FramePainter::card        ? "full"
                  : painter == FramePainter::processor ? "standard"
                                                       : "basic",
          .supersample = samples[std::bit_width(full_supersample(runtime))],
          .driver = layers.renderer_name,
          .adapter = layers.adapter_name};
}

}  // namespace zq::app
