#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

// The lane that a task of the match's plan is about: "top", "mid" or "bot"
namespace tarnivel::coach {

std::optional<std::string_view> normalize_task_lane(std::string_view text);
std::optional<std::string_view> task_target_lane(const Json& task);
std::optional<std::string_view> lane_of_task_key(std::string_view task_id);

}
