// What the settings say about the graphics card.
#include <array>

#include "ui/engine-settings/dialog/hints.h"

namespace zq::ui::engine_settings {
namespace {

constexpr std::string_view set_off_and_back = "Set it to Off and back, or restore defaults.",
                           processor_draws = "The processor draws and scales the view.",
                           driver_skipped = "A failed graphics driver is skipped.",
                           off = "Off: the processor draws and scales the view.",
                           from_next_game = "takes effect from the next game.";

// An empty second line is the sentence on scaling, or on samples.
struct StatusText {
  std::string_view first, second;
};
constexpr u8 waits_for_basic_or_full = 7, waits_for_full = 20, full_in_use = 23;
constexpr std::array<StatusText, 25> status_texts{{
    {off, driver_skipped},
    {"Not in use: it needs at least 2 GB of memory.", driver_skipped},
    {"Not in use: it needs at least 2 GB of memory.", processor_draws},
    {off, "Basic lets the graphics card scale it evenly."},
    {off, "For this run only. The setting is kept."},
    {"Not in use: the environment names a driver.", processor_draws},
    {"Not in use: there is too little memory.", processor_draws},
    {"", from_next_game},
    {"Not in use: an error stopped it for this run.", set_off_and_back},
    {"Not in use: the graphics driver failed.", set_off_and_back},
    {"Not in use: the game stopped while using it.", set_off_and_back},
    {"Not in use: no usable graphics card was found.", processor_draws},
    {"Not in use: the graphics card lacks a feature.", processor_draws},
    {"Not in use: the game cannot save its files.", processor_draws},
    {"Takes effect from the next start.", "The processor draws and scales the view until then."},
    {"Basic in use: the game cannot save its files.", ""},
    {"Basic in use: there is too little memory for Full.", ""},
    {"Basic in use: Full stopped for this run.", set_off_and_back},
    {"Basic in use: Full failed before on this driver.", set_off_and_back},
    {"Basic in use: the card lacks a feature Full needs.", ""},
    {"", from_next_game},
    {"Basic in use, on another driver: one failed.", ""},
    {"Basic in use; no smoothing when zoomed out here.", ""},
    {"Full in use: the graphics card draws the view.", ""},
    {"Basic in use.", ""},
}};
constexpr std::array<std::string_view, 5> scaling_texts{
    "It scales the menus and the interface evenly.", "It scales the interface and zoomed-in view evenly.",
    "It scales evenly and smooths the zoomed-out view.", "It smooths the zoomed-out view.",
    "Here the view is drawn as when it is off."};

std::string_view samples_text(u8 samples) {
  if (samples >= 16) return "Smoothed at every zoom; 16x16 samples a pixel.";
  if (samples >= 8) return "Smoothed at every zoom; 8x8 samples a pixel.";
  if (samples >= 4) return "Smoothed at every zoom; 4x4 samples a pixel.";
  if (samples >= 2) return "Smoothed at every zoom; 2x2 samples a pixel.";
  return "Smoothed at every zoom.";
}

std::string_view waiting_text(const AccelerationStatus& status) {
  const bool full = status.awaited == 2;
  if (status.status == waits_for_full) {
    return status.in_replay ? "Basic for this game: in a replay, Full" : "Basic for this game: in a shared game, Full";
  }
  if (status.in_replay) return full ? "Off for this game: in a replay, Full" : "Off for this game: in a replay, Basic";
  return full ? "Off for this game: in a shared game, Full" : "Off for this game: in a shared game, Basic";
}

}  // namespace

std::string_view acceleration_text(const AccelerationStatus& status, std::size_t line) {
  if (status.status >= status_texts.size() || line > 1) return {};
  const StatusText& text = status_texts[status.status];
  if (line == 0) return text.first.empty() ? waiting_text(status) : text.first;
  if (!text.second.empty()) return text.second;
  if (status.status == full_in_use) return samples_text(status.full_samples);
  return status.scaling < scaling_texts.size() ? scaling_texts[status.scaling] : "";
}

}  // namespace zq::ui::engine_settings
