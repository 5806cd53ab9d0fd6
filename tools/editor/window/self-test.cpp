/*
 * Leads a real but hidden editor window through a whole session and throws at the first
 * expectation that fails. hidden_self_test checks the outcome, makes a fresh work directory and
 * runs SelfTest, whose steps go in a fixed order because later ones use the document that earlier
 * ones left. Commands go through act(), which clicks a control, waits until the editor has settled
 * and checks for errors; the step then compares the document or the files on disk with what it
 * expects. Progress goes to a log in the work directory, and the map id to standard output at the
 * end.
 */
#include "editor/window/self-test.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iostream>
#include <stdexcept>

#include "editor/window/app.h"
#include "platform/forms/loop.h"

namespace kry::editor {
namespace {

namespace fs = std::filesystem;

// The limit for a single action, not for the whole run: act() sets a new deadline after each
// click.
constexpr std::chrono::seconds action_time{90};
constexpr unsigned capture_side = 64;

void require(bool holds, const std::string& text) {
  if (!holds) throw std::runtime_error(text);
}

// Members are initialized in the order of their declaration, which matters here: map_id_ has to
// exist before project_ and export_ are built from it. The work directory must exist already, or
// the log cannot be opened. For "victory" the project is Projects/editor_victory.krymap. app_
// comes last, so it is destroyed before the log and paths.
class SelfTest {
 public:
  SelfTest(const fs::path& work, const std::string& outcome)
      : work_(work),
        outcome_(outcome),
        map_id_("editor_" + outcome),
        timer_(outcome == "victory" ? "VictoryTimerRunsOut" : "DeathTimerRunsOut"),
        project_(work / "Projects" / (map_id_ + ".krymap")),
        export_(work / "Exports" / (map_id_ + ".krymap")),
        log_(work / "native-editor-check.log", std::ios::binary) {
    require(log_.good(), "Cannot create the hidden editor evidence log");
  }

  void run() {
    open_window();
    note("Native HWNDs and controller bindings created; parent stays hidden.");
    create_map();
    note("WM_COMMAND New created a 32 x 32 document and shared terrain preview.");
    apply_draft();
    set_objective();
    note("Native draft/apply and objective commands preserved Unicode and unknown fields.");
    save_open_and_export();
    note("Native Save/Open/Export completed; the saved project remains unchanged.");
    capture_preview();
    require(!app_.window.shown(), "The native editor check changed the focused desktop");
    note(std::string{"64 x 64 offscreen preview readback passed on "} +
         (app_.preview.software_device() ? "software" : "hardware") +
         " Direct3D. No visible editor, picker, game process or user preference changes.");
    note("Export: " + export_.string() + "\nCampaign: " + map_id_);
    std::cout << map_id_ << '\n';
  }

 private:
  Document& document() { return app_.controller.document; }
  // std::endl flushes each line, so after a failure the log still tells which steps were passed.
  void note(const std::string& line) { log_ << line << std::endl; }

  void act(int control) {
    require(app_.window.click(control), "Native editor action was missing or disabled");
    const auto deadline = std::chrono::steady_clock::now() + action_time;
    // A message in check_failure ends the wait at once rather than at the deadline; the lines
    // below then throw it, or the error of the job.
    for (; !app_.settled() && app_.check_failure.empty(); forms::wait(10)) {
      require(std::chrono::steady_clock::now() < deadline, "Native editor worker exceeded its check deadline");
    }
    require(app_.check_failure.empty(), app_.check_failure);
    require(app_.job_error.empty(), app_.job_error);
    require(!app_.window.shown(), "A hidden editor operation changed desktop visibility or focus");
  }

  // Queues the answer before the click, so that it is there when the command asks for a path. Save
  // and Export are given the parent folder and add the name made of the map id; Open is given the
  // project itself.
  void act_with_folder(int control, const fs::path& answer) {
    fs::create_directories(answer);
    app_.scripted_paths.push_back(answer);
    act(control);
  }

  void open_window() {
    app_.work_directory = work_;
    app_.window.title("Editor native document check");
    app_.initialize();
    require(!app_.window.shown(), "Creating the hidden editor changed desktop visibility or focus");
    require(app_.window.find(id::apply_edits) && app_.window.find(id::source_edit) && app_.window.find(id::preview),
            "Native editor controls were not bound to their product window");
  }

  void create_map() {
    app_.write("width", "32");
    app_.write("height", "32");
    act(id::new_map);
    require(document().map.width == 32 && document().map.height == 32 && app_.terrain_preview.scene.terrain_mesh,
            "The native New action did not create and preview a 32-cell document");
  }

