/*
 * Turns one question about a great monster into a single answer: go for it, wait, build a lead
 * first or leave it. The question arrives with its arrivals, odds and timers worked out; a reason
 * to refuse is sought once on construction, then a fixed chain of checks picks the branch that
 * writes the answer. Branches may first add to the shared evidence and notes, which are copied
 * into the answer at the end, so additions must come before that step. The trade on the other half
 * of the map is a free function, and serves most branches as one of their two options.
 */
#include "coach/questions/objectives/objective_answer.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/objectives/objective_gates.hpp"
#include "coach/questions/objectives/objective_lines.hpp"
#include "coach/questions/objectives/objective_notes.hpp"

namespace tarnivel::coach {

namespace {

// Why a team must not begin, whatever else speaks for it. The numbers are known to who reads the receipts.
enum class Veto : std::uint8_t {
    none = 0,
    jungler_late = 1,
    outnumbered = 2,
    jungler_here = 3,
    lanes_pinned = 4,
    baron_without_lead = 5,
    // 6 is left out, and refuse() writes this one as "V7". A new veto needs a number of its own;
    // shifting the present ones would change what the receipts say.
    baron_with_jungler = 7,
};

// How the two sides compare, as count() finds it. more_but_weaker is a lead in heads with odds
// below zero: still taken, but with another headline and a warning as the reason.
enum class Numbers : std::uint8_t { more, more_but_weaker, even, fewer };

// Serves for one question and one call of decide(): the branches write into evidence_ and notes_,
// so a second call would start from what the first one left there.
class ObjectiveAnswer {
public:
    // find_veto() runs in here and reads q_ and allies_, so both must be set by then. The order of
    // the members at the end of the class sees to that, not the order of this list.
    explicit ObjectiveAnswer(const ObjectiveQuestion& question)
        : q_(question),
          allies_(question.estimated_allies()),
          name_(monster_phrase(question.objective, question.locale)),
          short_name_(short_monster_name(question.objective, question.locale)),
          notes_(question),
          evidence_(objective_evidence(question)),
          veto_(find_veto()) {}

    // The first of these that applies
    LiveAnswer decide() {
        // The order carries meaning: a monster that has left or is about to leave is dealt with
        // before any veto, so too_late() has to look at veto_ for itself.
        if (q_.has_left()) return gone();
        // ends() counts from now, leaves_at on the game clock. At 1180 with ends() of 40 the fight
        // is over at 1220, so a monster leaving at 1200 is too late, while one leaving at 1220
        // still passes.
        if (q_.leaves_at && *q_.leaves_at < q_.game_time + q_.ends()) return too_late();
        // An unknown eta counts as 0, as if the monster were up. With 90 seconds or more to go
        // vetoes are passed over. early() reads *q_.eta unchecked and relies on this line.
        if (q_.eta.value_or(0) >= 90) return early();
        // Stands before the veto, so a dragon that matters more is named even where the herald
        // itself would be refused.
        if (comes_dragon_first()) return dragon_first();
        if (veto_ != Veto::none) return refuse();
        // The branches below weigh arrivals at the monster, which say nothing where just the
        // scoreboard is known; such questions have to leave the chain here.
        if (q_.arrival.is_scoreboard_only) return by_scoreboard();
        if (q_.is_critical() && !q_.can_contest_critical()) return wait_for_critical();
        if (q_.objective == "herald" && !q_.has_herald_target) return prepare_herald();
        return q_.can_contest_critical() ? contest() : by_numbers();
    }

private:
    // stance and code go into the answer as they are, while label is the key of a text that
    // answer() looks up. All three are views, so fill them from literals or from something that
    // outlives the call.
    struct Verdict {
        std::string_view stance, code, label;
    };

    std::string say(std::string_view key) const { return std::string(native_text(q_.locale, key)); }
    // "is" and "s" make the English verb agree: "are" and no ending for a monster that is_many()
    // calls plural, "is" and "s" for the others.
    std::string say_of_monster(std::string_view key, std::string_view name) const {
        return native_text(q_.locale, key, fmt::arg("monster", name),
                           fmt::arg("is", is_many(q_.objective) ? "are" : "is"),
                           fmt::arg("s", is_many(q_.objective) ? "" : "s"));
    }
    // Many texts speak of the lanes on the monster's half.
    std::string say_by_half(std::string_view key) const {
        // Needs a text under both keys: "objective.lead.push" is looked up as
        // "objective.lead.push_lower" or "objective.lead.push_upper".
        return say(fmt::format("{}_{}", key, q_.is_lower() ? "lower" : "upper"));
    }
    AnswerOption option(std::string_view action, std::string_view reason) const { return {say(action), say(reason)}; }

