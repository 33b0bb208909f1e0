/*
 * Picks the one thing the player should do now. NextStep::answer goes down a ladder of situations,
 * from death and a fight at hand over recall and great monsters to farming, and the first that
 * fits wins, so the order of its checks is the order of priority. The answers for the abyss and
 * for grouping rest on the expected fight of all instead. Text keys are put together from the step
 * or the place to play, so a new value of either needs texts under the matching keys.
 */
#include "coach/questions/next_step.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "base/game/laning.hpp"
#include "coach/facts/battlefield.hpp"
#include "coach/facts/company.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/fights/group_fight.hpp"
#include "coach/questions/ganks/best_gank.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/questions/own_answers.hpp"
#include "coach/questions/pushes/push_verdict.hpp"
#include "coach/questions/pushes/recall_answer.hpp"

namespace tarnivel::coach {

namespace {

// Reads match.me() unchecked; both callers first make sure that the player is known to be dead. An
// unknown respawn time is worded as 0 seconds.
LiveAnswer shop_while_dead(const LiveMatch& match, std::string_view locale) {
    const double left = match.me()->respawns_in.value_or(0);
    return plain_answer("team_plan", "wait_respawn",
                        native_text(locale, "next.dead", fmt::arg("time", timing_phrase(left, locale))), locale);
}

// Where he belongs while nothing else calls him
std::string_view place_to_play(const CoachLiveContext& context) {
    // The role is asked first, so a jungler belongs in the jungle even after laning ends. The word
    // returned is the last part of a key, as in "next.home.lane" or "next.then.lane".
    if (context.lcu_cycle.role == MatchRole::jungle) return "jungle";
    return context.game_time < laning_ends ? "lane" : "team";
}

LiveAnswer answer_by_fight_of_all(const CoachLiveContext& context, std::string_view key, std::string_view locale) {
    const ExpectedFight fight = fight_of_all(context, locale);
    // Even is asked before won, so a close fight isn't announced as a win. The step serves both as
    // the stance and as the end of the key: "next.group" with "wait" reads "next.group.wait".
    const std::string_view step = fight.is_even() ? "even" : fight.is_won() ? "fight" : "wait";
    return plain_answer("team_plan", step,
                        native_text(locale, fmt::format("{}.{}", key, step), fmt::arg("why", fight.why)), locale);
}

class NextStep {
public:
    NextStep(const CoachLiveContext& context, const Json& facts, const Json& purchase, std::string_view locale,
             std::uint64_t now_ms)
        : context_(context),
          match_(context.match()),
          facts_(facts),
          purchase_(purchase),
          locale_(locale),
          now_ms_(now_ms),
          is_jungler_(context.lcu_cycle.role == MatchRole::jungle) {}

    LiveAnswer answer() const {
        // Only a definite death counts; an unknown state goes on as if alive.
        if (match_.own_dead() == true)
            return answer_with_second(shop_while_dead(match_, locale_), todo_after_respawn(context_, locale_));
        // A fight at hand comes before all plans, since shopping or a monster can't be thought of
        // until it is settled.
        if (auto here = answer_fight_here(context_, locale_)) return *std::move(here);
        // Worked out before the check for home because it overrides it: at home with a monster due
        // in 60 seconds, the answer is the monster and not the usual way back to lane or team.
        const bool comes_soon = does_monster_come_soon();
        const bool is_at_home = answer_at_home(context_, locale_).has_value();
        if (is_at_home && !comes_soon) return say("home", fmt::format("next.home.{}", place_to_play(context_)));
        // Recall is asked only away from home, and its answer is used only if it really says to
        // recall; other stances are dropped and the ladder goes on.
        if (!is_at_home)
            if (LiveAnswer recall = answer_recall(context_, purchase_, locale_, now_ms_); recall.stance == "recall")
                return recall;
        if (comes_soon) return go_for_monster();
        // A won fight alone isn't enough to siege; the player must also have his team around him.
        if (const ExpectedFight fight = fight_of_all(context_, locale_); is_with_team() && fight.is_won())
            return say("push", "next.siege", fmt::arg("why", fight.why));
        return is_jungler_ ? roam_the_jungle() : stay_in_lane();
    }

private:
    template <class... Parts>
    LiveAnswer say(std::string_view stance, std::string_view key, const Parts&... parts) const {
        return plain_answer("team_plan", stance, std::string(native_text(locale_, key, parts...)), locale_);
    }

    bool is_with_team() const {
        // Two allies nearby make a group of three. Before laning ends even that doesn't count, as
        // allies may meet in a lane by chance.
        constexpr std::size_t a_team = 2;  // and himself
        const Json battlefield = battlefield_view(context_.sightings, match_, context_.game_time);
        return context_.game_time >= laning_ends && company_of_player(battlefield, match_).allies.size() >= a_team;
    }

    bool does_monster_come_soon() const {
        constexpr double soon = 90;
        const ObjectiveTimerSet timers = objective_timers(match_, context_.game_time);
        const ObjectiveTimer* next = timers.find("next", context_.game_time);
        // A monster already up has a spawn time in the past, so the difference is negative and
        // counts as soon. With the clock at 1110 a spawn at 1200 is exactly 90 seconds away and
        // counts; one at 1201 doesn't.
        return next && !next->is_gone && next->spawns_at - context_.game_time <= soon;
    }

