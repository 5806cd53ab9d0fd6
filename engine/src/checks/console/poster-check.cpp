// The check of posters, screenshots and films, by the files that they leave.
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "app/drawing/output/captures/captures.h"
#include "app/drawing/output/captures/poster.h"
#include "app/drawing/scene/match-models.h"
#include "app/files/user-folder/player-folder.h"
#include "base/measures.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "platform/storage/files.h"
#include "view/messages.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

// Runs the poster, screenshot and film captures and judges them by the files they leave. File
// reads one of these whole, and PosterCheck compares its header, colours and rows with the world
// and with views that it draws again itself. The file names carry running numbers, so the order
// counts: the posters folder is emptied first, then come the posters, the frames and the deep
// folder. At the end the former output folder is set again and the files are removed.
constexpr std::size_t first_row = 1078;  // where it begins in a poster's file

struct File {
  std::vector<u8> bytes;

  // A file that cannot be opened gives empty bytes instead of an error, so the checks of size also
  // show whether it is there.
  explicit File(const fs::path& path) {
    std::ifstream in{path, std::ios::binary};
    bytes.assign(std::istreambuf_iterator<char>{in}, {});
  }
  // Copies the bytes as they stand, which suits the little-endian fields of BMP and PCX on a
  // little-endian machine. A number that would run past the end reads as 0.
  template <class Number = i32>
  i32 at(std::size_t offset) const {
    Number number = 0;
    if (offset + sizeof number <= bytes.size()) std::memcpy(&number, &bytes[offset], sizeof number);
    return number;
  }
};

struct PosterCheck : ConsoleDriver {
  explicit PosterCheck(Runtime& program) : ConsoleDriver(program, "console poster check") {}

  fs::path place(const std::string& name) const {
    return game_file_path(runtime, name, ui::frontend::SavePathUse::writing);
  }

  // Captures twice within one game tick, and the second call must add no file. The film is still
  // set afterwards, so the caller has to clear console.film.
  void film_one_tick(const std::string& folder) const {
    fs::create_directories(place(folder));
    console.film = {true, folder, static_cast<u32>(world.game_tick)};
    const i32 rate = std::exchange(preferences.movie_output_rate, 10);
    capture_film_frame(runtime);
    capture_film_frame(runtime);
    preferences.movie_output_rate = rate;
  }

  void check_header(const File& poster, i32 width, i32 height) const {
    // Rows of a BMP are padded to a multiple of four bytes: a width of 1022 takes 1024 per row.
    require(poster.bytes.size() == first_row + static_cast<std::size_t>(((width + 3) & ~3) * height),
            "BIGSHOT0001.bmp is missing or not one byte per map pixel");
    require(poster.bytes[0] == 'B' && poster.bytes[1] == 'M' && poster.at(10) == first_row && poster.at(18) == width &&
                poster.at(22) == height && poster.at<u16>(28) == 8,
            "BIGSHOT0001.bmp does not have an 8-bit header of the map's size");
    std::size_t at = 54;
    // An entry is stored as blue, green, red and a zero, which reads as one number with red in the
    // third byte. From byte 54, 256 entries of four bytes end at 1078, which is first_row.
    for (const PaletteEntry& colour : match_models(runtime).palette) {
      require(poster.at(at) == (colour.red << 16 | colour.green << 8 | colour.blue),
              "the colour table is not the match palette");
      at += 4;
    }
  }

  void check_strips(const File& poster, i32 width, i32 height) const {
    // A BMP with a positive height keeps its bottom row first, so row 0 of the map is the last one
    // in the file.
    const auto row_of = [&](i32 row) {
      return poster.bytes.begin() + first_row + (height - 1 - row) * ((width + 3) & ~3);
    };
    PosterScene scene{runtime};
    const i32 columns = std::min(plot_size * view.camera.columns, width), strip = plot_size * view.camera.rows - 1;
    require(height > 2 * strip, "the map is not three strips high");
    // Compares one strip with a fresh view drawn from map row top. If a view is 480 rows high,
    // strip is 479 and 478 rows are compared. The second view starts at map row 478, but its row 1
    // stands at image row 478, hence the skipped row.
    const auto shows = [&](i32 top, i32 skipped) {
      const PosterScene::View view = scene.draw({0, top});
      for (i32 row = 0; row < strip - 1; ++row) {
        const auto seen = view.pixels.begin() + (row + skipped) * view.size.width;
        if (!std::equal(seen, seen + columns, row_of(top + row))) return false;
      }
      return true;
    };
    require(shows(0, 0), "the first strip is not the view at the map's corner");
    require(shows(strip - 1, 1), "the second strip is not one row higher than its map rows");
    require(std::count(row_of(height - 1), row_of(height - 1) + width, 0) == width,
            "the image's bottom row was written");
  }

