#include "coach/reminders/packs/pack_texts.hpp"
#include <algorithm>
#include <unordered_map>
#include "base/core/failures.hpp"
#include "base/core/patterns.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t longest_source = 1200, longest_value = 300;

Result<> unsafe() { return fail("unsafe_pack_text"); }

bool has_hidden_character(std::string_view text) {
    static const Pattern hidden(R"([\p{Cc}\p{Cf}\p{Co}])");
    return hidden.is_in(text);
}

// A name such as "example.com" ends where no letter of any script follows.
bool has_address_or_number(std::string_view text) {
    static const Pattern address(R"((?i)[a-z][a-z0-9+.-]*://|www\.|\p{Nd}{5,}|)"
                                 R"([a-z0-9][a-z0-9.-]*\.[a-z]{2,}(?:[^\p{L}\p{M}\p{Nd}\p{Nl}\p{Pc}]|\z))");
    return address.is_in(text);
}

using Engines = std::unordered_map<std::string, std::uint64_t>;
const Engines& placeholder_engines() {
    static const Engines engines = [] {
        const Json catalogue = json_resource("reminders/speech_placeholders.json");
        Engines by_name;
        for (const auto& [name, placeholder] : catalogue["variables"].members()) {
            const auto engine = placeholder["engine"].as_u64();
            if (!engine) panic("reminder variable engine");
            by_name.emplace(name, *engine);
        }
        return by_name;
    }();
    return engines;
}

}

Result<> check_pack_text(std::string_view text, std::size_t most_characters, EmptyText empty) {
    const bool is_missing = empty == EmptyText::refused && trim(text).empty();
    if (is_missing || count_characters(text) > most_characters || has_hidden_character(text) ||
        has_address_or_number(text))
        return unsafe();
    return {};
}

std::string in_one_line(std::string text) {
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return text;
}

Result<> check_pack_multiline_text(std::string_view text) {
    return check_pack_text(in_one_line(std::string(text)), longest_source);
}

Result<> check_pack_value_texts(const Json& value) {
    if (const auto text = value.as_text()) return check_pack_text(*text, longest_value, EmptyText::allowed);
    for (const Json& item : value.items()) TRY(check_pack_value_texts(item));
    for (const Json::Member& member : value.members()) TRY(check_pack_value_texts(member.value));
    return {};
}

std::vector<std::string_view> placeholders_in(std::string_view text) {
    std::vector<std::string_view> names;
    for (std::size_t open = text.find('{'); open != text.npos; open = text.find('{', open + 1)) {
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
    static const Pattern numbered("value[1-9][0-9]?(?:_lead)?");
    return numbered.matches(name);
}

}
