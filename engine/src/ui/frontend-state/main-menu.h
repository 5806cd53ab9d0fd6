// The main menu's buttons.
#pragma once

#include <string>
#include <string_view>

#include "ui/frontend-state/state-machine.h"

namespace zq::ui::frontend_state {

// Things of the program that the front end passes on without looking inside; 0 is none.
enum class MenuHandle : u64 { none = 0 };
enum class DocumentHandle : u64 { none = 0 };

namespace main_menu {

inline constexpr i32 menu_left = -1;

struct Event {
  MenuHandle menu = MenuHandle::none;
  i32 code = 0;  // `menu_left`, or any other number for the press of a button
};

using MessageTarget = void*;
struct Environment {
  u8 messages_allowed = 0;
  MessageTarget target = nullptr;
};

struct ResourceRequest {
  std::string_view folder, name, extension;
};

enum class Button : u8 { single_player, multiplayer, intro, exit, credits };
enum class Sound : u8 { big_button, small_button, exit };
enum class Message : u8 { last_fault, no_movies };

class Host {
 public:
  virtual ~Host() = default;
  virtual Environment environment() = 0;
  virtual void release_sparks() = 0;
  virtual bool button_result(MenuHandle menu, Button button) = 0;  // is it the button that was pressed?
  virtual void play_sound(Sound sound, u32 flags) = 0;
  virtual void select_cursor_animation(i32 cursor) = 0;
  virtual void prepare_multiplayer() = 0;
  virtual std::string resolve_resource(const ResourceRequest& request) = 0;
  virtual DocumentHandle construct_document() = 0;
  virtual bool load_document(DocumentHandle document, const std::string& path) = 0;
  virtual void destroy_document(DocumentHandle document) = 0;
  virtual void reset_after_multiplayer_selection() = 0;
  virtual u8 application_flags() = 0;
  virtual i16 shift_key_state() = 0;  // below 0 while Shift is held
  virtual void drain_input() = 0;
  virtual void check_frontend_integrity() = 0;
  virtual void show_message(MessageTarget target, Message message) = 0;
  virtual void default_event(MenuHandle menu) = 0;
};

void handle_event(State& state, const Event& event, Host& host);

}  // namespace main_menu
}  // namespace zq::ui::frontend_state
