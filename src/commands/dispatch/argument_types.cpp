/*
 * Checks a JSON value against a type written as text and returns it in the form that command
 * bodies read. `read_argument` is the entry: it peels off one "list of " at a time, looks up
 * "record " types in a table that is loaded once, and leaves the rest to `is_plain_value`.
 * `read_record` calls it again for each member, so lists and records may nest to any depth, and
 * the first value that doesn't fit ends the whole reading.
 */
#include "commands/dispatch/argument_types.hpp"
#include <algorithm>
#include <array>
#include <map>
#include "base/core/resources.hpp"

namespace tarnivel::commands {

namespace {

struct EnumValues {
    std::string_view name;
    std::vector<std::string_view> values;
};
// Names are what follows "enum " in a type, and the values are compared exactly, with their case.
const std::array enumerations = {
    EnumValues{"ClosePromptChoice", {"minimize", "exit", "cancel"}},
    EnumValues{"RecordingNotice",
               {"upgrade", "firstRecording", "lowDisk", "lowDiskStopped", "folderMissing", "recorderFailed"}},
    EnumValues{"DraftPanel", {"draft_bp", "draft_summary", "draft_challenge", "draft_team"}},
};

std::string_view kind_name(const Json& value) {
    switch (value.kind()) {
        case Json::Kind::null:
            return "null";
        case Json::Kind::boolean:
            return "a boolean";
        case Json::Kind::integer:
        case Json::Kind::big_integer:
            return "an integer";
        case Json::Kind::real:
            return "a floating point number";
        case Json::Kind::text:
            return "a string";
        case Json::Kind::array:
            return "an array";
        case Json::Kind::object:
            return "an object";
    }
    return "";
}

// A value that has no unsigned reading fails as well as one that is too large: for "u8", 255
// passes and 256 doesn't.
bool is_unsigned_up_to(const Json& value, std::uint64_t largest) {
    auto number = value.as_u64();
    return number && *number <= largest;
}

// A type that matches none of these branches refuses every value.
bool is_plain_value(const Json& value, std::string_view type) {
    if (type == "json") return true;
    if (type == "text") return value.is_text();
    if (type == "bool") return value.as_bool().has_value();
    if (type == "f64") return value.is_number();
    if (type == "u8") return is_unsigned_up_to(value, UINT8_MAX);
    if (type == "u16") return is_unsigned_up_to(value, UINT16_MAX);
    if (type == "u32") return is_unsigned_up_to(value, UINT32_MAX);
    if (type == "u64") return value.as_u64().has_value();
    if (type == "i64") return value.as_i64().has_value();
    if (type.starts_with("record ")) return value.is_object();
    if (type.starts_with("enum ")) {
        // The prefix "enum " is five characters long. An enumeration that isn't listed refuses
        // every value, and that test has to come before `found->values` is touched.
        auto found = std::ranges::find(enumerations, type.substr(5), &EnumValues::name);
        auto text = value.as_text();
        return text && found != enumerations.end() && std::ranges::find(found->values, *text) != found->values.end();
    }
    return false;
}

using Members = std::vector<ArgumentEntry>;
const Members* find_record(std::string_view name) {
    // Loaded by the first call and unchanged afterwards, so the pointers handed out stay valid for
    // the rest of the program.
    static const auto records = [] {
        std::map<std::string, Members, std::less<>> found;
        const Json document = json_resource("commands/records.json");
        for (const auto& [record, members] : document.members()) found.emplace(record, read_argument_entries(members));
        return found;
    }();
    const auto record = records.find(name);
    return record == records.end() ? nullptr : &record->second;
}

Result<Json> read_record(Json value, const Members& members) {
    // A list has to be complete, optional members included. With three members of which the last
    // is optional, [1, "a"] fails with "invalid length 2, expected 3", while [1, "a", null] passes
    // this check.
    if (value.is_array() && value.size() != members.size())
        return fail(fmt::format("invalid length {}, expected {}", value.size(), members.size()));
    Json record = Json::object();
    for (std::size_t i = 0; i < members.size(); ++i) {
        const auto& [key, type, optional] = members[i];
        const Json& member = value.is_array() ? std::as_const(value)[i] : std::as_const(value)[key];
        // Stands before the test for a missing field, so an optional member may be absent or null.
        // A required one that is present but null goes on to the check of its type.
        if (optional && member.is_null()) continue;
        if (value.is_object() && !value.contains(key)) return fail(fmt::format("missing field `{}`", key));
        record.set(key, TRY(in(key, read_argument(member, type))));
    }
    return record;
}

}

std::vector<ArgumentEntry> read_argument_entries(const Json& list) {
    std::vector<ArgumentEntry> entries;
    for (const Json& entry : list.items()) {
        std::string type(entry[1].as_text().value());
        const bool optional = type.ends_with('?');
        // "u64?" is stored as type "u64" with `optional` set; the mark must not reach
        // `read_argument`, which doesn't know it.
        if (optional) type.pop_back();
        entries.push_back({std::string(entry[0].as_text().value()), std::move(type), optional});
    }
    return entries;
}

Result<Json> read_argument(Json value, std::string_view type) {
    constexpr std::string_view list = "list of ", record = "record ";
    // A value of another kind falls through to `is_plain_value`, which knows no list type, and so
    // ends in the common message below. In the same way a list is refused for a record that isn't
    // in the table.
    if (type.starts_with(list) && value.is_array()) {
        Json items = Json::array();
        for (const Json& item : value.items()) items.push(TRY(read_argument(item, type.substr(list.size()))));
        return items;
    }
    if (type.starts_with(record) && (value.is_object() || value.is_array()))
        if (const Members* members = find_record(type.substr(record.size())))
            return read_record(std::move(value), *members);
    if (is_plain_value(value, type)) return value;
    return fail(fmt::format("invalid value: {}, expected {}", kind_name(value), type));
}

}
