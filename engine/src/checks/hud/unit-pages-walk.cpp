// The walk over a unit's pages: each is drawn as its file has it, and every button on it takes a click.
#include <algorithm>

#include "app/drawing/output/captures/ppm.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/campaign/campaign-state.h"
#include "checks/frames/frame-comparison.h"
#include "checks/hud/unit-pages-run.h"
#include "checks/synthetic-clicks.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/hud/orders/build-menu.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using std::to_string;

// check_page() passes over a control of image_kind entirely, and tests one of button_kind only
// while it is drawn. A control of another kind is still held to the bounds but never clicked.
constexpr u8 button_kind = 1, image_kind = 12;
// Compared with xpos + width, so it is the first column past the allowed area: a control at x 100
// may be 29 wide, but not 30.
constexpr i32 last_column = 129;  // of the column's art
// Bounds walk_forward() should NEXT keep opening pages not seen before; the walk then ends after
// 16 without a failure.
constexpr std::size_t most_pages = 16;

// Matches the word anywhere in the name. check_page() leaves these buttons alone, because a click
// on them is meant to change the page; walk_forward(), visit_orders() and walk_back() click them
// and look at where they lead.
bool turns_pages(std::string_view name) {
  return std::ranges::any_of(std::array{"PREV", "NEXT", "ORDERS", "BUILD"},
                             [name](const char* word) { return name.find(word) != name.npos; });
}

// Built as an aggregate from run and unit alone. The members below them are initialised from those
// two, in order of declaration, so run and unit must stay first. The methods are const yet change
// the run and the match through the references.
struct PageWalk {
  UnitPagesRun& run;
  u16 unit;
  Runtime& runtime = run.runtime;
  const UnitDef& definition = *definition_of(run.world(), run.unit(unit));
  std::string context = run.size + " " + run.type_name(unit);

  i32 open_page() const { return run.page().build_page; }
  std::string page_context(i32 page) const { return context + " page " + to_string(page); }
  const auto& common(std::size_t control) const { return hud_gadgets(runtime)[control].common; }

  // --- One page ---

  bool available(std::size_t control) const {
    // Both have to agree: the command can be given now, and the mission does not hide the button
    // of that name.
    return gadget_command_available(runtime, control) &&
           !mission_button_hidden(campaign_state(runtime), common(control).name);
  }
  bool drawn(std::size_t control) const {
    // Wider than takes_click(): a greyed button is on the screen and must lie inside the column,
    // though it is not clicked.
    return run.page().states[control].grayedout || takes_click(control) || available(control);
  }
  bool takes_click(std::size_t control) const {
    // A control with a state of its own takes a click whatever available() says. The others must
    // be available, and those that lead between build pages must also be shown at present.
    if (match_gadget_state(hud_page(runtime), control)) return true;
    return available(control) && (!is_build_page_nav(common(control).name) ||
                                  build_page_nav_shown(runtime.match.get(), pointer_state(runtime)));
  }
  // Lets probe_click() tell a button stacked exactly under another from one that is covered by
  // mistake.
  bool same_rectangle(std::size_t a, std::size_t b) const {
    return common(a).xpos == common(b).xpos && common(a).ypos == common(b).ypos && common(a).width == common(b).width &&
           common(a).height == common(b).height;
  }
  std::string description(std::size_t control) const {
    const auto& at = common(control);
    return at.name + " at " + to_string(at.xpos) + "," + to_string(at.ypos) + " size " +
           size_text({at.width, at.height});
  }

  // Pairs the live controls with the authored places by index. A difference in number is recorded
  // once, and then only the length both lists share is compared, so neither is read past its end.
  void compare_with_file(const std::string& where) const {
    const HudPage& page = run.page();
    const auto& controls = page.resources.layout;
    if (controls.size() != page.authored.size()) run.record_failure(where + ": has controls its file does not place");
    for (std::size_t i = 0; i < std::min(controls.size(), page.authored.size()); ++i) {
      // A copy, since the special case below changes what is wanted without touching the authored
      // list.
      AuthoredPlace wanted = page.authored[i];
      // Transports have no special attack, and its button makes room.
      if (common(i).name.ends_with("BLAST") && (page.panel.orders & ui::hud::order_bit::load)) wanted.active = 0;
      if (place_of(controls[i]) != wanted)
        run.record_failure(where + ": " + common(i).name + " is not where its file places it");
    }
    // Two signs of separate scaling: 400 rows shown for 480 rows of content is a failure, and so
    // is a strip with a canvas of its own. With 0 shown rows the first sign does not count.
    const SidePageScale scale = match_side_page_scale(hud_page(runtime), runtime.layout);
    if ((scale.shown_rows > 0 && scale.shown_rows < scale.content_rows) ||
        match_hud_strips(runtime)[side_page_strip].canvas.width > 0) {
      run.record_failure(where + ": scaled apart from the side column, not drawn at its scale");
    }
  }

