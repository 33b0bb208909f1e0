#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// A document that a test has written itself
inline Json parsed(std::string_view text) { return parse_json(text).value(); }

// The document with members set to others; null takes one away.
inline Json changed(Json document, std::string_view changes) {
    const Json different = parsed(changes);
    for (const auto& [key, value] : different.members()) {
        if (value.is_null())
            document.erase(key);
        else
            document.set(key, value);
    }
    return document;
}

}
