// What the handles of one opened unit visual pack share.
#pragma once

#include "render/packs/units/visual-descriptor.h"
#include "render/packs/units/visual-mesh.h"

namespace kry::render {

struct UnitVisualPack::Impl {
  Impl(std::filesystem::path canonical_root, std::uint64_t budget);

  std::string read_descriptor() const;

  const std::filesystem::path root;
  const std::string descriptor;  // as it was at opening
  const VisualDescriptor listed;
  VisualMeshCache meshes;
};

}  // namespace kry::render
