/*
 * Merges the tables of the registered extensions into one, so that a caller calls a hook once and
 * the extensions that fill it are reached in turn. The constructor lets each extension fill its
 * own table, then combine() installs a combining function for each hook that some extension fills.
 * Those functions get the State back through user_data, walk the extensions forwards or from the
 * last registered, and pass each its own user_data. How answers merge differs by hook: the first
 * that counts, all joined, or all agreeing. Nothing here catches, so what an extension throws
 * reaches the caller.
 */
#include "app/core/extensions/extension-list.h"

#include <array>
#include <bit>
#include <cstring>
#include <ranges>
#include <stdexcept>
#include <vector>

#include "app/core/options/old-switches.h"
#include "ui/console/console-host.h"
#include "ui/hud/players/team-panels.h"
#include "view/messages.h"

namespace zq::app {

namespace {

struct Listed {
  const char* name;
  Extension table;
};

constexpr std::size_t joined_texts = 3;  // kinds of text that all extensions add to

// Of a record of pointers that extensions fill together: the name of the one that set each entry first.
template <class Record>
using Owners = std::array<const char*, sizeof(Record) / sizeof(void*)>;

}  // namespace

struct ExtensionList::State {
  // In order of registration, which decides who is called first and whose answer wins.
  std::vector<Listed> listed;
  Extension combined;
  std::vector<const command_line::SwitchHandler*> switches;
  command_line::SwitchHandler combined_switches;
  // These strings back the pointers that text() and frontend_entry() hand out, so such a pointer
  // is good only until the same question is asked again.
  std::array<std::string, joined_texts> texts;
  std::string first_entry, nickname;
  // Kept from call to call, so a clash is found even when the two extensions set the entry in
  // different calls.
  Owners<sim::messages::Hooks> message_owners{};
  Owners<ui::console::ConsoleHost> console_owners{};
  Owners<ui::hud::TeamPanelHost> team_panel_owners{};
};

namespace {

using State = ExtensionList::State;

State& state_of(void* state) { return *static_cast<State*>(state); }
auto from_last(void* state) { return state_of(state).listed | std::views::reverse; }

// The usual ways to make one answer of many.
template <class HookType>
struct Ways;
// Splits a hook's type into answer and arguments, so that the functions below have exactly the
// signature that the hook stores.
template <HookName Name, class Answer, class... Arguments>
struct Ways<Hook<Name, Answer(Arguments...)>> {
  using Type = Hook<Name, Answer(Arguments...)>;

