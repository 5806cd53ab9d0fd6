// Model runtime: the tree of pieces.
#include "sim/models/model-runtime.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"

namespace zq::sim::model_runtime {

using formats::objects3d::Model;
using formats::objects3d::no_object;
using formats::objects3d::Object;

// Checks that a model's object links form one consistent tree, then builds an instance whose
// pieces are numbered as the script numbers them. make_instance asks model_hierarchy_error first
// and leaves the pieces empty on an error, so its link translation meets only checked links.
// Pieces are swapped into script order before object_pieces is filled, and parent, child and
// sibling are then translated through that table. The lookups below therefore take piece indices,
// not object indices.
const PieceState no_piece;

const char* model_hierarchy_error(const std::shared_ptr<const Model>& model) {
  if (!model || model->objects.empty()) return "3DO model is empty";
  const std::vector<Object>& objects = model->objects;
  const auto sound = [&](u32 link) { return link == no_object || link < objects.size(); };
  for (u32 i = 0; i < objects.size(); ++i) {
    const Object& object = objects[i];
    if (!sound(object.parent) || !sound(object.first_child) || !sound(object.next_sibling)) {
      return "3DO model contains an out-of-range hierarchy link";
    }
    if (object.parent != no_object && object.parent >= i) {
      return "3DO model hierarchy is not parent-before-child preorder";
    }
  }

  std::vector<u8> visited(objects.size());
  // The stack starts at object 0, whose siblings are also allowed, as further objects without a
  // parent. Each entry carries the parent that the path implies, so a wrong parent link shows up
  // on arrival.
  std::vector<std::pair<u32, u32>> open{{0, no_object}};  // object, expected parent
  while (!open.empty()) {
    const auto [i, parent] = open.back();
    open.pop_back();
    if (std::exchange(visited[i], 1)) return "3DO model hierarchy contains a cycle or duplicate link";
    if (objects[i].parent != parent) return "3DO model parent link disagrees with child/sibling topology";
    if (objects[i].next_sibling != no_object) open.emplace_back(objects[i].next_sibling, parent);
    if (objects[i].first_child != no_object) open.emplace_back(objects[i].first_child, i);
  }
  const bool all = std::find(visited.begin(), visited.end(), 0) == visited.end();
  return all ? nullptr : "3DO model contains an unreachable object";
}

Instance make_instance(std::shared_ptr<const Model> model, u64 owner, std::span<const std::string_view> piece_names) {
  // Judged before the move below, which empties the model argument.
  const bool refused = model_hierarchy_error(model) != nullptr;
  Instance instance;
  instance.model = std::move(model);
  instance.owner = owner;
  if (refused) return instance;

  const std::vector<Object>& objects = instance.model->objects;
  std::vector<PieceState>& pieces = instance.pieces;
  pieces.resize(objects.size());
  for (u32 i = 0; i < objects.size(); ++i) {
    pieces[i].object = i;
    // A point or a line is a place for effects, not a shape.
    pieces[i].flags = piece_cached | piece_shaded | (objects[i].vertices.size() >= 3 ? piece_visible : 0);
  }

  // Piece k of the script becomes piece k of the model.
  for (std::size_t k = 0; k < std::min(piece_names.size(), pieces.size()); ++k) {
    // The search starts at k so that pieces placed for earlier names stay put. With objects base,
    // arm, gun and names gun, base, the order becomes gun, arm, base and then gun, base, arm. A
    // name without a match leaves slot k as it is.
    const auto found = std::find_if(pieces.begin() + static_cast<std::ptrdiff_t>(k), pieces.end(), [&](auto& piece) {
      return base::same_letters(objects[piece.object].name, piece_names[k]);
    });
    if (found != pieces.end()) std::swap(pieces[k], *found);
  }
  instance.object_pieces.resize(pieces.size());
  for (u32 i = 0; i < pieces.size(); ++i) instance.object_pieces[pieces[i].object] = i;
  const auto piece_of = [&](u32 object) {
    return object == no_object ? no_piece_index : instance.object_pieces[object];
  };
  for (PieceState& piece : pieces) {
    const Object& object = objects[piece.object];
    piece.parent = piece_of(object.parent);
    piece.child = piece_of(object.first_child);
    piece.sibling = piece_of(object.next_sibling);
  }
  instance.root_piece = piece_of(0);
  return instance;
}

// Counts the object, its later siblings and everything below them. An index past the end counts as
// zero; a cycle would never end, so the links must be sound.
u32 count_linked_objects(const Model& model, u32 object) {
  u32 count = 0;
  for (; object < model.objects.size(); object = model.objects[object].next_sibling) {
    count += 1 + count_linked_objects(model, model.objects[object].first_child);
  }
  return count;
}

PieceState* Instance::find_piece(u32 piece) { return piece < pieces.size() ? &pieces[piece] : nullptr; }
const PieceState* Instance::find_piece(u32 piece) const { return piece < pieces.size() ? &pieces[piece] : nullptr; }

PieceState& Instance::piece_for_script_index(u32 piece) {
  if (piece < pieces.size()) return pieces[piece];
  // Wiped on each use, so an earlier stray write does not show through.
  spare_piece = {};
  return spare_piece;
}

const PieceState& Instance::piece_for_script_index(u32 piece) const {
  return piece < pieces.size() ? pieces[piece] : no_piece;
}

// The index must be in range. A piece below a sibling of the root ends its climb at that sibling
// and yields false.
bool Instance::under_root(u32 piece) const {
  while (pieces[piece].parent != no_piece_index) piece = pieces[piece].parent;
  return piece == root_piece;
}

}  // namespace zq::sim::model_runtime
