/*
 * Parses the trimmed text whole before cutting from the first `{` to the last `}`, since cutting
 * first would reduce [{"a":1}] to its inner object.
 */
#include "base/core/json_in_prose.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

std::optional<Json> parse_json_in_prose(std::string_view text) {
    text = trim(text);
    if (auto document = parse_json(text)) return std::move(*document);
    const std::size_t begin = text.find('{'), end = text.rfind('}');
    if (begin != text.npos && end != text.npos && begin < end)
        if (auto document = parse_json(text.substr(begin, end - begin + 1))) return std::move(*document);
    return {};
}

}
