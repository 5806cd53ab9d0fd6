/*
 * Fills a registry with overlays, first to check their sorting, then until one is refused and its
 * name kept.
 */
#include "ui/screens/screen-registry.h"

#include <gtest/gtest.h>

#include <string>

using namespace zq::app;

TEST(ScreenRegistry, KeepsOverlaysInDrawingOrderAndRefusesTheOneTooMany) {
  ScreenRegistry registry;
  // Orders 10, 0, 10 and -5 give d, b, a, c: equal orders stay as registered.
  for (const auto& [name, order] : {std::pair{"a", 10}, {"b", 0}, {"c", 10}, {"d", -5}}) {
    EXPECT_TRUE(overlay_register(registry, {.name = name, .order = static_cast<zq::i16>(order)}));
  }
  std::string names;
  for (zq::u32 i = 0; i < registry.overlay_count; ++i) names += registry.overlays[i].name;
  EXPECT_EQ(names, "dbac");

  while (registry.overlay_count < registry.overlays.size()) overlay_register(registry, {});
  EXPECT_FALSE(overlay_register(registry, {.name = "last"}));
  // This refusal must leave the earlier rejected name in place.
  EXPECT_FALSE(screen_register(registry, {}));
  EXPECT_STREQ(registry.rejected, "last");
}
