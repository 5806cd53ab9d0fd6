/*
 * Turns the text of a mod's manifest into resolved values and a profile, or into errors with their
 * places. resolve_profile parses the text and hands the tree to a Resolver, which gathers
 * everything in one shared map, values_. That map is filled from the registry's baselines or the
 * game's own rules, then the manifest's sections are written over it, and the player's overrides
 * come last. Reading goes on after an error, so one run can report several. Only when the error
 * list is still empty at the end are the records and digests made and a resolution handed out.
 */
#include "data/mods/mod-resolver.h"

#include <algorithm>

#include "base/ascii.h"
#include "data/mods/idle-parameters.h"
#include "data/mods/mod-sections.h"
#include "formats/documents/mod-manifest.h"

namespace zq::data::mod_profile {
namespace {

namespace zqmod = formats::zqmod;
using registry::Entry;

constexpr std::size_t longest_id = 64;
constexpr const char* idle_entry = "is known, but nothing in this program asks for it, so it changes nothing";

// Sections whose keys are entries of the registry, beside the hacks.
constexpr std::string_view entry_sections[] = {"identity", "layout", "limits", "data-keys", "strings", "media"};

bool is_entry_section(std::string_view name) {
  return std::find(std::begin(entry_sections), std::end(entry_sections), name) != std::end(entry_sections);
}

// Identifiers name folders.
bool is_safe_id(std::string_view id) {
  // Letters are compared in lower case, so capitals pass as well; digits and signs are tested on
  // the character itself.
  const bool characters = std::all_of(id.begin(), id.end(), [](char c) {
    const char letter = base::lower(c);
    return (letter >= 'a' && letter <= 'z') || (c >= '0' && c <= '9') || c == '-' || c == '_' || c == '.';
  });
  // The length is inclusive: 64 characters pass, 65 do not. Refusing a full stop at either end
  // also rules out "." and "..", which mean something else as folder names.
  return !id.empty() && id.size() <= longest_id && characters && id.front() != '.' && id.back() != '.';
}

// An empty parent gives the bare key, without a leading full stop.
std::string dotted(std::string_view parent, std::string_view key) {
  return parent.empty() ? std::string(key) : std::string(parent).append(".").append(key);
}

// Made for a single call of resolve, which moves values_ away at its end. It keeps references to
// the options and the result, so both must outlive it.
class Resolver {
 public:
  Resolver(std::string_view source, const ResolveOptions& options, ResolveResult& result)
      : source_(source), options_(options), result_(result) {}

  void resolve(const zqmod::Node& root) {
    Resolution resolution;
    values_ = make_map();
    // Must come before read_head: it assigns the whole of values_, the rules file's own id and
    // name included, and the mod's have to be written after that.
    if (!options_.game_rules.empty()) take_game_rules();
    read_head(root, resolution.profile);
    // Skipped when there are game rules, since baselines would overwrite what those rules have
    // set. Without them it follows read_head, so that the id and name stand first in the values.
    if (options_.game_rules.empty()) add_baseline();
    for (const zqmod::Node& section : root.items) read_section(section, resolution.profile);
    // Comes after the sections because an override is judged against the state that the profile
    // gives a hack.
    apply_overrides();
    // Errors of the game's own rules are in this list too, so a broken rules file also leaves the
    // mod without a resolution.
    if (!result_.errors.empty()) return;

    resolution.values = std::move(values_);
    fill_records(resolution.values, resolution.profile);
    // Taken last, so the digests cover the player's overrides as well as the manifest.
    add_digests(resolution.values, resolution.profile);
    result_.resolution = std::move(resolution);
  }

 private:
  // --- Diagnostics ---

  Diagnostic diagnostic(zqmod::TextPosition position, std::string_view key, std::string message) const {
    return {source_, position.line, position.column, std::string(key), std::move(message)};
  }
  void error(zqmod::TextPosition position, std::string_view key, std::string message) {
    result_.errors.push_back(diagnostic(position, key, std::move(message)));
  }
  void warn(zqmod::TextPosition position, std::string_view key, std::string message) {
    result_.warnings.push_back(diagnostic(position, key, std::move(message)));
  }
  void ignore_key(const zqmod::Node& node, std::string_view key) {
    // Only a warning, so a manifest with a key that this program does not know still resolves.
    warn(node.key.position, key, "is not a known key, so it changes nothing");
  }
  // A section whose lines were all taken out says nothing.
  bool expect_map(const zqmod::Node& node, std::string_view key) {
    const bool fits = node.kind == zqmod::NodeKind::mapping || node.kind == zqmod::NodeKind::null;
    if (!fits) error(node.position, key, "must hold keys and values");
    return fits;
  }