    // The way out for all branches. It reads notes_ and evidence_ at this moment, so whatever a
    // branch adds afterwards is lost. The headline isn't put into the answer here but handed to
    // answer_with_detail().
    LiveAnswer answer(const Verdict& verdict, std::string headline, AnswerOption first, AnswerOption second) {
        LiveAnswer made{.kind = "objective_fight",
                        .copy_id = verdict.code,
                        .stance = verdict.stance,
                        .locale = q_.locale,
                        .conclusion = say(verdict.label),
                        .situation = notes_.text(),
                        .spoken = {},
                        .options = {std::move(first), std::move(second)},
                        .evidence = evidence_};
        return answer_with_detail(std::move(made), headline);
    }

    // False where either time is unknown, so a missing arrival can't bring about a veto by itself.
    // Equal times are not before one another.
    static bool is_before(const std::optional<double>& time, const std::optional<double>& other) {
        return time && other && *time < *other;
    }

    // The first match wins and decides which line he hears, so moving a check changes the reason
    // given even where the refusal stays.
    Veto find_veto() const {
        constexpr double slack = 5, soon = 30;
        const ArrivalRow *own = q_.own_jungler(), *enemy = q_.enemy_jungler();
        // The earliest time he could arrive, which favours our side: the veto for a late jungler
        // falls when even that is too late.
        const auto own_arrival = own ? earliest_arrival(*own) : std::nullopt;
        const bool sees_places = !q_.arrival.is_scoreboard_only;
        const bool enemy_may_come = enemy && is_listed(q_.arrival.possible_enemies, *enemy);
        // Five seconds of grace. If the fight begins at 20, a jungler who arrives at 25 is in time
        // and one at 26 is late. It matters just where the enemy jungler is among those who may
        // come.
        if (sees_places && enemy_may_come && is_before(q_.arrival.begins + slack, own_arrival))
            return Veto::jungler_late;
        // Held against the enemies listed as arriving, not against those who merely might; count()
        // weighs the latter later.
        if (sees_places && allies_ < q_.arrival.enemies.size()) return Veto::outnumbered;
        if (q_.jungler_is_here && enemy && is_before(enemy->arrival, own_arrival)) return Veto::jungler_here;
        // An unknown eta counts as 0 here too, so pinned lanes forbid a monster that is up or
        // comes within 30 seconds.
        if (q_.eta.value_or(0) <= soon && q_.lanes_are_pinned) return Veto::lanes_pinned;
        // Baron asks for two more than the most enemies who may come: against 3, an estimate of 4
        // allies is refused and 5 passes.
        if (sees_places && q_.is_baron() && allies_ < q_.most_enemies() + 2) return Veto::baron_without_lead;
        // Reached with the lead of two in hand, or with no places known: a living enemy jungler
        // nearby forbids Baron in spite of it.
        if (q_.is_baron() && q_.jungler_is_here && enemy && !enemy->is_dead) return Veto::baron_with_jungler;
        return Veto::none;
    }

    LiveAnswer gone() {
        return answer({"gone", "live_question.objective.gone", "objective.label.too_late"},
                      say_of_monster("objective.gone", name_), objective_trade(q_),
                      option("objective.push_or_shop", "objective.push_or_shop.why"));
    }

