// The showcases, played by the real program.
#include "row.h"

namespace zq::test {
namespace {

// Runs the battle and the mission showcase under different options and variables, and judges them
// by printed words, exit status and the files they leave. The rows are registered while the
// globals are initialised, so the strings they use have to stand above them.
const std::string battle = "--resolution 640x480 --showcase skirmish-battle ";
const std::string mission = "--resolution 640x480 --showcase arm-first-mission ";
// ffprobe names one stream a line and xargs joins them with blanks, so the film needs exactly one
// video stream followed by one audio stream.
const std::string has_picture_and_sound =
    "test \"$(ffprobe -v error -show_entries stream=codec_type -of csv=p=0 a.mp4 | xargs)\" = 'video audio'";

// The first row asks for the type in small letters and looks for it in capitals in the receipt.
const bool registered = register_rows({
    Row{"BattleShowcase", battle + "--showcase-seconds 10", "showcase workload: {\"members\":48,"}
        .never_saying("\"replacements\":0,\"replacement_failures\"")
        .with("KRY_DESTRUCTION_RECEIPT=r.json")
        .with("KRY_DESTRUCTION_TYPE=corak")
        .then("grep -q '\"type\":\"CORAK\",.*\"player\":1,' r.json"),
    Row{"BattleShowcaseIn3D", battle + "--showcase-seconds 1 --combat 2", "native display probe: "}
        .saying("native 3D: ")
        .with("KRY_RENDERER=native"),
    Row{"BattleShowcaseWithoutTheDeathAskedFor", battle + "--showcase-seconds 1", "no destruction receipt"}
        .with("KRY_DESTRUCTION_RECEIPT=r.json")
        .with("KRY_DESTRUCTION_TYPE=ARMATLAS")
        .ending_with(1),
    Row{"BattleShowcaseWithHalfAnObserver", battle, "destruction observation needs receipt"}
        .with("KRY_DESTRUCTION_TYPE=CORAK")
        .ending_with(1),
    Row{"MissionShowcaseFilmed", mission + "--showcase-seconds 1 --capture-video a.mp4", "mission orders: "}
        .with_sound()
        .then(has_picture_and_sound),
    Row{"MissionShowcaseHandsOver", mission + "--showcase-seconds 1 --frames 200", "the mission is yours"}
        .with("CI=")
        .on_a_display(),
});

}  // namespace
}  // namespace zq::test
