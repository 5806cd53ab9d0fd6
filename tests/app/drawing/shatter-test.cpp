// Units that burst: their fragments fly where they are seen, and the match goes the same way whether it is drawn or
// not.
#include "../match-mouse.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/digests/future-state.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/orders/units/unit-spawn.h"

using namespace zq;
using namespace zq::app;

namespace {

struct Burst : MatchMouse {
  u16 create_tank() {
    const auto* first = world().unit_defs;
    const auto* tank = std::find_if(first, first + world().unit_def_count,
                                    [](const UnitDef& def) { return std::string_view{def.unit_name} == "ARMFLASH"; });
    sim::unit_spawn::Request request;
    request.type = tank->type_id;
    request.place = {unit().x + 60 * 65536, unit().y, unit().z};
    request.finished = 1;
    return runtime->match->create(request)->index;
  }
  static std::ptrdiff_t fragments(const sim::effect_particles::EffectWorld& effects) {
    return std::count_if(effects.explosions, effects.explosions + effects.explosion_count,
                         [](const auto& explosion) { return explosion.fragment >= 0; });
  }
  void run(bool drawn) {
    const u16 tank = create_tank();
    for (int i = 0; i < 60; ++i) {
      if (i == 5) {
        world().units[tank].health = -30'000;  // nothing is left of it
        kill_unit(*runtime->match, tank, sim::match_runtime::DeathKind::weapon);
      }
      ticks(1);
      if (drawn) render_match_surface(*runtime);
      const auto& effects = *runtime->match->scenery->effects;
      flying += fragments(effects);
      // Each splinter is drawn inside the part of the picture that is opened for it.
      for (const FragmentDraw& draw : match_models(*runtime).draws.fragments)
        ASSERT_EQ(draw.position.x >> 16, (draw.bounds.left + draw.bounds.right) / 2);
      if (const auto& shown = match_models(*runtime).shatter) shown_flying += fragments(shown->world);
    }
  }
  std::ptrdiff_t flying = 0, shown_flying = 0;
};
struct SecondBurst : Burst {
  void TestBody() override {}
};

}  // namespace

TEST_F(Burst, FragmentsFlyAndDrawingChangesNothing) {
  run(true);
  EXPECT_GT(flying, 0);
  EXPECT_GT(shown_flying, 0);
  SecondBurst other;
  other.run(false);
  EXPECT_TRUE(future_state_words(*other.runtime->match) == future_state_words(*runtime->match));
}
