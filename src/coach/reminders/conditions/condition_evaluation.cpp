/*
 * Decides whether a single condition of a reminder rule holds in the present pass, and gathers the
 * facts that the rule's text can use. run() sets the key under which the condition is remembered
 * and then hands over to a method for its kind, so the other methods depend on run() having been
 * called first. Most of the work is in comparing this pass with earlier ones through the shared
 * ConditionMemory: some kinds answer yes only at a change, others stay true as long as the state
 * lasts. A rule's first evaluation is treated apart, so that old news isn't told and a lasting
 * state needn't prove itself.
 */
#include "coach/reminders/conditions/condition_evaluation.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/conditions/event_captures.hpp"
#include "coach/reminders/conditions/event_conditions.hpp"
#include "coach/reminders/conditions/item_purchases.hpp"
#include "coach/reminders/conditions/jungle_conditions.hpp"
#include "coach/reminders/conditions/objective_spawns.hpp"
#include "coach/reminders/conditions/resource_calls.hpp"
#include "coach/reminders/conditions/roam_deaths.hpp"
#include "coach/reminders/conditions/rule_players.hpp"
#include "coach/reminders/conditions/team_difference.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

// Shared by lasting(), before a state counts as true, and by clearly_over(), before low vitals
// count as recovered.
constexpr std::int64_t settles_after_ms = 1000;

// In seconds. What fell due earlier, while the player was away, is no news.
constexpr double longest_late = 10;

// Goes on with a hold, or begins a new one after a gap.
void extend(SituationHold& hold, std::int64_t at_ms, std::uint64_t longest_gap_ms) {
    // A time that runs backwards also begins a new hold. Testing it first keeps the difference
    // from being negative when it is cast to unsigned. With a longest gap of 2500, a hold last
    // seen at 5000 goes on at 7000 but starts anew at 8000.
    if (at_ms < hold.last_ms || static_cast<std::uint64_t>(at_ms - hold.last_ms) > longest_gap_ms)
        hold.since_ms = at_ms;
    hold.last_ms = at_ms;
}

// Escort is meant only for a jungler's rule that joins all its conditions by a plain "and" and
// asks for the unseen enemy jungler. It also needs an own lane over the river, tied to the player
// either by that condition's selfNearby or by a separate condition on where the allied jungler is.
RuleAim aim_of(const Json& rule, std::string_view role) {
    if (role != "JUNGLE" || rule["op"].as_text() != "and" || rule.contains("conditionLogic") ||
        !has_condition(rule, {ConditionKind::enemy_jungler_unseen}))
        return RuleAim::any;
    const auto conditions = rule["conditions"].items();
    const bool stays_with_jungler = std::ranges::any_of(conditions, [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::ally_area && text_of(condition["position"]) == "JUNGLE";
    });
    const bool escorts = std::ranges::any_of(conditions, [&](const Json& condition) {
        return condition_kind(condition) == ConditionKind::lane_over_river && text_of(condition["side"]) == "my" &&
               (stays_with_jungler || condition["selfNearby"].as_bool() == true);
    });
    return escorts ? RuleAim::escort : RuleAim::any;
}

}

// Building this object changes the memory: the emplace succeeds only the first time for a rule id,
// and that is what is_new_ means. A second object for the same rule would no longer be new, so one
// object has to serve all conditions of the rule in a pass. Members are initialised in the order
// of their declaration, so has_logic_ must be declared before joins_all_ and proves_calls_, which
// read it.
ConditionEvaluation::ConditionEvaluation(ConditionMemory& memory, const ConditionContext& context, const Json& rule)
    : memory_(memory),
      context_(context),
      pass_(context.pass),
      player_(context.player),
      rule_(rule),
      is_single_(rule["conditions"].size() == 1),
      has_logic_(rule.contains("conditionLogic")),
      joins_all_(has_logic_ || rule["op"].as_text() == "and"),
      is_new_(memory.value_memory.emplace(fmt::format("{}:seen", text_of(rule["id"])), true).second),
      proves_calls_(has_logic_ || rule["_logicalRuleId"].is_text()),
      aim_(aim_of(rule, match_role_label(pass_.role))) {}

