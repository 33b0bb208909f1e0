#pragma once
#include <optional>
#include "base/core/json.hpp"

// What the context of a bound task takes over from the task's plan. Elements of another kind are left out.
namespace tarnivel::coach {

std::optional<Json> completion_method_entry(const Json& method);  // {id, label, scorePoints}

inline std::optional<Json> json_string_value(const Json& reason) {
    return reason.is_text() ? std::optional(reason) : std::nullopt;
}

}
