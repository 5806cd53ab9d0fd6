/*
 * Drives four machines through one match by text commands and checks that they stay in step. begin
 * settles seats and teams, starts the match and gives each player a hardened store; play then
 * polls six scripted tasks side by side, and finish destroys the foe's stores so that the match
 * ends in the scores. take_census compares every machine's census with the first one's while the
 * match is paused, and throws when they go on differing. The machines must have been through
 * meet_for_full_match first, and begin, play and finish must run in that order, since finish looks
 * up the stores that begin noted in refuges_.
 */
#include "full-match.h"

#include <gmock/gmock.h>

#include <chrono>
#include <cstdlib>
#include <deque>
#include <map>
#include <sstream>
#include <thread>

#include "netgame/match/census.h"

namespace zq::test {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using std::to_string;
using testing::HasSubstr;
using testing::Not;

// A census falls due on the first pass of the loop in play that finds the host at or past a
// multiple of this.
constexpr int census_ticks = 900;
constexpr auto patience = 120s;  // with each step of a task
// The order is relied on: the first four values are also the places of the machines in
// FourMachines, and all six are sent as seat numbers in commands.
enum Seat : int { host_seat, foe_seat, ally_seat, watcher_seat, host_computer, foe_computer };

// Begins with a space so that it can be hung onto a command: at(220, 1150) gives " 220 1150".
std::string at(int x, int z) { return " " + to_string(x) + " " + to_string(z); }
int tick_of(Machine& machine) { return std::stoi(machine.ask("tick")); }

// Numbers and types are both text, so one argument serves for either. Asked by type, it answers
// the first such unit in the list, even if the seat has several.
std::optional<SeenUnit> find_unit(Machine& machine, int seat, const std::string& type_or_number) {
  for (const SeenUnit& unit : units_of(machine, seat)) {
    if (unit.type == type_or_number || unit.number == type_or_number) return unit;
  }
  return {};
}

// Each step is tried again until it answers true.
struct Task {
  std::string name;
  // Only the front step is called, and it is dropped once it answers true. A step may therefore
  // run many times, and orders inside it are given again unless it guards against that.
  std::deque<std::function<bool()>> steps;
  Clock::time_point since = Clock::now();  // when the first of them was begun
};

// The players start in the north; all of this happens in the south.
class FullMatch {
 public:
  // The place in the array decides the role. The fourth machine, the watcher, has no reference of
  // its own and is reached through all_.
  explicit FullMatch(const FourMachines& machines)
      : all_(machines.begin(), machines.end()), host_(*machines[0]), foe_(*machines[1]), ally_(*machines[2]) {}

  void begin() {
    // The match is to outlast a commander.
    host_.await("press COMMANDER", [&](const std::string&) { return host_.ask("stage-of COMMANDER") == "0"; });
    for (Machine* machine : all_) machine->await("stage-of COMMANDER", "0");
    host_.add_computer(host_computer);
    for (Machine* machine : all_) await_seats(*machine, 5);
    foe_.add_computer(foe_computer);
    for (Machine* machine : all_) await_seats(*machine, 6);
    // The way to the second team leads through the first, where nobody is to be yet.
    foe_.run({"press TEAMICONS0", "press TEAMICONS0", "press TEAMICONS5", "press TEAMICONS5"});
    for (Machine* machine : all_) {
      // find and rfind agree when "team 1" is missing (both npos) or stands there once. They
      // differ from the second one on, so this waits for the foe and its computer both.
      machine->await("seats", [](const std::string& seats) { return seats.find("team 1") != seats.rfind("team 1"); });
    }
    host_.run({"press TEAMICONS0", "press TEAMICONS4", "press FIXEDLOC"});
    // Who hears of other rules after he was ready is so no longer.
    for (Machine* machine : all_) machine->await("stage-of FIXEDLOC", host_.ask("stage-of FIXEDLOC"));
    ally_.ask("press TEAMICONS0");
    start_match(all_);
    for (Machine* machine : all_) {
      for (const int seat : {host_seat, foe_seat, ally_seat}) machine->await_part("units " + to_string(seat), "COM");
    }
    for (Machine* machine : all_) machine->ask("watch-players");
    host_.ask("speed 20");
    // Nobody is to be out before the end: each has a store in the far south that bears much.
    const std::pair<Machine*, int> owners[] = {
        {&host_, host_seat}, {&ally_, ally_seat}, {&host_, host_computer}, {&foe_, foe_seat}, {&foe_, foe_computer}};
    // Each owner is paired with the machine that runs it, since computers have none of their own.
    // x grows by 120 each time and the foe's side adds 400, so the stores stand at 60, 180, 300,
    // 820 and 940.
    for (int x = 60; const auto& [machine, seat] : owners) {
      refuges_[seat] =
          machine->ask("spawn " + to_string(seat) + " ARMMSTOR" + at(machine == &foe_ ? x + 400 : x, 1370));
      machine->ask("harden " + refuges_[seat]);
      x += 120;
    }
  }

