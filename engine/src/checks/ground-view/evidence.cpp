/*
 * Creates the output folder of a ground view check with its four CSV tables, and writes pictures
 * and shatter events into it. The constructor decides everything: with an empty folder it opens
 * nothing, so later calls compute as usual and leave no files. Otherwise all four tables are open
 * with their headers before any row is added.
 */
#include "checks/ground-view/evidence.h"

#include <iomanip>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/scene/match-models.h"
#include "base/text-paths.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"

namespace zq::app::ground_view {

Evidence::Evidence(std::filesystem::path new_folder) : folder(std::move(new_folder)) {
  if (!kept()) return;
  // The parents are made separately because create_directory makes only the last level. For
  // out/a/b this makes out/a, and the next line makes b.
  if (folder.has_parent_path()) std::filesystem::create_directories(folder.parent_path());
  // create_directory returns false for a folder that exists, so the evidence of an earlier run is
  // never mixed with or replaced by this one's.
  require(std::filesystem::create_directory(folder), "the output folder already exists: " + base::path_to_utf8(folder));
  require(frames.open(folder / "frames.csv", "view,frame,tick,fraction,file"), "cannot write the frame index");
  require(shatter_events.open(folder / "shatter-event-captures.csv",
                              "pass,tick,ordinal,generation,unit,type,piece,object,name,raw_flags,descriptor_flags,"
                              "lifetime,velocity_x,velocity_y,velocity_z,spin_x,spin_y,spin_z,fragments,unit_x,unit_y,"
                              "unit_z,piece_x,piece_y,piece_z,rotation_xy,rotation_xz,rotation_yz"),
          "cannot write actual shatter event captures");
  require(framing.open(folder / "framing.csv",
                       "frame,tick,fraction,subject_id,eye_x,eye_y,eye_z,focus_x,focus_y,focus_z,yaw,pitch,"
                       "vertical_fov,terrain_clearance,screen_x,screen_y,subject_screen_fraction,"
                       "map_subject_screen_fraction,forward_alignment,occluding_subjects,subject_visible,"
                       "subject_fully_visible,terrain_clear,foreground_clear,near_ground,central_projectiles,"
                       "central_explosions,central_debris,central_fragments,dominant_foreground_subjects,"
                       "cropped_foreground_subjects,largest_foreground_fraction,composition_clear") &&
              effects.open(folder / "projected-effects.csv",
                           "view,frame,tick,fraction,kind,index,world_x,world_y,world_z,screen_x,screen_y,in_frame,"
                           "in_safe_region,readback_patch_contrast"),
          "cannot write the camera evidence");
}

void Evidence::keep(const std::string& name, const FramePicture& picture) const {
  if (kept()) write_ppm(folder / name, picture);
}

// Call once after each tick: a second call in the same tick would write its rows again.
void Evidence::note_shatter_events(Runtime& runtime, int pass) {
  const PresentationShatter* shatter = match_models(runtime).shatter.get();
  if (!shatter) return;
  for (const PresentationShatter::Capture& c : shatter->captures) {
    // The list can still hold captures of other ticks, and only those of the current one are
    // written.
    if (c.tick != static_cast<u32>(runtime.match->world.game_tick)) continue;
    const sim::unit_effects::Event& e = c.event;
    // The order must match the header. Turns go out as z, y, x because a turn about z lies in the
    // xy plane, and as signed values: 65535 becomes -1.
    shatter_events.row(pass, c.tick, c.number, c.generation, e.unit.index, c.type, e.piece, c.object,
                       std::quoted(c.name), static_cast<u32>(e.value), u32{e.debris_flags}, e.lifetime, e.velocity.x,
                       e.velocity.y, e.velocity.z, e.a.x, e.a.y, e.a.z, c.fragments, c.position.x, c.position.y,
                       c.position.z, c.piece_origin.x, c.piece_origin.y, c.piece_origin.z,
                       static_cast<i16>(c.piece_turn.z), static_cast<i16>(c.piece_turn.y),
                       static_cast<i16>(c.piece_turn.x));
  }
}

// The caller's hasher is left as it was and can take more data afterwards.
std::string hex_digest(const base::sha256::Hasher& hasher) {
  return base::sha256::digest_text(base::sha256::finish(hasher));
}

}  // namespace zq::app::ground_view