  void check_posters() const {
    const auto view_state = [this] {
      // The fog_valid bit is masked out, so the command may change it; everything else here must
      // come back exactly.
      return std::tuple{match_camera(runtime).position, world.sight_rules & ~sight_flag::fog_valid, world.game_options,
                        view.line_capacity};
    };
    const auto before = view_state();
    enter("+MakePoster all");
    require(view_state() == before, "the camera, sight rules, clock or message log were not put back");
    const File whole{place("posters\\screenshots\\BIGSHOT0001.bmp")};
    check_header(whole, world.scroll_width, world.scroll_height);
    check_strips(whole, world.scroll_width, world.scroll_height);

    enter("+MakePoster 10 10");
    const File small{place("posters\\screenshots\\BIGSHOT0002.bmp")};
    require(small.bytes.size() > first_row && small.at(18) == plot_size * view.camera.columns &&
                small.at(22) == plot_size * view.camera.rows,
            "MakePoster 10 10 did not write BIGSHOT0002.bmp one view in size");
  }

  void check_frames() const {
    capture_screenshot(runtime);
    capture_screenshot(runtime);
    const File shot{place("posters\\screenshots\\SHOT0002.pcx")};
    // A PCX header takes 128 bytes and begins with 10, then the version. It holds the last column
    // and row at 8 and 10, not the size, so 639 there means a width of 640.
    require(fs::exists(place("posters\\screenshots\\SHOT0001.pcx")) && shot.bytes.size() > 128 && shot.bytes[0] == 10 &&
                shot.bytes[1] == 5 && shot.at<u16>(8) + 1 == runtime.layout.canvas_width &&
                shot.at<u16>(10) + 1 == runtime.layout.canvas_height,
            "Ctrl+F9 did not write SHOT0001.pcx and SHOT0002.pcx of the frame");

    film_one_tick("posters\\MOVIE001");
    const u32 next_tick = std::exchange(console.film, {}).next_tick;
    require(fs::exists(place("posters\\MOVIE001\\FRAM0001.pcx")) &&
                !fs::exists(place("posters\\MOVIE001\\FRAM0002.pcx")) &&
                next_tick == static_cast<u32>(world.game_tick) + 3,
            "the film did not write FRAM0001.pcx once and wait three ticks");
  }

  std::string check_long_output_directory() const {
    // Grows by 61 characters a step until it passes 295: 7 + 5 * 61 = 312.
    std::string deep = "posters";
    while (deep.size() <= 295) deep += '\\' + std::string(60, 'p');
    // This is the longest path of the three files written below, so it is enough to measure this
    // one.
    const fs::path poster = place(deep + "\\screenshots\\BIGSHOT0001.bmp");
    if (poster.native().size() > platform::longest_path()) {
      return "; the system opens no path long enough for the deep folder";
    }
    // Stays set when this method returns; check_console_poster_command puts the usual folder back.
    preferences.image_output_directory = deep;
    capture_screenshot(runtime);
    enter("+MakePoster 10 10");
    film_one_tick(deep + "\\MOVIE001");
    console.film = {};
    require(fs::is_regular_file(poster) && fs::is_regular_file(place(deep + "\\screenshots\\SHOT0001.pcx")) &&
                fs::is_regular_file(place(deep + "\\MOVIE001\\FRAM0001.pcx")),
            "Ctrl+F9, MakePoster and the film did not write SHOT0001.pcx, BIGSHOT0001.bmp and FRAM0001.pcx into a "
            "folder ",
            deep.size(), " characters long");
    return joined(
        "; and into a folder ", deep.size(),
        " characters long, too long for Game.output_directory, SHOT0001.pcx, BIGSHOT0001.bmp and FRAM0001.pcx");
  }
};

}  // namespace

void check_console_poster_command(Runtime& runtime) {
  const PosterCheck check{runtime};
  const std::string usual = check.preferences.image_output_directory;
  std::error_code ignored;
  // Files from an earlier run would shift the numbers and could pass for new ones. The error code
  // keeps a failed removal from throwing.
  fs::remove_all(check.place("posters"), ignored);
  check.enter("+Film posters");
  check.check_posters();
  check.check_frames();
  const std::string deep = check.check_long_output_directory();

  const ui::console::ConsoleHost& host = check.console.host;  // the folder was saved, so this is too
  host.set_output_directory(host.user, usual);
  host.options_changed(host.user);
  sim::messages::clear_messages(check.view);
  fs::remove_all(check.place("posters"), ignored);
  check.tell(
      "MakePoster writes the map as BIGSHOTnnnn.bmp strip by strip, each later strip a row higher and the bottom row "
      "black, and puts the view back; Ctrl+F9 writes SHOT0001/0002.pcx and the film FRAM0001.pcx",
      deep);
}

}  // namespace zq::app
