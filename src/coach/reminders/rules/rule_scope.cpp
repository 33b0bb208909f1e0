#include "coach/reminders/rules/rule_scope.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

bool same_match_scope(const Json& a, const Json& b) {
    for (const char* champion : {"ownChampion", "laneOpponent"}) {
        const auto of_a = a["matchScope"][champion].as_text(), of_b = b["matchScope"][champion].as_text();
        if (of_a && of_b && champion_key_from_alias(*of_a) != champion_key_from_alias(*of_b)) return false;
    }
    if (!a["roles"].is_array() || !b["roles"].is_array()) return true;
    const auto roles = b["roles"].items();
    return std::ranges::any_of(a["roles"].items(),
                               [&](const Json& role) { return std::ranges::find(roles, role) != roles.end(); });
}

std::optional<std::string_view> rule_topic(const Json& rule) {
    if (const auto topic = rule["topic"].as_text()) return topic;
    const bool calls_jungler = std::ranges::any_of(
        rule["conditions"].items(), [](const Json& condition) { return text_of(condition["kind"]) == "jungle_call"; });
    return calls_jungler ? std::optional<std::string_view>("jungle") : std::nullopt;
}

Json sorted_rule_roles(const Json& rule) {
    Json::Items roles;
    for (const Json& role : rule["roles"].items())
        if (role.is_text()) roles.push_back(role);
    if (roles.empty()) return {};
    std::ranges::sort(roles, {}, text_of);
    return roles;
}

}
