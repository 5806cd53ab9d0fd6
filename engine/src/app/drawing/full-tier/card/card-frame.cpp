/*
 * Builds card frames as plain data and checks them, without a call to SDL. A builder appends
 * quads, then `count_draw` turns the indices added since a given position into a batch or
 * lengthens the last one; clears and resolves are made as finished batches. `check_frame` goes
 * through counts, vertices and batches in that order and answers with the first fault, or an empty
 * string. Whether handles are alive isn't known here, so the executor checks that itself.
 */
#include "app/drawing/full-tier/card/card-frame.h"

#include <cmath>

namespace zq::app::card {
namespace {

using std::to_string;

// Below this bound a 32-bit float still tells apart steps of 1/16.
constexpr f32 reach = 1'048'576;

bool empty(const Rect& rect) { return rect.w <= 0 || rect.h <= 0; }
bool finite(const Colour& c) {
  return std::isfinite(c.r) && std::isfinite(c.g) && std::isfinite(c.b) && std::isfinite(c.a);
}

std::string check_counts(const CardFrame& frame) {
  const struct {
    std::size_t count, most;
    const char* what;
  } counts[] = {{frame.vertices.size(), most_vertices, " vertices"},
                {frame.indices.size(), most_indices, " indices"},
                {frame.batches.size(), most_batches, " batches"}};
  for (const auto& [count, most, what] : counts)
    if (count > most) return to_string(count) + what + ", more than the " + to_string(most) + " a frame may hold";
  return {};
}

std::string check_vertices(const CardFrame& frame) {
  for (std::size_t i = 0; i < frame.vertices.size(); ++i) {
    const Vertex& vertex = frame.vertices[i];
    // Written as "not within" because every comparison with NaN is false: "beyond" would let NaN
    // through.
    if (!(std::abs(vertex.x) <= reach) || !(std::abs(vertex.y) <= reach))
      return "vertex " + to_string(i) + " lies beyond reach or is not a number";
    // Colours need only be finite; values outside 0 to 1 are let through.
    if (!finite(vertex.colour) || !std::isfinite(vertex.u) || !std::isfinite(vertex.v))
      return "vertex " + to_string(i) + " has a colour or texture coordinate that is not a number";
  }
  return {};
}

// Only an empty scissor is a fault. One that lies partly or wholly outside the target passes.
std::string check_scissor(const Batch& batch) { return batch.clip && empty(batch.scissor) ? "an empty scissor" : ""; }

std::string check_draw(const CardFrame& frame, const Batch& batch) {
  // In 32 bits, first index 4,294,967,295 with 6 indices would end at 5 and seem to fit.
  const u64 end = u64{batch.first_index} + batch.index_count;
  if (end > frame.indices.size()) {
    return "indices " + to_string(batch.first_index) + " to " + to_string(end) + " beyond the " +
           to_string(frame.indices.size()) + " of the frame";
  }
  // Whole triangles in each batch also keep merged batches in step, as the next one then starts at
  // a corner of a new triangle.
  if (batch.index_count % 3) return "an index count of " + to_string(batch.index_count) + " is not whole triangles";
  if (batch.level >= most_levels)
    return "level " + to_string(batch.level) + " is beyond the " + to_string(most_levels) + " levels a page may have";
  if (batch.level && !batch.page) return "level " + to_string(batch.level) + " without a page";
  if (std::string fault = check_scissor(batch); !fault.empty()) return fault;
  // Reads the indices only after their range was found to lie in the frame. The executor looks
  // vertices up by them without a further check.
  for (u64 i = batch.first_index; i < end; ++i) {
    if (frame.indices[i] < frame.vertices.size()) continue;
    return "index " + to_string(i) + " names vertex " + to_string(frame.indices[i]) + " of " +
           to_string(frame.vertices.size());
  }
  return {};
}

std::string check_resolve(const Batch& batch) {
  if (!batch.source) return "a resolve of no render target";
  // A texture can't be read while it is being drawn into.
  if (batch.source == batch.target) return "a resolve of a render target into itself";
  // Depends on the order of the enumerators: all that come after premultiplied alpha are refused.
  if (batch.blend > Blend::premultiplied_alpha) return "a resolve blends only by none, alpha or premultiplied alpha";
  if (empty(batch.destination)) return "an empty destination";
  return check_scissor(batch);
}

std::string check_reduction(const Batch& batch) {
  const Rect& part = batch.source_part;
  if (!batch.source) return "a two-level reduction of no render target";
  if (batch.source == batch.target) return "a two-level reduction of a render target into itself";
  if (batch.blend != Blend::none) return "a two-level reduction blends only by none";
  if (empty(part)) return "an empty source part";
  if (part.x < 0 || part.y < 0) return "a source part left of or above its texture";
  // The lowest bit of the four values joined by "or" is set if any is odd: 4, 6, 8 and 3 give 15,
  // which is refused. On even numbers each texel of the half covers two by two whole texels of the
  // part.
  if ((part.x | part.y | part.w | part.h) & 1) return "a source part that is not on even pixels";
  if (empty(batch.destination)) return "an empty destination";
  // The part is known not to be empty, so there is no division by zero. A part 200 wide drawn 150
  // wide scales by 0.75 and passes; 90 wide is 0.45 and refused.
  const f64 across = static_cast<f64>(batch.destination.w) / part.w;
  const f64 down = static_cast<f64>(batch.destination.h) / part.h;
  if (across > 1 || across < 0.5 || down > 1 || down < 0.5) {
    return "a two-level reduction scales by one half to 1, not " + to_string(across) + " across and " +
           to_string(down) + " down";
  }
  return check_scissor(batch);
}

std::string check_batch(const CardFrame& frame, const Batch& batch) {
  const auto unnamed = [](const char* what, auto value) {
    return what + to_string(static_cast<u32>(value)) + " names none";
  };
  // The three enumerators are checked first, for each operation, so a number cast to one that
  // doesn't exist never reaches a switch or comparison further on. The tests need the last
  // enumerator of each to stay the one named here.
  if (batch.operation > Operation::blend_reduce) return unnamed("operation ", batch.operation);
  if (batch.blend > Blend::minimum) return unnamed("blend ", batch.blend);
  if (batch.sampling > Sampling::pixel_art) return unnamed("sampling ", batch.sampling);
  if (batch.operation == Operation::draw) return check_draw(frame, batch);
  if (batch.operation == Operation::resolve) return check_resolve(batch);
  if (batch.operation == Operation::blend_reduce) return check_reduction(batch);
  return finite(batch.clear_colour) ? "" : "a clear colour that is not a number";
}

}  // namespace

// The vectors keep their memory, so a frame that is filled again needs few allocations.
void CardFrame::clear() {
  vertices.clear();
  indices.clear();
  batches.clear();
}

// The index range is left for `count_draw` to fill in.
Batch draw_batch(const Destination& to, PageHandle page, Blend blend, Sampling sampling, u8 level) {
  return {.target = to.target,
          .page = page,
          .level = level,
          .blend = blend,
          .sampling = sampling,
          .clip = to.clip.has_value(),
          .scissor = to.clip.value_or(Rect{})};
}

Batch clear_batch(TargetHandle target, const Colour& colour) {
  return {.operation = Operation::clear, .target = target, .clear_colour = colour};
}

Batch resolve_batch(const Destination& to, TargetHandle source, const Rect& destination, Blend blend) {
  Batch batch = draw_batch(to, 0, blend);
  batch.operation = Operation::resolve;
  batch.source = source;
  batch.destination = destination;
  return batch;
}

// The index ranges aren't compared: callers must see for themselves that one follows on the other.
// Without a clip the scissors mean nothing and may differ.
bool draws_alike(const Batch& one, const Batch& other) {
  return one.operation == Operation::draw && other.operation == Operation::draw && one.target == other.target &&
         one.page == other.page && one.level == other.level && one.blend == other.blend &&
         one.sampling == other.sampling && one.clip == other.clip && (!one.clip || one.scissor == other.scissor);
}

void append_quad(CardFrame& frame, f32 x, f32 y, f32 w, f32 h, f32 u_left, f32 v_top, f32 u_right, f32 v_bottom,
                 const Colour& colour) {
  append_quad(frame, {{{x, y, colour, u_left, v_top},
                       {x + w, y, colour, u_right, v_top},
                       {x + w, y + h, colour, u_right, v_bottom},
                       {x, y + h, colour, u_left, v_bottom}}});
}

void append_quad(CardFrame& frame, const std::array<Vertex, 4>& corners) {
  // Taken before the corners go in, so it names the first of them. With 8 vertices there already
  // the indices are 8, 9, 10 and 8, 10, 11. Corners go round from the top left.
  const u32 n = static_cast<u32>(frame.vertices.size());
  frame.vertices.insert(frame.vertices.end(), corners.begin(), corners.end());
  // By this diagonal SDL's own renderer knows a rectangle, and only rectangles does it smooth.
  frame.indices.insert(frame.indices.end(), {n, n + 1, n + 2, n, n + 2, n + 3});
}

// `first` is the frame's index count from before the draw was appended, and must not exceed the
// present one. If the last batch holds indices 0 to 5 and `first` is 6, six new ones lengthen it
// to 12. True means a batch was added; false means it was merged or there was nothing to draw.
bool count_draw(CardFrame& frame, const Batch& batch, u32 first) {
  const u32 count = frame.index_count() - first;
  if (!count) return false;
  if (!frame.batches.empty()) {
    Batch& last = frame.batches.back();
    if (draws_alike(last, batch) && last.first_index + last.index_count == first) {
      last.index_count += count;
      return false;
    }
  }
  Batch& added = frame.batches.emplace_back(batch);
  added.first_index = first;
  added.index_count = count;
  return true;
}

// Uses the same limits as `check_frame`, so a builder can notice in time that its frame would be
// refused.
bool overfull(const CardFrame& frame) { return !check_counts(frame).empty(); }

// The counts come first because they bound the work of the loops after them.
std::string check_frame(const CardFrame& frame) {
  if (std::string fault = check_counts(frame); !fault.empty()) return fault;
  if (std::string fault = check_vertices(frame); !fault.empty()) return fault;
  for (std::size_t i = 0; i < frame.batches.size(); ++i)
    if (const std::string fault = check_batch(frame, frame.batches[i]); !fault.empty()) return batch_name(i) + fault;
  return {};
}

std::string batch_name(std::size_t position) { return "batch " + to_string(position) + ": "; }

}  // namespace zq::app::card
