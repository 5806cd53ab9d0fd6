// Presentation panel: one of the front end's panels over a picture of high resolution.
#pragma once

#include <memory>

#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/presentation/panels/panel-layouts.h"
#include "ui/presentation/presentation-frame.h"

namespace zq::ui::frontend_renderer {

// What a panel shows now. Scrolls and backdrop may be null.
struct PresentationPanelView {
  const ScreenResources& screen;
  std::span<const ButtonPresentation> buttons;
  std::span<const ListPresentation> lists;
  const LayoutScrolls* scrolls = nullptr;
  const Surface* backdrop = nullptr;  // what a panel that doesn't fill the screen lies over
};

class PresentationPanel {
 public:
  // Null with the reason in `message`, or without one when the pack has no picture for it.
  static std::unique_ptr<PresentationPanel> open(const std::filesystem::path& folder, PresentationPanelKind kind,
                                                 std::string& message);
  // The same picture as long as nothing changes. Throws for a layout that wasn't placed.
  const Surface& draw(const PresentationPanelView& view, OutputSize output);
  PresentationFrame& frame() { return frame_; }
  PresentationPanelKind kind() const { return kind_; }

 private:
  PresentationPanelKind kind_{};
  PresentationPicture plate_;
  std::array<std::optional<PresentationPicture>, 2> side_cards_;
  std::unique_ptr<FontStack> fonts_;
  PresentationFrame frame_;
  std::string control_key_;
};

}  // namespace zq::ui::frontend_renderer
