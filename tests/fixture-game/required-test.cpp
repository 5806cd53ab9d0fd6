// What the engine cannot do without: files, sequences of sprites, gadgets and sizes that it asks for by name.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "formats/fnt.h"
#include "formats/gui-layout.h"
#include "formats/pictures/gaf.h"
#include "formats/pictures/pcx.h"
#include "game.h"

namespace zq::test {
namespace {

using testing::IsEmpty;

// Splits at blanks and drops empty words, so doubled blanks do no harm. A name that itself holds a
// blank cannot be listed this way.
std::vector<std::string> words(std::string_view text) {
  std::vector<std::string> out;
  while (!text.empty()) {
    // Without a further blank, find gives npos, and the minimum turns that into the end of the
    // text. For "ab c" the first round takes "ab" and leaves "c"; the second takes "c", and the
    // limited prefix leaves an empty text.
    const std::size_t end = std::min(text.find(' '), text.size());
    if (end > 0) out.emplace_back(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return out;
}

// The compiler joins these pieces into one string, so each piece but the last must end with a
// blank. Without it, the last name of one line and the first of the next would become a single
// path.
constexpr const char* files =
    "gamedata/content-root.tdf gamedata/moveinfo.tdf gamedata/sidedata.tdf gamedata/los.tdf gamedata/meteor.tdf "
    "gamedata/sound.tdf gamedata/allsound.tdf gamedata/version.tdf gamedata/help.tdf gamedata/translate.tdf "
    "palettes/palette.pal palettes/guipal.pal palettes/palette.lht palettes/palette.shd download/fxlab.tdf "
    "ai/default.txt "
    "maps/multiplay.tdf camps/useonly/fxall.tdf Data/1.zrb Data/2.zrb Data/3.zrb Data/4.zrb Data/5.zrb "
    "music/02.wav music/03.wav music/04.wav music/05.wav music/06.wav music/07.wav music/08.wav music/09.wav "
    "music/replacement-kinds.txt "
    "fonts/comix.fnt fonts/smlfont.fnt fonts/fxafont.fnt fonts/fxcfont.fnt";

// One demand on an archive: each sequence in names must be there with at least the given number of
// frames. Case does not matter in these names.
struct Sequences {
  const char* file;
  std::size_t frames;  // each has that many or more
  const char* names;
};
// An archive has a row for each number of frames that is asked of it, so the same file may stand
// in several rows. It is then opened and parsed again for each of them.
constexpr Sequences sequences[] = {
    {"anims/vismasks.gaf", 16, "vismask"},
    {"anims/fx.gaf", 3, "smoke_1 smoke_2"},
    {"anims/fx.gaf", 4,
     "flamestream fire1 alfboom1 explosion explode2 explode3 explode4 explode5 nuke1 h2oboom2 lavasplash cannonshell "
     "plasmasm plasmamd ultrashell"},
    {"anims/fx.gaf", 10, "radlogo radlogohigh nuclogo"},
    {"anims/fx.gaf", 1, "shadow"},
    {"textures/logos.gaf", 10, "32xlogos"},
    {"anims/hattfont12.gaf", 256, "font"},
    {"anims/hattfont11.gaf", 256, "font"},
    {"anims/commongui.gaf", 9, "BackTile LISTBOX TEXTINPUT"},
    {"anims/commongui.gaf", 28, "BUTTONS0 stagebuttn1 stagebuttn2 stagebuttn3 stagebuttn4"},
    {"anims/commongui.gaf", 4, "CHECKBOX"},
    {"anims/commongui.gaf", 20, "SLIDERS"},
    {"anims/commongui.gaf", 2, "LIGHTBAR"},
    {"anims/mainmenu.gaf", 3, "SINGLE MULTI INTRO EXIT Credits"},
    {"anims/skirmish.gaf", 3, "skirmname skirmmet"},
    {"anims/skirmish.gaf", 2, "SIDEx"},
    {"anims/skirmish.gaf", 11, "ally_icons"},
    {"anims/fog.gaf", 14, "Black1 Black2 Black3 Black4 Gray1 Gray2 Gray3 Gray4"},
    {"anims/cursors.gaf", 1,
     "cursornormal cursorselect cursorattack cursorairstrike cursortoofar cursorcapture cursordefend cursorrepair "
     "cursorpatrol cursorpickup cursorteleport cursorrevive cursorreclamate cursorload cursorunload cursormove "
     "cursorfindsite cursorred cursorgrn cursorhourglass pathicon"},
    {"anims/talk.gaf", 1, "CONSOLE"},
    {"anims/fxaint.gaf", 1, "PANELSIDE PANELTOP PANELBOT"},
    {"anims/fxaint.gaf", 3,
     "ARMORDERS ARMBUILD ARMMOVE ARMSTOP ARMATTACK ARMDEFEND ARMPATROL ARMRECLAIM ARMREPAIR ARMCAPTURE ARMLOAD "
     "ARMUNLOAD "
     "ARMBLAST ARMONOFF ARMCLOAK ARMPREV ARMNEXT IGPATCH"},
    {"anims/fxaint.gaf", 4, "ARMMOVEORD ARMFIREORD"},
    {"anims/fxcint.gaf", 1, "PANELSIDE PANELTOP PANELBOT"},
    {"anims/fxcint.gaf", 3,
     "CORORDERS CORBUILD CORMOVE CORSTOP CORATTACK CORDEFEND CORPATROL CORRECLAIM CORREPAIR CORCAPTURE CORLOAD "
     "CORUNLOAD "
     "CORBLAST CORONOFF CORCLOAK CORPREV CORNEXT IGPATCH"},
    {"anims/fxcint.gaf", 4, "CORMOVEORD CORFIREORD"},
    {"anims/allies.gaf", 4, "ALLYx"},
    {"anims/allies.gaf", 11, "TEAMICONSx"},
    {"anims/control.gaf", 11, "TEAMICONSx"},
    {"anims/igtitles.gaf", 1, "igvictory igdefeat igpaused"},
    {"anims/newgame.gaf", 4, "Side0 Side1"},
    {"anims/endmsn.gaf", 3, "Start"},
    {"anims/selprov.gaf", 3, "SERVICEx"},
    {"anims/greenbrief.gaf", 1, "GreenPan GreenRotate"},
    {"anims/archibrief.gaf", 1, "ArchiPan ArchiRotate"},
    {"anims/wdesertbrief.gaf", 1, "WDesPan WDesertRotate"},
    {"anims/desertbrief.gaf", 1, "DDesPan DDesRotate"},
    {"anims/lavabrief.gaf", 1, "LavaPan LavaRotate"},
    {"anims/marsbrief.gaf", 1, "MarsPan MarsRotate"},
    {"anims/lunarbrief.gaf", 1, "LunarPan LunarRotate"},
    {"anims/lunar2brief.gaf", 1, "Lunar2Pan Lunar2Rotate"},
    {"anims/metalbrief.gaf", 1, "MetalPan MetalRotate"},
    {"anims/armwar_gadget.gaf", 3, "ARMWAR"},
    {"anims/armflea_gadget.gaf", 3, "ARMFLEA"},
};

// A panel's file is "guis/" plus name plus ".gui". The gadgets are parted by blanks and, unlike
// the sequences above, must match in case.
struct Panel {
  const char* name;
  const char* gadgets;
};
// A '?' before a gadget means that it must be there but start out inactive. One without the mark
// must be active.
constexpr Panel panels[] = {
    {"mainmenu", "SINGLE MULTI INTRO EXIT Credits DebugString"},
    {"single", "NewCamp Skirmish AnyMsn LoadGame Options PrevMenu"},
    {"skirmish",
     "SelectMap Difficulty Mapping CommanderDeath StartLocation LineOfSight Start PrevMenu MapName HELPTEXT"},
    {"selmap", "MAPNAMES SLIDER MAPPIC MAPNAME SIZE DESCRIPTION LOAD PREVMENU"},
    {"startopt", "SOUND VISUALS SPEEDS MUSIC PREV CANCEL"},
    {"sound", "SOUND VISUALS SPEEDS MUSIC FXVOL MODE SPEECH TEST RESTORE UNDO VOLTEXT"},
    {"sounds", "SOUND VISUALS SPEEDS MUSIC FXVOL MODE SPEECH TEST RESTORE UNDO VOLTEXT"},
    {"visuals", "SOUND ANTI BSHADOWS SHADING RESTORE UNDO GAMMA VIDSLDR VIDVAL"},
    {"selvmode", "VIDSLDR VIDVAL OK"},
    {"speeds", "SOUND GAME SCREEN MAXLINES TXTSCROL MAXLINESTEXT TEXTSCROLLTEXT UNITCHAT LEFTCLICK RESTORE UNDO"},
    {"music", "SOUND MUSICVOL NOTRAK TRACKMODE TRACKTYPE CDPREV CDSTOP CDPLAY CDNEXT RESTORE UNDO"},
    {"msgbox", "OK"},
    {"help", "Page OK"},
    {"yesorno", "TITLE CHOICE1 CHOICE2"},
    {"demomsg", "OK GotoWebsite"},
    {"talk", "CONSOLE"},
    {"unitinfox", "NAME HOTR DONE"},
    {"armgen",
     "ARMORDERS ARMBUILD ARMMOVE ARMSTOP ARMATTACK ARMDEFEND ARMPATROL ARMRECLAIM ARMREPAIR ARMCAPTURE ARMLOAD "
     "ARMUNLOAD "
     "ARMBLAST ARMONOFF ARMCLOAK ARMMOVEORD ARMFIREORD ARMSELFD"},
    {"corgen",
     "CORORDERS CORBUILD CORMOVE CORSTOP CORATTACK CORDEFEND CORPATROL CORRECLAIM CORREPAIR CORCAPTURE CORLOAD "
     "CORUNLOAD "
     "CORBLAST CORONOFF CORCLOAK CORMOVEORD CORFIREORD CORSELFD"},
    {"armopt", "OK MISSION PREFS SAVEGAME LOADGAME HELP EXIT"},
    {"coropt", "OK MISSION PREFS SAVEGAME LOADGAME HELP EXIT"},
    {"exitmenu", "?RESTART MAINMENU EXITGAME CANCEL"},
    {"restart", "MISSIONNAME MISSIONNAME1 Difficulty RESTART CANCEL"},
    {"gameoptions", "OK"},
    {"prefs", "SOUND VISUALS SPEEDS MUSIC PREV CANCEL"},
    {"soundsrt", "FXVOL MODE SPEECH TEST RESTORE UNDO VOLTEXT"},
    {"visualrt", "ANTI BSHADOWS SHADING GAMMA VIDSLDR RESTORE UNDO"},
    {"speedsrt", "GAME SCREEN MAXLINES TXTSCROL UNITCHAT LEFTCLICK RESTORE UNDO"},
    {"musicrt", "MUSICVOL NOTRAK TRACKMODE TRACKTYPE CDPREV CDSTOP CDPLAY CDNEXT"},
    {"tabmenu", "OPTIONS SHARE ALLIES CONTROL CANCEL"},
    {"share", "PLYRLIST METAL ENERGY METAL# ENERGY# SHARUNIT MAPINFO OK"},
    {"allies", "PLAYER0 PLAYER9 LOGO0 LOGO9 ALLYx TEAMICONSx VICTORY OK"},
    {"control", "PLAYER0 PLAYER9 LOGO0 LOGO9 WATCHING GAMEOPEN OK"},
    {"loadgame",
     "GAMES SLIDER GAMENAME RADAR TITLE GAMETYPE MISSION CAMPTEXT CAMPAIGN TIME SIDE DIFF LOAD CANCEL DELETE"},
    {"newgame", "Campaign Missions CampaignKnob MissionsKnob Arm Core Side0 Side1 Difficulty Start PrevMenu"},
    {"endmsn", "Missions KNOB Start LoadGame SaveGame Difficulty MainMenu AdjustDiff"},
    {"msnbrief", "TextRegion MOREBAR PrevMenu SHUTUP Start PANORAMA PLANET"},
    {"selprov", "DPLAY SERVICEx SELECT SETTINGS PREVMENU"},
    {"tcp", "ADDRESS OK PREV"},
    {"selgame",
     "GAMENAME PLAYERS MAPNAME STATUS METAL ENERGY PING COMMANDER FULLMAP LOS NICKNAME PASSWORD PASSWORDTEXT "
     "JOINGAME WATCH UPDATE STARTNEW PREVMENU"},
    {"newmulti", "GAMENAME NICKNAME PASSWORD OK CANCEL"},
    {"lounge2",
     "OUTPUT MESSAGE MAPNAME MAXUNITSTEXT METALTEXT ENERGYTEXT MAXUNITS METAL ENERGY MAP START RESTRICTIONS PREVMENU "
     "COMMANDER MAPPING LOSTYPE WATCHING CHEATING FIXEDLOC GAMEOPEN SYNCHING battlestart PLAYERx READYx LOGOx SIDEx "
     "PINGx ALLYx TEAMICONSx"},
    {"viewmap", "MAPPIC MAPNAME SIZE DESCRIPTION OK"},
    {"restrict2",
     "DESCLIST PICLIST SLIDER0 SLIDER11 SCROLLSLIDER COUNT0 COUNT11 ENERGYTEXT METALTEXT Load Save Reset OK Cancel"},
    {"timeout", "OUTPUT TALK NAME TIMETEXT REJECT"},
    {"armdl", "ARMORDERS ARMPREV ARMNEXT IGPATCH"},
    {"cordl", "CORORDERS CORPREV CORNEXT IGPATCH"},
    {"armlab1", "ARMORDERS ARMPREV ARMNEXT ARMPW ARMMOVE ARMPATROL ARMSTOP"},
    {"fxasilo1", "ARMORDERS FXMAKENUKE"},
    {"fxcsilo1", "CORORDERS FXMAKEANTI"},
};

// Pictures that share one size, given as paths below "bitmaps/" without the ending, so a name may
// include a folder, as "glamour/arm01" does. The size must match exactly.
struct Picture {
  const char* names;
  int width, height;
};
constexpr Picture pictures[] = {
    {"frontendx singlebg skirmsetup4x options4x optsound4x optvisual4x optinterface4x optmusic4x loadgame2bg "
     "armguisidetile corguisidetile mbriefarm mbriefcor newcampaign4 newcampaign4x playanygame4 outcome0 outcome1 "
     "glamour/arm01 selconnect2",
     640, 480},
    {"dselectmap2", 480, 360},
    {"dhelp", 440, 400},
    {"demotextbg", 640, 400},
    {"drestart", 320, 200},
    {"gamesettings", 280, 320},
    {"dloadgame2 dsavegame2", 480, 360},
};

// A layout that cannot be parsed gives a fault and an empty result. The callers can go on with it,
// but the panel test then also reports each active or inactive gadget that it wanted from that
// file.
ui::gui_layout::Layout layout_of(Game& game, const std::string& path) {
  auto layout = ui::gui_layout::parse(game.bytes(path));
  if (layout) return std::move(*layout.value);
  game.fault(path, layout.error.message);
  return {};
}

// Sequence names in the tables above are parted by blanks, so theirs are written as '_'.
std::string spaced(std::string name) {
  // "smoke_1" in a table thus looks for a sequence called "smoke 1". Since each '_' is replaced, a
  // sequence with a real underscore in its name could not be found through these tables.
  std::replace(name.begin(), name.end(), '_', ' ');
  return lower(name);
}

}  // namespace

TEST(FixtureGame, HoldsEveryRequiredFileAndSprite) {
  Game game;
  // The result is not needed here, as require is called only for the fault that a missing file
  // leaves in game.faults.
  for (const std::string& path : words(files)) game.require("the engine", path);
  for (const Sequences& wanted : sequences) {
    // A missing archive is reported once, and its sequences are skipped, because there is nothing
    // to parse.
    if (!game.require("the engine", wanted.file)) continue;
    const auto archive = formats::gaf::parse(game.bytes(wanted.file), formats::gaf::PixelData::decode, 65535);
    if (!archive) {
      game.fault(wanted.file, archive.error.message);
      continue;
    }
    for (const std::string& name : words(wanted.names)) {
      const auto& all = archive.value->sequences;
      // Both sides are lowered, the table's name within spaced, so the spelling in the archive may
      // differ in case.
      const auto found =
          std::find_if(all.begin(), all.end(), [&](const auto& s) { return lower(s.name) == spaced(name); });
      // One fault covers both a missing sequence and one with too few frames. The end must be
      // tested first, before found is read. Extra frames are accepted.
      if (found == all.end() || found->frames.size() < wanted.frames) game.fault(wanted.file, name + " lacks frames");
    }
  }
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, PanelsHoldTheGadgetsThatTheyAreAskedFor) {
  Game game;
  for (const Panel& panel : panels) {
    const std::string path = "guis/" + std::string(panel.name) + ".gui";
    if (!game.require("the engine", path)) continue;
    const auto layout = layout_of(game, path);
    for (const std::string& word : words(panel.gadgets)) {
      const bool shown = !word.starts_with('?');  // the others the engine shows when it needs them
      // The bool serves as an offset of 0 or 1 and cuts off the mark. "?RESTART" gives shown as
      // false and the name "RESTART", while "MAINMENU" stays whole.
      const std::string name = word.substr(!shown);
      // Name and state must fit on the same gadget. A gadget with the right name but the wrong
      // active state is therefore reported as missing.
      if (std::none_of(layout.begin(), layout.end(),
                       [&](const auto& g) { return g.common.name == name && (g.common.active != 0) == shown; }))
        game.fault(path, "the gadget " + name + " is missing");
    }
  }
  EXPECT_THAT(game.faults, IsEmpty());
}

// Each button of a unit's pages has art in three states, and stands inside the side column.
TEST(FixtureGame, BuildPagesShowWhatTheyBuild) {
  Game game;
  // Counted over the pages of all units, for the lower bound at the end. Without it, the test
  // would pass if no page were found at all.
  int buttons = 0;
  for (const std::string& unit : game.list("units", ".fbi")) {
    const std::string name = std::filesystem::path(unit).stem().string();
    // A missing picture is only noted, and the unit's pages are still looked at.
    game.require(unit, "unitpics/" + name + ".pcx");
    // Pages are numbered from 1, and the first missing number ends the row. For "armlab" the loop
    // asks for "guis/armlab1.gui", then "guis/armlab2.gui". A page after a gap is not checked, and
    // a unit without pages passes.
    for (int page = 1; game.has("guis/" + name + std::to_string(page) + ".gui"); ++page) {
      const std::string stem = name + std::to_string(page), path = "guis/" + stem + ".gui";
      // A page brings its own archive of the same stem, so "guis/armlab1.gui" goes with
      // "anims/armlab1.gaf". Without that archive the page's gadgets cannot be compared, and the
      // loop moves on to the next page.
      if (!game.require(path, "anims/" + stem + ".gaf")) continue;
      const auto art =
          formats::gaf::parse(game.bytes("anims/" + stem + ".gaf"), formats::gaf::PixelData::decode, 65535);
      for (const auto& gadget : layout_of(game, path)) {
        const auto& at = gadget.common;
        // A gadget may touch the edge but not cross it: 64 wide at x 64 ends at 128 and fits,
        // while at x 65 it would be reported. Gadgets with an id of 0 are exempt from this check.
        if (at.id != 0 && (at.xpos + at.width > 128 || at.ypos + at.height > 352))
          game.fault(path, at.name + " leaves the column");
        if (at.commonattribs == 0 || at.name == "IGPATCH") continue;  // a free place
        ++buttons;
        const auto found = std::find_if(art.value->sequences.begin(), art.value->sequences.end(),
                                        [&](const auto& s) { return lower(s.name) == lower(at.name); });
        // The three states are frames of one sequence that bears the gadget's name, so fewer than
        // three frames count as no art.
        if (found == art.value->sequences.end() || found->frames.size() < 3) game.fault(path, at.name + " has no art");
        // With a value of 4 the gadget's name is also the name of a unit, which must have its own
        // file. Gadgets with other values need only their art.
        if (at.commonattribs == 4) game.require(path, "units/" + lower(at.name) + ".fbi");
      }
    }
  }
  EXPECT_GE(buttons, 30);
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, PicturesAndFontsHaveTheirSizes) {
  Game game;
  for (const Picture& wanted : pictures)
    for (const std::string& name : words(wanted.names)) {
      const std::string path = "bitmaps/" + name + ".pcx";
      if (!game.require("the engine", path)) continue;
      const auto image = decode_pcx(game.bytes(path));
      if (!image) {
        // The palette is tested along with the size: a picture of the right size that brings no
        // palette of its own fails as well. The branches are exclusive, so the size is read only
        // after a successful parse.
        game.fault(path, image.error.message);
      } else if (image.value->width != wanted.width || image.value->height != wanted.height || !image.value->palette) {
        game.fault(path, "has another size, or no colours of its own");
      }
    }
  // The first two fonts are drawn from sprite archives and the third from a font file, but all
  // three parse into something that measure_text accepts.
  const auto large = formats::fnt::parse_gaf(game.bytes("anims/hattfont12.gaf"));
  const auto small = formats::fnt::parse_gaf(game.bytes("anims/hattfont11.gaf"));
  const auto message = formats::fnt::parse_fnt(game.bytes("fonts/comix.fnt"));
  // The lines below read through all three results, so the test must stop here if one of them
  // failed.
  ASSERT_TRUE(large && small && message);
  EXPECT_EQ(large.value->glyphs['I']->height, 12);
  EXPECT_EQ(small.value->glyphs['I']->height, 10);
  EXPECT_EQ(small.value->glyphs['I']->width, 3);
  // Pointers keep the fonts from being copied into the list. Taking the address of the
  // dereferenced value gives all three the same pointer type, which the braces need.
  for (const auto* font : {&*large.value, &*small.value, &*message.value})
    for (const char c : std::string_view("Az09~\xE4\xF6\xFC\xDF\xE9\xE8\xE7\xF1\xBF"))
      EXPECT_GT(formats::fnt::measure_text(*font, std::string_view(&c, 1)), 1u) << int{c};
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, EverySoundThatIsNamedCanBeHeard) {
  Game game;
  // An empty name means silence and passes. Otherwise the file must be there and begin with
  // "RIFF"; nothing after those four bytes is looked at. The check for the file comes first, so
  // that the text of a missing one is not asked for.
  auto hear = [&](const std::string& who, const std::string& name) {
    if (name.empty()) return;
    const std::string path = "sounds/" + lower(name) + ".wav";
    if (game.require(who, path) && !game.text(path).starts_with("RIFF")) game.fault(path, "is no sound");
  };
  for (const std::string& path : game.list("weapons", ".tdf")) {
    const auto weapons = game.document(path);
    for (u32 i = 0; i < weapons.root.child_count; ++i)
      for (const char* key : {"soundstart", "soundhit", "soundwater"})
        hear(weapons.root.children[i]->name, value(weapons.root.children[i], key));
  }
  const auto voices = game.document("gamedata/sound.tdf"), names = game.document("gamedata/allsound.tdf");
  for (const auto* document : {&voices, &names})
    for (u32 i = 0; i < document->root.child_count; ++i) {
      const auto* block = document->root.children[i];
      // In these two files each property of a block names a sound, whatever its key, so the keys
      // need no list here.
      for (u32 k = 0; k < block->property_count; ++k) hear(block->name, block->properties[k].value);
    }
  // An empty value passes in hear, so the sounds that the two commanders cannot do without are
  // asked for separately.
  for (const char* unit : {"ARMCOM", "CORCOM"})
    for (const char* key : {"select1", "ok1"})
      if (value(formats::tdf::find_child(&voices.root, unit), key).empty())
        game.fault(unit, std::string("does not say ") + key);
  // These names stand in the test itself, so they are checked even if no file read above mentions
  // them.
  for (const char* name : {"explode", "xplomed2", "honk", "sing"}) hear("the engine", name);
  EXPECT_THAT(game.faults, IsEmpty());
}

TEST(FixtureGame, BriefingsAreHeardOverTheMenusMusic) {
  Game game;
  // Gives a measure of the mean strength of the samples, taken as 16 bits with the low byte first.
  // Channels and sample rate are not read from the header, so the files compared must hold samples
  // of this kind.
  const auto loudness = [&](const std::string& path) {
    // The samples are taken to start right after a header of 44 bytes, as in a plain PCM WAV file
    // without further chunks.
    constexpr std::size_t header = 44;
    const std::vector<u8> file = game.bytes(path);
    f64 power = 0;
    // Stepping by two with i + 1 in the condition leaves out an odd byte at the end.
    for (std::size_t i = header; i + 1 < file.size(); i += 2)
      power += std::pow(static_cast<i16>(file[i] | file[i + 1] << 8), 2);
    // The sum is divided by bytes, two for each sample, so the result is the root mean square
    // divided by the root of two. As loudness is only compared with loudness, this factor cancels
    // out.
    return std::sqrt(power / static_cast<f64>(file.size() - header));
  };
  const f64 music = loudness("sounds/fxhum.wav");
  // If the music measures 1000, a briefing must come out above 1400, which is close to 3 decibels
  // more. Each briefing is judged by its mean over the whole file, so long pauses lower its
  // result.
  for (const std::string& path : game.list("camps/briefs", ".wav")) EXPECT_GT(loudness(path), 1.4 * music) << path;
}

}  // namespace zq::test
