// Layer diagnostic: where the frame that the window shows and the one that the processor composes part.
#pragma once

#include "checks/frames/frame-comparison.h"

namespace zq::app {

class Runtime;

// Writes what each step of the composition has made into the folder of reports, and counts the pixels that are apart.
// The settings have to be open over a match.
void write_layer_diagnostic(Runtime&, const FramePicture& presented);

}  // namespace zq::app
