/*
 * Opens gamepads into slots of the pad state, where an id of 0 marks a free one, reads what they
 * have from SDL, and closes them again. What the game wants felt goes to the active pad alone, as
 * a trackpad pulse if it can make one and as rumble otherwise. When the active pad closes, the
 * sticks, triggers and held buttons are cleared with it. The gyroscopes follow the settings
 * through sync_sensors, which also runs after a pad has opened.
 */
#include "app/controls/pad/open-pads.h"

#include <SDL3/SDL.h>
#include <SDL3/SDL_gamepad.h>

#include <algorithm>
#include <cstdio>

#include "app/controls/pad/pad-buttons.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"

namespace zq::app {
namespace {

using namespace pad_controls;

// The PlayStation and Nintendo types are tested as ranges, so this leans on the order of SDL's
// enum, in which the Joy-Cons lie between the Switch Pro and the GameCube pad.
PadType reported_type(SDL_GamepadType type) {
  if (type == SDL_GAMEPAD_TYPE_STANDARD) return PadType::standard;
  if (type == SDL_GAMEPAD_TYPE_XBOX360 || type == SDL_GAMEPAD_TYPE_XBOXONE) return PadType::xbox;
  if (type >= SDL_GAMEPAD_TYPE_PS3 && type <= SDL_GAMEPAD_TYPE_PS5) return PadType::playstation;
  if (type >= SDL_GAMEPAD_TYPE_NINTENDO_SWITCH_PRO && type <= SDL_GAMEPAD_TYPE_GAMECUBE) return PadType::nintendo;
  return PadType::unknown;
}

// The report with which a Steam Deck makes its trackpads pulse.
bool send_pulse(const OpenPad& pad, const TrackpadPulse& pulse, bool left_handed) {
  enum : u8 { left = 1, right, both };
  const u8 side = pulse.both ? both : left_handed ? left : right;
  const std::array<u8, 65> report{0, 0xEA, 0x13, side, pulse.firm ? u8{2} : u8{1}, 0, static_cast<u8>(pulse.gain_db)};
  return SDL_SendGamepadEffect(pad.gamepad, report.data(), static_cast<int>(report.size()));
}

}  // namespace

void play_pad_feel(Runtime& runtime, Feel feel) {
  OpenPad* pad = pad_access::active_pad(runtime.pad.get());
  if (!pad) return;
  const PadSettings settings = pad_settings(runtime);
  PadTraits& traits = pad->traits;
  // A send that fails clears effects_ok, so this feel falls through to rumble, and the next ones
  // do not try a pulse first.
  if (const auto pulse = trackpad_pulse_for(feel, settings.haptics);
      pulse && traits.type == PadType::steam_deck && traits.touchpads >= 2 && traits.effects_ok) {
    traits.effects_ok = send_pulse(*pad, *pulse, settings.left_handed);
    if (traits.effects_ok) return;
  }
  auto rumble = rumble_for(feel, settings.haptics);
  if (!rumble) return;
  // The low and the high motor sit on opposite sides of a pad, so a left-handed player gets the
  // two strengths swapped.
  if (settings.left_handed) std::swap(rumble->low, rumble->high);
  SDL_RumbleGamepad(pad->gamepad, rumble->low, rumble->high, rumble->duration_ms);
}

namespace pad_access {

// An id of 0 gives null even though a free slot carries it, or a caller would get a slot without a
// gamepad.
OpenPad* find_pad(PadState& state, u32 id) {
  auto& pads = state.pads;
  const auto pad = std::ranges::find(pads, id, &OpenPad::id);
  return id == 0 || pad == pads.end() ? nullptr : &*pad;
}

void open_pad(Runtime& runtime, u32 id) {
  auto& pads = pad_state(runtime).pads;
  const auto slot = std::ranges::find(pads, 0u, &OpenPad::id);
  // Nothing happens when the slots are full or the pad is open already, so the same id may be
  // offered again and again.
  if (slot == pads.end() || find_pad(pad_state(runtime), id)) return;
  SDL_Gamepad* gamepad = SDL_OpenGamepad(id);
  if (!gamepad) {
    if (pad_state(runtime).unopened.insert(id).second)  // it may be tried again and again
      std::fprintf(stderr, "warning: a gamepad did not open: %s\n", SDL_GetError());
    return;
  }
  *slot = {id, gamepad, {}};
  // The traits come before sync_sensors, which passes over a pad whose gyro trait is not set.
  read_traits(*slot);
  const char* name = SDL_GetGamepadName(gamepad);
  std::printf("zaqmire: gamepad opened: %s (vendor 0x%04x, product 0x%04x)%s\n", name ? name : "unnamed",
              slot->traits.vendor, slot->traits.product, slot->traits.steam_input ? ", through Steam Input" : "");
  sync_sensors(runtime);
}

void open_present_pads(Runtime& runtime) {
  int count = 0;
  SDL_JoystickID* ids = SDL_GetGamepads(&count);
  // SDL gives null on failure, which opens nothing; the list is the caller's to free.
  for (int i = 0; ids && i < count; ++i) open_pad(runtime, ids[i]);
  SDL_free(ids);
}

void close_pad(Runtime& runtime, u32 id) {
  OpenPad* pad = find_pad(pad_state(runtime), id);
  if (!pad) return;
  // The slot is emptied before the handle is closed, and is free for another pad from then on.
  SDL_CloseGamepad(std::exchange(*pad, {}).gamepad);
  PadState& state = pad_state(runtime);
  if (state.active_pad != id) return;
  state.active_pad = 0;
  // It will never tell that they have come back.
  state.sticks = {};
  state.triggers = {};
  forget_held(runtime, true);
}

void read_traits(OpenPad& pad) {
  constexpr SDL_GamepadButton grips[] = {SDL_GAMEPAD_BUTTON_LEFT_PADDLE1, SDL_GAMEPAD_BUTTON_LEFT_PADDLE2,
                                         SDL_GAMEPAD_BUTTON_RIGHT_PADDLE1, SDL_GAMEPAD_BUTTON_RIGHT_PADDLE2};
  SDL_Gamepad* gamepad = pad.gamepad;
  PadTraits& traits = pad.traits;
  traits.vendor = SDL_GetGamepadVendor(gamepad);
  traits.product = SDL_GetGamepadProduct(gamepad);
  traits.type = pad_type_of(traits.vendor, traits.product, reported_type(SDL_GetGamepadType(gamepad)));
  traits.touchpads = static_cast<u8>(std::clamp(SDL_GetNumGamepadTouchpads(gamepad), 0, 255));
  traits.grips = std::ranges::all_of(grips, [gamepad](auto grip) { return SDL_GamepadHasButton(gamepad, grip); });
  traits.gyro = SDL_GamepadHasSensor(gamepad, SDL_SENSOR_GYRO);
  traits.steam_input = SDL_GetGamepadSteamHandle(gamepad) != 0;
}

void sync_sensors(Runtime& runtime) {
  const bool wanted = pad_settings(runtime).gyro != ui::engine_settings::GyroPointer::off;
  PadState& state = pad_state(runtime);
  for (OpenPad& pad : state.pads) {
    // The wanted state is noted before SDL is asked, so a gyroscope that fails to start gives one
    // warning and is not tried again in each frame.
    if (!pad.traits.gyro || std::exchange(pad.traits.gyro_on, wanted) == wanted) continue;
    if (!SDL_SetGamepadSensorEnabled(pad.gamepad, SDL_SENSOR_GYRO, wanted) && wanted) {
      std::fprintf(stderr, "warning: the gamepad's gyro did not start: %s\n", SDL_GetError());
    }
    state.gyro.reset();
  }
}

}  // namespace pad_access
}  // namespace zq::app
