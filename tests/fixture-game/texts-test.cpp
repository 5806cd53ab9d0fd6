// Whoever plays the small game in German meets no English: neither in its files nor in what the program says in it.
#include <gmock/gmock.h>

#include <cctype>
#include <fstream>
#include <regex>
#include <set>
#include <sstream>

#include "data/mission-types.h"
#include "game.h"
#include "support/catalogue.h"

namespace zq::test {
namespace {

using formats::tdf::Block;
using testing::IsEmpty;

// Reads the bytes unchanged. A file that cannot be opened gives an empty string, not an error.
std::string content_of(const std::filesystem::path& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

// Gathers the texts that have a German form, then collects those asked for that are not among
// them. The tests add words of their own to known before they ask.
struct German {
  std::set<std::string> known;
  std::vector<std::string> missing;

  explicit German(Game& game) {
    const auto table = game.document("gamedata/translate.tdf");
    // An entry whose German is empty does not count, so its text is reported like one with no
    // entry.
    for (u32 i = 0; i < table.root.child_count; ++i)
      if (!value(table.root.children[i], "German").empty()) known.insert(table.root.children[i]->name);
    for (const char* file : {"messages.tdf", "orders.tdf"}) {  // what the program says among the game's texts
      formats::tdf::OwnedDocument messages;
      EXPECT_TRUE(messages.parse(content_of(source_folder() / "engine/languages" / file))) << file;
      for (u32 i = 0; i < messages.root.child_count; ++i) known.insert(messages.root.children[i]->name);
    }
  }
  void ask(const std::string& who, const std::string& text) {
    // A text needs two letters to count as words, so numbers, signs and single letters pass: "A-1"
    // is let through, "Stop" is looked up. The lookup is exact, capitals included.
    const bool words = std::ranges::count_if(text, [](unsigned char c) { return std::isalpha(c); }) > 1;
    if (words && !known.contains(text)) missing.push_back(who + ": " + text);
  }
  void ask_each(const std::string& who, const std::string& texts) {  // parted by bars
    std::istringstream parts(texts);
    for (std::string text; std::getline(parts, text, '|');) ask(who, text);
  }
};

}  // namespace

TEST(TextsInGerman, AreThereForAllThatTheGameShows) {
  Game game;
  German german(game);
  // These read the same in German, so they need no entry.
  for (const char* same : {"OK", "CRC", "Mono", "Stereo"}) german.known.insert(same);
  for (const std::string& path : game.list("guis", ".gui")) {
    const auto panel = game.document(path);
    for (u32 i = 0; i < panel.root.child_count; ++i) {
      const Block* gadget = panel.root.children[i];
      // A gadget whose text merely repeats its filename shows no words to translate. Those with
      // neither are left out by the same test.
      if (formats::tdf::find_child(gadget, "COMMON") && value(gadget, "text") != value(gadget, "filename"))
        german.ask_each(path, value(gadget, "text"));
    }
  }
  for (const std::string& path : game.list("features", ".tdf")) {
    const auto features = game.document(path);
    for (u32 i = 0; i < features.root.child_count; ++i)
      german.ask(path, value(features.root.children[i], "description"));
  }
  for (const std::string& path : game.list("camps", ".tdf")) {
    if (path.find("useonly") != path.npos) continue;
    // A campaign is called after its file. Capitals are ignored on both sides, because the name of
    // a file need not keep those of the text.
    const std::string name = lower(std::filesystem::path(path).stem().string());
    if (std::ranges::none_of(german.known, [&](const std::string& text) { return lower(text) == name; }))
      german.missing.push_back(path);
    const auto campaign = game.document(path);
    for (u32 i = 0; i < campaign.root.child_count; ++i) {
      const Block* mission = campaign.root.children[i];
      // The same name in both languages counts as untranslated. Blocks without a mission name have
      // two empty values and are passed over.
      if (value(mission, "missionname") == value(mission, "Germanmissionname") &&
          !value(mission, "missionname").empty())
        german.missing.push_back(path + ": " + value(mission, "missionname"));
    }
  }
  // Each briefing needs a German one of the same file name; what is lacking ends up among the
  // game's faults, checked below.
  for (const std::string& path : game.list("camps/briefs", ".txt"))
    game.require("the German campaigns", "camps/briefs-german/" + std::filesystem::path(path).filename().string());
  EXPECT_THAT(german.missing, IsEmpty());
  EXPECT_THAT(game.faults, IsEmpty());
}

// What stands in a call that asks for the game's translation.
TEST(TextsInGerman, AreThereForWhatTheProgramAsksFor) {
  Game game;
  German german(game);
  german.known.insert("OK");  // is the same
  // Takes all from the opening bracket to the next semicolon, which may reach past the end of the
  // call. The loop over the brackets cuts it back.
  const std::regex call(R"re(\b(?:translate|translate_ui|dialog_translate|host_translate|lobby_translate)\(([^;]*))re");
  // joined matches the seam between two literals on neighbouring lines. With the seams taken out,
  // a long text split over lines is looked up whole, as the program asks for it.
  const std::regex text(R"re("((?:[^"\\]|\\.)*)")re"), joined(R"re("\s*\n\s*")re");
  std::size_t calls = 0;
  for (const char* folder : {"app", "sim", "ui"}) {
    for (const auto& entry : std::filesystem::recursive_directory_iterator(source_folder() / "engine/src" / folder)) {
      if (entry.path().extension() != ".cpp") continue;
      const std::string source = std::regex_replace(content_of(entry.path()), joined, "");
      for (std::sregex_iterator found(source.begin(), source.end(), call), end; found != end; ++found) {
        // Up to the bracket that ends the call.
        std::string arguments = (*found)[1];
        // Starts at one because the pattern has already taken the opening bracket. From
        // translate("Go"), f(x) the rest is "Go"), f(x), and the first closing bracket brings the
        // count to 0, so only "Go" is kept.
        int open = 1;
        for (std::size_t i = 0; i < arguments.size() && open; ++i) {
          open += arguments[i] == '(' ? 1 : arguments[i] == ')' ? -1 : 0;
          if (!open) arguments.resize(i);
        }
        // A call may hold several literals, as when it chooses between two texts, and each is
        // asked for. So calls counts texts rather than calls.
        for (std::sregex_iterator one(arguments.begin(), arguments.end(), text); one != end; ++one, ++calls)
          german.ask(entry.path().filename().string(), (*one)[1]);
      }
    }
  }
  // Without this the test would pass with nothing checked once the functions had other names.
  EXPECT_GT(calls, 35) << "the calls are named otherwise now";
  // These come from a table and not from a literal in a call, so the search above does not meet
  // them.
  for (const data::mission_types::OrderKind& kind : data::mission_types::order_kinds())
    german.ask("what units are doing", kind.words.status);
  EXPECT_THAT(german.missing, IsEmpty());
}

// The screens where players choose the game's files speak before there is a game: from the program's own catalogue.
TEST(TextsInGerman, AreThereForTheScreensOfGameFiles) {
  const data::languages::InterfaceText catalogue = program_catalogue();
  // Names and units that are the same in German. They are compared as they are spelt in the
  // source, which is why the backslash is doubled in the last.
  const std::set<std::string> same = {"ZAQMIRE", "Aa",     "Brunmark", "Brunmark 3.1c", "3.1c",   "Velmoran",
                                      "Sordane", "{n} KB", "{n} MB",   "{n} GB",        "{n} TB", "\\uFFFD"};
  // Here any literal may be a text for players, not only those in certain calls. So comments and
  // includes are taken out, and what is not meant for reading is sifted below.
  const std::regex literal(R"re("((?:[^"\\\n]|\\.)*)")re"), joined(R"re("\s*\n\s*")re"), place(R"re(\{\w+\})re"),
      no_text(R"re(//.*|#include.*)re");
  std::set<std::string> missing;
  std::size_t texts = 0;
  for (const char* folder : {"ui/game-files", "ui/folder-chooser"}) {
    for (const auto& entry : std::filesystem::directory_iterator(source_folder() / "engine/src" / folder)) {
      // Comments go first: one that stands between two halves of a text would keep them from being
      // joined.
      const std::string source =
          std::regex_replace(std::regex_replace(content_of(entry.path()), no_text, ""), joined, "");
      for (std::sregex_iterator found(source.begin(), source.end(), literal), end; found != end; ++found) {
        // Places to be filled in are removed before the letters are counted, so "{done} / {total}"
        // says nothing by itself. The lookup still uses the full text.
        const std::string text = (*found)[1], words = std::regex_replace(text, place, "");
        // Small letters and underscores alone, like "file_list", are taken for an identifier, not
        // a text. One capital or space is enough to make it a text.
        const bool name_of_place =
            std::ranges::all_of(text, [](unsigned char c) { return std::islower(c) || c == '_'; });
        const bool says_something = std::ranges::count_if(words, [](unsigned char c) { return std::isalpha(c); }) > 1;
        if (name_of_place || !says_something || same.contains(text)) continue;
        ++texts;
        if (!catalogue.find(text, "de")) missing.insert(text);
      }
    }
  }
  // Guards against folders that have moved or emptied, where nothing missing would mean nothing
  // read.
  EXPECT_GT(texts, 150u) << "the texts stand elsewhere now";
  EXPECT_THAT(missing, IsEmpty());
}

}  // namespace zq::test
