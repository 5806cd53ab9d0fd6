// The table of self-checks and run modes: the real program runs each row, in a home folder of its own.
// Those that need a second machine or a client are in tests/shared and tests/control; the routes of the game-files
// screen are in tests/app/game-files. What has to look into the files that a check leaves is beside its subject: in
// tests/app/metal, tests/app/director and tests/app/motion.
#include "row.h"

namespace zq::test {
namespace {

// Lists the self-checks and run modes as rows: a command line, the words it has to print or avoid,
// its exit status, and shell lines before and after. The constants above the table are pieces of
// options and of preparations that several rows share, joined with a plain +, so each piece of
// options ends in a space. register_rows hands the finished table to the test runner while the
// globals are initialised; they are initialised from top to bottom, so a new piece has to stand
// above the table.
const std::string pack = R"(--visuals-dir "$PACK" )";
// The dollar sign and the quotes are meant for the shell: it fills in the folder and keeps a path
// with blanks as one word. Rows with "--game-dir game" name another folder instead, the one that
// their preparation makes in the home folder.
const std::string named_game = R"(--game-dir "$CONTENT" )";
// The options common to all rows come first on the command line. NavigationWithoutAWindow
// therefore runs with --preferences-file p.conf --mute --skip-intro --headless-check
// --check-navigation.
const std::string headless = "--headless-check ";
// TiersWithoutACard spells its options out instead of using this, because it has to go without
// --force-capable: it expects the program to say that it isn't capable and to end with status 77.
const std::string basic_tier = "--check-render-tiers --hardware-acceleration=basic --force-capable ";
// Differs from the basic tier in the value of --hardware-acceleration alone. The exit status
// doesn't tell whether a part was left out, so the FullTier row also forbids the word "skipped" in
// the output.
const std::string full_tier = "--check-render-tiers --hardware-acceleration=full --force-capable ";

// Makes a shell line for a row's preparation, which writes p.conf in the home folder, the file
// that each run is told to read. The line replaces the whole file, so of two such lines in one
// preparation only the second preference would remain. Name and value land inside a single-quoted
// printf format: a single quote, a percent sign or a backslash in them would change the line's
// meaning.
std::string preference(const std::string& name, const std::string& value) {
  // The raw strings pass the backslash and the n on as they are, and printf makes the line breaks.
  // For "zaqmire.language" and "de" the file gets two lines: first zaqmire-preferences 1, then
  // "zaqmire.language" "de".
  return R"(printf 'zaqmire-preferences 1\n")" + name + R"(" ")" + value + R"("\n' > p.conf)";
}

// Each change to the full tier sends all the map's tiles to the card.
const std::string small_map = preference("Brunmark|SkirmishMap", "knoll");

// A preparation that writes a mod into the folder mod; the row also has to pass --mod-dir mod for
// the program to use it. The closing END ends the file only if it stands alone at the very start
// of its line, so this text can't be indented. The line break after it lets another shell line
// follow. The touch rows that wait for "the megamap's map " need ui.megamap from here;
// TouchOnALargeScreen goes without the mod and doesn't ask for those words.
const std::string visual_rules_mod = R"(mkdir mod && cat > mod/zqmod.yaml <<END
zqmod: 1
id: rules
name: Rules
version: "1.0"
requires: {base: bm-3.1c, catalogue: 1}
author: {name: unknown}
packaging: {revision: 1, date: 2026-01-01, packager: tests}
hacks: {ui.whiteboard: true, ui.build-tools: true, ui.build-preview: true, ui.megamap: true, ui.text-rendering: true, ui.display-modes: true}
END
)";

// The small game has them where the first page has places left.
const std::string later_units_on_their_own_page = R"(mkdir -p mod/download && cat > mod/download/fxlab.tdf <<END
[MENUENTRY1] { UNITMENU=ARMLAB; MENU=3; BUTTON=0; UNITNAME=ARMWAR; }
[MENUENTRY2] { UNITMENU=ARMLAB; MENU=3; BUTTON=1; UNITNAME=ARMFLEA; }
END
)";

// Makes the row for one fault. The first argument only goes into the test's name and has to differ
// from row to row; the second is the word that the program reads. ("FullMemory", "full-memory")
// gives the test SelfCheck.RendererFaultFullMemory, run with --render-fault full-memory.
Row renderer_fault(const std::string& name, const std::string& fault) {
  // The braces call Row's constructor with name, options and text. The exit status stays at 0, so
  // the program has to get over the fault, print " passed" and end well.
  return {"RendererFault" + name, "--check-renderer-ladder --render-fault " + fault, " passed"};
}

