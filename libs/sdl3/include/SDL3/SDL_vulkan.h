// What only those need who ask Vulkan.
#pragma once

#include <SDL3/SDL.h>

SDL_FunctionPointer SDL_Vulkan_GetVkGetInstanceProcAddr();  // null: no renderer of SDL 2 uses it
