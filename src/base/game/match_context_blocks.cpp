/*
 * Joins two finished teams into a match context and works out how far their roles can be relied
 * on. participant_entry() records a role with its confidence and field, role_usable() judges
 * these, and the blocks for focus, lane opponent, bot lane and quality build on that. A role leads
 * to a player only if exactly one entry of the team has it; otherwise the block keeps its keys,
 * with nulls and a reason. assemble() has to keep its order: the opponent needs the focus, the
 * quality block needs both, and the teams are moved last.
 */
#include "base/game/match_context_blocks.hpp"
#include <algorithm>
#include <string>
#include <vector>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/match_context.hpp"
#include "base/game/roles.hpp"

namespace tarnivel {

namespace {

constexpr double minimum_personal_role_confidence = 0.82;
constexpr std::string_view unknown_role = "UNKNOWN";

// Sets each key even if the source lacks it, so that the result keeps its shape. duo_pick() uses
// this with an empty source to get nulls.
Json copied(const Json& source, Keys keys) {
    Json copy = Json::object();
    for (std::string_view key : keys) copy.set(key, source[key]);
    return copy;
}

// The pointers lead to the team's own entries, so they last only while the team is neither changed
// nor moved.
std::vector<const Json*> entries_with_role(const Json& team, std::string_view role) {
    std::vector<const Json*> found;
    for (const Json& entry : team.items())
        if (entry["role"].as_text() == role) found.push_back(&entry);
    return found;
}

Json focus_of(const Json& entry, std::string_view binding_reason) {
    Json focus = copied(entry, {"slot", "participantId", "puuid", "role", "roleConfidence", "roleField", "roleSource",
                                "roleAuthority", "championId", "championKey"});
    // The gate is applied here once. The blocks for the opponent and for quality read this member
    // instead of judging the entry again.
    focus.set("roleUsable", role_usable(entry));
    focus.set("bindingReason", binding_reason);
    return focus;
}

// Finds the opponent by role alone, so it first needs a focus whose role can be used. Until then
// the role is given as UNKNOWN; after that the focus's role is kept even if nobody is bound. Two
// enemies with the role ADC give an ADC focus a null slot, the role ADC and
// "ambiguous_same_role_enemy".
Json lane_opponent_block(const Json& enemy, const Json& focus) {
    const auto unbound = [](std::string_view role, std::string_view reason) {
        return Json::object(
            {{"slot", {}}, {"participantId", {}}, {"championKey", {}}, {"role", role}, {"bindingReason", reason}});
    };
    if (focus.is_null()) return unbound(unknown_role, "focus_identity_unresolved");
    if (focus["roleUsable"].as_bool() != true) return unbound(unknown_role, "focus_role_below_quality_gate");

    const std::string_view role = focus["role"].as_text().value_or(unknown_role);
    const auto same_role = entries_with_role(enemy, role);
    if (same_role.empty()) return unbound(role, "missing_same_role_enemy");
    if (same_role.size() > 1) return unbound(role, "ambiguous_same_role_enemy");
    Json opponent = copied(*same_role.front(), {"slot", "participantId", "championId", "championKey"});
    opponent.set("role", role);
    opponent.set("bindingReason", "same_role_unique");
    return opponent;
}

// A bound pick has no bindingReason. In an unbound one the slot is null, which is how
// bot_duo_block() tells the two apart.
Json duo_pick(const Json& team, std::string_view role) {
    const auto found = entries_with_role(team, role);
    if (found.size() == 1)
        return copied(*found.front(), {"slot", "participantId", "puuid", "championId", "championKey", "role"});
    Json pick = copied({}, {"slot", "participantId", "puuid", "championId", "championKey"});
    pick.set("role", role);
    pick.set("bindingReason", found.empty() ? "missing_role" : "ambiguous_role");
    return pick;
}

Json bot_duo_block(const Json& ally, const Json& enemy) {
    const auto duo = [](const Json& team) {
        return Json::object({{"adc", duo_pick(team, "ADC")}, {"support", duo_pick(team, "SUPPORT")}});
    };
    const auto is_bound = [](const Json& pair) {
        return !pair["adc"]["slot"].is_null() && !pair["support"]["slot"].is_null();
    };
    const Json allies = duo(ally), enemies = duo(enemy);
    // One missing or ambiguous role in either team makes the whole block incomplete, but the picks
    // that were found stay in it.
    const bool complete = is_bound(allies) && is_bound(enemies);
    return Json::object({{"ally", allies},
                         {"enemy", enemies},
                         {"complete", complete},
                         {"bindingReason", complete ? "bot_duo_roles_complete" : "bot_duo_roles_incomplete"}});
}

// How often each of the five roles occurs in a team.
using RoleCounts = std::array<std::size_t, known_match_roles.size()>;
// The role's numeric value is the index, so the values of known_match_roles have to run from 0 to
// one less than their number. Entries with any other label are counted nowhere.
RoleCounts count_roles(const Json& team) {
    RoleCounts counts{};
    for (const MatchRole role : known_match_roles)
        counts[static_cast<std::size_t>(role)] = entries_with_role(team, match_role_label(role)).size();
    return counts;
}

// Calls the test with a role's index in RoleCounts, not with the role, and collects the labels for
// which it holds.
Json labels_where(auto&& holds) {
    Json labels = Json::array();
    for (const MatchRole role : known_match_roles)
        if (holds(static_cast<std::size_t>(role))) labels.push(match_role_label(role));
    return labels;
}

bool is_unique_on_both_sides(const RoleCounts& ally, const RoleCounts& enemy, std::string_view label) {
    return std::ranges::any_of(known_match_roles, [&](MatchRole role) {
        const auto i = static_cast<std::size_t>(role);
        return match_role_label(role) == label && ally[i] == 1 && enemy[i] == 1;
    });
}

Json quality_block(const Json& ally, const Json& enemy, const Json& focus, const Json& lane_opponent) {
    const RoleCounts allies = count_roles(ally), enemies = count_roles(enemy);
    const auto missing_in = [](const RoleCounts& counts) {
        return labels_where([&](std::size_t i) { return counts[i] == 0; });
    };
    const auto duplicate_in = [](const RoleCounts& counts) {
        return labels_where([&](std::size_t i) { return counts[i] > 1; });
    };
    // A role counts as missing here if either team lacks it; the lists for each team are made
    // separately below.
    Json missing = labels_where([&](std::size_t i) { return allies[i] == 0 || enemies[i] == 0; });
    Json duplicate_allies = duplicate_in(allies), duplicate_enemies = duplicate_in(enemies);

    const bool bound = !focus.is_null();
    // Stricter than the focus's own roleUsable, for the role must also occur exactly once in each
    // team. With two enemy ADCs a confident ADC focus still has roleUsable true, yet
    // focusRoleUsable is false.
    const bool usable = focus["roleUsable"].as_bool() == true &&
                        is_unique_on_both_sides(allies, enemies, focus["role"].as_text().value_or(""));
    Json warnings = Json::array();
    // An unbound focus hides the warning about its role, which would follow from it anyway. The
    // two warnings about the role set are independent of the focus and of each other.
    if (!bound)
        warnings.push("focus_identity_unresolved");
    else if (!usable)
        warnings.push("focus_role_below_quality_gate");
    if (!missing.empty()) warnings.push("role_set_incomplete");
    if (!duplicate_allies.empty() || !duplicate_enemies.empty()) warnings.push("role_set_ambiguous");

    std::size_t role_count = 0;
    // Duplicates count as well: two ADCs in a team add 2. So 10 doesn't prove that both teams have
    // all five roles.
    for (std::size_t i = 0; i < allies.size(); ++i) role_count += allies[i] + enemies[i];

    Json quality = Json::object({{"identityBound", bound},
                                 {"focusRoleUsable", usable},
                                 {"minimumPersonalRoleConfidence", minimum_personal_role_confidence},
                                 {"roleBoundCount", role_count},
                                 {"laneOpponentBound", !lane_opponent["slot"].is_null()}});
    // Moved only now, because the warnings above still ask whether these lists are empty.
    quality.set("missingRoles", std::move(missing));
    quality.set("missingAllyRoles", missing_in(allies));
    quality.set("missingEnemyRoles", missing_in(enemies));
    quality.set("duplicateAllyRoles", std::move(duplicate_allies));
    quality.set("duplicateEnemyRoles", std::move(duplicate_enemies));
    quality.set("warnings", std::move(warnings));
    return quality;
}

}

// Works on an entry and on a focus alike, as both have these three keys. A missing confidence
// counts as 0 and fails, while exactly 0.82 passes. High confidence isn't enough by itself: the
// role must also come from a field that is_position_field() accepts.
bool role_usable(const Json& participant) {
    return lenient_text(participant["role"]) != unknown_role &&
           participant["roleConfidence"].as_f64().value_or(0) >= minimum_personal_role_confidence &&
           is_position_field(lenient_text(participant["roleField"]));
}

// Besides the teams, "match" and "laneAuthority" are left out too, so a reader needs the ids of
// the match from elsewhere.
Json match_context_to_json(const Json& context) {
    Json summary = copied(context, {"focus", "laneOpponent", "botDuo", "quality"});
    summary.set("schemaVersion", "match_context_v1");
    return summary;
}

namespace match_context {

Json champion_key_or_null(const Json& value) {
    const std::string text = lenient_text(value);
    const auto is_letter_or_digit = [](char c) { return is_ascii_letter(c) || is_ascii_digit(c); };
    // Only ASCII letters and digits, with a letter in front, pass: "LeeSin" does, while "Lee Sin"
    // and "Kai'Sa" become null.
    if (text.empty() || !is_ascii_letter(text.front()) || !std::ranges::all_of(text, is_letter_or_digit)) return {};
    if (!is_truthy_text(text)) return {};
    return text;
}

// The index counts from 0 and the slot from 1: ally 0 is "A1", enemy 4 is "E5". The authority goes
// into the inference of the role; the source is only recorded.
Json participant_entry(const Json& participant, Side side, std::size_t index, std::string_view source,
                       std::string_view authority) {
    const RoleCandidate role = infer_participant_role(participant, authority);
    const bool ally = side == Side::ally;
    return Json::object({{"slot", (ally ? "A" : "E") + std::to_string(index + 1)},
                         {"side", ally ? "ALLY" : "ENEMY"},
                         {"role", match_role_label(role.role)},
                         {"roleRaw", text_or_null(role.raw)},
                         {"roleConfidence", role.confidence},
                         {"roleField", text_or_null(role.field)},
                         {"roleSource", source},
                         {"roleAuthority", authority}});
}

Json assemble(Json match, Json ally, Json enemy, std::optional<std::size_t> focus_index, std::string_view authority,
              std::string_view binding_reason) {
    // An index beyond the team is treated like none. The focus holds copies of the entry's
    // members, so it outlasts the move of the team below.
    const Json focus =
        focus_index && *focus_index < ally.size() ? focus_of(ally[*focus_index], binding_reason) : Json();
    Json lane_opponent = lane_opponent_block(enemy, focus);
    Json context = Json::object({{"schemaVersion", "match_context_v1"}, {"laneAuthority", authority}});
    context.set("match", std::move(match));
    context.set("botDuo", bot_duo_block(ally, enemy));
    context.set("quality", quality_block(ally, enemy, focus, lane_opponent));
    // Can be moved only after the quality block has read its slot.
    context.set("laneOpponent", std::move(lane_opponent));
    context.set("focus", focus);
    // The teams go in last, since the blocks above read them and a moved team would look empty or
    // broken to them.
    Json& teams = context.member("teams");
    teams.set("ally", std::move(ally));
    teams.set("enemy", std::move(enemy));
    return context;
}

}

}
