/*
 * Checks the saved-game bank from its fields in memory through its byte image to files on disk.
 * Setters and blob calls work on the account opened last, so the order of calls decides where a
 * value lands. The image and file tests share one sample bank, write it out and look at what
 * reading gives back. Both readers answer with an empty string on success and with a message
 * otherwise.
 */
#include "data/persist/bank.h"

#include <gmock/gmock.h>

#include <fstream>

#include "data/persist/bank-image.h"
#include "support/places.h"

namespace zq::data::persist {
namespace {

std::vector<u8> bytes_of(std::string_view text) { return {text.begin(), text.end()}; }

// Each value covers a case: a negative number, a fraction binary cannot hold exactly, an account
// with nothing in it, and a long run of equal bytes that packs well. The number 3 and the name "3"
// must stay two separate blobs.
Bank sample() {
  Bank bank;
  bank_open_account(bank, "Summary");
  bank_set_text(bank, "Map", "knoll");
  bank_set_int(bank, "Players", -2);
  bank_set_real(bank, "Ratio", 0.1);
  bank_open_account(bank, "Empty");
  bank_open_account(bank, "Units");
  bank_put_blob(bank, 3, std::vector<u8>(5000, 7));
  bank_put_blob(bank, "3", bytes_of("named"));
  return bank;
}

}  // namespace

TEST(Bank, NamesAreFoundInAnyCaseAndOnlyAsTheirOwnKind) {
  Bank bank;
  EXPECT_FALSE(bank_set_int(bank, "x", 1)) << "no account is selected";
  EXPECT_FALSE(bank_open_account(bank, "UNITS")) << "it is new";
  bank_set_int(bank, "Count", 5);
  // Opening answers true only for an account that already existed. The first spelling is kept,
  // which is why the name checked below is still "UNITS".
  EXPECT_TRUE(bank_open_account(bank, "Units"));
  EXPECT_EQ(bank_get_int(bank, "COUNT", 0), 5);
  EXPECT_EQ(bank_get_real(bank, "Count", 2.5), 2.5);
  // Setting a text under the same name replaces the number instead of adding a second field.
  // Asking for an int then gives the fallback, 7.
  bank_set_text(bank, "count", "five");
  EXPECT_EQ(bank_get_int(bank, "Count", 7), 7);
  EXPECT_EQ(bank.accounts[0].name, "UNITS");
  EXPECT_EQ(bank.accounts[0].fields.size(), 1u);
}

// The cursor stands at 6 after the first write. Going back to 4 and writing three bytes replaces
// "ef" and adds one more, so the blob is "abcdXYZ", 7 bytes long, with the cursor at 7. Opening it
// again does not rewind, hence the read of 0 bytes before the seek.
TEST(Bank, BlobsAreReadAndWrittenAtTheirCursor) {
  Bank bank;
  bank_open_account(bank, "a");
  EXPECT_FALSE(bank_open_blob_id(bank, 3));
  bank_blob_write(bank, bytes_of("abcdef"));
  bank_blob_seek(bank, 4);
  bank_blob_write(bank, bytes_of("XYZ"));
  std::vector<u8> read(10);
  EXPECT_TRUE(bank_open_blob_id(bank, 3));
  EXPECT_EQ(bank_blob_read(bank, read), 0u) << "the cursor stays at the end";
  bank_blob_seek(bank, 0);
  EXPECT_EQ(bank_blob_read(bank, read), 7u);
  EXPECT_EQ(std::string(read.begin(), read.begin() + 7), "abcdXYZ");
  EXPECT_FALSE(bank_open_blob_name(bank, "3")) << "a number is no name";
}

TEST(Bank, AnImageBringsEverythingBack) {
  const Bank bank = sample();
  for (const bool pack : {false, true}) {
    const std::vector<u8> image = bank_write_image(bank, "Brunmark 3.0", pack);
    // The blob of 5000 equal bytes alone keeps the plain image above 1000 bytes; packed, the image
    // must fall below that.
    EXPECT_EQ(image.size() < 1000, pack);
    Bank read;
    ASSERT_EQ(bank_read_image(read, image, {"BRUNMARK 3.0", {}}), "");
    EXPECT_EQ(read.accounts.size(), 2u) << "what is empty is left out";
    ASSERT_TRUE(bank_select_account(read, "Summary"));
    EXPECT_EQ(bank_get_text(read, "Map"), "knoll");
    EXPECT_EQ(bank_get_int(read, "Players", 0), -2);
    EXPECT_EQ(bank_get_real(read, "Ratio", 0), 0.1);
    ASSERT_TRUE(bank_select_account(read, "Units"));
    EXPECT_EQ(bank_find_blob(read, 3)->size(), 5000u);
    EXPECT_THAT(*bank_find_blob(read, "3"), testing::ElementsAreArray(bytes_of("named")));

    // Reading into a bank that is already filled replaces its contents: two accounts before, only
    // the one asked for after. Account names match in any case here too.
    ASSERT_EQ(bank_read_image(read, image, {{}, "summary"}), "");
    EXPECT_EQ(read.accounts.size(), 1u);
  }
}

// Whatever becomes of a file, reading it ends with an answer.
TEST(Bank, DamagedImagesAreRefused) {
  const std::vector<u8> image = bank_write_image(sample(), "Brunmark 3.0", false);
  Bank bank;
  EXPECT_EQ(bank_read_image(bank, image, {"another game", {}}), "the bank's description does not match");
  EXPECT_EQ(bank_read_image(bank, bytes_of("HAPIBANK"), {}), "not a saved-game bank");
  const struct {
    std::size_t place;
    u8 value;
    const char* answer;
  } cases[] = {{20, 2, "not a saved-game bank"},
               {14, 255, "bank layout runs past the end of the file"},
               {34, 255, "bank account record runs past the end of the file"},
               {34 + 8, 255, "bank account \"Summary\" has a malformed entry table"}};
  for (const auto& c : cases) {
    std::vector<u8> damaged = image;
    damaged[c.place] = c.value;
    // This case needs three bytes in a row set to 255, while the others change just one.
    if (c.place == 34) damaged[35] = damaged[36] = 255;
    EXPECT_EQ(bank_read_image(bank, damaged, {}), c.answer) << c.place;
  }
  // Inverts each byte in turn, then cuts the image at each length from 0 to one byte short. The
  // answers are not compared, since the point is that every call returns.
  for (std::size_t place = 0; place < image.size(); ++place) {
    std::vector<u8> damaged = image;
    damaged[place] ^= 0xFF;
    bank_read_image(bank, damaged, {});
    bank_read_image(bank, std::span{image}.first(place), {});
  }
}

TEST(Bank, FilesAreReplacedWhole) {
  test::TemporaryFolder folder;
  ASSERT_TRUE(bank_write_file(sample(), folder / "a.sav", "Brunmark 3.0"));
  Bank bank;
  EXPECT_EQ(bank_read_file(bank, folder / "a.sav", {}), "");
  EXPECT_EQ(bank.accounts.size(), 2u);
  EXPECT_EQ(bank_read_file(bank, folder / "none.sav", {}), "cannot read " + (folder / "none.sav").string());
  // A refused save must leave the earlier file in place, which the next read confirms.
  EXPECT_FALSE(bank_write_file(Bank{}, folder / "a.sav", "")) << "there is nothing to save";
  EXPECT_EQ(bank_read_file(bank, folder / "a.sav", {}), "");
}

TEST(Bank, TheAuditNamesEverything) {
  const test::TemporaryFolder folder;
  // The last argument asks for the audit, written beside the bank with the ending cpa. Its size
  // must match the formatted text exactly, carriage returns included.
  ASSERT_TRUE(bank_write_file(sample(), folder / "a.sav", "", true));
  EXPECT_EQ(file_size(folder / "a.cpa"), bank_format_audit(sample()).size());
  EXPECT_THAT(bank_format_audit(sample()),
              testing::AllOf(testing::HasSubstr("   \"Players\" is a whole number: -2 (0xfffffffe)\r\n"),
                             testing::HasSubstr("   Data block #3 holds 5000 bytes\r\n"),
                             testing::HasSubstr("   Data block \"3\" holds 5 bytes\r\n"),
                             testing::EndsWith("(end of listing)\r\n")));
}

}  // namespace zq::data::persist
