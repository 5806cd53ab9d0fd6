// Every text of the small game's panels has room in its place, in each of its languages.
#include <gmock/gmock.h>

#include <map>
#include <set>
#include <sstream>

#include "formats/decoded.h"
#include "game.h"
#include "present/text/game-text.h"
#include "support/catalogue.h"
#include "ui/campaign/briefing-text.h"
#include "ui/engine-settings/drawing/dialog-layout.h"
#include "ui/engine-settings/settings-dialog.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::test {
namespace {

using formats::tdf::Block;
using ui::frontend_renderer::measure_fnt_game_text;

formats::fnt::Font font_of(const Game& game, std::string_view path) {
  return ui::decoded::require(formats::fnt::load_gaf(game.store(), path), path);
}

// Text that does not begin with a number gives 0.
int number(const Block* block, const char* key) { return std::atoi(value(block, key).c_str()); }

// The lines of a label, broken where it is too narrow for them.
int lines_of(const formats::fnt::Font& font, const std::string& text, int width) {
  std::istringstream words(text);
  // Starts at one, so an empty text still takes a line.
  int lines = 1;
  std::string line;
  for (std::string word; words >> word;) {
    const std::string longer = line.empty() ? word : line + " " + word;
    if (measure_fnt_game_text({font, longer}) <= width) {
      line = longer;
      continue;
    }
    // A word too wide for a line of its own cannot be broken. The 1000 is no real count: it makes
    // the text too high for its label, so the caller reports it.
    if (measure_fnt_game_text({font, word}) > width) return 1000;
    line = word, ++lines;
  }
  return lines;
}

}  // namespace

TEST(TextPlaces, AreWideEnoughInEveryLanguage) {
  Game game;
  const formats::fnt::Font of_buttons = font_of(game, ui::frontend_renderer::default_gui_font),
                           of_labels = font_of(game, ui::frontend_renderer::label_gui_font);
  const auto table = game.document("gamedata/translate.tdf");
  // Points into the tree that table owns, so table has to stay for as long as this is used.
  std::map<std::string, const Block*> words;  // capitals count
  for (u32 i = 0; i < table.root.child_count; ++i) words[table.root.children[i]->name] = table.root.children[i];
  // Kept free on both sides of a button: one 80 wide has 74 for its text.
  constexpr int frame = 3;
  std::set<std::string> cramped;
  for (const std::string& path : game.list("guis", ".gui")) {
    const auto panel = game.document(path);
    for (u32 i = 0; i < panel.root.child_count; ++i) {
      const Block* gadget = panel.root.children[i];
      const Block* common = formats::tdf::find_child(gadget, "COMMON");
      // A gadget without a COMMON block gets -1, which is neither kind, and is left out below.
      const int kind = common ? number(common, "id") : -1, width = common ? number(common, "width") : 0;
      constexpr int button = 1, label = 5;
      if (kind != button && kind != label) continue;
      std::istringstream parts(value(gadget, "text"));
      // The parts between bars are measured one by one, as a button shows a single one of them at
      // a time.
      for (std::string text; std::getline(parts, text, '|');) {
        for (const char* language : {"English", "German", "French", "Spanish", "Italian"}) {
          std::string shown = words.contains(text) ? value(words[text], language) : "";
          // A text without a translation appears as it stands in the panel, so that is what has to
          // fit.
          if (shown.empty()) shown = text;
          const bool fits = kind == button
                                ? measure_fnt_game_text({of_buttons, shown}) <= width - 2 * frame
                                : lines_of(of_labels, shown, width) * (formats::fnt::line_height(of_labels) + 2) <=
                                      std::max(number(common, "height"), int{formats::fnt::line_height(of_labels)}) + 2;
          if (!fits)
            cramped.insert(std::string(language) + ": " + shown + " in " + path + ", " + value(common, "name"));
        }
      }
    }
  }
  EXPECT_THAT(cramped, testing::IsEmpty());
}

// However many rows a page has, and whichever letters.
TEST(TextPlaces, OfBriefingsAreNoEmptyPages) {
  using namespace ui::campaign;
  Game game;
  std::set<std::string> empty;
  for (const char* folder : {"camps/briefs", "camps/briefs-german"}) {
    for (const std::string& path : game.list(folder, ".txt")) {
      // Each letter counts as 1 wide, so the lines hold up to 60 characters and no font is needed.
      const auto lines = lay_out_briefing(game.text(path), 60, [](std::string_view part) { return i32(part.size()); });
      // An empty page depends on how the lines fall, so ten page heights are tried for the same
      // text.
      for (std::size_t rows = 10; rows < 20; ++rows) {
        BriefingPager pager{lines, rows, 0};
        while (pager.more() == MoreLabel::more) pager.next_page();
        // Looks at the last page, where the pager has stopped. A page with no lines at all counts
        // as empty too.
        if (std::ranges::all_of(pager.shown(), &std::string::empty, &BriefingLine::text)) empty.insert(path);
      }
    }
  }
  EXPECT_THAT(empty, testing::IsEmpty());
}

// The program's own settings, written with the small game's fonts.
TEST(TextPlaces, OfTheSettingsAreWideEnough) {
  using namespace ui::engine_settings;
  Game game;
  const DialogFonts fonts = load_dialog_fonts(game.store());
  const data::languages::InterfaceText catalogue = program_catalogue();
  std::set<std::string> cramped;
  for (const char* tag : {"en", "de"}) {
    data::languages::set_interface_language(&catalogue, *data::languages::find_by_tag(tag));
    for (u8 page = 0; page < page_count; ++page) {
      SettingsDialog dialog{Page{page}, {}, {}, {}, {true, true, true}};
      // scroll refers to the dialog's own position, so each turn of the loop moves the page on and
      // dialog_layout shows the parts further down.
      for (i32& scroll = dialog.page_scroll[page]; scroll < 600; scroll += 100) {
        for (const LayoutPart& part : dialog_layout(dialog, &fonts)) {
          // Parts that belong to a control need 2 more for its frame; plain text may fill its
          // whole width.
          const i32 frames = part.control >= 0 ? 2 : 0;
          if (dialog_text_width(fonts, part.font, part.text) + frames > part.rect.width) cramped.insert(part.text);
        }
      }
    }
  }
  // The language is set for the whole program, while catalogue goes with this test. Left as it
  // was, later tests would use a catalogue that is gone.
  data::languages::set_interface_language(nullptr, data::languages::english());
  EXPECT_THAT(cramped, testing::IsEmpty());
}

}  // namespace zq::test