  void write_pictures(const std::string& word) const {
    const std::string name = "unit-pages-" + run.size + "-" + run.type_name(unit) + "-" + word;
    // The name holds size, type and page, so a page seen a second time, as the general page can
    // be, is written once in a run.
    if (!run.pictures_written.insert(name).second) return;
    const Surface frame = run.frame();
    Surface column{std::min(frame.width, static_cast<u32>(runtime.layout.side_width)), frame.height, {}};
    column.pixels.resize(std::size_t{column.width} * column.height * 3);
    const ui::display_layout::Rect whole{0, 0, static_cast<i32>(column.width), static_cast<i32>(column.height)};
    // Source and target are the same rectangle, so nothing is resized: this cuts the side column
    // off the left of the frame. The width was limited to the frame's above, which keeps the
    // rectangle inside both surfaces.
    ui::frontend_renderer::stretch(column, whole, frame, whole);
    write_ppm(report_folder / (name + ".ppm"), column);
    // The whole frame is kept as well, but only for build page 1 and at these two window sizes.
    if (word != "page1" || (run.size != "1920x1080" && run.size != "1280x720")) return;
    try {
      write_png(report_folder / (name + ".png"), frame);
    } catch (const std::exception&) {
      // Noted like other failures, so that a picture that can't be written does not end the walk.
      run.record_failure("could not write " + name + ".png");
    }
  }