    // decide() comes here just where leaves_at is set, which the first lines rely on.
    LiveAnswer too_late() {
        constexpr double one_grub = 10;
        // Seconds between our start and its leaving: leaves at 900, now 870, begins in 12, so 18
        // are left, enough for one grub.
        const double left = *q_.leaves_at - q_.game_time - q_.arrival.begins;
        // veto_ must be asked here, since decide() hasn't looked at it yet; with a veto even a
        // single grub isn't offered.
        if (q_.objective == "grubs" && veto_ == Veto::none && left >= one_grub) {
            // Before the call of answer(), which copies the evidence.
            evidence_.set("singleGrubPossible", true);
            return answer({"late", "live_question.objective.single_grub", "objective.label.too_late"},
                          say("objective.single_grub"), option("objective.single_grub.do", "objective.single_grub.why"),
                          objective_trade(q_));
        }
        return answer({"late", "live_question.objective.despawn", "objective.label.too_late"},
                      say_of_monster("objective.despawns", name_), objective_trade(q_),
                      option("objective.next_one", "objective.next_one.why"));
    }

    LiveAnswer early() {
        constexpr double worth_shopping = 1300;
        // Unknown gold counts as none, so he is told to push instead of to shop.
        const bool can_shop = q_.gold.value_or(0) >= worth_shopping;
        return answer({"early", "live_question.objective.early", "objective.label.early"},
                      native_text(q_.locale, "objective.early", fmt::arg("monster", name_),
                                  fmt::arg("s", is_many(q_.objective) ? "" : "s"),
                                  fmt::arg("time", timing_phrase(*q_.eta, q_.locale))),
                      option(can_shop ? "objective.early.shop" : "objective.early.push", "objective.early.why"),
                      option("objective.early.vision", "objective.early.vision.why"));
    }

    // elsewhere pairs the other monster with the seconds until it is up. The dragon goes first
    // when it comes within a minute and the enemies hold at least two already.
    bool comes_dragon_first() const {
        constexpr double soon = 60;
        return q_.objective == "herald" && q_.elsewhere && q_.elsewhere->first == "dragon" &&
               q_.elsewhere->second <= soon && q_.enemy_dragons >= 2;
    }
    LiveAnswer dragon_first() {
        return answer({"contest", "live_question.objective.dragon_first", "objective.label.must"},
                      say("objective.dragon_first"), option("objective.dragon_first.do", "objective.dragon_first.why"),
                      objective_trade(q_));
    }

    // refuse() calls this with a veto set. The switch has no default, so that a compiler can warn
    // of a new veto without a line of its own.
    std::string veto_line() const {
        using enum Veto;
        switch (veto_) {
            case jungler_late:
                // The veto was judged by his earliest arrival, but the time told is the latest.
                // own_jungler() can't be null here, as the veto needs his arrival.
                return native_text(
                    q_.locale, "objective.veto.jungler_late",
                    fmt::arg("time", timing_phrase(latest_arrival(*q_.own_jungler()).value_or(0), q_.locale)));
            // From the most telling reason to the plainest: the bot lane is dead, a certain ally
            // is late, or we are simply too few.
            case outnumbered: {
                if (is_bot_lane_dead(q_)) return say("objective.veto.bot_dead");
                const ArrivalRow* ally = latest_missing_ally(q_);
                return ally ? late_ally_line(q_, *ally) : say("objective.veto.outnumbered");
            }
            case lanes_pinned:
                return say_by_half("objective.veto.pinned");
            // An enemy is named if he is back by the time the fight would end; otherwise the lack
            // of a lead is the reason.
            case baron_without_lead: {
                const ArrivalRow* enemy = first_respawning_enemy(q_);
                const bool is_back = enemy && enemy->arrival && *enemy->arrival <= q_.ends();
                return is_back ? respawning_enemy_line(q_, *enemy) : say("objective.veto.no_lead");
            }
            case baron_with_jungler:
                return say("objective.veto.baron_jungler");
            // Both leave the switch for the text below it. none is listed for completeness, as
            // refuse() isn't called with it.
            case jungler_here:
            case none:
                break;
        }
        return say("objective.veto.jungler_here");
    }

    LiveAnswer refuse() {
        std::string line = veto_line();
        const bool waits_for_allies = veto_ == Veto::jungler_late || veto_ == Veto::outnumbered;
        // A critical monster is not traded away: he is told to contest it later. Where allies are
        // missing, the veto line serves as reason too, so it is copied here before the headline
        // takes it by move.
        AnswerOption first = q_.is_critical()   ? option("objective.contest_later", "objective.contest_later.why")
                             : waits_for_allies ? AnswerOption{say("objective.wait_for_allies"), line}
                                                : objective_trade(q_);
        // Writes the number and not the name: outnumbered becomes "V2".
        evidence_.set("veto", fmt::format("V{}", static_cast<int>(veto_)));
        return answer(
            {"skip", "live_question.objective.veto", q_.is_baron() ? "objective.label.no_baron" : "objective.label.no"},
            std::move(line), std::move(first), option("objective.delay", "objective.delay.why"));
    }

