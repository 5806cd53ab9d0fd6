/*
 * Picks a running game from the discovered ones, greets it over its socket, and from then on sends
 * requests that carry the epoch the game last reported. The greeting supplies the first epoch, and
 * the shared call path renews it when the game answers that it is stale. The selection and unit
 * type queries go through that path. Two remembered things depend on the epoch: the selection
 * digest, forgotten on renewal, and the type table, reloaded once its own epoch no longer matches.
 */
#include "workbench/game-link.h"

#include <algorithm>

#include "base/ascii.h"
#include "control/discovery.h"
#include "platform/processes/process.h"

namespace kry::workbench {
namespace {

using namespace control;

constexpr std::int64_t types_a_page = 256;

Node page(std::int64_t offset, std::int64_t limit) {
  return object({{"offset", integer(offset)}, {"limit", integer(limit)}});
}

std::span<const Node> units_of(const Response& response) {
  const Node* units = find(response.result.value, "units");
  return units ? std::span{units->items} : std::span<const Node>{};
}

// Keys are lowered here, and show_type lowers its argument too, so lookups in the type table
// ignore case. A unit without a key goes by its name.
std::optional<std::string> key_of(const Node& unit) {
  auto key = string_value(find(unit, "key"));
  if (!key) key = string_value(find(unit, "name"));
  return key ? std::optional{zq::base::lower(*key)} : std::nullopt;
}

}  // namespace

GameLink::GameLink() : client_("unit-workbench-" + std::to_string(zq::platform::process_number())) {}

bool GameLink::connect(const std::filesystem::path& executable, std::string& error,
                       const std::filesystem::path& directory) {
  disconnect();
  std::vector<Discovery> games = discover(directory);
  // Games that run the given executable move to the front, and both groups keep the order they
  // were found in. With an error code, a path that can't be compared counts as no match instead of
  // throwing.
  std::ranges::stable_partition(games, [&](const Discovery& game) {
    std::error_code ignored;
    return std::filesystem::equivalent(game.executable_path, executable, ignored);
  });
  // Stands until a candidate fails to connect or to answer, whose reason then replaces it.
  error = "no running game was started with --workbench";
  for (const Discovery& game : games) {
    if (!game.workbench) continue;
    std::string failure;
    Response hello;
    // The greeting goes out without an epoch, because its answer is what supplies one.
    if (!client_.connect(game.socket_path, failure, game.pid, timeout) ||
        !client_.call("instance.hello", object(), std::nullopt, hello, failure, timeout)) {
      error = failure;
    } else if (!hello.result.failed() && bool_value(find(hello.result.value, "workbench")) == true) {
      epoch_ = hello.epoch;
      instance_label = "pid " + std::to_string(game.pid) + ", " + game.executable_path.string();
      error.clear();
      return true;
    }
    client_.close();
  }
  return false;
}

void GameLink::disconnect() {
  client_.close();
  instance_label.clear();
  selection_digest_.clear();
  unit_types_.clear();
  types_epoch_.reset();
}

// Each match of the game has an epoch of its own; the link follows.
bool GameLink::call(std::string_view method, const Node& params, Response& response, std::string& error) {
  // The second attempt repeats the request under the epoch that the stale answer brought. If that
  // is stale as well, the refusal goes back to the caller instead of looping on.
  for (int attempt = 0; attempt < 2; ++attempt) {
    if (!client_.call(method, params, epoch_, response, error, timeout)) return disconnect(), false;
    if (response.result.code != "stale_epoch") break;
    epoch_ = response.epoch;
    selection_digest_.clear();
  }
  if (response.result.failed()) error = response.result.code + ": " + response.result.message;
  return !response.result.failed();
}

std::optional<std::string> GameLink::selection_change(std::string& error) {
  Response response;
  if (!call("selection.get", page(0, 1), response, error)) return std::nullopt;
  const auto digest = string_value(find(response.result.value, "digest"));
  // An unchanged digest and an empty selection both give nothing, so a caller hears of a selection
  // once and not at each poll.
  if (!digest || *digest == selection_digest_) return std::nullopt;
  selection_digest_ = *digest;
  return units_of(response).empty() ? std::nullopt : key_of(units_of(response).front());
}

bool GameLink::load_types(std::string& error) {
  if (types_epoch_ == epoch_) return true;
  unit_types_.clear();
  // Stops when the offset no longer grows. If the first page names 256 as next, `before` is 0 and
  // `offset` 256; if the second names none, both are 256 and the loop ends.
  for (std::int64_t offset = 0, before = -1; offset > before;) {
    Response response;
    if (!call("catalog.units", page(offset, types_a_page), response, error)) return false;
    for (const Node& unit : units_of(response)) {
      const auto key = key_of(unit);
      if (const auto type = integer_value(find(unit, "type_id")); key && type) unit_types_.emplace(*key, *type);
    }
    before = offset;
    offset = integer_value(find(response.result.value, "next_offset")).value_or(offset);
  }
  // Set after the last page, so a load that broke off is started afresh by the next call.
  types_epoch_ = epoch_;
  return true;
}

bool GameLink::show_type(std::string_view key, std::string& error) {
  if (!load_types(error)) return false;
  const auto found = unit_types_.find(zq::base::lower(key));
  if (found == unit_types_.end()) return error = "this match has no unit type " + std::string{key}, false;
  Response response;
  return call("selection.set", object({{"type_id", integer(found->second)}, {"focus", boolean(true)}}), response,
              error);
}

std::optional<GameLink::FrameSample> GameLink::frames(std::string& error) {
  Response response;
  if (!call("perf.sample", object(), response, error)) return std::nullopt;
  const Node* measures = find(response.result.value, "measures");
  const Node* frame = measures ? find(*measures, "frame") : nullptr;
  if (!frame) return std::nullopt;
  return FrameSample{integer_value(find(*frame, "count")).value_or(0),
                     number_value(find(*frame, "mean_ms")).value_or(0),
                     number_value(find(*frame, "most_ms")).value_or(0),
                     integer_value(find(response.result.value, "units_drawn")).value_or(0)};
}

}  // namespace kry::workbench
