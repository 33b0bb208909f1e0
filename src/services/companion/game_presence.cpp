#include "services/companion/game_presence.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

std::set<ProcessKey> collect_live_process_keys(std::span<const CompanionGameProcessSnapshot> processes) {
    std::set<ProcessKey> keys;
    for (const auto& [id, name] : processes)
        if (id != 0) keys.emplace(id, ascii_lower(name));
    return keys;
}

bool is_gameplay_process_rule(const CompanionGameProcessRule& rule) { return rule.role == "gameplay"; }

std::vector<std::string> collect_gameplay_process_names(std::span<const CompanionGameProcessRule> rules) {
    std::vector<std::string> names;
    for (const CompanionGameProcessRule& rule : rules)
        if (is_gameplay_process_rule(rule)) names.push_back(rule.process_name);
    return names;
}

}
