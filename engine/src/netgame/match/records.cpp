#include "netgame/match/records.h"

#include "base/ascii.h"

namespace zq::netgame::match {

// Letters are lowered before hashing, so names that differ only in case share one id.
u32 name_id(std::string_view name) {
  u32 hash = 2166136261;  // FNV-1a
  for (const char letter : name) hash = (hash ^ static_cast<u8>(base::lower(letter))) * 16777619;
  return hash ? hash : 1;  // 0 stands for none
}

}  // namespace zq::netgame::match
