/*
 * Answers whether a fight against one enemy can be won by setting his combo against the player's.
 * DuelReckoning reckons the enemy's damage now and at its height, the ability worth dodging, a
 * verdict and perhaps a short trade, and gives up where his figures can't be relied on.
 * DuelTelling then writes caption, evidence and spoken line into the ComboTelling that the damage
 * answer has begun. Without a Duel, tell_unknown records why and falls back on kill_sentence.
 * tell_duel returns true when it has set the line; false leaves the line as it was, though
 * evidence and details may have grown.
 */
#include "coach/questions/combos/duel_telling.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/combat_stats.hpp"
#include "base/game/duel_tables.hpp"
#include "base/game/laning.hpp"
#include "coach/combo/combo_evaluation.hpp"
#include "coach/combo/profile_values.hpp"
#include "coach/questions/combos/combo_words.hpp"
#include "coach/questions/combos/duel_verdict.hpp"
#include "coach/questions/combos/enemy_combo.hpp"

namespace tarnivel::coach {

namespace {

// Raises the enemy's all-in damage and the gain from a dodge by 8 %. His damage now, the lower
// figure, stays without it.
constexpr double attack_margin = 1.08;

// The result of DuelReckoning::run, which exists only with a verdict. It owns its parts, so it can
// be told after the reckoning is gone. trade is empty far more easily than the rest, and the
// telling has to do without it.
struct Duel {
    EnemyCombo enemy;
    ComboCoverage coverage;  // of his combo
    DuelFigures figures;
    DuelVerdict verdict;
    std::optional<DuelTrade> trade;
    bool is_conqueror_excluded = false;
};

// Total damage of the fight under one scenario, or nothing where the model can't evaluate it.
// Callers must keep this apart from a damage of 0.
std::optional<double> dealt(const ComboFight& fight, const ComboScenario& scenario) {
    const auto combat = evaluate_combo(fight, scenario);
    return combat ? std::optional(combat->target->dealt.total()) : std::nullopt;
}

// Looks up by champion and role, so the same champion can have another key ability in another
// lane. Callers pass "tradeWith" for the player and "waitFor" for the enemy.
std::string_view duel_key(const LivePlayer& player, const char* key) {
    return text_of(lane_duel_entry(player.champion, match_role_label(player.role))[key]);
}

// As the game would tell them of the player's own champion
Json stats_json(const OwnState& own) {
    // Missing penetration becomes zeros here, unlike in the combo record, where it is null. The
    // flat value goes out under two names each: armorPenetrationFlat with physicalLethality,
    // magicPenetrationFlat with magicLethality.
    const Penetration armor = own.armor_penetration.value_or(Penetration()),
                      magic = own.magic_penetration.value_or(Penetration());
    return Json::object({{"attackDamage", own.attack_damage},
                         {"abilityPower", own.ability_power},
                         {"armor", own.armor},
                         {"magicResist", own.magic_resist},
                         {"maxHealth", own.max_health},
                         {"resourceMax", own.max_resource},
                         {"resourceType", ascii_upper(own.resource_type)},
                         {"attackRange", own.attack_range},
                         {"attackSpeed", own.attack_speed},
                         {"critChance", own.crit_chance},
                         {"armorPenetrationPercent", armor.share},
                         {"bonusArmorPenetrationPercent", armor.bonus_share},
                         {"armorPenetrationFlat", armor.flat},
                         {"physicalLethality", armor.flat},
                         {"magicPenetrationPercent", magic.share},
                         {"bonusMagicPenetrationPercent", magic.bonus_share},
                         {"magicPenetrationFlat", magic.flat},
                         {"magicLethality", magic.flat}});
}

// Some abilities deal their damage by the attack that follows.
std::vector<std::string> trade_actions(std::string_view champion, std::string_view slot) {
    // Q of garen becomes Q, AA by the condition written here; other abilities get the attack if
    // their profile has requiresNextAuto. Without it the damage of the attack would be missing
    // from the trade.
    std::vector<std::string> actions{std::string(slot)};
    if ((champion == "garen" && slot == "Q") || combo_profile(champion)[slot]["requiresNextAuto"] == Json(true))
        actions.emplace_back("AA");
    return actions;
}
// Nothing where the model had to leave out something of the ability itself
std::optional<double> trade_damage(const ComboFight& fight, double health) {
    const auto combat = evaluate_combo(fight, new_combo_scenario(health));
    const auto is_general = [](const std::string& note) { return is_general_note(note); };
    // One note that isn't general is enough to give up: a trade rests on a single ability, so a
    // gap in it would spoil the whole figure.
    if (!combat || !std::ranges::all_of(combat->left_out, is_general)) return {};
    return combat->target->dealt.total();
}

class DuelReckoning {
public:
    DuelReckoning(const ReckonedCombo& combo, const EnemyKnowledge& known)
        : combo_(combo), question_(combo.question), known_(known) {}

