// Model: the importer without its window. One operation at a time runs on a thread; `poll` takes in what it tells.
#pragma once

#include <atomic>
#include <deque>
#include <mutex>
#include <thread>

#include "content/inventory.h"

namespace kry::importer {

enum class Operation : std::int32_t { none, inspect, import_files, verify_installed };

struct State {
  std::filesystem::path source_path, destination_path;
  std::string status, report_text;
  std::string progress_phase, progress_item;
  std::uint64_t progress_done = 0, progress_total = 0;  // the total is 0 until it is known
  bool busy = false, cancelling = false;
  bool inspected = false;   // the source may be imported
  bool launchable = false;  // the destination holds a game
  Operation operation = Operation::none;
};

struct Services {
  using Path = const std::filesystem::path&;
  std::function<content::Inventory(Path source, const content::Options&)> inspect;
  std::function<content::Inventory(Path source, Path destination, const content::Options&)> import_content;
  std::function<std::string(const content::Inventory&)> report;
  std::function<content::Inventory(Path destination, const content::Options&)> inspect_installed;
};
Services production_services();

// What answers a bool is refused with false, as everything is while it is busy.
class Model {
 public:
  Model(std::filesystem::path destination, Services services);
  Model(const Model&) = delete;
  Model& operator=(const Model&) = delete;
  ~Model();

  const State& state() const { return state_; }
  bool source(std::filesystem::path path);
  bool destination(std::filesystem::path path);

  bool allows(Operation operation) const;
  bool inspect() { return start(Operation::inspect); }
  bool import_files() { return start(Operation::import_files); }
  bool verify_installed() { return start(Operation::verify_installed); }
  void cancel();
  bool poll();  // true when the state has changed

 private:
  struct Event {
    bool finished = false, cancelled = false;
    content::Progress progress = {};
    content::Inventory inventory = {};
    std::string report_text = {};
  };

  bool start(Operation operation);
  void work(Operation operation, const std::filesystem::path& source, const std::filesystem::path& destination);
  void enqueue(Event event);
  void take_progress(content::Progress progress);
  void finish(Event event);

  State state_;
  const Services services_;
  std::atomic<bool> cancel_requested_ = false;
  std::thread worker_;
  std::mutex events_mutex_;
  std::deque<Event> events_;
};

}  // namespace kry::importer
