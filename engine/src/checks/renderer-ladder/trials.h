// The trials of the renderer ladder check, in groups. Each adds the names of those that pass to the ladder's list.
#pragma once

namespace zq::app {

struct RendererLadder;

// A renderer that fails.
void try_driver_walk(RendererLadder&);
void try_present_errors(RendererLadder&);
void try_device_resets(RendererLadder&);
void try_lost_devices(RendererLadder&);
void try_stalls(RendererLadder&);
void try_float_control(RendererLadder&);
void try_small_textures(RendererLadder&);

// A tier that has to give way.
void try_full_in_shared_game(RendererLadder&);
void try_card_failure(RendererLadder&);
void try_short_memory(RendererLadder&);
void try_short_memory_in_full(RendererLadder&);

void try_records(RendererLadder&);  // what one start leaves for the next

}  // namespace zq::app
