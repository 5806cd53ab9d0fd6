// The canvas: it shows a picture that was made elsewhere, and reports the pointer.
#include "platform/forms/fltk-controls.h"

// X11's macros come after our own names.
#include <FL/fl_draw.H>

#include <algorithm>
#include <utility>

namespace zq::platform::forms::fltk {
namespace {

// The two source pixels that are blended into one target pixel, along one axis.
struct Tap {
  int first, second, weight;  // of the second, in 256ths
};

// Lines up pixel centres. From 4 pixels to 2, the first target lies at 0.5, or 128 in 256ths: half
// of pixel 0 and half of pixel 1.
std::vector<Tap> taps_of(int from, int to) {
  std::vector<Tap> taps;
  for (int i = 0; i < to; ++i) {
    // When enlarging, the outer centres fall outside the source; 2 to 4 starts at -64, which is
    // held at 0.
    const int at = std::clamp(static_cast<int>(((i + 0.5) * from / to - 0.5) * 256), 0, (from - 1) * 256);
    taps.push_back({at / 256, std::min(at / 256 + 1, from - 1), at % 256});
  }
  return taps;
}

// Needs a source that is not empty. Column taps are worked out once and used for each row; only
// three channels are blended, and the fourth stays 0.
Picture scaled(const Picture& source, int w, int h) {
  Picture result{w, h, std::vector<std::uint8_t>(std::size_t{4} * w * h)};
  const std::vector<Tap> columns = taps_of(source.w, w);
  std::uint8_t* out = result.rgba.data();
  for (const Tap& row : taps_of(source.h, h)) {
    const std::uint8_t* upper = &source.rgba[std::size_t{4} * source.w * row.first];
    const std::uint8_t* lower = &source.rgba[std::size_t{4} * source.w * row.second];
    for (const Tap& column : columns) {
      for (int channel = 0; channel < 3; ++channel) {
        const auto along = [&](const std::uint8_t* line) {
          return line[4 * column.first + channel] * (256 - column.weight) +
                 line[4 * column.second + channel] * column.weight;
        };
        // Each pair of weights adds up to 256, so the two blends together scale by 65536, which
        // the shift takes off again.
        out[channel] = static_cast<std::uint8_t>((along(upper) * (256 - row.weight) + along(lower) * row.weight) >> 16);
      }
      out += 4;
    }
  }
  return result;
}

}  // namespace

void Canvas::draw() {
  const Picture& picture = control_.picture;
  if (picture.w == w() && picture.h == h()) return fl_draw_image(picture.rgba.data(), x(), y(), w(), h(), 4);
  fl_rectf(x(), y(), w(), h(), FL_BLACK);
  // Must come before the divisions below, as an empty picture may have no width or height.
  if (picture.rgba.empty()) return;
  // The largest size that keeps the proportions: 320 by 200 in a canvas of 800 by 600 gives 800 by
  // 500, with 50 black rows above and below.
  const int width = std::min(w(), h() * picture.w / picture.h), height = std::min(h(), w() * picture.h / picture.w);
  if (width <= 0 || height <= 0) return;
  fl_draw_image(scaled(picture, width, height).rgba.data(), x() + (w() - width) / 2, y() + (h() - height) / 2, width,
                height, 4);
}

void Canvas::send(Pointer kind, float notches) {
  // Keeps what was sent, so that a release can tell whether the pointer has moved since.
  send_(last_ = {kind, Fl::event_x() - x(), Fl::event_y() - y(), notches, Fl::event_state(FL_ALT | FL_CTRL) != 0});
}

int Canvas::handle(int event) {
  const bool left = Fl::event_button() == FL_LEFT_MOUSE, right = Fl::event_button() == FL_RIGHT_MOUSE;
  switch (event) {
    case FL_PUSH:
      if (left || right) held_ = true, send(left ? Pointer::left_down : Pointer::right_down);
      return 1;
    case FL_RELEASE:
      // FLTK drops the motions that arrive together with a release.
      if (held_ && (last_.x != Fl::event_x() - x() || last_.y != Fl::event_y() - y())) send(Pointer::move);
      // `held_` becomes whether either button is still down. The up is sent only if it was set
      // before, so a release without a press here is not reported.
      if ((left || right) && std::exchange(held_, Fl::event_state(FL_BUTTON1 | FL_BUTTON3) != 0))
        send(left ? Pointer::left_up : Pointer::right_up);
      return 1;
    case FL_MOVE:
    case FL_DRAG:
      send(Pointer::move);
      return 1;
    case FL_MOUSEWHEEL:
      if (!Fl::event_inside(this) || Fl::event_dy() == 0) return 0;
      // FLTK counts scrolling down as positive; here up is.
      send(Pointer::wheel, static_cast<float>(-Fl::event_dy()));
      return 1;
    case FL_HIDE:
    case FL_DEACTIVATE:
      lose_pointer();
      return 0;
    default:
      // FLTK sends motions only to a widget that accepted the pointer's entry.
      return event == FL_ENTER;
  }
}

void Canvas::lose_pointer() {
  // Cleared on the first call, so being hidden and then deactivated reports the loss once.
  if (std::exchange(held_, false)) send(Pointer::lost);
}

}  // namespace zq::platform::forms::fltk