    // Goes from the enemy's combo to the verdict and returns nothing at the first step that fails.
    // Coverage, trust and figures build on each other, so the steps can't be swapped freely.
    std::optional<Duel> run() {
        auto enemy = enemy_combo(question_.match, question_.enemy, known_.ranks);
        if (!enemy) return {};
        // Must come before the runes are cleared below: the rune note that is searched for in this
        // coverage depends on what he is known to carry.
        ComboCoverage coverage = known_.coverage_of(enemy->champion, enemy->actions, enemy->player, enemy->own);
        const bool has_conqueror = std::ranges::find(coverage.unverified, "rune:conqueror_adaptive_and_prior_stacks") !=
                                   coverage.unverified.end();
        if (has_conqueror) enemy->own.rune_ids->clear();
        // Built after the clearing, so the fight starts from the emptied list. That list is
        // cleared as a whole, and his other runes go with it.
        const ComboFight fight = enemy->fight(enemy->actions, false);
        const ComboScenario plain = new_combo_scenario(enemy->target_health);
        const auto now = evaluate_combo(fight, plain);
        if (!now) return {};
        // Adds what the evaluation left out to the coverage before trust_in judges it. Done later,
        // the figures would be trusted as if nothing were missing.
        add_note_codes(coverage, now->left_out);

        DuelFigures figures{.their_now = now->target->dealt.total(),
                            .our_health = enemy->target_health,
                            .key_spell = {},
                            .may_have_stacks = enemy->may_have_stacks,
                            .ours = trust_in(combo_.analysis.coverage),
                            .theirs = trust_in(coverage)};
        // Trust values grow with doubt, so > means worse than with caveats. Only the enemy's side
        // ends the reckoning here; doubt about our own combo is passed on in figures.ours for the
        // verdict.
        if (figures.theirs > Trust::with_caveats || !add_all_in(figures, *enemy, fight, plain)) return {};
        // Both ratios are shares of full health, each with its margin against us: ours divides by
        // a raised health, theirs has attack_margin in the damage already. An all-in of 1620
        // against a maximum of 2000 gives 0.81, even if the player has less health at the moment.
        figures.our_ratio = combo_.analysis.total / (question_.target.target.health * kill_margin);
        figures.their_ratio = figures.their_all_in / enemy->target.target.health;
        const auto verdict = duel_verdict(figures);
        if (!verdict) return {};
        // A trade is compared only where the enemy is known to have no defenses, as one of them
        // could undo a single ability's damage. `this->` is needed because the new variable hides
        // the method of the same name in its own initializer.
        auto trade =
            combo_.defenses.kinds.empty() && combo_.defenses.are_known ? this->trade(*enemy, coverage) : std::nullopt;
        if (trade) trade->is_approximate = figures.ours != Trust::full || figures.theirs != Trust::full;
        // enemy is moved from here, so everything that reads it, the trade included, has to be
        // done before.
        return Duel{*std::move(enemy), std::move(coverage), std::move(figures),
                    *verdict,          std::move(trade),    has_conqueror};
    }

private:
    // Fills in the most that the enemy can do and the ability whose miss lowers it most. best is a
    // copy, so the caller's plain scenario stays without the conditions. False means that the full
    // combo couldn't be evaluated, and the run ends.
    static bool add_all_in(DuelFigures& figures, const EnemyCombo& enemy, const ComboFight& fight, ComboScenario best) {
        for (const char* condition :
             {"critical", "isolated", "max_distance", "out_of_sight", "charged", "prior_stacks"})
            apply_scenario_condition(best, condition);
        const auto full = dealt(fight, best);
        if (!full) return false;
        const bool has_ignite = enemy.player.has_spell(SummonerSpell::ignite) == true;
        const double ignite = has_ignite ? ignite_damage(enemy.stats.level).value_or(0) : 0;
        // Example: 1400 from the combo and 100 from ignite give 1500 * 1.08 = 1620. An unknown
        // ignite damage counts as 0.
        figures.their_all_in = (*full + ignite) * attack_margin;

        const std::string_view reviewed = duel_key(enemy.player, "waitFor");
        for (const std::string_view slot : {"Q", "W", "E", "R"}) {
            // A reviewed ability for his lane rules out the others, even if one of them deals
            // more. If it isn't in his combo, no key spell is found. Without a review, all four
            // slots compete.
            if ((!reviewed.empty() && slot != reviewed) || fight.count(slot) == 0) continue;
            ComboScenario missed = best;
            // Each slot is tried from a fresh copy of the best case, so misses don't add up from
            // one round to the next.
            missed.missed = slot_missed_list(enemy.actions, slot, enemy.champion);
            const auto left = dealt(fight, missed);
            // Ignite isn't part of this difference. With 1400 in full and 1000 without E, dodging
            // E is worth 1.08 * 400 = 432. A case that can't be evaluated counts as no gain.
            const double gain = left ? attack_margin * (*full - *left) : 0;
            // Strictly greater, so of equal abilities the first in the order Q, W, E, R stays.
            if (!(gain > figures.key_spell_gain)) continue;
            figures.key_spell = slot;
            figures.key_spell_gain = gain;
        }
        return true;
    }

