// Connection: this machine's end of a session, shared by the battle room and the match that follows it.
#include "netgame/session/connection.h"

#include <cstdio>
#include <utility>

#include "netgame/lobby-net.h"
#include "netgame/lobby-records.h"
#include "netgame/session/engine.h"
#include "netgame/session/socket-host.h"

namespace zq::netgame::match {
namespace {

// Runs one machine's end of a session over a table of driver hooks and the session engine that the
// table points to. Records to send are queued in the packet layer, and what the driver has brought
// in comes back out of it as one arrival per receive. Opening comes first, then pumps alternate
// with receives until nothing is left. The connection's error text steers all of this: once a hook
// has thrown, pumping stands still until the connection is opened again. Closing always passes
// through leaving, so queued records and the farewell go out before the driver is closed.
bool is_complete(const NetDriver& d) {
  return d.service && d.open && d.close && d.release && d.pump && d.now_ms && d.listen;
}

// Whatever a hook throws ends the connection, and is its error from then on.
template <class Work>
bool guarded(NetConnection& connection, Work work) {
  try {
    return work();
  } catch (const std::exception& failure) {
    connection.error = failure.what();
  } catch (...) {
  }
  // Reached after an exception with an empty text too. The error must not stay empty, because an
  // empty one means that all is well and pumping would go on.
  if (connection.error.empty()) connection.error = "The connection failed";
  return false;
}

bool has_failed(const NetConnection& connection) { return *net_connection_error(connection) != '\0'; }

void observe(NetConnection& connection, u32 player, bool local, u8 team, std::span<const u8> record) {
  const NetDriver& driver = connection.driver;
  // Empty or overlong records are only kept from the observer; they are still sent or handed out.
  if (driver.observe_lobby_message && !record.empty() && record.size() <= ui::frontend_multiplayer::max_lobby_message)
    driver.observe_lobby_message(driver.context, player, local, team, record.data(), record.size());
}

}  // namespace

NetConnection* net_connection_create(SessionLobbyConfig& config) {
  // The engine pointer alone decides whether a table was given. With it null the other hooks are
  // ignored, not released, and plain sockets are used.
  const bool given = config.driver.engine != nullptr;
  if (given && !is_complete(config.driver)) {
    if (config.driver.release) config.driver.release(config.driver.context);
    config.driver = {};
    return nullptr;
  }
  auto* connection = new NetConnection;
  connection->driver = given ? config.driver : sock::socket_driver();
  connection->host = config.host;
  send_pacing(connection->packets, config.packet_rate);
  return connection;
}

void net_connection_destroy(NetConnection* connection) {
  if (!connection) return;
  // Closing still calls hooks with the driver's context, so it has to come before the release.
  net_connection_close(*connection);
  connection->driver.release(connection->driver.context);
  delete connection;
}

bool net_connection_open(NetConnection& connection) {
  net_connection_close(connection);
  connection.error.clear();
  const NetDriver& driver = connection.driver;
  // When the hook answers false without throwing, `error` stays empty and the text comes from the
  // driver's `error_text`.
  connection.is_open = guarded(connection, [&] { return driver.open(driver.context, connection.host); });
  if (!connection.is_open) std::fprintf(stderr, "Online session: %s\n", net_connection_error(connection));
  return connection.is_open;
}

void net_connection_leave(NetConnection& connection) {
  if (!connection.is_open) return;
  const int send_error = std::exchange(connection.packets.send_error_percent, 0);  // there is no next frame
  // Must come before `engine_leave`, which empties the player table that the queued records are
  // addressed by.
  net_connection_flush(connection);
  connection.packets.send_error_percent = send_error;
  engine_leave(*connection.driver.engine);
  packet_layer_start(connection.packets, 0, net_connection_time(connection));
  connection.local_player = 0;
  connection.team_of = {};
  connection.in_pass = connection.pass_ended = connection.loss_told = false;
  // Gives the driver one more turn, with a budget of 0, after the engine has handed it the
  // farewell. After a thrown error this does nothing.
  net_connection_pump(connection, 0);
}

void net_connection_close(NetConnection& connection) {
  if (!connection.is_open) return;
  net_connection_leave(connection);
  connection.driver.close(connection.driver.context);
  // Cleared last, since leaving returns at once on a connection that is not open.
  connection.is_open = false;
}

void net_connection_pump(NetConnection& connection, u32 budget_ms) {
  if (!connection.is_open || !connection.error.empty()) return;
  guarded(connection, [&] {
    packet_layer_flush_when_due(connection.packets, *connection.driver.engine, net_connection_time(connection));
    connection.driver.pump(connection.driver.context, budget_ms);
    return true;
  });
}

bool net_connection_receive(NetConnection& connection, Arrival& arrival, u32 share) {
  if (!connection.is_open) return false;
  const NetDriver& driver = connection.driver;
  if (!packet_layer_receive(connection.packets, *driver.engine, net_connection_time(connection), share, arrival)) {
    // A loss is reported only when the packet layer has nothing more to hand out, so earlier
    // arrivals come first. It is told once, and only to a machine that has a local player; leaving
    // resets `loss_told`.
    if (!connection.local_player || connection.loss_told || !has_failed(connection)) return false;
    std::fprintf(stderr, "Online session: %s\n", net_connection_error(connection));
    arrival = {.kind = Arrival::Kind::session_lost};
    return connection.loss_told = true;
  }
  if (arrival.kind == Arrival::Kind::left && driver.forget_player) driver.forget_player(driver.context, arrival.player);
  if (arrival.kind == Arrival::Kind::record) observe(connection, arrival.player, false, unknown_team, arrival.record);
  return true;
}

void net_connection_send_from(NetConnection& connection, u32 from, u32 to, const u8* record, std::size_t length,
                              bool alone) {
  if (!net_connection_in_session(connection) || !record || length == 0) return;
  dplay::Engine& engine = *connection.driver.engine;
  // Marks the session as started before the launch goes out, so that hosting turns newcomers away
  // from here on.
  if (record[0] == lobby_kind::launch && engine.state == dplay::EngineState::hosting)
    engine.session.flags |= dplay::session_started_flag;
  if (connection.driver.observe_lobby_message)
    observe(connection, from, from == connection.local_player,
            connection.team_of ? connection.team_of(from) : unknown_team, {record, length});
  // Sends what was queued earlier first, so this record keeps its place in the order but shares no
  // frame with it; the second flush sends it without waiting for the next one due.
  if (alone) net_connection_flush(connection);
  packet_layer_queue(connection.packets, engine, from, to, {record, length}, false);
  if (alone) net_connection_flush(connection);
}

void net_connection_send_datagram(NetConnection& connection, u32 from, u32 to, const u8* record, std::size_t length) {
  if (net_connection_in_session(connection) && record)
    packet_layer_queue(connection.packets, *connection.driver.engine, from, to, {record, length}, true);
}

void net_connection_flush(NetConnection& connection) {
  if (connection.is_open)
    packet_layer_flush(connection.packets, *connection.driver.engine, net_connection_time(connection));
}

u32 net_connection_time(const NetConnection& connection) { return connection.driver.now_ms(connection.driver.context); }

bool net_connection_paused(const NetConnection& connection) {
  return connection.driver.paused && connection.driver.paused(connection.driver.context);
}

const char* net_connection_error(const NetConnection& connection) {
  const NetDriver& driver = connection.driver;
  // The text of a thrown error goes before the driver's own. When the driver has none, the empty
  // `error` is returned, so the result is never null.
  const char* text = connection.error.empty() && driver.error_text ? driver.error_text(driver.context) : nullptr;
  return text ? text : connection.error.c_str();
}

bool net_connection_in_session(const NetConnection& connection) {
  return connection.is_open && engine_in_session(*connection.driver.engine);
}

u32 net_connection_machine_of(const NetConnection& connection, u32 player) {
  const dplay::EnginePlayer* known = engine_find_player(*connection.driver.engine, player);
  return known ? known->machine : 0;
}

u32 net_connection_host_machine(const NetConnection& connection) { return connection.driver.engine->host_machine; }

const std::string& net_connection_apart(const NetConnection& connection) { return connection.driver.engine->apart; }

}  // namespace zq::netgame::match
