// Suspended input: while a network match waits for its connection, the player may look around but not act.
#pragma once

struct SDL_KeyboardEvent;
union SDL_Event;

namespace zq::app {

class Runtime;

// An extension asks for it with this bit in the answer of its `state` hook, beside those of `ExtensionState`.
inline constexpr unsigned input_suspended = 16;

bool net_input_suspended(const Runtime&);

// Lets go of all that the pointer holds. True for events that are not to reach the match.
bool take_suspended_event(Runtime&, const SDL_Event& event);
bool key_passes_suspension(Runtime&, const SDL_KeyboardEvent& key);

}  // namespace zq::app
