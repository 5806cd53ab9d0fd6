// Unit page memory check: buttons and keys turn the pages in their order, and each unit keeps the one it showed last.
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/sound/sounds.h"
#include "checks/hud/finished-structure.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "checks/synthetic-clicks.h"
#include "ui/hud/orders/build-menu.h"

namespace zq::app {
namespace {

// Turns the build pages of a commander and a lab by buttons and by keys, and compares the panel
// with the page that each unit keeps in its state flags. The unit numbers set by place_units are
// shared by the later steps, and these also build on one another's pages. The buttons leave the
// commander on page 1, the keys take it to page 2 and put the lab on its order page, and the save,
// the Trooper and the two-unit steps expect these pages to remain. Changing the last turn of one
// step therefore changes what the next must expect.
constexpr u32 previous_key = SDLK_COMMA, next_key = SDLK_PERIOD;

// Counts an interface sound as long as it lives.
struct SoundCounter {
  // Kept so that the destructor can clear the callback on the same object.
  Sounds& of;
  i32 count = 0;

  SoundCounter(Runtime& runtime, std::string_view sound) : of(sounds(runtime)) {
    // The callback holds this counter's address, so copying is deleted. It also holds a view of
    // the sound's name, whose text must outlive the counter.
    of.on_interface_sound = [this, sound](std::string_view name) { count += name == sound; };
  }
  SoundCounter(const SoundCounter&) = delete;
  // Leaves no callback behind rather than an earlier one, so two counters must not live at once.
  ~SoundCounter() { of.on_interface_sound = nullptr; }
};

struct PageMemoryCheck : HudCheck {
  using HudCheck::HudCheck;
  // Slot numbers of the three units, 0 until place_units has run.
  u16 leader = 0, lab = 0, trooper = 0;

  std::string prefixed(const char* name) const {
    return match_side_name_prefix(runtime.match.get(), side_table(runtime)) + name;
  }
  bool shows_orders() const { return shows(prefixed("GEN.GUI")); }
  // Answers 0 for the order page. That is told by a flag apart from the page number, so this 0
  // does not mean that the number is lost: BUILD after ORDERS comes back to page 2.
  i32 kept_page(u16 number) const {
    const u32 state = unit(number).state_flags;
    return ui::hud::build_menu_shown(state) ? static_cast<i32>(ui::hud::build_menu_page(state)) : 0;
  }
  // The order page is counted too: a count of 4 means build pages 1 to 3, which is why the last
  // page is the count less one.
  i32 page_count(u16 number) const { return definition_of(world(), unit(number))->gui_page_count; }

  // Tests both sides, since they can disagree: what the panel shows now, and what the unit's flags
  // keep for the next time it is selected.
  void verify(u16 number, i32 wanted, const std::string& label) const {
    const std::string name = type_name(number),
                      page_name = wanted ? "page " + std::to_string(wanted) : "the order page";
    require(shows_orders() == (wanted == 0) && page().build_page == wanted, label + ": the panel shows",
            (shows_orders() ? "the order page" : page().file) + ", not " + page_name + " of " + name);
    require(kept_page(number) == wanted, label + ":",
            name + " keeps page " + std::to_string(kept_page(number)) + ", not " + std::to_string(wanted));
  }
  // Looks at the panel alone, because the Trooper's flags do turn with the page key while its
  // panel must stay as it is.
  void verify_general(const std::string& label) const {
    require(page().build_page == 0 && shows_orders(), label + ": the panel shows",
            page().file + ", not the Trooper's general page");
  }

  void select(u16 number, bool shift = false) const {
    require(click_unit(number, shift), "did not select", type_name(number));
  }
  void select(u16 number, i32 wanted, const char* label) const {
    select(number);
    verify(number, wanted, label);
  }
  void press(const char* name, const std::string& label) const {
    const auto button = gadget(prefixed(name));
    require(button.has_value(), label + ": the panel has no", prefixed(name));
    click(hud_gadget_centre(runtime, *button));
  }
  void key(u32 code, const std::string& label) const {
    // The counter lives for this one key press, so sounds from earlier turns are not counted.
    const SoundCounter turned{runtime, "nextbuildmenu"};
    tap_check_key(runtime, code);
    require(turned.count == 1, label + ":", "the key did not play nextbuildmenu once");
  }