    // "What now?" is answered with what to do; why is there to be read.
    LiveAnswer go_for_monster() const {
        LiveAnswer verdict = answer_objective_fight(context_, "next", locale_, now_ms_);
        const LiveAnswer timer = answer_objective_timer(context_, "next", locale_);
        // In Chinese a verdict on a monster says itself what to do.
        if (locale_ != "en-US" || verdict.options.empty()) {
            // The time is worth telling only while the monster is awaited. An unknown or elapsed
            // time clears the situation, replacing what the verdict had put there.
            verdict.situation = timer.evidence["etaS"].as_f64().value_or(0) > 0 ? timer.conclusion : "";
            return verdict;
        }
        // Copied, because its action goes into the sentence and its reason into the situation. The
        // check above guarantees that there is a first option.
        const AnswerOption todo = verdict.options.front();
        const std::string_view monster = monster_phrase(text_of(verdict.evidence["askedObjective"]), locale_);
        // A verdict to skip uses the wording for a monster at hand even while the timer runs,
        // since there is nothing to prepare for.
        const bool is_awaited = timer.evidence["etaS"].as_f64().value_or(0) > 0 && verdict.stance != "skip";
        LiveAnswer answer =
            is_awaited ? say(verdict.stance, "next.before_monster", fmt::arg("timer", timer.conclusion),
                             fmt::arg("action", todo.action))
                       : say(verdict.stance, "next.at_monster", fmt::arg("monster", monster),
                             fmt::arg("verdict", ascii_lower(verdict.conclusion)), fmt::arg("action", todo.action));
        answer.situation = todo.reason;
        // Leaves out the first option, which the sentence already tells, so that it isn't offered
        // twice.
        answer.options = {verdict.options.begin() + 1, verdict.options.end()};
        return answer;
    }

    // Adds the next monster's time as the situation, but only if the timer answer really holds a
    // time; otherwise the answer keeps its own.
    LiveAnswer with_next_monster(LiveAnswer answer) const {
        const LiveAnswer timer = answer_objective_timer(context_, "next", locale_);
        if (timer.stance == "timer") answer.situation = timer.conclusion;
        return answer;
    }

    // A gank is taken only when one is recommended; any other outcome becomes farming camps with
    // the next monster in view.
    LiveAnswer roam_the_jungle() const {
        LiveAnswer gank = answer_best_gank(context_, facts_, Json(), locale_, now_ms_);
        return gank.stance == "gank" ? gank : with_next_monster(say("farm", "next.camps"));
    }

    // Splits three ways: a wave that can't be judged gives general advice to farm, a verdict other
    // than "hold" is passed on unchanged, and "hold" is reworded as something to do.
    LiveAnswer stay_in_lane() const {
        LiveAnswer push = answer_push_wave(context_, "own", locale_, now_ms_);
        if (push.stance == "unknown")
            return with_next_monster(
                say("farm", context_.lcu_cycle.role == MatchRole::support ? "next.support" : "next.lane"));
        if (push.stance != "hold") return push;
        // A "hold" answer must bring at least one option. It is copied because the erase below
        // would leave a reference pointing at another option or at none.
        const AnswerOption todo = push.options.front();
        push.conclusion = todo.action;
        push.options.erase(push.options.begin());
        // Called last, since it words the spoken line from the conclusion just replaced, as
        // "action, reason."
        return answer_with_detail(std::move(push), todo.reason);
    }

    const CoachLiveContext& context_;
    const LiveMatch& match_;
    const Json &facts_, &purchase_;
    const std::string_view locale_;
    const std::uint64_t now_ms_;
    const bool is_jungler_;
};

}

// Tells where to go once alive again, by the same rule for role and time as the advice at home.
std::string todo_after_respawn(const CoachLiveContext& context, std::string_view locale) {
    return std::string(native_text(locale, fmt::format("next.then.{}", place_to_play(context))));
}

std::optional<LiveAnswer> answer_fight_here(const CoachLiveContext& context, std::string_view locale) {
    const auto here = fight_here(context, locale);
    // No result means no fight at hand, which lets NextStep::answer go on to its next check.
    if (!here) return {};
    const std::string_view key = here->odds.is_won()    ? "next.fight"
                                 : here->odds.is_even() ? "next.leave.even"
                                                        : "next.leave";
    // An even fight has its own text but shares the stance "retreat" with a lost one. With one
    // enemy and even odds the key is "next.leave.even" and the verb "is"; two enemies take "are".
    LiveAnswer answer = plain_answer(
        "team_plan", here->odds.is_won() ? "fight" : "retreat",
        native_text(locale, key, fmt::arg("names", join(here->enemies, native_text(locale, "known.flash.between"))),
                    fmt::arg("is", here->enemies.size() == 1 ? "is" : "are"), fmt::arg("why", here->odds.why)),
        locale);
    answer.affirms = here->odds.is_won();
    return answer;
}

LiveAnswer answer_next_step(const CoachLiveContext& context, const Json& facts, const Json& purchase,
                            std::string_view locale, std::uint64_t now_ms) {
    return NextStep(context, facts, purchase, locale, now_ms).answer();
}

// A shorter ladder than NextStep's: only death comes before the fight of all, and recall, monsters
// and waves aren't asked about.
LiveAnswer answer_next_step_on_abyss(const CoachLiveContext& context, std::string_view locale) {
    if (context.match().own_dead() == true) return shop_while_dead(context.match(), locale);
    return answer_by_fight_of_all(context, "next.abyss", locale);
}

// Takes its wording from "next.group.fight", "next.group.even" or "next.group.wait", so the
// expected fight decides whether grouping is advised.
LiveAnswer answer_whether_to_group(const CoachLiveContext& context, std::string_view locale) {
    return answer_by_fight_of_all(context, "next.group", locale);
}

}
