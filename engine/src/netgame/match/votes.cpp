// Votes on whether a player is to go. One is open at a time; every machine has one voice, and the judge counts.
#include <bit>

#include "netgame/match/net-parts.h"

namespace zq::netgame::match {
namespace {

// Sets the machine's bit on one side and clears it on the other, so a change of mind moves the
// voice and a repeated one counts once. Machine 3 has the bit 8.
void note_voice(OpenVote& vote, u8 machine, bool yes) {
  const auto bit = static_cast<u16>(1 << machine);
  (yes ? vote.yes : vote.no) |= bit;
  (yes ? vote.no : vote.yes) &= static_cast<u16>(~bit);
}

void open_vote(NetMatch& net, u8 machine, const Vote& record) {
  const bool silence = record.word == Vote::silence;
  const auto seconds = static_cast<u32>(silence ? net.rules.silence_vote_seconds : net.rules.vote_seconds);
  net.vote = {record.id, record.player, silence ? leave_reason::lost_connection : leave_reason::removed,
              net.now() + seconds * 1000};
  // Whoever proposes a removal thereby votes yes. A vote over silence begins without voices.
  if (!silence) note_voice(net.vote, machine, true);
  tell(net.host.notice, "Reject " + name_of(net, record.player) + "? Type +vote yes or +vote no");
}

// A machine counts if it still holds the seat of its own number and that seat is not gone. The
// player voted on has no voice.
u16 voters(const NetMatch& net) {
  u16 machines = 0;
  for (u8 i = 0; i < player_count; ++i) {
    if (net.seats[i].machine == i && !net.seats[i].gone && i != net.vote.player) machines |= static_cast<u16>(1 << i);
  }
  return machines;
}

}  // namespace

void propose_removal(NetMatch& net, u8 player, Vote::Word why) {
  if (net.vote.id != 0) return tell(net.host.notice, "Another vote is still open");
  // The count is raised before it is used, so an id is not 0, which stands for no open vote.
  // Adding the machine's number keeps ids from different machines apart.
  const Vote record{++net.votes_opened * player_count + net.own_machine, player, why};
  broadcast(net, encode(record));
  open_vote(net, net.own_machine, record);
}

bool net_match_cast_vote(NetMatch& net, u32 vote, bool yes) {
  // An id of 0 must be refused by itself, as it would match when no vote is open.
  if (net.replay() || net.phase == NetMatch::Phase::ended || vote == 0 || vote != net.vote.id) return false;
  broadcast(net, encode(Vote{vote, net.vote.player, yes ? Vote::yes : Vote::no}));
  note_voice(net.vote, net.own_machine, yes);
  return true;
}

Verdict apply(NetMatch& net, Sender sender, const Vote& record) {
  if (net.replay()) return taken;
  if (!net.rules.votes) return {"nobody votes in this match"};
  if (record.word > Vote::silence || record.id == 0 || record.player >= player_count ||
      !net.seats[record.player].human) {
    return {"a number is out of range"};
  }
  // Relies on the order of the words: the voices yes and no come before proposal, and silence is
  // last.
  if (record.word >= Vote::proposal) {
    if (!is_judge(net, sender)) return {"it is not the judge"};
    open_vote(net, sender.machine, record);
  } else if (record.id == net.vote.id) {
    // Voices for a vote that is already closed are taken without effect.
    note_voice(net.vote, sender.machine, record.word == Vote::yes);
  }
  return taken;
}

// More than half of all the others must want it.
void count_votes(NetMatch& net) {
  // A copy, because net.vote is cleared below while the player and reason are still needed.
  const OpenVote vote = net.vote;
  if (vote.id == 0) return;
  const u16 machines = voters(net);
  const i32 all = std::popcount(machines);
  // Of four voters, three must say yes, while two against are enough to fail. The mask drops the
  // voices of machines that have since gone.
  const bool carried = 2 * std::popcount<u16>(vote.yes & machines) > all;
  // The signed difference stays right when the millisecond clock wraps round.
  const bool failed =
      2 * std::popcount<u16>(vote.no & machines) >= all || static_cast<i32>(net.now() - vote.ends_ms) > 0;
  const bool needless = net.seats[vote.player].gone;
  if (!carried && !failed && !needless) return;
  net.vote = {};
  if (needless) return;
  if (!carried) return tell(net.host.notice, "The vote has failed: " + name_of(net, vote.player) + " stays");
  // Every machine closes the vote by its own count, but only the judge's carries it out.
  if (net_match_judge(net) == net.own_machine) expel(net, vote.player, vote.reason);
}

}  // namespace zq::netgame::match
