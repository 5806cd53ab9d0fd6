// Card frame: one run of drawing on the graphics card, as plain data.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::app::card {

struct Colour {
  f32 r = 1, g = 1, b = 1, a = 1;
  bool operator==(const Colour&) const = default;
};
struct Rect {
  i32 x = 0, y = 0, w = 0, h = 0;
  bool operator==(const Rect&) const = default;
};

// The renderer reads these as they lie here.
struct Vertex {
  f32 x = 0, y = 0;  // logical pixels of what is drawn into
  Colour colour;     // multiplies the texel
  f32 u = 0, v = 0;  // 0 to 1 across the page
};

// Both come from the executor. 0 is no page, and as a batch's target the one that the run ends on.
using PageHandle = u32;
using TargetHandle = u32;

enum class Operation : u8 {
  draw,
  clear,
  resolve,      // draws a render target at its logical size
  blend_reduce  // draws part of one at one half to full size, mixed from its texture and its half
};
enum class Blend : u8 { none, alpha, premultiplied_alpha, additive, modulate, darken, minimum };
enum class Sampling : u8 { nearest, linear, pixel_art };

struct Batch {
  Operation operation = Operation::draw;
  TargetHandle target = 0;
  PageHandle page = 0;
  u8 level = 0;  // of the page
  Blend blend = Blend::none;
  Sampling sampling = Sampling::nearest;
  bool clip = false;  // a clear never is
  Rect scissor{};
  u32 first_index = 0, index_count = 0;
  TargetHandle source = 0;
  Rect destination{};
  Rect source_part{};  // texels
  Colour clear_colour{};
};

struct CardFrame {
  std::vector<Vertex> vertices;
  std::vector<u32> indices;
  std::vector<Batch> batches;

  u32 index_count() const { return static_cast<u32>(indices.size()); }
  void clear();  // keeps the memory
};

inline constexpr std::size_t most_vertices = 1'048'576, most_indices = 4'194'304, most_batches = 65'536;
inline constexpr u8 most_levels = 8;

// Where batches draw.
struct Destination {
  TargetHandle target = 0;
  std::optional<Rect> clip{};
};
Batch draw_batch(const Destination& to, PageHandle page, Blend blend, Sampling sampling = Sampling::nearest,
                 u8 level = 0);
Batch clear_batch(TargetHandle target, const Colour& colour);
Batch resolve_batch(const Destination& to, TargetHandle source, const Rect& destination, Blend blend);
bool draws_alike(const Batch& one, const Batch& other);  // both draw, and only their indices differ

// Four vertices and six indices; `count_draw` puts them into a batch.
void append_quad(CardFrame& frame, f32 x, f32 y, f32 w, f32 h, f32 u_left, f32 v_top, f32 u_right, f32 v_bottom,
                 const Colour& colour);
// The corners run clockwise from the upper left one.
void append_quad(CardFrame& frame, const std::array<Vertex, 4>& corners);
// Draws the indices from `first` on in the manner of `batch`. True when that took a new batch.
bool count_draw(CardFrame& frame, const Batch& batch, u32 first);

bool overfull(const CardFrame& frame);            // it holds more than any may
std::string check_frame(const CardFrame& frame);  // the first fault; empty when it has none
std::string batch_name(std::size_t position);     // how a text about that batch begins

}  // namespace zq::app::card
