// What screens, overlays and extensions may ask of the program. Wishes are carried out once their callback is over.
#pragma once

#include "base/numbers.h"

namespace zq::app {

// The first argument of each is the program. Texts end with a zero byte; null texts are ignored.
struct RuntimeServices {
  void (*request_screen)(void* runtime, u16 screen) = nullptr;
  void (*play_sound)(void* runtime, const char* name) = nullptr;
  bool (*read_number)(void* runtime, const char* section, const char* key, u32* value) = nullptr;
  void (*write_number)(void* runtime, const char* section, const char* key, u32 value) = nullptr;
  bool (*read_string)(void* runtime, const char* section, const char* key, char* buffer, u32 capacity) = nullptr;
  void (*write_string)(void* runtime, const char* section, const char* key, const char* text) = nullptr;
  void (*set_status)(void* runtime, const char* text) = nullptr;
  void (*set_frontend_signal)(void* runtime, u8 signal) = nullptr;
  void (*set_frontend_state)(void* runtime, u8 state) = nullptr;
  void (*close_main_menu_panel)(void* runtime) = nullptr;
  void (*reload_main_menu_panel)(void* runtime) = nullptr;
  void (*set_text_input)(void* runtime, i32 on) = nullptr;
  u32 (*current_tick)(void* runtime) = nullptr;  // thirty to the second
  void (*register_sound)(void* runtime, const char* name, const char* resource) = nullptr;
  void (*pointer_position)(void* runtime, i32* x, i32* y) = nullptr;
  void (*set_main_menu_overlay)(void* runtime, i32 on) = nullptr;
  void (*quit)(void* runtime, const char* message, i32 exit_code) = nullptr;
  void (*stop_sounds)(void* runtime) = nullptr;
  void (*play_sound_alternate)(void* runtime, const char* name) = nullptr;
  void (*run_frontend)(void* runtime) = nullptr;  // one pass of the front end's states
};

extern const RuntimeServices runtime_services;

}  // namespace zq::app
