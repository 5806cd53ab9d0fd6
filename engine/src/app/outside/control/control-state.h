// The state of the control channel, and the handlers that work on it.
#pragma once

#include <chrono>

#include "app/outside/control/command-queue.h"
#include "control/adapter/match-adapter.h"
#include "control/server.h"

namespace zq::app {

class Runtime;

// A quit that has been admitted. The program stays a moment, so that the client can read its receipt.
struct ControlQuit {
  u64 command_id = 0;     // 0: none
  bool quitting = false;  // it has been carried out
  bool receipt_read = false;
  std::chrono::steady_clock::time_point deadline;
};

struct LocalControlState {
  local_control::Server server;
  local_control::MatchAdapter adapter;
  sim::match_runtime::Match* attached_match = nullptr;
  u64 epoch = 0;  // ties requests and commands to one match: it grows whenever a match comes or goes
  local_control::CommandQueue commands;
  ControlQuit quit;
};

void sync_local_control_match(Runtime&);  // brings epoch, adapter and the server's context up to date

// --- dispatch.cpp ---
local_control::Result handle_local_control(Runtime&, const local_control::Request& request);
local_control::Result shutting_down();

// --- snapshot.cpp ---
local_control::Node local_control_session(Runtime&);
local_control::Node local_control_hello(Runtime&);
u32 local_control_tick(Runtime&);  // 0 without a match

// --- lifecycle.cpp ---
bool lifecycle_method(std::string_view method);
local_control::Result local_control_lifecycle(Runtime&, const local_control::Request& request);  // between frames

// --- catalogue.cpp ---
local_control::Result local_control_catalog(Runtime&, const local_control::Request& request);

// --- starts.cpp ---
local_control::Result local_control_start(Runtime&, const local_control::Request& request);

// --- workbench.cpp ---
bool workbench_method(std::string_view method);
local_control::Result local_control_workbench(Runtime&, const local_control::Request& request);

}  // namespace zq::app
