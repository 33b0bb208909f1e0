#pragma once
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>
#include "commands/dispatch/argument_types.hpp"

namespace tarnivel::commands {

// One command that pages can invoke.
struct CommandEntry {
    std::string name;
    bool async = false;  // runs as a task of its own, off the user-interface thread
    std::vector<ArgumentEntry> arguments;
};

// All commands by name, from resources/commands/commands.json.
class CommandTable {
public:
    CommandTable();
    const CommandEntry* find(std::string_view name) const;
    const std::vector<CommandEntry>& entries() const { return entries_; }

private:
    std::vector<CommandEntry> entries_;  // in the order of their names
};

const CommandTable& command_table();

// The arguments of one invocation after their check: members that no parameter reads are gone, and an optional one that
// was absent or null isn't there. Fails with the text that the page receives, for the first argument that doesn't fit.
Result<Json> decode_arguments(const CommandEntry& command, Json arguments);

}
