// What the player is told about the renderer: once, when something of it has failed.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/drawing/renderer/records/renderer-records.h"

namespace zq::app {

class Runtime;

namespace renderer_state {

enum class NoticeKind : u8 { driver_failed, card_unusable, full_unusable };
struct PendingNotice {
  std::string driver;
  NoticeKind kind = NoticeKind::driver_failed;
};
// Of the first driver that the player hasn't been told of; those in `waiting` are passed over.
std::optional<PendingNotice> next_notice(const Records& records, const std::vector<PendingNotice>& waiting);
void mark_told(Records& records, const std::string& driver);

}  // namespace renderer_state

void tell_renderer_records(Runtime&);  // once a frame

}  // namespace zq::app
