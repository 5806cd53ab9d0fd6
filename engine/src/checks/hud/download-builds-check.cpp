// Download builds check: units that came later get buttons on the side's page for downloads.
#include <algorithm>

#include "checks/hud/finished-structure.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/hud/orders/build-buttons.h"

namespace zq::app {
namespace {

// Places in the page's list of gadgets, counted from 0. Those after the Flea up to the last patch
// must stay empty.
constexpr std::size_t warrior_button = 4, flea_button = 5, last_patch = 9;

// The numbers stay 0 until open_download_page has set them, and the later steps rely on them and
// on the page it leaves open.
struct DownloadCheck : HudCheck {
  using HudCheck::HudCheck;
  u16 lab = 0, flea = 0, warrior = 0;

  u16 needed_type(const char* name) const {
    require(type(name) != 0, "lacks", name);
    return type(name);
  }
  void press(const char* name, u8 button = SDL_BUTTON_LEFT) const {
    const auto found = gadget(name);
    // The next line reads the gadget without a test, so it relies on require not returning when it
    // fails.
    require(found.has_value(), "found no button", name);
    click(hud_gadget_centre(runtime, *found), button);
  }
  // Null unless that gadget is a button of this name.
  const ui::gui_layout::ButtonFields* button_at(std::size_t place, const char* name) const {
    const auto& gadgets = hud_gadgets(runtime);
    // The place is tested before it is used. The result points into the page's own gadgets and
    // should be used before the page changes.
    if (place >= gadgets.size() || gadgets[place].common.name != name) return nullptr;
    return std::get_if<ui::gui_layout::ButtonFields>(&gadgets[place].fields);
  }
  // One of each, in this order.
  bool queue_is(std::initializer_list<u16> types) const {
    sim::match_runtime::OrderRecordView records[8];
    // The count is held to the eight records there is room for, whatever queue_records answers.
    const std::size_t count = std::min<std::size_t>(queue_records(match(), lab, false, records), std::size(records));
    return std::ranges::equal(std::span{records, count}, types, [](const auto& record, u16 wanted) {
      // Two Fleas in a row must be two records of one each; a single record with a count of 2 does
      // not match.
      return record.value == wanted && record.count == 1;
    });
  }

  void open_download_page() {
    const u16 lab_type = needed_type("ARMLAB");
    flea = needed_type("ARMFLEA");
    warrior = needed_type("ARMWAR");
    const auto* placed = place_finished_structure(runtime, lab_type, commander());
    require(placed, "could not place", "ARMLAB");
    lab = placed->index;
    require(click_unit(lab), "did not select", type_name(lab));
    // The lab has to open on its first page, or one press of NEXT would not lead to the page for
    // downloads.
    require(shows("ARMLAB1.GUI") && page().build_page == 1, "did not open ARMLAB1.GUI for the lab");
    press("ARMNEXT");
    require(shows("ARMDL.GUI") && page().build_page == 2, "did not open the download page ARMDL.GUI on NEXT");
  }

  void look_at_buttons() const {
    for (const auto& [place, name] : {std::pair{warrior_button, "ARMWAR"}, {flea_button, "ARMFLEA"}}) {
      const auto* button = button_at(place, name);
      require(button && !button->grayedout && hud_gadgets(runtime)[place].common.gaffile &&
                  hud_gadgets(runtime)[place].common.commonattribs == ui::hud::builds_unit,
              "did not link a live button into the patch for", name);
      require(has_art(name), "did not load the _gadget art of", name);
    }
    // Places 6 to 9 must hold greyed patches, which shows that the lab gained two buttons and no
    // more.
    for (std::size_t place = flea_button + 1; place <= last_patch; ++place) {
      const auto* patch = button_at(place, "IGPATCH");
      require(patch && patch->grayedout, "linked more than the lab's two download buttons");
    }
    snapshot("native-download-page.ppm");
  }

  // A left click adds at the end and a right click takes away the latest of that kind. The queue
  // goes Flea, Warrior, Flea; then Flea, Warrior; then Flea, Warrior, Flea; then Flea, Flea; and
  // ends with one Flea, which the check goes on to wait for.
  void change_queue() const {
    for (const char* name : {"ARMFLEA", "ARMWAR", "ARMFLEA"}) press(name);
    require(queue_is({flea, warrior, flea}), "did not queue Flea, Warrior, Flea from the download page");
    require(caption(warrior_button) == "+1" && caption(flea_button) == "+2",
            "did not count the queued builds on the download buttons");
    snapshot("native-download-queued.ppm");
    press("ARMFLEA", SDL_BUTTON_RIGHT);
    // Had the earlier Flea been taken, the queue would now start with the Warrior.
    require(queue_is({flea, warrior}), "did not take the later of two Fleas off the queue");
    press("ARMFLEA");
    press("ARMWAR", SDL_BUTTON_RIGHT);
    require(queue_is({flea, flea}), "did not take the Warrior out of the middle of the queue");
    press("ARMFLEA", SDL_BUTTON_RIGHT);
    require(queue_is({flea}), "did not take the last Flea off the queue");
  }

  // Any finished Flea of the player counts. This check places none itself, so the first one should
  // be the one left in the queue.
  bool flea_finished() const {
    return std::ranges::any_of(own_units(flea), [&](u16 number) { return unit(number).build_remaining == 0; });
  }
};

}  // namespace

void check_download_builds(Runtime& runtime) {
  DownloadCheck check{runtime, "download build check"};
  check.start_skirmish();
  check.open_download_page();
  check.look_at_buttons();
  check.change_queue();
  // Comes last because it needs the single Flea that change_queue leaves behind.
  check.require(check.ticks_until(1'600, [&] { return check.flea_finished(); }), "saw no Flea come out of the lab");
  check.say(
      "ARMDL.GUI linked the lab's Warrior and Flea, and their queue took and lost orders from the middle and the end "
      "and built a Flea");
}

}  // namespace zq::app
