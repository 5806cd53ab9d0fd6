/*
 * Turns the bytes of a 3DO file into a flat list of objects linked by index, and measures such
 * models. The loader takes objects from a stack of pending links; each one read is appended, tied
 * to its parent or previous sibling, and pushes its own links. Parents therefore stand before
 * their children in the list, and `maximum_height_fixed` relies on that to add up offsets in one
 * pass. A damaged object ends the load with an error, while a damaged face only loses its corners.
 * The bounds of a unit type take their height from the model but their width and depth from the
 * caller.
 */
#include "formats/objects3d.h"

#include <algorithm>
#include <cstring>
#include <unordered_set>

#include "base/little-endian.h"
#include "base/measures.h"

namespace zq::formats::objects3d {
namespace {

using base::FileView;
using base::bytes::DecodeCode;
using base::bytes::DecodeError;

constexpr u32 object_bytes = 52, primitive_bytes = 32, vertex_bytes = 12;
constexpr u32 max_objects = 16'384, max_depth = 256, max_name_bytes = 128;
// Of the whole model: records may share their tables, so the file's size alone bounds nothing.
constexpr u32 max_vertices = 1 << 20, max_primitives = 1 << 18, max_indices = 1 << 22;

// Good for one load: the seen offsets and the running totals are not reset.
class Loader {
 public:
  explicit Loader(std::span<const u8> bytes) : file_{bytes} {}

  // Walks the tree without recursion: an object, then its children, then its siblings.
  std::optional<DecodeError> load(Model& model) {
    // The root lies at offset 0. That is why 0 can mean "no link" in the sibling and child fields.
    pending_.push_back({0, no_object, no_object, 1});
    while (!pending_.empty()) {
      const Link link = pending_.back();
      pending_.pop_back();
      if (auto error = append(link, model)) return error;
    }
    return {};
  }

 private:
  // `before` is the index of the previous sibling, or `no_object` for a first child; `parent` is
  // an index too, while `offset` is a place in the file.
  struct Link {  // an object still to be read, and where it hangs
    u32 offset, parent, before, depth;
  };

  std::optional<DecodeError> append(const Link& link, Model& model) {
    // Covers each fixed field of the record, the last being the child link at 48.
    if (!file_.has(link.offset, object_bytes))
      return DecodeError{DecodeCode::truncated, link.offset, "3DO object lies outside the file"};
    // Stops loops, and also refuses two links to one object, since an object has room for just one
    // parent and one next sibling.
    if (!seen_.insert(link.offset).second)
      return DecodeError{DecodeCode::cyclic, link.offset, "3DO object is linked more than once"};
    // Only the root's version is looked at, so `model` must come in empty.
    if (model.objects.empty() && file_.dword(link.offset) != 1)
      return DecodeError{DecodeCode::unsupported_version, link.offset, "3DO version is not supported"};
    if (model.objects.size() == max_objects || link.depth > max_depth)
      return DecodeError{DecodeCode::over_limit, link.offset, "3DO has too many objects"};

    const u32 index = static_cast<u32>(model.objects.size());
    // The reference holds until the next object is added, which does not happen in this call.
    // Links between objects are indices because the list may move as it grows.
    Object& object = model.objects.emplace_back();
    object.parent = link.parent;
    // A later sibling is reached through the one before it, so only the first child is entered in
    // the parent. The root gets neither link.
    if (link.before != no_object)
      model.objects[link.before].next_sibling = index;
    else if (link.parent != no_object)
      model.objects[link.parent].first_child = index;

    object.offset = vector_at(link.offset + 16);
    if (auto error = read_name(link.offset + 28, object.name)) return error;
    // Vertices must be read before primitives, whose corners are checked against their number.
    if (auto error = read_vertices(link.offset, object)) return error;
    if (auto error = read_primitives(link.offset, object)) return error;
    // A number without a face behind it means the same as none.
    const i32 selection = file_.integer(link.offset + 12);
    // The sign is tested first, as -1 would become a huge index in the cast. The faces must have
    // been read by now.
    if (selection >= 0 && static_cast<u32>(selection) < object.primitives.size() &&
        !object.primitives[selection].vertices.empty())
      object.selection_primitive = selection;

    // The sibling goes on the stack first, so that the child comes off first. If A has children B
    // and C, and B has D, the list becomes A, B, D, C. Siblings keep the depth, children add one.
    if (const u32 sibling = file_.dword(link.offset + 44))
      pending_.push_back({sibling, link.parent, index, link.depth});
    if (const u32 child = file_.dword(link.offset + 48)) pending_.push_back({child, index, no_object, link.depth + 1});
    return {};
  }

  std::optional<DecodeError> read_vertices(u32 at, Object& object) {
    const u32 count = file_.dword(at + 4), table = file_.dword(at + 36);
    if (!count) return {};
    // The single count is tested before it is added, so the total cannot wrap around.
    if (count > max_vertices || (vertices_ += count) > max_vertices)
      return DecodeError{DecodeCode::over_limit, at + 4, "3DO has too many vertices"};
    if (!file_.has(table, u64{count} * vertex_bytes))
      return DecodeError{DecodeCode::out_of_range, at + 36, "3DO vertices lie outside the file"};
    object.vertices.resize(count);
    // Copies the table as it stands, so a vertex must be exactly three 32-bit numbers in the
    // file's order, 12 bytes without padding.
    std::memcpy(object.vertices.data(), file_.at(table), u64{count} * vertex_bytes);
    return {};
  }