  void place_units() {
    leader = commander();
    require(type("ARMPW") != 0, "found no ARMPW");
    // Positions have 16 fraction bits. The shift drops the fraction, 96 whole units are taken off
    // and the product shifts back: 1000.5 becomes 904.0. The mask drops the fraction of z in the
    // same way.
    const auto* walker =
        spawn_finished_unit(runtime, type("ARMPW"), ((unit(leader).x >> 16) - 96) * 65'536, unit(leader).z & ~0xFFFF);
    require(walker, "could not spawn a Trooper");
    trooper = walker->index;
    const auto* works = place_finished_structure(runtime, type("ARMLAB"), leader);
    require(works, "could not place a Walker Lab");
    lab = works->index;
    // Three build pages are the fewest on which the first, a middle and the last page are
    // different, as the turns below expect.
    require(page_count(leader) >= 4, "needs a commander of three build pages or more");
  }

  // With a count of 4 the commander goes 1, 2, orders, 2, 1, 3, 2, 3, 1. PREV and NEXT wrap
  // between the first and the last build page and do not pass through the order page, unlike the
  // keys.
  void turn_by_buttons() const {
    const auto turn = [&](const char* button, i32 wanted, const char* label) {
      press(button, label);
      verify(leader, wanted, label);
    };
    const i32 last = page_count(leader) - 1;
    select(leader, 1, "selecting the commander");
    turn("NEXT", 2, "NEXT");
    turn("ORDERS", 0, "ORDERS");
    // Selecting the lab in between makes the commander's page come from its flags, and not from a
    // panel that was simply left open.
    select(lab, 1, "selecting the lab");
    select(leader, 0, "selecting the commander after ORDERS");
    snapshot("unit-page-memory-orders-kept.ppm");
    turn("BUILD", 2, "BUILD after ORDERS");
    turn("PREV", 1, "PREV");
    turn("PREV", last, "PREV on the first page");
    turn("PREV", last - 1, "PREV again");
    turn("NEXT", last, "NEXT after PREV");
    turn("NEXT", 1, "NEXT on the last page");
  }

  // Starts from page 1, where the buttons ended. The keys count the order page as one of the ring:
  // with a count of 4 they go 1, 0, 3, 0, 1, 2, 1, 2.
  void turn_by_keys() const {
    const auto turn = [&](u32 code, i32 wanted, const char* label) {
      key(code, label);
      verify(leader, wanted, label);
    };
    turn(previous_key, 0, "the previous-page key on the first page");
    turn(previous_key, page_count(leader) - 1, "the previous-page key on the order page");
    turn(next_key, 0, "the next-page key on the last page");
    turn(next_key, 1, "the next-page key on the order page");
    turn(next_key, 2, "the next-page key on the first page");
    turn(previous_key, 1, "the previous-page key on the second page");
    turn(next_key, 2, "the next-page key on the first page again");
    // Gives the lab a page unlike the commander's, so that a page mixed up between the two would
    // show here and after the load.
    select(lab, 1, "selecting the lab again");
    press("ORDERS", "the lab's ORDERS");
    verify(lab, 0, "the lab's ORDERS");
    select(leader, 2, "selecting the commander after the keys");
  }

  void keep_through_a_save() const {
    save_and_load("unit-page-memory.sav");
    for (const u16 number : {leader, lab, trooper})
      require(unit(number).type_index != 0, "lost a unit in its slot through the save");
    // Reads the flags before anything is selected, so that a page lost in the save is told apart
    // from one that selecting shows wrongly.
    require(kept_page(leader) == 2 && kept_page(lab) == 0, "lost the units' pages through the save");
    select(lab, 0, "selecting the lab after the load");
    select(leader, 2, "selecting the commander after the load");
    snapshot("unit-page-memory-loaded.ppm");
  }

  void try_unit_without_pages() const {
    select(trooper, 0, "selecting the Trooper");
    require(page_count(trooper) == 0, "ARMPW has build pages");
    // Worked out before the key press, from the flags as they stand then; afterwards the whole
    // word must match, so a change to any other flag is caught too.
    const u32 turned = ui::hud::build_menu_forward(unit(trooper).state_flags, 0, true);
    key(next_key, "the next-page key on the Trooper");
    verify_general("the next-page key on the Trooper");
    require(unit(trooper).state_flags == turned, "the next-page key did not turn the page in the Trooper's flags");
    // Goes away and back, so that the panel is chosen anew from the flags that the key has just
    // turned.
    select(lab);
    select(trooper);
    verify_general("selecting the Trooper after the next-page key");
    snapshot("unit-page-memory-trooper.ppm");
  }

  void try_two_units() const {
    select(leader);
    select(lab, true);
    // The commander stays the primary unit, yet no single unit owns the panel. This is why the
    // general page shows in place of the commander's page 2.
    require(pointer_state(runtime).primary_unit == leader && !match_panel_unit(runtime),
            "did not add the lab to the selection");
    require(page().build_page == 0 && shows_orders(), "did not show the general page for two units");
    for (const char* tab : {"BUILD", "ORDERS"}) {
      const auto button = gadget(prefixed(tab));
      require(button && page().states[*button].grayedout, prefixed(tab), "is not greyed for two units");
    }
    // The key still plays its sound with two units selected, as key requires, and BUILD is pressed
    // though greyed. Neither may turn a page, on the panel or in either unit's flags.
    key(next_key, "the next-page key for two units");
    press("BUILD", "BUILD for two units");
    require(page().build_page == 0 && kept_page(leader) == 2 && kept_page(lab) == 0,
            "turned a page with two units selected");
    snapshot("unit-page-memory-two-units.ppm");
    // Selecting each one alone shows that the pages kept in the flags still reach the panel.
    select(lab, 0, "selecting the lab alone");
    select(leader, 2, "selecting the commander alone");
  }
};

}  // namespace

void check_unit_page_memory(Runtime& runtime) {
  PageMemoryCheck check{runtime, "unit page memory check"};
  // The steps run in this order because each begins with the pages that the one before it left.
  check.start_skirmish();
  check.place_units();
  check.turn_by_buttons();
  check.turn_by_keys();
  check.keep_through_a_save();
  check.try_unit_without_pages();
  check.try_two_units();
  check.say(check.type_name(check.leader) + " and " + check.type_name(check.lab) +
            " kept the pages ORDERS, BUILD, PREV, NEXT and the page keys chose through reselection and a save and a "
            "load; the keys turned through the order page with nextbuildmenu, " +
            check.type_name(check.trooper) +
            " kept its general page, and two selected showed the general page with BUILD and ORDERS greyed and turned "
            "no page");
}

}  // namespace zq::app
