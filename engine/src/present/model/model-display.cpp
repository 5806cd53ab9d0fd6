/*
 * Fills a display context with a palette and the three tables derived from it, and lends it to a
 * thread whose own context lacks them.
 */
#include "present/model/model-display.h"

#include "present/colour-tables.h"

namespace zq::present::model {

void build_model_display(ModelDisplay& display, const Palette& palette) {
  DisplayContext& context = display.context;
  display.palette = context.palette = palette;
  load_alpha_table(context);
  load_shade_table(context);
  load_blue_table(context);
  // The flags are set after loading and before the tables are built from the palette.
  context.flags = alpha_table_present | shade_table_present | blue_table_present;
  build_alpha_table(context, palette);
  build_shade_table(context, palette);
  build_blue_table(context, palette);
}

// Not called by the engine.
DisplayScope enter_display(ModelDisplay* display) {
  DisplayContext* const bound = display_context();
  const bool complete =
      bound && bound->alpha_table && bound->shade_table && bound->blue_table && (bound->flags & alpha_table_present);
  // An empty scope tells leave_display to change nothing.
  if (!display || complete) return {};
  // The context bound before goes into the scope, so nested scopes must be left in reverse order.
  bind_display(&display->context);
  return {bound, true};
}

// Not called by the engine.
void leave_display(const DisplayScope& scope) {
  if (scope.entered) bind_display(scope.before);
}

}  // namespace zq::present::model
