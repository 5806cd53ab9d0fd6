// Search heap: the cells that a route search may go on from, the cheapest on top.
#include <utility>

#include "base/look-up.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::ground_orders {

// Every move within the heap must write both sides, or `position` takes the slot for a free one.
void SearchHeap::place(u32 position, u32 slot) {
  heap[position] = slot;
  nodes[slot].position = static_cast<i32>(position);
}

void SearchHeap::sift_up(u32 position) {
  const u32 slot = heap[position];
  const i32 own_score = score(nodes[slot]);
  while (position > 0) {
    const u32 parent = (position - 1) / 2;
    if (own_score >= score(nodes[heap[parent]])) break;
    place(position, heap[parent]);
    position = parent;
  }
  place(position, slot);
}

void SearchHeap::sift_down(u32 position) {
  const u32 slot = heap[position], count = static_cast<u32>(heap.size());
  const i32 own_score = score(nodes[slot]);
  for (u32 child = 2 * position + 1; child < count; child = 2 * position + 1) {
    // Of two equally cheap children the left one rises. Ties shape the order of expansion, so a
    // change here can change routes.
    if (child + 1 < count && score(nodes[heap[child + 1]]) < score(nodes[heap[child]])) ++child;
    if (score(nodes[heap[child]]) >= own_score) break;
    place(position, heap[child]);
    position = child;
  }
  place(position, slot);
}

void SearchHeap::remove_at(u32 position) {
  const u32 slot = heap[position], last = heap.back();
  // The freed slot heads the free list and its position holds the former head. Freeing slot 5 and
  // then 2 leaves 2, 5, -1.
  nodes[slot].position = std::exchange(free_head, static_cast<i32>(slot));
  heap.pop_back();
  if (last == slot) return;
  place(position, last);
  sift_down(position);
}

bool SearchHeap::reserve(i32 count) {
  // A count below the present capacity, such as -1 from `insert`, means growth by half plus 16:
  // from 0 to 16, 40, 76.
  const u32 wanted = count < 0 || static_cast<u32>(count) < capacity ? capacity * 3 / 2 + 16 : static_cast<u32>(count);
  if (wanted < nodes.size()) return false;
  nodes.reserve(wanted);
  heap.reserve(wanted);
  capacity = wanted;
  return true;
}

u32 SearchHeap::allocate_slot() {
  if (free_head < 0) {
    nodes.emplace_back();
    return static_cast<u32>(nodes.size() - 1);
  }
  const auto slot = static_cast<u32>(free_head);
  free_head = nodes[slot].position;
  return slot;
}

u32 SearchHeap::insert(const Payload& payload) {
  if (pending_pop && !heap.empty()) {  // the new cell takes the place of the one that leaves
    pending_pop = false;
    // The slot is reused at once, so its number now stands for the new cell and no longer for the
    // popped one.
    const u32 slot = heap.front();
    nodes[slot].payload = payload;
    sift_down(0);
    return slot;
  }
  if (heap.size() >= capacity) reserve(-1);
  const u32 slot = allocate_slot();
  nodes[slot].payload = payload;
  heap.push_back(slot);
  sift_up(static_cast<u32>(heap.size() - 1));
  return slot;
}

auto SearchHeap::peek() -> Payload {
  if (pending_pop && !heap.empty()) remove_at(0);
  pending_pop = false;
  return heap.empty() ? Payload{} : nodes[heap.front()].payload;
}

// Only marks the top. A second call while the mark stands removes nothing more.
void SearchHeap::pop() { pending_pop = !heap.empty(); }

// The caller lowers the score in the payload first; a raised one would not sink.
void SearchHeap::decrease_key(u32 slot) {
  const i32 place = position(slot);
  if (place < 0) return;
  const u32 root = heap.front();
  sift_up(static_cast<u32>(place));
  // The mark means whatever is on top, so once a cheaper cell has displaced the popped one, that
  // one must leave right now. It then sits directly below the new top, so sifting down the entry
  // that fills its gap is enough.
  if (pending_pop && heap.front() != root) {
    pending_pop = false;
    remove_at(static_cast<u32>(nodes[root].position));
  }
}

// Not called by the engine.
void SearchHeap::remove_slot(u32 slot) {
  if (const i32 place = position(slot); place >= 0) remove_at(static_cast<u32>(place));
}

void SearchHeap::reset_open_set() {
  nodes.clear();
  heap.clear();
  free_head = -1;
  pending_pop = false;
}

i32 SearchHeap::position(u32 slot) const {
  const Node* const node = base::find_at(nodes, slot);
  const u32* const entry = node ? base::find_at(heap, static_cast<u32>(node->position)) : nullptr;
  return entry && *entry == slot ? node->position : -1;  // free slots keep the next free one there
}

auto SearchHeap::node(u32 slot) -> Node& {
  if (Node* const known = base::find_at(nodes, slot)) return *known;
  // Wiped on each miss, so what a caller writes here is gone by the next one.
  scratch = {};
  return scratch;
}

auto SearchHeap::payload(u32 slot) -> Payload& { return node(slot).payload; }

}  // namespace zq::sim::ground_orders
