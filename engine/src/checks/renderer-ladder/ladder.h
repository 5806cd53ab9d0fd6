// Renderer ladder: the running program as the trials of its renderer steer it.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "checks/reports.h"
#include "checks/skirmish-view.h"

namespace zq::app {

struct RendererLadder {
  Runtime& runtime;
  RenderRun& run;
  RendererHost& host;
  u32 fault_frame = 10;  // the frame of a trial at which its fault comes
  std::filesystem::path reports = report_folder;
  std::string trial{};  // that is under way
  std::vector<std::string> passed{};

  template <class Trial>
  void attempt(const char* name, Trial&& steps) {
    trial = name;
    steps();
    passed.push_back(name);
  }
  void expect(bool holds, const std::string& failure) const;   // throws std::runtime_error
  void expect_composed(const std::string& suffix = {}) const;  // draws a frame
  void expect_status(AccelerationState state, const char* failure) const;

  void resize(i32 width, i32 height) const;
  void show_main_menu() const { leave_for_main_menu(runtime); }
  void start_skirmish() const;  // from the main menu
  void fresh_skirmish() const;  // from anywhere
  void draw(u32 frames = 1) const;
  void draw_at(f32 zoom, u32 frames = 1) const;
  void full_frame() const;  // whose ground the card has drawn

  bool accelerated() const { return flat_painter(runtime) != FramePainter::processor; }
  bool full() const;
  void ask_for(render_policy::HardwareAcceleration tier) const;  // whatever the machine and the renderer
  void stop_asking() const;
  void off_then_on() const;

  void arm(RenderFaultPoint point, u32 presents = 1) const;
  void provoke(RenderFaultPoint point, u32 presents = 1) const;  // and draws until it has come
  SDL_Event render_event(u32 type) const;
  void push_render_event(u32 type) const;
  void post_render_event(u32 type) const;  // and dispatches all events
};

}  // namespace zq::app