ConditionOutcome ConditionEvaluation::run(const Json& condition, std::size_t index) {
    // The index is part of the key, so what is remembered belongs to the condition's place in the
    // rule and not to its content.
    key_ = fmt::format("{}:{}", text_of(rule_["id"]), index);
    using Kind = ConditionKind;
    const Kind kind = condition_kind(condition);
    switch (kind) {
        case Kind::event:
            return event(condition);
        case Kind::interval:
            return {.truth = interval(condition)};
        case Kind::game_phase:
            return {.truth = truth_of(text_of(condition["phase"]) == memory_.pending_phase)};
        case Kind::opening_once:
            return {.truth = opening_once()};
        case Kind::reviewed_teaching:
            return {.truth = truth_of(rule_["_reviewedOpening"].is_object())};
        case Kind::objective_spawn:
            return objective_spawn(condition, index);
        case Kind::at_time:
            return {.truth = at_time(condition, index), .is_level = true};
        case Kind::before_time:
            return {.truth = before_time(condition), .is_level = true};
        case Kind::team_diff:
            return {.truth = team_diff(condition), .is_level = true};
        case Kind::death:
        case Kind::item:
        case Kind::respawn:
        case Kind::stat:
            return of_players(condition, kind);
        case Kind::resource_call:
            return resource_call(condition);
        case Kind::unknown:
            return {};
        default:  // a state of the match: state_asked_for has a place for every kind
            return state(condition, kind);
    }
}

// Empty means that nothing has been noted yet, which at_time() treats differently from a
// remembered false.
std::optional<bool> ConditionEvaluation::remembered() const {
    const auto found = memory_.value_memory.find(key_);
    return found == memory_.value_memory.end() ? std::nullopt : found->second.as_bool();
}

Truth ConditionEvaluation::remember(bool value) {
    memory_.value_memory.insert_or_assign(key_, value);
    return truth_of(value);
}

// Rounded and not cut off, so 12.3456 seconds become 12346 ms.
std::int64_t ConditionEvaluation::game_ms() const { return std::llround(player_.game_time * 1000); }

// Starts from the plain answer of state_asked_for and then lets the kinds that need a past correct
// it: sightings count once, vitals need a clear recovery, and some states have to last.
ConditionOutcome ConditionEvaluation::state(const Json& condition, ConditionKind kind) {
    ConditionAnswer answer = state_asked_for(condition, context_, memory_.life_history, aim_);
    ConditionOutcome outcome{.truth = answer.truth, .is_level = kind != ConditionKind::jungle_call};
    // The outcome points at the pass's reading and doesn't own it, so it can't be used after that
    // reading is gone.
    if (kind == ConditionKind::jungle_call && answer.truth == Truth::yes)
        outcome.jungle_call = &context_.reading("callEvent");
    if (kind == ConditionKind::enemy_jungler_seen) {
        outcome.is_level = rule_["teachingSources"].is_array() && is_teaching_pack_rule_id(text_of(rule_["id"]));
        outcome.truth = new_sighting(condition, answer);
    }
    if (kind == ConditionKind::self_vitals) {
        const Json& percent = answer.facts[text_of(condition["metric"]) == "health" ? "hp_pct" : "mp_pct"];
        // Has to be read before clearly_over(), which may set or erase this very latch.
        outcome.was_latched = memory_.vitals_latches.contains(key_);
        outcome.truth = clearly_over(answer.truth, percent.as_f64(), number_of(condition, "value"));
    }
    // lasting() gets the raw answer and measures it either by game time or by the time at which
    // the sample was observed. A yes that hasn't lasted long enough is reported as waiting, so
    // that it can be told apart from a state nobody can judge.
    if (const Settling settles = nature_of(kind).settles; settles != Settling::at_once) {
        outcome.truth =
            lasting(answer.truth, settles == Settling::by_clock ? Json(game_ms()) : pass_.receipt["observedAtMs"]);
        outcome.is_decided = outcome.truth == Truth::yes;
        outcome.is_waiting = answer.truth == Truth::yes && !outcome.is_decided;
    }
    // Moved only now, because the percent above is a reference into these facts.
    outcome.facts = std::move(answer.facts);
    outcome.player = answer.player;
    return outcome;
}

