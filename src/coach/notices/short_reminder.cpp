/*
 * Picks at most one short reminder per tick, either to prepare for a great monster or to go
 * shopping, and withdraws the one on display once it no longer matches. run_short_reminders builds
 * a pass over the shared state, which clears the decision and makes it anew from the tick. The
 * displayed reminder is then checked against that decision by identity, and against its own end
 * times. Advice that speaks of an objective marks its window as consumed, so that later ticks
 * don't raise it again.
 */
#include "coach/notices/short_reminder.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/roles.hpp"
#include "coach/facts/recall_opportunity.hpp"

namespace tarnivel::coach {

namespace {

constexpr double told_before = 45;  // seconds of the game until an objective's spawn

struct Reminder {
    std::string id, kind, task_id;
    double lasts = 0;  // seconds
    Json facts, evidence;
};

class ShortReminderPass {
public:
    ShortReminderPass(ShortReminderState& state, const TickView& tick, std::string_view plan_id,
                      const Json& objective_task)
        : state_(state),
          tick_(tick),
          plan_id_(plan_id),
          objective_task_(objective_task),
          match_(tick.match),
          game_time_(tick.match.game_time) {}

    bool run() {
        const bool was_replaced = begin();
        // The supply reason is taken before the decision is made, so that its episodes are counted
        // even while an objective wins. A tick that can't be judged leaves the decision null,
        // which also withdraws what is on display.
        const Json supply = can_be_judged() ? supply_reason() : Json();
        state_.decision = {};
        if (can_be_judged()) decide(supply);
        if (state_.displayed.is_null()) return was_replaced;
        if (short_reminder_still_current(state_, state_.displayed, game_time_.value_or(0), tick_.now_ms)) return false;
        state_.displayed = {};
        return true;
    }

private:
    // Another match or role begins anew; true when that ends what was on display.
    bool begin() {
        // The plan isn't part of the key: a new plan keeps the consumed windows, the served ids
        // and the episode count, while a new match or role clears them.
        std::string key = fmt::format("{}:{}", tick_.game_key, tick_.role);
        bool was_shown = false;
        if (state_.key != key) {
            was_shown = !state_.displayed.is_null();
            state_ = {.key = std::move(key)};
        }
        state_.plan_id = plan_id_;
        return was_shown;
    }

    bool is_on_the_rift() const { return match_.mode == GameMode::classic || match_.map == GameMap::rift; }
    bool is_dead() const { return match_.me() && match_.me()->dead == true; }
    bool can_be_judged() {
        // Death ends the supply time, so a reason that holds after the respawn counts as a new
        // episode with a new id. The other obstacles leave the flag alone.
        if (is_dead()) state_.is_supply_time = false;
        return is_on_the_rift() && !is_dead() && !tick_.game_key.empty() && game_time_ &&
               tick_.role != MatchRole::unknown;
    }

    Json supply_reason() {
        Json reason = evaluate_recall_opportunity(tick_.role, tick_.match);
        const bool is_time = !reason.is_null();
        // Counts the change from no reason to a reason, not the ticks: a reason that is there,
        // there, gone and there again makes two episodes. It needs the old flag, which the next
        // line overwrites.
        state_.supply_episodes += is_time && !state_.is_supply_time;
        state_.is_supply_time = is_time;
        return reason;
    }

    void decide(const Json& supply) {
        constexpr double supply_lasts = 30;
        const bool shows_supply = state_.displayed["kind"].as_text() == "supply_planning";
        // An objective goes first, unless the supply reminder is already on display and its reason
        // still holds; that one isn't interrupted.
        if (!state_.plan_id.empty() && (!shows_supply || supply.is_null()) && prepare_for_objective()) return;
        if (supply.is_null()) return;
        take({.id = fmt::format("{}:supply:{}:{}", state_.key, state_.supply_episodes, text_of(supply["cause"])),
              .kind = "supply_planning",
              .lasts = supply_lasts,
              .facts = supply,
              .evidence = Json::array({"liveclient:active_player_supply"})});
    }