  // --- Who the mod is ---

  // Versions may be written without quotes, so numbers count as their text.
  std::string scalar_text(const zqmod::Node& parent, std::string_view name, std::string_view key) {
    // A missing key and one without a value both give an empty text and no error. The caller
    // decides whether empty will do: it does for the version, but not for the name.
    const zqmod::Node* node = zqmod::find_entry(parent, name);
    if (!node || node->kind == zqmod::NodeKind::null) return {};
    if (node->kind == zqmod::NodeKind::string || node->kind == zqmod::NodeKind::number) return node->text;
    error(node->position, key, "must be a text");
    return {};
  }

  // Gives otherwise when the key is missing. A key without a value is an error here, unlike in
  // scalar_text. What is returned beside an error does not matter for the outcome, since the error
  // prevents a resolution.
  i64 whole_number(const zqmod::Node& parent, std::string_view name, std::string_view key, i64 otherwise) {
    const zqmod::Node* node = zqmod::find_entry(parent, name);
    i64 value = otherwise;
    if (node && (node->kind != zqmod::NodeKind::number || !integer_value(node->number, value))) {
      error(node->position, key, "must be a whole number");
    }
    return value;
  }

  // Fills the profile's record and values_ with the same facts: the record is for direct use, the
  // values for the digest and the printed text.
  void read_head(const zqmod::Node& root, ModProfile& profile) {
    // Tested apart from the number, because whole_number would answer a missing key with its
    // fallback of 1 and the gap would go unnoticed.
    if (!zqmod::find_entry(root, "zqmod")) {
      error({}, "zqmod", "is missing: the first line must be zqmod: 1");
    } else if (whole_number(root, "zqmod", "zqmod", 1) != 1) {
      error(zqmod::find_entry(root, "zqmod")->position, "zqmod", "must be 1: this file was made for another program");
    }
    profile.id = scalar_text(root, "id", "id");
    profile.name = scalar_text(root, "name", "name");
    profile.version = scalar_text(root, "version", "version");
    profile.description = scalar_text(root, "description", "description");
    // Looked up again only for its position. When the id is missing altogether, the error carries
    // an empty position instead.
    const zqmod::Node* id = zqmod::find_entry(root, "id");
    if (!is_safe_id(profile.id)) {
      error(id ? id->position : zqmod::TextPosition{}, "id",
            "must be a name of 1 to 64 letters, digits, hyphens, underscores and full stops");
    }
    if (profile.name.empty()) error({}, "name", "is missing: it is what players read");
    // An author key with nothing under it passes expect_map and leaves both texts empty.
    if (const zqmod::Node* author = zqmod::find_entry(root, "author"); author && expect_map(*author, "author")) {
      profile.author = {scalar_text(*author, "name", "author.name"), scalar_text(*author, "email", "author.email")};
    }
    if (const zqmod::Node* made = zqmod::find_entry(root, "packaging"); made && expect_map(*made, "packaging")) {
      profile.packaging = {whole_number(*made, "revision", "packaging.revision", 0),
                           scalar_text(*made, "date", "packaging.date"),
                           scalar_text(*made, "packager", "packaging.packager")};
    }
    if (const zqmod::Node* needs = zqmod::find_entry(root, "requires"); needs && expect_map(*needs, "requires")) {
      check_needs(*needs);
    }

    // Written even when the texts are empty, so the members are the same in each resolution.
    add_member(values_, "id", make_string(profile.id));
    add_member(values_, "name", make_string(profile.name));
    add_member(values_, "version", make_string(profile.version));
    add_member(values_, "description", make_string(profile.description));
    Value author = make_map();
    add_member(author, "name", make_string(profile.author.name));
    add_member(author, "email", make_string(profile.author.email));
    add_member(values_, "author", std::move(author));
    Value packaging = make_map();
    add_member(packaging, "revision", make_integer(profile.packaging.revision));
    add_member(packaging, "date", make_string(profile.packaging.date));
    add_member(packaging, "packager", make_string(profile.packaging.packager));
    add_member(values_, "packaging", std::move(packaging));
  }

