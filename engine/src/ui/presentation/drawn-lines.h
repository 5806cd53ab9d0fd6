// Drawn lines: texts of outline fonts that are needed again in every frame, kept as they were drawn.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>

#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {

class DrawnLines {
 public:
  explicit DrawnLines(std::unique_ptr<FontStack> fonts) : fonts_(std::move(fonts)) {}

  // Null for what can't be drawn. Good until the next line is asked for.
  const platform::text_font::Coverage* line(std::string_view text, i32 size, Weight weight);
  // The greatest size up to `size` at which the text fits, at least 1.
  i32 fitted_size(std::string_view text, i32 size, Weight weight, i32 width, i32 height);
  void draw(Surface& surface, const PresentationText& text);

 private:
  std::unique_ptr<FontStack> fonts_;
  std::unordered_map<std::string, std::optional<platform::text_font::Coverage>> lines_;
};

}  // namespace zq::ui::frontend_renderer
