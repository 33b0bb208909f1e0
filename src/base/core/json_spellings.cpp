/*
 * Helps with objects whose fields may go by more than one name. Lookups take a list of keys in
 * order of preference, and the functions that write set the same value under a camel case and a
 * snake case key.
 */
#include "base/core/json_spellings.hpp"

namespace tarnivel {

std::string snake_case(std::string_view camel) {
    std::string snake;
    for (const char c : camel) {
        const bool is_capital = c >= 'A' && c <= 'Z';
        if (is_capital) snake += '_';
        // Each capital gets its own underscore, so "matchID" becomes "match_i_d".
        snake += is_capital ? static_cast<char>(c - 'A' + 'a') : c;
    }
    return snake;
}

Json in_both_spellings(std::initializer_list<Json::Field> fields) {
    Json::Members members;
    members.reserve(fields.size() * 2);
    for (const Json::Field& field : fields) {
        std::string snake = snake_case(field.key);
        // A name without capitals is the same in both spellings and must go in just once.
        if (snake != field.key) members.push_back({std::move(snake), field.value});
        members.push_back({std::string(field.key), std::move(field.value)});
    }
    return Json::object_from(std::move(members));
}

void copy_both_spellings(Json& target, const Json& source, std::string_view camel, std::string_view snake) {
    target.set(camel, present_or(source, {camel, snake}, {}));
    target.set(snake, present_or(source, {snake, camel}, {}));
}

Json present_or(const Json& object, Keys keys, Json otherwise) {
    const Json* found = first_member(object, keys);
    return found ? *found : std::move(otherwise);
}

bool json_flag(const Json& object, Keys keys) {
    for (std::string_view key : keys) {
        const Json& value = object[key];
        if (const auto flag = value.as_bool()) return *flag;
        // An integer ends the search even when it is 0, which means no.
        if (value.is_integer()) return value != Json(0);
        // Other texts don't end the search: with "no" under the first key and true under the
        // second, the answer is true.
        if (one_of(ascii_lower(trim(text_of(value))), {"1", "y", "yes", "true"})) return true;
    }
    return false;
}

void set_if_missing(Json& object, std::string_view key, const Json& value) {
    if (!object.contains(key)) object.set(key, value);
}

void copy_keys(Json& target, const Json& source, Keys keys) {
    for (const std::string_view key : keys)
        if (const Json* value = source.find(key)) target.set(key, *value);
}

}
