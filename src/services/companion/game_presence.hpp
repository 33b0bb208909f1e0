#pragma once
#include <cstdint>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

// Which games run, by their processes.
namespace tarnivel::companion {

struct CompanionGameProcessSnapshot {
    std::uint32_t process_id = 0;  // 0: not known
    std::string process_name;
};

// A process by its id and its name in lower-case ASCII letters, so that a later one with the same id is another.
using ProcessKey = std::pair<std::uint32_t, std::string>;
std::set<ProcessKey> collect_live_process_keys(std::span<const CompanionGameProcessSnapshot> processes);

// One of the processes that belong to a game, and what it does there
struct CompanionGameProcessRule {
    std::string process_name;
    std::string role;  // "gameplay" is the game itself
};
bool is_gameplay_process_rule(const CompanionGameProcessRule& rule);
std::vector<std::string> collect_gameplay_process_names(std::span<const CompanionGameProcessRule> rules);

}
