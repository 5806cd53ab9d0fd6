/*
 * Composes the backdrop of a multiplayer screen at the window's size: a landscape from the pack,
 * darkened, with the screen's own plates drawn over it. The result is kept in the LargeGround
 * together with the picture name and window size it was made for, so repeated calls cost nothing
 * until one of them changes. If any part cannot be loaded, the frame stays empty.
 */
#include "ui/multiplayer/large-ground.h"

#include "base/ascii.h"
#include "data/languages.h"
#include "ui/presentation/presentation-pack.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using namespace frontend_renderer;

// In the player's language, if the pack has it.
std::optional<PresentationPicture> load_picture(const std::filesystem::path& pack, const std::string& name) {
  std::string ignored;  // most packs have none
  const auto load = [&](const std::string& file) { return load_presentation_picture(pack, file, ignored, {}); };
  const auto translated = data::languages::language_folder_path(name);
  // Only the translated path is put in lower case; the fallback uses the name as given.
  auto picture = translated ? load(base::lower(*translated)) : std::nullopt;
  return picture ? std::move(picture) : load(name);
}

std::optional<PresentationPicture> load_plates(const std::filesystem::path& pack, const std::string& picture,
                                               OutputSize output) {
  // Narrower than 3 to 2, tested without division: 1024 by 768 gives 2048 < 2304 and is narrow,
  // 1920 by 1080 gives 3840 against 3240 and is not.
  const bool narrow = 2 * output.width < 3 * output.height;
  auto plates = narrow ? load_picture(pack, "screens/" + picture + "-narrow.png") : std::nullopt;
  if (!plates) plates = load_picture(pack, "screens/" + picture + ".png");
  // Four bytes a pixel, alpha last. Only pure black becomes see-through; a colour of 1, 0, 0
  // stays.
  for (std::size_t i = 0; plates && i < plates->pixels.size(); i += 4) {
    const u8* pixel = &plates->pixels[i];
    if (!pixel[0] && !pixel[1] && !pixel[2]) plates->pixels[i + 3] = 0;
  }
  return plates;
}

}  // namespace

void lay_ground(LargeGround& ground, const std::filesystem::path& pack, const std::string& picture, OutputSize output) {
  if (ground.picture == picture && ground.output == output) return;
  // Recorded before loading, so a failure is remembered too and the files are not tried again at
  // each call.
  ground = {picture, output, {}};
  const auto plates = pack.empty() ? std::nullopt : load_plates(pack, picture, output);
  std::string ignored;  // told when the menus asked for it
  const auto opened = plates ? PresentationPack::open(pack, ignored) : std::nullopt;
  const auto land = opened ? opened->picture(PresentationAsset::any_mission, ignored) : std::nullopt;
  if (!land) return;

  constexpr u32 veil = 150;  // as on the menus
  Surface large = presentation_plate(*land, output);
  const SourceRect whole{0, 0, static_cast<i32>(output.width), static_cast<i32>(output.height)};
  // Shaded before the plates are drawn, so that they keep their full brightness.
  blend_source_rect(large, {}, whole, presentation_style::shade, veil);
  draw_picture(large, {}, whole, plates->view());
  ground.frame.reset(std::move(large));
}

}  // namespace zq::ui::frontend_multiplayer
