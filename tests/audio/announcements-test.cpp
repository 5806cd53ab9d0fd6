/*
 * Feeds unit announcements through their whole path: a catalogue parsed from text gives the sounds
 * and texts, the queue takes announcements in or refuses them with a reason, and pump hands out
 * the most important one. Gates, the random number and the tick are passed in with each call, so
 * the tests decide level, chance and time themselves. The queue keeps what lasts between calls,
 * namely its waiting announcements and the times that hold back repeats.
 */
#include "audio/announcements.h"

#include <gtest/gtest.h>

using namespace zq;
using namespace zq::audio::game_audio;
using Category = UnitAnnouncementCategory;

namespace {

constexpr AnnouncementPresentationGates everything{
    .speech_level = 10, .text_level = 10, .sounds = true, .unit_speech = 1, .texts = true};

struct Announcements : testing::Test {
  UnitSoundCatalog catalog;
  AnnouncementQueue queue;

  // The text holds the awkward cases: select2 is there but empty, select4 is missing before
  // select5, ok is empty before ok1, and a second block repeats the name in small letters.
  Announcements() {
    catalog.parse_sound_tdf(
        "[ARMCOM] { select= sel0 ; selecttext=Yes ; select1=sel1; select2= ; select3=sel3; select5=sel5;\n"
        "  ok=; ok1=fine; underattack=help; cant=no; working=work; arrived=here; }\n"
        "[armcom] { ok=second; }\n");
  }
  // Passes all the checks on viewer and hearing, so the result depends on category, tick and what
  // is already queued. The type is spelled unlike either block of the catalogue, because names are
  // matched without regard to case.
  Enqueued say(Category category, u32 tick = 1000, u16 unit = 1) {
    return queue.enqueue({.unit = unit,
                          .unit_type = "ArmCom",
                          .category = category,
                          .tick = tick,
                          .for_viewer = true,
                          .audible = true,
                          .show_text = 1});
  }
  // An empty queue yields a default announcement here; a test that must tell the two apart calls
  // the queue itself. Random 0 picks the first choice.
  UnitAnnouncement pump(u32 tick, const AnnouncementPresentationGates& gates = everything, u16 random = 0) {
    return queue.pump(catalog, gates, random, tick).value_or(UnitAnnouncement{});
  }
};

}  // namespace

TEST_F(Announcements, TheCatalogueCountsItsChoices) {
  const auto sounds = [&](Category category) {
    std::string all;
    const auto* choices = catalog.choices("Armcom", category);
    if (!choices) return all + "none";
    for (const auto& choice : *choices) all += choice.sound + "/" + choice.text + " ";
    return all;
  };
  // The empty select2 is skipped without ending the list, while the missing select4 ends it, so
  // sel5 is not reached.
  EXPECT_EQ(sounds(Category::select), "sel0/Yes sel1/ sel3/ ") << "up to the first key that is missing";
  EXPECT_EQ(sounds(Category::ok), "fine/ ") << "the first block of a name counts";
  EXPECT_EQ(sounds(Category::none), "none");
  EXPECT_EQ(catalog.choices("CORCOM", Category::ok), nullptr);
  // Numbers from outside count from 1 to 23; anything else gives no category.
  EXPECT_FALSE(unit_announcement_category(0));
  EXPECT_EQ(unit_announcement_category(23), Category::cancel_destruct);
  EXPECT_FALSE(unit_announcement_category(24));

  try {
    catalog.parse_sound_tdf("[A] { ok=1;");
    // Reached only if the unclosed block was accepted.
    FAIL();
  } catch (const std::exception& e) {
    EXPECT_TRUE(std::string_view{e.what()}.starts_with("invalid sound.tdf: ")) << e.what();
  }
  // A failed parse leaves the earlier catalogue as it was.
  EXPECT_EQ(sounds(Category::ok), "fine/ ");
}

TEST_F(Announcements, TheImportantComesFirst) {
  EXPECT_EQ(say(Category::working), Enqueued::yes);
  EXPECT_EQ(say(Category::select), Enqueued::yes);
  EXPECT_EQ(say(Category::cant), Enqueued::yes);
  // A category waits once only, even when another unit asks.
  EXPECT_EQ(say(Category::cant, 1000, 2), Enqueued::already_queued);
  EXPECT_EQ(say(Category::none), Enqueued::no_category);
  // With neither flag set the viewer is named as the reason, so that check comes before the one on
  // hearing.
  EXPECT_EQ(queue.enqueue({.category = Category::ok}), Enqueued::not_for_viewer);
  EXPECT_EQ(queue.enqueue({.category = Category::ok, .for_viewer = true}), Enqueued::not_audible);
  // They come out by importance, though working was queued first. All share one tick, so the pause
  // between sounds does not hold back the announcements themselves.
  for (const Category category : {Category::select, Category::cant, Category::working}) {
    EXPECT_EQ(pump(2000).category, category);
  }
  EXPECT_FALSE(queue.pump(catalog, everything, 0, 2000));
}

TEST_F(Announcements, SoundsAreASecondApart) {
  // Thirty ticks are a second. After the sound at 40, tick 69 is 29 later and stays silent, while
  // 70 is 30 later and sounds. The text comes in each case, as the pause is for sounds only.
  const struct {
    u32 tick;
    bool sounds;
  } cases[] = {{10, false}, {40, true}, {69, false}, {70, true}};
  for (const auto& c : cases) {
    say(Category::select, c.tick);
    const auto result = pump(c.tick);
    EXPECT_EQ(result.sound.has_value(), c.sounds) << c.tick;
    EXPECT_EQ(result.text, "Yes") << c.tick;
  }
}