  void check_needs(const zqmod::Node& needs) {
    const std::string base = scalar_text(needs, "base", "requires.base");
    // Leaving the base out is allowed; only a different base is refused.
    if (!base.empty() && base != base_game_id) {
      error(zqmod::find_entry(needs, "base")->position, "requires.base",
            "asks for " + base + ", but this game is " + std::string(base_game_id));
    }
    const i64 known = registry::table().version;
    // A manifest that names no catalogue counts as asking for the known version. With version 1
    // known, catalogue 2 is refused, while 1 or less passes.
    const i64 catalogue = whole_number(needs, "catalogue", "requires.catalogue", known);
    if (catalogue > known) {
      error(zqmod::find_entry(needs, "catalogue")->position, "requires.catalogue",
            "asks for rules of a newer version of this program");
    }
  }

  // --- Sections ---

  void take_game_rules() {
    // Resolved with default options, which hold no game rules, so this goes only one level deep.
    // They hold no settings or overrides either: a parameter bound to a setting in the rules file
    // takes its default here.
    ResolveResult game = resolve_profile(options_.game_rules, "gamedata/rules.yaml", {});
    if (game.resolution) {
      values_ = std::move(game.resolution->values);
    } else {
      // Later steps such as read_limit look up the present value of an entry and use it directly,
      // so values_ needs its entries even though no resolution can follow.
      add_baseline();
    }
    result_.errors.insert(result_.errors.end(), game.errors.begin(), game.errors.end());
  }

  // What the game does without a mod, in the order of the registry.
  void add_baseline() {
    // The shape depends on the kind of entry: a hack is false, a limit is a map of its parameters,
    // and others are one plain value. So limits.effects starts as {queue: 400, reserve: 1000} and
    // media.movies.logo as 1.zrb.
    for (const Entry& entry : registry::table().entries) {
      const std::span<const registry::Parameter> parameters = registry::parameters_of(entry);
      if (entry.kind == registry::EntryKind::hack) {
        place_entry_value(values_, entry, make_boolean(false));
      } else if (entry.kind == registry::EntryKind::limit) {
        Value value = make_map();
        for (const registry::Parameter& parameter : parameters) {
          add_member(value, parameter.name, registry::literal_value(parameter.baseline));
        }
        place_entry_value(values_, entry, std::move(value));
      } else {
        place_entry_value(values_, entry, registry::literal_value(parameters[0].baseline));
      }
    }
    // Both lists are present even when empty, the same shape that read_extensions builds.
    Value extensions = make_map();
    add_member(extensions, "get", make_map());
    add_member(extensions, "set", make_map());
    add_member(values_, "script-extensions", std::move(extensions));
    add_member(values_, "fidelity", make_string(""));
  }

  void read_section(const zqmod::Node& section, ModProfile& profile) {
    constexpr std::string_view head[] = {"zqmod",       "id",       "name",   "version",
                                         "description", "requires", "author", "packaging"};
    const std::string& name = section.key.text;
    // read_head has dealt with these already; without this line they would be reported as unknown
    // keys.
    if (std::find(std::begin(head), std::end(head), name) != std::end(head)) return;
    if (name == "fidelity") {
      const Value value = value_of(section);
      // Only the type is tested here, not which word it is.
      if (value.type != ValueType::string) return error(section.position, name, "must be a word such as safe");
      add_member(values_, name, value);
      return;
    }
    if (is_entry_section(name)) {
      if (expect_map(section, name)) read_entries(section, name);
    } else if (name == "hacks") {
      if (expect_map(section, name)) read_hacks(section);
    } else if (name == "script-extensions") {
      if (expect_map(section, name)) read_extensions(section);
    } else if (name == "settings") {
      // Settings go into the profile and not into values_, so they have no part in either digest.
      if (expect_map(section, name)) read_settings(section, profile);
    } else {
      ignore_key(section, name);
    }
  }

