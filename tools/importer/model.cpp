/*
 * Runs one inspection, import or verification at a time on a worker thread and turns its outcome
 * into the state that a window can show. `start` hands the worker copies of the paths; the worker
 * puts events into a queue, and `poll` takes them out and applies them on the caller's thread.
 * Only the queue, under its mutex, and the atomic cancel flag are shared while the worker runs, so
 * the state needs no lock as long as one thread makes the calls. The finishing event is the
 * worker's last, and it alone ends the busy time.
 */
#include "importer/model.h"

#include <chrono>
#include <optional>
#include <stdexcept>
#include <utility>

#include "content/import-content.h"
#include "content/inspection/inspect.h"
#include "content/installed-content.h"
#include "content/inventory-report.h"

namespace kry::importer {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds progress_interval{100};

constexpr const char* introduction =
    "Original game data is required and is not included.\n\n"
    "Choose a mounted disc, copied disc folder, installed game folder or game archive. The importer checks archive "
    "payloads and never starts an installer. Source files remain unchanged.\n\n"
    "Add expansion and update discs to the same destination after importing the original game. Existing conflicting "
    "destination files are preserved and refused. Cancelled copies retain verified partial files for resume.\n\n"
    "Numbered music files preserve disc track numbers: music/2.wav is disc track 2. WAV and FLAC copies are lossless. "
    "Exposed AIFF and uncompressed AIFC NONE/sowt tracks convert losslessly to WAV when they contain 44.1 kHz stereo "
    "16-bit PCM, up to 512 MiB per track. Compressed AIFC and other PCM formats are refused. Existing MP3 and OGG "
    "tracks copy unchanged. Raw CD device extraction is not provided.\n\n"
    "Already imported your game? Choose its managed destination and use Verify Installed Files to check and launch it "
    "without copying from original media again.\n\n"
    "Archive presence does not establish complete mission coverage or an official release version.";

struct Words {
  const char *running, *done, *cancelled;
};

// Gives the status texts of an operation. The default case serves inspection.
Words words_of(Operation operation) {
  constexpr const char* resumable =
      "Operation cancelled. Verified partial files can be resumed by inspecting and importing again.";
  switch (operation) {
    case Operation::import_files:
      return {"Checking and importing verified content...", "Import verified. Review missing content below.",
              resumable};
    case Operation::verify_installed:
      return {"Verifying installed content in the selected destination...",
              "Installed content verified. Review missing content below before launching.",
              "Installed verification cancelled. Verify again before launching."};
    default:
      return {"Inspecting archive directories and verifying payloads...",
              "Inspection complete. Review the report, then import verified files.", resumable};
  }
}

// A report that fails adds its error to the inventory, which is why that is not const: `finish`
// then counts the whole operation as unsuccessful, even when the content work itself went well.
std::string report_of(const Services& services, content::Inventory& inventory) {
  try {
    return services.report(inventory);
  } catch (const std::exception& failure) {
    inventory.errors.push_back(failure.what());
    std::string text = "The operation could not produce its content report.\n";
    for (const std::string& error : inventory.errors) text += "\nERROR: " + error;
    return text;
  } catch (...) {
    // `emplace_back` returns the new error, so the same text becomes the report.
    return inventory.errors.emplace_back("The content report could not be produced");
  }
}

}  // namespace

Services production_services() {
  // The order must follow the fields of `Services`; reporting stands before the check of installed
  // files.
  return {content::inspect, content::import_content, content::report, content::inspect_installed};
}

Model::Model(fs::path destination, Services services) : services_(std::move(services)) {
  // An empty function is refused at construction, so that it can't surface later as a failed
  // operation.
  if (!services_.inspect || !services_.import_content || !services_.report || !services_.inspect_installed) {
    throw std::invalid_argument(
        "The importer requires source inspection, installed verification, import and reporting services");
  }
  state_.destination_path = std::move(destination);
  state_.status = "Ready. Inspect original game files, then import verified files to the managed destination.";
  state_.report_text = introduction;
}

Model::~Model() {
  // The flag comes first so that the running service can stop early. The join is required:
  // destroying a joinable thread ends the program, and the worker still uses the queue and the
  // services.
  cancel_requested_ = true;
  if (worker_.joinable()) worker_.join();
}

bool Model::source(fs::path path) {
  if (state_.busy) return false;
  state_.source_path = std::move(path);
  // An inspection holds for one source only. `launchable` stays, as it speaks of the destination.
  state_.inspected = false;
  state_.report_text.clear();
  state_.status = "Source changed. Inspect it before importing.";
  return true;
}

bool Model::destination(fs::path path) {
  if (state_.busy) return false;
  state_.destination_path = std::move(path);
  // The new folder has not been checked. `inspected` stays, so the same source can be imported
  // there without another inspection.
  state_.launchable = false;
  state_.status = "Destination changed. Review both paths before importing verified files.";
  return true;
}

bool Model::allows(Operation operation) const {
  if (state_.busy) return false;
  if (operation == Operation::inspect) return !state_.source_path.empty();
  // With both paths set but no inspection done, verifying is allowed and importing is not.
  return !state_.destination_path.empty() && (operation == Operation::verify_installed || state_.inspected);
}