TEST_F(Announcements, AnAttackIsNewsOnceInTwentySeconds) {
  say(Category::under_attack, 100);
  const auto result = pump(100);
  EXPECT_EQ(result.sound, "sounds/help.wav");
  // The catalogue has no text for this category, so a built-in one is used.
  EXPECT_EQ(result.text, "Under Attack");
  // Twenty seconds are 600 ticks: 699 is 599 after the first attack, 700 is the full 600.
  EXPECT_EQ(say(Category::under_attack, 699), Enqueued::cooling_down);
  EXPECT_EQ(say(Category::under_attack, 700), Enqueued::yes);
  // This empties the queue too, where the attack of tick 700 was waiting. Tick 0 is then accepted
  // although it lies before the earlier ones, as when a new game starts its count again.
  queue.reset_cooldowns();
  EXPECT_EQ(queue.size(), 0u);
  EXPECT_EQ(say(Category::under_attack, 0), Enqueued::yes);
}

TEST_F(Announcements, LevelsAndSwitchesSilence) {
  // Arrived needs higher levels than select: at speech 5 and text 7 it is silent, at 8 it has
  // both, while select shows its text at level 1 already. A switch that is off wins over any
  // level, even 200. The last three cases show that acknowledgements silence ok but not working,
  // which has its own switch in construction.
  const struct {
    AnnouncementPresentationGates gates;
    Category category;
    bool sounds, text;
  } cases[] = {
      {{.speech_level = 5, .text_level = 7, .sounds = true, .unit_speech = 1, .texts = true},
       Category::arrived,
       false,
       false},
      {{.speech_level = 8, .text_level = 8, .sounds = true, .unit_speech = 1, .texts = true},
       Category::arrived,
       true,
       true},
      {{.speech_level = 0, .text_level = 1, .sounds = true, .unit_speech = 1, .texts = true},
       Category::select,
       false,
       true},
      {{.speech_level = 10, .text_level = 10, .sounds = true, .unit_speech = 0, .texts = false},
       Category::select,
       false,
       false},
      {{.speech_level = 200, .text_level = 200, .sounds = false, .unit_speech = 1, .texts = true},
       Category::select,
       false,
       true},
      {{.speech_level = 10, .sounds = true, .unit_speech = 1, .acknowledgements = false}, Category::ok, false, false},
      {{.speech_level = 10, .sounds = true, .unit_speech = 1, .acknowledgements = false},
       Category::working,
       true,
       false},
      {{.speech_level = 10, .sounds = true, .unit_speech = 1, .construction = false}, Category::working, false, false},
  };
  for (const auto& c : cases) {
    // Without this the sound of one case at tick 1000 would hold back that of a later case at the
    // same tick.
    queue.reset_cooldowns();
    say(c.category);
    const auto result = pump(1000, c.gates);
    EXPECT_EQ(result.sound.has_value(), c.sounds);
    EXPECT_EQ(result.text.has_value(), c.text);
  }
}

TEST_F(Announcements, ChanceAndTheNoveltyVoiceChooseTheSound) {
  const auto sound = [&](u16 random, u32 tick, u8 novelty) {
    // An emptied queue makes sure that the front is the announcement added next.
    queue.reset_cooldowns();
    say(Category::select, tick);
    auto gates = everything;
    gates.novelty_voice = novelty;
    return queue.present_front(catalog, gates, random, tick)->sound.value_or("");
  };
  EXPECT_EQ(sound(0, 0, 0), "sounds/sel0.wav");
  // The unit has three choices, and 32'767 reaches the last. A number twice as large stays there
  // and does not point past the list.
  EXPECT_EQ(sound(32'767, 0, 0), "sounds/sel3.wav");
  EXPECT_EQ(sound(65'535, 0, 0), "sounds/sel3.wav");
  // The novelty voice replaces the unit's own sounds and goes by the tick, not by chance: it
  // changes between 29 and 30, and at 240 the first sound is back.
  EXPECT_EQ(sound(0, 29, 1), "sounds/honk.wav");
  EXPECT_EQ(sound(0, 30, 1), "sounds/sing.wav");
  EXPECT_EQ(sound(0, 240, 1), "sounds/honk.wav");
}

TEST_F(Announcements, AFullQueueDropsItsLast) {
  // Eight categories fill the queue. Each one's number serves as its unit, so that remove_unit
  // below can strike a single announcement.
  for (const Category category : {Category::select, Category::under_attack, Category::cant, Category::load,
                                  Category::unload, Category::cloak, Category::ok, Category::arrived}) {
    EXPECT_EQ(say(category, 1000, static_cast<u16>(category)), Enqueued::yes);
  }
  // The ninth is taken in because it matters more than arrived, which is pushed out. The evicted
  // one still shows its text, but without a sound, and is handed out once.
  EXPECT_EQ(say(Category::working), Enqueued::yes);
  const auto evicted = queue.present_evicted(catalog, everything, 0, 1000);
  ASSERT_TRUE(evicted);
  EXPECT_EQ(evicted->category, Category::arrived);
  EXPECT_EQ(evicted->text, "Arrived");
  EXPECT_FALSE(evicted->sound);
  EXPECT_FALSE(queue.present_evicted(catalog, everything, 0, 1000));
  EXPECT_EQ(queue.size(), 8u);
  queue.remove_unit(static_cast<u16>(Category::under_attack));
  // After remove_unit seven are left, at places 0 to 6, so place 7 is past the end and nothing
  // happens. Two pumps then leave five.
  queue.remove_at(7);
  EXPECT_EQ(pump(2000).category, Category::select);
  EXPECT_EQ(pump(2000).category, Category::cant);
  EXPECT_EQ(queue.size(), 5u);
}