// Each time that he shows himself counts once, for each part of the map that the condition can mean.
Truth ConditionEvaluation::new_sighting(const Json& condition, const ConditionAnswer& answer) {
    const Json& jungler = context_.reading("enemyJungler");
    const auto area = enemy_jungler_area(condition, context_);
    // A rule seen for the first time takes the present sequences as already told, so only a
    // sighting after this pass can count.
    if (is_new_) {
        for (const auto& [name, sequence] : jungler["areaSequences"].members())
            memory_.value_memory.insert_or_assign(fmt::format("{}:{}", key_, name), sequence);
        memory_.value_memory.insert_or_assign(key_ + ":any", jungler["seenSequence"]);
    }
    if (answer.truth != Truth::yes || !area) return answer.truth;
    Json& seen = memory_.value_memory[fmt::format("{}:{}", key_, *area)];
    const Json& now = answer.facts["sighting_id"];
    // The exchange stores the present id and compares it with the one before. With 4 stored, id 5
    // gives yes, and the next pass with 5 still there gives no.
    return truth_of(std::exchange(seen, now) != now);
}

// Low health is told once. It counts as better only when it has been clearly so for a second.
Truth ConditionEvaluation::clearly_over(Truth now, std::optional<double> value, double threshold) {
    constexpr double clearly = 3;
    // A new latch replaces the old one, so each fall below the limit also discards a recovery that
    // was under way.
    if (now == Truth::yes) memory_.vitals_latches.insert_or_assign(key_, VitalsLatch());
    const auto latch = memory_.vitals_latches.find(key_);
    if (now != Truth::no || latch == memory_.vitals_latches.end()) return now;

    auto& recovery = latch->second.recovery;
    // With a threshold of 30, a value of 31 is over it but not clearly, so the answer is unknown
    // and the recovery starts from nothing. From 33 on the recovery runs. The cap at 100 keeps a
    // threshold such as 98 from asking for 101 percent, which could not be reached.
    if (!value || *value < std::min(threshold + clearly, 100.0)) {
        recovery.reset();
        return Truth::unknown;
    }
    if (!recovery) recovery = SituationHold{game_ms(), game_ms()};
    // A gap between passes that is too long restarts the second, as nobody knows how the value was
    // in between.
    extend(*recovery, game_ms(), pass_.sample_gap_ms);
    if (recovery->last_ms - recovery->since_ms < settles_after_ms) return Truth::unknown;
    memory_.vitals_latches.erase(latch);
    return Truth::no;
}

ConditionOutcome ConditionEvaluation::resource_call(const Json& condition) const {
    ConditionOutcome outcome{.is_level = proves_calls_};
    if (pass_.role == MatchRole::jungle) return outcome;
    // The reading and the kind of proof are chosen by the same flag and have to stay a pair.
    ResourceCallOutcome found = evaluate_resource_call_condition(
        condition, context_.reading(proves_calls_ ? "resourceCallState" : "resourceCall"),
        proves_calls_ ? ResourceProof::wanted : ResourceProof::none);
    outcome.truth = found.matches;
    if (found.matches != Truth::yes) return outcome;
    // The evidence is copied out before it is erased from the details, because the rest of the
    // details become facts for the text.
    outcome.resource_evidence = std::as_const(found.details)["_resourceEvidence"];
    found.details.erase("_resourceEvidence");
    // The cycle is part of the call's key, so the same call in another cycle gets a different key.
    // Without a cycle no key is set.
    if (const auto cycle = std::as_const(outcome.resource_evidence)["reading"]["cycle"].as_text())
        outcome.call = fmt::format("resource:{}:{}", condition["call"].to_text(), *cycle);
    outcome.facts = std::move(found.details);
    return outcome;
}

// Two kills that are traded within a second are no advantage, and neither is a glimpse of somebody.
Truth ConditionEvaluation::lasting(Truth now, const Json& sample_ms) {
    if (now == Truth::no) memory_.situation_holds.erase(key_);
    if (now != Truth::yes) return now;
    const auto at = sample_ms.as_i64();
    // Without a sample time nothing can be measured, so only a new rule, which needn't wait, may
    // take the yes.
    if (!at) return is_new_ ? now : Truth::unknown;
    SituationHold& hold = memory_.situation_holds.try_emplace(key_, SituationHold{*at, *at}).first->second;
    extend(hold, *at, pass_.sample_gap_ms);
    return is_new_ || hold.last_ms - hold.since_ms >= settles_after_ms ? Truth::yes : Truth::unknown;
}

