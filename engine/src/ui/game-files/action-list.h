// Action list: buttons that are known by their place among the others.
#pragma once

#include "ui/game-files/contents.h"
#include "ui/game-files/texts.h"

namespace zq::ui::game_files {

inline constexpr ItemRole primary = ItemRole::primary_button, secondary = ItemRole::secondary_button,
                          danger = ItemRole::danger_button;

struct ActionList {
  ControlKind kind;
  std::vector<Action>& actions;

  void add(std::string_view label, Request request, ItemRole role, Glyph glyph = Glyph::none) {
    actions.push_back({tr(label), {kind, static_cast<u16>(actions.size())}, request, role, glyph});
  }
  // One that is the same control wherever it stands.
  void add(std::string_view label, Control control, Request request, ItemRole role) {
    actions.push_back({tr(label), control, request, role});
  }
};

}  // namespace zq::ui::game_files
