// Cob: compiled unit scripts, as the script machine gets them.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace zq::formats::cob {

struct ParseLimits {
  u64 file_bytes = 67'108'864;
  u32 scripts = 65'536, pieces = 65'536, code_words = 1'048'576, statics = 65'536;
  u64 name_bytes = 4'096, all_name_bytes = 65'536;
};

struct Script {
  std::string name;
  u32 entry = 0;  // word index into the code; the machine checks it
};

struct CobProgram {             // shared read-only by all units of a type
  std::vector<Script> scripts;  // a script's index is its place here
  std::vector<u32> code;
  u32 static_count = 0;
  std::vector<std::string> pieces;
  u32 identity = 0;  // 0 from the parser; loaders store the hash of the whole file
};

base::bytes::Decoded<CobProgram> parse_cob(std::span<const u8> file, const ParseLimits& limits = {});

}  // namespace zq::formats::cob
