#include "coach/questions/combos/combo_question.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/profile_values.hpp"
#include "coach/combo/written_combos.hpp"
#include "coach/questions/combos/combo_target.hpp"

namespace tarnivel::coach {

namespace {

// The actions that the player named; empty when there is something else among them
std::vector<std::string> stated_actions(const Json& plan, const Json& intent, bool without_r) {
    const Json& stated = intent["sequence"].is_array() ? intent["sequence"] : plan["skills"];
    std::vector<std::string> actions = texts_of(stated);
    if (actions.size() != stated.size()) return {};
    if (without_r) std::erase(actions, "R");
    return actions;
}

bool is_current_version(const Json& snapshot, const Json& session) {
    const auto live = game_patch_version(snapshot, session);
    return live && *live == combo_data_version();
}

}

std::string combo_data_version() {
    return game_patch_version(Json(), combat_values()["version"]).value_or(std::string());
}

ComboFight ComboQuestion::fight() const {
    return {snapshot, player, champion, combo_profile(champion), actions, is_explicit, stats, target};
}

bool ComboQuestion::has(std::string_view action) const { return std::ranges::find(actions, action) != actions.end(); }

std::optional<ComboQuestion> combo_question(const Json& snapshot, const Json& player, const Json& plan,
                                            const Json& session) {
    const Json& enemy = planned_enemy(plan, snapshot, player);
    const auto defenses = target_defenses(enemy);
    const auto stats = combo_attacker_stats(snapshot, player);
    if (!can_reckon_combos(player) || !is_classic_match(snapshot) || text_of(enemy["championName"]).empty() ||
        !defenses || !stats)
        return {};
    const Json &intent = plan["_assassinIntent"], &own = snapshot["activePlayer"]["championStats"];
    const bool without_r = intent["withoutR"] == Json(true);
    ComboQuestion question{
        .snapshot = snapshot,
        .player = player,
        .enemy = enemy,
        .intent = intent,
        .champion = player_champion_key(player),
        .actions = {},
        .variants = {},
        .stats = *stats,
        .target = {penetration_of(own, Resistance::armor), penetration_of(own, Resistance::magic), *defenses},
        .is_explicit = intent["explicit"] == Json(true),
        .live_version = extract_game_version(snapshot, session).value_or(std::nullopt),
        .is_data_current = is_current_version(snapshot, session)};
    if (question.is_explicit) {
        question.actions = stated_actions(plan, intent, without_r);
    } else {
        const std::string_view mode = intent["comboMode"].as_text().value_or("any");
        question.variants = combo_variants(
            {snapshot, player, question.champion, without_r, question.stats, question.target, intent, mode});
        if (question.variants)
            question.actions = question.variants->actions();
        else if (mode != "any")
            return question;
        else
            question.actions = reference_combo(question.champion, !without_r);
    }
    const std::size_t longest = is_assassin(question.champion) ? 11 : 13;
    if (question.actions.empty() || question.actions.size() > longest) return {};
    return question;
}

}
