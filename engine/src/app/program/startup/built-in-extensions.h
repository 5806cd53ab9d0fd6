// The extensions that the game is built with.
#pragma once

#include "app/core/extensions/extension-list.h"

namespace zq::app {

std::span<const RegisteredExtension> registered_extensions();

}  // namespace zq::app