    static Json survivors_json(const Survivors& alive) {
        return Json::object({{"allies", alive.allies}, {"enemies", alive.enemies}, {"complete", alive.is_complete}});
    }

    Verdict scoreboard_verdict(const Survivors& alive) const {
        constexpr std::string_view code = "live_question.objective.scoreboard";
        // One fewer is still a contest, two fewer is not: 4 against 5 passes with a score of -1 or
        // better, 3 against 5 doesn't. An incomplete count doesn't pass at all.
        const bool is_contestable =
            alive.is_complete && alive.allies >= 1 && alive.allies + 1 >= alive.enemies && q_.odds.score() >= -1;
        if (q_.is_critical() && !is_contestable)
            return {"skip", "live_question.objective.scoreboard_critical_wait", "objective.label.wait"};
        // Baron is kept out however great the lead, since a count of the living doesn't show who
        // is near it; it goes on to "even" instead.
        if (alive.is_complete && alive.allies >= alive.enemies + 2 && !q_.is_baron())
            return {"take", code, "objective.label.take"};
        // An incomplete count is treated as even, so leaving it takes a full count with more
        // enemies than allies.
        const bool is_even = !alive.is_complete || alive.enemies <= alive.allies;
        return is_even ? Verdict{"even", code, "objective.label.even"} : Verdict{"skip", code, "objective.label.leave"};
    }

    // Nobody's place on the map is known.
    LiveAnswer by_scoreboard() {
        // The verdict rests on who lives through the finish, not on who lives now; the latter goes
        // just into the evidence.
        const Survivors finish = alive_through_finish(q_);
        const Verdict verdict = scoreboard_verdict(finish);
        evidence_.set("scoreboardAlive",
                      survivors_json({alive_now(q_).allies, alive_now(q_).enemies, finish.is_complete}));
        evidence_.set("scoreboardThroughFinish", survivors_json(finish));
        // Here the lead that would do for another monster is noted as unproven, which explains why
        // the verdict stays at even.
        if (q_.is_baron() && finish.is_complete && finish.allies >= finish.enemies + 2) {
            evidence_.set("baronArrivalAdvantageUnverified", true);
            notes_.add(say("objective.baron_unverified"));
        }
        notes_.add(native_text(q_.locale, "objective.through_finish", fmt::arg("allies", finish.allies),
                               fmt::arg("enemies", finish.enemies),
                               fmt::arg("allies_en", allies_in_english(finish.allies)),
                               fmt::arg("enemies_en", enemies_in_english(finish.enemies))));
        // The label tells waiting from leaving, since both have the stance "skip".
        if (verdict.label == "objective.label.wait") {
            const bool is_short = finish.allies < finish.enemies;
            // An incomplete count outranks the others as reason: a full 3 against 5 gives "short",
            // 5 against 5 with a score of -2 gives "odds".
            evidence_.set("criticalWaitReason", !finish.is_complete ? "unknown" : is_short ? "short" : "odds");
            if (is_short)
                notes_.add(
                    native_text(q_.locale, "objective.short_by", fmt::arg("missing", finish.enemies - finish.allies)));
        }
        return answer(verdict, say("objective.unseen"), option("objective.group", "objective.group.why"),
                      objective_trade(q_));
    }

    LiveAnswer wait_for_critical() {
        return answer({"skip", "live_question.objective.critical_wait", "objective.label.wait"},
                      say("objective.critical_wait"), option("objective.hold_vision", "objective.hold_vision.why"),
                      objective_trade(q_));
    }

    LiveAnswer prepare_herald() {
        return answer({"build_lead", "live_question.objective.herald_followup", "objective.label.herald_first"},
                      say("objective.herald_lanes"), option("objective.herald_push", "objective.herald_push.why"),
                      objective_trade(q_));
    }

