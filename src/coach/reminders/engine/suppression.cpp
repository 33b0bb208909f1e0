/*
 * Decides whether a firing rule must keep quiet because the player hears the same elsewhere, and
 * writes the reason to state.voice_verdicts. There are two independent tests, and true means
 * silence in both: covered_by_builtin compares the rule with the program's own reminders,
 * claim_pack_moment with rules of other packs. The second also has a side effect: the first pack
 * at a moment leaves its claim in state.claimed_moments, or in state.claimed_seconds for rules
 * bound to a second, and later packs are measured against it. So the order in which rules are
 * passed in settles which pack is heard.
 */
#include "coach/reminders/engine/suppression.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/item_catalogue.hpp"
#include "coach/reminders/rules/rule_roles.hpp"

namespace tarnivel::coach {

namespace {

bool is_own_or(const Json& position, std::string_view role) { return one_of(position, {"self", role}); }

// Of an enemy in any position, only the one in the player's own lane is announced.
bool is_announced_buyer(const Json& position, const RuleOutcome& outcome, const ReminderPass& pass) {
    // A fixed position is decided by the rule alone. With "any" it takes the player found by the
    // outcome, and an outcome without a player counts as not announced.
    if (text_of(position) != "any") return is_own_or(position, match_role_label(pass.role));
    return outcome.player && is_opponent_of(*outcome.player, pass.role);
}

// A missing "speak" counts as speaking, since an empty optional differs from false. The condition
// must also name an item by number.
bool is_any_enemys_item(const Json& rule) {
    const Json& condition = only_condition(rule);
    return is_plain_pack_rule(rule) && rule["speak"].as_bool() != false &&
           condition_kind(condition) == ConditionKind::item && text_of(condition["team"]) == "enemy" &&
           text_of(condition["position"]) == "any" && condition["itemId"].as_u64();
}

// Answers whether the built-in family would really speak to this player now, given his role. The
// last return serves the families not named above it, among them "opponents", where both the buyer
// and the item must be announced.
bool family_speaks(std::string_view family, const Json& condition, const RuleOutcome& outcome,
                   const ReminderPass& pass) {
    const std::string_view role = match_role_label(pass.role);
    if (family == "opening") return is_laner(role);
    if (family == "returns") return is_own_or(condition["position"], role);
    if (family == "resources")
        return is_match_role_label(role) && objective_call_applies(role, text_of(condition["objective"]));
    return is_announced_buyer(condition["position"], outcome, pass) &&
           is_announced_item(condition["itemId"].as_u64().value_or(0));
}

// Equal for rules that speak of the same moment; empty where moments can't be compared.
std::string moment_key(const ReminderEngineState& state, const Json& rule, const RuleOutcome& outcome,
                       double game_time) {
    // Each key is a JSON array as text that starts with the condition's kind, so keys of different
    // kinds don't collide; an event brings its own key instead.
    const Json& condition = only_condition(rule);
    const ConditionKind kind = condition_kind(condition);
    const Json none;
    if (kind == ConditionKind::event) return outcome.event_key.value_or("");
    if (kind == ConditionKind::item) {
        // The item and champion that were really found take precedence over what the condition
        // asks for. The game time is part of the key, so two purchases match just when their rules
        // fire at the same game time.
        return Json::array({condition["kind"], condition["team"], condition["position"],
                            outcome.item ? Json(outcome.item->id) : condition["itemId"],
                            outcome.player ? Json(outcome.player->champion) : Json(), game_time})
            .to_text();
    }
    if (kind == ConditionKind::interval) {
        // Counts whole intervals since the start: with a length of 60, both 125 and 170 seconds
        // fall in interval 2, while 180 begins interval 3. Rules with different lengths never
        // share a key.
        const double length = condition["value"].as_f64().value_or(0);
        return Json::array({condition["kind"], length, std::floor(game_time / length)}).to_text();
    }
    if (kind == ConditionKind::resource_call) {
        const Json& cycle = outcome.facts["cycle"];
        return cycle.is_text() ? Json::array({condition["kind"], cycle, condition["call"]}).to_text() : "";
    }
    if (kind != ConditionKind::objective_spawn) return {};
    // The spawn time isn't in the outcome but in what the state remembers under the rule's id with
    // ":0" behind it. Without a number there, the moment has no key and the rule isn't compared.
    const auto seen = state.value_memory.find(fmt::format("{}:0", text_of(rule["id"])));
    const Json& spawn = seen == state.value_memory.end() ? none : seen->second["spawn"];
    const Json& objective = outcome.facts["objective"];
    return spawn.is_number()
               ? Json::array({condition["kind"], objective.is_text() ? objective : condition["objective"], spawn})
                     .to_text()
               : "";
}

void record_merge(ReminderEngineState& state, const PackClaim& silent, const PackClaim& heard, double game_time) {
    // A rule without a line leaves no record, though the caller still keeps it silent.
    if (silent.line.empty()) return;
    Json& record = record_suppression(state, silent.rule_id, silent.line, game_time, "merged_with_similar");
    record.set("otherRuleId", heard.rule_id);
    record.set("otherText", heard.line);
}

// What is bound to a second of the match is about the same when it is a few seconds away.
bool claim_second(ReminderEngineState& state, const Json& rule, PackClaim claim, double game_time) {
    // The distance is measured between the seconds in the conditions, not from the game time, and
    // 5 itself is within reach. A silenced claim isn't stored, so silence doesn't spread: after
    // 300 from one pack, 304 from a second is silent, but 308 from a third is compared with 300
    // and speaks.
    constexpr double reach = 5;
    claim.second = only_condition(rule)["value"].as_f64().value_or(0);
    const auto other = std::ranges::find_if(state.claimed_seconds, [&](const PackClaim& each) {
        // Rules of one deck never silence each other here; both store their claims.
        return each.deck_id != claim.deck_id && std::abs(each.second - claim.second) <= reach;
    });
    if (other == state.claimed_seconds.end()) {
        state.claimed_seconds.push_back(std::move(claim));
        return false;
    }
    record_merge(state, claim, *other, game_time);
    return true;
}

}

// The reference points at the newest verdict in the list. Add further fields to it before
// recording the next one, which may move the elements.
Json& record_suppression(ReminderEngineState& state, const Json& rule_id, const Json& text, double game_time,
                         std::string_view reason) {
    return state.voice_verdicts.emplace_back(
        Json::object({{"ruleId", rule_id}, {"text", text}, {"gameTime", game_time}, {"reason", reason}}));
}

bool covered_by_builtin(ReminderEngineState& state, const FiringRule& firing, const ReminderPass& pass,
                        double game_time) {
    const Json& rule = firing.rule;
    // The tests run from the rule to the player: his override ends the matter at once, then a
    // family must be found, be switched on and have something to say. A record is written just
    // when all of that holds.
    if (rule["_builtinOverride"].as_bool() == true) return false;
    auto family = builtin_family_of_rule(rule);
    // builtin_family_of_rule gets the first say; the enemy item rule is tried just where it finds
    // no family.
    if (!family && is_any_enemys_item(rule)) family = "opponents";
    if (!family) return false;
    const auto disabled = pass.reading("disabledSystemReminders").items();
    if (std::ranges::find(disabled, Json(*family)) != disabled.end() ||
        !family_speaks(*family, only_condition(rule), firing.outcome, pass))
        return false;
    record_suppression(state, firing.id, firing.line.value_or(""), game_time, "merged_with_builtin")
        .set("builtin", *family);
    return true;
}

bool claim_pack_moment(ReminderEngineState& state, const FiringRule& firing, double game_time, std::uint64_t now_ms) {
    const Json& rule = firing.rule;
    const auto deck = rule["_packDeckId"].as_text();
    const Json& condition = only_condition(rule);
    // These take no part in claims, neither silenced nor silencing others: rules without a deck
    // id, without a single condition to compare, marked to sound beside other packs, or not plain.
    if (!deck || condition.is_null() || rule["_packBoth"].as_bool() == true || !is_plain_pack_rule(rule)) return false;
    PackClaim claim{
        .deck_id = std::string(*deck), .rule_id = firing.id, .line = firing.line.value_or(""), .fired_ms = now_ms};
    if (condition_kind(condition) == ConditionKind::at_time)
        return claim_second(state, rule, std::move(claim), game_time);
    std::string key = moment_key(state, rule, firing.outcome, game_time);
    if (key.empty()) return false;
    // emplace leaves an existing entry alone, so the first claim stays the owner. The claim is
    // copied because record_merge still needs it. If one pack fires a 60 second interval at 125
    // and another at 130, the second finds the first's claim and is silent; a second rule of the
    // owning pack still speaks.
    const auto [owner, is_ours] = state.claimed_moments.emplace(std::move(key), claim);
    if (is_ours || owner->second.deck_id == claim.deck_id) return false;
    record_merge(state, claim, owner->second, game_time);
    return true;
}

// Here the firing rule is the one that is heard, and the rules merged into it are recorded as
// silent. No claim is made or looked up.
void record_pack_merges(ReminderEngineState& state, const FiringRule& firing, double game_time) {
    const PackClaim heard{.rule_id = firing.id, .line = firing.line.value_or("")};
    for (const Json& merged : firing.merged.items())
        record_merge(state,
                     {.rule_id = std::string(text_of(merged["ruleId"])), .line = std::string(text_of(merged["text"]))},
                     heard, game_time);
}

}