  // Keys may be nested or joined by full stops.
  void read_entries(const zqmod::Node& node, const std::string& prefix) {
    for (const zqmod::Node& item : node.items) {
      const std::string key = dotted(prefix, item.key.text);
      // An exact match is tried before nesting. "layout: {directories: {units: x}}" and "layout:
      // {directories.units: x}" both arrive at layout.directories.units.
      if (const Entry* entry = registry::find_entry(key)) {
        if (entry->kind == registry::EntryKind::limit) {
          if (expect_map(item, key)) read_limit(*entry, item, key);
        } else {
          // The value is still read, checked and stored after this warning, so a bad value remains
          // an error.
          if (entry->idle) warn(item.key.position, key, idle_entry);
          // An entry that is not a limit has one parameter, the first. The value is placed only
          // after it has passed the check; otherwise the old one stays.
          read_value(registry::parameters_of(*entry)[0], item, key,
                     [&](Value value) { place_entry_value(values_, *entry, std::move(value)); });
        }
      } else if (item.kind == zqmod::NodeKind::mapping && begins_entry(key + ".")) {
        read_entries(item, key);
      } else {
        ignore_key(item, key);
      }
    }
  }

  static bool begins_entry(const std::string& prefix) {
    const auto& entries = registry::table().entries;
    return std::any_of(entries.begin(), entries.end(),
                       [&](const Entry& entry) { return entry.name.starts_with(prefix); });
  }

  // Starts from the values in force, which may come from the game's rules, and replaces those that
  // the manifest names. With the baselines, "limits.effects: {queue: 600}" gives queue 600 and
  // leaves reserve at 1000.
  void read_limit(const Entry& entry, const zqmod::Node& node, const std::string& key) {
    std::vector<Value> values;
    // Members are matched to parameters by position, so a limit has to be stored in the order of
    // its parameters, as add_baseline and the loop below do.
    for (const Member& usual : find_entry_value(values_, entry)->members) values.push_back(usual.value);
    read_parameters(entry, node, key, values);
    Value limit = make_map();
    const std::span<const registry::Parameter> parameters = registry::parameters_of(entry);
    for (std::size_t i = 0; i < parameters.size(); ++i) add_member(limit, parameters[i].name, std::move(values[i]));
    place_entry_value(values_, entry, std::move(limit));
  }

  // --- Hacks ---

  void read_hacks(const zqmod::Node& section) {
    for (const zqmod::Node& item : section.items) {
      const std::string key = "hacks." + item.key.text;
      // The key must be the whole name of the hack in one piece; nested names are not followed
      // here as they are in read_entries.
      const Entry* entry = registry::find_entry(item.key.text);
      if (!entry || entry->kind != registry::EntryKind::hack) {
        // An error, whereas an unknown key in other sections is only a warning: a mod that counts
        // on a missing rule does not resolve.
        error(item.key.position, key, "is not a rule that this program knows");
        continue;
      }
      // A higher count after read_hack means that it has reported something, and then its state is
      // dropped without further messages.
      const std::size_t errors = result_.errors.size();
      HackState state = read_hack(*entry, item, key);
      if (result_.errors.size() != errors) continue;
      // Switching such a hack off is accepted without a word, since only a hack that is on needs
      // carrying out.
      if (state.on && !entry->implemented) {
        if (!options_.accept_unimplemented_hacks) {
          error(item.key.position, key, "is a rule that this program does not carry out yet");
          continue;
        }
        warn(item.key.position, key, "is a rule that this program does not carry out yet, so it changes nothing");
      } else if (state.on) {
        warn_of_no_change(*entry, state, item.key.position, key);
      }
      // A hack accepted with a warning is placed as on too, so it shows in the resolved values and
      // can count in the digests.
      place_state(*entry, state);
    }
  }

  void warn_of_no_change(const Entry& entry, const HackState& state, zqmod::TextPosition position,
                         const std::string& key) {
    if (entry.idle) return warn(position, key, idle_entry);
    // A hack with acts_alone set does something even with the game's own values. One without
    // parameters compares two empty lists, which are equal, so it needs that mark to escape the
    // warning.
    if (entry.acts_alone || !same_values(state.values, literals(entry, false))) return;
    // The state equals the baselines at this point, so this asks whether true would bring other
    // values. With a baseline of 8 and an on value of 16, "units: 8" is told to write true; if
    // both were 8, only own values could help.
    const bool has_usual = !same_values(literals(entry, true), state.values);
    warn(position, key,
         std::string("is on, but with the game's own values, so it changes nothing: ") +
             (has_usual ? "write true, or values of your own" : "give it values of your own"));
  }

  // Compares canonical texts pair by pair; lists of different length are not the same.
  static bool same_values(std::span<const Value> a, std::span<const Value> b) {
    return std::ranges::equal(a, b, {}, canonical_text, canonical_text);
  }

