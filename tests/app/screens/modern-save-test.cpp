// The state of modern dynamics comes back as it was written, or not at all.
#include "app/screens/saves/modern-save.h"

#include <gtest/gtest.h>

#include <functional>

#include "data/persist/bank.h"

using namespace zq;
using namespace zq::app;
using namespace zq::data::persist;

namespace {

// Six bytes, which matters below: a State Bytes of 5 contradicts them.
const std::vector<u8> state{'f', 'o', 'o', 'b', 'a', 'r'};
// The leading zeros show that the text form always fills sixteen digits.
constexpr u64 configuration = 0x00AB'CDEF'0123'4567;

Bank written() {
  Bank bank;
  EXPECT_TRUE(modern_save::write(bank, true, configuration, state));
  return bank;
}

}  // namespace

TEST(ModernSave, ComesBack) {
  Bank bank = written();
  EXPECT_EQ(bank_get_text(bank, "Configuration"), "00abcdef01234567");
  EXPECT_EQ(bank_get_text(bank, "State Digest"), "85944171f73967e8") << "the published FNV-1a of these bytes";
  // Writing gives small hex digits, but reading has to take capitals as well.
  bank_set_text(bank, "Configuration", "00ABCDEF01234567");
  const modern_save::SavedState saved = modern_save::read(bank, true);
  EXPECT_EQ(saved.status, modern_save::Status::loaded) << saved.refusal;
  EXPECT_EQ(saved.configuration, configuration);
  EXPECT_EQ(saved.state, state);
}

TEST(ModernSave, OtherGamesHaveNone) {
  Bank bank;
  EXPECT_TRUE(modern_save::write(bank, false, configuration, state));
  // Modern dynamics without any state is a failure to write, while a game without modern dynamics
  // succeeds by adding nothing. Neither may leave an account behind.
  EXPECT_FALSE(modern_save::write(bank, true, configuration, {}));
  for (const bool allowed : {false, true})
    EXPECT_EQ(modern_save::read(bank, allowed).status, modern_save::Status::absent);
  EXPECT_TRUE(bank.accounts.empty());
}

TEST(ModernSave, SaysWhatIsWrong) {
  using Damage = std::function<void(Bank&)>;
  // The helpers return closures that copy their arguments, because the damage is done later, on
  // whichever account the loop has selected by then.
  const auto number = [](const char* field, i32 value) -> Damage {
    return [=](Bank& bank) { bank_set_int(bank, field, value); };
  };
  const auto text = [](const char* field, const char* value) -> Damage {
    return [=](Bank& bank) { bank_set_text(bank, field, value); };
  };
  const char* const metadata = "Malformed modern dynamics saved-game metadata";
  const char* const dynamics = "ModernDynamics";
  const struct {
    const char* account;
    Damage damage;
    const char* refusal;
  } cases[] = {
      {"Summary", number("Dynamics Mode", 2), "Unsupported saved dynamics mode"},
      {"Summary", text("Dynamics Mode", "1"), "Unsupported saved dynamics mode"},
      {"Summary", number("Dynamics Mode", 0), "The saved dynamics mode disagrees with its state section"},
      {"Summary", [](Bank& bank) { bank.accounts.pop_back(); },
       "The saved game is missing its modern dynamics state section"},
      {dynamics, number("Version", 2), "Unsupported modern dynamics saved-game version"},
      {dynamics, number("Mode", 0), "Unsupported saved dynamics mode"},
      {dynamics, text("Configuration", "0abcdef01234567"), metadata},
      {dynamics, text("Configuration", "-0abcdef01234567"), metadata},
      {dynamics, text("State Digest", "85944171f73967eg"), metadata},
      {dynamics, [](Bank& bank) { bank.account()->blobs[0].bytes.clear(); },
       "The saved game has no modern dynamics state"},
      {dynamics, number("State Bytes", 5), "Malformed modern dynamics saved-game state size"},
      {dynamics, [](Bank& bank) { bank.account()->blobs[0].bytes[3] ^= 1; },
       "The saved modern dynamics state is truncated or damaged"},
  };
  for (const auto& [account, damage, refusal] : cases) {
    // A fresh bank for each row keeps one damage from hiding the next.
    Bank bank = written();
    // Must come before the damage, since the setters and account() work on the selected account.
    ASSERT_TRUE(bank_select_account(bank, account));
    damage(bank);
    const modern_save::SavedState saved = modern_save::read(bank, true);
    EXPECT_EQ(saved.refusal, refusal);
    EXPECT_EQ(saved.status, modern_save::Status::refused) << refusal;
  }
}
