/*
 * Damages the text of a mission and loads each copy through file hooks that hand out bytes from
 * memory. The hooks ignore the name they are asked for, so whatever the loader opens is the
 * damaged file.
 */
#include "data/campaigns/campaign.h"
#include "support/archive-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace data::campaign;

std::string load(std::span<const u8> file) {
  CampaignFiles files;
  // The hooks get an untyped pointer without const, hence the cast; they only read through it.
  files.user = const_cast<std::span<const u8>*>(&file);
  files.size = [](void* user, const char*) {
    return static_cast<i32>(static_cast<std::span<const u8>*>(user)->size());
  };
  files.read = [](void* user, const char*, u8* buffer, i32 capacity) {
    const auto& bytes = *static_cast<std::span<const u8>*>(user);
    // Exactly capacity bytes are copied, so the loader may ask for no more than the size it was
    // told.
    std::copy_n(bytes.begin(), capacity, buffer);
    return capacity;
  };
  CampaignFile mission;
  mission.kind = SessionKind::campaign;
  CampaignEnv env;
  env.files = &files;
  return campaign_load_mission_info(mission, env, "a") ? "" : "no mission";
}

const FileFormat format{
    "Mission",
    [] {
      return bytes_of(
          "[GlobalHeader]\n{\n  missionname=A; brief=b; maxunits=80; killmul=2.5;\n  [Schema 0]\n  {\n"
          "    Type=Easy; HumanMetal=1000;\n    [units] { [u] { Unitname=A; XPos=1; Angle=90; } }\n"
          "    [features] { [f] { FeatureName=Tree; XPos=4; } }\n"
          "    [specials] { [s] { SpecialWhat=StartPos2; XPos=64; } }\n  }\n}\n");
    },
    load};

}  // namespace
}  // namespace zq::test
