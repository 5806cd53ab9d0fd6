/*
 * Reads the campaign's file under camps and answers yes only if its HEADER says exactly "1" for
 * training; a missing or unreadable file means no.
 */
#include "data/campaigns/training.h"

#include <string>

#include "formats/tdf.h"

namespace zq::data::campaign {

bool campaign_trains(const CampaignFiles& files, std::string_view name) {
  namespace tdf = formats::tdf;
  const auto text = campaign_file_text(files, build_variant_path(&files, "camps", std::string(name) + ".TDF", "TDF"));
  tdf::OwnedDocument document;
  return text && document.parse(*text) && tdf::find_text(tdf::find_child(&document.root, "HEADER"), "training") == "1";
}

}  // namespace zq::data::campaign