  // True, false, the name of a preset, or the parameters that differ from the game's own.
  HackState read_hack(const Entry& entry, const zqmod::Node& node, const std::string& key) {
    // Here true takes the on values of the parameters, while false takes the baselines.
    if (node.kind == zqmod::NodeKind::boolean) return {node.boolean, literals(entry, node.boolean)};
    // Parameters and presets start from the baselines, not from what true would give. A mapping
    // that names one parameter therefore leaves the others as in the game.
    HackState state{true, literals(entry, false)};
    if (node.kind == zqmod::NodeKind::mapping) {
      read_parameters(entry, node, key, state.values);
    } else if (!take_preset(entry, node, state.values)) {
      error(node.position, key, "must be true, false or the rule's parameters" + preset_names(entry));
    }
    return state;
  }

  // Returns false for an unknown name or a node that is no text, leaving values untouched.
  // Parameters that the preset does not list keep what values held before.
  static bool take_preset(const Entry& entry, const zqmod::Node& node, std::vector<Value>& values) {
    if (node.kind != zqmod::NodeKind::string) return false;
    for (const registry::Preset& preset : registry::presets_of(entry)) {
      if (preset.name != node.text) continue;
      for (u32 i = 0; i < preset.pairs.count; ++i) {
        // The pairs of all presets lie in one table, and a preset owns a run of it: first 4 and
        // count 2 mean pairs 4 and 5. Each pair gives the place of a parameter and its literal.
        const registry::PresetPair pair = registry::table().preset_pairs[preset.pairs.first + i];
        values[pair.parameter] = registry::literal_value(pair.literal);
      }
      return true;
    }
    return false;
  }

  // Each name brings its own ", or ", so the result can be joined to the message and is empty for
  // a hack without presets.
  static std::string preset_names(const Entry& entry) {
    std::string names;
    for (const registry::Preset& preset : registry::presets_of(entry)) names.append(", or ").append(preset.name);
    return names;
  }

  // A hack that is off, or has no parameters, is stored as a plain boolean; otherwise all its
  // parameters are written out. So "true" and the same values spelled out end up alike and give
  // the same digests.
  void place_state(const Entry& entry, const HackState& state) {
    Value value = make_boolean(state.on);
    if (state.on && !state.values.empty()) {
      value = make_map();
      const std::span<const registry::Parameter> parameters = registry::parameters_of(entry);
      for (std::size_t i = 0; i < parameters.size(); ++i) add_member(value, parameters[i].name, state.values[i]);
    }
    place_entry_value(values_, entry, std::move(value));
  }

  void leave_out(const HackOverride& override) {
    // A warning without a position, since the override comes from the options and not from the
    // manifest. The profile still resolves.
    warn({}, dotted("hacks", override.name), "fits no rule of this program; the override is left out");
  }

  // What the player has switched holds over the profile, while it fits.
  void apply_overrides() {
    if (options_.overrides.empty()) return;
    // The loop further down walks the known hacks and would never meet an override whose name is
    // none of them, so those are reported first.
    for (const HackOverride& override : options_.overrides) {
      const Entry* entry = registry::find_entry(override.name);
      if (!entry || entry->kind != registry::EntryKind::hack) leave_out(override);
    }
    // Taken once, before any override is placed. Its order must be that of standard_hacks, because
    // one index serves both.
    const std::vector<HackState> states = hack_states(values_);
    for (std::size_t i = 0; i < states.size(); ++i) {
      const Entry& entry = *standard_hacks()[i];
      const HackOverride* override = find_override(options_.overrides, entry.name);
      if (!override) continue;
      if (!override_fits(entry, states[i], *override)) {
        leave_out(*override);
        continue;
      }
      HackState state = overridden_state(entry, states[i], override);
      const std::span<const registry::Parameter> parameters = registry::parameters_of(entry);
      for (std::size_t j = 0; j < parameters.size(); ++j) {
        // check_value writes its result into the slot that it would be reading from, so it is
        // given a copy.
        const Value value = state.values[j];
        registry::check_value(parameters[j].spec, value, "", state.values[j]);
      }
      place_state(entry, state);
    }
  }

  // --- Values ---

