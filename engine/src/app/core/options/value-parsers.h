// The values of options: each parser knows one grammar and refuses everything else with one line, as an exception.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "app/core/options/options.h"

namespace zq::app {

u64 parse_count(std::string_view text);  // 0 to 10,000,000
u32 parse_frame_rate(std::string_view text, u32 least, bool zero_allowed, const char* refusal);
u64 parse_frame_clock(std::string_view text);
u32 parse_seed(std::string_view text);
// `name` is the option or variable that the value came from.
u32 parse_draw_threads(std::string_view text, std::string_view name);
u64 parse_game_files_bytes(std::string_view text, std::string_view name, bool above_zero);
ChunkRange parse_chunks(std::string_view text);
std::vector<u64> parse_stills(std::string_view text);
RenderFault parse_render_fault(std::string_view text);
GameFilesRoute parse_game_files_route(std::string_view text);
GameFilesExpectation parse_game_files_expect(std::string_view text);
Showcase parse_showcase(std::string_view text);
f32 parse_zoom(const std::string& text);
CameraPosition parse_camera(std::string_view text);
void parse_resolution(std::string_view text, Options& options);

std::filesystem::path mod_package_path(std::string_view text);
void validate_bundled_motion_profile(std::string_view text);

}  // namespace zq::app