  template <Type Extension::*hook>
  static void each(void* state, Arguments... arguments) {
    // Extensions that leave the hook empty need no test, since calling an empty hook does nothing.
    // The arguments are passed on by name, not moved, because the next extension needs them too.
    for (const Listed& one : state_of(state).listed) (one.table.*hook)(one.table.user_data, arguments...);
  }
  template <Type Extension::*hook>
  static void each_from_last(void* state, Arguments... arguments) {
    for (const Listed& one : from_last(state)) (one.table.*hook)(one.table.user_data, arguments...);
  }
  // The one registered last is asked first; an answer that isn't zero ends the search.
  template <Type Extension::*hook>
  static Answer first_answer(void* state, Arguments... arguments) {
    for (const Listed& one : from_last(state)) {
      if (const Answer answer = (one.table.*hook)(one.table.user_data, arguments...)) return answer;
    }
    return Answer();
  }
};

bool filled(const State& state, auto hook) {
  return std::ranges::any_of(state.listed, [hook](const Listed& one) { return bool(one.table.*hook); });
}

// Declared only for decltype: it recovers the hook's type from a pointer to the member.
template <class HookType>
HookType type_of(HookType Extension::*);
template <auto hook>
using WaysOf = Ways<decltype(type_of(hook))>;

// Where no extension fills the hook, the combined one stays empty too, so callers can still test
// whether anybody takes part. The list must be complete before this runs.
template <auto hook>
void install(State& state, auto combining) {
  if (filled(state, hook)) state.combined.*hook = combining;
}
template <auto... hooks>
void install_each(State& state) {
  (install<hooks>(state, &WaysOf<hooks>::template each<hooks>), ...);
}
template <auto... hooks>
void install_each_from_last(State& state) {
  (install<hooks>(state, &WaysOf<hooks>::template each_from_last<hooks>), ...);
}
template <auto... hooks>
void install_first_answer(State& state) {
  (install<hooks>(state, &WaysOf<hooks>::template first_answer<hooks>), ...);
}

// --- Hooks with rules of their own ---

bool take_option(void* state, const char* argument, const OptionValues& values, unsigned& flags) {
  for (const Listed& one : from_last(state)) {
    // Fresh flags for each extension: bits set by one that then refuses the option are dropped.
    unsigned own_flags = 0;
    if (!one.table.take_option(one.table.user_data, argument, values, own_flags)) continue;
    flags = own_flags;
    return true;
  }
  return false;
}

int take_switch(void* state, char letter, const command_line::SwitchArguments* arguments, unsigned* flags) {
  // Asks only the handlers that switch_handler() gathered, so that hook has to be called before
  // any switch can be taken.
  for (const auto* handler : state_of(state).switches | std::views::reverse) {
    if (handler->take && handler->take(handler->user_data, letter, arguments, flags)) return 1;
  }
  return 0;
}

void reset_switches(void* state) {
  for (const auto* handler : state_of(state).switches) {
    if (handler->reset) handler->reset(handler->user_data);
  }
}

// Gathers the handlers anew at each call, so repeated calls add no duplicates. With no handler the
// answer is null rather than a combined handler that takes nothing.
const command_line::SwitchHandler* switch_handler(void* user) {
  State& state = state_of(user);
  state.switches.clear();
  for (const Listed& one : state.listed) {
    if (const auto* handler = one.table.switch_handler(one.table.user_data)) state.switches.push_back(handler);
  }
  return state.switches.empty() ? nullptr : &state.combined_switches;
}

const char* text(void* user, ExtensionText kind) {
  // Guards the array index below against values outside the enumeration.
  if (kind > ExtensionText::r_switch_error) throw std::out_of_range("no such text of extensions");
  const auto index = static_cast<std::size_t>(kind);
  // Kinds 0 to 2, the usage texts, are joined. For instance after_usage, which is 3, goes to the
  // extension registered last that has an answer.
  if (index >= joined_texts) return WaysOf<&Extension::text>::first_answer<&Extension::text>(user, kind);
  State& state = state_of(user);
  state.texts[index].clear();
  // Tells an empty text from none: a part of "" still gives a non-null answer.
  bool given = false;
  for (const Listed& one : state.listed) {
    if (const char* part = one.table.text(one.table.user_data, kind)) {
      state.texts[index] += part;
      given = true;
    }
  }
  return given ? state.texts[index].c_str() : nullptr;
}

void frontend_entry(void* user, FrontendEntry& entry) {
  State& state = state_of(user);
  state.first_entry.clear();
  state.nickname.clear();
  // The two fields are settled separately. If the last extension gives only a nickname and an
  // earlier one gives both, the nickname comes from the last and the first entry from the earlier
  // one. An empty string counts as not given.
  for (const Listed& one : from_last(user)) {
    FrontendEntry own;
    one.table.frontend_entry(one.table.user_data, own);
    if (state.first_entry.empty() && own.first) state.first_entry = own.first;
    if (state.nickname.empty() && own.nickname) state.nickname = own.nickname;
  }
  entry.first = state.first_entry.empty() ? nullptr : state.first_entry.c_str();
  entry.nickname = state.nickname.empty() ? nullptr : state.nickname.c_str();
}

u8 select_multiplayer(void* state, Runtime& runtime) {
  for (const Listed& one : from_last(state)) {
    const u8 answer = one.table.select_multiplayer(one.table.user_data, runtime);
    // Other answers than 1 and 2 are passed over, so the search goes on to earlier extensions.
    if (answer == 1 || answer == 2) return answer;
  }
  return 0;
}

bool keep_stored_password(void* state) {
  bool keep = false;
  // Unlike ||, |= doesn't stop at the first true, so every extension's hook is called.
  for (const Listed& one : state_of(state).listed) keep |= one.table.keep_stored_password(one.table.user_data);
  return keep;
}

unsigned session_state(void* state, const Runtime& runtime) {
  unsigned bits = 0;
  for (const Listed& one : state_of(state).listed) bits |= one.table.state(one.table.user_data, runtime);
  return bits;
}

bool outcome_ready(void* state, Runtime& runtime) {
  bool ready = true;
  for (const Listed& one : state_of(state).listed) {
    // The test is needed here: an empty hook answers false, and one extension without an opinion
    // would hold the outcome back for good.
    if (one.table.outcome_ready) ready &= one.table.outcome_ready(one.table.user_data, runtime);
  }
  return ready;
}

const char* return_label(void* state) {
  for (const Listed& one : from_last(state)) {
    const char* label = one.table.return_label(one.table.user_data);
    // An empty label is treated like none, and the next extension is asked.
    if (label && *label) return label;
  }
  return nullptr;
}

bool open_recording(void* state, Runtime& runtime, const RecordingInput& input, ReplayHooks& hooks,
                    RecordingInfo& info) {
  for (const Listed& one : from_last(state)) {
    // Each extension writes to its own copies, so one that refuses the recording leaves nothing
    // behind in the caller's records.
    ReplayHooks own_hooks;
    RecordingInfo own_info;
    if (!one.table.open_recording(one.table.user_data, runtime, input, own_hooks, own_info)) continue;
    hooks = own_hooks;
    info = own_info;
    return true;
  }
  return false;
}

// Ties an entry's byte offset in a shared record to the name used in the error message.
struct EntryName {
  std::size_t offset;
  const char* name;
};

// Lets the extensions fill one record in order of registration and finds out who set what by
// comparing the record before and after each call. Two extensions that change the same entry are
// an error. By then the second has already written, so the record isn't usable after the throw.
template <class Record>
void fill_shared_record(const State& state, auto hook, Runtime& runtime, Record& record, Owners<Record>& owners,
                        const char* record_name, std::span<const EntryName> names) {
  // Views the record as pointer-sized words; the bit_cast compiles only if the record is trivially
  // copyable and its size is a whole number of pointers.
  const auto entries = [&record] { return std::bit_cast<std::array<std::uintptr_t, Owners<Record>{}.size()>>(record); };
  for (const Listed& one : state.listed) {
    const auto before = entries();
    (one.table.*hook)(one.table.user_data, runtime, record);
    const auto after = entries();
    for (std::size_t i = 0; i < owners.size(); ++i) {
      // Only a change shows: writing the value that is already there doesn't count as setting the
      // entry.
      if (before[i] == after[i]) continue;
      // Owners are compared by name, so the same extension may set its entry again when the record
      // is filled another time.
      if (owners[i] && std::strcmp(owners[i], one.name) != 0) {
        // With pointers of 8 bytes, word 3 is looked up as offset 24, which for the message hooks
        // is "translate".
        const auto known = std::ranges::find(names, i * sizeof(void*), &EntryName::offset);
        throw std::runtime_error(std::string{"the extensions "} + owners[i] + " and " + one.name + " both set " +
                                 (known != names.end() ? known->name : "an entry") + " of " + record_name +
                                 ", which one extension at most may set");
      }
      owners[i] = one.name;
    }
  }
}

void message_hooks(void* user, Runtime& runtime, sim::messages::Hooks& hooks) {
  constexpr std::size_t entry = sizeof(void*);
  // The context is an entry like the rest, so two extensions that set different hooks but each its
  // own context still clash.
  static constexpr EntryName names[] = {{0, "context"},
                                        {entry, "play_sound"},
                                        {2 * entry, "refresh_panel"},
                                        {3 * entry, "translate"},
                                        {4 * entry, "random"},
                                        {5 * entry, "share_chat"},
                                        {6 * entry, "record_chat"},
                                        {7 * entry, "game_kind"},
                                        {8 * entry, "center_camera"}};
  State& state = state_of(user);
  fill_shared_record(state, &Extension::message_hooks, runtime, hooks, state.message_owners, "the message log's hooks",
                     names);
}

void console_host(void* user, Runtime& runtime, ui::console::ConsoleHost& host) {
  using ui::console::ConsoleHost;
  // Offsets come from the members themselves, so reordering the record keeps these names right; an
  // entry added without a name is reported as "an entry".
  static constexpr EntryName names[] = {{offsetof(ConsoleHost, user), "context"},
                                        {offsetof(ConsoleHost, post), "post_message"},
                                        {offsetof(ConsoleHost, player_status_changed), "player_info_changed"},
                                        {offsetof(ConsoleHost, ready_user), "extension_context"},
                                        {offsetof(ConsoleHost, console_ready), "extend"}};
  State& state = state_of(user);
  fill_shared_record(state, &Extension::console_host, runtime, host, state.console_owners, "the console's host", names);
}

void team_panel_host(void* user, Runtime& runtime, ui::hud::TeamPanelHost& host) {
  using ui::hud::TeamPanelHost;
  static constexpr EntryName names[] = {{offsetof(TeamPanelHost, user_data), "context"},
                                        {offsetof(TeamPanelHost, send_alliance), "alliance_changed"},
                                        {offsetof(TeamPanelHost, send_player_status), "setup_changed"},
                                        {offsetof(TeamPanelHost, remove_player), "remove_player"},
                                        {offsetof(TeamPanelHost, republish), "game_changed"},
                                        {offsetof(TeamPanelHost, send_give), "resources_given"},
                                        {offsetof(TeamPanelHost, share_sight), "sight_shared"},
                                        {offsetof(TeamPanelHost, tournament), "tournament_game"}};
  State& state = state_of(user);
  fill_shared_record(state, &Extension::team_panel_host, runtime, host, state.team_panel_owners,
                     "the team panels' host", names);
}

// Throws if a second extension fills the hook, naming both extensions and the hook.
void refuse_second(const State& state, auto hook) {
  const char* first = nullptr;
  for (const Listed& one : state.listed) {
    if (!(one.table.*hook)) continue;
    if (first) {
      throw std::runtime_error(std::string{"the extensions "} + first + " and " + one.name + " both fill " +
                               (one.table.*hook).name + ", which one extension at most may fill");
    }
    first = one.name;
  }
}

void combine(State& state) {
  // With at most one extension filling these two, the general ways installed for them below simply
  // pass the call on to it.
  refuse_second(state, &Extension::frontend_states);
  refuse_second(state, &Extension::frontend_game);

  install<&Extension::take_option>(state, take_option);
  install<&Extension::switch_handler>(state, switch_handler);
  install<&Extension::text>(state, text);
  install<&Extension::frontend_entry>(state, frontend_entry);
  install<&Extension::select_multiplayer>(state, select_multiplayer);
  install<&Extension::keep_stored_password>(state, keep_stored_password);
  install<&Extension::state>(state, session_state);
  install<&Extension::outcome_ready>(state, outcome_ready);
  install<&Extension::return_label>(state, return_label);
  install<&Extension::open_recording>(state, open_recording);
  install<&Extension::message_hooks>(state, message_hooks);
  install<&Extension::console_host>(state, console_host);
  install<&Extension::team_panel_host>(state, team_panel_host);

  // For these a true or non-null answer means the matter is dealt with, and extensions registered
  // earlier aren't asked.
  install_first_answer<&Extension::run_mode, &Extension::start_scene, &Extension::frontend_game,
                       &Extension::simulation_step, &Extension::disconnect_text, &Extension::give_resources,
                       &Extension::player_gone, &Extension::close_requested>(state);
  install_each<&Extension::check_options, &Extension::startup, &Extension::register_screens, &Extension::ready,
               &Extension::frontend_states, &Extension::check_multiplayer_menu, &Extension::frame,
               &Extension::match_game, &Extension::match_event, &Extension::check_console, &Extension::draw_loading,
               &Extension::draw_match_hud, &Extension::draw_match_overlay, &Extension::pause_changed,
               &Extension::load_progress, &Extension::speed_changed, &Extension::app_mode_set>(state);
  // The reverse of the startup order, so an extension is shut down before those registered ahead
  // of it.
  install_each_from_last<&Extension::shutdown, &Extension::release_runtime>(state);
}

}  // namespace

ExtensionList::ExtensionList(std::span<const RegisteredExtension> registered) : state_(std::make_unique<State>()) {
  for (const RegisteredExtension& entry : registered) {
    // The reference is good only until the next emplace_back, which may move the elements; init
    // fills the table before that.
    Listed& listed = state_->listed.emplace_back(entry.name, Extension{});
    entry.init(listed.table);
  }
  // The State lives on the heap, so its address stays the same for as long as the list exists.
  state_->combined.user_data = state_.get();
  state_->combined_switches = {state_.get(), take_switch, reset_switches};
  combine(*state_);
}

// Defined here, where State is complete, because unique_ptr needs the full type to delete it.
ExtensionList::~ExtensionList() = default;

const Extension& ExtensionList::combined() const { return state_->combined; }

}  // namespace zq::app
