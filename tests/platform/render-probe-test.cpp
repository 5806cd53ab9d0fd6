/*
 * Checks how facts about a graphics adapter are gathered, cleaned and judged. A Reader plays the
 * part of the driver: it hands describe_reported a callback, counts the calls and supplies raw
 * names or a refusal. The results show when the callback is used at all and what becomes of its
 * answer. The classification, the cleaning of names and the device codes are then tested directly,
 * without a Reader.
 */
#include "platform/graphics/render-probe.h"

#include <gtest/gtest.h>

using namespace zq::platform::render_probe;

namespace {

struct Reader {
  const char* adapter = "";
  const char* vendor = "";
  bool answer = true;
  int asked = 0;
  std::string renderer{};

  AdapterFacts describe(const char* name, AdapterRead read = AdapterRead::query) {
    // The callback captures nothing and gets back to this object through the context pointer. It
    // notes the renderer as it stands at the time of the call, which shows that the name is
    // cleaned before the adapter is asked.
    return describe_reported(name, "x11\n", 4096, read, {this, [](void* context, AdapterFacts& facts) {
                                                           auto& self = *static_cast<Reader*>(context);
                                                           ++self.asked;
                                                           self.renderer = facts.renderer;
                                                           facts.adapter = self.adapter;
                                                           facts.vendor = self.vendor;
                                                           return self.answer;
                                                         }});
  }
};

}  // namespace

TEST(RenderProbe, DescribesAdapters) {
  Reader card{.adapter = " Card\t9 ", .vendor = "Maker\n"};
  const AdapterFacts facts = card.describe("vulkan\n");
  EXPECT_EQ(card.renderer, "vulkan");
  EXPECT_EQ(facts.video_driver, "x11");
  EXPECT_EQ(facts.max_texture_size, 4096);
  EXPECT_EQ(facts.adapter_source, AdapterSource::named);
  // The callback returned the name with outer spaces and a tab, so names are cleaned after the
  // answer too.
  EXPECT_EQ(facts.adapter, "Card 9");
  EXPECT_EQ(facts.vendor, "Maker");
  EXPECT_FALSE(software_or_virtual(facts));

  EXPECT_EQ(card.describe("vulkan", AdapterRead::skip).adapter_source, AdapterSource::not_read);
  EXPECT_EQ(card.describe("software").adapter_source, AdapterSource::software);
  EXPECT_TRUE(card.describe("software").software_rasteriser);
  EXPECT_EQ(card.asked, 1) << "neither skipped nor software renderers are asked";

  // A name of nothing but white space and a refused answer end alike, as does a missing callback
  // below.
  Reader blank{.adapter = "\t "}, silent{.adapter = "Card", .answer = false};
  EXPECT_EQ(blank.describe("gpu").adapter_source, AdapterSource::unnamed);
  EXPECT_EQ(silent.describe("gpu").adapter_source, AdapterSource::unnamed);
  EXPECT_EQ(describe_reported("gpu", "", 0, AdapterRead::query, {}).adapter_source, AdapterSource::unnamed);
}

TEST(RenderProbe, KnowsRasterisersAndVirtualMachines) {
  const struct {
    AdapterFacts facts;
    bool software, of_machine;
  } cases[] = {
      {{.adapter = "Fast Card 3000"}, false, false},
      {{.adapter = "llvmpipe (LLVM 15, 256 bits)"}, true, false},
      {{.adapter = "Microsoft Basic Render Driver"}, true, false},
      {{.adapter = "any", .vendor_id = 0x1414, .device_id = 0x8c}, true, false},
      {{.adapter = "any", .reported_software = true}, true, false},
      {{.adapter = "VMware SVGA 3D"}, false, true},
      {{.vendor = "Humper"}, false, true},
  };
  // Taken by value because classify writes its verdict into the facts.
  for (auto c : cases) {
    classify(c.facts);
    EXPECT_EQ(c.facts.software_rasteriser, c.software) << c.facts.adapter;
    EXPECT_EQ(c.facts.virtual_adapter, c.of_machine) << c.facts.adapter;
  }
}

TEST(RenderProbe, CleansNames) {
  EXPECT_EQ(clean_name("\tGPU  "), "GPU");
  EXPECT_EQ(clean_name(" \n"), "");
  EXPECT_EQ(clean_name(std::string(300, 'x')).size(), 255u);
  // The limit is 255 bytes. The two bytes of the character would be numbers 255 and 256, so it is
  // dropped whole and 254 remain; one x fewer, as in the next line, and it just fits.
  EXPECT_EQ(clean_name(std::string(254, 'x') + "\xc3\xbc more"), std::string(254, 'x')) << "a character would be cut";
  EXPECT_EQ(clean_name(std::string(253, 'x') + "\xc3\xbc more"), std::string(253, 'x') + "\xc3\xbc");
  // Continuation bytes without a leading byte hold no place where a character could be cut, so
  // nothing remains.
  EXPECT_EQ(clean_name(std::string(300, '\x80')), "");
}

TEST(RenderProbe, DeviceAnswers) {
  EXPECT_EQ(device_state_from_result(0), DeviceState::ready);
  // The constant does not fit a signed int, hence the cast, and becomes negative. The -1 below
  // shows that a negative code alone does not mean a lost device.
  EXPECT_EQ(device_state_from_result(static_cast<int>(0x88760868)), DeviceState::lost);
  EXPECT_EQ(device_state_from_result(static_cast<int>(0x88760869)), DeviceState::not_reset);
  EXPECT_EQ(device_state_from_result(-1), DeviceState::no_answer);
}
