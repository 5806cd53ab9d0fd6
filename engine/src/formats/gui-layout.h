// Panel layouts: the gadgets of a GUI file, in fields that bear the names of the file's keys.
#pragma once

#include <span>
#include <string>
#include <variant>
#include <vector>

#include "base/bytes.h"

namespace zq::ui::gui_layout {

// Of each text that players read there are two: `raw_…` as written, and the one to show.

// Bits of `commonattribs`.
inline constexpr u8 builds_unit = 4, builds_weapon = 8;

struct CommonFields {
  u8 id = 0;     // what kind of gadget
  u8 assoc = 0;  // gadgets with the same number work together
  u8 texturenumber = 0, fontnumber = 0, active = 0, commonattribs = 0;
  i16 xpos = 0, ypos = 0, width = 0, height = 0, colorf = 0, colorb = 0;
  u32 attribs = 0;
  bool gaffile = false;
  std::string name;  // at most 15 characters, or 31 of a unit
  std::string raw_help, help;
  bool operator==(const CommonFields&) const = default;
};

struct PanelFields {
  i16 totalgadgets = 0, unused = 0;
  u8 version_major = 0, version_minor = 0, version_revision = 0;
  std::string panel, crdefault, escdefault, defaultfocus;
  bool operator==(const PanelFields&) const = default;
};

struct ButtonFields {
  i16 status = 0;
  u8 quickkey = 0, stages = 0;
  bool grayedout = false;
  std::string raw_text, text;
  bool operator==(const ButtonFields&) const = default;
};

struct ListBoxFields {
  i16 itemheight = 0;
  bool operator==(const ListBoxFields&) const = default;
};

struct TextBoxFields {
  i16 maxchars = 0;
  std::string raw_text, text;
  bool operator==(const TextBoxFields&) const = default;
};

struct ScrollBarFields {
  i16 range = 0, knobpos = 0, knobsize = 0;
  i32 thick = 0;
  bool grayed = false;  // no key sets it
  std::string raw_text, text;
  bool operator==(const ScrollBarFields&) const = default;
};

struct LabelFields {
  std::string raw_text, text, link;
  bool operator==(const LabelFields&) const = default;
};

struct HotSurfaceFields {
  bool hotornot = false;
  bool operator==(const HotSurfaceFields&) const = default;
};

struct FileResourceFields {
  std::string filename;
  bool operator==(const FileResourceFields&) const = default;
};

struct NullResourceFields {
  i32 nuttin = 0;
  bool operator==(const NullResourceFields&) const = default;
};

struct CommonOnlyFields {
  bool operator==(const CommonOnlyFields&) const = default;
};

// The fields follow from the id: 0 to 6 in this order, 7 and 8 a file, 10 a null resource, all others nothing.
struct Gadget {
  CommonFields common;
  std::variant<PanelFields, ButtonFields, ListBoxFields, TextBoxFields, ScrollBarFields, LabelFields, HotSurfaceFields,
               FileResourceFields, NullResourceFields, CommonOnlyFields>
      fields;
  bool operator==(const Gadget&) const = default;
};

using Layout = std::vector<Gadget>;  // in file order, the panel first

// Answers the text in the player's language, or null for the text itself.
struct TranslationLookup {
  void* context = nullptr;
  const char* (*translate)(void* context, const char* text) = nullptr;
};

using ParseResult = base::bytes::Decoded<Layout>;
ParseResult parse(std::span<const u8> file, const TranslationLookup& lookup = {});

// One tile of the nine (0 top left to 8 bottom right) that paint a panel's face.
struct SkinTile {
  std::size_t frame = 0;
  i32 x = 0, y = 0;
};
std::vector<SkinTile> skin_tiles(i32 width, i32 height, i32 tile_width, i32 tile_height);

}  // namespace zq::ui::gui_layout
