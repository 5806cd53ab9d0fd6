// A piece's solids as meshes: bevelled and round from near by, plain from further off, without small parts from afar.
#pragma once

#include "trim-sheet.h"

namespace fixture {

struct Fineness {
  bool bevelled = false;  // and with bores, hubs and wheels
  bool undersides = true;
  int round_sides = 8;
  float smallest_part = 0;  // in world units; the team's colour and a piece's largest part always stay
};

// By material: one draw each.
struct PieceMeshes {
  Triangles shell, team, lamps;
};

PieceMeshes piece_meshes(const std::vector<Solid>& solids, const TrimSheet& sheet, const Fineness& fineness);

}  // namespace fixture