  void apply_draft() {
    // A copy: the changes reach the document only by way of the typed text and Apply.
    Node mission = document().mission;
    Node& header = mission.child("GlobalHeader");
    // With every template objective erased, the timer that set_objective adds is the only one of
    // them left in the mission.
    for (const auto& objective : objective_templates()) header.erase(objective.first);
    header.set("NativeCheckField", "preserved");
    app_.window.type(id::source_edit, mission.serialize());
    app_.window.type(id::briefing_edit, "Native editor Ω mission\r\nSaved through Windows controls.");
    app_.write("id", map_id_);
    app_.write("name", "Editor " + outcome_ + " acceptance");
    require(app_.draft_changed && app_.header_changed, "Native edit notifications did not mark the document draft");
    act(id::apply_edits);
    // The briefing was typed with \r\n and has to arrive with \n alone.
    require(document().map_id == map_id_ && document().header().get("NativeCheckField") == "preserved" &&
                document().briefing == "Native editor Ω mission\nSaved through Windows controls.",
            "Applying native controls lost Unicode text, settings or unknown mission fields");
  }

  void set_objective() {
    // A timer that is not listed gives an index equal to the number of rows, which choose() is
    // expected to refuse.
    const auto& keys = app_.window.at(id::objective_list).items;
    require(app_.window.choose(id::objective_list, static_cast<int>(std::ranges::find(keys, timer_) - keys.begin())),
            "The requested timed objective is not available");
    // Written after the choice, since show_condition puts the chosen objective's value into this
    // same field.
    app_.write("condition", "1");
    act(id::set_condition);
    require(document().header().get(timer_) == "1", "The native objective action did not update the document");
  }

  void save_open_and_export() {
    act_with_folder(id::save, project_.parent_path());
    require(document().path == project_ && !document().dirty(), "The native Save action did not save the project");
    // Read from disk independently of the window, as the reference for both the Open and the
    // Export checks below.
    Document saved = Document::open(project_);
    require(saved.header().get(timer_) == "1", "Saved project lost the timed mission objective");

    act_with_folder(id::open, project_);
    require(document().map_id == map_id_ && !document().dirty() && document().briefing == saved.briefing,
            "Native Open did not restore the saved document and briefing");

    act_with_folder(id::export_package, export_.parent_path());
    for (const char* ending : {".tnt", ".ota"}) {
      require(fs::is_regular_file(export_ / "maps" / (map_id_ + ending)),
              "Native Export did not create the playable map resources");
    }
    // Read once more after the export, to compare terrain and mission with the earlier copy. Empty
    // scripted_paths shows that every queued answer was used.
    const Document again = Document::open(project_);
    require(again.terrain_bytes() == saved.terrain_bytes() && again.mission.serialize() == saved.mission.serialize() &&
                document().path == project_ && !document().dirty() && app_.scripted_paths.empty(),
            "Export changed the saved source project or its path");
  }

  void capture_preview() {
    std::vector<std::uint8_t> pixels;
    std::string error;
    const bool captured =
        app_.preview.capture(app_.terrain_preview.scene, app_.camera, capture_side, capture_side, pixels, error);
    require(captured, error);
    // Four bytes a pixel: 4 * 64 * 64 = 16,384. The loop below relies on there being at least one
    // pixel.
    require(pixels.size() == 4 * capture_side * capture_side, "Native preview capture has an invalid size");
    bool varied = false;
    // Compares each byte with the same channel of the first pixel. The fourth channel is left out,
    // so a picture of one flat colour fails even if that channel differs.
    for (std::size_t i = 0; i < pixels.size(); ++i) varied |= i % 4 != 3 && pixels[i] != pixels[i % 4];
    require(varied, "Native preview capture contains no rendered terrain variation");
    std::ofstream file{work_ / "preview.rgba", std::ios::binary};
    file.write(reinterpret_cast<const char*>(pixels.data()), std::ssize(pixels));
    require(file.flush().good(), "Cannot save native preview evidence");
  }

  const fs::path work_;
  const std::string outcome_, map_id_, timer_;
  const fs::path project_, export_;
  std::ofstream log_;
  App app_;
};

}  // namespace

void hidden_self_test(const fs::path& work_directory, const std::string& outcome) {
  require(outcome == "victory" || outcome == "defeat", "Hidden editor check outcome must be victory or defeat");
  const fs::path work = fs::absolute(work_directory).lexically_normal();
  // symlink_status does not follow links, so a link that leads nowhere also counts as existing.
  require(!fs::exists(fs::symlink_status(work)), "Hidden editor check requires a new private work directory");
  fs::create_directories(work);
  SelfTest{work, outcome}.run();
}

}  // namespace kry::editor
