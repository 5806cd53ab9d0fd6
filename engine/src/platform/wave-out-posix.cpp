/*
 * Offers no wave-out device here: the table handed out is empty.
 */
#ifndef _WIN32
#include "platform/wave-out.h"

namespace zq::platform::sound_device {

Hooks wave_out_create() { return {}; }
void wave_out_destroy(Hooks& hooks) { hooks = {}; }

}  // namespace zq::platform::sound_device
#endif
