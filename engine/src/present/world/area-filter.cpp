/*
 * Shrinks a 24-bit picture to between half and full size by weighing scene pixels by the area they
 * cover, and resizes one by nearest pixel for the zoom. plan_area_filter works out which scene
 * pixels lie under each picture column and row; area_filter_rgb24 checks that plan against both
 * pictures, then filters bands of rows on the job pool. Within a band, columns are summed first
 * into a small cache of 16-bit rows, which are then blended into the picture. Bands share the plan
 * and the scene read-only and write separate rows.
 */
#include "present/world/area-filter.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/processes/job-pool.h"
#include "present/wide-registers.h"

namespace zq::present::world_renderer {
namespace {

// A scale of at least half keeps a picture pixel over at most three scene pixels, which is all
// that the weights of a tap can hold.
constexpr u32 one = 65'536, least_scale = one / 2;
// 8192 * 65,536 is 2^29, so positions along a side fit into u32.
constexpr u32 largest_side = 8192, largest_stride = 32'768;
constexpr u32 rows_per_band = 32, chunk_columns = 256;

using SumRow = std::array<u16, chunk_columns * 3 + 1>;  // a spare, since pixels are written with a fourth value

struct Axis {
  std::vector<AreaTap> taps;
  u32 extent = 0;
  i32 max_taps = 1;
};
// Lengths are in 1/65,536 of a picture pixel: picture pixel i begins at phase + i * one, scene
// pixel n at n * scale. With scale 49,152, phase 0 and i = 0, scene pixel 0 gives 49,152 and pixel
// 1 the remaining 16,384. The weights of a tap add up to 65,536, and the later sums need that so
// as not to overflow.
Axis plan_axis(u32 scale, u32 size, u32 phase) {
  Axis axis;
  axis.extent = area_scene_extent(scale, size, phase);
  const auto first_under = [&](u32 i) { return (phase + i * one) / scale; };
  // 0xFFFF rather than one, since a scene pixel that begins just at the right edge has no share.
  const auto last_under = [&](u32 i) { return (phase + i * one + 0xFFFF) / scale; };
  for (u32 i = 0; i < size; ++i)
    axis.max_taps = std::max(axis.max_taps, static_cast<i32>(last_under(i) - first_under(i) + 1));
  axis.taps.resize(size);
  const u32 taps = static_cast<u32>(axis.max_taps);
  for (u32 i = 0; i < size; ++i) {
    const u32 left = phase + i * one, first = first_under(i);
    AreaTap& tap = axis.taps[i];
    // max_taps pixels are read for every tap, so near the end the window is moved back into the
    // scene and the weights land in later slots. Scale 40,960, size 3 and phase 0 give an extent
    // of 5 and 3 taps: the last pixel starts at scene pixel 3, but its tap at 2, with weights 0,
    // 32,768 and 32,768. The extent takes in the widest tap too, so the subtraction cannot wrap.
    tap.first = first + taps < axis.extent ? first : axis.extent - taps;
    for (u32 at = first; at <= last_under(i); ++at)
      tap.weights[at - tap.first] = std::min(scale * (at + 1), left + one) - std::max(scale * at, left);
  }
  return axis;
}

typedef u32 Lanes __attribute__((vector_size(16)));
typedef u8 Bytes __attribute__((vector_size(4)));
typedef u16 Words __attribute__((vector_size(8)));

// One row of the scene, as sums over its columns. `room`: pixels behind which no fourth byte may be read.
template <int Taps>
inline void sum_columns(const AreaTap* taps, u32 count, const u8* scene, u32 room, u16* out) {
  for (u32 x = 0; x < count; ++x, out += 3) {
    const AreaTap& tap = taps[x];
    const u8* from = scene + std::size_t{tap.first} * 3;
    // Four bytes are loaded for a pixel of three, so the last load touches pixel first + Taps,
    // which has to lie within `room`. The other branch gets the same sums byte by byte.
    if (tap.first + Taps < room) [[likely]] {
      // 128 rounds the shift by 8. The result keeps 8 bits of fraction and is at most 65,280,
      // which fits 16 bits.
      Lanes sum = {128, 128, 128, 128};
      for (std::size_t k = 0; k < Taps; ++k) {
        Bytes bytes;
        std::memcpy(&bytes, from + 3 * k, 4);
        sum += __builtin_convertvector(bytes, Lanes) * tap.weights[k];
      }
      const Words words = __builtin_convertvector(sum >> 8, Words);
      // Four words are written but `out` moves on by three, so the next pixel overwrites the
      // fourth; a full chunk's last one lands in the spare.
      std::memcpy(out, &words, 8);
    } else {
      for (std::size_t channel = 0; channel < 3; ++channel) {
        u32 sum = 128;
        for (std::size_t k = 0; k < Taps; ++k) sum += tap.weights[k] * from[3 * k + channel];
        out[channel] = static_cast<u16>(sum >> 8);
      }
    }
  }
}

// One plain function for each tap count: the inner loop has a fixed length, and SumCache::row can
// choose by pointer.
ZQ_WIDE_REGISTERS void sum_columns_1(const AreaTap* taps, u32 count, const u8* scene, u32 room, u16* out) {
  sum_columns<1>(taps, count, scene, room, out);
}
ZQ_WIDE_REGISTERS void sum_columns_2(const AreaTap* taps, u32 count, const u8* scene, u32 room, u16* out) {
  sum_columns<2>(taps, count, scene, room, out);
}
ZQ_WIDE_REGISTERS void sum_columns_3(const AreaTap* taps, u32 count, const u8* scene, u32 room, u16* out) {
  sum_columns<3>(taps, count, scene, room, out);
}

// The sums carry 8 bits of fraction and the weights 16, hence the shift by 24, with 0x800000 as
// the half for rounding. White just fits: 65,280 * 65,536 + 0x800000 is still below 2^32 and gives
// 255. `count` is in channels, not pixels.
ZQ_WIDE_REGISTERS void sum_rows(const u16* const rows[3], const std::array<u32, 3>& weights, u32 count, u8* out) {
  const u16 *a = rows[0], *b = rows[1], *c = rows[2];
  const u32 wa = weights[0], wb = weights[1], wc = weights[2];
  // A share may be missing, but its row is then any that can be read.
  for (u32 i = 0; i < count; ++i) {
    const u32 sum = (wa * a[i] + wb * b[i] + wc * c[i] + 0x800000) >> 24;
    out[i] = static_cast<u8>(sum < 255 ? sum : 255);
  }
}

// The last four rows of sums, since the picture's next row needs some of them again.
struct SumCache {
  // Scene row y lives in slot y % 4, so the three neighbouring rows of one tap cannot push each
  // other out before they are blended.
  std::array<SumRow, 4> rows;
  std::array<u32, 4> holds;

