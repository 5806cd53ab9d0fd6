// Waiting window: it stays alive while a screen waits for the answer of another machine.
#pragma once

namespace zq::app {

struct NetworkPlay;

// Part of every such wait. Draws, and lets the player give up.
void keep_waiting_window(NetworkPlay&);

}  // namespace zq::app
