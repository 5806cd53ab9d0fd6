// What the settings say about the graphics card.
#include "base/enum-rows.h"
#include "ui/engine-settings/dialog/hints.h"

namespace zq::ui::engine_settings {
namespace {

using State = AccelerationState;

// Phrases that several rows below share. The last one starts in lower case because it finishes the
// sentence that waiting_text begins on the line above it.
constexpr std::string_view set_off_and_back = "Set it to Off and back, or restore defaults.",
                           processor_draws = "The processor draws and scales the view.",
                           driver_skipped = "A failed graphics driver is skipped.",
                           off = "Off: the processor draws and scales the view.",
                           from_next_game = "takes effect from the next game.";

// An empty second line is the sentence on scaling, or on samples.
struct StatusText {
  // An empty first line is filled by waiting_text, which needs to know what was asked for and
  // whether a replay is running.
  std::string_view first, second;
};
// The guard in acceleration_text compares a state's number with the number of rows, so the row of
// state n has to stand at place n. A new state needs its row at the same place as in the enum.
constexpr base::EnumRow<State, StatusText> status_texts[] = {
    {State::off_after_failures, {off, driver_skipped}},
    {State::little_memory_after_failures, {"Not in use: it needs at least 2 GB of memory.", driver_skipped}},
    {State::little_memory, {"Not in use: it needs at least 2 GB of memory.", processor_draws}},
    {State::off_by_setting, {off, "Basic lets the graphics card scale it evenly."}},
    {State::off_by_option, {off, "For this run only. The setting is kept."}},
    {State::environment_decides, {"Not in use: the environment names a driver.", processor_draws}},
    {State::memory_failed, {"Not in use: there is too little memory.", processor_draws}},
    {State::match_runs, {"", from_next_game}},
    {State::error_stopped, {"Not in use: an error stopped it for this run.", set_off_and_back}},
    {State::driver_failed, {"Not in use: the graphics driver failed.", set_off_and_back}},
    {State::stopped_in_use, {"Not in use: the game stopped while using it.", set_off_and_back}},
    {State::no_usable_card, {"Not in use: no usable graphics card was found.", processor_draws}},
    {State::lacks_feature, {"Not in use: the graphics card lacks a feature.", processor_draws}},
    {State::cannot_save, {"Not in use: the game cannot save its files.", processor_draws}},
    {State::from_next_start,
     {"Takes effect from the next start.", "The processor draws and scales the view until then."}},
    {State::full_trial_unwritable, {"Basic in use: the game cannot save its files.", ""}},
    {State::full_needs_memory, {"Basic in use: there is too little memory for Full.", ""}},
    {State::full_stopped, {"Basic in use: Full stopped for this run.", set_off_and_back}},
    {State::full_failed_before, {"Basic in use: Full failed before on this driver.", set_off_and_back}},
    {State::full_lacks_feature, {"Basic in use: the card lacks a feature Full needs.", ""}},
    {State::full_waits_for_match, {"", from_next_game}},
    {State::basic_after_failures, {"Basic in use, on another driver: one failed.", ""}},
    {State::basic_unsmoothed, {"Basic in use; no smoothing when zoomed out here.", ""}},
    {State::full, {"Full in use: the graphics card draws the view.", ""}},
    {State::basic, {"Basic in use.", ""}}};
static_assert(base::rows_in_order(status_texts));
// Used for the states of Basic whose second line is empty, such as basic and full_needs_memory;
// with Full in use, samples_text speaks instead.
constexpr base::EnumRow<AccelerationReach, std::string_view> reach_texts[] = {
    {AccelerationReach::interface, "It scales the menus and the interface evenly."},
    {AccelerationReach::magnified, "It scales the interface and zoomed-in view evenly."},
    {AccelerationReach::magnified_and_smoothed, "It scales evenly and smooths the zoomed-out view."},
    {AccelerationReach::smoothed, "It smooths the zoomed-out view."},
    {AccelerationReach::none, "Here the view is drawn as when it is off."}};
static_assert(base::rows_in_order(reach_texts));

// The thresholds run downwards, so a count between two of them takes the lower text: 12 reads as
// 8x8. With 0 or 1 no count is named.
std::string_view samples_text(u8 samples) {
  if (samples >= 16) return "Smoothed at every zoom; 16x16 samples a pixel.";
  if (samples >= 8) return "Smoothed at every zoom; 8x8 samples a pixel.";
  if (samples >= 4) return "Smoothed at every zoom; 4x4 samples a pixel.";
  if (samples >= 2) return "Smoothed at every zoom; 2x2 samples a pixel.";
  return "Smoothed at every zoom.";
}

// The first half of a sentence, without a full stop: "Off for this game: in a replay, Full" runs
// on into "takes effect from the next game." The two halves have to be changed together. Anything
// asked for other than Full is worded as Basic.
std::string_view waiting_text(const AccelerationStatus& status) {
  const bool full = status.asked == HardwareAcceleration::full;
  // Here Basic is already running and Full is what waits, so `asked` is not looked at.
  if (status.state == State::full_waits_for_match) {
    return status.in_replay ? "Basic for this game: in a replay, Full" : "Basic for this game: in a shared game, Full";
  }
  if (status.in_replay) return full ? "Off for this game: in a replay, Full" : "Off for this game: in a replay, Basic";
  return full ? "Off for this game: in a shared game, Full" : "Off for this game: in a shared game, Basic";
}

}  // namespace

std::string_view acceleration_text(const AccelerationStatus& status, std::size_t line) {
  if (line > 1 || static_cast<std::size_t>(status.state) >= std::size(status_texts)) return {};
  const StatusText& text = base::said_of(status_texts, status.state);
  if (line == 0) return text.first.empty() ? waiting_text(status) : text.first;
  // A fixed sentence goes before the computed ones. Full has none, so with 8 samples its second
  // line is "Smoothed at every zoom; 8x8 samples a pixel."; Basic has none either and is described
  // by its reach.
  if (!text.second.empty()) return text.second;
  if (status.state == State::full) return samples_text(status.full_samples);
  return base::said_of(reach_texts, status.reach);
}

}  // namespace zq::ui::engine_settings