    // One ability of each side against the other. It needs both to be fully covered, since a part
    // missing on one side would tip the comparison.
    std::optional<DuelTrade> trade(const EnemyCombo& enemy, const ComboCoverage& coverage) const {
        const std::string_view ours = duel_key(question_.player, "tradeWith"),
                               theirs = duel_key(enemy.player, "waitFor");
        const auto is_whole = [](const ComboCoverage& known, std::string_view slot) {
            return known.slot_status[slot] == Json("full");
        };
        if (!is_whole(combo_.analysis.coverage, ours) || !is_whole(coverage, theirs)) return {};
        ComboFight own = question_.fight();
        // Kept in named variables so that both lists live until the evaluations are done, whatever
        // the fights hold of them.
        const auto own_actions = trade_actions(question_.champion, ours),
                   their_actions = trade_actions(enemy.champion, theirs);
        own.actions = own_actions;
        own.is_players_own = true;
        // Ours is dealt to the enemy's estimated full health, his to the health that the player
        // has now.
        const auto our_damage = trade_damage(own, question_.target.target.health),
                   their_damage = trade_damage(enemy.fight(their_actions, true), enemy.target_health);
        if (!our_damage || !their_damage) return {};
        return DuelTrade{std::string(ours), std::string(theirs), *our_damage, *their_damage};
    }

    const ReckonedCombo& combo_;
    const ComboQuestion& question_;
    const EnemyKnowledge& known_;
};

// Writes one duel into the telling it was given. It holds references only, so telling, combo,
// inputs and strength must outlive it.
class DuelTelling {
public:
    DuelTelling(ComboTelling& telling, const ReckonedCombo& combo, const QuestionInputs& in, const Json& strength)
        : told_(telling), combo_(combo), in_(in), strength_(strength), locale_(combo.locale) {}

    // Caption and evidence are written in every case, the line by what was asked. A question about
    // the enemy's damage always gets its line; for others duel_line may find nothing to say, and
    // then false leaves the earlier line in place.
    bool tell(const Duel& duel) {
        tell_caption(duel);
        // Must be set before tell_enemy_alone, which adds its tier to this object.
        told_.evidence.set("duelExchange", evidence(duel));
        if (combo_.question.wants("enemyDamageRequested")) {
            combo_.question.wants("enemyOnly") ? tell_enemy_alone(duel) : tell_both(duel);
            return true;
        }
        const Json& mode = in_.plan["duelMode"];
        const Json& advice = strength_["evidence"]["actionEvidence"]["cooldownAction"];
        // A stated mode decides whether this is about killing: "kill" means yes and "trade" no.
        // With neither, the game time does, and from laning_ends on it is about killing.
        const auto line =
            duel_line({.figures = duel.figures,
                       .verdict = duel.verdict,
                       .trade = duel.trade,
                       .kill_line = kill_sentence(combo_),
                       .cooldown_advice = std::string(text_of(advice[is_english(locale_) ? "en" : "zh"])),
                       .is_about_killing =
                           mode == Json("kill") || (mode != Json("trade") && in_.context.game_time >= laning_ends)},
                      locale_);
        if (line) told_.line = *line;
        return line.has_value();
    }

