// The one picture that all units are painted from: a strip for each finish, which repeats sideways.
#pragma once

#include <map>

#include "materials.h"
#include "triangles.h"

namespace fixture {

// The material keys of a piece's three surfaces.
inline constexpr const char *shell_material = "texture:unit-shell", *team_material = "texture:unit-team",
                            *lamp_material = "texture:unit-lamp";

// For what a model's text does not tell: hubs, bores and housings.
inline const Finish bare_steel{"steel", rgb(0x707880), ""}, soot{"soot", rgb(0x1C1E22), ""};

class TrimSheet {
 public:
  // Each strip is as high as the widest solid of these models needs it.
  explicit TrimSheet(const std::vector<Model>& models);

  // Turns `u` and `v` from world units into places on the sheet, with the middle of `v` on that of the strip.
  // Paint is worn off an `edge`.
  void map(std::vector<Corner>& corners, const Finish& finish, bool edge) const;

  void bind(MaterialPack& pack) const;

 private:
  struct Strip {
    Finish finish;
    int top = 0, rows = 0;  // the worn band, then `rows` of the finish itself
  };

  std::map<std::string, Strip> strips_;
  int height_ = 0;
};

}  // namespace fixture
