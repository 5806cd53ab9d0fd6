// Panel probes: is the highest dialog drawn as the game's own art says? They judge the frame that the player sees.
#pragma once

#include <functional>

#include "checks/match-dialogs/dialog-driver.h"

namespace zq {
struct Image;
}

namespace zq::app {

// The dialogs by themselves, as they were placed last; black where there is none.
Surface dialogs_picture();
Surface shown_dialogs(Runtime&);  // the same for the highest, but each pixel is read from the composed frame
Area own_gadget_area(std::string_view gadget);  // in these pictures

struct QuickKey {
  const char* button;
  char letter;
};
// Each adds one underline to its button, below that letter, and nothing else. `label` begins every failure.
void verify_quick_keys(DialogDriver& driver, const std::string& label, std::initializer_list<QuickKey> keys);
void verify_focus(DialogDriver& driver, const std::string& label, const char* gadget);  // with its rings

// What no gadget covers.
void verify_tiled_face(DialogDriver& driver, const std::string& label);
void verify_backdrop(DialogDriver& driver, const std::string& label, const Image& backdrop);
// All of it, against what a painter of its own makes of the panel. The pointer has to be elsewhere.
void verify_painted_panel(DialogDriver& driver, const std::string& label, const Surface& frame);
void verify_painted_title(DialogDriver& driver, const std::string& label, const Surface& frame);  // above its gadgets

// A button that is pressed, left and released does nothing, and is drawn pressed only under the pointer.
void check_press_released_away(DialogDriver& driver, const std::string& label, const char* button,
                               const std::function<bool()>& still_open);

}  // namespace zq::app
