/*
 * Copies a JSON value recursively within the limits of a JsonBounds, spending one level of depth
 * for each nested list or object and passing the texts it reaches through the `text` callback.
 */
#include "base/core/json_bounds.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel {

Json bounded_copy(const Json& value, int depth, const JsonBounds& bounds) {
    if (depth == 0) return {};
    if (const auto text = value.as_text()) return bounds.text(*text);
    const auto stays = [&](const Json& copy) { return bounds.keeps_nulls || !copy.is_null(); };
    if (value.is_array()) {
        Json::Items kept;
        for (const Json& item : value.items().first(std::min(value.size(), bounds.most_items)))
            if (Json copy = bounded_copy(item, depth - 1, bounds); stays(copy)) kept.push_back(std::move(copy));
        return kept;
    }
    if (!value.is_object()) return value;
    Json::Members kept;
    std::size_t taken = 0;
    for (const auto& [key, member] : value.members()) {
        if (bounds.is_private(key)) continue;
        // Counted before the copy is made, so a member dropped as null still uses up a place,
        // while a private one doesn't: with most_members 2, keeps_nulls false and members a
        // (null), b, c, only b is kept.
        if (taken++ == bounds.most_members) break;
        if (Json copy = bounded_copy(member, depth - 1, bounds); stays(copy)) kept.push_back({key, std::move(copy)});
    }
    return Json::object_from(std::move(kept));
}

Json shortened_text(std::string_view text, std::size_t most_characters) {
    // A text has at least as many bytes as characters, so one this short in bytes needs no
    // counting.
    if (text.size() <= most_characters) return text;
    const std::string_view kept = first_characters(text, most_characters);
    return kept.size() == text.size() ? Json(text) : Json(std::string(kept) + "…");
}

}
