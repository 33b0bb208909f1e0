#include "services/draft/draft_roles.hpp"
#include "base/core/text.hpp"

namespace tarnivel::draft {

std::optional<std::string_view> normalize_draft_role(std::string_view text) {
    static constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"top", "TOP"}, {"jungle", "JUNGLE"}, {"middle", "MID"},      {"mid", "MID"},         {"bottom", "ADC"},
        {"bot", "ADC"}, {"adc", "ADC"},       {"utility", "SUPPORT"}, {"support", "SUPPORT"}, {"sup", "SUPPORT"}};
    for (const auto& [name, role] : names)
        if (ascii_equal(text, name)) return role;
    return {};
}

std::optional<std::string_view> local_player_assigned_position(const Json& session) {
    const auto cell = session["localPlayerCellId"].as_i64();
    if (!cell || *cell < 0) return {};
    for (const Json& player : session["myTeam"].items())
        if (player["cellId"].as_i64() == cell)
            return normalize_draft_role(player["assignedPosition"].as_text().value_or(""));
    return {};
}

}