  static std::vector<Value> literals(const Entry& entry, bool on) {
    std::vector<Value> values;
    for (const registry::Parameter& parameter : registry::parameters_of(entry)) {
      values.push_back(registry::literal_value(on ? parameter.on : parameter.baseline));
    }
    return values;
  }

  // values must come in with one element for each parameter, in their order, because results are
  // stored by place. Parameters that the node does not name keep what they came with.
  void read_parameters(const Entry& entry, const zqmod::Node& node, const std::string& key,
                       std::vector<Value>& values) {
    const std::size_t errors = result_.errors.size();
    for (const zqmod::Node& item : node.items) {
      const std::string path = dotted(key, item.key.text);
      const i32 place = registry::find_parameter(entry, item.key.text);
      if (place < 0) {
        error(item.key.position, path, "is not a parameter of this rule");
        continue;
      }
      const auto i = static_cast<std::size_t>(place);
      if (is_idle(entry, registry::parameters_of(entry)[i])) warn(item.key.position, path, idle_entry);
      read_value(registry::parameters_of(entry)[i], item, path, [&](Value value) { values[i] = std::move(value); });
    }
    // After a bad parameter its slot still holds the old value, and testing constraints against
    // that could give a second, misleading error.
    if (result_.errors.size() != errors) return;
    for (const registry::Constraint& constraint : registry::constraints_of(entry)) {
      // Constraints tie parameters together, so they wait until all are read.
      // "limits.units-per-player: {min: 300}" fails because default is still 250.
      if (!registry::holds(constraint, values)) {
        error(node.position, key, "does not keep " + std::string(constraint.text));
      }
    }
  }

  template <class Keep>
  void read_value(const registry::Parameter& parameter, const zqmod::Node& node, const std::string& key, Keep keep) {
    Value value = value_of(node);
    // No parameter takes a map as its value here, so a map has to be a binding to a setting. An
    // empty result means that read_setting has already reported the error.
    if (value.type == ValueType::map) {
      std::optional<Value> bound = read_setting(parameter, node, key);
      if (!bound) return;
      value = std::move(*bound);
    }
    Value checked;
    // Bound values pass through here too, because a default written in the manifest has not been
    // checked before this point.
    if (const auto problem = registry::check_value(parameter.spec, value, key, checked)) {
      error(node.position, problem->path, problem->message);
    } else {
      keep(std::move(checked));
    }
  }

  // "{setting: Rules/WaveSize, default: 8}" follows the player's settings file, "registry" the game's own settings.
  // Nothing when it is no such thing.
  std::optional<Value> read_setting(const registry::Parameter& parameter, const zqmod::Node& node,
                                    const std::string& key) {
    const zqmod::Node* in_file = zqmod::find_entry(node, "setting");
    const zqmod::Node* name = in_file ? in_file : zqmod::find_entry(node, "registry");
    const zqmod::Node* otherwise = zqmod::find_entry(node, "default");
    // Counting the items refuses stray keys as well as both sources at once: setting with registry
    // makes 2 where 1 is expected, and with a default 3 where 2 are.
    if (!name || node.items.size() != (otherwise ? 2u : 1u)) {
      error(node.position, key, "must be a value, or a setting with its default");
      return std::nullopt;
    }
    // Without a default in the manifest, the game's own value stands in.
    const Value fallback = otherwise ? value_of(*otherwise) : registry::literal_value(parameter.baseline);
    const auto& settings = in_file ? options_.settings.file_values : options_.settings.registry_values;
    const auto found = std::find_if(settings.begin(), settings.end(), [&](const SettingValue& setting) {
      return base::same_letters(setting.name, name->text);
    });
    // A setting that the player does not have is normal and gives no message.
    if (found == settings.end()) return fallback;
    Value checked;
    const Value value = setting_value(parameter.spec.type, found->value);
    if (const auto problem = registry::check_value(parameter.spec, value, key, checked)) {
      // A bad value in the player's settings is only a warning and the fallback is used, so it
      // cannot stop the mod from resolving.
      warn(name->position, key,
           "does not take \"" + found->value + "\" from the setting " + name->text + ": it " + problem->message);
      return fallback;
    }
    return checked;
  }

