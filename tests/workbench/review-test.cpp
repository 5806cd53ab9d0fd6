// The workbench without its window: the command line, a unit's script, and the verdicts on its meshes.
#include <cmath>
#include <future>

#include "workbench/workbench-test.h"

namespace kry::workbench {
namespace {

// A word for each result that is not PASS.
std::string objections(const std::vector<TestResult>& results) {
  // Two results might give "FAIL Rig identity;WARN Triangle budget;", in the order the tests ran.
  // Empty text means that all passed.
  std::string text;
  for (const TestResult& result : results) {
    if (result.status != TestStatus::pass) text += status_word(result.status) + (' ' + result.name) + ';';
  }
  return text;
}

// The unit with another script, whose one function is Create.
std::shared_ptr<UnitModel> with_create(std::vector<zq::u32> code) {
  auto unit = std::make_shared<UnitModel>(*showing("armpw").model);
  // Create begins at word 0, so the given code runs from its first word.
  unit->script->scripts = {{"Create", 0}};
  unit->script->code = std::move(code);
  return unit;
}

TEST(WorkbenchOptions, AreReadWholeOrNotAtAll) {
  const struct {
    std::vector<std::string> words;
    const char* error;
  } cases[] = {
      {{"--content", "c"}, "Content and visuals folders must"},
      {{"--detail"}, "An option is missing its value."},
      {{"--unit", ""}, "Option values must not be empty."},
      {{"--help", "--detail", "3"}, "Detail must be"},
      {{"--ticks", "99999999999"}, "Ticks must be"},
      {{"--health", "-1"}, "Health must be"},
      {{"--smoke", "Puffs"}, "Smoke must be"},
      {{"--snapshot-size", "100X100"}, "Snapshot size must be"},
      {{"--snapshot-size", "15x100"}, "Snapshot size must be"},
      {{"--snapshot", "a", "--self-test", "b"}, "Choose either"},
      {{"--self-test", "b"}, "Captures require"},
      {{"--colour", "red"}, "Unknown Workbench option."},
  };
  // The same options go through the good reading and then through each bad one. The values checked
  // at the end must still be those of the first, which shows that a failed reading writes nothing.
  WindowsOptions options;
  std::string error;
  // Capitals are accepted in a team name, "007" is read as 7, and "--c" is a value here because it
  // follows an option that wants one. No size is given, so the width stays 800.
  ASSERT_TRUE(parse_windows_options(std::vector<std::string>{"--team", "WHITE", "--health", "007", "--content", "--c",
                                                             "--visuals", "v", "--self-test", "d"},
                                    options, error));
  for (const auto& c : cases) {
    EXPECT_FALSE(parse_windows_options(c.words, options, error));
    EXPECT_THAT(error, testing::StartsWith(c.error));
  }
  EXPECT_EQ(std::tuple(options.team, options.health, options.width, options.content), std::tuple(6u, 7u, 800u, "--c"));
}

TEST(WorkbenchReview, NoUnitOfTheFixtureGameIsObjectedTo) {
  Controller controller = showing("armpw");
  // The filter takes several words and ignores capitals, while select() below wants the key
  // exactly as the catalog has it.
  EXPECT_THAT(controller.filter("PW " + controller.model->name.substr(0, 2)), testing::ElementsAre("armpw"));
  std::string error;
  EXPECT_FALSE(controller.select("ARMPW", error));
  for (const std::string& key : controller.filter("")) {
    ASSERT_TRUE(controller.select(key, error));
    // A warning counts as an objection too, so each unit must pass outright.
    EXPECT_EQ(objections(controller.tests()), "") << key;
  }
}

TEST(WorkbenchReview, TheTrialPacksGetTheVerdictsTheyAreMadeFor) {
  Controller heavy = showing("armpw", trial_pack("heavy"));
  std::string error;
  // The plain build is loaded for comparison, from which the "3.00 times" below is reckoned.
  ASSERT_TRUE(heavy.compare(content_folder(), visuals_folder(), error));
  EXPECT_EQ(objections(heavy.tests()), "FAIL Crowd cost (200 on screen);WARN Triangle budget;");
  // Tests are picked by their place in the list, so a new test put before this one shifts the
  // index.
  EXPECT_THAT(heavy.tests()[3].detail, HasSubstr("; 3.00 times the compared build"));
  EXPECT_EQ(objections(showing("armflash", trial_pack("flawed")).tests()),
            "FAIL Engine loading limits;FAIL Rig identity;");
  EXPECT_EQ(showing("armsolar", trial_pack("flawed")).tests()[0].detail, "unit visual triangle is degenerate");
  EXPECT_THAT(objections(showing("armpw", trial_pack("flawed")).tests()), HasSubstr("FAIL Death debris has a finish;"));
}

// No pack can bring such a mesh past the loader.
TEST(WorkbenchReview, AnUnsoundMeshIsCounted) {
  // Unit, visual and mesh are each copied before the change, and the copies are then hung into one
  // another from the inside out.
  const auto unit = std::make_shared<UnitModel>(*showing("armsolar").model);
  const auto visual = std::make_shared<render::UnitVisualModel>(*unit->visual);
  auto& near = visual->pieces[0].surfaces.at(0).meshes[0].mesh;
  const auto mesh = std::make_shared<render::Mesh>(*near);
  // A triangle that uses vertex 0 twice has no area. The two normals below have length 2 instead
  // of 1, which gives the counts 1 and 2 in the message.
  mesh->indices.insert(mesh->indices.end(), {0, 0, 1});
  mesh->vertices[0].normal = mesh->vertices[1].normal = {0, 2, 0};
  near = mesh, unit->visual = visual;
  const TestResult soundness = runtime_tests(unit, nullptr, nullptr).at(1);
  EXPECT_EQ(soundness.status, TestStatus::fail);
  EXPECT_EQ(soundness.detail, "1 zero-area triangles, 2 normals not unit length");
}

TEST(WorkbenchReview, ADamagedUnitSmokesAndADestroyedOneLosesPieces) {
  Controller controller = showing("armpw");
  // The scene is built after each tick because the particles are read from its draws. The highest
  // count is kept, since a puff may be gone again by the last tick.
  const auto play_on = [&](int ticks) {
    std::size_t most_smoke = 0;
    for (int i = 0; i < ticks && controller.tick(); ++i) {
      controller.scene();
      most_smoke = std::max(most_smoke, controller.draws.particles.size());
    }
    return most_smoke;
  };
  EXPECT_EQ(play_on(200), 0u);
  controller.health(20);
  EXPECT_GT(play_on(200), 0u);

  const std::size_t death = situation_of(controller, ScriptFunction::killed);
  EXPECT_EQ(controller.play(death, 0, 0, 100), "Killed started.");
  play_on(2);
  const auto before = controller.unit->debris(controller.draws);
  ASSERT_FALSE(before.empty());
  play_on(3);
  // Three more ticks must have moved the first piece, so its matrix can't be the one copied
  // before.
  EXPECT_NE(controller.unit->debris(controller.draws).at(0).matrix, before[0].matrix);
  EXPECT_EQ(controller.play(death, 0, 0, 100), "The unit has been destroyed; reset it first.");
  // A reset brings the pieces back but keeps the health that was set, here 20.
  controller.reset();
  EXPECT_TRUE(controller.unit->broken.empty() && controller.unit->health_percent == 20);
}

TEST(WorkbenchReview, DebrisAloneFliesAndComesDown) {
  render::ReviewDetachedPiece piece;
  // Numbers are fixed-point with 16 bits of fraction, so 1 << 16 is one unit. At one unit a tick,
  // x is 4 << 16 after four ticks.
  piece.debris = {
      .in_use = 1, .velocity = {1 << 16, 2 << 16, 0}, .lifetime = 900, .flags = 8, .position = {0, 5 << 16, 0}};
  render::ReviewDebris debris;
  debris.launch(piece);
  debris.advance(4);
  EXPECT_EQ(debris.flying().at(0).origin.x, 4 << 16);
  // These 104 ticks stay well below the lifetime of 900, so it is the landing that ends the
  // flight.
  debris.advance(100);
  EXPECT_TRUE(debris.flying().empty());
}

TEST(WorkbenchReview, AScriptThatNeverEndsOrNamesNoPieceIsStopped) {
  constexpr zq::u32 jump = 0x10064000, push = 0x10021001, explode = 0x10071000;
  // The jump leads back to word 0, so Create never gives way and has to be cut off. The failure
  // may show on the first tick or the second.
  ScriptedUnit endless{with_create({jump, 0}), nullptr};
  EXPECT_FALSE(endless.tick() && endless.tick());
  EXPECT_EQ(endless.error, "the script stopped on an error");

  const auto foreign = with_create({push, 1, explode, 200});
  // The list is made 201 names long so that number 200 exists in the script, yet its name belongs
  // to no piece of the model.
  foreign->script->pieces.resize(201, "none");
  Controller controller = showing("armpw");
  // Either ending is accepted: an error noted on the unit, or an exception. After the exception
  // the controller must be empty, not half filled.
  try {
    controller.inspect(foreign, nullptr);
    controller.tick();
    EXPECT_NE(controller.unit->error, "");
  } catch (const std::runtime_error& failure) {
    EXPECT_STREQ(failure.what(), "Death script names an unavailable original piece");
    EXPECT_TRUE(!controller.model && !controller.unit);
  }
}

TEST(WorkbenchReview, TheFrontViewLooksIntoTheMuzzle) {
  Controller controller = showing("armpw");
  const auto muzzle = controller.unit->query(zq::sim::unit_script::weapon_query_function(0));
  ASSERT_TRUE(muzzle);
  // The sign tells which way along z the unit faces. The camera looks along z by the cosine of its
  // yaw, so the product is negative when it faces the muzzle and positive when it looks the same
  // way. With the muzzle at positive z, the front view needs a negative cosine.
  const float ahead = static_cast<float>(controller.unit->instance.attachment_position(*muzzle, {}).z);
  constexpr std::size_t front = 1, rear = 2;
  controller.view(front);
  EXPECT_LT(ahead * std::cos(controller.camera.yaw), 0);
  controller.view(rear);
  EXPECT_GT(ahead * std::cos(controller.camera.yaw), 0);
}

TEST(WorkbenchReview, TestsOnOtherThreadsLeaveThePlayingScriptAlone) {
  Controller controller = showing("armpw");
  const auto tests = [&] { return objections(runtime_tests(controller.model, nullptr, controller.effects)); };
  // Without launch::async the work might be put off until get() and never overlap the loop. If an
  // assertion leaves early, the futures wait in their destructors, and they go before the
  // controller their threads refer to.
  auto one = std::async(std::launch::async, tests), other = std::async(std::launch::async, tests);
  for (int turn = 0; turn < 20; ++turn) {
    controller.reset();
    ASSERT_TRUE(controller.tick());
  }
  EXPECT_EQ(one.get() + other.get(), "");
}

}  // namespace
}  // namespace kry::workbench
