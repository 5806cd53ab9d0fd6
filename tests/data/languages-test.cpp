/*
 * Checks how languages are found by their names and how texts are chosen for the interface, for
 * units and for files. The language, the unit texts and the translation hooks are installed for
 * the whole program, so each test that sets them takes them back at its end, while the local
 * objects they refer to still exist. One test reads the catalogue files in the source folder and
 * compares each translation with its English text.
 */
#include "data/languages.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>

#include "data/legacy-defs.h"
#include "data/text-keys.h"
#include "formats/tdf.h"
#include "support/places.h"

namespace zq::data::languages {
namespace {

using ::testing::ElementsAre;

// "{n} of {total}" has {n} and {total}.
std::multiset<std::string> gaps_of(std::string_view text) {
  // A multiset ignores the order, which may differ between languages, but counts a gap that stands
  // there twice.
  std::multiset<std::string> gaps;
  // For a brace that is never closed, find gives npos, and npos + 1 wraps to 0. The length then
  // becomes huge, and substr takes the rest of the text, which won't match a proper gap.
  for (auto open = text.find('{'); open != text.npos; open = text.find('{', open + 1))
    gaps.emplace(text.substr(open, text.find('}', open) + 1 - open));
  return gaps;
}

}  // namespace

TEST(Languages, AreFoundByAllTheirNames) {
  EXPECT_EQ(find_by_tag("DE"), find_by_game_name("german"));
  EXPECT_EQ(find_by_game_name("Italiano")->tag, "it");
  // A tag has to match as a whole; "deu" isn't shortened to "de".
  EXPECT_EQ(find_by_tag("deu"), nullptr);
  EXPECT_EQ(find_by_tag(""), nullptr);
  // The first entry whose language is known wins: nl_NL is passed over, and fr-CH.UTF-8 counts as
  // fr without its region and encoding, before de gets its turn.
  EXPECT_EQ(preferred_language(std::vector<std::string>{"nl_NL", "fr-CH.UTF-8", "de"}).tag, "fr");
  EXPECT_EQ(&preferred_language(std::vector<std::string>{"nl"}), &english());
  // "system" stands for the language passed as second argument; a tag overrules it.
  EXPECT_EQ(chosen_language("system", *find_by_tag("es")).tag, "es");
  EXPECT_EQ(chosen_language("it", english()).tag, "it");
  EXPECT_THAT(data_words(*find_by_tag("de")), ElementsAre("German"));
  // A word given by the caller replaces those of the language, even if no language has it.
  EXPECT_THAT(data_words(*find_by_tag("de"), "Klingon"), ElementsAre("Klingon"));
}

TEST(Languages, InterfaceTextsFallBackToEnglish) {
  InterfaceText texts;
  std::string error;
  // The empty French text counts as absent, so the second file can still supply "Jouer". Its
  // German text comes too late, because "Spielen" is already there.
  EXPECT_TRUE(texts.add("[Play] { DE=Spielen; fr=; } [Quit] { pt_BR=Sair; }", error));
  EXPECT_TRUE(texts.add("[Play] { de=Los; fr=Jouer; }", error)) << "the first file holds";
  EXPECT_FALSE(texts.add("[Play] {", error));
  EXPECT_FALSE(error.empty());
  // One byte above the limit is enough for the file to be refused.
  EXPECT_FALSE(texts.add(std::string(InterfaceText::max_file_bytes + 1, ' '), error));
  EXPECT_EQ(error, "the catalogue file is larger than 4194304 bytes");
  set_interface_language(&texts, *find_by_tag("de"));
  EXPECT_EQ(interface_text("Play"), "Spielen");
  // Quit has only a Portuguese text, so the English key itself is shown.
  EXPECT_EQ(interface_text("Quit"), "Quit");
  set_interface_language(&texts, *find_by_tag("fr"));
  EXPECT_EQ(interface_text("Play"), "Jouer");
  set_interface_language(nullptr, english());
  EXPECT_EQ(interface_text("Play"), "Play");
}

TEST(Languages, SentencesWithGapsAreTranslated) {
  InterfaceText texts;
  std::string error;
  // The English sentence is the name of the section, so the braces in names and values must not be
  // taken for the start or end of a block.
  EXPECT_TRUE(texts.add("[{n} of {total}] { de=von {total} sind es {n}; fr={n} sur {total}; }", error)) << error;
  EXPECT_EQ(*texts.find("{n} of {total}", "de"), "von {total} sind es {n}");
  EXPECT_EQ(*texts.find("{n} of {total}", "fr"), "{n} sur {total}");
}

TEST(Languages, WhatIsTranslatedHasEveryLanguageWithTheSameGaps) {
  std::vector<std::string> wrong;
  for (const auto& file : std::filesystem::directory_iterator(test::source_folder() / "engine/languages")) {
    std::ifstream stream(file.path(), std::ios::binary);
    formats::tdf::OwnedDocument document;
    ASSERT_TRUE(document.parse(std::string{std::istreambuf_iterator<char>(stream), {}})) << file;
    for (u32 i = 0; i < document.root.child_count; ++i) {
      const formats::tdf::Block* text = document.root.children[i];
      // A text without German counts as not translated yet and is passed over. Once it has German,
      // it needs all four languages.
      if (formats::tdf::find_text(text, "de").empty()) continue;
      for (const char* tag : {"de", "fr", "es", "it"}) {
        const std::string_view words = formats::tdf::find_text(text, tag);
        // The section name is the English text, so its gaps are the measure for each translation.
        if (words.empty() || gaps_of(words) != gaps_of(text->name))
          wrong.push_back(std::string{tag} + ": " + text->name);
      }
    }
  }
  EXPECT_THAT(wrong, testing::IsEmpty());
}

TEST(Languages, UnitsAreCalledAsTheDataWordsSay) {
  UnitDef tank;
  defs::set_text(tank.unit_name, "ARMTANK");
  defs::set_text(tank.name, "Tank");
  defs::set_text(tank.description, "Rolls");
  UnitTexts texts;
  texts.add("armtank", "German", "Panzer", "");
  // The words are tried in this order: there is no French text for the tank, so the German one is
  // used. The empty German description counts as absent and leaves the one from the record.
  set_unit_texts(&texts, {"French", "German"});
  EXPECT_EQ(unit_display_name(tank), "Panzer");
  EXPECT_EQ(unit_display_description(tank), "Rolls");
  set_unit_texts(nullptr, {});
  EXPECT_EQ(unit_display_name(tank), "Tank");
}

TEST(Languages, HooksAnswerUntilTheyAreTakenBack) {
  std::string word = "German";
  // Both functions get the address of word as their context, so word has to live until the hooks
  // are taken back.
  set_translation_hooks({&word, [](void*, const char* text) -> const char* { return text[0] == 'Y' ? "Ja" : nullptr; },
                         [](void* context) { return static_cast<std::string*>(context)->c_str(); }});
  EXPECT_STREQ(installed_translation(nullptr, "Yes"), "Ja");
  EXPECT_EQ(installed_translation(nullptr, "No"), nullptr);
  // The word goes behind the last folder, whichever slash follows it. A path without a folder has
  // no place for it and gives nothing.
  EXPECT_EQ(language_folder_path("a/bitmaps\\logo.pcx"), "a/bitmaps-German\\logo.pcx");
  EXPECT_EQ(language_folder_path("logo.pcx"), std::nullopt);
  set_translation_hooks({});
  EXPECT_EQ(installed_translation(nullptr, "Yes"), nullptr);
  EXPECT_EQ(language_folder_path("a/b"), std::nullopt);
}

}  // namespace zq::data::languages