    // For an enemy whose combo couldn't be reckoned. The first reason that applies is recorded,
    // with the special leveling before the overestimate.
    bool tell_unknown() {
        const ComboQuestion& question = combo_.question;
        const char* reason = levels_its_own_way(question.enemy.champion) ? "special_leveling"
                             : is_overestimated(question.enemy.champion) ? "opponent_reference_over"
                                                                         : "opponent_estimate_unavailable";
        told_.evidence.set("duelExchange", Json::object({{"available", false}, {"reason", reason}}));
        tell_defenses();
        // He asked for damage that isn't known, so a sentence about our own kill wouldn't answer
        // him. The line stays with the caller.
        if (question.wants("enemyDamageRequested")) return false;
        const std::string sentence = kill_sentence(combo_);
        if (sentence.empty()) return false;
        // kill_sentence comes without a full stop, so it is added here.
        told_.line = sentence + std::string(full_stop(locale_));
        return true;
    }

private:
    template <class... Parts>
    std::string say(std::string_view key, const Parts&... parts) const {
        return std::string(native_text(locale_, key, parts...));
    }

    void tell_defenses() {
        // The defenses go into killLine only if an earlier step stored one. No empty threshold is
        // made up for them.
        if (std::as_const(told_.evidence)["killLine"].is_object()) {
            Json& line = told_.evidence.member("killLine");
            line.set("blockers", combo_.defenses.to_json());
            line.set("blockersUnknown", !combo_.defenses.are_known);
        }
        // No known defenses and unknown defenses are told apart: the first adds nothing, the
        // second a sentence of its own.
        if (!combo_.defenses.kinds.empty()) told_.details += " " + watch_for(combo_.defenses, locale_);
        if (!combo_.defenses.are_known) told_.details += " " + say("exchange.defenses_unknown");
    }

    std::string extra_effects(const Duel& duel) const {
        return say(duel.enemy.player.has_spell(SummonerSpell::ignite) == true ? "exchange.with_ignite"
                                                                              : "exchange.with_effects");
    }
    // Appends to the details, where tell_enemy_alone may replace it again. An enemy who isn't
    // fully trusted gets the partial wording, with the same numbers.
    void tell_caption(const Duel& duel) {
        const DuelFigures& figures = duel.figures;
        told_.details +=
            " " + say(figures.is_enemy_trusted() ? "exchange.caption" : "exchange.caption_partial",
                      fmt::arg("now", in_tens(figures.their_now)), fmt::arg("effects", extra_effects(duel)),
                      fmt::arg("all_in", in_tens(figures.their_all_in)));
        tell_defenses();
        if (!duel.trade) return;
        told_.details +=
            " " + say("exchange.trade_caption", fmt::arg("ours", duel.trade->ours),
                      fmt::arg("our_damage", whole(duel.trade->our_damage)), fmt::arg("theirs", duel.trade->theirs),
                      fmt::arg("their_damage", whole(duel.trade->their_damage)));
    }