  std::optional<DecodeError> read_primitives(u32 at, Object& object) {
    const u32 count = file_.dword(at + 8), table = file_.dword(at + 40);
    if (!count) return {};
    if (count > max_primitives || (primitives_ += count) > max_primitives)
      return DecodeError{DecodeCode::over_limit, at + 8, "3DO has too many primitives"};
    if (!file_.has(table, u64{count} * primitive_bytes))
      return DecodeError{DecodeCode::out_of_range, at + 40, "3DO primitives lie outside the file"};
    object.primitives.resize(count);
    // The list has its full length beforehand, so face i keeps index i even when it turns out
    // empty.
    for (u32 i = 0; i < count; ++i) read_primitive(table + u64{i} * primitive_bytes, object, object.primitives[i]);
    return {};
  }

  // A face whose corners or texture do not exist keeps its place, which others count by, but has nothing to draw.
  void read_primitive(u64 at, const Object& object, Primitive& primitive) {
    const u32 count = file_.dword(at + 4), indices = file_.dword(at + 12);
    primitive.colour = file_.dword(at);
    primitive.flags = file_.integer(at + 28);
    // An offset of 0 means no texture and is fine; a name that cannot be read leaves the face
    // without corners.
    if (file_.dword(at + 16) && read_name(at + 16, primitive.texture)) return;
    // Subtracting on the right avoids overflow, as `indices_` stays within the maximum. Unlike too
    // many vertices, too many corners do not fail the load: the face stays empty.
    if (!count || count > max_indices - indices_ || !file_.has(indices, u64{count} * 2)) return;
    indices_ += count;
    primitive.vertices.resize(count);
    std::memcpy(primitive.vertices.data(), file_.at(indices), u64{count} * 2);
    // With 8 vertices corner 7 is the last allowed, and one corner of 8 empties the whole face.
    // `count` is not 0 here, so there is a greatest element.
    if (*std::ranges::max_element(primitive.vertices) >= object.vertices.size()) primitive.vertices.clear();
  }

  // `field` holds the offset of the text.
  std::optional<DecodeError> read_name(u64 field, std::string& name) {
    const u32 at = file_.dword(field);
    const auto text = file_.text(at, max_name_bytes);
    // Reports the offset of the text, not that of the field pointing to it.
    if (!text) return DecodeError{DecodeCode::out_of_range, at, "3DO name has no end inside the file"};
    name = *text;
    return {};
  }

  FixedVector3 vector_at(u64 at) const { return {file_.integer(at), file_.integer(at + 4), file_.integer(at + 8)}; }

  FileView file_;
  std::vector<Link> pending_;
  std::unordered_set<u32> seen_;
  u32 vertices_ = 0, primitives_ = 0, indices_ = 0;
};

}  // namespace

base::bytes::Decoded<Model> load_3do(std::span<const u8> file) {
  Model model;
  if (auto error = Loader{file}.load(model)) return *error;
  return model;
}

// Answers the three minima, then the three maxima, without the object's offset. The box starts at
// zero and so includes the origin: x from 3 to 5 gives 0 to 5. Fewer than three vertices give an
// empty box.
std::array<i32, 6> object_bounds(const Object& object) {
  std::array<i32, 6> box{};
  if (object.vertices.size() < 3) return box;
  for (const FixedVector3& v : object.vertices) {
    const i32 corner[] = {v.x, v.y, v.z};
    for (int axis = 0; axis < 3; ++axis) {
      box[axis] = std::min(box[axis], corner[axis]);
      box[axis + 3] = std::max(box[axis + 3], corner[axis]);
    }
  }
  return box;
}

base::bytes::Decoded<i32> maximum_height_fixed(const Model& model) {
  std::vector<i32> base(model.objects.size());  // of each object, all offsets above it added
  std::optional<i32> highest;
  for (std::size_t i = 0; i < model.objects.size(); ++i) {
    const Object& object = model.objects[i];
    // Works because a parent's sum is finished before its children are reached: offsets of 10 and
    // 5 and a vertex at 3 give 18.
    base[i] = object.offset.y + (object.parent < i ? base[object.parent] : 0);
    // Starts from no value rather than 0, so a model wholly below its origin gets a negative
    // height.
    for (const FixedVector3& v : object.vertices) highest = std::max(highest.value_or(INT32_MIN), base[i] + v.y);
  }
  if (!highest) return DecodeError{DecodeCode::not_found, 0, "3DO model has no vertices"};
  return *highest;
}

std::optional<UnitTypeBounds> derive_unit_type_bounds(const Model& model, u16 width, u16 depth) {
  const auto height = maximum_height_fixed(model);
  if (!height) return {};
  const i32 w = width * fixed_plot, d = depth * fixed_plot;
  UnitTypeBounds bounds;
  // The minus applies before the shift, which rounds down: a width of 5 goes from -3 to 2, so the
  // size is still 5. The box is centred in x and z but starts at 0 in y.
  bounds.minimum = {-w >> 1, 0, -d >> 1};
  bounds.maximum = {w >> 1, *height.value, d >> 1};
  bounds.size = {bounds.maximum.x - bounds.minimum.x, *height.value, bounds.maximum.z - bounds.minimum.z};
  return bounds;
}

}  // namespace zq::formats::objects3d
