/*
 * Loads what dialogs are drawn with and keeps it until another store takes its place or it is
 * forgotten. dialog_art fills a new DialogArt and puts it in the one kept slot only when it is
 * complete. The renderer is given load_gaf to fetch further sprite files, which end up in the same
 * object.
 */
#include "ui/dialogs/dialog-art.h"

#include <algorithm>

#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "formats/decoded.h"
#include "formats/fnt.h"
#include "present/display-context.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/frontend-renderer/text/gadget-text.h"

namespace zq::ui::frontend_dialogs {
namespace {

using present::GafSprites;
using present::SharedHeaders;

std::unique_ptr<DialogArt>& kept_art() {
  static std::unique_ptr<DialogArt> art;
  return art;
}

std::string normalised(std::string_view path) {
  std::string name = base::lower(path);
  std::ranges::replace(name, '\\', '/');
  return name;
}

bool read_table(const AssetStore& store, std::string_view path, std::vector<u8>& table) {
  table = store.read(path).bytes;
  return table.size() == present::row_table_bytes;
}

bool read_font(const AssetStore& store, std::string_view path, GafSprites& font) {
  auto file = store.try_read(path);
  return file &&
         frontend_renderer::load_gui_font(std::move(file->bytes), font, SharedHeaders::allowed) ==
             present::GafStatus::ok &&
         !font.sequences.empty();
}

// Each file is looked for once, whether it's there or not.
GafSprites* load_gaf(void* user, const std::string& path) {
  DialogArt& art = *static_cast<DialogArt*>(user);
  // try_emplace puts a null in first, and a file that can't be read leaves it there. Case and kind
  // of slash make no difference to the entry.
  const auto [found, is_new] = art.files.try_emplace(normalised(path));
  if (!is_new) return found->second.get();
  auto file = art.store->try_read(found->first);
  auto sprites = std::make_unique<GafSprites>();
  if (file &&
      present::relocate_gaf(std::move(file->bytes), *sprites, SharedHeaders::allowed) == present::GafStatus::ok) {
    found->second = std::move(sprites);
  }
  return found->second.get();
}

}  // namespace

DialogArt* dialog_art(const AssetStore& store) {
  std::unique_ptr<DialogArt>& kept = kept_art();
  if (kept && kept->store == &store) return kept.get();
  auto art = std::make_unique<DialogArt>();
  art->store = &store;
  // The renderer holds a plain pointer to the art. It stays good when the unique_ptr is moved into
  // kept, as the object itself doesn't move.
  art->renderer.user = art.get();
  art->renderer.load_gaf = load_gaf;
  if (!read_table(store, frontend_renderer::default_light_table, art->light) ||
      !read_table(store, frontend_renderer::default_shade_table, art->shade)) {
    return nullptr;
  }
  art->comix = store.read("fonts/comix.fnt").bytes;
  ui::decoded::require(formats::fnt::parse_fnt(art->comix), "fonts/comix.fnt");  // drawing trusts it
  // Without a label font the load goes on, unlike with the main font below.
  read_font(store, frontend_renderer::label_gui_font, art->label_font);
  art->common = load_gaf(art.get(), "anims/commongui.gaf");
  if (!read_font(store, frontend_renderer::default_gui_font, art->font) || !art->common) return nullptr;
  // Frees the art of an earlier store, so pointers to that art end here. A failure above returns
  // or throws first and leaves the earlier art in place.
  kept = std::move(art);
  return kept.get();
}

DialogArt* current_dialog_art() { return kept_art().get(); }
void forget_dialog_art() {
  kept_art().reset();
  frontend_renderer::forget_gui_font_characters();
}

}  // namespace zq::ui::frontend_dialogs
