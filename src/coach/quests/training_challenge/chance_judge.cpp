/*
 * Follows the chances that a status light opens during a match and works out which of them the
 * player took. On each tick, judge first settles the open chances by that tick's events or by
 * their age, then opens at most one new chance. ChanceJudge holds the list, the timing and the
 * JSON; its two subclasses decide which light opens a chance and which event takes it. Both count
 * and view are derived from the same list, so they fit together after any tick.
 */
#include <fmt/format.h>
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/quests/training_challenge/chance_reasons.hpp"
#include "coach/quests/training_challenge/judge.hpp"

// The jungler uses the chances that the coach has shown him. A chance begins and ends by the wall clock, as the light
// does; whether he took it is told by what happens in the game's own time.
namespace tarnivel::coach {

namespace {

// The earliest and latest times are in game seconds and limit when a chance may open, not when it
// may be settled: one opened at 840 still runs its full time. lasts_seconds is measured twice, in
// game time for the events and by the wall clock for the expiry, while the pause goes by the wall
// clock alone.
struct ChanceRule {
    std::string_view challenge_id, id;
    double earliest, latest = 840;
    double lasts_seconds;
    std::uint64_t pause_ms;  // after one, before the next at the same place
    std::string_view taken, missed, what;
};
constexpr ChanceRule gank_rule{.challenge_id = "gank_opportunity_control",
                               .id = "gank_opportunity",
                               .earliest = 0,
                               .lasts_seconds = 45,
                               .pause_ms = 25'000,
                               .taken = "已抓住",
                               .missed = "未抓住",
                               .what = "抓人机会"};
constexpr ChanceRule resource_rule{.challenge_id = "resource_timing_control",
                                   .id = "resource_timing",
                                   .earliest = 300,
                                   .lasts_seconds = 90,
                                   .pause_ms = 45'000,
                                   .taken = "已控到",
                                   .missed = "未控到",
                                   .what = "资源时机"};

// Keeps its start in both clocks: opened is compared with event times, opened_at_ms with the
// current wall time. While settled is empty the chance is open. A settled one is never opened
// again, so is_taken is then final.
struct Chance {
    std::string place;       // the lane, or the key of the objective
    std::string_view kind;   // "gank", "countergank", or the type of the objective
    std::string_view label;  // of its place
    ChanceReasons why;
    std::uint64_t opened_at_ms = 0;
    double opened = 0;
    std::optional<double> settled = {};
    bool is_taken = false;
};

class ChanceJudge : public ChallengeJudge {
public:
    ChanceJudge(const TrainingChallenge& challenge, const ChanceRule& rule) : challenge_(challenge), rule_(rule) {}

    // The tier is not used, as chances are counted in the same way for each of them. Settling goes
    // before opening, so a place whose chance ends on this tick already has its pause running when
    // a new chance is considered.
    void judge(const ChallengeTick& tick, const ChallengeTier&) override {
        for (Chance& chance : chances_) {
            if (chance.settled) continue;
            // The event is marked as used last, after its time and kind have fitted, so a failed
            // match doesn't use it up. An event already used can't take a second chance: if one
            // kill fits two open chances, the earlier in the list gets it. For a gank opened at
            // 600, events from 600 to 645 fit.
            chance.is_taken = std::ranges::any_of(tick.events, [&](const Json& event) {
                const double time = domain_event_time(event);
                return time >= chance.opened && time <= chance.opened + rule_.lasts_seconds && takes(event, chance) &&
                       used_events_.insert(std::string(text_of(event["domainDedupeKey"]))).second;
            });
            // Expiry is looked at after the events. A fitting event that arrives on the very tick
            // on which the wall clock runs out still counts as taken.
            if (!chance.is_taken && left_ms(chance, tick.now_ms) > 0) continue;
            chance.settled = tick.game_time;
            // Taken and missed chances alike start the pause for their place.
            settled_at_ms_[chance.place] = tick.now_ms;
        }
        const bool counts = tick.game_time >= rule_.earliest && tick.game_time <= rule_.latest;
        // Returning just here lets open chances be settled above even when the time for new ones
        // is over or the limit is reached. Open chances count towards the limit too.
        if (!counts || chances_.size() >= challenge_.attempt_limit) return;
        auto chance = advised(tick);
        if (!chance || !is_free(chance->place, tick.now_ms)) return;
        chance->opened_at_ms = tick.now_ms;
        chance->opened = tick.game_time;
        chances_.push_back(*std::move(chance));
    }

