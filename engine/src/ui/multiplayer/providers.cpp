// The first two screens: the kind of network, and the address of the game.
#include <algorithm>

#include "ui/multiplayer/connection-screens.h"

namespace zq::ui::frontend_multiplayer {
namespace {

constexpr int most_providers = 10;

// The index and the session's GUID have to name the same provider, so both are set here. `index`
// must be within `state.providers`.
void choose_provider(Lobby& lobby, ConnectState& state, std::size_t index) {
  state.chosen_provider = static_cast<i32>(index);
  std::ranges::copy(state.providers[index].guid, lobby.session.provider);
}

ConnectAction accept_address(Lobby& lobby, ConnectState& state, const Panel& panel) {
  state.address = panel_text(panel, "ADDRESS");
  // An address that came with a launch is taken silently and isn't written to the settings, so the
  // one the player typed last is kept there.
  if (!lobby_launch_active(lobby)) {
    lobby_sound(lobby, "SmlButton");
    if (state.settings_write) state.settings_write(state.address);
  }
  // On failure the player returns to the list of providers; the reason waits in `error_text` for
  // connect_show_error_text().
  return connect_open_service(lobby, state, state.address) ? ConnectAction::game_list : ConnectAction::providers;
}

}  // namespace

ProviderKind provider_kind(const Guid& guid) {
  using enum ProviderKind;
  return guid == kProviderGuidModem    ? modem
         : guid == kProviderGuidTcpip  ? tcpip
         : guid == kProviderGuidIpx    ? ipx
         : guid == kProviderGuidSerial ? serial
                                       : other;
}

// Also the way back from a connection: the old one is closed and the network flag cleared before
// the providers are asked for.
void providers_open(Lobby& lobby, ConnectState& state, Panel& panel) {
  const LobbyNet& net = lobby.net;
  state.chosen_provider = -1;
  if (net.close) net.close(net.context);
  lobby.game->tick_flags &= static_cast<u8>(~game_flag::network);
  // The callback writes into plain memory, so all ten places have to exist before the call.
  state.providers.assign(most_providers, {});
  const int count = net.providers ? net.providers(net.context, state.providers.data(), most_providers) : 0;
  // The reported count isn't taken as it is: -1 gives an empty list and 14 gives ten.
  state.providers.resize(static_cast<std::size_t>(std::clamp(count, 0, most_providers)));
  std::vector<std::string> names;
  for (const Provider& provider : state.providers)
    names.push_back(lobby_translate(lobby, std::string{text_of(provider.name)}));
  panel_fill_list(panel, "DPLAY", std::move(names));
  panel_set_active(panel, "SERVICEx", false);
  panel_set_focus(panel, "SELECT");
}

// Chooses the provider that a launch asks for, in place of the player. Needs the list from
// providers_open(); false leaves the choice to him.
bool providers_take_launch(Lobby& lobby, ConnectState& state) {
  constexpr ProviderKind launched[] = {ProviderKind::tcpip, ProviderKind::ipx, ProviderKind::modem,
                                       ProviderKind::serial};
  LaunchBlock* block = lobby.launch_link.block;
  if (!block || block->kind < launch_kind::tcpip || block->kind > launch_kind::serial) return false;
  // The kind's distance from `tcpip` is the index into `launched`: `tcpip` itself gives 0. The
  // range test above keeps it inside the table, whose order must follow launch_kind. Clearing the
  // kind makes the launch count once, even when no provider matches.
  const ProviderKind wanted = launched[std::exchange(block->kind, launch_kind::none) - launch_kind::tcpip];
  for (std::size_t i = 0; i < state.providers.size(); ++i) {
    if (provider_kind(state.providers[i].guid) != wanted) continue;
    choose_provider(lobby, state, i);
    if (lobby_launch_active(lobby) && !block->password.empty()) set_text(lobby.session.password, block->password);
    return true;
  }
  return false;
}

ConnectAction providers_handle_event(Lobby& lobby, ConnectState& state, Panel& panel) {
  const Press press{panel};
  if (press.is("DPLAY") || press.is("SELECT")) {
    const Control* list = panel_control(panel, "DPLAY");
    // A selected row of -1 becomes a huge number and is caught by the test below, as is any row of
    // an empty list.
    const auto row = static_cast<std::size_t>(list ? list->selected_row : 0);
    if (row >= state.providers.size()) return ConnectAction::none;
    choose_provider(lobby, state, row);
    lobby_sound(lobby, "BigButton");
    return ConnectAction::provider_chosen;
  }
  if (press.is("PREVMENU")) {
    lobby_sound(lobby, "Previous");
    return ConnectAction::leave;
  }
  if (!press.is("SETTINGS")) return ConnectAction::none;
  lobby_sound(lobby, "Options");
  return ConnectAction::settings;
}

void tcp_open(Lobby& lobby, ConnectState& state, Panel& panel) {
  const LaunchBlock* block = lobby.launch_link.block;
  // Remembered so that the caller can tell a launch's address from one read from the settings.
  state.launch_address = block && !block->address.empty();
  panel_set_text(panel, "ADDRESS",
                 state.launch_address  ? block->address
                 : state.settings_read ? state.settings_read()
                                       : "");
  panel_set_focus(panel, "ADDRESS");
}

// Reads the address from the panel, so tcp_open() must have put it there. The flag is cleared
// first, so a failed attempt isn't repeated by itself.
ConnectAction tcp_accept_launch_address(Lobby& lobby, ConnectState& state, Panel& panel) {
  state.launch_address = false;
  return accept_address(lobby, state, panel);
}

ConnectAction tcp_handle_event(Lobby& lobby, ConnectState& state, Panel& panel) {
  const Press press{panel};
  if (press.is("OK") || press.is("ADDRESS") || press.is("JOIN")) return accept_address(lobby, state, panel);
  if (!press.is("PREV")) return ConnectAction::none;
  lobby_sound(lobby, "Previous");
  return ConnectAction::providers;
}

bool connect_open_service(Lobby& lobby, ConnectState& state, const std::string& address) {
  // With nothing chosen the -1 becomes a huge index, and the network is asked to open with a null
  // provider.
  const auto chosen = static_cast<std::size_t>(state.chosen_provider);
  const Provider* provider = chosen < state.providers.size() ? &state.providers[chosen] : nullptr;
  if (!lobby.net.open || !lobby.net.open(lobby.net.context, provider, address.c_str())) {
    state.error_text = "An error occurred trying to use this service";
    return false;
  }
  // Set only once the service is open; providers_open() clears it again.
  lobby.game->tick_flags |= game_flag::network;
  return true;
}

void connect_show_error_text(Lobby& lobby, ConnectState& state) {
  // The text is emptied as it is handed over, so each error is shown once.
  if (!state.error_text.empty()) lobby_message(lobby, std::exchange(state.error_text, {}));
}

}  // namespace zq::ui::frontend_multiplayer
