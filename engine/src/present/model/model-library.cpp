/*
 * Turns a loaded model into a form ready for drawing, once, and hands the same one out on later
 * calls. Preparing sorts the faces of each object, looks up their textures and enters the cursor
 * of each animated face in one flat list, which a tick advances without walking the models. That
 * list holds raw pointers into the prepared faces, so a model's cursors leave it before the model
 * does, and its face vectors must not grow once they are entered. Models are keyed by address and
 * watched through a weak pointer, since an address can be used again.
 */
#include "present/model/model-library.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"

namespace zq::present::model {
namespace {

using formats::objects3d::Model;
using formats::objects3d::Object;
using formats::objects3d::Primitive;

constexpr u8 missing_texture_colour = 209;

// A logo sequence takes its frame from the player, not from time: flags 2 count as animated, 6 do
// not.
bool animated(const PreparedPrimitive& face) {
  return (face.flags & (primitive_sequence | primitive_logo)) == primitive_sequence;
}

template <class Visit>
void each_cursor(PreparedModel& model, Visit&& visit) {
  for (PreparedObject& object : model.objects)
    for (PreparedPrimitive& face : object.primitives)
      if (animated(face)) visit(&face.cursor);
}

// The mean height of its corners, those that exist, by the number that it names.
i64 face_height(const Object& object, const Primitive& face) {
  // A corner that names no vertex adds nothing but still counts in the divisor: heights 30 and 60
  // and one such corner give 90 / 3 = 30.
  i64 sum = 0;
  for (const u16 vertex : face.vertices)
    if (vertex < object.vertices.size()) sum += object.vertices[vertex].y;
  return face.vertices.empty() ? 0 : sum / static_cast<i64>(face.vertices.size());
}

bool has_selection(const Object& object) {
  return object.selection_primitive >= 0 &&
         static_cast<std::size_t>(object.selection_primitive) < object.primitives.size();
}

void find_texture(const TextureLibrary& textures, const std::string& name, PreparedPrimitive& face) {
  // Only the texture's entry decides about the logo, so the bit that came with the model is
  // dropped first.
  face.flags &= ~primitive_logo;
  const auto found = textures.entries.find(base::lower(name));
  if (found == textures.entries.end()) {
    face.flags |= primitive_flat;
    face.colour = missing_texture_colour;
    return;
  }
  const TextureEntry& entry = found->second;
  if (entry.logo) face.flags |= primitive_logo;
  // The face keeps pointers into the texture library, so entries and their frames must stay in
  // place while prepared models use them.
  if (entry.frames.size() >= 2) {
    face.entry = &entry;
    sim::sprite_animation::initialize(face.cursor, entry.sequence, 0);
    face.flags |= primitive_sequence;
  } else {
    face.flags &= ~primitive_sequence;
    face.texture = entry.frames.empty() ? nullptr : &entry.frames[0];
  }
}

PreparedObject prepare_object(const TextureLibrary& textures, const Object& object) {
  PreparedObject prepared;
  prepared.selectable = object.selection_primitive >= 0 && !object.primitives.empty();
  std::vector<u32> order;
  sort_object_primitives(object, order);
  for (const u32 index : order) {
    const Primitive& primitive = object.primitives[index];
    PreparedPrimitive& face = prepared.primitives.emplace_back();
    // Sorting has moved the faces, so this index is the way back to the model's own primitive.
    face.primitive = index;
    face.flags = primitive.flags;
    face.colour = static_cast<u8>(primitive.colour);
    if (!primitive.texture.empty()) find_texture(textures, primitive.texture, face);
  }
  return prepared;
}

// Forgets the cursors of the models for which `gone` holds, and then the models.
template <class Gone>
std::size_t release(ModelLibrary& library, Gone&& gone) {
  // `gone` is asked twice about each model and must answer the same both times, or a cursor would
  // stay listed after its model was freed.
  std::vector<const sim::sprite_animation::Cursor*> cursors;
  for (auto& [key, model] : library.prepared)
    if (gone(*model)) each_cursor(*model, [&](const auto* cursor) { cursors.push_back(cursor); });
  std::sort(cursors.begin(), cursors.end());
  std::erase_if(library.cursors,
                [&](const auto* cursor) { return std::binary_search(cursors.begin(), cursors.end(), cursor); });
  return std::erase_if(library.prepared, [&](const auto& entry) { return gone(*entry.second); });
}

}  // namespace

void sort_object_primitives(const Object& object, std::vector<u32>& order) {
  order.resize(object.primitives.size());
  for (u32 i = 0; i < order.size(); ++i) order[i] = i;
  // With selection 2 of four faces, 0 1 2 3 becomes 2 1 0 3, and only the last three are sorted by
  // height.
  if (has_selection(object)) std::swap(order[0], order[static_cast<std::size_t>(object.selection_primitive)]);
  if (order.size() < 3) return;
  std::vector<i64> heights;
  // Indexed by the primitive's own number, not by its place in `order`, because the sort compares
  // those numbers.
  for (const Primitive& face : object.primitives) heights.push_back(face_height(object, face));
  std::stable_sort(order.begin() + 1, order.end(), [&](u32 a, u32 b) { return heights[a] < heights[b]; });
}

const PreparedModel* prepare_model(ModelLibrary& library, const std::shared_ptr<const Model>& model) {
  if (!model) throw std::invalid_argument("prepare_model needs a model handle");
  if (const PreparedModel* known = find_prepared_model(library, model.get())) return known;
  // An older model may have stood at the same place.
  release(library, [&](const PreparedModel& other) { return other.model == model.get(); });
  auto prepared = std::make_unique<PreparedModel>();
  prepared->model = model.get();
  prepared->owner = model;
  for (const Object& object : model->objects) prepared->objects.push_back(prepare_object(library.textures, object));
  each_cursor(*prepared, [&](auto* cursor) { library.cursors.push_back(cursor); });
  // The map owns the model through a pointer, so the returned address stays good when the map
  // grows.
  return (library.prepared[model.get()] = std::move(prepared)).get();
}

// An expired model counts as unknown even while its entry still waits to be released.
const PreparedModel* find_prepared_model(const ModelLibrary& library, const Model* model) {
  const auto found = library.prepared.find(model);
  return found != library.prepared.end() && !found->second->owner.expired() ? found->second.get() : nullptr;
}

std::size_t release_expired_models(ModelLibrary& library) {
  return release(library, [](const PreparedModel& model) { return model.owner.expired(); });
}

const Sprite* primitive_texture(const PreparedPrimitive& primitive, bool hold_first_frame, u8 logo) {
  const Sprite* texture = primitive.texture;
  if (primitive.flags & primitive_sequence) {
    // The sequence bit can come from the model's own flags although no entry was found.
    if (!primitive.entry) return nullptr;
    std::size_t frame = 0;
    if (primitive.flags & primitive_logo) {
      // The emblem applies even when the first frame is held, as it isn't an animation.
      frame = logo;
    } else if (!hold_first_frame) {
      if (!primitive.cursor.sequence) return nullptr;
      frame = primitive.cursor.frame;
    }
    // An emblem or frame number past the last frame gives no picture.
    texture = frame < primitive.entry->frames.size() ? &primitive.entry->frames[frame] : nullptr;
  }
  return texture && texture->pixels ? texture : nullptr;
}

void step_texture_animations(ModelLibrary& library) {
  for (auto* cursor : library.cursors) sim::sprite_animation::tick(*cursor);
}

}  // namespace zq::present::model
