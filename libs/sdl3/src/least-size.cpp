// The smallest size of a window, told to the window manager: SDL 2 keeps it to itself under X11.
#include "layer.h"
// After the layer, as its macros would be in the way.
#include <X11/Xlib.h>
#include <X11/Xutil.h>

namespace layer {

void tell_least_size(void* x11_display, unsigned long x11_window, int w, int h) {
  auto* display = static_cast<Display*>(x11_display);
  XSizeHints hints{};
  long given = 0;
  XGetWMNormalHints(display, x11_window, &hints, &given);
  hints.flags |= PMinSize;
  hints.min_width = w;
  hints.min_height = h;
  XSetWMNormalHints(display, x11_window, &hints);
  XFlush(display);
}

}  // namespace layer
