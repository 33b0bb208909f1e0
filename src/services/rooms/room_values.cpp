/*
 * Reads loosely formed JSON into the small values that rooms show. The lookups try several
 * spellings of a key and take the first usable value; the builders on top of them clip texts,
 * check numbers and leave out what is missing. Lookups that return a reference give a static null
 * when nothing is found, so the reference stays valid after the call.
 */
#include "services/rooms/room_values.hpp"
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::rooms {

const Json& first_value(JsonValues values) {
    static const Json none;
    for (const Json& value : values)
        if (!value.is_null()) return value;
    return none;
}

const Json& first_value(const Json& value, Keys keys) {
    static const Json none;
    for (const std::string_view key : keys)
        if (const Json& found = value[key]; !found.is_null()) return found;
    return none;
}

std::string first_text(const Json& value, Keys keys) {
    for (const std::string_view key : keys)
        if (std::string text = lenient_text(value[key]); !text.empty()) return text;
    return {};
}

std::optional<double> read_number(const Json& value) {
    const auto number = value.is_text() ? parse_f64(trim(text_of(value))) : value.as_f64();
    // Infinity and NaN count as no number, so `first_number` goes on to the next key.
    return number && std::isfinite(*number) ? number : std::nullopt;
}

std::optional<double> first_number(const Json& value, Keys keys) {
    for (const std::string_view key : keys)
        if (const auto number = read_number(value[key])) return number;
    return {};
}

std::span<const Json> first_items(const Json& list, std::size_t count) {
    return list.items().first(std::min(count, list.items().size()));
}

Json::Items text_list(const Json& list, ListLimits limits) {
    Json::Items texts;
    // The limit counts items before empty ones are dropped: with a limit of 3 and an empty second
    // item, two texts result and the fourth item isn't looked at.
    for (const Json& item : first_items(list, limits.items)) {
        const std::string text = item.is_text() ? std::string(trim(text_of(item)))
                                                : first_text(item, {"text", "label", "summary", "action"});
        if (!text.empty()) texts.emplace_back(clip_text(text, limits.characters));
    }
    return texts;
}

std::string_view room_role(std::string_view name) { return normalize_role(name).value_or(""); }

Json hero_summary(const Json& value) {
    constexpr std::int64_t last_id = 10000;
    constexpr std::size_t longest = 48;
    Json hero = Json::object();
    const std::int64_t id = rounded_i64(first_number(value, {"id", "championId", "champion_id"}).value_or(0));
    // A missing id is read as 0 and falls outside the range, as 10001 does; the hero then has only
    // its key and name, if those are known.
    if (id >= 1 && id <= last_id) hero.set("id", id);
    set_present(hero, "key", clip_text(first_text(value, {"key", "alias", "championKey", "championAlias"}), longest));
    set_present(hero, "name",
                clip_text(first_text(value, {"name", "nameCn", "name_cn", "championName", "displayName"}), longest));
    return hero.empty() ? Json() : hero;
}

Json forecast_lanes(const Json& forecast) {
    const Json& lanes = forecast["lanes"];
    if (!lanes.is_object()) return lanes;
    Json list = Json::array();
    // The outer loop sets the order, so lanes come out from TOP to SUPPORT however the object
    // lists them. A member whose name is no known role is left out.
    for (const std::string_view role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"})
        for (const auto& [name, lane] : lanes.members())
            if (room_role(name) == role && lane.is_object()) {
                Json& named = list.push(lane);
                if (!named.contains("role")) named.set("role", role);
            }
    return list;
}

void set_present(Json& object, std::string_view key, Json value) {
    if (json_is_present(value)) object.set(key, std::move(value));
}

}
