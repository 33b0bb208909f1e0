/*
 * Finds the names in braces in a text and looks up which engine fills them. The lookup table is
 * built once, on first use.
 */
#include "coach/reminders/rules/placeholder_names.hpp"
#include <unordered_map>
#include "base/core/failures.hpp"
#include "base/core/patterns.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::coach {

namespace {

using Engines = std::unordered_map<std::string, std::uint64_t>;
const Engines& placeholder_engines() {
    static const Engines engines = [] {
        const Json catalogue = json_resource("reminders/speech_placeholders.json");
        Engines by_name;
        for (const auto& [name, placeholder] : catalogue["variables"].members()) {
            const auto engine = placeholder["engine"].as_u64();
            // A variable without an engine stops the program at the first lookup.
            if (!engine) panic("reminder variable engine");
            by_name.emplace(name, *engine);
        }
        return by_name;
    }();
    return engines;
}

}

std::vector<std::string_view> placeholders_in(std::string_view text) {
    std::vector<std::string_view> names;
    for (std::size_t open = text.find('{'); open != text.npos; open = text.find('{', open + 1)) {
        // Looking for either brace lets an inner one start afresh: "{a{enemy_top}" gives just
        // "enemy_top". An unclosed brace gives nothing, and "{}" gives an empty name.
        const std::size_t end = text.find_first_of("{}", open + 1);
        if (end != text.npos && text[end] == '}') names.push_back(text.substr(open + 1, end - open - 1));
    }
    return names;
}

std::optional<std::uint64_t> placeholder_engine(std::string_view name) {
    const auto found = placeholder_engines().find(std::string(name));
    return found == placeholder_engines().end() ? std::nullopt : std::optional(found->second);
}

bool is_numbered_value(std::string_view name) {
    // The first digit can't be zero, which keeps out "value0" and "value07".
    static const Pattern numbered("value[1-9][0-9]?(?:_lead)?");
    return numbered.matches(name);
}

}
