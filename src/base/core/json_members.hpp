#pragma once
#include <functional>
#include "base/core/json.hpp"

namespace tarnivel {

// Takes out the members for which this holds, at every depth.
void erase_members(Json& document, const std::function<bool(const Json::Member&)>& is_unwanted);

}
