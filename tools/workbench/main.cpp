// kry-workbench: shows one unit with its prepared meshes, and plays its script.
#include <iostream>

#include "platform/forms/dialogs.h"
#include "platform/forms/loop.h"
#include "workbench/window.h"

namespace {

using namespace kry::workbench;

constexpr int failed = 1, bad_input = 2;

void show_error(forms::Form* owner, const std::string& text) {
  forms::message_box(owner, program_title, text.empty() ? "The Workbench could not complete the operation." : text,
                     forms::Ask::ok, true);
}

// Content comes first, since the comparison and the unit are looked up in what it opened. With no
// unit named, the first key of the catalog is taken, and an empty catalog still counts as success
// with nothing shown.
bool open_unit(WindowsWorkbench& bench, const WindowsOptions& options, std::string& error) {
  if (!bench.open(options.content, options.visuals, error)) return false;
  if (!options.compare.empty() && !bench.controller().compare(options.content, options.compare, error)) return false;
  const auto& keys = bench.controller().catalog->unit_keys();
  if (options.unit.empty() && keys.empty()) return true;
  return bench.select(options.unit.empty() ? keys.front() : options.unit, error);
}

void apply_view(WindowsWorkbench& bench, const WindowsOptions& options) {
  Controller& controller = bench.controller();
  controller.detail = options.detail;
  controller.team = options.team;
  controller.health(static_cast<int>(options.health));
  controller.smoke_view(options.smoke);
  // Both sides are cast before dividing, as whole numbers would turn 1280 by 800 into 1 instead of
  // 1.6.
  controller.frame(static_cast<float>(options.width) / static_cast<float>(options.height));
  // Ends early once the controller reports that it can't tick, so a large count doesn't spin on.
  for (std::uint32_t tick = 0; tick < options.ticks && controller.tick(); ++tick) continue;
  bench.refresh();
}

int fail(const std::string& text, int status) {
  std::cerr << text << '\n';
  return status;
}

// Gives 2 when the content, comparison or unit can't be opened, and 1 when the window, the picture
// or the writing fails.
int run_hidden(const WindowsOptions& options) {
  WindowsWorkbench bench;
  std::string error;
  if (!bench.create(false, error)) return fail(error, failed);
  if (!open_unit(bench, options, error)) return fail(error, bad_input);
  apply_view(bench, options);
  const bool single = !options.snapshot.empty();
  const auto& shown = bench.controller().model;
  // Applies to a single snapshot with a unit selected; a capture sequence goes ahead without this
  // check.
  if (single && shown && !shown->visual) return fail(shown->error, failed);  // the picture would be empty
  if (!(single ? bench.snapshot(options.snapshot, options.width, options.height, error)
               : bench.capture_sequence(options.self_test, options.width, options.height, error))) {
    return fail(error, failed);
  }
  std::cout << "Shared-renderer " << (single ? "snapshot" : "capture sequence") << " written.\n";
  return 0;
}

int run_window(const WindowsOptions& options) {
  WindowsWorkbench bench;
  std::string error;
  // The message box has no owner here, because the window it would belong to was not created.
  if (!bench.create(true, error)) return show_error(nullptr, error), fail(error, failed);
  bench.game_path(options.game);
  // Starting without content is allowed and gives an empty workbench. If opening fails, the reason
  // is shown and the window still runs, so the user can go on from there.
  if (options.content.empty() || open_unit(bench, options, error)) {
    apply_view(bench, options);
  } else {
    show_error(&bench.window(), error);
  }
  forms::run(bench.window());
  return 0;
}

}  // namespace

int main(int count, char** words) {
  WindowsOptions options;
  std::string error;
  if (!parse_windows_options(std::vector<std::string>(words + 1, words + count), options, error)) {
    std::cerr << error << '\n' << usage;
    return bad_input;
  }
  if (options.help) return std::cout << '\n' << usage, 0;
  try {
    // Either output path selects the hidden run. An exception from either way of running ends as a
    // line on the error stream and status 1.
    return options.snapshot.empty() && options.self_test.empty() ? run_window(options) : run_hidden(options);
  } catch (const std::exception& failure) {
    return fail(failure.what(), failed);
  }
}
