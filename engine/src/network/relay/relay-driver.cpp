// Relay driver: its life from joining the room to leaving it, and the table of hooks.
#include <list>
#include <thread>
#include <utility>

#include "netgame/lobby-net.h"
#include "network/relay/driver-state.h"
#include "network/relay/relay-state.h"
#include "network/rooms/active-relay.h"
#include "platform/environment.h"

namespace kry::network {
namespace {

using namespace std::chrono_literals;
using zq::netgame::sock::HostConfig;

constexpr u8 synthetic_network[2] = {10, 254};
constexpr u32 wait_step_ms = 20;
constexpr auto longest_connect = 10s, longest_farewell = 1s, longest_farewell_at_exit = 5s;
constexpr auto longest_farewell_on_a_connection = 4s;  // two answers over a slow line

Driver& driver_of(void* context) { return *static_cast<Driver*>(context); }

// A hook that asks the client; 0 or false without one.
template <auto question>
auto ask(void* context) {
  const RelayClient* client = driver_of(context).client.get();
  return client ? (client->*question)() : decltype((client->*question)()){};
}

bool is_paused(const Driver& driver) {
  return driver.client &&
         (driver.client->state() == RelayState::recovering || driver.client->state() == RelayState::failed);
}

// The relay ends the client of one who has left.
bool is_over(const RelayClient& client) { return client.state() == RelayState::failed; }

// A connection repeats what gets no answer ever more seldom, and would miss a line that comes back for a few seconds.
bool await_farewell(RelayClient& client, std::chrono::seconds longest, const std::stop_token& stop = {}) {
  const auto began = std::chrono::steady_clock::now();
  auto renewal = began + longest_farewell_on_a_connection;
  for (auto now = began; !is_over(client) && !stop.stop_requested() && now < began + longest;
       now = std::chrono::steady_clock::now()) {
    if (now >= renewal) {
      client.reconnect();
      renewal = now + longest_farewell_on_a_connection;
    }
    client.pump(wait_step_ms);
    std::this_thread::sleep_for(1ms);  // without a link there is nothing that it could wait for
  }
  return is_over(client);
}

// A farewell that is lost would hold the others in a recovery until it fails. So the relay's answer is waited for, and
// without one that goes on aside, on a new connection, for a little while even when the program ends.
void say_farewell(std::unique_ptr<RelayClient> client) {
  static std::list<std::jthread> farewells;
  if (client->leave() && await_farewell(*client, longest_farewell)) return;
  client->reconnect();
  farewells.emplace_back([client = std::move(client)](const std::stop_token& stop) {
    if (!await_farewell(*client, recovery_time, stop)) await_farewell(*client, longest_farewell_at_exit);
  });
}

template <bool stream>
bool send(void* context, const dplay::Address& to, const u8* bytes, std::size_t length) {
  return driver_of(context).send(to, {bytes, length}, stream);
}

dplay::EngineIo engine_io(Driver& driver) {
  return {.context = &driver,
          .send_stream = send<true>,
          .send_datagram = send<false>,
          .send_answer = send<false>,
          .local_address =
              [](void* context, const dplay::Address&, u8(&ip)[4]) {
                std::ranges::copy(address_of_participant(driver_of(context).config.participant_id).ip, ip);
                return true;
              },
          .listen_enumeration = [](void*) { return true; }};
}

RelayClient* client_of(NetConnection* connection) {
  if (!connection || !connection->driver.context || !connection->driver.submit_recovery_proof) return nullptr;
  return driver_of(connection->driver.context).client.get();
}

}  // namespace

dplay::Address address_of_participant(u32 participant) {
  return {{synthetic_network[0], synthetic_network[1], static_cast<u8>(participant >> 8), static_cast<u8>(participant)},
          synthetic_port};
}

u32 participant(const dplay::Address& address) {
  if (std::ranges::equal(address.ip, dplay::everybody_ip)) return all_participants;
  const bool synthetic = address.ip[0] == synthetic_network[0] && address.ip[1] == synthetic_network[1];
  return synthetic ? address.ip[2] << 8 | address.ip[3] : no_participant;
}

u32 Driver::now_ms() const { return static_cast<u32>((clock() - opened_at) / 1ms); }

// It has joined once `listen` says so.
bool Driver::open(const HostConfig& host) {
  opened_at = clock();
  error.clear();
  admitted = false;
  const dplay::Address own = address_of_participant(config.participant_id);
  engine_init(engine, {own, own, synthetic_port, host.seed ? host.seed : config.participant_id * 0x9E3779B1},
              engine_io(*this));
  assemblies.clear();
  held.clear();
  held_bytes = 0;
  client = std::make_unique<RelayClient>(
      config,
      RelayCallbacks{std::bind_front(&Driver::on_delivery, this), std::bind_front(&Driver::on_room, this),
                     std::bind_front(&Driver::on_departed, this), std::bind_front(&Driver::on_notice, this)},
      clock);
  set_active_relay(client.get());
  client->connect();
  follow_client();
  return error.empty();
}

void Driver::follow_client() {
  joined |= client->state() == RelayState::joined;
  // Commands that a lost connection has not delivered are gone with it.
  if (client->state() == RelayState::recovering && !publishing_suspended) publish_anew();
  if (!error.empty()) return;
  if (client->state() == RelayState::failed) error = client->error();
  if (!joined && clock() - opened_at > longest_connect)
    error = client->knows_server() ? "Online server connection timed out" : "Cannot resolve online server";
}

void Driver::close() {
  if (active_relay() == client.get()) set_active_relay(nullptr);
  if (std::exchange(joined, false) && client->state() != RelayState::failed) say_farewell(std::move(client));
  client.reset();
}

void Driver::pump(u32 budget_ms) {
  if (client) {
    send_held();
    client->pump(budget_ms);
    follow_client();
    // After each lost link the room waits for all its players, and this one has no match to recover.
    if (admitted && publishing_suspended && engine.state == dplay::EngineState::idle) close();
  }
  if (joined && !is_paused(*this)) engine_poll(engine, now_ms());
}

void Driver::on_departed(u32 who) {
  assemblies.erase(who);
  engine_on_departed(engine, address_of_participant(who));
}

NetDriver relay_driver(RelayConfig config, RelayClock clock) {
  auto* driver = new Driver;
  driver->config = std::move(config);
  driver->clock = std::move(clock);
  driver->opened_at = driver->clock();
  using namespace zq::ui::frontend_multiplayer;
  static constexpr Provider online_room{
      .name = "Online room",
      .guid = {'k', 'r', 'y', '-', 'o', 'n', 'l', 'i', 'n', 'e', '-', 'r', 'o', 'o', 'm', 1},
      .kind = ProviderKind::other};
  return {
      .context = driver,
      .service = &online_room,
      .engine = &driver->engine,
      .open = [](void* context, const HostConfig& host) { return driver_of(context).open(host); },
      .close = [](void* context) { driver_of(context).close(); },
      .release =
          [](void* context) {
            driver_of(context).close();
            delete &driver_of(context);
          },
      .pump = [](void* context, u32 budget_ms) { driver_of(context).pump(budget_ms); },
      .now_ms = [](void* context) { return driver_of(context).now_ms(); },
      .listen = [](void* context) { return driver_of(context).joined; },
      .paused = [](void* context) { return is_paused(driver_of(context)); },
      .error_text = [](void* context) { return driver_of(context).error.c_str(); },
      .acknowledge_pause =
          [](void* context, u64 tick) {
            if (const auto& client = driver_of(context).client) client->acknowledge_pause(tick);
          },
      .recovery_epoch = ask<&RelayClient::recovery_epoch>,
      .frozen = ask<&RelayClient::frozen>,
      .replay_drained =
          [](void* context) { return driver_of(context).held.empty() && ask<&RelayClient::replay_drained>(context); },
      .submit_recovery_proof =
          [](void* context, u64 tick, const char* digest) {
            const auto& client = driver_of(context).client;
            return client && client->submit_recovery_proof(tick, digest);
          },
      .recovery_revision = ask<&RelayClient::recovery_revision>,
      .recovery_target_tick = ask<&RelayClient::recovery_target_tick>,
      .observe_lobby_message =
          [](void* context, u32 player, bool local, u8 team, const u8* bytes, std::size_t length) {
            driver_of(context).observe(player, local, team, {bytes, length});
          },
      .forget_player =
          [](void* context, u32 player) {
            driver_of(context).setups.erase(player);
            driver_of(context).publish_setup();
          },
      .may_host = [](void* context) { return driver_of(context).owns_room(); },
  };
}

NetDriver relay_driver_from_environment() {
  const std::string path = zq::platform::environment_value("KRY_RELAY_CONFIG").value_or("");
  return path.empty() ? NetDriver{} : relay_driver(read_relay_config(path));
}

// Not called by the engine.
bool relay_control(NetConnection* connection, std::string_view command) {
  RelayClient* client = client_of(connection);
  return client && client->control(command);
}

// Not called by the engine.
void relay_reconnect(NetConnection* connection) {
  if (RelayClient* client = client_of(connection)) client->reconnect();
}

}  // namespace kry::network
