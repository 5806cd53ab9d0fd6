// Data warnings: what the game's files say, but the engine had to drop or replace in order to go on.
#pragma once

#include <string_view>

namespace zq::formats::objects3d {
struct Model;
}
namespace zq::formats::tdf {
struct Block;
struct ParseError;
}  // namespace zq::formats::tdf

namespace zq::data {

// One line on the error stream, however often the file is read. `key` may be empty.
void warn_of_data(std::string_view file, std::string_view key, std::string_view reason);

// A text of which nothing is used, as it can't be parsed.
void warn_of_faulty_text(std::string_view file, std::string_view text, const formats::tdf::ParseError& error);

// One line for each key or section that isn't read, since what stands before it lacks its semicolon.
void warn_of_swallowed_keys(std::string_view file, const formats::tdf::Block& block);

// One line for each piece that has faces which cannot be drawn.
void warn_of_dropped_faces(std::string_view file, const formats::objects3d::Model& model);

}  // namespace zq::data
