/*
 * Runs every char value through the three character tests and compares what each accepts.
 */
#include "base/ascii.h"

#include <gtest/gtest.h>

TEST(Ascii, EveryCharacterIsOfOneKind) {
  std::string letters, digits, blanks;
  // An int counter can reach 128 and end the loop, and negative chars are covered too.
  for (int byte = -128; byte < 128; ++byte) {
    const char c = static_cast<char>(byte);
    if (zq::base::is_letter(c)) letters += c;
    if (zq::base::is_digit(c)) digits += c;
    if (zq::base::is_blank(c)) blanks += c;
  }
  EXPECT_EQ(letters, "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz");
  EXPECT_EQ(digits, "0123456789");
  EXPECT_EQ(blanks, "\t\n\v\f\r ");
}
