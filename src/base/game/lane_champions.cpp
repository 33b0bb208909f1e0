/*
 * Reads champion names out of line-ups of differing shape and arranges them by role. Both
 * functions for whole line-ups rest on payload_champion_name(), and ordered_role_values() turns to
 * role_keyed_champions() only when its list holds no text.
 */
#include "base/game/lane_champions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/roles.hpp"

namespace tarnivel {

std::string payload_champion_name(const Json& champion) {
    if (champion.is_text() || champion.is_number()) {
        const std::string name = lenient_text(champion);
        return is_truthy_text(name) ? name : "";
    }
    if (!champion.is_object()) return {};
    // The first key that yields a name wins, so championName goes before championId. Each value is
    // read by the same function, so it may itself be a record.
    for (const char* key : {"championName", "championKey", "name", "rawChampionName", "displayName", "championAlias",
                            "championId", "champion_id"})
        if (std::string name = payload_champion_name(champion[key]); !name.empty()) return name;
    return {};
}

Json role_keyed_champions(const Json& line_up) {
    Json champions;
    for (const MatchRole role : known_match_roles) {
        const std::string_view label = match_role_label(role);
        if (std::string name = payload_champion_name(line_up[label]); !name.empty()) champions.set(label, name);
    }
    return champions;
}

Json ordered_role_values(const Json& list, const Json& line_up) {
    Json values = Json::array();
    for (const Json& value : list.items())
        if (value.is_text()) values.push(value);
    if (!values.empty()) return values;

    const Json champions = role_keyed_champions(line_up);
    // A role without a champion leaves no gap: without a jungler, the champion of MID moves up to
    // second place.
    for (const MatchRole role : known_match_roles)
        if (const Json& champion = champions[match_role_label(role)]; champion.is_text()) values.push(champion);
    return values;
}

}
