// Front-end hosts: the program as the front end's states see it. Each override calls the operation of its feature.
#pragma once

#include "ui/frontend-state/map-selection.h"
#include "ui/frontend-state/player-storage.h"
#include "ui/frontend-state/skirmish-ui.h"

namespace zq::app {

// A forward declaration is enough, because this header only passes and holds Runtime by reference.
class Runtime;

namespace front = ui::frontend_state;

// Both `SinglePlayerHost` and `skirmish_ui::Host` are `Services`: one override serves both.
struct FrontendHosts final : front::main_menu::Host,
                             front::game_entry::SinglePlayerHost,
                             front::Host,
                             front::initialization::PreferencesHost,
                             front::initialization::MapListHost,
                             front::skirmish_ui::Host,
                             front::map_selection::Host {
  // Stores a reference and owns nothing, so the runtime must outlive the host. The constructor is
  // explicit so that a Runtime never turns into a host by an implicit conversion.
  explicit FrontendHosts(Runtime& owner) : runtime(owner) {}

  // Main menu.
  front::main_menu::Environment environment() override;
  // Empties the sparks held in the view. Setting up the main menu panel fills them again from its
  // background.
  void release_sparks() override;
  // There are four overloads of this name, told apart by the type of their button. Each maps its
  // button to a gadget name and compares that with the gadget selected in the view, so asking does
  // not use up the press.
  bool button_result(front::MenuHandle menu, front::main_menu::Button button) override;
  void play_sound(front::main_menu::Sound sound, u32 flags) override;
  void select_cursor_animation(i32 cursor) override;
  void prepare_multiplayer() override;
  // Joins the parts as folder/name.extension: "maps", "multiplay" and "tdf" give
  // "maps/multiplay.tdf", the path that load_document treats in a way of its own.
  std::string resolve_resource(const front::main_menu::ResourceRequest& request) override;
  // The handle is the next value of a counter in the session. Making a new document therefore
  // makes the earlier handles stale for load_document.
  front::DocumentHandle construct_document() override;
  // Returns false for a null handle or one that is not the newest. Otherwise it tells whether the
  // file is usable, without keeping its contents.
  bool load_document(front::DocumentHandle document, const std::string& path) override;
  void destroy_document(front::DocumentHandle document) override;
  // Forgets the selected gadget, as default_event and the two clear functions below do.
  void reset_after_multiplayer_selection() override;
  u8 application_flags() override;
  i16 shift_key_state() override;
  // Discards waiting input on a change of screen, after the renderer's own events have been taken
  // from the queue.
  void drain_input() override;
  void check_frontend_integrity() override;
  // The target is ignored. Apart from the message about movies, the text shown is the current
  // status text, so whoever reports a failure has to set that first.
  void show_message(front::main_menu::MessageTarget target, front::main_menu::Message message) override;
  void default_event(front::MenuHandle menu) override;

  // Single player and skirmish entry.
  void play_sound(front::game_entry::Sound sound, u32 flags) override;
  std::string translate(front::game_entry::Message message) override;
  // The last two numbers act as switches, with any nonzero value meaning true: the first asks for
  // a button, the second for a box fitted to the width of its text.
  void show_frontend_message(const std::string& text, i32 wrap_width, i32 first, i32 second) override;
  void clear_event_selection(front::MenuHandle menu) override;
  void clear_frontend_selection() override;
  bool button_result(front::MenuHandle menu, front::game_entry::Button button) override;
  void open_load_game() override;
  void open_options() override;
  bool select_map(const std::string& name) override;
  i32 map_player_capacity() override;
  void apply_skirmish_players() override;
  void save_preferences() override;

  // States.
  void step(front::Step step, front::State& state) override;
  // Gives 0 when no screen has bound the query, so a caller can't tell that case from a real
  // answer of 0.
  u32 query(front::Query query, front::State& state) override;
  void play_movie(front::State& state, std::string_view name) override;
  void set_cursor_visible(front::State& state, bool visible) override;
  // This overload serves the states. The one without a state, among the preferences, belongs to
  // another base, and a change of either signature must be made in its base too.
  void select_map_list(front::State& state, i32 list) override;
  // The kind is only stored in the session. Which screen opens depends on the signals in the
  // state.
  void open_new_game_panel(front::State& state, i32 kind) override;
  // Hides the free function of the same name inside the members, so their code has to write
  // app::set_app_mode to reach it. The same holds for set_endgame_state, translate_ui and
  // show_frontend_message.
  void set_app_mode(front::State& state, i32 mode) override;
  void set_cursor(front::State& state, i32 cursor) override;
  void set_endgame_state(front::State& state, i32 value) override;
  // Quits the whole application, not just the current screen.
  void shut_down(front::State& state) override;

  // Preferences.
  std::optional<u32> read_number(std::string_view section, std::string_view key) override;
  void write_number(std::string_view section, std::string_view key, u32 value) override;
  // The optional result keeps a missing entry apart from an empty text, just as read_number can
  // tell a missing entry from a stored 0.
  std::optional<std::string> read_string(std::string_view section, std::string_view key, u32 limit) override;
  void write_string(std::string_view section, std::string_view key, std::string_view text) override;
  void audio_mode(front::initialization::AudioMode mode) override;
  void mixing_buffers(u32 count) override;
  void wave_volume(u32 value) override;
  void cd_volume(u32 value) override;
  bool nickname_override_enabled() override;
  std::string nickname_override() override;
  std::string game_name_override() override;
  std::optional<std::string> user_name() override;
  std::string application_directory() override;
  std::string own_image_output_directory() override;
  void select_map_list(i32 list) override;
  void select_map_index(i32 index) override;
  std::string selected_map_name() override;
  u32 mixing_buffer_count() override;
  u32 wave_out_volume() override;
  u32 cd_audio_volume() override;
  bool keep_stored_password() override;

  // Lists of maps.
  i32 selector(front::initialization::MapListHandle handle) override;
  void destroy(front::initialization::MapListHandle handle) override;
  void release(front::initialization::MapListHandle handle) override;
  front::initialization::MapListHandle allocate() override;
  // Takes the handle that allocate gave and returns the one to use from then on, so callers should
  // go on with the result.
  front::initialization::MapListHandle construct(front::initialization::MapListHandle handle, i32 selector) override;

  // The skirmish screen.
  front::MenuHandle frontend_menu() override;
  void clear_backbuffer() override;
  front::MenuHandle load_menu(std::string_view layout) override;
  void install_event_callback(front::MenuHandle menu) override;
  void load_background(std::string_view name) override;
  void install_input_callback() override;
  void set_input_enabled(bool enabled) override;
  void add_menu_flags(u32 flags) override;
  i16 widget_count() override;
  void set_widget_count(i16 count) override;
  void create_slot_widget(const front::skirmish_ui::SlotWidget& widget) override;
  std::string translate_ui(const std::string& text) override;
  // The last number is part of the interface's signature and has to stay for the override to
  // match.
  void set_text(front::MenuHandle menu, const std::string& gadget, const std::string& text, i32 unused) override;
  void set_enabled(const std::string& gadget, bool enabled) override;
  void set_button_stage(const std::string& gadget, i32 stage) override;
  void select_difficulty_label(const std::string& gadget, i32 status) override;
  data::match_rules::AiDifficultyNames difficulty_names() override;
  void set_side_stage(const std::string& gadget, i32 side) override;
  void set_tooltip(const std::string& gadget, const std::string& text) override;
  void set_image(const std::string& gadget, front::skirmish_ui::Sprite sprite, i32 frame) override;
  void set_image_frame(const std::string& gadget, i32 frame) override;
  // The frame count is optional, so a caller must check that there is one before it goes through
  // the frames.
  std::optional<u16> team_icon_frame_count() override;
  void zero_team_icon_frame_origin(u16 frame) override;
  i32 color_frame_count() override;
  void invalidate_menu() override;
  void refresh_help_text() override;
  std::string selected_widget_name(const front::main_menu::Event& event) override;
  bool button_result(front::MenuHandle menu, front::skirmish_ui::Button button) override;
  i32 event_button(front::MenuHandle menu) override;
  void capture_input() override;
  void play_ui_sound(std::string_view name, u32 flags) override;
  bool open_map_selection() override;

  // Map selection.
  std::size_t map_count() override;
  std::vector<std::string> copy_map_names() override;
  front::MenuHandle load_modal(std::string_view layout, u32 flags) override;
  void install_map_event_callback(front::MenuHandle modal) override;
  void bind_map_names(std::span<const std::string> names) override;
  void install_map_selection_callback() override;
  // The row is an i16 here, while select_map_index takes an i32. A larger index would not survive
  // the narrowing.
  void set_selected_map_index(i16 index) override;
  i16 selected_map_index() override;
  bool button_result(front::MenuHandle menu, front::map_selection::Button button) override;
  void set_parent_map_name(front::MenuHandle menu, const std::string& name) override;
  bool has_map_name_widget() override;
  std::string map_display_name() override;
  std::string map_memory_requirement_text() override;
  std::string permitted_player_counts_text() override;
  std::string map_description() override;
  std::string terrain_resource_path() override;
  void set_modal_text(const std::string& gadget, const std::string& text, i32 unused) override;
  front::map_selection::PictureHandle picture() override;
  void set_picture(front::map_selection::PictureHandle picture) override;
  void release_picture(front::map_selection::PictureHandle picture) override;
  front::map_selection::LoadedPicture load_picture(const std::string& path) override;
  // Empty when there is no size to give, so check it before working out a placement.
  std::optional<front::map_selection::PictureSize> picture_size() override;
  void fit_picture(front::map_selection::PictureHandle picture, i32 box_width, i32 box_height, u32 map_width,
                   u32 map_height) override;

  // Being a reference, it can't be pointed at another runtime, and it also keeps the struct from
  // being assigned.
  Runtime& runtime;
};

// Returns a reference, so the caller does not own the host. The result can be passed wherever one
// of the base interfaces is expected, as load_frontend_preferences does.
FrontendHosts& frontend_hosts(Runtime&);

}  // namespace zq::app
