#include "jolt-host.h"

#include <mutex>
#include <new>
#include <stdexcept>

using Host = Z_a_instance_t;

Z_a_instance_t::Z_a_instance_t() {
  static std::once_flag once;
  std::call_once(once, Z_jolt_init_module);
  Z_jolt_instantiate(&jolt, this);
  Z_joltZ_p(&jolt);  // runs the module's constructors
}

Z_a_instance_t::~Z_a_instance_t() { Z_jolt_free(&jolt); }

namespace {

// `types` holds a letter for each argument; whole numbers and addresses take four bytes, all else eight.
std::uint32_t call_back(Host* host, std::uint32_t code, std::uint32_t types, std::uint32_t buffer) {
  std::uint32_t arguments[8] = {}, count = 0;
  for (; const char type = host->get<char>(types); ++types) {
    const bool wide = type != 'i' && type != 'p';
    if (wide && buffer % 8 != 0) buffer += 4;
    if (!wide && count < 8) arguments[count++] = host->get<std::uint32_t>(buffer);
    buffer += wide ? 8 : 4;
  }
  return host->call(code, arguments);
}

constexpr std::uint32_t not_there = 52, no_seeking = 70;  // for files, the environment and time zones

}  // namespace

// The fourteen things that the module imports.
extern "C" {

u32 Z_aZ_a(Host* host, u32 code, u32 types, u32 buffer) { return call_back(host, code, types, buffer); }
u32 Z_aZ_n(Host* host, u32 code, u32 types, u32 buffer) { return call_back(host, code, types, buffer); }
f64 Z_aZ_c(Host* host, u32 code, u32 types, u32 buffer) { return call_back(host, code, types, buffer); }
f64 Z_aZ_b(Host*) { return 0; }  // the clock, which only measurements read

u32 Z_aZ_h(Host* host, u32 bytes) {
  constexpr std::uint64_t step = 0xFFFFFF;  // memory grows by 16 MiB
  const u32 wanted = static_cast<u32>((bytes + step) >> 24 << 8), have = host->jolt.w2c_o.pages;
  if (wanted <= have || wasm_rt_grow_memory(&host->jolt.w2c_o, wanted - have) == UINT32_MAX) throw std::bad_alloc();
  return 1;
}

void Z_aZ_i(Host*) { throw std::runtime_error("Rigid-body backend aborted"); }
u32 Z_aZ_j(Host* host) { return host->jolt.w2c_o.size; }
u32 Z_aZ_d(Host*, u32, u32, u32, u32) { return not_there; }
u32 Z_aZ_e(Host*, u32) { return not_there; }
u32 Z_aZ_f(Host*, u32, u32, u32, u32) { return not_there; }
u32 Z_aZ_g(Host*, u32, u64, u32, u32) { return no_seeking; }
u32 Z_aZ_k(Host*, u32, u32) { return 0; }
u32 Z_aZ_l(Host* host, u32 count, u32 size) {
  host->put<std::uint32_t>(count, 0);
  host->put<std::uint32_t>(size, 0);
  return 0;
}
void Z_aZ_m(Host*, u32, u32, u32, u32) {}

}  // extern "C"
