#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What the jungler goes by, each in its one wording: "打野判断：上路能抓", "对面打野已经90秒没露头"
std::optional<Json> parse_jungle_phrase(std::string_view phrase);

}
