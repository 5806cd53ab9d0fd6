// Captures: the preview as new PNG files, alone or as a walk through all that the workbench can show.
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <set>
#include <sstream>
#include <stdexcept>

#include "formats/pictures/png.h"
#include "workbench/window.h"

namespace kry::workbench {
namespace {

namespace fs = std::filesystem;
namespace png = zq::formats::png;

// The first two are the ticks run before a situation is captured and after health is lowered; the
// last bounds the further wait for particles.
constexpr int situation_ticks = 20, damaged_ticks = 300, most_smoke_waits = 180;

// Answers false so that a caller can set the reason and leave in one statement.
bool refuse(std::string& error, std::string text) {
  error = std::move(text);
  return false;
}

// Takes any container of bytes with `data` and `size`, here both the PNG vector and the table's
// string. A file is either written whole or removed again.
template <class Bytes>
bool write_new_file(const fs::path& path, const Bytes& bytes, std::string& error) {
  // The `x` makes opening fail when the file exists, so even one that appears after an earlier
  // check is not overwritten.
  std::FILE* file = std::fopen(path.c_str(), "wbx");
  if (!file) return refuse(error, "Cannot create output file; existing files are preserved: " + std::to_string(errno));
  // Each step needs the one before it: the bytes enter the stream's buffer, `fflush` hands them to
  // the system, and `fsync` sends them on to the disk.
  const bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() && std::fflush(file) == 0 &&
                       fsync(fileno(file)) == 0;
  // `fclose` stands first so that the file is closed even when writing failed.
  if (std::fclose(file) == 0 && written) return error.clear(), true;
  std::remove(path.c_str());
  return refuse(error, "Cannot finish snapshot output file.");
}

// Works the controls as a user would. A failure is thrown.
class Sequence {
 public:
  Sequence(WindowsWorkbench& bench, fs::path folder, unsigned width, unsigned height)
      : bench_(bench),
        window_(bench.window()),
        shown_(bench.controller()),
        folder_(std::move(folder)),
        width_(width),
        height_(height) {}

  // The order matters, because each step starts from what the last one left. The table is written
  // at the end, so a run that fails midway leaves its pictures without `capture.tsv`.
  void run() {
    row("image", "unit", "tick", "detail", "team", "smoke");
    sweep_catalog();
    capture("rest");
    walk(id::detail, "detail-", {0, 1, 2});
    // Team 6, the near-white one, stays chosen for all later pictures; the other walks go back to
    // item 0.
    walk(id::team, "team-", {0, 3, 6}, 6);
    walk(id::view, "view-", {0, 1, 2, 3, 4});
    walk(id::smoke, "smoke-", {0, 1, 2});
    play_situations();
    damage();
    walk(id::smoke, "damaged-smoke-", {0, 1, 2});
    for (const TestResult& result : shown_.tests())
      row("runtime", status_word(result.status), result.name, result.detail);
    row("identity", shown_.model->key, shown_.model->script ? shown_.model->script->identity : 0);
    require(write_new_file(folder_ / "capture.tsv", table_.str(), error_));
  }

 private:
  // The call in the argument has already run and left its reason in `error_`.
  void require(bool done) const {
    if (!done) throw std::runtime_error(error_);
  }

  void row(const auto& first, const auto&... others) {
    table_ << first;
    ((table_ << '\t' << others), ...);
    table_ << '\n';
  }

  void capture(const std::string& label) {
    // The picture is written before its row, so the table names no image that failed.
    require(bench_.snapshot(folder_ / (label + ".png"), width_, height_, error_));
    row(label + ".png", shown_.model->key, shown_.unit->ticks, shown_.detail, shown_.team,
        static_cast<int>(shown_.smoke));
  }

  void sweep_catalog() {
    // An empty list must stop here, since `keys.size() - 1` would wrap around below.
    if (!shown_.catalog || shown_.catalog->unit_keys().empty()) return;
    const auto& keys = shown_.catalog->unit_keys();
    // First, middle and last key: ten keys give 0, 5 and 9, and a single key gives 0 once, as the
    // set drops repeats. The set is ordered, so the last key stays selected for the rest of the
    // run.
    for (const std::size_t index : std::set{std::size_t{0}, keys.size() / 2, keys.size() - 1}) {
      require(bench_.select(keys[index], error_));
      capture("catalog-" + std::to_string(index));
    }
  }

