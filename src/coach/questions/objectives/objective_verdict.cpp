/*
 * Judges whether to fight for one great monster. It finds the timer asked for, may swap it for a
 * monster on the map's other half, and gathers arrivals, lane waves, the enemy jungler's half and
 * fight odds into an ObjectiveQuestion, which answer_objective_question turns into an answer. That
 * answer is then reworded for locales other than en-US, marked with the choice made, and given the
 * unknowns behind odds and arrivals. The work is done by an ObjectiveFight built for a single
 * call, whose members hold what its methods share.
 */
#include "coach/questions/objectives/objective_verdict.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/objectives/objective_answer.hpp"
#include "coach/questions/objectives/spoken_chinese.hpp"
#include "coach/questions/question_scene.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view kind = "objective_fight";

bool is_lower(std::string_view objective) { return one_of(objective, {"dragon", "elder"}); }

LiveAnswer without_facts(std::string_view code, std::string_view text, const char* unknown, std::string_view locale) {
    return cannot_judge(kind, code, std::string(native_text(locale, text)), {unknown}, locale);
}

// Holds references to the context and the match and a view of the locale, so it mustn't outlive
// the call that made it.
class ObjectiveFight {
public:
    ObjectiveFight(const CoachLiveContext& context, std::string_view objective, std::string_view locale,
                   std::uint64_t now_ms)
        : context_(context),
          locale_(locale),
          match_(context.match()),
          scene_(context),
          places_(
              whereabouts_of({match_, context.map_position_evidence, context.sightings, context.game_time, now_ms})),
          timers_(objective_timers(match_, context.game_time)),
          asked_(timers_.find(objective, context.game_time)) {}

    // The early returns go from the least knowledge to the most: no timer fits, the dragon's type
    // is unclear, nobody is on the roster. The dragon check uses the timer found and not the word
    // asked, as "next" may turn out to be a dragon.
    LiveAnswer answer() const {
        if (!asked_) return unsupported_question_answer(locale_);
        if (timers_.is_dragon_uncertain && is_lower(asked_->objective))
            return without_facts("live_question.objective.dragon_type_unknown", "objective.dragon_type",
                                 "dragon_type_unknown", locale_);
        const ObjectiveTimer& timer = better_half();
        const ObjectiveQuestion question = question_about(timer);
        if (question.arrival.rows.empty())
            return without_facts("live_question.objective.roster_missing", "objective.no_roster",
                                 "official_roster_unavailable", locale_);
        LiveAnswer answer = answer_objective_question(question);
        // Has to run before add_choice: this one rewrites conclusion and spoken, the other puts
        // its sentence in front of the situation.
        if (locale_ != "en-US") speak_short_chinese(answer, question);
        add_choice(answer, timer);
        // Replaces what the answer held as unknowns; the odds' reasons come first, then those of
        // the arrivals.
        answer.unknowns = question.odds.reasons;
        answer.unknowns.insert(answer.unknowns.end(), question.arrival.unknowns.begin(),
                               question.arrival.unknowns.end());
        answer.unknowns.emplace_back("objective_attack_observation_unavailable");
        return answer;
    }

private:
    double eta_of(const ObjectiveTimer& timer) const { return timer.spawns_at - context_.game_time; }
    bool is_there(const ObjectiveTimer& timer) const { return !timer.is_gone && eta_of(timer) <= 0; }
    bool is_pushed(std::string_view lane) const { return scene_.wave(lane).push == "ally"; }

    // Dragon and grubs may both be there: then the half counts where the own lanes push.
    const ObjectiveTimer& better_half() const {
        // Swaps dragon for grubs or the reverse, if both are there now, mid pushes, the other
        // half's lane pushes and the own half's doesn't. Asked for dragon with mid and top pushing
        // but not bot, it gives grubs; if bot pushes as well, dragon stays. An unclear dragon type
        // forbids the swap, since answer() has checked that for the asked monster alone.
        const bool is_dragon = asked_->objective == "dragon";
        if ((!is_dragon && asked_->objective != "grubs") || !is_there(*asked_) || !is_pushed("mid")) return *asked_;
        const ObjectiveTimer* other = timers_.find(is_dragon ? "grubs" : "dragon", context_.game_time);
        const std::string_view own_lane = is_dragon ? "bot" : "top", other_lane = is_dragon ? "top" : "bot";
        const bool is_better =
            other && is_there(*other) && !timers_.is_dragon_uncertain && !is_pushed(own_lane) && is_pushed(other_lane);
        return is_better ? *other : *asked_;
    }

    // A lane that pushes to a turret which the Herald could ram, as far as the waves are seen
    bool has_herald_target() const {
        // Without turret data a pushing lane counts as a target.
        for (const auto& [lane, name] : {std::pair("top", "TOP"), {"mid", "MID"}})
            if (is_pushed(lane) &&
                (!scene_.turrets() || scene_.turrets()->contains({scene_.enemy_team(), name, "outer"})))
                return true;
        // No pushing lane fits, but a wave that isn't seen might, so false needs both waves to be
        // available.
        return !scene_.wave("top").is_available || !scene_.wave("mid").is_available;
    }

    // Compares waits cut off at 0, so monsters already there tie and the first in the list wins.
    // The time returned isn't cut off: one that appeared 15 seconds ago gives -15.
    std::optional<std::pair<std::string_view, double>> next_elsewhere(const ObjectiveTimer& chosen) const {
        const ObjectiveTimer* next = nullptr;
        const auto wait = [&](const ObjectiveTimer& timer) { return std::max(eta_of(timer), 0.0); };
        for (const ObjectiveTimer& timer : timers_.timers)
            if (!timer.is_gone && is_lower(timer.objective) != is_lower(chosen.objective) &&
                (!next || wait(timer) < wait(*next)))
                next = &timer;
        return next ? std::optional(std::pair(next->objective, eta_of(*next))) : std::nullopt;
    }

