// PE program: a Windows program that carries one resource and nothing else.
#pragma once

#include "support/byte-writer.h"

namespace zq::test {

// A program that is nothing but one resource: type "DATA", number 7, language 1033.
struct PeProgram : ByteWriter {
  static constexpr u32 header = 64, optional = header + 24, address = 0x1000;
  u32 section_table, resources, ids, languages, data_entry, data;

  explicit PeProgram(bool wide = false) {
    const u32 optional_size = wide ? 136 : 120;
    section_table = optional + optional_size;
    resources = section_table + 40;
    text("MZ", 60);
    put(header);
    text("PE", 4);
    numbers<u16>({0, 1, 0, 0, 0, 0, 0, 0, optional_size, 0});
    put<u16>(wide ? 0x20B : 0x10B);
    bytes.resize(section_table);
    patch(optional + (wide ? 108 : 92), 16u);
    text(".rsrc", 8);
    numbers({200, address, 300, resources, 0, 0, 0, 0});

    ids = 24, languages = 48, data_entry = 72;
    directory(1, 0, 0x80000000 | 88, 0x80000000 | ids);
    directory(0, 1, 7, 0x80000000 | languages);
    directory(0, 1, 1033, data_entry);
    numbers({address + 100, 5, 0, 0});
    numbers<u16>({4, 'D', 'a', 'T', 'A', 0});
    data = at();
    text("hello");
    bytes.resize(resources + 300);
    patch(optional + (wide ? 128 : 112), address);
    patch(optional + (wide ? 132 : 116), 200u);
  }
  void directory(u16 named, u16 numbered, u32 name, u32 target) {
    numbers({0, 0, 0});
    numbers<u16>({named, numbered});
    numbers({name, target});
  }
};

// With other bytes as its resource. They go behind all else, where there is room for them.
inline std::vector<u8> program_carrying(const std::vector<u8>& resource) {
  PeProgram program;
  const auto size = static_cast<u32>(resource.size());
  program.patch(program.resources + program.data_entry + 4, size);
  program.patch(program.section_table + 8, size + 200);
  program.patch(program.section_table + 16, size + 300);
  program.bytes.resize(program.data + size + 300);
  std::copy(resource.begin(), resource.end(), program.bytes.begin() + program.data);
  return program.bytes;
}

}  // namespace zq::test