  std::vector<Pause> play(int ticks, const SetLossy& set_lossy) {
    // Making the list already spawns units and gives the first orders, so all six tasks are under
    // way before the first pass. The loop goes on until the ticks are over and no task is left,
    // whichever comes later.
    std::vector<Task> tasks{building(), transport(), capture(), reclaiming(), gifts(), skirmishing()};
    talk();
    std::vector<Pause> pauses;
    for (int tick = 0; tick < ticks || !tasks.empty(); tick = tick_of(host_)) {
      for (Task& task : tasks) {
        // One try for each task in a pass, so a slow task does not hold up the others.
        if (task.steps.front()()) {
          task.steps.pop_front();
          // The next step has its whole patience from here, but time spent on other tasks or in a
          // census counts against it.
          task.since = Clock::now();
        } else if (Clock::now() - task.since > patience) {
          throw std::runtime_error(task.name + " has " + to_string(task.steps.size()) + " steps left\n" +
                                   host_.ask("census"));
        }
      }
      // Has to come before the next pass, which calls front() on the steps of every task still in
      // the list.
      std::erase_if(tasks, [](const Task& task) { return task.steps.empty(); });
      // The first is due at 900, the second at 1800. At most one is taken in a pass: if the tick
      // jumps from 850 to 1900, one is taken now and the next on the following pass.
      if (tick >= census_ticks * (std::ssize(pauses) + 1)) pauses.push_back(take_census(all_, set_lossy));
    }
    // One more at the end, so the answer holds at least one pause even when the match was shorter
    // than census_ticks.
    pauses.push_back(take_census(all_, set_lossy));
    return pauses;
  }

  void finish() {
    // The order is checked below: "players-out" has to begin with seat 5, the foe's computer, and
    // then seat 1, the foe.
    for (const int seat : {foe_computer, foe_seat}) {
      foe_.ask("leave-alone " + refuges_[seat]);
      // This condition acts as well as looks. Each try that still finds the store puts one more
      // tank 60 before it in z and sends it to attack, until the seat has no units at all.
      host_.await("units " + to_string(seat), [&](const std::string& left) {
        const auto last = find_unit(host_, seat, refuges_[seat]);
        if (last) host_.ask("order " + spawn(host_, "ARMFLASH", last->x, last->z - 60) + " attack " + last->number);
        std::this_thread::sleep_for(500ms);
        return left.empty();
      });
    }
    // The foe is asked whether to go on watching.
    foe_.await("screen", [&](const std::string& screen) { return screen == "scores" || !foe_.ask("key N").empty(); });
    for (Machine* machine : all_) {
      machine->await("screen", "scores");
      EXPECT_THAT(machine->ask("players-out"), testing::StartsWith("out: 5\nout: 1\n")) << machine->name();
    }
    EXPECT_EQ(host_.ask("outcome"), "1");
    EXPECT_EQ(ally_.ask("outcome"), "1");
    EXPECT_EQ(foe_.ask("outcome"), "2");
    for (Machine* machine : all_) {
      EXPECT_THAT(machine->process().output(),
                  Not(testing::AnyOf(HasSubstr("simulation error"), HasSubstr("was refused"))));
    }
  }

