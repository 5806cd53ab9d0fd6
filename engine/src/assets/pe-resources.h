// PE resources: finds data that a Windows program carries in its file, without running it.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::formats::pe {

struct ResourceKey {
  std::string type;  // by name, in any case
  u32 id = 0;
  u32 language = 0;
};

enum class Error : u8 {
  none,
  no_dos_header,
  no_dos_signature,
  pe_header_outside,
  no_pe_signature,
  too_many_sections,
  optional_header_outside,
  unknown_optional_header,
  section_table_outside,
  no_resources,
  resources_outside,
  directory_outside,
  name_outside,
  cycle,
  type_missing,
  id_missing,
  language_missing,
  data_for_directory,
  directory_for_data,
  data_entry_outside,
  data_outside,
};
std::string_view describe(Error error);

struct Resource {
  u64 offset = 0;  // in the file
  u64 size = 0;
  Error error = Error::none;
  u64 error_offset = 0;  // where in the file the problem was found
};

Resource find_resource(std::span<const u8> file, const ResourceKey& key);

}  // namespace zq::formats::pe
