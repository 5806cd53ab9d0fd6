// Saved games, unpacked: no checksum stands between the damage and those who read them.
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "largest-allocation.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/saved-scene.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace data::persist;

struct Scene {
  Scene() {
    match->world.players[1].controller = controller::computer;
    fight_over_the_ford(match);
    EXPECT_TRUE(match.run_until([&] { return match->world.projectile_count > 0; }, 2000));
    kill_unit(*match, match.add(0, type_tank, 100, 500), sim::match_runtime::DeathKind::weapon);
    issue_ground_move(*match, match.add(0, type_tank, 100, 100), {900 << 16, 0, 100 << 16}, false);
    wait_for_a_search(match);
    bank_open_account(bank, "Summary");
    bank_set_int(bank, "maxunits", match->world.units_per_player);
    save_write_match(*match, bank);
  }

  // Loads it and plays on. A refusal is a good answer, and so is a fault of the match.
  std::string play(Bank saved) {
    try {
      save_check_match(saved);
      save_read_continuity(saved);
      MatchFixture loaded{ford_setup()};
      load_into(*loaded, saved, match->world);
      for (int tick = 0; tick < 35; ++tick) {
        ++loaded->world.game_tick;
        loaded->tick();
      }
      return loaded->fault.set ? loaded->fault.text : "";
    } catch (const std::runtime_error& refusal) {
      return refusal.what();
    }
  }

  std::vector<u8>& blob(const char* name) {
    bank_select_account(bank, "RuntimeContinuity");
    return std::ranges::find(bank.account()->blobs, name, &BankBlob::name)->bytes;
  }

  MatchFixture match{ford_setup()};
  Bank bank;
};

void put(std::vector<u8>& bytes, std::size_t place, u32 number) {
  for (std::size_t i = 0; i < 4 && place + i < bytes.size(); ++i) bytes[place + i] = static_cast<u8>(number >> 8 * i);
}

// The file as a whole, as far as it is read before a running match is left.
const FileFormat format{"SavedGame",
                        [] {
                          Scene scene;
                          std::erase_if(scene.bank.accounts,
                                        [](const auto& account) { return account.name == "Units"; });
                          return bank_write_image(scene.bank, saved_game_description, false);
                        },
                        [](std::span<const u8> file) -> std::string {
                          Bank bank;
                          try {
                            const std::string error = bank_read_image(bank, file, {});
                            if (!error.empty()) return error;
                            save_check_match(bank);
                            save_read_continuity(bank);
                            return "";
                          } catch (const std::runtime_error& refusal) {
                            return refusal.what();
                          }
                        }};

// Loading and playing take longer, so fewer places are damaged. ZQ_THOROUGH=1 takes every byte near a block's ends.
TEST(DamagedFiles, SavedGamesThatAreLoadedAndPlayed) {
  constexpr u32 wild[] = {0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0xB1E0B1E0, 0, 432, 0x00400040};
  constexpr std::size_t head = 190, tail = 60;
  const u32 one_in = std::getenv("ZQ_THOROUGH") ? 1 : 8;
  Scene scene;
  ASSERT_EQ(scene.play(scene.bank), "");
  u32 trial = 0, played = 0;
  for (BankAccount& account : scene.bank.accounts) {
    for (BankBlob& blob : account.blobs) {
      const std::vector<u8> sound = blob.bytes;
      for (std::size_t place = 0; place < sound.size(); ++place) {
        const bool in_the_middle = place >= head && place + tail < sound.size();
        if ((in_the_middle && place % (sound.size() / 16 | 1) != 0) || ++trial % one_in != 0) continue;
        put(blob.bytes, place, wild[trial % std::size(wild)]);
        largest_allocation = 0;
        played += scene.play(scene.bank).empty();
        EXPECT_LE(largest_allocation, 16u << 20) << blob.name << " at byte " << place;
        blob.bytes = sound;
      }
    }
  }
  EXPECT_GT(played, trial / one_in / 2) << "most damage does no harm, and must get as far as the match";
}

TEST(DamagedFiles, SavedGamesThatWouldCrashOrHangAreRefusedBeforeAMatchIsMade) {
  Scene scene;
  const struct {
    const char* blob;
    std::ptrdiff_t place;  // from the end when below 0
    u32 number;
  } cases[] = {{"Weapon Sweep Cursors", 6, 30},  // the second player's, among the third one's units
               {"Path Search Jobs", 169, 0x7FFFFFFF},
               {"Feature Pool", -6, 0xB1E0},  // the row of the last wreck
               {"Running Search", -10, 0x7FFFFFFF},
               {"Computer Player Runtime", 5, 9}};  // the number of types
  for (const auto& c : cases) {
    std::vector<u8>& bytes = scene.blob(c.blob);
    const std::vector<u8> sound = bytes;
    put(bytes, static_cast<std::size_t>(c.place < 0 ? std::ssize(bytes) + c.place : c.place), c.number);
    EXPECT_THROW(save_read_continuity(scene.bank), std::runtime_error) << c.blob;
    bytes = sound;
  }
}

}  // namespace
}  // namespace zq::test
