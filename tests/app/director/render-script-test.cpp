// The program films the script of its own manual, and other programs judge the film.
#include <fstream>
#include <sstream>

#include "../front-end/checked-program.h"
#include "base/sha256.h"

namespace zq::test {
namespace {

namespace fs = std::filesystem;
using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// The size of the example's frames, by which still() and equal_share() find their pixels.
constexpr std::size_t width = 640, height = 360;
using Picture = std::vector<u8>;

std::string text_of(const fs::path& path) {
  const auto bytes = read_file(path);
  return {bytes.begin(), bytes.end()};
}

// Takes what lies between the first fence of that language and the next one, without the fences.
std::string example(const std::string& language) {
  const std::string page = text_of(source_folder() / "docs/director.md"), fence = "```" + language + "\n";
  const std::size_t begin = page.find(fence) + fence.size();
  return page.substr(begin, page.find("```", begin) - begin);
}

// Of the pixels in a rectangle, in percent.
std::size_t equal_share(const Picture& a, const Picture& b, std::size_t left, std::size_t right,
                        std::size_t rows = height) {
  std::size_t equal = 0;
  for (std::size_t y = 0; y < rows; ++y) {
    for (std::size_t at = (y * width + left) * 3; at < (y * width + right) * 3; at += 3)
      equal += a[at] == b[at] && a[at + 1] == b[at + 1] && a[at + 2] == b[at + 2];
  }
  // Rounds down, so 100 means that every pixel is equal: one different pixel in 320 by 360 gives
  // 115199 * 100 / 115200 = 99.
  return equal * 100 / (rows * (right - left));
}

// Puts the manual's stage and script into the test's folder, where shell() runs its commands.
// Without --output, a render writes to a folder named after its script.
struct RenderScript : CheckedProgram {
  RenderScript() {
    std::ofstream{folder / "ambush.stage"} << example("text");
    write_script("ambush.zqscript");
  }

