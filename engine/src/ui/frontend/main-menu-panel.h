// The main menu as it is shown: its music, the game's version, and what is told once in a run.
#pragma once

#include "ui/frontend/panel.h"

namespace zq::ui::frontend {

// Every slot but `user` may be empty.
struct MainMenuHost {
  void* user = nullptr;
  void (*play_sound)(void* user, const char* name) = nullptr;
  void (*start_menu_music)(void* user, i32 mode) = nullptr;
  i32 (*measure_text)(void* user, const char* text) = nullptr;  // pixels
  void (*reset_sparks)(void* user) = nullptr;
  bool (*foreign_player_running)(void* user) = nullptr;  // another program plays the music disc
  void (*close_foreign_player)(void* user) = nullptr;
  bool (*no_sound_driver)(void* user) = nullptr;
  void (*first_show)(void* user) = nullptr;
  void (*show_message)(void* user, const char* text, i32 duration) = nullptr;
  const char* (*translate)(void* user, const char* text) = nullptr;  // null for the text itself
  bool (*offers_movies)(void* user) = nullptr;
  bool (*shows_version)(void* user) = nullptr;
  const char* version_text = nullptr;
};

// What has happened once and doesn't happen again.
struct MainMenuChecks {
  u8 player_closed = 0, driver_notice_shown = 0, first_show_done = 0;
};

void main_menu_setup(Panel& panel, MainMenuChecks& checks, const MainMenuHost& host);

}  // namespace zq::ui::frontend
