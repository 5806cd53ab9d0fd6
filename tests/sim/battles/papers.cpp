// Papers: what is read before a match, written while it goes on, and kept of it.
#include <algorithm>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/scenario/scenario.h"
#include "sim/small-game.h"
#include "support/places.h"

namespace zq::test {
namespace {

// Each byte becomes a note of its own. The cast to u8 keeps chars above 127 from being noted as
// negative numbers where char is signed.
void note_bytes(Field& f, const auto& bytes) {
  for (const auto byte : bytes) f.note({static_cast<u8>(byte)});
}

// --- Kinds of unit ---

struct Reader final : sim::unit_spawn::AssetReader {
  // Files come from the small game's store; one that is not there gives an empty optional rather
  // than an empty file.
  std::optional<std::vector<u8>> read(std::string_view path) override {
    auto file = small_game().store.try_read(std::string(path));
    if (!file) return {};
    return std::move(file->bytes);
  }
};

// Loads each kind of the field's setup anew, with bindings made up here, and notes what came of
// it. Refusals and script failures are noted too, so a kind that does not load still leaves its
// mark.
void read_types(Field& f) {
  namespace unit_spawn = sim::unit_spawn;
  Reader reader;
  // Kinds are counted from 1, so an empty name fills place 0 and keeps each name at the index of
  // its kind.
  std::vector<std::string> names{""};
  const auto& kinds = f.fixture->setup.kinds;
  for (std::size_t i = 1; i < kinds.size(); ++i) {
    // The bindings vary with i so that the kinds differ: weapon_bits runs through 0 to 7 and
    // starts again, so kind 9 gets 1. The footprint packs 2 into the low half and 3 into the high
    // half of one word.
    const unit_spawn::RuntimeBindings bindings{.weapon_bits = static_cast<u8>(i % 8),
                                               .weapons_resolved = true,
                                               .spawnable = true,
                                               .unit_limit = -1,
                                               .default_mission = static_cast<u8>(i),
                                               .footprint = 2 | 3 << 16,
                                               .footprint_resolved = true};
    const unit_spawn::LoadedType loaded = load_runtime_type(kinds[i].definition, bindings, reader);
    UnitDef def;
    unit_spawn::load_unit_def(loaded.type, def);
    // The name goes into the list before find_type_index looks for it below.
    names.push_back(loaded.name);
    f.note({def.max_damage, def.heal_time, def.waterline, def.default_mission, def.unit_flags, def.ability_flags,
            def.footprint_x, def.footprint_z, def.unit_limit, def.build_angle, def.gui_page_count, def.bmcode,
            loaded.script ? static_cast<i64>(loaded.script->identity) : 0, static_cast<i64>(loaded.refusal.size()),
            loaded.script_failure.has_value(), unit_spawn::find_type_index(names, loaded.name)});
    note_bytes(f, loaded.model_path + loaded.script_path);
  }
}

// --- The trace ---

const TemporaryFolder& folder() {
  // Made at the first call and kept until the program ends, so the recorder and note_trace mean
  // the same files.
  static const TemporaryFolder made;
  return made;
}

void note_trace(Field& f) {
  // The trace is ended before its files are opened, so that they are read when nothing more is
  // being written to them.
  f.match.trace.reset();
  for (const char* const name : {"digests", "units"}) {
    std::ifstream file(folder() / name, std::ios::binary);
    const std::string bytes{std::istreambuf_iterator<char>(file), {}};
    // The size goes ahead of the bytes and so marks where one file ends and the next begins in the
    // notes.
    f.note({static_cast<i64>(bytes.size())});
    note_bytes(f, bytes);
  }
}

}  // namespace

// The kinds are read and the units placed at tick 0, and the trace runs from tick 10 to tick 50.
// As a fight is called before the match takes its step, the trace covers the forty steps of ticks
// 10 to 49.
void keep_papers(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    read_types(f);
    const u16 car = f.add(0, "ARMFAV", 700, 700), builder = f.add(1, "CORCK", 900, 700);
    issue_patrol(match, car, f.at(900, 760), false);
    issue_mobile_build(match, builder, f.type("CORSOLAR"), f.at(960, 760), false, 0);
    f.add(0, "FXASILO", 600, 900), f.add(1, "FXCTOWR", 860, 860);
  }
  if (tick == 10) {
    EXPECT_TRUE(record_trace(match, folder() / "digests", folder() / "units"));
  }
  if (tick == 50) note_trace(f);
}

// Written and read again.
void keep_goals(Field& f) {
  namespace scenario = sim::scenario;
  auto& goals = f.match.contest->scenario;
  data::persist::Bank bank;
  EXPECT_TRUE(save_conditions(goals, bank, scenario::GameKind::campaign));
  // The image itself is noted, so a change in how goals are written shows even if they can still
  // be read back.
  note_bytes(f, bank_write_image(bank, "goals", false));
  scenario::Controller again = goals;
  // Goes through victory and defeat alike and passes over empty places, so act can count on a
  // condition being there.
  const auto each = [&](const auto& act) {
    for (auto* const conditions : {&again.victory, &again.defeat}) {
      for (auto& one : *conditions) {
        if (one) act(*one);
      }
    }
  };
  // Everything but the kind falls back to its default. What is noted after loading therefore comes
  // from the bank and is not left over from the copy.
  each([](scenario::Condition& one) { one = {.kind = one.kind}; });
  EXPECT_TRUE(load_conditions(again, bank, scenario::GameKind::campaign));
  each([&](const scenario::Condition& one) {
    f.note({one.satisfied, one.celebrated, one.num_units, one.num_left_to_kill, one.point_x, one.point_y, one.point_z});
  });
}

}  // namespace zq::test
