/*
 * Checks in which order render drivers are tried, with hooks that note each attempt instead of
 * creating a renderer. A table gives the inputs, the drivers that would succeed, and the attempts
 * and skipped drivers expected. Rows that name a failed driver go through walk_rebuild_drivers,
 * the others through walk_render_drivers. Each row gets a fresh Walk, because the hooks write into
 * it.
 */
#include "app/drawing/renderer/driver-walk.h"

#include <gtest/gtest.h>

#include <algorithm>

using namespace zq::app;

namespace {

using Names = std::vector<std::string>;

// Every attempt as "driver" or "driver(hint)"; those in `working` succeed.
struct Walk {
  Names working{}, tried{}, lines{};
  std::string hint{};

  // The hooks hold this, so the Walk must stay alive and in place while they are used.
  CreationHooks hooks() {
    return {.set_framebuffer_hint =
                [this](const std::string& value, std::string&) {
                  hint = "(" + value + ")";
                  return true;
                },
            .create_renderer =
                [this](const std::string& driver, std::string& error) {
                  // Taking the hint out with exchange ties it to the one attempt that follows it,
                  // so a later driver shows a hint only if it was set again.
                  tried.push_back((driver.empty() ? "SDL's choice" : driver) + std::exchange(hint, ""));
                  // Set even when the driver works, which shows that the outcome of a success
                  // carries no error.
                  error = "out of order";
                  return std::find(working.begin(), working.end(), driver) != working.end();
                },
            .log_line = [this](const std::string& line) { lines.push_back(line); }};
  }
};

const Names sdl_order{"direct3d11", "direct3d12", "opengl", "software"};

}  // namespace

TEST(DriverWalk, TriesWhatMayWorkInOrder) {
  // Hints tell the framebuffer cases apart: with framebuffer_lists software gets all the drivers
  // before it, without it only the first, and with native_framebuffer 0. A rebuild goes on after
  // the failed driver: after direct3d12 come opengl and software. If those refuse, it starts again
  // from the top of the list.
  const struct {
    const char* name;
    CreationInputs inputs;
    const char* failed;
    Names working, tried, skipped;
  } cases[] = {
      {"first", {sdl_order}, nullptr, {"direct3d11"}, {"direct3d11"}, {}},
      {"software alone needs no help", {.drivers = {"software"}}, nullptr, {"software"}, {"software"}, {}},
      {"software after others",
       {.drivers = sdl_order, .framebuffer_lists = true},
       nullptr,
       {"software"},
       {"direct3d11", "direct3d12", "opengl", "software(direct3d11,direct3d12,opengl)"},
       {}},
      {"one driver helps older releases",
       {.drivers = sdl_order},
       nullptr,
       {"software"},
       {"direct3d11", "direct3d12", "opengl", "software(direct3d11)"},
       {}},
      {"failed before",
       {.drivers = sdl_order, .failed = {"direct3d11"}},
       nullptr,
       {"direct3d12"},
       {"direct3d12"},
       {"direct3d11"}},
      {"all failed before",
       {.drivers = {"a", "b", "software"}, .failed = {"a", "b"}, .framebuffer_lists = true},
       nullptr,
       {"b"},
       {"a", "b"},
       {}},
      {"all failed before, own framebuffer",
       {.drivers = {"a", "b", "software"}, .failed = {"a", "b"}, .native_framebuffer = true},
       nullptr,
       {"software"},
       {"software(0)"},
       {"a", "b"}},
      {"named by the environment",
       {.drivers = sdl_order, .hinted = {"opengl"}, .hint_set = true},
       nullptr,
       {},
       {"SDL's choice"},
       {}},
      {"after a failure",
       {.drivers = sdl_order, .native_framebuffer = true},
       "direct3d12",
       {"software"},
       {"opengl", "software(0)"},
       {}},
      {"after a failure, all else refuses",
       {.drivers = {"a", "b", "software"}, .native_framebuffer = true},
       "b",
       {},
       {"software(0)", "a", "b", "software(0)"},
       {}},
      {"after a failure, named by the environment",
       {.drivers = sdl_order, .hinted = {"direct3d11", "opengl"}, .hint_set = true, .native_framebuffer = true},
       "direct3d11",
       {},
       {"opengl", "software(0)"},
       {}},
  };
  for (const auto& c : cases) {
    Walk walk{.working = c.working};
    const CreationOutcome outcome =
        c.failed ? walk_rebuild_drivers(c.inputs, c.failed, walk.hooks()) : walk_render_drivers(c.inputs, walk.hooks());
    // A row with no working driver is one that has to fail.
    EXPECT_EQ(outcome.made, !c.working.empty()) << c.name;
    EXPECT_EQ(walk.tried, c.tried) << c.name;
    EXPECT_EQ(outcome.skipped, c.skipped) << c.name;
    EXPECT_EQ(outcome.error, outcome.made ? "" : "SDL_CreateRenderer: out of order") << c.name;
  }
  EXPECT_EQ(walk_render_drivers({}, Walk{}.hooks()).error, "SDL_CreateRenderer: no render driver is available");
  // Empty entries, in the middle or at the end, are dropped.
  EXPECT_EQ(split_driver_list("direct3d11,,opengl,"), (Names{"direct3d11", "opengl"}));
}