    // Attempts include chances that are still open: with one taken, one missed and one open, there
    // are 3 attempts and 1 success.
    ChallengeCount count() const override {
        return {.attempts = chances_.size(),
                .successes = static_cast<std::uint64_t>(std::ranges::count(chances_, true, &Chance::is_taken))};
    }

    Json view(std::uint64_t now_ms) const override {
        Json records = Json::array(), open = Json::array();
        for (std::size_t i = 0; i < chances_.size(); ++i) {
            // Chances are only ever appended, so the number in an id stays the same from tick to
            // tick. The first gank is gank_opportunity_1, both in the records and in the active
            // sessions.
            const std::string id = fmt::format("{}_{}", rule_.id, i + 1);
            records.push(record(id, chances_[i]));
            if (!chances_[i].settled) open.push(session(id, chances_[i], now_ms));
        }
        Json view = challenge_match_view(challenge_, count(), std::move(records));
        set_both(view, "activeSessions", "active_sessions", std::move(open));
        return view;
    }

protected:
    // Whether the event is what the player was to do
    virtual bool takes(const Json& event, const Chance& chance) const = 0;
    virtual std::optional<Chance> advised(const ChallengeTick& tick) const = 0;
    virtual void describe(Json& record, const Chance& chance) const = 0;
    virtual std::string_view lane_of(const Chance& chance) const = 0;
    virtual std::string_view kind_of(const Chance& chance) const = 0;

private:
    // The time passed is capped before the subtraction, because an unsigned result below zero
    // would wrap to a huge rest. Of 45000 ms, 10000 passed leave 35000, and 50000 passed leave 0.
    std::uint64_t left_ms(const Chance& chance, std::uint64_t now_ms) const {
        const auto lasts_ms = static_cast<std::uint64_t>(rule_.lasts_seconds * 1000);
        return lasts_ms - std::min(lasts_ms, ms_since(chance.opened_at_ms, now_ms));
    }

    // A light can stay on for many ticks. Without the first condition each of them would open
    // another chance at the same place; without the pause, the next would open right after the
    // last was settled. A gank lane settled at 100000 ms is still blocked at 120000, as 20000 of
    // the 25000 ms have passed. Other places are not affected.
    bool is_free(std::string_view place, std::uint64_t now_ms) const {
        const auto settled = settled_at_ms_.find(place);
        return std::ranges::none_of(chances_,
                                    [&](const Chance& each) { return !each.settled && each.place == place; }) &&
               (settled == settled_at_ms_.end() || has_passed(settled->second, now_ms, rule_.pause_ms));
    }

    // Being taken is tested before being settled, since a taken chance is settled as well and
    // would otherwise be reported as missed. One that is neither is still being observed, and its
    // settled time stays empty.
    Json record(const std::string& id, const Chance& chance) const {
        const std::string_view label = chance.is_taken ? rule_.taken : chance.settled ? rule_.missed : "观察中";
        const std::string_view what = chance.kind == "countergank" ? "反蹲机会" : rule_.what;
        Json json = attempt_record_json(
            {.id = id,
             .lane = lane_of(chance),
             .lane_label = chance.label,
             .kind = kind_of(chance),
             .result = chance.is_taken  ? "success"
                       : chance.settled ? "missed"
                                        : "observing",
             .result_label = label,
             .opened = to_tenths(chance.opened),
             .settled = chance.settled ? std::optional(to_tenths(*chance.settled)) : std::nullopt,
             .summary = fmt::format("{} {}{} · {}", format_game_clock(chance.opened), chance.label, what, label),
             .reason = chance.why.summary,
             .evidence = chance.why.reasons});
        describe(json, chance);
        return json;
    }

    // Made for open chances alone. The rest is given in seconds with one decimal, so 12340 ms are
    // shown as 12.3.
    Json session(const std::string& id, const Chance& chance, std::uint64_t now_ms) const {
        Json json = Json::object({{"id", id}, {"lane", lane_of(chance)}, {"kind", kind_of(chance)}});
        set_both(json, "expiresInSec", "expires_in_sec",
                 to_tenths(static_cast<double>(left_ms(chance, now_ms)) / 1000));
        describe(json, chance);
        return json;
    }

