// "world-materials.tdf".
#include "render/packs/material-manifest.h"

#include <set>

#include "base/ascii.h"
#include "render/packs/manifest-text.h"
#include "render/packs/pack-files.h"

namespace kry::render {
namespace {

using zq::base::lower;

// The nesting limit does not count the document itself: the 64th block inside another still opens,
// the 65th is refused. The key limit holds for a whole key, prefix included.
constexpr std::size_t max_key_bytes = 512, max_bindings = 256, max_nesting = 64;
constexpr std::uint64_t least_cache_mib = 64, most_cache_mib = 512;

// A backslash is among the bytes of `manifest_syntax`, so a path here must be written with forward
// slashes: "walls/brick.png" passes, "walls\brick.png" does not.
bool safe_material_path(std::string_view path) { return descends_only(path) && !has_any(path, manifest_syntax); }

// The TDF reader lets a key repeat and a forgotten semicolon swallow a brace; a pack's maker is told of both.
void check_unique_properties(std::string copy) {
  constexpr const char* malformed = "world material manifest has unsupported or incomplete structure";
  // The comments are stripped in place, which is why the text is taken by value. The call gets a
  // pointer without a length, and the caller has already refused null bytes, so both agree on
  // where the text ends.
  tdf::strip_comments(copy.data());
  // One set of keys for each open block, the innermost last, with the document itself at the
  // bottom. The same key may therefore stand in two blocks, but not twice in one.
  std::vector<std::set<std::string>> open_blocks(1);
  for (std::string_view text = trim(copy); !text.empty(); text = trim(text)) {
    if (text.front() == '[') {
      const std::size_t close = text.find(']');
      refuse_unless(close != text.npos, malformed);
      text = trim(text.substr(close + 1));
      if (text.empty()) break;
      refuse_unless(text.front() == '{', malformed);
      refuse_unless(open_blocks.size() <= max_nesting, "world material manifest exceeds its nesting limit");
      open_blocks.emplace_back();
      text.remove_prefix(1);
    } else if (text.front() == '}') {
      refuse_unless(open_blocks.size() > 1, malformed);
      open_blocks.pop_back();
      text.remove_prefix(1);
    } else {
      const std::size_t equals = text.find('='), end = text.find(';');
      // Without an equals sign `equals` is `npos`, which is less than no position, so this one
      // comparison also refuses "a;" and "a; b=1;".
      refuse_unless(equals < end && end != text.npos, malformed);
      const std::string_view key = trim(text.substr(0, equals));
      // A property reaches to the next semicolon. In "a=1 } [b] { c=2;" the first one is missing,
      // so the stretch runs on over the braces and is refused. A line break within the key shows a
      // line that lacks its equals sign, as in "a", then "b=1;".
      refuse_unless(!key.empty() && !has_any(key, "\n\r") && !has_any(text.substr(0, end), "[]{}"), malformed);
      // Keys are compared in small letters, as `parse_binding` reads them, so "Metallic" after
      // "metallic" is a duplicate.
      refuse_unless(open_blocks.back().insert(lower(key)).second,
                    "world material manifest contains a duplicate property");
      text.remove_prefix(end + 1);
    }
  }
  // Still more than one set means that a block was never closed.
  refuse_unless(open_blocks.size() == 1, malformed);
}

// Where a number goes and the range it must lie in, both ends included. It refers to the field
// itself, so it must not outlive the binding that is being filled.
struct Number {
  float& field;
  double low, high;
};

// As many as there are fields, between commas.
bool read_numbers(std::string_view text, std::initializer_list<Number> numbers) {
  const auto parts = split(text, ',');
  if (parts.size() != numbers.size()) return false;
  auto part = parts.begin();
  for (const Number& number : numbers) {
    const auto value = decimal_number(trim(*part++), number.low, number.high);
    if (!value) return false;
    // Fields are written as their parts pass, so a bad third number leaves the first two changed.
    // That does no harm as long as the caller drops the binding on false, as `parse_binding` does
    // by throwing.
    number.field = static_cast<float>(*value);
  }
  return true;
}

// The spelling must match exactly: for "alpha-mode", "blend" sets the field, "mask" clears it, and
// "Blend" is refused. On false the field has been cleared as well.
bool read_switch(std::string_view text, bool& field, std::string_view off = "0", std::string_view on = "1") {
  field = text == on;
  return field || text == off;
}

// An empty text is refused, so an empty entry in `maps` can only mean that the manifest names no
// picture for that channel.
bool read_picture(std::string_view text, std::string& field) {
  field = text;
  return safe_material_path(text) && has_extension(text, ".png");
}

// False means a known key with a bad value; an unknown key throws here, with its own words. The
// places in `maps` must keep the order of `channel_maps` in material-pack.cpp, or pictures end up
// in the wrong channel.
bool read_property(MaterialBinding& binding, std::string_view key, std::string_view text) {
  Material& m = binding.material;
  if (key == "base-color") return read_picture(text, binding.maps[0]);
  if (key == "normal") return read_picture(text, binding.maps[1]);
  if (key == "orm") return read_picture(text, binding.maps[2]);
  if (key == "emissive") return read_picture(text, binding.maps[3]);
  if (key == "base-color-factor")
    return read_numbers(
        text, {{m.base_color.x, 0, 1}, {m.base_color.y, 0, 1}, {m.base_color.z, 0, 1}, {m.base_color.w, 0, 1}});
  if (key == "emissive-factor")
    return read_numbers(text, {{m.emissive_color.x, 0, 64}, {m.emissive_color.y, 0, 64}, {m.emissive_color.z, 0, 64}});
  if (key == "metallic") return read_numbers(text, {{m.metallic, 0, 1}});
  if (key == "roughness") return read_numbers(text, {{m.roughness, 0, 1}});
  if (key == "normal-scale") return read_numbers(text, {{m.normal_strength, 0, 8}});
  if (key == "occlusion-strength") return read_numbers(text, {{m.occlusion_strength, 0, 1}});
  if (key == "emissive-strength") return read_numbers(text, {{m.emissive_strength, 0, 64}});
  if (key == "alpha-cutoff") return read_numbers(text, {{m.alpha_cutoff, 0, 1}});
  if (key == "world-tile-size") return read_numbers(text, {{m.repeat_length, 1, 4096}});
  if (key == "uv-transform")
    return read_numbers(text, {{m.uv_scale.x, 0.0001, 4096},
                               {m.uv_scale.y, 0.0001, 4096},
                               {m.uv_offset.x, -4096, 4096},
                               {m.uv_offset.y, -4096, 4096}});
  if (key == "alpha-mode") return read_switch(text, m.translucent, "mask", "blend");
  if (key == "unlit") return read_switch(text, m.unlit);
  if (key == "repeat") return read_switch(text, m.repeat);
  throw PackRefusal("world material manifest contains an unsupported property");
}

// Properties that are not written keep the defaults of `Material`. A block without any property is
// refused rather than read as a binding made of defaults.
MaterialBinding parse_binding(const tdf::Block& block) {
  refuse_unless(block.child_count == 0 && block.property_count > 0,
                "world material bindings require properties and no child blocks");
  MaterialBinding binding;
  for (const tdf::Property& property : properties(block)) {
    const std::string key = lower(property.key);
    if (!read_property(binding, key, property.value))
      throw PackRefusal("world material property is invalid or outside its supported range: " + key);
  }
  return binding;
}

// Expects small letters, which `key_of` provides. A texture name may hold dots but no slash. A
// terrain key is checked as a path from "maps/" on: "terrain:maps/coast.tnt" is tested as
// "maps/coast.tnt", because the colon of the prefix would be refused.
bool semantic_key(std::string_view key) {
  if (key.starts_with(texture_prefix)) {
    const std::string_view name = key.substr(texture_prefix.size());
    return name.size() <= max_name_bytes && !has_any(name, "/") && safe_material_path(name);
  }
  if (key.starts_with("terrain:maps/"))
    return key.ends_with(".tnt") && key != "terrain:maps/.tnt" && safe_material_path(key.substr(key.find(':') + 1));
  return key == "default:object" || key == "default:terrain" || key == "default:water" || key == "default:effect";
}

}  // namespace

// The manifest's block names and the lookups of `WorldMaterialPack` both pass through here, so
// "Default:Water" finds what was written as "default:water". Blanks around a key are not cut off;
// they make it invalid.
std::optional<std::string> key_of(std::string_view text) {
  if (text.size() > max_key_bytes || trim(text) != text || !printable_ascii(text)) return std::nullopt;
  std::string key = lower(text);
  if (!semantic_key(key)) return std::nullopt;
  return key;
}

MaterialManifest parse_material_manifest(std::string_view text) {
  refuse_unless(!has_null_byte(text), "world material manifest contains a null byte");
  // Must come before the parser, which accepts repeated keys: afterwards a duplicate could no
  // longer be told from a single property.
  check_unique_properties(std::string{text});
  const auto document = parse_manifest(text);
  const tdf::Block* all = sole_block(document, "world-materials");
  refuse_unless(all && all->property_count <= 2 && all->child_count <= max_bindings && is_version_1(*all),
                "world material manifest requires one bounded [world-materials] block with version=1");
  refuse_unless(has_only_keys(*all, {"version", "texture-cache-mib"}),
                "world material manifest contains an unsupported root property");

  MaterialManifest manifest;
  if (const char* written = tdf::find_value(all, "texture-cache-mib")) {
    // Text that is no whole number becomes 0, which lies below the least size, so "12x" and "32"
    // meet the same refusal. An accepted 64 becomes 64 << 20 = 67,108,864 bytes. Without the
    // property the default of `budget_bytes` stays.
    const std::uint64_t mib = whole_number<std::uint64_t>(trim(written)).value_or(0);
    refuse_unless(mib >= least_cache_mib && mib <= most_cache_mib,
                  "world material texture cache must be an integer from 64 through 512 MiB");
    manifest.budget_bytes = mib << 20;
  }
  for (const tdf::Block* block : children(*all)) {
    const auto key = key_of(block->name);
    // Block names are compared after `key_of`, so [Default:Water] beside [default:water] is a
    // duplicate. `check_unique_properties` compares property keys only, not the names of blocks.
    refuse_unless(key && !manifest.bindings.contains(*key),
                  "world material manifest has an invalid or duplicate semantic key");
    manifest.bindings[*key] = parse_binding(*block);
  }
  return manifest;
}

}  // namespace kry::render