// What had happened before the rule was first seen doesn't count.
ConditionOutcome ConditionEvaluation::event(const Json& condition) {
    const auto& latest = player_.latest_event;
    const auto cursor = memory_.value_memory.find(key_);
    const auto since = cursor == memory_.value_memory.end() ? std::nullopt : cursor->second.as_f64();
    // The cursor moves on whether or not an event matches, so no event is looked at again in a
    // later pass. The old position has to be read before this line overwrites it.
    if (latest) memory_.value_memory.insert_or_assign(key_, *latest);
    ConditionOutcome outcome{.truth = Truth::no};
    if (!since || !latest || *since >= *latest) return outcome;
    std::vector<const LivePlayer*> actors;
    for (const LivePlayer& player : pass_.match.players)
        if (is_subject(player, condition)) actors.push_back(&player);
    const LiveEvent* found = find_matching_event({*since, memory_.news_since}, pass_.match, condition, actors);
    if (!found) return outcome;
    outcome.truth = Truth::yes;
    outcome.facts = event_capture_params(*found, pass_.match);
    if (const auto objective = event_objective_key(*found)) outcome.facts.set("objective", *objective);
    outcome.event_key = event_key(*found);
    return outcome;
}

Truth ConditionEvaluation::interval(const Json& condition) {
    const double length = number_of(condition, "value");
    if (length <= 0) return Truth::no;
    // The clock may go back a little.
    const auto before = memory_.value_memory.find(key_);
    // The highest number reached is kept. With a length of 300, 600.2 gives 2; when the clock
    // slips back to 599.9 the number stays 2, and 600 isn't told a second time.
    const double seen = before == memory_.value_memory.end() ? 0 : before->second.as_f64().value_or(0);
    // The number is noted before lateness is tested, so a late one is used up. With a length of
    // 300, first seeing 2 at 605 gives yes, while first seeing it at 615 gives no, then and
    // afterwards.
    const bool is_new = note_number_rise(memory_, key_, std::max(seen, std::floor(player_.game_time / length)));
    return truth_of(is_new && std::fmod(player_.game_time, length) <= longest_late);
}

// Both stay as they are when the clock goes back a little.
Truth ConditionEvaluation::at_time(const Json& condition, std::size_t index) {
    if (remembered() == true) return Truth::yes;
    const double late = player_.game_time - number_of(condition, "value");
    // For a time of 600, a pass at 590 followed by one at 615 means that the player was away, and
    // a condition that stands alone stays false from then on. With a pass at 605 it would have
    // become true. A rule with nothing remembered isn't counted as away, so it holds even when the
    // time is long past.
    const bool was_away = late > longest_late && remembered() == false;
    // Beside other conditions the time still counts.
    const bool is_alone = is_single_ || !joins_all_ || is_clause_of_its_own(index);
    return remember(late >= 0 && !(was_away && is_alone));
}
Truth ConditionEvaluation::before_time(const Json& condition) {
    // Only the false is stored, and it is final: after 601, a clock that goes back to 599 doesn't
    // make a time of 600 lie ahead again.
    if (player_.game_time >= number_of(condition, "value")) return remember(false);
    return truth_of(remembered().value_or(true));
}

Truth ConditionEvaluation::opening_once() const {
    constexpr double opening_ends = 90;
    const auto fired = memory_.fire_counts.find(text_of(rule_["id"]));
    return truth_of(player_.game_time < opening_ends && (fired == memory_.fire_counts.end() || fired->second == 0));
}

// Once true, it takes a clear step back to become false: figures near the limit go up and down.
Truth ConditionEvaluation::team_diff(const Json& condition) {
    const auto difference = team_diff_value(condition, pass_.match, pass_.role);
    // Returns without touching the memory, so a gap in the figures doesn't lose the earlier answer
    // or its band.
    if (!difference) return Truth::unknown;
    const std::string_view metric = text_of(condition["metric"]), compare = text_of(condition["compare"]);
    const double unit = metric == "cs" ? 3 : metric == "level" ? 1 : 100;
    // The band applies only while the last answer was true. With a value of 1000, a unit of 100
    // and a scale of 1, the lead must reach 1000 to count and then holds down to 900. For "lte"
    // the band is added instead.
    const double band = remembered().value_or(false) ? unit * difference->scale : 0;
    const double value = number_of(condition, "value");
    const double limit = compare == "lte" ? value + band : value - band;
    // The floor of 1 matters for small limits: a level difference of 1 less a band of 1 would give
    // a limit of 0, and then even equal teams would pass.
    return remember(compare == "abs_gte" ? std::abs(difference->value) >= std::max(limit, 1.0)
                                         : compare_numbers(difference->value, limit, compare));
}

