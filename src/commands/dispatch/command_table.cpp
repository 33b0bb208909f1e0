/*
 * Loads the commands and their parameters from the resource once, on first use, and checks the
 * arguments of an invocation against them. `decode_arguments` builds a new object from the
 * declared parameters and leaves the check of each value to `read_argument`.
 */
#include "commands/dispatch/command_table.hpp"
#include <algorithm>
#include "base/core/resources.hpp"

namespace tarnivel::commands {

CommandTable::CommandTable() {
    const Json document = json_resource("commands/commands.json");
    for (const auto& [name, entry] : document.members()) {
        // Entries keep the order in which the document yields its members; the binary search in
        // `find` needs that to be by name.
        CommandEntry& command =
            entries_.emplace_back(CommandEntry{.name = name, .async = entry["kind"].as_text() == "async"});
        command.arguments = read_argument_entries(entry["arguments"]);
    }
}

const CommandEntry* CommandTable::find(std::string_view name) const {
    auto found = std::ranges::lower_bound(entries_, name, {}, &CommandEntry::name);
    // The search yields the first name that isn't smaller, which may be a different one.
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
        // A required argument that is null isn't missing: its type decides.
        if (argument.optional && (!value || value->is_null())) continue;
        if (!value)
            return refuse(argument, fmt::format("command {} missing required key {}", command.name, argument.key));
        auto read = read_argument(std::move(arguments.member(argument.key)), argument.type);
        if (!read) return refuse(argument, read.error().text());
        decoded.set(argument.key, *std::move(read));
    }
    return decoded;
}

}