    // Of the own team those who surely come; without the map everybody else who lives may.
    std::vector<std::size_t> fighting_allies(const ArrivalModel& arrival) const {
        std::vector<std::size_t> allies;
        for (const ArrivalRow& row : arrival.rows) {
            const bool comes = is_listed(arrival.allies, row) || (arrival.is_scoreboard_only && !row.is_dead);
            if (row.is_ally && comes) allies.push_back(row.index);
        }
        return allies;
    }

    // Reads the arrivals and both lane flags of the question, so these must be set before. The
    // difference of the two flags gives a lane priority of 1, 0 or -1.
    FightOdds odds_for(const ObjectiveQuestion& question, bool has_jungle_edge) const {
        const std::vector<std::size_t> allies = fighting_allies(question.arrival);
        return assess_fight_odds({.match = match_,
                                  .game_time = context_.game_time,
                                  .power_window = context_.lane_meta["teamPowerContext"],
                                  .has_jungle_edge = has_jungle_edge,
                                  .lane_priority = question.lanes_are_pushed - question.lanes_are_pinned},
                                 {allies, question.arrival.possible_enemies});
    }

    // Fills the question in two steps: first what can be read off directly, then the two "first"
    // flags and the odds, which are worked out from fields set in the first step.
    ObjectiveQuestion question_about(const ObjectiveTimer& timer) const {
        constexpr double time_for_a_lead = 20;
        using enum LaneWaveReading::At;
        // Negative once the monster has appeared. The question then gets no eta, while the
        // arrivals are reckoned from 0, that is from now.
        const double eta = eta_of(timer);
        const LaneWaveReading &mid = scene_.wave("mid"), &side = scene_.wave(is_lower(timer.objective) ? "bot" : "top");
        // When the jungler's half is neither "upper" nor "lower", both flags about where he is
        // stay false.
        const std::string_view half = is_lower(timer.objective) ? "lower" : "upper",
                               jungler = scene_.enemy_jungler_half();
        ObjectiveQuestion question{
            .objective = timer.objective,
            .locale = locale_,
            .eta = eta > 0 ? std::optional(eta) : std::nullopt,
            .leaves_at = timer.available_until,
            .is_gone = timer.is_gone,
            .game_time = context_.game_time,
            .arrival = objective_arrivals(places_, timer.objective, std::max(eta, 0.0), Arrivals::careful),
            .odds = {},
            .gold = match_.own.gold,
            .own_dragons = timers_.own_dragons,
            .enemy_dragons = timers_.enemy_dragons,
            .elsewhere = next_elsewhere(timer),
            .jungler_is_here = jungler == half,
            .jungler_is_elsewhere = one_of(jungler, {"upper", "lower"}) && jungler != half,
            .lanes_are_pinned = mid.at == ally_turret && side.at == ally_turret,
            .lanes_are_pushed = mid.push == "ally" && side.push == "ally",
            .has_herald_target = timer.objective != "herald" || has_herald_target()};
        // A dead enemy jungler gives the edge as well as one seen on the other half.
        const bool has_jungle_edge = scene_.is_enemy_jungler_dead() || question.jungler_is_elsewhere;
        const ArrivalRow* own_jungler = question.own_jungler();
        // A row that isn't marked dead may merely lack the information, so an unknown state
        // doesn't count as alive.
        const bool own_jungler_lives =
            own_jungler && !own_jungler->is_dead &&
            std::ranges::find(own_jungler->unknowns, "alive_state_unavailable") == own_jungler->unknowns.end();
        // Ganking first needs 20 seconds or more, an enemy wave pushing in the side lane, the
        // jungle edge and a living jungler of one's own.
        question.may_gank_first =
            eta >= time_for_a_lead && side.is_available && side.push == "enemy" && has_jungle_edge && own_jungler_lives;
        // Pushing first makes sense between the extremes: not when both lanes are pinned at the
        // own turrets, and not when both push already.
        question.may_push_first = eta >= time_for_a_lead && mid.is_available && side.is_available &&
                                  !question.lanes_are_pinned && !question.lanes_are_pushed;
        question.odds = odds_for(question, has_jungle_edge);
        return question;
    }

    // Notes the monster asked for in any case, the recommended one just after a swap. The swap is
    // recognised by address, so better_half has to return the very timer that asked_ points to
    // when it keeps the choice.
    void add_choice(LiveAnswer& answer, const ObjectiveTimer& chosen) const {
        answer.evidence.set("askedObjective", asked_->objective);
        if (&chosen == asked_) return;
        answer.evidence.set("recommendedObjective", chosen.objective);
        const std::string_view gap = locale_ == "en-US" ? " " : "";
        answer.situation = fmt::format("{}{}{}", native_text(locale_, "objective.other_side"), gap, answer.situation);
    }

    const CoachLiveContext& context_;
    const std::string_view locale_;
    const LiveMatch& match_;
    const QuestionScene scene_;
    const Whereabouts places_;
    const ObjectiveTimerSet timers_;
    // Null when no timer fits. It is found through timers_, which must stay declared above it,
    // because members are built in the order of their declaration.
    const ObjectiveTimer* const asked_;
};

}

LiveAnswer answer_objective_fight(const CoachLiveContext& context, std::string_view objective, std::string_view locale,
                                  std::uint64_t now_ms) {
    return ObjectiveFight(context, objective, locale, now_ms).answer();
}

}
