// Sprite files: their sequences, by name.
#pragma once

#include <string>
#include <string_view>

#include "formats/pictures/gaf.h"

namespace zq::app {

class Runtime;

// The first of that name, in any case; null when there is none.
const formats::gaf::Sequence* gaf_sequence(const formats::gaf::Archive& archive, std::string_view name);

// Adds the sequences of a file. A missing file adds nothing; a damaged one is told on the error stream.
void append_gaf_file(Runtime&, formats::gaf::Archive& archive, const std::string& path);

}  // namespace zq::app