    LiveAnswer contest() {
        // A third dragon would leave them one short of the soul. The headline names weaker odds
        // before either danger, and the soul before this.
        const bool gives_them_point = q_.objective == "dragon" && q_.enemy_dragons == 2;
        std::string headline = q_.odds.score() < 0    ? say_of_monster("objective.contest.weaker", short_name_)
                               : q_.gives_them_soul() ? say("objective.contest.soul")
                               : gives_them_point     ? say("objective.contest.point")
                                                      : say("objective.contest.early");
        return answer({"contest", "live_question.objective.v2", "objective.label.must"}, std::move(headline),
                      {say_of_monster("objective.contest.do", short_name_), say("objective.contest.why")},
                      objective_trade(q_));
    }

    // most is how many enemies may come, surely those listed as arriving. Against a most of 3, 4
    // estimated allies are "more" if all 4 are sure, but "even" if just 3 are. Level heads with
    // odds below zero count as fewer.
    Numbers count() const {
        const std::size_t most = q_.most_enemies(), surely = q_.arrival.enemies.size();
        const bool is_weaker = q_.odds.score() < 0;
        // Written with a sum because the counts are unsigned: most - allies_ would wrap to a huge
        // number where we are more.
        if (allies_ < surely || most >= allies_ + 2) return Numbers::fewer;
        if (allies_ <= most) return is_weaker ? Numbers::fewer : Numbers::even;
        if (q_.sure_allies() > most && q_.sure_allies() >= surely)
            return is_weaker ? Numbers::more_but_weaker : Numbers::more;
        return Numbers::even;
    }

    // True if even one arriving ally is placed by memory or by guessed motion. An index without a
    // row is passed over.
    bool rests_on_estimate() const {
        return std::ranges::any_of(q_.arrival.allies, [&](std::size_t index) {
            const ArrivalRow* row = q_.arrival.row_of(index);
            return row && one_of(row->source, {"ally_last_observed_memory", "ally_motion_estimate"});
        });
    }

    // Which recorded matches an uncertain case is like
    std::string cell() const {
        // These words form a key for the gate, so their spelling must match the recorded cells.
        // The first dragon at 4 against 4 with a score of 1 gives "early_dragon:equal:ally"; a
        // score below zero is written "even" as well.
        const std::string_view kind = q_.objective == "dragon" && q_.own_dragons + q_.enemy_dragons < 2 ? "early_dragon"
                                      : one_of(q_.objective, {"dragon", "grubs"}) ? "dragon_or_grubs"
                                      : one_of(q_.objective, {"herald", "baron"}) ? q_.objective
                                                                                  : "other";
        return fmt::format("{}:{}:{}", kind, allies_ == q_.most_enemies() ? "equal" : "uncertain_enemy",
                           q_.odds.score() > 0 ? "ally" : "even");
    }

    LiveAnswer by_numbers() {
        const Numbers numbers = count();
        const bool is_ahead = numbers == Numbers::more || numbers == Numbers::more_but_weaker;
        // A lead that rests on estimated places is doubted unless its gate is open; a level count
        // is doubtful anyway.
        const bool is_uncertain =
            numbers == Numbers::even ||
            (is_ahead && rests_on_estimate() && !is_objective_gate_open(objective_gates(), "take_estimated"));
        if (numbers == Numbers::fewer) return skip();
        if (!is_uncertain) return take(numbers);
        // An open cell settles the doubt, and the answer is then worded as for a plain lead.
        // Failing that, a gank is preferred to a push, and with neither at hand the answer is
        // "even".
        if (is_objective_gate_open(objective_gates(), "uncertain_take", cell())) return take(Numbers::more);
        if (q_.may_gank_first && is_objective_gate_open(objective_gates(), "lead_gank"))
            return build_lead("gank_near_lane", "objective.lead.gank");
        return q_.may_push_first ? build_lead("push_near_lanes", "objective.lead.push") : take(Numbers::even);
    }

    // id names the action for the evidence, action is the stem of a text that say_by_half()
    // completes.
    LiveAnswer build_lead(std::string_view id, std::string_view action) {
        evidence_.set("leadAction", objective_lead_action(id));
        return answer({"build_lead", "live_question.objective.build_lead", "objective.label.build_lead"},
                      say("objective.lead"), {say_by_half(action), say("objective.lead.why")}, objective_trade(q_));
    }

