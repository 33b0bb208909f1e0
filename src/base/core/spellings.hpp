#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// Some records are read by programs of both ages, which know one of the spellings.
inline void set_both(Json& record, std::string_view camel, std::string_view snake, Json value) {
    record.set(camel, value);
    record.set(snake, std::move(value));
}

}
