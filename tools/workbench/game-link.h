// Game link: the workbench's line to a game that was started with --workbench.
#pragma once

#include <map>

#include "control/client.h"

namespace kry::workbench {

namespace control = zq::app::local_control;

// What fails says why in `error`. A line that breaks leaves it unlinked; a refusal by the game does not.
class GameLink {
 public:
  struct FrameSample {
    std::int64_t count = 0;  // in the game's last second
    double mean_ms = 0, most_ms = 0;
    std::int64_t units_drawn = 0;
  };

  GameLink();

  // Games that run `executable` are tried first.
  bool connect(const std::filesystem::path& executable, std::string& error, const std::filesystem::path& directory);
  void disconnect();
  bool connected() const { return client_.connected(); }

  bool call(std::string_view method, const control::Node& params, control::Response& response, std::string& error);
  std::optional<std::string> selection_change(std::string& error);  // the key of a unit that was newly selected
  bool load_types(std::string& error);
  bool show_type(std::string_view key, std::string& error);
  std::optional<FrameSample> frames(std::string& error);

  std::string instance_label;
  control::Client::Timeout timeout{400};  // the window stands still meanwhile

 private:
  control::Client client_;
  std::uint64_t epoch_ = 0;
  std::string selection_digest_;
  std::map<std::string, std::int64_t, std::less<>> unit_types_;
  std::optional<std::uint64_t> types_epoch_;
};

}  // namespace kry::workbench
