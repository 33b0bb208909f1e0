#include "commands/dispatch/command_table.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/resources.hpp"

namespace tarnivel::commands {

namespace {

struct EnumValues {
    std::string_view name;
    std::vector<std::string_view> values;
};
const std::array enumerations = {
    EnumValues{"ClosePromptChoice", {"minimize", "exit", "cancel"}},
    EnumValues{"RecordingNotice", {"upgrade", "firstRecording", "lowDisk", "lowDiskStopped", "folderMissing"}},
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

bool is_unsigned_up_to(const Json& value, std::uint64_t largest) {
    auto number = value.as_u64();
    return number && *number <= largest;
}

bool fits(const Json& value, std::string_view type) {
    if (type == "json") return true;
    if (type == "text") return value.is_text();
    if (type == "bool") return value.as_bool().has_value();
    if (type == "f64") return value.is_number();
    if (type == "u8") return is_unsigned_up_to(value, UINT8_MAX);
    if (type == "u16") return is_unsigned_up_to(value, UINT16_MAX);
    if (type == "u32") return is_unsigned_up_to(value, UINT32_MAX);
    if (type == "u64") return value.as_u64().has_value();
    if (type == "i64") return value.as_i64().has_value();
    if (type == "list of i64")
        return value.is_array() &&
               std::ranges::all_of(value.items(), [](const Json& item) { return item.as_i64().has_value(); });
    if (type.starts_with("record ")) return value.is_object();
    if (type.starts_with("enum ")) {
        auto found = std::ranges::find(enumerations, type.substr(5), &EnumValues::name);
        auto text = value.as_text();
        return text && found != enumerations.end() && std::ranges::find(found->values, *text) != found->values.end();
    }
    return false;
}

}

CommandTable::CommandTable() {
    const Json document = json_resource("commands/commands.json");
    for (const auto& [name, entry] : document.members()) {
        CommandEntry& command =
            entries_.emplace_back(CommandEntry{.name = name, .async = entry["kind"].as_text() == "async"});
        for (const Json& argument : entry["arguments"].items()) {
            std::string type(argument[1].as_text().value());
            const bool optional = type.ends_with('?');
            if (optional) type.pop_back();
            command.arguments.push_back({std::string(argument[0].as_text().value()), std::move(type), optional});
        }
    }
}

const CommandEntry* CommandTable::find(std::string_view name) const {
    auto found = std::ranges::lower_bound(entries_, name, {}, &CommandEntry::name);
    return found != entries_.end() && found->name == name ? &*found : nullptr;
}

const CommandTable& command_table() {
    static const CommandTable table;
    return table;
}

Result<Json> decode_arguments(const CommandEntry& command, Json arguments) {
    auto refuse = [&](const ArgumentEntry& argument, std::string detail) {
        return fail(fmt::format("invalid args `{}` for command `{}`: {}", argument.key, command.name, detail));
    };

    Json decoded = Json::object();
    for (const ArgumentEntry& argument : command.arguments) {
        const Json* value = std::as_const(arguments).find(argument.key);
        if (argument.optional && (!value || value->is_null())) continue;
        if (!value)
            return refuse(argument, fmt::format("command {} missing required key {}", command.name, argument.key));
        if (!fits(*value, argument.type))
            return refuse(argument, fmt::format("invalid value: {}, expected {}", kind_name(*value), argument.type));
        decoded.set(argument.key, std::move(arguments.member(argument.key)));
    }
    return decoded;
}

}
