// Model runtime: the tree of pieces.
#include "sim/models/model-runtime.h"

#include "base/unwritten.h"

namespace zq::sim::model_runtime {

auto Instance::find_piece(u32) -> PieceState* { unwritten("Instance::find_piece"); }
auto Instance::find_piece(u32) const -> const PieceState* { unwritten("Instance::find_piece"); }
auto Instance::piece_for_script_index(u32) -> PieceState& { unwritten("Instance::piece_for_script_index"); }
auto Instance::piece_for_script_index(u32) const -> const PieceState& { unwritten("Instance::piece_for_script_index"); }
bool Instance::under_root(u32) const { unwritten("Instance::under_root"); }
const char* model_hierarchy_error(const std::shared_ptr<const formats::objects3d::Model>&) {
  unwritten("model_hierarchy_error");
}
Instance make_instance(std::shared_ptr<const formats::objects3d::Model>, u64, std::span<const std::string_view>) {
  unwritten("make_instance");
}
u32 count_linked_objects(const formats::objects3d::Model&, u32) { unwritten("count_linked_objects"); }

}  // namespace zq::sim::model_runtime