// The compiled logic is a list of bit masks, one bit for each condition. Index 2 has the mask 4,
// and only a clause equal to 4 consists of that condition alone. A rule without compiled logic
// gives false.
bool ConditionEvaluation::is_clause_of_its_own(std::size_t index) const {
    const auto logic = memory_.compiled_logic.find(text_of(rule_["id"]));
    return logic != memory_.compiled_logic.end() &&
           std::ranges::find(logic->second, 1u << index) != logic->second.end();
}

ConditionOutcome ConditionEvaluation::objective_spawn(const Json& condition, std::size_t index) {
    ConditionOutcome outcome{.is_level = joins_all_};
    const std::string_view objective = text_of(condition["objective"]);
    const auto spawn =
        objective == "scuttle" ? scuttle_first_spawn(pass_.match, pass_.evidence) : next_spawn(objective, context_);
    if (!spawn) return outcome;
    const auto previous = memory_.value_memory.find(key_);
    const bool is_first = previous == memory_.value_memory.end();
    const bool is_alone = is_single_ || is_clause_of_its_own(index);
    SpawnWindow window =
        objective_spawn_window(condition, *spawn, player_.game_time, is_first ? Json() : previous->second, is_alone);
    // Leaves before the state is stored, so an undecided window doesn't count as the first look at
    // this spawn.
    if (window.matches == Truth::unknown) return outcome;
    // Who joins a match, or comes back into it, isn't told to prepare for what is there in a moment. Who has just
    // written the reminder is.
    const bool was_there = memory_.news_since <= spawn->at - number_of(condition, "value") + longest_late;
    if (!was_there) window.matches = Truth::no;
    outcome.first_pass = is_first && is_single_ && window.matches == Truth::yes;
    const Json& state = window.state;
    // Beside other conditions the lead stays true from the moment it has begun until the spawn, so
    // that the others have time to come true. A condition on its own goes by the window's answer.
    const bool leads = joins_all_ && was_there && state["passed"].as_bool() == true && spawn->at > player_.game_time &&
                       spawn_lead_meets_min_value(condition, spawn->at, player_.game_time);
    if (leads || window.matches == Truth::yes) {
        outcome.facts.set("spawn_in", std::max(spawn->at - player_.game_time, 0.0));
        outcome.facts.set("objective", spawn->objective);
    }
    // The spawn time is in the key, so the next spawn of the same objective is a different one.
    if (leads) outcome.objective = fmt::format("{}:{}", spawn->objective, spawn->at);
    outcome.truth = leads ? Truth::yes : window.matches;
    outcome.alone = window.matches;
    // Comes last, because `state` refers to what is moved away here.
    memory_.value_memory.insert_or_assign(key_, std::move(window.state));
    return outcome;
}

// "self" on the other side is the lane's opponent.
bool ConditionEvaluation::is_subject(const LivePlayer& player, const Json& condition) const {
    const bool is_ally = pass_.match.is_ally(player);
    if (is_ally != (text_of(condition["team"]) == "my")) return false;
    const auto champion = condition["championKey"].as_text();
    if (champion && !player.is_champion(champion_key_from_alias(*champion))) return false;
    const std::string_view position = text_of(condition["position"]);
    if (position == "any") return true;
    // The player is recognised by address, so `me` has to refer to the entry in the match's list
    // and not to a copy.
    if (position == "self") return is_ally ? &player == &player_.me : is_opponent_of(player, pass_.role);
    return lane_label_of(player) == position;
}

// One player for whom it holds is enough.
ConditionOutcome ConditionEvaluation::of_players(const Json& condition, ConditionKind kind) {
    // A lone figure is watched for its step over the limit; beside others it is a state.
    ConditionOutcome outcome{.is_level =
                                 kind == ConditionKind::stat ? !is_single_ : kind == ConditionKind::item && is_single_};
    bool has_subject = false, has_unknown = false;
    for (const LivePlayer& player : pass_.match.players) {
        if (!is_subject(player, condition)) continue;
        has_subject = true;
        // The loop goes on after a yes, because of_player() also updates what is remembered of
        // each player. Stopping early would leave the others' flags out of date and make their
        // change look new later.
        const PlayerAnswer answer = of_player(condition, kind, player);
        has_unknown |= answer.truth == Truth::unknown;
        // The exchange lets only the first player with a yes through, so the outcome names him and
        // his item.
        if (answer.truth != Truth::yes || std::exchange(outcome.truth, Truth::yes) == Truth::yes) continue;
        outcome.player = &player;
        outcome.item = answer.item;
    }
    // A no needs at least one player who is meant and a clear answer for each of them.
    if (outcome.truth != Truth::yes && has_subject && !has_unknown) outcome.truth = Truth::no;
    return outcome;
}

