/*
 * Builds the panel's form and works out every rectangle for it. Controls are added without a place
 * and then laid out from the form's width and height; the same layout serves each later change of
 * size. Separate functions choose where the whole panel lies, either on the screen near the game's
 * window or inside it. Apart from the form that is filled, they keep no state, so the result
 * depends on the arguments and on what the platform reports.
 */
#include "render/panel/panel-window.h"

#include <algorithm>

#include "data/languages.h"

namespace kry::render::panel_window {
namespace {

namespace forms = zq::platform::forms;
using forms::Kind;
using zq::data::languages::interface_text;

constexpr int floating_width = 420, floating_height = 563, least_width = 400, least_height = 440;
constexpr int row = 26;

// Shared edges count as inside, so a panel may fill the work area right up to its border.
bool holds(Rect outer, Rect inner) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.x + inner.w <= outer.x + outer.w &&
         inner.y + inner.h <= outer.y + outer.h;
}

Rect floating_at(int x, int y) { return {x, y, floating_width, floating_height}; }

}  // namespace

forms::Setup setup() {
  return {.title = std::string{interface_text("Live combat cameras")},
          .w = floating_width,
          .h = floating_height,
          .min_w = least_width,
          .min_h = least_height,
          .no_focus = true};
}

void add_controls(Form& form) {
  // Each id must also have a row in the table of lay_out, or the control keeps the empty rectangle
  // it is added with. The texts are keys for interface_text, so changing one here also changes
  // what is looked up.
  const struct {
    Control id;
    Kind kind;
    const char* text;
  } controls[] = {{dock, Kind::button, "Dock"},
                  {pause, Kind::button, "Pause"},
                  {hide, Kind::button, "Hide"},
                  {elevated, Kind::button, "Elevated"},
                  {impacts, Kind::button, "Impacts"},
                  {fixed, Kind::button, "Fixed POV"},
                  {save, Kind::button, "Save POV"},
                  {remove, Kind::button, "Remove"},
                  {next, Kind::button, "Next"},
                  {enabled, Kind::check, "Enabled"},
                  {cycle, Kind::check, "Cycle (8s)"},
                  {feed, Kind::choice, ""},
                  {hint, Kind::label, "Fixed POV: drag the image to turn; scroll to change distance"},
                  {status, Kind::label, "Preparing independent live view"},
                  {caption, Kind::label, "LIVE - Ground combat close-up"},
                  {image, Kind::canvas, ""}};
  for (const auto& [id, kind, text] : controls) form.add(id, kind, {}, interface_text(text));
  lay_out(form, form.setup().w, form.setup().h);
}

void lay_out(Form& form, int width, int height) {
  // Widths are kept at 1 or more, so a very narrow form doesn't yield zero or negative sizes.
  const auto rest = [width](int taken) { return std::max(width - taken, 1); };
  // The 32 is two margins of 10 and two gaps of 6. At a width of 420 a third is 129, which puts
  // the buttons at 10, 145 and 280, the last one ending at 409.
  const int third = (width - 32) / 3, mode_width = std::max(third, 1);
  // Everything above the image has a fixed height, so extra height goes to the image alone. At 420
  // by 563 it gets 396 by 255.
  const std::pair<Control, Rect> places[] = {{dock, {10, 10, 90, row}},
                                             {pause, {105, 10, 90, row}},
                                             {hide, {width - 82, 10, 72, row}},
                                             {elevated, {10, 42, mode_width, row}},
                                             {impacts, {third + 16, 42, mode_width, row}},
                                             {fixed, {2 * third + 22, 42, mode_width, row}},
                                             {feed, {10, 74, rest(108), 240}},
                                             {enabled, {width - 94, 74, 86, row}},
                                             {save, {10, 134, 90, row}},
                                             {remove, {104, 134, 80, row}},
                                             {next, {188, 134, 64, row}},
                                             {cycle, {256, 134, rest(266), row}},
                                             {hint, {12, 170, rest(24), 38}},
                                             {status, {12, 214, rest(24), 56}},
                                             {caption, {12, 274, rest(24), 18}},
                                             {image, {12, 296, rest(24), std::max(height - 308, 1)}}};
  for (const auto& [id, place] : places) form.place(id, place);
}

// Tries right, left, above and below the host, and takes the first place that lies wholly in the
// work area. For a host filling a work area of 1920 by 1040 at 0, 0 none fits, so the panel goes
// over its right edge at 1500, 0.
Rect floating_place(Rect host, Rect work) {
  constexpr int gap = 12;
  if (work.w <= 0 || work.h <= 0) return floating_at(host.x, host.y);
  // The work area's top is applied last, so if the area is lower than the panel, the top stays
  // visible and the bottom is cut off. The x of the last resort follows the same rule with the
  // left edge.
  const int y = std::max(std::min(host.y, work.y + work.h - floating_height), work.y);
  for (const Rect beside :
       {floating_at(host.x + host.w + gap, y), floating_at(host.x - gap - floating_width, y),
        floating_at(host.x, host.y - gap - floating_height), floating_at(host.x, host.y + host.h + gap)})
    if (holds(work, beside)) return beside;
  return floating_at(std::max(std::min(host.x + host.w, work.x + work.w) - floating_width, work.x), y);
}

Rect floating_place(const forms::ForeignWindow& host) {
  return host.exists ? floating_place(host.frame, forms::work_area(host.frame)) : floating_at(80, 80);
}

// Takes 36 percent of the host's width, between 360 and 420: 1100 gives 396, while 800 gives 288
// and so 360. The host's own size is applied after the least sizes, so the panel never gets wider
// or higher than its host.
Rect docked_place(int host_width, int host_height) {
  constexpr int margin = 8, narrowest = 360, share_percent = 36, tallest = 523;
  const int width = std::min({std::max(host_width * share_percent / 100, narrowest), host_width, floating_width});
  const int height = std::min(std::clamp(host_height - 2 * margin, least_height, tallest), host_height);
  return {std::max(host_width - width - margin, 0), margin, width, height};
}

// The comparisons are strict, so windows that merely touch don't count as overlapping.
bool intersect(Rect a, Rect b) { return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h; }

}  // namespace kry::render::panel_window