  // No scene row has this number, so every slot counts as empty. Needed before the first row(), as
  // `holds` starts without values.
  void forget() { holds.fill(UINT32_MAX); }
  const u16* row(const AreaPlan& plan, const RgbSource& scene, u32 y, u32 first_column, u32 count) {
    SumRow& sums = rows[y % 4];
    // Only the row number is compared, not the columns, so the cache has to be forgotten at each
    // new chunk.
    if (holds[y % 4] == y) return sums.data();
    holds[y % 4] = y;
    const AreaTap* taps = &plan.column_taps[first_column];
    const u8* from = scene.data + std::size_t{y} * scene.stride * 3;
    // Behind the last row there may be no byte at all.
    const u32 room = y + 1 < scene.height ? UINT32_MAX : scene.width;
    const auto sum = plan.max_taps_x == 1 ? sum_columns_1 : plan.max_taps_x == 2 ? sum_columns_2 : sum_columns_3;
    sum(taps, count, from, room, sums.data());
    return sums.data();
  }
};

void filter_rows(const AreaPlan& plan, const RgbSource& scene, const RgbTarget& picture, u32 first_row, u32 end_row) {
  SumCache cache;
  for (u32 column = 0; column < picture.width; column += chunk_columns) {
    const u32 count = std::min(chunk_columns, picture.width - column);
    cache.forget();
    for (u32 y = first_row; y < end_row; ++y) {
      const AreaTap& tap = plan.row_taps[y];
      const u16* rows[3]{};
      // Rows without weight are left out, since with fewer than three taps first + k may lie
      // behind the scene's last row.
      for (u32 k = 0; k < 3; ++k)
        if (tap.weights[k]) rows[k] = cache.row(plan, scene, tap.first + k, column, count);
      // The weights add up to 65,536, so at least one row is set. It stands in for the missing
      // ones, whose weight of 0 cancels what is read.
      const u16* any = rows[0] ? rows[0] : rows[1] ? rows[1] : rows[2];
      for (const u16*& row : rows) row = row ? row : any;
      sum_rows(rows, tap.weights, count * 3, picture.data + (std::size_t{y} * picture.stride + column) * 3);
    }
  }
}

// Has to pass before a pixel is touched, as filter_rows checks no bounds itself. The scene may be
// larger than the plan reads, but the picture has to match it exactly.
AreaError check(const AreaPlan& plan, const RgbSource& scene, const RgbTarget& picture) {
  const auto bad = [](u32 stride, u32 width) { return stride > largest_stride || stride < width; };
  if (!plan.scale || plan.column_taps.size() != plan.picture_width || plan.row_taps.size() != plan.picture_height)
    return AreaError::no_plan;
  if (!scene.data || !picture.data) return AreaError::no_storage;
  if (picture.width != plan.picture_width || picture.height != plan.picture_height) return AreaError::size_mismatch;
  if (scene.width < plan.scene_width || scene.height < plan.scene_height) return AreaError::scene_too_small;
  if (bad(scene.stride, scene.width) || bad(picture.stride, picture.width)) return AreaError::bad_stride;
  return AreaError::none;
}

template <class Band>
void in_bands(platform::job_pool::Pool* pool, u32 height, Band&& rows) {
  // Rounded up, so the last band may be short: 100 rows make 4 bands, the last with rows 96 to 99.
  platform::job_pool::run_bands(pool, (height + rows_per_band - 1) / rows_per_band, [&](u32 band) {
    rows(band * rows_per_band, std::min((band + 1) * rows_per_band, height));
  });
}

u32 zoom_step(f32 zoom) {
  // Written this way round so that a NaN also counts as no zoom.
  if (!(zoom > 0)) return one;
  return static_cast<u32>(std::clamp(std::round(f64{zoom} * one), 1.0, 4294967295.0));
}

}  // namespace

const char* area_error_text(AreaError error) {
  switch (error) {
    case AreaError::none:
      return "none";
    case AreaError::bad_scale:
      return "the scale is outside the area pass's range";
    case AreaError::empty_picture:
      return "the picture has no columns or no rows";
    case AreaError::picture_too_large:
      return "the picture is wider or taller than the area pass takes";
    case AreaError::no_plan:
      return "the area pass has no plan";
    case AreaError::size_mismatch:
      return "the picture's size is not the plan's";
    case AreaError::scene_too_small:
      return "the scene is smaller than the picture reads";
    case AreaError::bad_stride:
      return "a row stride is below its width or above the limit";
    case AreaError::no_storage:
      return "the scene or the picture has no storage";
    case AreaError::bad_band:
      return "the band's rows are not within the picture";
    case AreaError::bad_phase:
      return "the phase is more than one scene pixel";
  }
  return "unknown area pass error";
}

u32 area_scene_extent(u32 scale, u32 size, u32 phase) {
  // These limits also keep the sum below within 32 bits. It rounds up: 100 pixels at half scale
  // need 200 scene pixels, and 201 once the phase is 1.
  if (scale < least_scale || scale > one || size > largest_side || phase > scale) return 0;
  return (size * one + phase + scale - 1) / scale;
}

AreaError plan_area_filter(AreaPlan& plan, u32 scale, u32 width, u32 height, u32 phase_x, u32 phase_y) {
  // Cleared first, so that a failed call leaves a scale of 0, which check() reports as no_plan.
  plan = {};
  if (scale < least_scale || scale > one) return AreaError::bad_scale;
  if (!width || !height) return AreaError::empty_picture;
  if (width > largest_side || height > largest_side) return AreaError::picture_too_large;
  if (phase_x > scale || phase_y > scale) return AreaError::bad_phase;
  Axis columns = plan_axis(scale, width, phase_x), rows = plan_axis(scale, height, phase_y);
  // Filled by position, so the order has to follow the fields of AreaPlan.
  plan = {scale,
          width,
          height,
          phase_x,
          phase_y,
          columns.extent,
          rows.extent,
          columns.max_taps,
          rows.max_taps,
          std::move(columns.taps),
          std::move(rows.taps)};
  return AreaError::none;
}

AreaError area_filter_rgb24(const AreaPlan& plan, const RgbSource& scene, const RgbTarget& picture,
                            platform::job_pool::Pool* pool) {
  if (const AreaError error = check(plan, scene, picture); error != AreaError::none) return error;
  in_bands(pool, picture.height, [&](u32 first, u32 end) { filter_rows(plan, scene, picture, first, end); });
  return AreaError::none;
}

// Not called by the engine.
AreaError area_filter_rgb24_rows(const AreaPlan& plan, const RgbSource& scene, const RgbTarget& picture, u32 first_row,
                                 u32 end_row) {
  if (const AreaError error = check(plan, scene, picture); error != AreaError::none) return error;
  if (end_row < first_row || end_row > picture.height) return AreaError::bad_band;
  filter_rows(plan, scene, picture, first_row, end_row);
  return AreaError::none;
}

// Not called by the engine.
u32 resample_scene_extent(f32 zoom, u32 size) {
  return size ? static_cast<u32>(u64{size - 1} * one / zoom_step(zoom) + 1) : 0;
}

AreaError resample_nearest_rgb24(const RgbSource& scene, f32 zoom, const RgbTarget& picture,
                                 platform::job_pool::Pool* pool) {
  if (!picture.width || !picture.height) return AreaError::none;
  if (!scene.data || !picture.data) return AreaError::no_storage;
  if (scene.stride < scene.width || picture.stride < picture.width) return AreaError::bad_stride;
  const u32 step = zoom_step(zoom);
  // Rounds down: at zoom 2, picture pixels 0 to 4 read scene pixels 0, 0, 1, 1 and 2.
  const auto under = [step](u32 i) { return static_cast<std::size_t>(u64{i} * one / step); };
  // The source position does not fall as i grows, so the last column and row answer for the rest.
  if (under(picture.width - 1) >= scene.width || under(picture.height - 1) >= scene.height)
    return AreaError::scene_too_small;
  // The width is not 0 here, so an empty table means zoom 1, where rows are copied whole.
  std::vector<std::size_t> columns(step == one ? 0 : picture.width);
  for (u32 x = 0; x < columns.size(); ++x) columns[x] = under(x) * 3;
  const std::size_t row_bytes = std::size_t{picture.width} * 3;
  in_bands(pool, picture.height, [&](u32 first, u32 end) {
    for (u32 y = first; y < end; ++y) {
      const u8* from = scene.data + under(y) * scene.stride * 3;
      u8* to = picture.data + std::size_t{y} * picture.stride * 3;
      // When enlarging, neighbouring rows may read the same scene row, and the finished one above
      // is copied. A band's first row is built anew, because the row above belongs to another band
      // that may not have written it yet.
      if (columns.empty())
        std::memcpy(to, from, row_bytes);
      else if (y > first && under(y) == under(y - 1))
        std::memcpy(to, to - std::size_t{picture.stride} * 3, row_bytes);
      else
        for (const std::size_t column : columns) std::memcpy(to, from + column, 3), to += 3;
    }
  });
  return AreaError::none;
}

i32 scene_line_thickness(f32 scene_scale, f32 zoom) {
  // A scene scale of 2 gives 2 at zoom 1, and 1 at zoom 1.5.
  return zoom > 0 && scene_scale > zoom ? std::max(trunc_i32(std::round(f64{scene_scale / zoom})), 1) : 1;
}

}  // namespace zq::present::world_renderer
