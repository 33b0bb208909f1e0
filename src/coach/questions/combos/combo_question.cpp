/*
 * Turns a live match and a question's plan into a ComboQuestion: who fights whom, with which stats
 * and defenses, and which actions to reckon. The actions are those the player named, else a
 * variant that suits his wishes, else the champion's reference combo. No question comes back when
 * the match, a player or the actions don't allow a reckoning; fight() then hands the finished
 * question on.
 */
#include "coach/questions/combos/combo_question.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/patch_version.hpp"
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
    // A count that differs means that an entry wasn't a text; the whole list is refused, so that
    // no shortened combo is reckoned as his.
    if (actions.size() != stated.size()) return {};
    if (without_r) std::erase(actions, "R");
    return actions;
}

}

std::string combo_data_version() {
    return game_patch_version(Json(), combat_values()["version"]).value_or(std::string());
}

ComboFight ComboQuestion::fight() const {
    // The values go by position, so their order must stay that of ComboFight.
    return {match.own, player, champion, combo_profile(champion), actions, is_explicit, stats, target};
}

bool ComboQuestion::has(std::string_view action) const { return std::ranges::find(actions, action) != actions.end(); }

std::optional<ComboQuestion> combo_question(const LiveMatch& match, const Json& plan) {
    const LivePlayer *player = match.me(), *enemy = planned_enemy(plan, match);
    if (!player || !enemy || enemy->champion_name.empty() || !can_reckon_combos(*player) || !match.is_classic())
        return {};
    const auto defenses = target_defenses(*enemy);
    const auto stats = combo_attacker_stats(match.own, *player);
    if (!defenses || !stats) return {};
    const Json& intent = plan["_assassinIntent"];
    const bool without_r = intent["withoutR"] == Json(true);
    ComboQuestion question{.match = match,
                           .player = *player,
                           .enemy = *enemy,
                           .intent = intent,
                           .champion = player->champion,
                           .actions = {},
                           .variants = {},
                           .stats = *stats,
                           .target = {match.own.armor_penetration, match.own.magic_penetration, *defenses},
                           .is_explicit = intent["explicit"] == Json(true),
                           .is_data_current = played_patch(match) == combo_data_version()};
    // Named actions are never replaced: if only R was named and R is left out, the list is empty
    // and no question comes back.
    if (question.is_explicit) {
        question.actions = stated_actions(plan, intent, without_r);
    } else {
        const std::string_view mode = intent["comboMode"].as_text().value_or("any");
        question.variants = combo_variants(
            {match.own, *player, question.champion, without_r, question.stats, question.target, intent, mode});
        // When no variant fits a certain mode, the question returns with empty actions, past the
        // check below, so callers must expect that. Only "any" falls back on the reference combo.
        if (question.variants)
            question.actions = question.variants->actions();
        else if (mode != "any")
            return question;
        else
            question.actions = reference_combo(question.champion, !without_r);
    }
    // Counted after R is taken out: twelve actions are accepted for other champions but refused
    // for an assassin.
    const std::size_t longest = is_assassin(question.champion) ? 11 : 13;
    if (question.actions.empty() || question.actions.size() > longest) return {};
    return question;
}

}
