/*
 * Collects what was measured, and what couldn't be, as short rows under number codes. Both add()
 * and missing() go through code(), which lets an item pass only if its name is in the table and
 * its letters include that of the player's role.
 */
#include "services/telemetry/growth/measurements.hpp"
#include <algorithm>

namespace tarnivel::telemetry {

namespace {

struct Item {
    std::string_view name;
    int code;
    std::string_view roles;  // by their first letters; B is the bottom lane
};
constexpr Item items[] = {
    {"trade", 1, "TMBS"},        {"level_race", 2, "TMS"},   {"farm10", 4, "TMB"},      {"xp10", 5, "TMB"},
    {"spend", 6, "TJMB"},        {"late_cs", 8, "TMB"},      {"prepare", 10, "TJMBS"},  {"kill_damage", 14, "TMB"},
    {"tank_damage", 16, "TM"},   {"risk_tags", 18, "TJMBS"}, {"jungle_route", 19, "J"}, {"clear_level", 20, "J"},
    {"clear_items", 21, "J"},    {"countergank", 22, "J"},   {"invade", 23, "J"},       {"gank_rate", 24, "J"},
    {"resource_trade", 28, "J"}, {"smite_steal", 30, "J"},   {"roam_gain", 32, "MS"},   {"duo_kill_share", 36, "B"},
    {"big_item", 37, "B"},       {"adc_share", 42, "S"},     {"ward_place", 45, "S"},   {"ward_clear", 46, "S"},
    {"ward_control", 47, "S"},   {"vision_alt", 48, "S"},    {"pre_ward", 49, "S"},
};
// The place of a letter is the code of its role, so this must stay in step with roles_by_code: adc
// is 4 and so B. The space stands for an unknown role; no item lists it, so nothing is recorded
// then.
constexpr std::string_view letters = " TJMBS";
constexpr MatchRole roles_by_code[] = {MatchRole::unknown, MatchRole::top, MatchRole::jungle,
                                       MatchRole::mid,     MatchRole::adc, MatchRole::support};

}

int role_code(MatchRole role) { return static_cast<int>(std::ranges::find(roles_by_code, role) - roles_by_code); }

MatchRole role_with_code(std::int64_t code) {
    // Codes that aren't between 1 and 5 become unknown instead of reading past the table.
    return code > 0 && code < std::ssize(roles_by_code) ? roles_by_code[code] : MatchRole::unknown;
}

std::optional<int> Measurements::code(std::string_view item) const {
    const auto found = std::ranges::find(items, item, &Item::name);
    const char letter = letters[static_cast<std::size_t>(role_code(role_))];
    return found != std::end(items) && found->roles.contains(letter) ? std::optional(found->code) : std::nullopt;
}

void Measurements::add(std::string_view item, Value value) {
    constexpr std::size_t most = 1000;
    const auto known = code(item);
    // An empty value leaves no trace, not even as missing; the caller has to tell that through
    // missing().
    if (!known || value.count == 0 || value.value.is_null()) return;
    measured.push_back(Json::array({*known, value.source, std::move(value.value), std::min(value.count, most),
                                    std::move(value.extra), value.at_ms}));
}

void Measurements::missing(std::string_view item, NotMeasured reason) {
    if (const auto known = code(item)) not_measured.push_back(Json::array({*known, static_cast<int>(reason)}));
}

}
