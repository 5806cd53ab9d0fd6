#include "app/startup/program-entry.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <exception>
#include <filesystem>
#include <stdexcept>

#include "app/options/parse-options.h"
#include "app/runtime/runtime.h"
#include "app/startup/host-display.h"
#include "app/startup/text-paths.h"
#include "assets/store/asset-store.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr u64 remembered_loose_entries = 16384;

// The game that lies in a folder "Content" beside the program, when there is one and no other was named.
void use_content_beside_program(Options& options) {
  const char* base = SDL_GetBasePath();
  if (!base || !options.game_dir.empty() || options.choose_game_dir) return;
  const fs::path content = path_from_utf8(base) / "Content";
  if (!fs::is_regular_file(content / "gamedata/content-root.tdf")) return;
  options.game_dir = content;
  if (options.mod_file.empty() && options.mod_dir.empty()) options.base_game = true;
  std::printf("bundled content: %s\n", path_to_utf8(content).c_str());
}

int start(Options options) {
  if (!fs::is_directory(options.game_dir)) {
    throw std::runtime_error("game directory does not exist: " + path_to_utf8(options.game_dir) +
                             " (name it with --game-dir PATH)");
  }
  AssetStore assets{options.game_dir, remembered_loose_entries};
  if (options.archives.empty()) {
    assets.discover("", {});
  } else {
    for (const fs::path& archive : options.archives) assets.mount(options.game_dir / archive);
  }
  if (assets.mount_paths().empty()) throw std::runtime_error("no game archives were selected");
  HostDisplay display;
  if (!options.headless_check) display.initialize(options);
  RendererHost& host = display.renderer_host;
  Runtime runtime{std::move(options), assets, Extension{}, display.window, host.renderer.get(), &host};
  return runtime.run();
}

}  // namespace

int program_entry(int argument_count, char** arguments) {
  try {
    Options options = parse_options(argument_count, arguments, Extension{});
    use_content_beside_program(options);
    return start(std::move(options));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: %s\n", error.what());
    return 1;
  }
}

}  // namespace zq::app
