// Folder chooser: the sheet on which the player shows where the game's files are, and what keys and presses do there.
#pragma once

#include "ui/game-files/sheet-layout.h"

namespace zq::ui::folder_chooser {

using display_layout::Point;
using display_layout::Rect;

struct InstallRow {
  std::string path;
  std::string source;  // where it was found
  std::string detail;  // what it holds, or why it can't be played
  bool usable = false;
};

struct FolderEntry {
  std::string name;
  bool holds_game = false;
};

// A list to start from, or the browser of one folder.
struct Model {
  bool browsing = false;
  std::string version_text;
  std::string notice;
  std::vector<InstallRow> installs;
  bool offer_demo = false, offer_system_dialog = false;

  std::string folder;
  std::vector<FolderEntry> entries;
  std::vector<std::string> places;  // drives and well-known folders
  bool folder_playable = false;
  std::string folder_verdict;
  bool has_parent = false;
  std::string hint;
};

enum class TargetKind : u8 {
  none,
  install,
  browse,
  system_dialog,
  demo,
  quit,
  place,
  parent,
  entry,
  play_folder,
  back
};

// What a control stands for, and what the program is to do when it is used.
struct Target {
  TargetKind kind = TargetKind::none;
  u16 index = 0;  // among the installs, places or entries
  bool operator==(const Target&) const = default;
  explicit operator bool() const { return kind != TargetKind::none; }
};

struct HitBox {
  Rect rect;
  Target target;
  bool enabled = true;
  Rect clip{};  // empty: it does not scroll
};

struct Layout {
  game_files::Layout sheet;
  std::vector<HitBox> hit_boxes;    // one for each control, in painting order
  std::vector<Target> focus_order;  // controls that can be used
};

struct UiState {
  i32 focus = -1;            // place in the focus order
  bool focus_shown = false;  // keys show it, the pointer hides it
  i32 pressed = -1;          // number of a hit box
  i32 scroll = 0;            // points
};

enum class Key : u8 { up, down, left, right, activate, back, next, previous, page_up, page_down };

// All answer a target of kind `none` when there is nothing to do.
Target hit_test(const Layout& layout, Point point, i32 radius);  // a near miss hits, too
Target press_down(const Layout& layout, UiState& state, Point point);
Target press_up(const Layout& layout, UiState& state, Point point);
Target press_key(const Layout& layout, UiState& state, Key key);
void scroll(const Layout& layout, UiState& state, i32 points);
void keep_in_range(const Layout& layout, UiState& state);  // after the layout has changed

}  // namespace zq::ui::folder_chooser
