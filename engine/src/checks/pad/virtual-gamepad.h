// A gamepad that exists only in software. The game learns of it, and of its inputs, as it would of a real one.
#pragma once

#include <SDL3/SDL.h>

#include <string>
#include <vector>

#include "ui/pad/pad-controls.h"

namespace zq::app::pad_check {

// What the game has sent to it.
struct FeedbackLog {
  std::vector<std::pair<u16, u16>> rumbles;  // low and high
  std::vector<std::vector<u8>> effects;
  bool sensors_on = false;
  bool refuses_effects = false;
};

// Inputs arrive with the next pump of events.
class StandIn {
 public:
  enum class Model : u8 { steam_deck, xbox };
  explicit StandIn(Model model);
  StandIn(const StandIn&) = delete;
  StandIn& operator=(const StandIn&) = delete;
  ~StandIn() { detach(); }

  void attach();
  void detach();
  SDL_JoystickID id() const { return id_; }  // 0 while it isn't attached

  void set(ui::pad_controls::PadButton button, bool down);
  void set_stick(ui::pad_controls::Side side, ui::pad_controls::Vec2 to);
  void set_thumb(ui::pad_controls::Side side, bool down, ui::pad_controls::Vec2 at);
  void turn(f32 pitch_rate, f32 yaw_rate);  // one sample of the gyroscope
  void let_go();                            // of everything

  FeedbackLog log;

 private:
  void set_sdl_axis(SDL_GamepadAxis axis, f32 value);
  void read_bindings();
  u16 buttons() const { return deck_ ? 24 : 15; }
  bool has(SDL_GamepadButton button) const { return button >= 0 && button < buttons(); }
  int joystick_button(SDL_GamepadButton button) const;
  void require(bool done, const char* before, const char* after) const;
  void require_attached() const;

  bool deck_;
  std::string name_;
  SDL_JoystickID id_ = 0;
  SDL_Joystick* joystick_ = nullptr;
  std::vector<SDL_GamepadBinding> bindings_;
  u64 sensor_time_ns_ = 0;
};

}  // namespace zq::app::pad_check
