// kry-importer: brings the player's own game files into a managed folder.
#include <iostream>
#include <stdexcept>

#include "content/installed-content.h"
#include "importer/game-program.h"
#include "importer/window.h"
#include "platform/forms/loop.h"

namespace {

namespace forms = zq::platform::forms;
using namespace kry::importer;

constexpr const char* usage =
    "Usage: kry-importer\n"
    "Opens a window that brings your own game's files into a folder where the game finds them.\n"
    "  --check-game-executable [IMPORTER]   prints the game program that it would launch\n";

// The exit code carries the answer for scripts: 0 with the path on standard output, or 1 with
// nothing printed.
int print_game_executable(const std::filesystem::path& importer) {
  const auto program = windows::game_executable(importer);
  if (program.empty()) return 1;
  std::cout << program.string() << '\n';
  return 0;
}

// Any failure of the content library's default leads to the Documents folder. If that throws as
// well, the error ends in the handler of `main`.
std::filesystem::path first_destination() {
  try {
    return kry::content::default_destination();
  } catch (...) {
    return windows::documents_destination();
  }
}

}  // namespace

int main(int count, char** words) {
  try {
    if (count >= 2 && std::string_view{words[1]} == "--help") return std::cout << usage, 0;
    if (count >= 2 && std::string_view{words[1]} == "--check-game-executable") {
      // The path serves only as the starting point of the search, so the file it names need not
      // exist.
      return print_game_executable(count >= 3 ? words[2] : windows::module_path());
    }
    Window window{first_destination(), production_services()};
    if (!window.form.show()) throw std::runtime_error("Cannot create the importer window");
    forms::run(window.form);
    return 0;
  } catch (const std::exception& failure) {
    // Reported on both channels, as the importer may have been started without a terminal. The box
    // has no owner because the failure may come before there is a window.
    std::cerr << failure.what() << '\n';
    forms::message_box(nullptr, program_title, failure.what(), forms::Ask::ok, true);
    return 1;
  }
}
