// Running a card frame: its handles are checked, then its batches drawn with few changes of the renderer's state.
#include <algorithm>

#include "app/drawing/full-tier/card/card-run.h"

namespace zq::app::card {

using std::to_string;

// Both checks come before the first SDL call, so a refused frame leaves the renderer as it was.
// The serial moves on before any batch runs, so no running frame has serial 0, the value `bind`
// uses for halves that are out of date.
bool Executor::execute(const CardFrame& frame, SDL_Texture* final) {
  if (!is_open()) return refuse("the executor is not open");
  std::string fault = check_frame(frame);
  if (fault.empty()) fault = check_handles(frame, final);
  if (!fault.empty()) {
    ++statistics_.frames_refused;
    return refuse("frame refused: " + fault);
  }
  ++frame_serial_;
  Run run{*this, frame, final};
  if (!run.begin()) return false;
  if (!run.run_batches()) {
    // Putting the state back may fail too and overwrite `error_`, so the batch's own fault is kept
    // aside and reported.
    std::string first = error_;
    run.restore();
    return refuse(std::move(first));
  }
  if (!run.restore()) return false;
  ++statistics_.frames_executed;
  return true;
}

// The halves count as the executor's own just as the full picture does, hence the search through
// all pictures of each target. An empty answer means no fault.
std::string Executor::check_handles(const CardFrame& frame, const SDL_Texture* final) const {
  bool own = false;
  targets_.each([&](const Target& target) {
    own |= std::ranges::any_of(target.pictures, [final](const Texture& picture) { return picture.get() == final; });
  });
  if (own) return "the final target is a render target of the executor's; a resolve draws it";
  for (std::size_t i = 0; i < frame.batches.size(); ++i)
    if (const std::string fault = check_handles(frame.batches[i]); !fault.empty()) return batch_name(i) + fault;
  return {};
}

// Runs after `check_frame`, so ranges and enumerators already hold, and the run may then use what
// it finds in the tables without testing for null. Target 0 is the final target and page 0 a draw
// without a texture; neither is looked up here.
std::string Executor::check_handles(const Batch& batch) const {
  if (batch.target && !target_alive(batch.target))
    return "render target " + to_string(batch.target) + " (drawn into) is not alive";
  if (batch.operation == Operation::clear) return {};
  if (batch.operation == Operation::draw) {
    if (!batch.page || page_texture(batch.page, batch.level)) return {};
    return "page " + to_string(batch.page) +
           (page_alive(batch.page) ? " has no level " + to_string(batch.level) : " is not alive");
  }
  const Target* source = targets_.find(batch.source);
  const std::string name = "render target " + to_string(batch.source);
  if (!source) return name + " (the source) is not alive";
  if (batch.operation == Operation::resolve) return {};
  if (source->pictures.size() < 2) return name + " was made without its half, which a two-level reduction reads";
  const SDL_Texture& texture = *source->pictures.front().get();
  const Rect& part = batch.source_part;
  // The part is in texels of the full picture. The sums are taken in 64 bits, as x and w near the
  // 32-bit limit would wrap to a small number and pass.
  if (i64{part.x} + part.w <= texture.w && i64{part.y} + part.h <= texture.h) return {};
  return "a source part beyond " + name + "'s texture of " +
         size_text(static_cast<u64>(texture.w), static_cast<u64>(texture.h));
}

// Two of the fallbacks are only right with the colours that `recolour_for_plain_blend` writes:
// plain blending for premultiplied alpha, and multiplying for darken. The one for minimum is drawn
// with its colours unchanged.
SDL_BlendMode Executor::blend_mode(Blend blend) const {
  switch (blend) {
    case Blend::none:
      break;
    case Blend::alpha:
      return SDL_BLENDMODE_BLEND;
    case Blend::premultiplied_alpha:
      return capabilities_.has_premultiplied_blend ? SDL_BLENDMODE_BLEND_PREMULTIPLIED : SDL_BLENDMODE_BLEND;
    case Blend::additive:
      return SDL_BLENDMODE_ADD;
    case Blend::modulate:
      return SDL_BLENDMODE_MOD;
    case Blend::darken:
      return capabilities_.has_darken_blend ? darken_mode_ : SDL_BLENDMODE_MUL;
    case Blend::minimum:
      return capabilities_.has_minimum_blend ? minimum_mode_ : SDL_BLENDMODE_BLEND;
  }
  return SDL_BLENDMODE_NONE;
}

// Pixel art without the renderer's support becomes nearest, not linear.
SDL_ScaleMode Executor::scale_mode(Sampling sampling) const {
  if (sampling == Sampling::linear) return SDL_SCALEMODE_LINEAR;
  return sampling == Sampling::pixel_art && capabilities_.has_pixel_art ? SDL_SCALEMODE_PIXELART
                                                                        : SDL_SCALEMODE_NEAREST;
}

// --- The run ---

bool Executor::Run::begin() {
  // SDL keeps a clip for each render target, so the final target has to be bound before its clip
  // can be read.
  if (!SDL_SetRenderTarget(renderer_, final_)) return executor_.fail("SDL_SetRenderTarget of the final target");
  ++statistics_.target_switches;
  SDL_Rect clip{};
  Colour& colour = saved_colour_;
  if (!SDL_GetRenderClipRect(renderer_, &clip) ||
      !SDL_GetRenderDrawColorFloat(renderer_, &colour.r, &colour.g, &colour.b, &colour.a) ||
      !SDL_GetRenderDrawBlendMode(renderer_, &saved_blend_))
    return executor_.fail("SDL reading the final target's state");
  // No clip and an empty clip are different states; SDL's flag tells them apart, and no clip stays
  // an empty optional so that `restore` turns clipping off again.
  if (SDL_RenderClipEnabled(renderer_)) saved_clip_ = Rect{clip.x, clip.y, clip.w, clip.h};
  final_clip_ = saved_clip_;
  draw_blend_ = saved_blend_;
  return true;
}

// Draws that look alike and whose indices follow on go out as one call. With batches at 0 (6
// indices), 6 (3) and 12 (6), the first two become one draw of 9; the third starts at 12 instead
// of 9 and gets its own. Clears, resolves and reductions are never alike, so they end a merge and
// the order of drawing is kept.
bool Executor::Run::run_batches() {
  const std::vector<Batch>& batches = frame_.batches;
  for (std::size_t next = 0; next < batches.size();) {
    const Batch& batch = batches[next++];
    u32 count = batch.index_count;
    for (; next < batches.size() && draws_alike(batch, batches[next]) &&
           batches[next].first_index == batch.first_index + count;
         ++next) {
      count += batches[next].index_count;
      ++statistics_.merged_batches;
    }
    const bool done = batch.operation == Operation::draw      ? run_draw(batch, count)
                      : batch.operation == Operation::clear   ? run_clear(batch)
                      : batch.operation == Operation::resolve ? run_resolve(batch)
                                                              : run_blend_reduce(batch);
    if (!done) return false;
  }
  return true;
}

// The final target is bound first because the clip is set on whichever target is bound. The steps
// are chained, so the first that fails stops the rest and leaves its error.
bool Executor::Run::restore() {
  const Colour& colour = saved_colour_;
  return bind(0) &&
         set_clip(final_clip_, saved_clip_, "SDL_SetRenderClipRect putting back the final target's scissor") &&
         (!colour_changed_ || SDL_SetRenderDrawColorFloat(renderer_, colour.r, colour.g, colour.b, colour.a) ||
          executor_.fail("SDL_SetRenderDrawColorFloat putting back the draw colour")) &&
         set_draw_blend(saved_blend_, "SDL_SetRenderDrawBlendMode putting back the draw blend mode");
}

// A draw with a texture blends by the texture's mode and one without by the renderer's draw blend
// mode, so only the one that counts is set.
bool Executor::Run::run_draw(const Batch& batch, u32 count) {
  if (!count) return true;
  if (!bind_clipped(batch)) return false;
  const SDL_BlendMode blend = executor_.blend_mode(batch.blend);
  Texture* texture = batch.page ? &executor_.pages_.find(batch.page)->levels[batch.level] : nullptr;
  const bool set = texture ? set_texture_blend(*texture, blend) &&
                                 set_texture_sampling(*texture, executor_.scale_mode(batch.sampling))
                           : set_draw_blend(blend, "SDL_SetRenderDrawBlendMode");
  if (!set) return false;

  // A recoloured copy is already laid out in index order, one vertex for each index, and so is
  // drawn without indices. Otherwise the whole vertex array is passed and the indices, which count
  // from the frame's first vertex, start at the batch's. `front` has a vertex to name: count isn't
  // 0 and `check_draw` found a vertex for each index.
  const bool copied = recolour_for_plain_blend(batch, count);
  const std::vector<Vertex>& vertices = copied ? executor_.scratch_ : frame_.vertices;
  const Vertex& first = vertices.front();
  constexpr int stride = sizeof(Vertex);
  // The cast below reads a Colour as SDL's four floats, so both need the same size and the order
  // red, green, blue, alpha.
  static_assert(sizeof(Colour) == sizeof(SDL_FColor));
  if (!SDL_RenderGeometryRaw(renderer_, texture ? texture->get() : nullptr, &first.x, stride,
                             reinterpret_cast<const SDL_FColor*>(&first.colour), stride, &first.u, stride,
                             static_cast<int>(vertices.size()), copied ? nullptr : &frame_.indices[batch.first_index],
                             copied ? 0 : static_cast<int>(count), copied ? 0 : sizeof(u32)))
    return executor_.fail("SDL_RenderGeometryRaw");
  ++statistics_.draws;
  statistics_.triangles += count / 3;
  return true;
}

// Black that multiplies is what darkens. Colours without their alpha in them, blended plainly, are premultiplied ones
// as long as each texel is opaque, black or transparent.
bool Executor::Run::recolour_for_plain_blend(const Batch& batch, u32 count) {
  // Answers false when the renderer has the blend itself and the frame's own vertices will do.
  const Capabilities& renderer = executor_.capabilities_;
  const bool darken = batch.blend == Blend::darken && !renderer.has_darken_blend;
  if (!darken && (batch.blend != Blend::premultiplied_alpha || renderer.has_premultiplied_blend)) return false;
  executor_.scratch_.clear();
  for (u32 i = 0; i < count; ++i) {
    Colour& colour = executor_.scratch_.emplace_back(frame_.vertices[frame_.indices[batch.first_index + i]]).colour;
    // Plain blending multiplies by alpha once more, so it is divided out first: a premultiplied
    // 0.3 at alpha 0.5 becomes 0.6, which blends as 0.3 again. Alpha 0 gives factor 0 instead of a
    // division by zero. For darken the colour turns black, and multiplying then leaves the
    // destination times one minus alpha, just as `darken_mode_` does.
    const f32 factor = darken || colour.a <= 0 ? 0 : 1 / colour.a;
    colour = {colour.r * factor, colour.g * factor, colour.b * factor, colour.a};
  }
  return true;
}

// No clip is set, since SDL clears the whole target whatever its clip.
bool Executor::Run::run_clear(const Batch& batch) {
  if (!bind(batch.target)) return false;
  const Colour& colour = batch.clear_colour;
  if (!SDL_SetRenderDrawColorFloat(renderer_, colour.r, colour.g, colour.b, colour.a))
    return executor_.fail("SDL_SetRenderDrawColorFloat");
  // Noted before the clear is tried, so the colour is put back even if that fails.
  colour_changed_ = true;
  if (!SDL_RenderClear(renderer_)) return executor_.fail("SDL_RenderClear");
  ++statistics_.clears;
  return true;
}

// --- The renderer's state ---

bool Executor::Run::bind_texture(SDL_Texture* texture, const char* call) {
  if (texture == bound_) return true;
  if (!SDL_SetRenderTarget(renderer_, texture)) return executor_.fail(call);
  bound_ = texture;
  ++statistics_.target_switches;
  return true;
}

// Binding a target here means its picture is about to change, so halves made of it earlier no
// longer match and are marked as such, even when it is bound already. A handle that finds no
// target, such as 0, binds the final one.
bool Executor::Run::bind(TargetHandle handle) {
  Target* target = executor_.targets_.find(handle);
  if (target) target->halves_serial = 0;
  return bind_texture(target ? target->pictures.front().get() : final_, "SDL_SetRenderTarget");
}

// Each target remembers the clip it was last given, as SDL does, so coming back to it with the
// same scissor costs no call. The bind must come first, or the clip would land on the previous
// target.
bool Executor::Run::bind_clipped(const Batch& batch) {
  Target* target = executor_.targets_.find(batch.target);
  return bind(batch.target) &&
         set_clip(target ? target->clip : final_clip_, batch.clip ? std::optional{batch.scissor} : std::nullopt,
                  "SDL_SetRenderClipRect");
}

// `in_force` is the record kept for the bound target and changes only once SDL has taken the clip.
// Without a clip SDL gets null, which turns clipping off; the empty rectangle is then never
// passed.
bool Executor::Run::set_clip(std::optional<Rect>& in_force, const std::optional<Rect>& clip, const char* call) {
  if (in_force == clip) return true;
  const auto [x, y, w, h] = clip.value_or(Rect{});
  const SDL_Rect area{x, y, w, h};
  if (!SDL_SetRenderClipRect(renderer_, clip ? &area : nullptr)) return executor_.fail(call);
  in_force = clip;
  ++statistics_.clip_changes;
  return true;
}

// The mode stays with the texture from frame to frame, so the record in it does too.
bool Executor::Run::set_texture_blend(Texture& texture, SDL_BlendMode mode) {
  if (texture.blend_in_force == mode) return true;
  if (!SDL_SetTextureBlendMode(texture.get(), mode)) return executor_.fail("SDL_SetTextureBlendMode");
  texture.blend_in_force = mode;
  ++statistics_.blend_changes;
  return true;
}

bool Executor::Run::set_texture_sampling(Texture& texture, SDL_ScaleMode mode) {
  if (texture.scale_in_force == mode) return true;
  if (!SDL_SetTextureScaleMode(texture.get(), mode)) return executor_.fail("SDL_SetTextureScaleMode");
  texture.scale_in_force = mode;
  ++statistics_.sampling_changes;
  return true;
}

bool Executor::Run::set_draw_blend(SDL_BlendMode mode, const char* call) {
  if (draw_blend_ == mode) return true;
  if (!SDL_SetRenderDrawBlendMode(renderer_, mode)) return executor_.fail(call);
  draw_blend_ = mode;
  ++statistics_.blend_changes;
  return true;
}

}  // namespace zq::app::card
