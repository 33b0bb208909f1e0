#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Nothing when the work broke off. That is logged, the same failure not again and again.
std::optional<Json> or_storage_failure(std::string_view kind, std::string_view message,
                                       const std::function<Json()>& work);

}
