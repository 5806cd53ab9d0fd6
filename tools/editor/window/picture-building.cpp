// The picture of the ground follows the document by itself: it disables nothing, and edits go on meanwhile.
#include <utility>

#include "editor/window/app.h"

namespace kry::editor {

void App::follow_document(const std::string& label) {
  report(picture_label = label);
  picture_due = true;
  if (!picture_builder.joinable()) build_picture();  // else after this one, or quick strokes would never be seen
}

void App::build_picture() {
  picture_due = picture_outdated = false;
  const auto& catalog = controller.catalog;
  picture_builder = std::thread{[this, state = State{controller.document}, schema = controller.schema,
                                 palette = catalog && catalog->has_palette ? catalog->palette : fallback_palette] {
    try {
      built_picture = native::build_preview(state, schema, palette, &picture_outdated);
    } catch (const std::exception& error) {
      picture_error = error.what();
    }
    window.post([this] { show_built_picture(); });
  }};
}

void App::show_built_picture() {
  picture_builder.join();
  auto built = std::exchange(built_picture, std::nullopt);
  const std::string error = std::exchange(picture_error, "");
  if (!picture_outdated && built) {
    terrain_preview = std::move(*built);
    window.repaint(id::preview);
    if (!picture_due && !busy && !stroking) report_complete(picture_label);
  } else if (!picture_outdated) {
    report(error);
    failure(error);
  }
  if (picture_due) build_picture();
}

}  // namespace kry::editor