    std::string take_headline(Numbers numbers) const {
        const FightOdds& odds = q_.odds;
        // The equipment is left out, because it is held against these three. With equipment at -3,
        // phase at 2 and level at -1 the greatest is 2, so equipment is the chief trouble and he
        // is told to finish quickly.
        const int greatest =
            std::max({std::abs(odds.phase_points), std::abs(odds.level_points), std::abs(odds.buff_points)});
        const bool is_weaker = numbers == Numbers::more_but_weaker;
        if (is_weaker && odds.equipment_points < 0 && std::abs(odds.equipment_points) >= greatest)
            return say("objective.finish_quickly");
        if (is_weaker) return fight_phrase(q_);
        // Asks for the lead of two among sure allies, where find_veto() was content with estimated
        // ones; otherwise no count is claimed.
        if (q_.is_baron() && q_.most_enemies() + 2 <= q_.sure_allies())
            return native_text(q_.locale, "objective.versus", fmt::arg("allies", q_.sure_allies()),
                               fmt::arg("enemies", q_.most_enemies()));
        return situation_line(q_);
    }

    LiveAnswer take(Numbers numbers) {
        constexpr double time_to_push = 30;
        const bool is_even = numbers == Numbers::even;
        // Over 30 seconds there is time to push first, at exactly 30 or with an unknown eta there
        // isn't. An even count pushes first in any case.
        std::string action = is_even || q_.eta.value_or(0) > time_to_push ? say_by_half("objective.push_first")
                             : q_.is_baron()                              ? say("objective.then_towers")
                                                                          : say("objective.quickly");
        const std::string_view label = is_even         ? "objective.label.even"
                                       : q_.is_baron() ? "objective.label.take_baron"
                                                       : "objective.label.take";
        return answer({is_even ? "even" : "take", "live_question.objective.v2", label}, take_headline(numbers),
                      {std::move(action),
                       say(numbers == Numbers::more_but_weaker ? "objective.risky.why" : "objective.contests.why")},
                      objective_trade(q_));
    }

    LiveAnswer skip() {
        // Counts are told where they speak for themselves, as 3 against 5. At 3 against 4, or with
        // level heads and weaker odds, the fight is described instead.
        std::string headline =
            q_.most_enemies() >= allies_ + 2
                ? native_text(q_.locale, "objective.counts", fmt::arg("allies", allies_),
                              fmt::arg("enemies", q_.most_enemies()), fmt::arg("allies_en", allies_in_english(allies_)),
                              fmt::arg("enemies_en", enemies_in_english(q_.most_enemies())))
                : fight_phrase(q_);
        return answer({"skip", "live_question.objective.v2", "objective.label.skip"}, std::move(headline),
                      objective_trade(q_), option("objective.delay", "objective.skip.why"));
    }

    // Not a copy: the question must outlive this object.
    const ObjectiveQuestion& q_;
    const std::size_t allies_;
    const std::string name_, short_name_;
    ObjectiveNotes notes_;
    Json evidence_;
    // Must stay below q_ and allies_: members are initialised in the order they are declared, and
    // find_veto() reads those two.
    const Veto veto_;
};

}

LiveAnswer answer_objective_question(const ObjectiveQuestion& question) { return ObjectiveAnswer(question).decide(); }

// What to do instead, on the half away from the monster asked about: for one on the lower half the
// texts end in "upper".
AnswerOption objective_trade(const ObjectiveQuestion& question) {
    const std::string_view half = question.is_lower() ? "upper" : "lower";
    const auto say = [&](std::string_view key) { return std::string(native_text(question.locale, key)); };
    // Another monster is offered for trade if it is up already, that is at 0 seconds or less; one
    // that comes in 20 seconds, or none, means farming there.
    if (!question.elsewhere || question.elsewhere->second > 0)
        return {say(fmt::format("objective.farm.{}", half)), say("objective.farm.why")};
    const std::string_view monster = monster_phrase(question.elsewhere->first, question.locale);
    return {native_text(question.locale, fmt::format("objective.trade.{}", half), fmt::arg("monster", monster)),
            say("objective.trade.why")};
}

}