  // False when the click has turned the page.
  bool probe_click(std::size_t control, const std::string& where) const {
    const HudPage& page = run.page();
    // Copies of the file and number, because page is a reference and will show the new page once a
    // click has turned it.
    const std::pair open{page.file, page.build_page};
    // Put into words before the click, while the index still names this control.
    const std::string what = description(control);
    const MapPoint at = hud_gadget_centre(runtime, control);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
    if (page.hovered != control) {
      // When another button with the same rectangle lies on top, this one can't be reached by the
      // pointer and that is accepted. Whatever else is hovered is a failure. No click is sent in
      // either case, so the page is still open and the answer is true.
      if (!page.hovered || !same_rectangle(*page.hovered, control))
        run.record_failure(where + ": the pointer at the centre of " + what + " is not over it");
      return true;
    }
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at, SDL_BUTTON_LEFT);
    // Has to be read between press and release, while the button is still held.
    if (page.pressed != control) run.record_failure(where + ": a press on " + what + " did not hold it");
    send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, SDL_BUTTON_LEFT);
    ++run.clicks;
    // Drops a command the click may have armed, so it does not carry over into the next button's
    // click.
    reset_match_command(runtime);
    if (open == std::pair{page.file, page.build_page}) return true;
    run.record_failure(where + ": a click on " + what + " turned the page");
    return false;
  }

  // The comparison and the picture come before the clicks, which may change how the page looks.
  void check_page(const std::string& where, const std::string& word) const {
    ++run.pages_checked;
    compare_with_file(where);
    write_pictures(word);
    const i32 rows = match_column_rows(runtime.layout);
    for (std::size_t control = 1; control < hud_gadgets(runtime).size(); ++control) {
      const auto at = common(control);
      const bool button = at.id == button_kind;
      // Controls that are not on the screen are passed over, so an undrawn button may lie outside
      // the column without a failure.
      if (!at.active || at.width <= 0 || at.height <= 0 || at.id == image_kind || (button && !drawn(control))) continue;
      const std::string outside = where + ": " + description(control) + " lies outside the side column's ";
      // The lower edge is exclusive: with 480 rows, a control at y 460 may be 20 high, but not 21.
      // A control outside the column is reported and not clicked, as the click is the last branch
      // of this chain.
      if (at.ypos < 0 || at.ypos + at.height > rows) {
        run.record_failure(outside + to_string(rows) + " rows");
      } else if (at.xpos < 0 || at.xpos + at.width > last_column) {
        run.record_failure(outside + "128 columns");
      } else if (button && takes_click(control) && !turns_pages(at.name) && !probe_click(control, where)) {
        // The indices now belong to another page, so the rest of this one is left unchecked.
        return;
      }
    }
  }

  // --- From page to page ---

  std::optional<std::size_t> tab(std::string_view ending) const {
    // Goes by the end of the name, so a prefix does not matter, and answers the first match that
    // would take a click. Without one the result is empty, and each caller decides whether that is
    // a failure.
    for (std::size_t control = 1; control < hud_gadgets(runtime).size(); ++control) {
      const auto& at = common(control);
      if (at.active && at.width > 0 && at.name.ends_with(ending) && takes_click(control)) return control;
    }
    return {};
  }

  // Tells only whether the click was sent. Where it led is for the caller to check with
  // open_page().
  bool click_control(std::size_t control, const std::string& where) const {
    const MapPoint at = hud_gadget_centre(runtime, control);
    send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, at);
    if (run.page().hovered != control) {
      run.record_failure(where + ": the pointer at the centre of " + common(control).name + " is not over it");
      return false;
    }
    run.click(at);
    ++run.clicks;
    return true;
  }

  bool open(i32 page) const {
    // A reference, so the selection written below lands in the unit itself. The unit's own record
    // of its page is set before the page is opened, to keep the two in step.
    u32& state = run.unit(unit).state_flags;
    state = ui::hud::build_menu_select(state, definition.gui_page_count, static_cast<u32>(page));
    open_match_build_page(runtime, page);
    return open_page() == page;
  }
  bool reopen(i32 page) const {
    if (open(page)) return true;
    run.record_failure(page_context(page) + ": could not open it again");
    return false;
  }

  void check_page_0() const {
    const std::string name = ui::hud::format_build_page_name(definition, 0);
    auto state = order_panel_load(*runtime.view, hud_page(runtime));
    summarize_order_panel(*runtime.match, state);
    // Cleared so that the test after the load means something: only a load that succeeded can have
    // put the unit back.
    state.unit = 0;
    run.page().build_page = 0;
    load_build_page(state, run.unit(unit), definition, name.c_str(), 0,
                    match_side_name_prefix(runtime.match.get(), side_table(runtime)), order_panel_controls(runtime),
                    order_panel_loader(runtime));
    if (state.unit != unit) return run.record_failure(context + ": page 0 " + name + " did not load");
    // Stored only after a successful load, so a failed one does not replace the panel on the
    // screen.
    order_panel_store(*runtime.view, hud_page(runtime), state);
    check_page(context + " page 0", "page0");
  }

  // A round trip: ORDERS must open page 0, and BUILD there must return to the page it started
  // from, not simply to the first.
  void visit_orders(std::size_t orders, i32 from) const {
    if (!click_control(orders, page_context(from))) return;
    if (open_page() != 0) return run.record_failure(page_context(from) + ": ORDERS did not open the general page");
    check_page(context + " general page", "general");
    const auto build = tab("BUILD");
    if (!build) return run.record_failure(context + ": the general page has no BUILD tab");
    if (click_control(*build, context + " general page") && open_page() != from)
      run.record_failure(context + ": BUILD did not come back to the page the unit kept");
  }

  // Answers the pages in the order in which they came.
  std::vector<i32> walk_forward() const {
    std::vector<i32> visited;
    bool orders_visited = false;
    while (visited.size() < most_pages) {
      const i32 page = open_page();
      if (const auto again = std::ranges::find(visited, page); again != visited.end()) {
        // Coming back to the first page closes the round. After pages 1, 2, 3 a return to 1 is
        // right, while a return to 2 means that NEXT skips the start, and is recorded.
        if (again != visited.begin()) run.record_failure(context + ": NEXT came back to a page before the first");
        break;
      }
      visited.push_back(page);
      check_page(page_context(page), "page" + to_string(page));
      // The exchange runs only when the tab exists, so the general page is visited once in a walk,
      // from the first page that offers ORDERS.
      if (const auto orders = tab("ORDERS"); orders && !std::exchange(orders_visited, true)) {
        visit_orders(*orders, page);
        // The visit may have ended elsewhere. If the page can't be opened again, the loop goes on
        // from whatever is open, and ends if that was already visited.
        if (!reopen(page)) continue;
      }
      const auto next = tab("NEXT");
      // A page without NEXT ends the walk quietly, as a unit may have just one build page.
      if (!next || !click_control(*next, page_context(page))) break;
    }
    return visited;
  }

  void walk_back(const std::vector<i32>& pages) const {
    // Each page is opened directly rather than reached by the last PREV, so one wrong PREV does
    // not spoil the pages after it. For pages 1, 2, 3 it tests 2 to 1 and 3 to 2; the first has no
    // page before it in the list.
    for (std::size_t i = 1; i < pages.size() && reopen(pages[i]); ++i) {
      const std::string where = page_context(pages[i]);
      const auto previous = tab("PREV");
      if (!previous) {
        run.record_failure(where + ": has no PREV");
      } else if (click_control(*previous, where) && open_page() != pages[i - 1]) {
        run.record_failure(where + ": PREV opened page " + to_string(open_page()));
      }
    }
  }
};

}  // namespace

void walk_unit_pages(UnitPagesRun& run, u16 unit) {
  const PageWalk walk{run, unit};
  run.select_alone(unit);
  if (pointer_state(run.runtime).primary_unit != unit) return run.record_failure(walk.context + ": was not selected");
  // Selecting the unit may already have opened a build page, so the general page is checked here
  // only if it is the one shown.
  if (walk.open_page() == 0) walk.check_page(walk.context + " general page", "general");
  if (walk.definition.unit_flags & unit_flag_build_page_0) walk.check_page_0();
  // Counts below 2 mean there is no build page 1 to walk from.
  if (walk.definition.gui_page_count < 2) return;
  if (!walk.open(1)) return run.record_failure(walk.context + ": did not open its first build page");
  // The walk forward finishes first, and its list tells the walk back which page each PREV should
  // open.
  walk.walk_back(walk.walk_forward());
}

}  // namespace zq::app