ConditionEvaluation::PlayerAnswer ConditionEvaluation::of_player(const Json& condition, ConditionKind kind,
                                                                 const LivePlayer& player) {
    // Each player gets a memory of his own, by his place in the match.
    const std::string player_key = fmt::format("{}:{}", key_, player.place);
    if (kind == ConditionKind::stat) return {stat(condition, player, player_key)};
    if (kind == ConditionKind::respawn) return {respawn(player, player_key)};
    if (kind == ConditionKind::death) return {death(condition, player, player_key)};
    const ItemPurchase purchase = evaluate_item_condition(memory_, player_key, player, condition);
    return {purchase.found, purchase.item};
}

std::optional<double> ConditionEvaluation::figure_of(const LivePlayer& player, std::string_view metric,
                                                     std::string_view team) const {
    const auto number = [](const auto& count) {
        return count ? std::optional(static_cast<double>(*count)) : std::nullopt;
    };
    // Bound by position, so the names must follow the order of the members in the scores.
    const auto& [kills, deaths, assists, creeps, wards] = player.scores;
    // An enemy's level is withheld, which makes such a condition unknown.
    if (metric == "level") return team == "enemy" ? std::nullopt : number(player.level);
    if (metric == "gold") return pass_.match.own.gold;
    if (metric == "isDead") return number(player.dead);
    if (metric == "lane_return") return lane_return_seconds(player);
    if (metric == "kills") return number(kills);
    if (metric == "deaths") return number(deaths);
    if (metric == "assists") return number(assists);
    if (metric == "creepScore") return number(creeps);
    if (metric == "wardScore") return wards;
    if (metric != "kda" || !kills || !deaths || !assists) return {};
    // Deaths count as at least 1, to avoid dividing by zero: 5 kills, 0 deaths and 7 assists give
    // 12, and with 2 deaths they give 6.
    return static_cast<double>(*kills + *assists) / static_cast<double>(std::max<std::uint64_t>(*deaths, 1));
}

Truth ConditionEvaluation::stat(const Json& condition, const LivePlayer& player, const std::string& player_key) {
    const std::string_view metric = text_of(condition["metric"]);
    const auto value = figure_of(player, metric, text_of(condition["team"]));
    // Who lives isn't on his way back: his next death counts again.
    if (!value && metric == "lane_return" && is_single_ && player.dead == false)
        return truth_of(note_flag_rise(memory_, player_key, false));
    if (!value) return Truth::unknown;
    // For isDead the condition's own value and comparison are ignored; the flag has become 1 or 0.
    const bool passed = metric == "isDead"
                            ? *value >= 1
                            : compare_numbers(*value, number_of(condition, "value"), text_of(condition["compare"]));
    // Alone, the figure answers yes at the step over the limit; beside others it answers for as
    // long as it is over.
    return truth_of(is_single_ ? note_flag_rise(memory_, player_key, passed) : passed);
}

Truth ConditionEvaluation::death(const Json& condition, const LivePlayer& player, const std::string& player_key) {
    if (!player.dead) return Truth::unknown;
    // Noted before the roam is considered, so that the flag follows the player in either case. The
    // player's own death is never joined with a roam.
    const bool died = note_flag_rise(memory_, player_key, *player.dead);
    const auto roam = &player == &player_.me ? std::nullopt : roam_beside_death(rule_, condition);
    return roam ? death_with_roam(memory_, {text_of(rule_["id"]), player_key, *player.dead, died}, *roam, context_)
                : truth_of(died);
}

Truth ConditionEvaluation::respawn(const LivePlayer& player, const std::string& player_key) {
    if (!player.dead) return Truth::unknown;
    if (*player.dead) {
        // Lowering the flag while he is dead is what lets his return count as a rise.
        note_flag_rise(memory_, player_key, false);
        return Truth::no;
    }
    // A missing timer isn't equal to 0.0 either, so it also gives unknown, and the flag stays low
    // until the return is certain.
    if (player.respawns_in != 0.0) return Truth::unknown;
    return truth_of(note_flag_rise(memory_, player_key, true));
}

}