 private:
  // Each seat is a line, so counting line ends counts seats; one too many keeps it waiting as well
  // as one too few. So does a single seat with colour 255.
  static void await_seats(Machine& machine, int count) {
    machine.await("seats", [&](const std::string& seats) {
      return std::ranges::count(seats, '\n') == count && seats.find("colour 255") == seats.npos;
    });
  }

  // The host begins a building and walks away; its ally finishes it. What nobody works on falls apart: the ally is at
  // it before the host leaves, and the building costs much energy, which makes that slow. Where a machine got no
  // processor, both may have finished it before the test looks: then they begin another one.
  Task building() {
    const std::string builder = spawn(host_, "CORCK", 220, 1150), helper = spawn(ally_, "CORCK", 380, 1150);
    struct Site {
      std::string kind;
      bool helped = false;
    };
    // Shared because the steps outlive this call and are copied into the task: both have to see
    // the kind that was begun last.
    const auto site = std::make_shared<Site>();
    // Replacing the whole Site also clears helped, so that the ally is sent to the new building
    // too.
    const auto begin = [=, this](const std::string& kind, int z) {
      *site = {kind};
      host_.ask("order " + builder + " build " + kind + at(300, z));
    };
    begin("FXAESTO", 1150);
    return {"building",
            {[=, this] {
               const auto frame = find_unit(ally_, host_seat, site->kind);
               if (!frame) return false;
               // Finished too early, the first building is followed by a CORSOLAR. There is no
               // third: should that one be finished unseen as well, the step never answers true
               // and play throws when patience runs out.
               if (frame->unbuilt == 0) {
                 if (site->kind == "FXAESTO") begin("CORSOLAR", 1250);
                 return false;
               }
               // The exchange lets the help order go out once for each building, not on every try.
               if (!std::exchange(site->helped, true)) ally_.ask("order " + helper + " help " + frame->number);
               // The move is ordered only after the helper is at work, as && does not reach its
               // right side before. An empty answer means that the order was taken.
               return ally_.ask("builds " + helper) == "yes" &&
                      host_.ask("order " + builder + " move" + at(150, 1250)).empty();
             },
             [=, this] {
               const auto seen = find_unit(foe_, host_seat, site->kind);  // the foe may hear of it later than the ally
               return seen && seen->unbuilt == 0;
             }}};
  }

  Task transport() {
    const std::string lifter = spawn(ally_, "ARMATLAS", 500, 1300), cargo = spawn(ally_, "CORCK", 560, 1300);
    ally_.ask("order " + lifter + " load " + cargo);
    // The foe is asked, though the ally gave the order, so the loading has to have reached another
    // machine.
    const auto carried = [=, this] { return foe_.ask("carrier " + cargo) == lifter; };
    return {"transport",
            {carried, [=, this] { return ally_.ask("order " + lifter + " unload" + at(480, 1120)).empty(); },
             [=, this] {
               // The cargo began at z 1300 and is to be set down at 1120, so a z under 1200 shows
               // that it was carried and not dropped where it stood.
               const auto seen = find_unit(foe_, ally_seat, cargo);
               return !carried() && seen && seen->z < 1200;
             }}};
  }

