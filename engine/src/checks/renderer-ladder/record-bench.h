// Record bench: starts of the renderer, one after another in the same run, with records in folders of their own.
#pragma once

#include "checks/renderer-ladder/ladder.h"

namespace zq::ui::engine_settings {
enum class DialogAction : u8;
}

namespace zq::app {

struct RecordBench {
  RendererLadder& l;
  std::filesystem::path scratch;
  std::string hardware_driver;     // SDL's first that is not software; empty when it has none
  std::filesystem::path folder{};  // of the records that the next start reads
  u64 clock_ns = 0;                // of the starts' stages

  void use_folder(const char* name);
  // After a clean end of the start before, or as if the program had died in it.
  void start();
  void start_after_crash();
  void frames(u32 count = 1) const;  // of the main menu, which tells of new records
  void pass_start();                 // long enough for the start to count as good
  void start_and_draw(u32 count = 1);
  void start_and_pass();

  renderer_state::Values file() const;
  bool file_has(const std::string& key) const { return file().contains(key); }
  void leave_over_trial(const std::string& trial) const;
  void leave_over_sentinel(const std::string& sentinel) const;
  void write_text(const std::filesystem::path& path, std::string_view text) const;
  void block_file() const;  // so that it can't be written
  void unblock_file() const;

  // Of the driver that the records speak of; empty when they hold nothing against it.
  renderer_state::DriverRecords driver() const;
  bool no_driver_records() const;
  const std::optional<renderer_state::Trial>& trial() const { return l.host.records.records.trial; }
  bool sentinel_at(renderer_state::SentinelStage stage) const;
  bool settled() const;  // nothing is being tried
  bool trying(renderer_state::AcceleratedPath path) const;
  std::size_t logged(std::string_view words) const;  // lines of the records
  bool standard_for(render_policy::TierReason reason) const { return l.run.decision.reason == reason; }
  void expect_notice(std::optional<renderer_state::NoticeKind> kind) const;  // this one and no other

  void set_setting(render_policy::HardwareAcceleration tier) const;
  void set_option(std::optional<render_policy::HardwareAcceleration> tier) const;
  void retry_in_settings(std::optional<render_policy::HardwareAcceleration> choice = {}) const;  // they stay open
  void close_settings(ui::engine_settings::DialogAction action) const;
};

struct RecordTrial {
  const char* name;
  void (*run)(RecordBench&);
};
std::span<const RecordTrial> start_record_trials();    // of starts and of the card's paths
std::span<const RecordTrial> failure_record_trials();  // of failures while accelerated
std::span<const RecordTrial> driver_record_trials();   // that speak of the hardware driver

}  // namespace zq::app