  // Settings are texts; numbers may have leading zeros there, and 1 and 0 are yes and no.
  static Value setting_value(registry::SpecType type, const std::string& text) {
    // Returned before any number is tried, so a text such as 007 keeps its zeros.
    if (type == registry::SpecType::string) return make_string(text);
    zqmod::Number number;
    const bool is_number = zqmod::parse_number(text, number, true) == zqmod::NumberProblem::none;
    // Any number other than zero means yes, so 2 counts as true just like 1.
    if (type == registry::SpecType::boolean && is_number) return make_boolean(number.significand != 0);
    // What is not a number, such as true or a list, is read as a value in the usual notation.
    return is_number ? make_number(number) : parse_value(text);
  }

  // --- The rest ---

  void read_extensions(const zqmod::Node& section) {
    // Begins with two empty lists and not with what values_ holds, so a section that names only
    // get comes out with an empty set.
    Value extensions = make_map();
    add_member(extensions, "get", make_map());
    add_member(extensions, "set", make_map());
    for (const zqmod::Node& list : section.items) {
      const std::string key = "script-extensions." + list.key.text;
      if (list.key.text != "get" && list.key.text != "set") {
        ignore_key(list, key);
        continue;
      }
      if (!expect_map(list, key)) continue;
      std::vector<std::pair<i64, std::string>> kinds;
      for (const zqmod::Node& item : list.items) {
        const std::string path = dotted(key, item.key.text);
        zqmod::Number number;
        i64 code = 0;
        // The code must fit a signed number of 16 bits. Leading zeros are allowed, and
        // std::to_string below writes the code afresh, so 007 becomes 7.
        const bool fits = parse_number(item.key.text, number, true) == zqmod::NumberProblem::none &&
                          integer_value(number, code) && code >= INT16_MIN && code <= INT16_MAX;
        if (!fits || item.kind != zqmod::NodeKind::string) {
          error(item.key.position, path, "must be a number from -32768 to 32767 and the name of a value");
        } else {
          kinds.emplace_back(code, item.text);
        }
      }
      // The limit holds for get and set separately. The cut comes before sorting, so the first
      // entries in the order of the file stay, not those with the lowest codes. The message spells
      // out 32 and must change together with the constant.
      if (kinds.size() > match_rules::script_extension_limit) {
        warn(list.position, key, "holds more than 32 values; the others change nothing");
        kinds.resize(match_rules::script_extension_limit);
      }
      // Sorted by number, so the order in the file does not reach the digests: -5, 3, 10, where
      // sorting as text would put 10 before 3.
      std::sort(kinds.begin(), kinds.end());
      Value values = make_map();
      for (const auto& [code, kind] : kinds) add_member(values, std::to_string(code), make_string(kind));
      add_member(extensions, list.key.text, std::move(values));
    }
    add_member(values_, "script-extensions", std::move(extensions));
  }

  void read_settings(const zqmod::Node& section, ModProfile& profile) {
    for (const zqmod::Node& item : section.items) {
      const std::string key = "settings." + item.key.text;
      if (item.key.text != "registry-seeds") {
        ignore_key(item, key);
        continue;
      }
      if (!expect_map(item, key)) continue;
      for (const zqmod::Node& seed : item.items) {
        i64 value = 0;
        if (seed.kind == zqmod::NodeKind::string) {
          // The last member tells a number from a text: a quoted "5" is stored with false, a bare
          // 5 with true.
          profile.registry_seeds.push_back({seed.key.text, seed.text, false});
        } else if (seed.kind == zqmod::NodeKind::number && integer_value(seed.number, value)) {
          profile.registry_seeds.push_back({seed.key.text, canonical_number_text(seed.number), true});
        } else {
          error(seed.position, dotted(key, seed.key.text), "must be a whole number or a text");
        }
      }
    }
  }

  std::string source_;
  const ResolveOptions& options_;
  ResolveResult& result_;
  // Must hold every entry of the registry before sections are read, since limits and overrides
  // build on the values already there.
  Value values_;
};

}  // namespace

ResolveResult resolve_profile(std::span<const u8> text, std::string_view source, const ResolveOptions& options) {
  ResolveResult result;
  zqmod::Node root;
  zqmod::ReadError error;
  // Without a tree nothing else can be checked, so text that cannot be parsed gives this one
  // error, with its place but no key.
  if (!zqmod::read_document(text, root, error)) {
    result.errors.push_back(
        {std::string(source), error.position.line, error.position.column, {}, zqmod::rule_message(error.rule)});
    return result;
  }
  Resolver(source, options, result).resolve(root);
  return result;
}

}  // namespace zq::data::mod_profile