  Task capture() {
    // The stores from begin are ARMMSTOR, so the last step, which looks for CORMSTOR by type,
    // cannot take one of them for this prey.
    const std::string prey = spawn(foe_, "CORMSTOR", 800, 1250), thief = spawn(host_, "CORCOM", 720, 1250);
    host_.ask("harden " + thief);
    return {"capture",
            {[=, this] {
               // The number comes from the foe's machine, so the order has to wait until the host
               // lists that unit too.
               return find_unit(host_, foe_seat, prey) && host_.ask("order " + thief + " capture " + prey).empty();
             },
             [=, this] { return find_unit(ally_, host_seat, "CORMSTOR") && !find_unit(ally_, foe_seat, "CORMSTOR"); }}};
  }

  // A building of the foe's, and then the wreck of another.
  Task reclaiming() {
    const std::string prey = spawn(foe_, "FXCWIN", 640, 1330), builder = spawn(ally_, "CORCK", 620, 1270);
    ally_.ask("harden " + builder);
    // An empty answer means that nothing lies there. The spot 640 1200 is also where the wreck is
    // made and where the builder clears, so all of them have to change together.
    const auto wreck_seen = [this](Machine& machine) { return machine.ask("feature" + at(640, 1200)) != ""; };
    return {"reclaiming",
            {[=, this] {
               return find_unit(ally_, foe_seat, prey) && ally_.ask("order " + builder + " reclaim " + prey).empty();
             },
             [=, this] { return !find_unit(host_, foe_seat, "FXCWIN"); },
             [this] { return foe_.ask("wreck " + spawn(foe_, "CORSOLAR", 640, 1200)).empty(); },
             [=, this] { return wreck_seen(ally_) && wreck_seen(host_); },
             [=, this] { return ally_.ask("order " + builder + " clear" + at(640, 1200)).empty(); },
             [=, this] { return !wreck_seen(foe_) && !wreck_seen(host_); }}};
  }

  Task gifts() {
    ally_.ask("give " + spawn(ally_, "ARMWIN", 150, 1000) + " " + to_string(host_seat));
    // Read before the metal is sent, or the gift could already be in the first reading and never
    // show as a jump.
    const double before = std::stod(host_.ask("metal-made"));
    ally_.run({"loss 0", "stage console +give " + to_string(host_seat) + " 400 metal"});
    return {"gifts",
            {[this, last = before]() mutable {
               // What it makes itself comes little by little.
               const double made = std::stod(host_.ask("metal-made"));
               // Each reading is compared with the one before it, not with the first. Going from
               // 1000 to 1003 to 1405 gives 3, which is income, and then 402, which is the gift.
               if (made - std::exchange(last, made) <= 399) return false;
               ally_.ask("loss again");
               return true;
             },
             [this] { return find_unit(foe_, host_seat, "ARMWIN").has_value(); }}};
  }

  // In the south-east, with all that flies and hovers.
  Task skirmishing() {
    int row = 0;
    for (const char* type : {"FXAFIGH", "FXABOMB", "FXAHOVR", "ARMSAM", "ARMWAR", "ARMPW"}) {
      host_.ask("order " + spawn(host_, type, 1200 + 40 * row, 950) + " patrol" + at(1380, 1300));
      // row moves on only after both sides have used it, so equal types start at the same x, from
      // 1200 to 1400 in steps of 40.
      foe_.ask("order " + spawn(foe_, type, 1200 + 40 * row++, 1340) + " patrol" + at(1380, 1000));
    }
    return {"skirmishing", {[this] { return ally_.ask("census").find("_Wreck") != std::string::npos; }}};
  }

  void talk() {
    // The line for allies goes first and the one for all second, without loss. Once a log shows
    // the second, the first would have come too, and only then does its absence at the foe prove
    // anything.
    host_.run({"loss 0", "stage console a,We strike at dawn", "stage console Good luck"});
    for (Machine* machine : all_) machine->await_part("log", "Good luck");
    host_.ask("loss again");
    EXPECT_THAT(ally_.ask("log"), HasSubstr("We strike at dawn"));
    EXPECT_THAT(foe_.ask("log"), Not(HasSubstr("We strike at dawn"))) << "a machine shows all chat that reaches it";
  }

