// Model display: the colour tables that models are drawn with, and whose turn it is to have them bound.
#pragma once

#include "present/display-context.h"

namespace zq::present::model {

struct ModelDisplay {
  DisplayContext context;
  Palette palette{};
};

void build_model_display(ModelDisplay& display, const Palette& palette);

struct DisplayScope {
  DisplayContext* before = nullptr;
  bool entered = false;
};
// Binds the display unless the thread already has one with all the tables. `display` may be null.
DisplayScope enter_display(ModelDisplay* display);
void leave_display(const DisplayScope& scope);

}  // namespace zq::present::model