bool Model::start(Operation operation) {
  if (!allows(operation)) return false;
  // Must come before the thread starts, or a cancel of the previous operation would stop this one
  // at once.
  cancel_requested_ = false;
  // Each operation withdraws what it is about to establish anew. An import withdraws both, and
  // `finish` grants them again on success.
  if (operation != Operation::inspect) state_.launchable = false;
  if (operation != Operation::verify_installed) state_.inspected = false;
  // Clears the last operation's progress. It also empties the status, so the running text has to
  // be set after it.
  take_progress({});
  try {
    // The thread keeps its own copies of both paths. Assigning to `worker_` is allowed because
    // `finish` joined the previous thread before it cleared `busy`.
    worker_ = std::thread{&Model::work, this, operation, state_.source_path, state_.destination_path};
  } catch (const std::exception& failure) {
    state_.status = "The operation could not start.";
    state_.report_text = failure.what();
    return false;
  }
  state_.busy = true;
  state_.operation = operation;
  state_.status = words_of(operation).running;
  return true;
}

void Model::cancel() {
  if (!state_.busy) return;
  // This is only a request: the model stays busy until the worker's finishing event has come
  // through `poll`.
  cancel_requested_ = state_.cancelling = true;
  state_.status = "Cancelling after the current read. Verified partial files are retained for resume.";
}

// On the worker's thread, which never touches the state.
void Model::work(Operation operation, const fs::path& source, const fs::path& destination) {
  content::Options options;
  options.cancel = &cancel_requested_;
  std::optional<Clock::time_point> last_told;
  options.progress = [&](const content::Progress& progress) {
    const auto now = Clock::now();
    // The first report passes at once. With reports at 0, 40 and 110 ms, the one at 40 is dropped
    // and the one at 110 passes and starts the next interval.
    if (last_told && now - *last_told < progress_interval) return;
    last_told = now;
    enqueue({.progress = progress});
  };
  Event end{.finished = true};
  try {
    // An exception that left the thread's function would end the program, so each failure becomes
    // an error in the inventory and still leads to a finishing event.
    end.inventory = operation == Operation::verify_installed ? services_.inspect_installed(destination, options)
                    : operation == Operation::import_files   ? services_.import_content(source, destination, options)
                                                             : services_.inspect(source, options);
  } catch (const std::exception& failure) {
    end.inventory.errors.push_back(failure.what());
  } catch (...) {
    end.inventory.errors.push_back("The content operation could not complete");
  }
  // Read after the service has returned. A cancel that comes later, during the report, is caught
  // by `cancelling` in `finish`.
  end.cancelled = cancel_requested_;
  end.report_text = report_of(services_, end.inventory);
  enqueue(std::move(end));
}

// Only the latest progress is worth keeping.
void Model::enqueue(Event event) {
  const std::lock_guard lock{events_mutex_};
  // A waiting progress event gives way to whatever comes next, while a finished one is never
  // dropped. However rarely `poll` is called, the queue therefore holds no more than one event.
  if (!event.finished && !events_.empty() && !events_.back().finished) events_.pop_back();
  events_.push_back(std::move(event));
}

bool Model::poll() {
  std::deque<Event> events;
  {
    // Only the swap happens under the lock, so the worker doesn't wait while the events are
    // applied.
    const std::lock_guard lock{events_mutex_};
    events.swap(events_);
  }
  for (Event& event : events) event.finished ? finish(std::move(event)) : take_progress(std::move(event.progress));
  return !events.empty();
}

void Model::take_progress(content::Progress progress) {
  // While cancelling, the status keeps its message and only the progress fields move on. Phase
  // "Copying" with item "a.hpi" gives "Copying: a.hpi"; the text is built before both strings are
  // moved away.
  if (!state_.cancelling) state_.status = progress.phase + (progress.item.empty() ? "" : ": " + progress.item);
  state_.progress_phase = std::move(progress.phase);
  state_.progress_item = std::move(progress.item);
  state_.progress_done = progress.done;
  state_.progress_total = progress.total;
}

void Model::finish(Event event) {
  // The worker has nothing left to do after its last event, so this wait is short. It also frees
  // `worker_` for the next `start`.
  worker_.join();
  const content::Inventory& found = event.inventory;
  const Operation operation = std::exchange(state_.operation, Operation::none);
  const bool cancelled = event.cancelled || state_.cancelling;
  // An empty list of files is no success, even without errors.
  const bool success = found.errors.empty() && !found.files.empty() && !cancelled;
  state_.report_text = std::move(event.report_text);
  state_.busy = state_.cancelling = false;
  // A successful import leaves the source importable, for example into a second destination.
  if (operation != Operation::verify_installed) state_.inspected = success;
  if (operation != Operation::inspect) {
    // Expansion files alone don't make the destination launchable; the base game or the demo must
    // be there too.
    state_.launchable = success && found.installed && (found.base_present || found.demo_present);
  }
  const Words words = words_of(operation);
  // A cancelled operation is called cancelled even when it also left errors.
  state_.status = success     ? words.done
                  : cancelled ? words.cancelled
                              : "Content needs attention. Review the report below.";
}

}  // namespace kry::importer
