// From the script of a film to a document.
#include "formats/documents/director-script.h"

namespace zq::formats::zqscript {
namespace {

Node number(std::string key, Decimal value) {
  Node node;
  node.kind = NodeKind::number;
  node.key = std::move(key);
  node.number = value;
  return node;
}

Node text(std::string key, std::string value) {
  Node node;
  node.kind = NodeKind::string;
  node.key = std::move(key);
  node.text = std::move(value);
  return node;
}

Node boolean(std::string key, bool value) {
  Node node;
  node.kind = NodeKind::boolean;
  node.key = std::move(key);
  node.boolean = value;
  return node;
}

// The order of the arguments becomes the order of the entries in the document. Each item is taken
// by value and then moved, so a temporary subtree is not copied when it is nested.
template <class... Items>
Node mapping(std::string key, Items... items) {
  Node node;
  node.kind = NodeKind::mapping;
  node.key = std::move(key);
  node.items.reserve(sizeof...(items));
  (node.items.push_back(std::move(items)), ...);
  return node;
}

// Writes the orientation only when the camera has one, so its absence is kept apart from an
// orientation of three zeros.
Node camera_entry(std::string key, const CameraState& camera) {
  Node entry =
      mapping(std::move(key), mapping("position", number("x", camera.x), number("y", camera.y), number("z", camera.z)));
  if (camera.orientation) {
    entry.items.push_back(mapping("orientation", number("pitch", camera.orientation->pitch),
                                  number("yaw", camera.orientation->yaw), number("roll", camera.orientation->roll)));
  }
  return entry;
}

// The dissolve case leaves the switch for the last return, so a value outside the enumerators is
// also written as "dissolve".
const char* transition_name(TransitionKind kind) {
  switch (kind) {
    case TransitionKind::fade:
      return "fade";
    case TransitionKind::wipe:
      return "wipe";
    case TransitionKind::checkerboard:
      return "checkerboard";
    case TransitionKind::dissolve:
      break;
  }
  return "dissolve";
}

// The key is empty because the entry is an element of the "shots" sequence. The shot's position in
// its source document is not written.
Node shot_entry(const Shot& shot) {
  Node entry = mapping("", number("tick", {shot.tick}));
  if (shot.camera_start) entry.items.push_back(camera_entry("cameraStart", *shot.camera_start));
  entry.items.push_back(camera_entry("cameraEnd", shot.camera_end));
  // Frequency and damping ratio are written only for a spring; a shot without one drops both
  // values, even if they are set.
  if (shot.spring) {
    entry.items.push_back(mapping(
        "motion", mapping("spring", number("frequency", shot.frequency), number("dampingRatio", shot.damping_ratio))));
  }
  if (shot.transition) {
    entry.items.push_back(mapping("transition", text("type", transition_name(shot.transition->kind)),
                                  number("duration", shot.transition->duration)));
  }
  return entry;
}

}  // namespace

Node encode_script(const Script& script) {
  Node shots;
  shots.kind = NodeKind::sequence;
  shots.key = "shots";
  shots.items.reserve(script.shots.size());
  for (const Shot& shot : script.shots) shots.items.push_back(shot_entry(shot));
  Node director = mapping("director", std::move(shots));
  // Tests whether the tick is there, not its value, so an end tick of 0 is still written. This
  // must come before director is moved into the root below.
  if (script.end_tick) director.items.push_back(number("endTick", {*script.end_tick}));

  const bool ticks = script.chunk_mode == ChunkMode::ticks;
  // The stage wins when both names are set. With neither, a "demo" entry with empty text is
  // written.
  return mapping(
      "", number("zqscript", {1}),
      mapping("input", script.stage.empty() ? text("demo", script.demo) : text("stage", script.stage),
              number("tickrate", script.tickrate)),
      mapping("output", mapping("resolution", number("width", {script.width}), number("height", {script.height})),
              number("framerate", script.framerate),
              mapping("chunking", text("mode", ticks ? "ticks" : "seconds"), number("length", script.chunk_length)),
              boolean("showUx", script.show_ux)),
      std::move(director));
}

std::string write_script(const Script& script, DocumentForm form) {
  return write_document(encode_script(script), form);
}

}  // namespace zq::formats::zqscript