    bool prepare_for_objective() {
        const auto window =
            objective_task_.is_null() ? std::nullopt : next_objective_window(*game_time_, monster_kills(tick_.match));
        if (!window || state_.consumed_windows.contains(*window)) return false;
        const std::size_t colon = window->find(':');
        const double spawn = parse_f64(std::string_view(*window).substr(colon + 1)).value_or(0);
        // With the window dragon:300 at 270 seconds, the reminder lasts min(30, 45) = 30. The
        // window holds whole seconds, so a spawn at 300.4 reads as 300 and leaves -0.2 at 300.2,
        // which the next check turns away.
        const double lasts = std::min(spawn - *game_time_, told_before);
        if (lasts <= 0) return false;
        take({.id = fmt::format("{}:{}:resource:{}", state_.key, state_.plan_id, *window),
              .kind = "resource_preparation",
              .task_id = std::string(json_first_string(objective_task_, {"boundTaskId", "taskId"})),
              .lasts = lasts,
              .facts = Json::object({{"objective", window->substr(0, colon)},
                                     {"spawnAtGameTime", spawn},
                                     {"resourceMode", text_of(objective_task_["resourceMode"])},
                                     {"windowKey", *window}}),
              .evidence = Json::array({"liveclient:objective_kills", "liveclient:game_time"})});
        return true;
    }

    void take(Reminder reminder) {
        const auto lasts_ms = static_cast<std::uint64_t>(rounded_i64(reminder.lasts * 1000));
        // Must be worked out before kind is moved into the decision. A supply reminder gets an
        // empty planId, so a change of plan doesn't make it outdated.
        const bool is_of_plan = reminder.kind == "resource_preparation";
        state_.decision = Json::object({{"schemaVersion", "short_reminder_decision_v1"},
                                        {"reminderId", std::move(reminder.id)},
                                        {"kind", std::move(reminder.kind)},
                                        {"gameId", tick_.game_key},
                                        {"role", match_role_label(tick_.role)},
                                        {"planId", is_of_plan ? state_.plan_id : ""},
                                        {"taskId", std::move(reminder.task_id)},
                                        {"observedAtGameTime", *game_time_},
                                        {"expiresAtGameTime", *game_time_ + reminder.lasts},
                                        {"observedAtMs", tick_.now_ms},
                                        {"expiresAtMs", tick_.now_ms + lasts_ms},
                                        {"facts", std::move(reminder.facts)},
                                        {"evidenceRefs", std::move(reminder.evidence)}});
    }

