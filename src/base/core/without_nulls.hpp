#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// The object without the members that are null; what lies deeper stays.
Json without_nulls(Json object);

}