  void walk(int list, const std::string& label, std::initializer_list<int> items, int left_at = 0) {
    for (const int item : items) {
      window_.choose(list, item);
      capture(label + std::to_string(item));
    }
    window_.choose(list, left_at);
  }

  void play_situations() {
    for (int situation = 0; situation < std::ssize(shown_.unit->situations); ++situation) {
      // Resetting first keeps one situation's movement out of the next one's picture.
      window_.click(id::reset);
      window_.select(id::situation, situation);
      window_.click(id::run_situation);
      for (int tick = 0; tick < situation_ticks; ++tick) window_.click(id::one_tick);
      capture("situation-" + std::to_string(situation));
    }
  }

  void damage() {
    window_.click(id::reset);
    window_.type(id::health, "20");
    // Ticks the controller directly, as the button would also draw the window at each of the 300
    // ticks.
    for (int tick = 0; tick < damaged_ticks; ++tick) shown_.tick();
    render::ReviewEffects::Draws draws;
    // Looks before each tick and stops at the first particles, or when the unit has nothing left
    // to run. `draws` keeps the last look for the row below.
    for (int round = 0; round < most_smoke_waits; ++round) {
      draws.clear();
      shown_.unit->effects.collect(draws);
      if (!draws.particles.empty() || !shown_.tick()) break;
    }
    row("effect_observation", "particles", draws.particles.size(), "explosions", draws.explosions.size());
  }

  WindowsWorkbench& bench_;
  forms::Form& window_;
  Controller& shown_;
  const fs::path folder_;
  const unsigned width_, height_;
  std::ostringstream table_;
  std::string error_;
};

}  // namespace

bool WindowsWorkbench::snapshot(const fs::path& file, unsigned width, unsigned height, std::string& error) {
  if (!controller_.unit) return refuse(error, "Select a unit before capturing its preview.");
  // Refuses early, before the cost of drawing and encoding. If the check itself fails, the
  // exclusive open in `write_new_file` still decides.
  if (std::error_code ignored; fs::exists(file, ignored)) {
    return refuse(error, "Snapshot output already exists; choose a new filename.");
  }
  std::vector<std::uint8_t> pixels, encoded;
  if (!preview_.capture(controller_.scene(), controller_.camera, width, height, pixels, error)) return false;
  if (!png::write({{width, height, 8, png::ColorType::rgba}, {}, pixels}, encoded)) {
    return refuse(error, "Cannot encode snapshot PNG.");
  }
  return write_new_file(file, encoded, error);
}

bool WindowsWorkbench::capture_sequence(const fs::path& folder, unsigned width, unsigned height, std::string& error) {
  if (!controller_.unit) return refuse(error, "Select a unit before running a capture sequence.");
  // Comes before the folder is made, so a refused size leaves no empty folder behind.
  if (std::min(width, height) < least_picture_side || std::max(width, height) > most_picture_side) {
    return refuse(error, "Capture dimensions must be between 16 and 4096 pixels.");
  }
  if (std::error_code failure; !fs::create_directory(folder, failure)) {
    // `create_directory` answers false without an error when the folder is already there, so the
    // reason is supplied here.
    if (!failure) failure = std::make_error_code(std::errc::file_exists);
    return refuse(error, "Capture output must be a new directory with an existing parent: " + failure.message());
  }
  // Stops timed playback, so that the ticks in the pictures are those the sequence makes itself.
  playing_ = false;
  try {
    Sequence{*this, folder, width, height}.run();
  } catch (const std::exception& failure) {
    return refuse(error, failure.what());
  }
  report("Capture sequence complete; PNG files and capture.tsv record the actual frames and runtime verdicts.");
  error.clear();
  return true;
}

}  // namespace kry::workbench
