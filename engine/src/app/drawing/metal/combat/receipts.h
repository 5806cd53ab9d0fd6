// Receipts of the ground camera: how well it frames the fight that it follows.
#pragma once

#include <filesystem>

#include "render/cameras/framing.h"

namespace zq::app {

class Runtime;
struct Options;

struct GroundActionReceipt {
  kry::render::Camera camera;
  kry::render::CombatSubject subject;
  kry::render::CombatFraming framing;  // its reference is the map view that was left
};

// Of the frame that was drawn last; nothing unless the ground camera follows the action. Where the ground view check
// keeps evidence, all that led to this camera is added to it.
std::optional<GroundActionReceipt> metal_ground_action_receipt(Runtime&);

std::filesystem::path ground_evidence_folder(const Options& options);  // empty: none is kept

}  // namespace zq::app
