// Model changes: poses that are brought up to date, and what of a unit's pictures has to be made anew for them.
#pragma once

#include "present/model/model-renderer.h"

namespace zq::present::model {

// Turns of up to 7 units (of 65,536) count as none. The first one takes a rotation as it is presented, the second the
// unit's own.
void set_model_shift(const ModelRef& ref, const RotationWords& words);
void update_model_transforms(const ModelRef& ref);
void update_linked_transforms(const ModelRenderer& renderer, const ModelRef& ref);  // with those it carries
void note_piece_changes(const ModelRef& ref);

struct DrawDecision {
  bool draw = false;
  bool frozen = false;  // moving textures stand still
};
// `frozen_default` holds for units that are no buildings.
struct SpriteDecision {
  bool rebuild = false;
  bool frozen = false;
};
SpriteDecision prepare_unit_sprite(const Unit& unit, ModelState& state, bool frozen_default);
// Brings all pictures of the unit up to date. A unit that is carried isn't drawn by itself.
DrawDecision prepare_linked_draw(ModelRenderer& renderer, const ModelRef& ref, bool frozen_default);

}  // namespace zq::present::model
