// The half of "memory samples" that asks a POSIX system.
#ifndef _WIN32
#include <malloc.h>

#include "platform/memory/memory-samples.h"
#include "platform/storage/files.h"

namespace zq::platform {
namespace {

constexpr std::size_t most_status_bytes = 65'536;

// An unreadable file gives empty text, in which no field is found.
std::string process_status() { return file_start("/proc/self/status", most_status_bytes).value_or(""); }

}  // namespace

bool sample_process_memory(void*, MemorySample* sample) {
  if (!sample) return false;
  *sample = {};
  // The text is read once, so that the fields below come from the same reading. On failure the
  // sample stays zeroed.
  const std::string status = process_status();
  if (status.empty()) return false;
  // A field that is missing or malformed counts as 0 and does not make the sample fail.
  const auto bytes = [&](const char* name) { return proc_memory_field(status, name).value_or(0); };
  *sample = {.mapped_now = bytes("VmSize"),
             .code_size = bytes("VmExe"),
             .resident_now = bytes("VmRSS"),
             .resident_private = bytes("RssAnon"),
             .resident_shared = bytes("RssFile") + bytes("RssShmem"),
             .page_table_size = bytes("VmPTE"),
             .mapped_peak = bytes("VmPeak"),
             .resident_peak = bytes("VmHWM")};
  return true;
}

bool sample_host_heap_use(HostHeapUse* use) {
  if (!use) return false;
  // glibc counts blocks with a mapping of their own apart from those in its arenas; the sum covers
  // both.
  const auto heaps = mallinfo2();
  *use = {heaps.uordblks + heaps.hblkhd};
  return true;
}

bool sample_system_memory(SystemMemorySample* sample) {
  if (!sample) return false;
  *sample = {};
  const std::string machine = file_start("/proc/meminfo", most_status_bytes).value_or("");
  const auto total = proc_memory_field(machine, "MemTotal");
  const auto available = proc_memory_field(machine, "MemAvailable");
  // Total and available are taken together or not at all. With one missing, both stay 0 and
  // physical_known stays false.
  if (total && available) {
    sample->total_physical = *total;
    sample->available_physical = *available;
    sample->physical_known = true;
  }
  if (const auto committed = committed_from_proc_status(process_status())) {
    sample->process_committed = *committed;
    sample->process_known = true;
  }
  // One readable half is enough for true, so a caller must look at the two flags before using the
  // numbers.
  return sample->physical_known || sample->process_known;
}

}  // namespace zq::platform
#endif
