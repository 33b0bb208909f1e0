#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// "每隔两分钟", "开局5分钟", "我升到6级", "敌方打野复活", "小龙刷新前30秒", "敌方中路外塔被摧毁"
std::optional<Json> parse_time_and_state_phrase(std::string_view phrase);

}