    // Leaves our own combo out: line, opening and details are all replaced, including what
    // tell_caption has just appended. The evidence stays.
    void tell_enemy_alone(const Duel& duel) {
        constexpr double hurts = 0.7;
        const DuelFigures& figures = duel.figures;
        // Survival is claimed only if his figures are trusted and even the all-in stays below the
        // health we have now.
        const bool survives = figures.is_enemy_trusted() && figures.their_all_in < figures.our_health;
        // With 1000 health, an untrusted figure or an all-in of 1100 is "uncertain", 700 to 999
        // "survive_low" and 650 "survive". A verdict that he kills now comes before all of these.
        // The tier is also the end of a text key, so a new name needs texts of its own.
        const std::string tier = duel.verdict.kills_now                               ? "lethal"
                                 : !survives                                          ? "uncertain"
                                 : figures.their_all_in >= hurts * figures.our_health ? "survive_low"
                                                                                      : "survive";
        told_.evidence.member("duelExchange").set("enemyOnlyTier", tier);
        told_.line = say("exchange.enemy." + tier, fmt::arg("health", whole(figures.our_health)),
                         fmt::arg("now", in_tens(figures.their_now)));
        told_.opening = told_.line;
        told_.details =
            say(figures.is_enemy_trusted() ? "exchange.enemy.most" : "exchange.enemy.most_unknown",
                fmt::arg("effects", extra_effects(duel)), fmt::arg("all_in", in_tens(figures.their_all_in)));
    }
    void tell_both(const Duel& duel) {
        // One warning at most, with healing before shields before any other defense.
        const char* note = combo_.defenses.has("champion_healing")  ? "exchange.no_healing"
                           : combo_.defenses.has("champion_shield") ? "exchange.no_shields"
                           : !combo_.defenses.kinds.empty()         ? "exchange.no_defenses"
                                                                    : nullptr;
        const std::string warning = note ? say(note) : std::string();
        SpokenLine line(locale_, say("exchange.theirs_known", fmt::arg("now", in_tens(duel.figures.their_now))));
        // Keeps room for the warning and its separator. If both don't fit, our own figure is left
        // out in its favour.
        line.add(say("exchange.ours_known", fmt::arg("total", in_tens(combo_.analysis.total))),
                 is_english(locale_) ? "; " : "；", warning.empty() ? 0 : count_characters(warning) + 2);
        line.add(warning);
        told_.line = line.ended();
    }

    // Holds the reckoning behind the answer. Where the enemy isn't trusted, ceiling, dodge and his
    // tenths are null, but conditionalDamageEstimate still carries the all-in, so readers must not
    // take it for a firm bound.
    Json evidence(const Duel& duel) const {
        const DuelFigures& figures = duel.figures;
        const bool is_trusted = figures.is_enemy_trusted();
        // Indexed by the numeric value of Trust: the order here has to match the enum's, and a
        // further value there needs an entry here.
        constexpr const char* grades[] = {"matched", "under", "over", "untested"};
        const auto& ranks = duel.enemy.own.ranks;
        const auto if_trusted = [&](Json value) { return is_trusted ? std::move(value) : Json(); };
        Json told =
            Json::object({{"opponentChampion", duel.enemy.champion},
                          {"opponentSequence", duel.enemy.actions},
                          {"opponentStatsEstimate", stats_json(duel.enemy.own)},
                          {"opponentSkillRanks", Json::array({ranks[0], ranks[1], ranks[2], ranks[3]})},
                          {"opponentGrade", duel.coverage.grade},
                          {"effectiveOurGrade", grades[static_cast<int>(figures.ours)]},
                          {"effectiveOpponentGrade", grades[static_cast<int>(figures.theirs)]},
                          {"opponentUnmodeled", duel.coverage.left_out},
                          {"opponentUnmodeledStatPassives", duel.enemy.notes},
                          {"enemyConquerorExcludedFromFloor", duel.is_conqueror_excluded},
                          {"runesPartial", true},
                          {"floor", figures.their_now},
                          {"ceiling", if_trusted(figures.their_all_in)},
                          {"conditionalDamageEstimate", figures.their_all_in},
                          {"attackMarginRatio", attack_margin},
                          {"ceilingUnknown", figures.may_have_stacks},
                          {"selfCurrentHealth", figures.our_health},
                          {"selfMaxHealth", duel.enemy.target.target.health},
                          {"dodgeSlot", if_trusted(figures.key_spell)},
                          {"dodgeReduction", if_trusted(figures.key_spell ? Json(figures.key_spell_gain) : Json())},
                          {"dodgeReviewed", !duel_key(duel.enemy.player, "waitFor").empty()},
                          {"danger", duel.verdict.nearly_kills},
                          {"floorReachesSelfCurrentHealth", duel.verdict.kills_now},
                          {"dodgeEnablesFight", duel.verdict.is_won_after_dodge},
                          {"ourDamageTenths", figures.ours == Trust::none ? Json() : Json(duel.verdict.our_tenths)},
                          {"theirDamageTenths", if_trusted(duel.verdict.their_tenths)},
                          {"blockers", combo_.defenses.to_json()},
                          {"blockersUnknown", !combo_.defenses.are_known},
                          {"trade", {}}});
        // trade starts as null above and is replaced only if there is one, so the key exists
        // either way.
        if (const auto& trade = duel.trade)
            told.set("trade", Json::object({{"ownSlot", trade->ours},
                                            {"enemySlot", trade->theirs},
                                            {"ownDamage", trade->our_damage},
                                            {"enemyDamage", trade->their_damage},
                                            {"partial", trade->is_approximate}}));
        return told;
    }