  std::vector<Machine*> all_;
  Machine &host_, &foe_, &ally_;
  std::map<int, std::string> refuges_;  // by seat
};

}  // namespace

// Being set is enough, whatever the value.
bool full_length() { return std::getenv("ZQ_FULL_LENGTH") != nullptr; }

std::vector<SeenUnit> units_of(Machine& machine, int seat) {
  std::istringstream lines{machine.ask("units " + to_string(seat))};
  std::vector<SeenUnit> units;
  // Stops at the first unit that cannot be read in full, so an empty answer gives an empty list.
  // Fields are split at blanks.
  for (SeenUnit unit; lines >> unit.number >> unit.type >> unit.x >> unit.z >> unit.health >> unit.unbuilt;) {
    units.push_back(unit);
  }
  return units;
}

// Asks the machine for its own seat first. For a computer's unit the command has to be written out
// with its seat, as begin does.
std::string spawn(Machine& machine, const std::string& type, int x, int z) {
  return machine.ask("spawn " + machine.ask("seat") + " " + type + at(x, z));
}

Pause take_census(const std::vector<Machine*>& machines, const SetLossy& set_lossy) {
  if (set_lossy) set_lossy(false);
  Machine& first = *machines.front();
  // The same key pauses and resumes, so the match has to be running when this is called.
  first.ask("key Pause");
  for (Machine* machine : machines) {
    machine->ask("loss 0");
    machine->await("paused", "yes");
  }
  std::this_thread::sleep_for(2s);
  Pause pause;
  // A machine that gets no processor may need longer.
  std::string difference;
  // At full length the two seconds above have to be enough and there is one try. Otherwise there
  // are up to 120, a second apart.
  for (int tries = full_length() ? 1 : 120; tries > 0; --tries) {
    // Asked anew on each try, since the first machine may itself have been the one behind.
    pause.census = first.ask("census");
    // Without this, a difference from an earlier try would outlast one in which all agree.
    difference.clear();
    for (Machine* machine : machines) {
      const std::string own = netgame::match::census_difference(pause.census, machine->ask("census"));
      if (!own.empty()) difference = first.name() + " and " + machine->name() + " differ: " + own;
    }
    if (difference.empty()) break;
    std::this_thread::sleep_for(1s);
  }
  // A throw from here leaves the match paused and the loss switched off.
  if (!difference.empty()) throw std::runtime_error("at tick " + first.ask("tick") + " " + difference);
  // Marks the moment in recordings. The end of the pause would not do: the first steps after it may overtake it.
  const std::string mark = "census at " + first.ask("tick") + ".";
  first.ask("say " + mark);
  for (Machine* machine : machines) machine->await_part("log", mark);
  for (Machine* machine : machines) {
    pause.ticks.push_back(tick_of(*machine));
    const std::string output = machine->process().output();
    if (machine->ask("refusals") != "0" || output.find("simulation error") != output.npos) {
      throw std::runtime_error(machine->name() + ":\n" + output);
    }
    machine->ask("loss again");
  }
  first.ask("key Pause");
  for (Machine* machine : machines) machine->await("paused", "no");
  // The test's links lose packets again only after every machine has left the pause.
  if (set_lossy) set_lossy(true);
  return pause;
}

void meet_for_full_match(const FourMachines& machines) {
  machines[0]->host();
  machines[0]->choose_map("Junction");
  machines[0]->ask("press WATCHING");
  // They join one after another, so that each gets the seat of its place in the array. Only the
  // last comes as a watcher.
  for (std::size_t i = 1; i < machines.size(); ++i) machines[i]->join("", i == watcher_seat);
}

std::vector<Pause> play_full_match(const FourMachines& machines, int ticks, const SetLossy& set_lossy) {
  FullMatch match{machines};
  match.begin();
  std::vector<Pause> pauses = match.play(ticks, set_lossy);
  match.finish();
  return pauses;
}

}  // namespace zq::test