// A row names only what differs from the usual: muted, without intro, on the dummy video driver,
// ending with 0. Since no row sees another's files, one that needs an earlier run makes it in its
// preparation: Volumes first runs --check-options-volumes, then a new process reads 7, 5 and 5
// back, and SavedAndLoaded saves after tick 60 of 120 before it loads a.sav. Preparations and
// judgements have to end with 0 themselves. Rows with ending_with(1) expect a refusal, and the
// text beside it makes sure that it is the intended one.
const bool registered = register_rows({
    // The way through the game.
    Row{"Navigation", "--check-navigation", "any mission check: "}.saying("launch service check: "),
    Row{"NavigationWithSound", "--check-navigation"}.with_sound(),
    Row{"NavigationWithoutAWindow", headless + "--check-navigation", "any mission check: "},
    Row{"NavigationWithAPack", pack + "--check-navigation", "any mission check: "},
    Row{"NavigationWithoutMaps", "--game-dir game --check-navigation"}
        .after("fixture --variant bare")
        .then("test -s local/reports/native-skirmish-notice.ppm"),

    // Menus.
    Row{"FrontendControls", "--resolution 800x600 --check-frontend-controls",
        "(800x600 to 1024x768) and back at 800x600"},
    Row{"FrontendControlsWithSound", "--check-frontend-controls"}.with_sound(),
    Row{"FrontendControlsOnADisplay", "--check-frontend-controls", "to 1600x1100"}.on_a_display(),
    Row{"FrontendControlsWithFewCampaigns", "--game-dir game --check-frontend-controls", "fixed-side Start and actual "}
        .after("fixture --variant few"),
    Row{"FrontendControlsWithAPack", pack + "--check-frontend-controls"},
    Row{"FrontendAtThreeAspects", "--game-dir game --check-frontend-controls"}
        .after("fixture --variant few")
        .with("KRY_NATIVE_UI_ASPECT_CAPTURE=$PWD/aspects")
        .then("head -c 20 aspects/0-*/2520x1080.ppm | grep -qa '2520 1080' && test -s aspects/9-*/restored.ppm"),
    Row{"AspectsIntoAFolderThatExists", "--check-frontend-controls", "requires a fresh capture directory"}
        .after("mkdir aspects")
        .with("KRY_NATIVE_UI_ASPECT_CAPTURE=$PWD/aspects")
        .ending_with(1),
    Row{"BriefingSweepWithoutAPack", "--check-frontend-controls", "did not enter the actual native presentation"}
        .with("KRY_NATIVE_BRIEFING_SWEEP=$PWD/sweep")
        .ending_with(1),
    Row{"ScrollBars", "--check-scroll-bars", "Campaign list takes the focus"},
    Row{"ScrollBarsInAWindowOfAnotherShape", "--resolution 1280x800 --check-scroll-bars",
        "Campaign list takes the focus"},
    Row{"MovieRoutes", "--check-movie-routes"}.with_intro(),
    Row{"EngineSettings", "--check-engine-settings --force-capable", "engine settings check: passed"},
    Row{"EngineSettingsWithSound", "--check-engine-settings"}.with_sound(),
    Row{"EngineSettingsOnADisplay", "--check-engine-settings --force-capable"}.on_a_display(),
    Row{"EngineSettingsWithAPackAndNoCard", pack + "--check-engine-settings", "engine settings check: passed"},

    // Sound.
    Row{"Volumes", "--check-saved-volumes", "fresh process reads effects=7 music=5 speech=5"}.after(
        "game --check-options-volumes"),
    Row{"BriefingNarration", "--check-briefing-narration"}.with_sound(),
    Row{"AudioRouting", "--check-audio-routing"}
        .with_sound()
        .with("ZQ_SOUND_OUTPUT=sdl")
        .with("KRY_AUDIO_ROUTING_REPORT=$PWD/report.json")
        .then("test -s report.json"),

    // Folders and mods.
    Row{"UserFolder", "--check-user-folder", "user folder check: passed"},
    Row{"ModSwitch", named_game + "--check-mod-switch", "mod switch check: passed"}
        .saying("run 1 plays switch-check-alpha")
        .saying("run 5 plays switch-check-beta")
        .saying("run 10 plays switch-check-alpha"),
    Row{"ModWarning", named_game + "--check-mod-warning", "the whole profile warned of nothing"},
    Row{"ModInstall", named_game + "--check-mod-install missing.zqmod --snapshot m.ppm", "mod install check: passed"}
        .then("test -s m-installed.ppm -a -s m-another-version.ppm"),
    Row{"GameFilesOfTheFixtureGame",
        "--check-game-files --data-dir data --user-folder user --game-files-source import/installed",
        "game-files check: folder: passed"}
        .after("fixture --import import")
        .then("game --print-profile --mod-dir import/mod/fixture-mod"),

    // A match's dialogs.
    Row{"MatchLayers", "--check-match-layers"},
    Row{"MatchLayersWhereACardDrawsTheMatch", "--check-match-layers"}.with("KRY_RENDERER=native"),
    Row{"MatchLayersOnAWideScreen", "--resolution 1366x768 --check-match-layers"},
    Row{"MatchDialogs", "--check-match-dialogs"},
    Row{"MatchDialogsWithAPack", pack + "--check-match-dialogs"},
    Row{"LoadSave", "--check-load-save"},
    Row{"LoadSaveWithAPack", pack + "--check-load-save"},
    Row{"LoadSaveWithoutItsDialog", "--game-dir game --check-load-save", "are grayed out and take no press"}.after(
        "fixture --variant bare"),
    Row{"PausedSave", "--check-paused-save"},

    // Orders, and the column beside the battlefield.
    Row{"MatchOrders", "--check-match-orders", "match order check: "},
    Row{"PointerInterfaces", "--check-pointer-interfaces", "pointer interface check: "},
    Row{"ReclaimCursor", "--check-reclaim-cursor", "reclaim cursor check: "},
    Row{"PatrolReclaim", "--check-patrol-reclaim", "patrol reclaim check: "},
    Row{"KillBoard", "--check-kill-board", "in the standard tier"},
    Row{"KillBoardInTheFullTier", "--check-kill-board --hardware-acceleration=full --force-capable",
        "in the accelerated tier"},
    Row{"FactoryOrders", "--check-factory-orders"},
    Row{"FactoryOrdersIn3D", "--trace-input --check-factory-orders", "metal_active=1"}
        .with("KRY_RENDERER=native")
        .with("KRY_GRAPHICS_PRESET=low"),
    Row{"UnitSpeech", "--check-unit-speech"},
    Row{"DownloadBuilds", "--mod-dir mod --check-download-builds"}.after(later_units_on_their_own_page),
    Row{"StockpileBuilds", "--check-stockpile-builds"},
    Row{"UnitPageMemory", "--check-unit-page-memory"},
    Row{"SideColumn", "--check-side-column"},
    Row{"MatchBars", "--check-match-bars"},
    Row{"UnitPages", "--check-unit-pages whole:ARMCOM,CORCK,ARMLAB"},
    Row{"TallUnitPages", "--game-dir game --check-unit-pages scaled:ARMCOM,CORCK,ARMLAB"}.after(
        "fixture --variant tall"),
    Row{"UnitLanguage", "--check-unit-language de"}.after(preference("zaqmire.language", "de")),
    Row{"UnitLanguageThatIsNotShown", "--check-unit-language de", "shows en, not de"}.ending_with(1),

    // Fingers and gamepads.
    // The map scrolls at the edges of a window that has the focus alone.
    Row{"TouchOnATablet", "--resolution 1180x820 --mod-dir mod --check-touch-controls", "the megamap's map "}
        .after(visual_rules_mod)
        .on_a_display(),
    Row{"TouchOnAPhone", "--resolution 844x390 --mod-dir mod --check-touch-controls", "the megamap's map "}.after(
        visual_rules_mod),
    Row{"TouchOnALargeScreen", "--resolution 1920x1080 --check-touch-controls"},
    // Other letters lie in the places of D and T there.
    Row{"TouchWithAColemakKeyboard", "--check-touch-controls"}.after("setxkbmap us -variant colemak").on_a_display(),
    Row{"PadControls", "--check-pad-controls"},
    Row{"PadControlsOnADisplay", "--check-pad-controls"}.on_a_display().never_saying("no mouse focus"),
    Row{"PadControlsIn3D", "--check-pad-controls"}.with("KRY_RENDERER=native").with("KRY_GRAPHICS_PRESET=low"),

    // The renderer. SDL's own stands in for a graphics card.
    Row{"BasicTier", basic_tier, "draws within its references at every zoom"}.never_saying("no room"),
    Row{"BasicTierAtNativeDensity", basic_tier + "--native-density"},
    Row{"BasicTierInAMission", basic_tier + "--campaign 'arm campaign' --mission 0"},
    Row{"FullTier", full_tier, "the full tier drew the battlefield on the card at every zoom"}
        .after(small_map)
        .saying("kill board and +stats panel are the card's and the overlay's")
        .never_saying("skipped"),
    // A driver that samples as cards do, so that edges of fog can be judged pixel by pixel.
    Row{"FullTierByOpenGl", full_tier, " under edge tiles, 0 outside the colour-to-grey range"}
        .after(small_map)
        .with("SDL_RENDER_DRIVER=opengl")
        .on_a_display(),
    Row{"FullTierWithVisualRules", full_tier + "--native-density --mod-dir mod",
        "full tier at zoom 1 and native density: "}
        .after(visual_rules_mod + small_map),
    Row{"TiersWithoutACard", "--check-render-tiers --hardware-acceleration=basic", "is not capable of the accelerated"}
        .ending_with(77),
    Row{"RendererLadder", "--check-renderer-ladder", " passed"},
    // Each fault alone as well, so that no trial leans on what an earlier one has left behind.
    renderer_fault("Create", "create"),
    renderer_fault("Present", "present"),
    renderer_fault("Reset", "reset"),
    renderer_fault("Lost", "lost"),
    renderer_fault("Stall", "stall"),
    renderer_fault("Float", "float"),
    renderer_fault("Card", "card"),
    renderer_fault("Memory", "memory"),
    renderer_fault("FullMemory", "full-memory"),
    Row{"Interpolation", "--check-interpolation", "runner off the even path, between ticks: 120 frames"},
    Row{"UnitPlayout", "--check-unit-playout", "the pointer picks the mirrored runner where it is"},

    // Run modes.
    Row{"MenuSnapshot", headless + "--snapshot menu.ppm"}.then("test -s menu.ppm"),
    Row{"TracedCombat", headless + "--match-ticks 300 --combat 20 --busy-combat --seed 1 --trace-digest digest.txt "
                                   "--trace-units units.txt --snapshot match.ppm"}
        .then("test -s digest.txt -a -s units.txt -a -s match.ppm"),
    Row{"FrameLog", headless + "--match-ticks 60 --frame-rate 60 --frame-log frames.csv --scroll-camera --march "
                               "--follow --frame-clock 1000 --combat 10"}
        .then("test -s frames.csv"),
    Row{"Stage", headless + "--match-ticks 30 --stage stage.txt"}.after(
        R"(printf 'group A\nunit 0 ARMPW 40 0\nat 5 move A 600 600\nat 10 console +clock\nat 12 key F2\n)"
        R"(at 14 settings Graphics\n' > stage.txt)"),
    Row{"StageThatLeavesTheMatch", headless + "--match-ticks 30 --stage stage.txt",
        "left the match before the run was over"}
        .after(R"(printf 'at 5 key F2\nat 6 key E\nat 7 key M\nat 8 key Y\nat 8 key F2\n' > stage.txt)")
        .ending_with(1),
    Row{"Reclaim", headless + "--match-ticks 3000 --reclaim-check", "was gone at tick"},
    Row{"ReclaimCutShort", headless + "--match-ticks 3 --reclaim-check", "give it more --match-ticks"}.ending_with(1),
    Row{"MissionWithOrders", headless + "--campaign 'arm campaign' --mission 0 --match-ticks 600 --give-orders"},
    Row{"CoreMissionRestarted", headless + "--campaign 'core campaign' --mission 0 --match-ticks 30 --restart-at 10",
        "profile texts check: "},
    Row{"MissionWithoutItsTerrain", headless + "--game-dir game --campaign lost --mission 0 --match-ticks 1",
        "did not enter the mission: Campaign mission map 'lost.ota' is not available"}
        .after(R"(mkdir -p game/camps game/maps && ln -s "$CONTENT"/* game
                  printf '[HEADER]{campaignside=ARM;}[MISSION0]{missionfile=lost.ota;}' > game/camps/lost.tdf
                  printf '[GlobalHeader]{SCHEMACOUNT=1;[Schema 0]{Type=Easy;}}' > game/maps/lost.ota)")
        .ending_with(1),
    Row{"SavedAndLoaded", headless + "--match-ticks 60 --load a.sav"}.after(
        "game --headless-check --match-ticks 120 --save-after 60 --save-file a.sav --give-orders"),
    Row{"SaveBeyondTheLastTick", headless + "--match-ticks 10 --save-after 30", "the run ended at tick 10"}.ending_with(
        1),
    Row{"Benchmark", "--benchmark 60"},
    Row{"CapturedVideo", "--resolution 640x480 --frames 10 --capture-video a.mp4"}.then("test -s a.mp4"),
    Row{"LocalControl", "--local-control --frames 60"},
    Row{"Workbench", "--workbench --frames 60"},
});

}  // namespace
}  // namespace zq::test
