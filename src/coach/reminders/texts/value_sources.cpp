/*
 * Collects the figures a rule's text quotes, each taken from the live match or else from what was
 * remembered under the rule's id and the source's name. A rule without sources gives an empty
 * object.
 */
#include "coach/reminders/texts/value_sources.hpp"
#include "coach/reminders/conditions/team_difference.hpp"

namespace tarnivel::coach {

std::optional<Json> rule_value_sources(ConditionMemory& memory, const Json& rule, const LiveMatch& match,
                                       MatchRole role) {
    std::optional<Json> values(Json::object());
    for (const Json& source : rule["valueSources"].items()) {
        const auto id = rule["id"].as_text(), name = source["name"].as_text();
        if (!id || !name) return {};
        Json& remembered = memory.value_memory[fmt::format("{}:value:{}", *id, *name)];
        if (const auto difference = team_diff_value(source, match, role))
            remembered =
                Json::object({{"diff", difference->value}, {"leadSide", difference->value >= 0 ? "my" : "enemy"}});
        // One unknown figure empties the result for good, yet the loop goes on so that the other
        // sources still refresh their memory.
        if (remembered.is_null())
            values.reset();
        else if (values)
            values->set(*name, remembered);
    }
    return values;
}

}
