#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Members that a document has only when there is something to say
namespace tarnivel {

template <class T>
void set_if_any(Json& object, std::string_view key, const std::optional<T>& value) {
    if (value) object.set(key, *value);
}

template <class T>
void set_if_any(Json& object, std::string_view key, const std::vector<T>& values) {
    if (!values.empty()) object.set(key, values);
}

}
