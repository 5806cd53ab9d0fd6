// Lists in the order in which players look for a name: capitals and the marks on letters don't count.
#pragma once

#include <string>
#include <string_view>

namespace zq::present {

std::string reading_order_key(std::string_view game_text);

}  // namespace zq::present
