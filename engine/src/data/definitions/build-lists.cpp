// Who builds what, with the units that were added later.
#include <algorithm>

#include "base/ascii.h"
#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/definitions/files.h"
#include "data/definitions/units.h"
#include "data/text-keys.h"

namespace zq::data::defs {
namespace {

namespace tdf = formats::tdf;

constexpr u32 most_build_entries = 1024;  // when the limit lets lists overflow
constexpr u8 last_download_menu = 8;      // a unit remembers which of its build pages 1 to 7 is open

// The upper bound holds even if the setting asks for more: a copy of 2000 still gives 1024.
u32 list_capacity(const limits::BuildListEntries& limits) {
  return limits.overflow ? most_build_entries : std::min(limits.copy, most_build_entries);
}

// The places of units that are not in the catalogue stay empty. Only those that the game does not have at all are told
// of: a mission leaves out what it does not allow.
u16 find_unit(const Files& files, const UnitDefTables& tables, std::string_view name, const std::string& file,
              std::string_view key) {
  const u16 type = unit_defs_type_id(tables.records.data(), tables.count, name);
  // Type 0 stands for no unit. An empty name gives 0 too, but without a warning, since nothing was
  // asked for.
  if (type || name.empty()) return type;
  char path[256];
  build_variant_path(files, path, sizeof path, directory_name(DataDirectory::units), name, unit_extension(), nullptr);
  if (files.exists && !files.exists(files.context, path)) {
    warn_of_data(file, key, "there is no unit '" + std::string(name) + "'");
  }
  return type;
}

std::vector<u16> read_build_list(const Files& files, const std::string& file, const tdf::Block* builder,
                                 const UnitDefTables& tables, u32 capacity) {
  std::vector<u16> list;
  // Reading stops at the first gap: with canbuild1, canbuild2 and canbuild4 the list has two
  // entries, and the warning speaks of three lines. A unit that is not found still takes its
  // place, as 0.
  for (u32 i = 1; list.size() < capacity; ++i) {
    const std::string key = "canbuild" + std::to_string(i);
    if (!tdf::find_value(builder, key.c_str())) break;
    list.push_back(find_unit(files, tables, tdf::find_text(builder, key.c_str()), file, builder->name));
  }
  if (list.size() < builder->property_count) {
    warn_of_data(file, builder->name,
                 "of its " + std::to_string(builder->property_count) + " lines only canbuild1 to canbuild" +
                     std::to_string(list.size()) + " are used");
  }
  return list;
}

// The builder points at the numbers inside the stored list, which must therefore not grow or
// shrink later. A longer list is stored as a new one, and the old one stays until the next full
// load.
void keep_list(UnitDefTables& tables, UnitDef& builder, std::vector<u16> list) {
  tables.build_lists.push_back(std::move(list));
  builder.build_list = tables.build_lists.back().data();
  builder.build_list_count = static_cast<i32>(tables.build_lists.back().size());
}

DownloadMenu read_download(const Files& files, const std::string& file, const tdf::Block& root,
                           const UnitDefTables& tables) {
  DownloadMenu menu;
  for (u32 i = 0; i < root.child_count; ++i) {
    const TextKeys keys{root.children[i]};
    const std::string_view section = root.children[i]->name;
    if (!base::same_letters(section.substr(0, 9), "MENUENTRY")) continue;
    const u16 builder = find_unit(files, tables, keys.text("UNITMENU"), file, section);
    if (!builder) continue;
    // Checked only after the builder is known, so entries for builders that are not in the
    // catalogue use up no room.
    if (menu.count == static_cast<i32>(std::size(menu.entries))) {
      warn_of_data(file, section, "a file has room for five buttons; this one is left out");
      continue;
    }
    const u8 page = keys.whole<u8>("MENU");
    if (page > last_download_menu) {
      warn_of_data(file, section, "no builder has a menu " + std::to_string(page) + "; this button is left out");
      continue;
    }
    // Called for its warning alone. The button is kept even if its unit is not in the catalogue.
    find_unit(files, tables, keys.text("UNITNAME"), file, section);
    DownloadMenu::Entry& entry = menu.entries[menu.count++];
    entry.builder = builder;
    entry.menu = page;
    entry.button = keys.whole<u8>("BUTTON");
    set_text(entry.unit_name, keys.text("UNITNAME"));
  }
  return menu;
}

// The builder can build what its new button says, and has a page to show it on. The limit is for its own list: whoever
// adds a unit doesn't know how long that is.
void add_to_builder(UnitDefTables& tables, const DownloadMenu::Entry& entry) {
  UnitDef& builder = tables.records[entry.builder];
  // Comes before the checks below, so the page exists even if the unit is unknown or already on
  // the list. With 3 pages, a button for menu 5 makes it 5.
  builder.gui_page_count = std::max(builder.gui_page_count, entry.menu);
  const u16 unit = unit_defs_type_id(tables.records.data(), tables.count, text_of(entry.unit_name));
  const std::span<const u16> known = unit_def_build_ids(tables, builder);
  // A unit already on the list is not added again, so reading the same downloads twice does not
  // double it.
  if (!unit || known.size() >= most_build_entries || std::find(known.begin(), known.end(), unit) != known.end()) return;
  std::vector<u16> list(known.begin(), known.end());
  list.push_back(unit);
  keep_list(tables, builder, std::move(list));
}

}  // namespace

// Must run before load_download_menu, whose additions it would otherwise discard. If the file
// cannot be loaded, it returns before anything is cleared, and the former lists stay in use.
bool load_build_lists(const Files& files, UnitDefTables& tables, const limits::BuildListEntries& limits) {
  const std::string path = data_path(DataDirectory::gamedata, "sidedata.tdf");
  tdf::OwnedDocument document;
  if (!load_tdf_file(files, path.c_str(), document)) return false;
  tables.build_lists.clear();
  // The records point into the lists just cleared, so their pointers have to go along with them.
  // The empty pointer also marks a builder that has no list yet.
  for (u32 i = 0; i < tables.count; ++i) {
    tables.records[i].build_list = nullptr;
    tables.records[i].build_list_count = 0;
  }
  // Of several such blocks the last one counts.
  const tdf::Block* builders = nullptr;
  for (u32 i = 0; i < document.root.child_count; ++i) {
    if (base::same_letters(document.root.children[i]->name, "CANBUILD")) builders = document.root.children[i];
  }
  for (u32 i = 0; i < tdf::child_count(builders); ++i) {
    const tdf::Block* block = tdf::child_at(builders, i);
    UnitDef* builder = unit_defs_find(tables.records.data(), tables.count, block->name);
    // Once a builder has its list, further blocks of the same name are passed over, unlike the
    // CANBUILD blocks, where the last one wins.
    if (builder && !builder->build_list)
      keep_list(tables, *builder, read_build_list(files, path, block, tables, list_capacity(limits)));
  }
  return true;
}

// Extends the lists that load_build_lists has made. It returns true even if no file was found or
// usable, as downloads are optional.
bool load_download_menu(const Files& files, UnitDefTables& tables, const limits::BuildListEntries&) {
  tables.download_menus.clear();
  const std::string& folder = directory_name(DataDirectory::download);
  for (const std::string& name : list_files(files, folder, "TDF")) {
    char path[256];
    build_variant_path(files, path, sizeof path, folder, name, "TDF", nullptr);
    tdf::OwnedDocument document;
    if (!load_tdf_file(files, path, document)) continue;  // one bad download doesn't spoil the others
    const DownloadMenu menu = read_download(files, path, document.root, tables);
    for (i32 i = 0; i < menu.count; ++i) add_to_builder(tables, menu.entries[i]);
    // Stored even when no button was usable, so a file that loads has its menu, possibly with a
    // count of 0.
    tables.download_menus.push_back(menu);
  }
  return true;
}

// The result is a view, not a copy, and must not be kept beyond the next load_build_lists.
std::span<const u16> unit_def_build_ids(const UnitDefTables&, const UnitDef& record) {
  if (!record.build_list || record.build_list_count <= 0) return {};
  return {record.build_list, static_cast<std::size_t>(record.build_list_count)};
}

}  // namespace zq::data::defs
