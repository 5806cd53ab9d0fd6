// Director mode: a film's camera has the view of the match, and the film's mix its sounds.
#pragma once

#include <optional>
#include <span>

#include "app/match/view/camera/match-camera.h"
#include "app/outside/director/sounds.h"
#include "director/film/views.h"
#include "ui/display-layout/match-layout.h"

namespace zq::app {

constexpr u32 largest_director_frame = 16384;  // pixels a side

struct DirectorPresentation {
  u32 width = 0, height = 0;
  bool show_interface = false;  // else frames show the battlefield alone
  bool announcements = true;    // units of all players speak
};

// Exists exactly while the mode is on.
struct DirectorState {
  DirectorPresentation presentation;
  std::optional<media::director::EngineView> view;
  DirectorSounds sounds;

  // The player's, until the mode is left.
  ui::display_layout::MatchLayout saved_layout;
  MatchCamera saved_camera;
};

bool director_mode(const Runtime&);
bool director_hides_interface(const DirectorState*);

// Misuse throws std::logic_error and changes nothing.
void enter_director_mode(Runtime&, const DirectorPresentation&, const DirectorSoundHooks& = {});
void leave_director_mode(Runtime&) noexcept;
f32 set_director_view(Runtime&, const media::director::EngineView&);  // answers the zoom
void bind_director_view(Runtime&);                                    // before a tick: sounds are placed by it
void draw_director_frame(Runtime&, std::span<u8> rgb);                // packed, from the top

media::director::MapBounds match_bounds(const Runtime&);
u64 director_world_digest(Runtime&);  // the same wherever the camera is

}  // namespace zq::app