  // Replaces the first occurrence of each text, one change after the other. If the example no
  // longer contains a text, replace throws, so an outdated change can't go unnoticed. A key
  // changed to # makes the rest of its line a YAML comment.
  void write_script(const std::string& name, std::initializer_list<std::pair<std::string, std::string>> changes = {}) {
    std::string text = example("yaml");
    for (const auto& [from, to] : changes) text.replace(text.find(from), from.size(), to);
    std::ofstream{folder / name} << text;
  }
  // Clears log first, so it holds the output of the last command only. still() runs a command as
  // well: check the log of a render before taking its stills.
  bool shell(const std::string& command) {
    log.clear();
    return run("cd " + quoted(folder.path()) + " && unset DISPLAY && " + command, &log);
  }
  // The environment is shell text in front of the command, so it may also hold whole commands that
  // end in a semicolon. The shell itself ends with the status of echo, so the program's own is
  // read from the last "status " in the log, 7 characters long.
  int render(const std::string& options, const std::string& environment = "ZQ_DIRECTOR_ENCODER=none") {
    shell(environment + " " + quoted(program_folder() / "HalveksBrunmark") +
          " --preferences-file p.conf --render-script " + options + " 2>&1; echo status $?");
    return std::stoi(log.substr(log.rfind("status ") + 7));
  }
  // File names carry the frame in six digits: frame 200 of ambush is
  // ambush/ambush-still-000200.png.
  Picture still(const std::string& name, int frame) {
    const std::string number = std::to_string(frame);
    EXPECT_TRUE(shell("ffmpeg -y -loglevel error -i " + name + "/" + name + "-still-" +
                      std::string(6 - number.size(), '0') + number + ".png -f rawvideo -pix_fmt rgb24 still.rgb"))
        << log;
    Picture pixels = read_file(folder / "still.rgb");
    // Keeps equal_share() inside the picture even if the decoded file is short.
    pixels.resize(width * height * 3);
    return pixels;
  }
};

TEST_F(RenderScript, TheSelfChecksPass) {
  EXPECT_TRUE(passes("--check-director-view --snapshot view.ppm")) << log;
  EXPECT_THAT(log, HasSubstr(" point sounds; "));
  EXPECT_TRUE(exists(folder / "view-director-wide.ppm"));
  EXPECT_TRUE(passes("--check-director-render")) << log;
  EXPECT_THAT(log, HasSubstr("the second chunk alone draws the same frames"));
}

// Its name would be an option, a protocol, the end of an address or the end of a quotation.
TEST_F(RenderScript, TheFilmIsWhatPlayersExpectWhateverItIsCalled) {
  write_script("-y:it's.zqscript");
  ASSERT_EQ(render("\"./-y:it's.zqscript\" --output a:b#", "ZQ_DIRECTOR_PRESET=superfast"), 0) << log;
  EXPECT_THAT(log, AllOf(HasSubstr("360 frames in 3 chunks"), Not(HasSubstr("warning"))));
  ASSERT_TRUE(shell("ffprobe -v error -count_packets -show_streams \"./a:b#/-y:it's.mp4\"")) << log;
  // The streams are listed in order, so everything from index=1 on belongs to the sound.
  const std::string video = log.substr(0, log.find("index=1")), sound = log.substr(video.size());
  // The line breaks on both sides ask for a whole line, so that coded_width=640 can't pass for
  // width=640. At 60 a second, 360 frames last six seconds.
  for (const char* line :
       {"codec_name=h264", "profile=High", "pix_fmt=yuv420p", "color_space=bt709", "color_primaries=bt709", "width=640",
        "height=360", "avg_frame_rate=60/1", "nb_read_packets=360", "duration=6.000000"})
    EXPECT_THAT(video, HasSubstr(std::string{"\n"} + line + "\n"));
  for (const char* line : {"codec_name=aac", "channels=2", "sample_rate=48000", "duration=6.000000"})
    EXPECT_THAT(sound, HasSubstr(std::string{"\n"} + line + "\n"));
  // Each chunk leaves a film, a sound and a list of frames; the whole film and the manifest make
  // it eleven.
  EXPECT_EQ(std::distance(fs::directory_iterator{folder / "a:b#"}, {}), 3 * 3 + 2) << "nothing of the work is left";
}

TEST_F(RenderScript, RendersAreAlikeWithAnyThreadsAndFromAnyChunk) {
  // The empty PATH shows that no ffmpeg is needed when the encoder is none.
  ASSERT_EQ(render("ambush.zqscript --draw-threads 1 --stills 200", "PATH= ZQ_DIRECTOR_ENCODER=none"), 0) << log;
  ASSERT_EQ(render("ambush.zqscript --draw-threads 5 --output again"), 0) << log;
  EXPECT_THAT(text_of(folder / "ambush/ambush.manifest"), HasSubstr("\nframes 360\n"));
  EXPECT_EQ(text_of(folder / "ambush/ambush.manifest"), text_of(folder / "again/ambush.manifest"));
  // Chunks have 120 frames, so frame 200 is in chunk 1. The digest listed there must be that of
  // the decoded still.
  EXPECT_THAT(
      text_of(folder / "ambush/ambush-001.frames"),
      HasSubstr("\n200 100 " + base::sha256::digest_text(base::sha256::digest_of(still("ambush", 200))) + "\n"));

  // Chunk 2 drawn alone must sound as it does in the whole film, though nothing before it was
  // rendered. A part gets no manifest.
  ASSERT_EQ(render("ambush.zqscript --chunks 2 --output part"), 0) << log;
  const auto sound = read_file(folder / "ambush/ambush-002.wav");
  EXPECT_EQ(read_file(folder / "part/ambush-002.wav"), sound);
  EXPECT_FALSE(exists(folder / "part/ambush.manifest") || exists(folder / "part/ambush-001.wav"));
  ASSERT_EQ(render("ambush.zqscript --chunks 2 --output part --mute"), 0) << log;
  EXPECT_THAT(log, HasSubstr("120 frames with 0 sounds"));
  // The muted sound differs, so the comparison above was not one of silence with silence.
  EXPECT_NE(read_file(folder / "part/ambush-002.wav"), sound);
}

// The same shots with plain cuts tell what each transition leads to.
TEST_F(RenderScript, StillsShowTheTransitionsAndNoInterfaceUnlessAsked) {
  write_script("cuts.zqscript", {{"transition: { type: fade", "#"},
                                 {"transition: { type: wipe", "#"},
                                 {"transition: { type: dissolve", "#"},
                                 {"transition: { type: checkerboard", "#"}});
  for (const std::string name : {"ambush", "cuts"})
    ASSERT_EQ(render(name + ".zqscript --stills 0,10,11,127,187,247,255,307"), 0) << log;
  const auto both = [&](int frame) { return std::pair{still("ambush", frame), still("cuts", frame)}; };
  const Picture black(width * height * 3);
  EXPECT_LT(equal_share(still("ambush", 10), still("ambush", 11), 0, width), 50u) << "the spring moves in every frame";
  EXPECT_EQ(still("ambush", 127), black);
  const auto [wiped, wiped_to] = both(187);
  // Halfway through the wipe, the left half already shows the next shot and the right half does
  // not.
  EXPECT_EQ(equal_share(wiped, wiped_to, 0, width / 2), 100u);
  EXPECT_LT(equal_share(wiped, wiped_to, width / 2, width), 50u);
  const auto [mixed, mixed_to] = both(247);
  EXPECT_LT(equal_share(mixed, mixed_to, 0, width), 50u);
  // By frame 255 the dissolve seen at 247 is over, and both films show the same picture again.
  EXPECT_EQ(both(255).first, both(255).second);
  const auto [checked, checked_to] = both(307);
  EXPECT_EQ(equal_share(checked, checked_to, 0, 40, 40), 100u);
  EXPECT_LT(equal_share(checked, checked_to, 40, 80, 40), 50u);

  write_script("ux.zqscript", {{"showUx: false", "showUx: true"}, {"length: 2", "length: 0.5"}});
  ASSERT_EQ(render("ux.zqscript --chunks 0 --stills 0,11"), 0) << log;
  EXPECT_GT(equal_share(still("ux", 0), still("ux", 11), 0, 64), 80u) << "the side column stands still";
  // Without the interface, the same 64 columns change, so it is the side column that stood still
  // above.
  EXPECT_LT(equal_share(still("ambush", 0), still("ambush", 11), 0, 64), 50u);
}

TEST_F(RenderScript, WhatGoesWrongIsToldAndEndsWithStatusOne) {
  write_script("endless.zqscript", {{"endTick", "#"}});
  write_script("odd.zqscript", {{"framerate: 60", "framerate: fast"}});
  write_script("slow.zqscript", {{"duration: 0.25", "duration: 2"}});
  std::ofstream{folder / "junk.bmd"} << "junk";
  write_script("junk.zqscript", {{"stage: ambush.stage", "demo: junk.bmd"}});
  // Both scripts answer the -version call with success, so the program goes on to send frames. One
  // ends without reading them, the other reads them all and then returns 3, hence two messages.
  // PATH holds only the script's folder, so cat is called by its full path.
  for (const auto& [name, end] : {std::pair{"dying", "exit 3"}, {"failing", "/bin/cat >/dev/null; exit 3"}}) {
    create_directory(folder / name);
    std::ofstream{folder / name / "ffmpeg"} << "#!/bin/sh\n[ \"$4\" = -version ] && exit 0\n" << end << "\n";
    permissions(folder / name / "ffmpeg", fs::perms::owner_all);
  }
  // Each text is only the part of the message right after the program's prefix; more may follow.
  const struct {
    const char *options, *environment, *text;
  } cases[] = {
      {"ambush.stage", "",
       "--render-script reads a director script (.zqscript) or bundle (.zqmovie), not ambush.stage"},
      {"none.ZQMOVIE", "", "cannot read the bundle none.ZQMOVIE: No such file"},
      {"endless.zqscript", "", "endless.zqscript: a script that plays a stage ends at director.endTick"},
      {"odd.zqscript", "", "odd.zqscript: output.framerate (line 6, column 14) "},
      {"slow.zqscript", "",
       "slow.zqscript: director.shots[1].transition.duration: 120 frames, longer than the shot's 60"},
      {"junk.zqscript", "", "no extension of this build replays junk.bmd"},
      {"ambush.zqscript --chunks 2-3", "", "--chunks 2-3: the video has 3 chunks, 0 to 2"},
      {"ambush.zqscript --stills 360", "", "--stills 360: the video has 360 frames, 0 to 359"},
      {"ambush.zqscript --chunks 1 --stills 5", "",
       "--stills 5: the frame is in chunk 0, which the render does not draw"},
      {"ambush.zqscript", "ZQ_DIRECTOR_ENCODER=None", "ZQ_DIRECTOR_ENCODER is none or unset, not None"},
      {"ambush.zqscript", "ZQ_DIRECTOR_PRESET=-y",
       "ZQ_DIRECTOR_PRESET names a libx264 preset, such as veryfast, not -y"},
      {"ambush.zqscript", "PATH=/none", "cannot start ffmpeg, which rendering needs on PATH (ZQ_DIRECTOR_ENCODER=none"},
      {"ambush.zqscript", "PATH=dying", "ffmpeg stopped taking frames: "},
      {"ambush.zqscript", "PATH=failing", "ffmpeg failed (exit status 3); its messages are above"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(render(c.options, c.environment), 1) << c.text;
    EXPECT_THAT(log, HasSubstr(std::string{"zaqmire: director: "} + c.text));
  }
}

// The last bytes of the film are those that tell a player where its pictures are.
TEST_F(RenderScript, AFilmThatTheDiskCannotTakeToItsEndFails) {
  const std::string options = "ambush.zqscript --chunks 2 --mute", fast = "ZQ_DIRECTOR_PRESET=superfast";
  ASSERT_EQ(render(options, fast), 0) << log;
  // The limit lands 1 to 512 bytes below the size just measured, even for a multiple of 512: 1024
  // bytes give (1024 - 1) / 512 = 1 block.
  const auto blocks = (file_size(folder / "ambush/ambush-002.mp4") - 1) / 512;
  // ffmpeg inherits the ignored XFSZ, so writing past the limit fails with an error; otherwise the
  // signal would kill it before it could exit with status 1.
  EXPECT_EQ(render(options, "trap '' XFSZ; ulimit -f " + std::to_string(blocks) + "; " + fast), 1);
  EXPECT_THAT(log, HasSubstr("zaqmire: director: ffmpeg failed (exit status 1)"));
}

}  // namespace
}  // namespace zq::test