    // Both are references, so the challenge and the rule must outlive the judge. The rules are
    // constants of the program; the challenge is the caller's to keep.
    const TrainingChallenge& challenge_;
    const ChanceRule& rule_;
    std::vector<Chance> chances_;
    std::map<std::string, std::uint64_t, std::less<>> settled_at_ms_;  // by place
    std::set<std::string> used_events_;                                // each settles one chance
};

class GankJudge : public ChanceJudge {
public:
    explicit GankJudge(const TrainingChallenge& challenge) : ChanceJudge(challenge, gank_rule) {}

private:
    // A kill with the player's part in it has to be in the lane of the chance. For a countergank,
    // a kill of the enemy with the role JUNGLE counts in any lane.
    bool takes(const Json& event, const Chance& chance) const override {
        return is_kill_with_player(event) &&
               (event["lane"] == chance.place ||
                (chance.kind == "countergank" && event["evidence"]["targetRole"] == "JUNGLE"));
    }

    // Opens nothing unless the light says "go", names a lane and advises one of the two gank
    // actions. The lane becomes the place, so two lanes can have open chances at the same time.
    std::optional<Chance> advised(const ChallengeTick& tick) const override {
        const StatusLightEntry* light = tick.gank_light;
        if (!light || light->tone != "go" || light->lane.empty() ||
            !one_of(light->action, {"gank_commit", "countergank"}))
            return {};
        const bool is_counter_gank = light->action == "countergank";
        return Chance{.place = std::string(light->lane),
                      .kind = is_counter_gank ? "countergank" : "gank",
                      .label = lane_label_zh(light->lane),
                      .why = gank_chance_reasons(light->bubble()["evidence"], light->lane, is_counter_gank)};
    }

    // Nothing to add: the lane and the kind are already in the record and the session.
    void describe(Json&, const Chance&) const override {}
    std::string_view lane_of(const Chance& chance) const override { return chance.place; }
    std::string_view kind_of(const Chance& chance) const override { return chance.kind; }
};

class ResourceJudge : public ChanceJudge {
public:
    explicit ResourceJudge(const TrainingChallenge& challenge) : ChanceJudge(challenge, resource_rule) {}

private:
    // The objective must have gone to the player's side; a missing flag doesn't count as that. The
    // types must agree, unless either of them is the general neutral_objective, which fits with
    // any type.
    bool takes(const Json& event, const Chance& chance) const override {
        const std::string_view type = event_objective_type(event);
        return domain_event_type(event) == "objective_taken" && event["evidence"]["allyObjective"].as_bool() == true &&
               (type == chance.kind || type == "neutral_objective" || chance.kind == "neutral_objective");
    }

    // The key of the objective is the place of the chance, so the pause applies to that objective
    // and not to resources as a whole.
    std::optional<Chance> advised(const ChallengeTick& tick) const override {
        const StatusLightEntry* light = tick.resource_light;
        if (!light || light->tone != "go" || light->action != "objective_commit") return {};
        const Json& evidence = light->bubble()["evidence"];
        const std::string key = objective_key(evidence);
        const std::string_view type = objective_type_of_key(key);
        return Chance{.place = key,
                      .kind = type,
                      .label = objective_label_zh(type),
                      .why = resource_chance_reasons(evidence, key)};
    }

    // The first key that isn't empty wins: the window's, then the evidence's own, then the
    // decision's. Without one, the fallback gives such chances a common place, so just one of them
    // can be open at a time.
    static std::string objective_key(const Json& evidence) {
        const Json &window = first_present_key(evidence, {"objectiveWindow", "objective_window"}),
                   &decision = first_present_key(evidence, {"resourceDecision", "resource_decision"});
        for (const std::string_view key :
             {trim(text_of(window["key"])), first_nonempty_text(evidence, {"objectiveKey", "objective_key"}),
              first_nonempty_text(decision, {"objectiveKey", "objective_key"})})
            if (!key.empty()) return std::string(key);
        return "resource_unknown";
    }

    // The lane and the kind are both plain "resource" here, so the objective itself is told by
    // these extra fields.
    void describe(Json& json, const Chance& chance) const override {
        set_both(json, "objectiveKey", "objective_key", chance.place);
        set_both(json, "objectiveType", "objective_type", chance.kind);
        set_both(json, "objectiveLabel", "objective_label", chance.label);
    }
    std::string_view lane_of(const Chance&) const override { return "resource"; }
    std::string_view kind_of(const Chance&) const override { return "resource"; }
};

}

// Any kind other than "gank" gets the resource judge, so a new kind of chance needs its own branch
// before that line.
std::unique_ptr<ChallengeJudge> make_chance_judge(const TrainingChallenge& challenge) {
    if (challenge.kind == "gank") return std::make_unique<GankJudge>(challenge);
    return std::make_unique<ResourceJudge>(challenge);
}

}