    ShortReminderState& state_;
    const TickView& tick_;
    std::string_view plan_id_;
    const Json& objective_task_;
    const LiveMatch& match_;
    const std::optional<double> game_time_;
};

}

// The decision in force is rebuilt with later times on each run, so the ends are read from the
// decision passed in; otherwise a shown reminder would keep being prolonged. A missing end on
// either clock counts as over.
bool short_reminder_still_current(const ShortReminderState& state, const Json& decision, double game_time,
                                  std::uint64_t now_ms) {
    const Json& current = state.decision;
    if (current.is_null() || decision["schemaVersion"].as_text() != "short_reminder_decision_v1") return false;
    const bool is_same = std::ranges::all_of(
        std::initializer_list<std::string_view>{"reminderId", "gameId", "kind", "role", "planId", "taskId"},
        [&](std::string_view key) { return decision[key] == current[key]; });
    return is_same && decision["facts"]["resourceMode"] == current["facts"]["resourceMode"] &&
           decision["expiresAtGameTime"].as_f64().value_or(game_time) > game_time &&
           now_ms < decision["expiresAtMs"].as_u64().value_or(0);
}

std::optional<std::string> next_objective_window(double game_time, const MonsterKills& kills) {
    if (!std::isfinite(game_time) || game_time < 0) return {};
    struct Spawn {
        std::string_view objective;
        double at;
        bool is_over = false;
    };
    // The order here decides, not the spawn time: the first that fits is returned. Both ends
    // count, so a dragon due at 300 is found from 255 up to 300.
    const Spawn spawns[] = {{"baron", kills.next_baron()},
                            {"herald", great_monsters::herald.appears, kills.heralds > 0},
                            {"voidgrubs", great_monsters::grubs.appears, kills.are_grubs_gone()},
                            {"dragon", kills.next_dragon()}};
    for (const Spawn& spawn : spawns)
        if (!spawn.is_over && spawn.at >= game_time && spawn.at - game_time <= told_before)
            return fmt::format("{}:{:.0f}", spawn.objective, spawn.at);
    return {};
}

std::optional<std::string> withdraw_short_reminder_for_advice(ShortReminderState& state,
                                                              std::string_view voice_opportunity_key) {
    std::optional<std::string> withdrawn;
    const auto parts = split(voice_opportunity_key, ':');
    const std::size_t count = parts.size();
    // The objective and its time are the last two parts of the key. One ending in dragon:300
    // consumes that window, whether or not a reminder was in force for it.
    if (count >= 2 && one_of(parts[count - 2], {"baron", "voidgrubs", "dragon", "herald"})) {
        std::string window = fmt::format("{}:{}", parts[count - 2], parts[count - 1]);
        if (state.decision["kind"].as_text() == "resource_preparation" &&
            state.decision["facts"]["windowKey"].as_text() == window) {
            withdrawn = short_reminder_id(state);
            state.decision = {};
        }
        state.consumed_windows.insert(std::move(window));
    }
    // This applies to advice on other subjects too. The id returned belongs to the decision in
    // force, not to what was displayed.
    if (state.displayed["kind"].as_text() == "resource_preparation") state.displayed = {};
    return withdrawn;
}

std::optional<double> observed_game_time_of(const ShortReminderState& state) {
    return state.decision["observedAtGameTime"].as_f64();
}

bool run_short_reminders(ShortReminderState& state, const TickView& tick, std::string_view plan_id,
                         const Json& objective_task) {
    return ShortReminderPass(state, tick, plan_id, objective_task).run();
}

// The result refers to the state's own decision or to a static null, so it must be used or copied
// before the next run changes the decision.
const Json& pending_reminder_decision(const ShortReminderState& state) {
    static const Json none;
    constexpr double shortest = 10;  // seconds of the game
    const Json& decision = state.decision;
    const auto observed = decision["observedAtGameTime"].as_f64(), expires = decision["expiresAtGameTime"].as_f64();
    // Observed at 270 and ending at 300 passes; observed at 291, only 9 seconds are left and
    // nothing is offered.
    const bool holds = observed && expires && *expires - *observed >= shortest;
    return holds && !state.served.contains(json_first_string(decision, {"reminderId"})) ? decision : none;
}

// Leaves out the times, which move with each run, so that two results differ just when the
// reminder, its task or its resource mode does.
Json short_reminder_task_facts(const ShortReminderState& state) {
    const Json& decision = state.decision;
    if (decision.is_null()) return {};
    return Json::array({decision["reminderId"], decision["taskId"], decision["facts"]["resourceMode"]});
}

std::string short_reminder_id(const ShortReminderState& state) {
    return std::string(json_first_string(state.decision, {"reminderId"}));
}

// Reads what is displayed, not the decision in force, which may already be another.
std::optional<std::pair<std::string, std::uint64_t>> short_reminder_receipt(const ShortReminderState& state) {
    const auto observed = state.displayed["observedAtMs"].as_u64();
    std::string id(json_first_string(state.displayed, {"reminderId"}));
    if (!observed || id.empty()) return {};
    return std::pair(std::move(id), *observed);
}

}