    ComboTelling& told_;
    const ReckonedCombo& combo_;
    const QuestionInputs& in_;
    const Json& strength_;
    const std::string_view locale_;
};

}

// With the switch off it returns before anything is touched. Otherwise the duel is reckoned in
// full before the telling is changed, either by tell or by tell_unknown.
bool tell_duel(ComboTelling& telling, const ReckonedCombo& combo, const QuestionInputs& in, const Json& strength,
               const EnemyKnowledge& known) {
    if (!env_switch_or_on("TARNIVEL_DUEL_EXCHANGE_V1")) return false;
    DuelTelling told(telling, combo, in, strength);
    const auto duel = DuelReckoning(combo, known).run();
    return duel ? told.tell(*duel) : told.tell_unknown();
}

// Tells from which share of his health the combo kills, or an empty string where that can't be
// said firmly: with another grade, anything unverified, or death_dance among his defenses. The
// result has no full stop, so that callers can build on it.
std::string kill_sentence(const ReckonedCombo& combo) {
    const ScenarioAnalysis& analysis = combo.analysis;
    const std::string_view locale = combo.locale;
    const ComboCoverage& coverage = analysis.coverage;
    if (!one_of(coverage.grade, {"under", "matched"}) || !coverage.unverified.empty() ||
        combo.defenses.has("death_dance"))
        return {};
    // Rounded down, so the share isn't told too high: a ratio of 0.57 gives 5, 1.3 is capped at
    // 10. Below two tenths, as with 0.17, it returns 0, which means not worth telling.
    const auto tenths = [](const KillLine& line) {
        constexpr int least = 2;
        const int count = line.kills() ? static_cast<int>(std::clamp(std::floor(line.ratio * 10), 0.0, 10.0)) : 0;
        return count >= least ? count : 0;
    };
    const auto say = [&](std::string_view key, int count) {
        return std::string(
            native_text(locale, key, fmt::arg("percent", count * 10), fmt::arg("tenths", tenths_in_words(count))));
    };
    const int plain = tenths(analysis.kill_line), ignited = tenths(analysis.kill_line_with_ignite);
    if (plain == 0 && ignited == 0) return {};
    // A single known defense is named in the condition. Several, none or unknown ones get the
    // general wording.
    const bool has_one = combo.defenses.kinds.size() == 1 && combo.defenses.are_known;
    const std::string condition =
        has_one
            ? std::string(native_text(locale, "exchange.without",
                                      fmt::arg("defense", combo.defenses.name(combo.defenses.kinds.front(), locale))))
            : std::string(native_text(locale, "exchange.unprevented"));
    // Without ignite there is nothing to tell, so the sentence is about the combo with ignite
    // alone.
    if (plain == 0)
        return condition + say(ignited == 10 ? "exchange.kills_ignited" : "exchange.kills_below_ignited", ignited);
    // Ten tenths means from full health, and five has a wording of its own for half; the others
    // use percent or tenths.
    SpokenLine line(locale, condition + say(plain == 10  ? "exchange.kills"
                                            : plain == 5 ? "exchange.kills_below_half"
                                                         : "exchange.kills_below",
                                            plain));
    // Ignite is mentioned only if it reaches a higher tenth: 0.52 and 0.58 both give 5 and add
    // nothing. If the clause doesn't fit, it is dropped.
    if (ignited > plain) line.add(say(ignited == 10 ? "exchange.and_ignited_full" : "exchange.and_ignited", ignited));
    return line.text;
}

}
