// Evidence of the ground view check: the tables, pictures and reports that it leaves beside `--snapshot`.
#pragma once

#include <filesystem>
#include <fstream>
#include <sstream>

#include "base/sha256.h"
#include "checks/ground-view/staging.h"

namespace zq::app::ground_view {

// A file of values between commas. One that was never opened takes rows and keeps none.
class Table {
 public:
  bool open(const std::filesystem::path& file, const char* header) {
    out_.open(file);
    return static_cast<bool>(out_ << header << '\n');
  }
  void row(const auto& first, const auto&... rest) {
    out_ << first;
    ((out_ << ',' << rest), ...);
    out_ << '\n';
  }
  bool written() { return static_cast<bool>(out_.flush()); }

 private:
  std::ofstream out_;
};

// A JSON object with a member to the line.
class Report {
 public:
  Report& add(const char* key, const auto&... pieces) {
    text_ << (text_.tellp() > 0 ? ",\n  \"" : "{\n  \"") << key << "\": " << std::boolalpha;
    (text_ << ... << pieces);
    return *this;
  }
  bool write(const std::filesystem::path& file) const {
    return static_cast<bool>(std::ofstream{file} << text_.view() << "\n}\n" << std::flush);
  }

 private:
  std::ostringstream text_;
};

struct Evidence {
  std::filesystem::path folder;  // empty: everything is computed, and nothing kept
  Table frames, framing, effects, shatter_events;

  explicit Evidence(std::filesystem::path new_folder);
  bool kept() const { return !folder.empty(); }
  void keep(const std::string& name, const FramePicture& picture) const;
  void note_shatter_events(Runtime&, int pass);  // of the tick that has just run
};

std::string hex_digest(const base::sha256::Hasher& hasher);

// The snapshot that KRY_CINEMATIC_EXPORT asks of the panel while the battle runs.
struct PanelExport {
  std::filesystem::path folder;  // empty: none is asked for
  u32 tick = 0;                  // at which it was awaited; 0: not yet

  PanelExport();
  bool due() const { return !folder.empty() && !tick; }
  void await(Runtime&, u32 now);
};
void poll_panel(Runtime&);

void capture_foliage(Runtime&, Evidence& evidence);  // of the mission that the options name

}  // namespace zq::app::ground_view
