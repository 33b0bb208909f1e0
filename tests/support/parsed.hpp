#pragma once
#include "base/core/json.hpp"
#include "base/core/text.hpp"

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

// The document with another value at this place, such as "/players/0/name"; null takes it away.
inline Json changed_at(Json document, std::string_view pointer, Json value) {
    const std::size_t last = pointer.rfind('/');
    Json* parent = &document;
    for (std::string_view part : split(pointer.substr(0, last), '/'))
        if (!part.empty()) parent = parent->is_array() ? &parent->item(*parse_u64(part)) : &parent->member(part);
    const std::string_view key = pointer.substr(last + 1);
    if (parent->is_array())
        parent->item(*parse_u64(key)) = std::move(value);
    else if (value.is_null())
        parent->erase(key);
    else
        parent->set(key, std::move(value));
    return document;
}

}
