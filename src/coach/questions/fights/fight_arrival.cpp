/*
 * Assesses whether the player reaches a fight or a group in time and turns the result into lines
 * to speak. FightArrival first settles what he wants to reach, then works out his way there, and
 * for a question of reaching also compares it with the fight or with the enemies' arrival. That
 * yields a candidate, which becomes a conclusion when the weights open its gate. The assessment
 * leaves as JSON that holds the figures even where no conclusion is allowed, and arrival_lines
 * later reads the same keys to build a sentence, or gives none.
 */
#include "coach/questions/fights/fight_arrival.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/lane_wave_reading.hpp"
#include "coach/questions/fights/arrival_rules.hpp"
#include "coach/questions/fights/fight_gates.hpp"

namespace tarnivel::coach {

namespace {

// An absent point is written as null and not as an empty list.
Json point_json(const std::optional<MapPoint>& point) { return point ? Json::array({point->x, point->y}) : Json(); }

// Where most of the teammates stand together
struct Cluster {
    MapPoint centre;
    std::size_t size = 0;
};
// Each teammate is tried as the middle of a group, and the fullest group wins. Its centre is the
// mean of its members, not the place of that middle one. The player himself is left out, and so
// are teammates without a known place.
std::optional<Cluster> largest_cluster(const FightQuestion& question, const KnownPlaces& places) {
    std::vector<MapPoint> allies, largest;
    for (const Json& player : question.facts["players"].items())
        if (const auto at = is_other_ally(player) ? places.of(player) : std::nullopt) allies.push_back(*at);
    for (const MapPoint middle : allies) {
        std::vector<MapPoint> together;
        for (const MapPoint each : allies)
            if (distance(each, middle) <= near_enough) together.push_back(each);
        // Among groups of equal size the last one stays.
        if (together.size() >= largest.size()) largest = std::move(together);
    }
    // A teammate is always near himself, so a group of one says nothing about where the team is.
    if (largest.size() < 2) return {};
    MapPoint sum;
    for (const MapPoint each : largest) sum = {sum.x + each.x, sum.y + each.y};
    const double count = static_cast<double>(largest.size());
    return Cluster{{sum.x / count, sum.y / count}, largest.size()};
}

// Serves a single assessment. The methods fill the members step by step, and later ones rely on
// what earlier ones left: target, way, fight, gates, trade. It keeps references to the question,
// the places and the weights, which must outlive it.
class FightArrival {
public:
    FightArrival(const FightQuestion& question, const KnownPlaces& places, const Json& weights)
        : question_(question),
          places_(places),
          weights_(weights),
          cluster_(largest_cluster(question, places)),
          assumption_(question.facts["selfPosition"]["assumption"].as_text()),
          intent_(find_intent()) {}

    Json assess() {
        find_target();
        Json arrival = Json::object({{"seconds", Json()}, {"target", Json()}, {"positionSource", Json()}}), detail;
        if (target_) {
            // The methods from here on read target_ without a test, so they may run just behind
            // this check.
            arrival = judge_way();
            // A candidate can arise here and nowhere else. Holding a tower or choosing between
            // splitting and joining gets the way and its figures, but no verdict on being in time.
            if (intent_ == "reach") detail = judge_fight(arrival);
        }
        // Asked after the judging, because the gate depends on the candidate and on whether the
        // fight has begun.
        Json failures = failed_gates();
        const bool holds = candidate_ && failures.size() == 0;
        // The trade follows from the candidate and not from the conclusion, so it can be
        // recommended while the gate is shut.
        const std::string_view trade = recommended_trade();
        // "candidate" and "factors" show what the figures suggest, "conclusion" what may be said
        // aloud. With a shut gate the first two are filled and the last is null.
        Json result = Json::object({{"intent", intent_},
                                    {"recommendation", trade.empty() ? Json() : Json(trade)},
                                    {"conclusion", holds ? Json(candidate_->code) : Json()},
                                    {"candidate", candidate_ ? Json(candidate_->code) : Json()},
                                    {"factors", candidate_ ? candidate_->to_json() : Json()},
                                    {"arrival", std::move(arrival)},
                                    {"gateNotMet", failures.size() == 0 ? Json() : std::move(failures)},
                                    {"detail", std::move(detail)}});
        if (trade.empty()) result.set("recommendationMissing", true);
        return result;
    }

private:
    // What he wants to know: "split_or_join", "hold_tower", "reach" or "generic"
    std::string_view find_intent() const {
        // An intent told in the plan goes first. Otherwise three or more teammates together who
        // are farther off than this mean that he is split from them: 5200 away is, exactly 5000
        // isn't.
        constexpr double far = 5000;
        const std::string_view told = text_of(question_.plan["participationIntent"]);
        if (one_of(told, {"split_or_join", "hold_tower", "reach"})) return told;
        if (places_.self() && cluster_ && cluster_->size >= 3 && distance(*places_.self(), cluster_->centre) > far)
            return "split_or_join";
        // The condition covers both sides of the "or": a destination that begins with 'p' or any
        // group of teammates makes it "reach".
        return question_.destination().starts_with('p') || cluster_ ? "reach" : "generic";
    }

    // True for the fight in general and for the id of a teammate, as whoever goes to a friend is
    // taken to go to that friend's fight.
    bool joins_ally() const {
        return question_.destination() == "fight" ||
               std::ranges::any_of(question_.facts["players"].items(), [&](const Json& player) {
                   return player["id"].as_text() == question_.destination() && is_of_side(player, "ally");
               });
    }

    void find_target() {
        const auto& destination = places_.destination();
        const auto centre = cluster_ ? std::optional(cluster_->centre) : std::nullopt;
        if (intent_ == "split_or_join") {
            target_ = centre;
            return;
        }
        // A named destination goes before the group. For "hold_tower" and "generic" the search
        // ends here, with no fight looked up.
        target_ = destination ? destination : centre;
        if (intent_ != "reach") return;
        // The known fight is the one he means if he joins a friend, or if the place he named lies
        // close to it.
        if (places_.fight() &&
            (joins_ally() || (destination && distance(*destination, places_.fight()->centre) <= near_enough)))
            fight_ = places_.fight();
        // The fight's centre replaces the destination. Who joins a friend without a known fight
        // loses his target, even if the friend's place is known, and the arrival in the assessment
        // stays empty.
        if (fight_ || joins_ally()) target_ = fight_ ? std::optional(fight_->centre) : std::nullopt;
        if (!target_ || fight_) return;
        // For a mere place, a fight close by is looked for and the target moves to its centre. The
        // result is kept even without a fight, because judge_fight needs to tell "none there" from
        // "not known".
        nearby_ = fight_near(question_.context.sightings.fights, *target_, question_.game_time());
        if (nearby_.fight) target_ = nearby_.fight->centre;
    }

    // Asks point_reach twice: with a deadline of 0 for the time each player needs, and then with
    // the player's own time for who will be there when he comes.
    Json judge_way() {
        const Whereabouts match = question_.whereabouts();
        const LivePlayer* self = question_.self();
        const PointReach now = point_reach(match, *target_, 0);
        const ArrivalRow* own = self ? now.row_of(self->place) : nullptr;
        // An enemy whose time is unknown still gets an entry, since first_enemy has to notice him.
        for (const ArrivalRow& row : now.rows)
            if (!row.is_ally) first_enemies_.push_back(earliest_possible_arrival(row));
        const auto speed = question_.move_speed();
        Json source;
        // A time from his own row goes first. If there is none but his place was assumed, the
        // straight distance is lengthened by the detour factor and divided by his speed. The
        // source then says "assumed_position" even where a missing speed leaves the seconds empty.
        if (own && own->arrival) {
            seconds_ = own->arrival;
            source = own->source;
        } else if (assumption_) {
            if (places_.self() && speed) seconds_ = distance(*places_.self(), *target_) * detour / *speed;
            source = "assumed_position";
        }
        Json rows = Json::array(), unknowns;
        for (const ArrivalRow& row : now.rows) rows.push(arrival_row_json(row, question_.game_time()));
        // Without a row of his own the unknowns stay null; an empty list would claim that nothing
        // is unknown.
        if (own) {
            unknowns = Json::array();
            for (std::string_view unknown : own->unknowns) unknowns.push(unknown);
        }
        Json arrival = Json::object({{"seconds", seconds_},
                                     {"target", point_json(target_)},
                                     {"positionSource", std::move(source)},
                                     {"assumption", question_.facts["selfPosition"]["assumption"]},
                                     {"unknowns", std::move(unknowns)},
                                     {"participants", std::move(rows)}});
        if (seconds_) {
            const PointReach then = point_reach(match, *target_, *seconds_);
            // Takes himself out of a list of players, so that the numbers tell how the others
            // stand without him. With three allies there and him among them, 2 remain. The count
            // can't exceed the size, so the unsigned subtraction is sound.
            const auto without_self = [&](const std::vector<std::size_t>& players) {
                return players.size() - (self ? static_cast<std::size_t>(std::ranges::count(players, self->place)) : 0);
            };
            arrival.set("atEta", Json::object({{"deadlineSec", *seconds_},
                                               {"u0", without_self(then.allies)},
                                               {"allyUnknown", without_self(then.unsure_allies)},
                                               {"eDefinite", then.enemies.size()},
                                               {"eMax", then.possible_enemies.size()}}));
        }
        return arrival;
    }

    // How long fights like this one went on from here, by what was recorded
    void look_up_remains(const RunningFight& fight) {
        const double time = question_.game_time();
        // 899 seconds are still "early", 900 are "mid" and 1500 are "late".
        const std::string_view phase = time < 900 ? "early" : time < 1500 ? "mid" : "late";
        // The cells are kept by whole seconds, so a fight of 7.8 seconds is looked up under 7.
        const auto elapsed = rounded_u64(std::floor(fight.lasts));
        remains_.elapsed = fight.lasts;
        for (const Json& cell : weights_["models"]["fight_remaining"]["cells"].items()) {
            // Phase, deaths and seconds must all match; no neighbouring cell is used instead.
            // Without a match both bounds stay empty, and arrival_during then gives no fact.
            if (cell["phase"].as_text() != phase || cell["deaths"].as_u64() != fight.deaths ||
                cell["elapsed_s"].as_u64() != elapsed)
                continue;
            remains_.surely = cell["p20_remaining_s"].as_f64();
            remains_.at_most = cell["p80_remaining_s"].as_f64();
            return;
        }
    }

    std::optional<double> first_enemy() const {
        // One enemy without a time could be the first of all, so the others' times prove nothing.
        // The test also keeps empty values from min_element, which would take them for the
        // smallest.
        if (std::ranges::any_of(first_enemies_, [](const auto& time) { return !time; })) return {};
        const auto first = std::ranges::min_element(first_enemies_);
        return first == first_enemies_.end() ? std::nullopt : *first;
    }

    // Adds to the arrival that judge_way made, and sets the candidate. A running fight is measured
    // by how long it will go on, one that hasn't begun by which side comes first.
    Json judge_fight(Json& arrival) {
        const auto origin = own_origin(question_);
        // The fight he asks about goes before one that merely happens to be near the target.
        const auto& running = fight_ ? fight_ : nearby_.fight;
        const auto speed = question_.move_speed();
        // Reckoned anew from the chosen origin, which may be a remembered place, so it can differ
        // from the seconds of judge_way.
        const auto raw =
            origin && speed ? std::optional(distance(origin->at, *target_) * detour / *speed) : std::nullopt;
        const auto best = origin ? best_arrival(raw, *origin) : std::nullopt;
        std::optional<double> first, margin;
        if (running) {
            has_begun_ = true;
            look_up_remains(*running);
            arrival.set("rawEtaSec", raw);
            arrival.set("comparisonEtaSec", best ? Json(best->seconds) : Json());
            arrival.set("positionAgeSec", origin ? Json(origin->age) : Json());
            arrival.set("marginSec", best ? Json(best->margin) : Json());
            arrival.set("originKind", origin ? Json(origin->is_current ? "current" : "memory") : Json());
            FightRemains remains = remains_;
            // Without the fight he asked about, or without an origin, the bounds are emptied in
            // this copy and no verdict follows. The detail below still reports the bounds that
            // were found.
            if (!fight_ || !origin) remains.surely = remains.at_most = {};
            candidate_ = arrival_during(best ? std::optional(best->seconds) : std::nullopt, remains);
        } else if (nearby_.is_known) {
            // Set to false just where it is known that no fight is going on there. If that is
            // unknown too, has_begun_ stays empty and no candidate arises.
            has_begun_ = false;
            first = first_enemy();
            margin = weights_["unstarted_arrival_margin_s"].as_f64();
            // An assumed place makes his time less certain, so the tolerance doubles: a margin of
            // 4 seconds becomes 8. A missing margin stays missing and rules the comparison out.
            candidate_ = arrival_before(seconds_, first, margin && assumption_ ? std::optional(2 * *margin) : margin);
        }
        // From memory he may well be nearer, or farther away.
        if (origin && !origin->is_current && candidate_ && candidate_->code == "arrival_in_time") candidate_.reset();
        return Json::object({{"observedFight", has_begun_},
                             {"elapsedSec", remains_.elapsed},
                             {"remainingP20Sec", remains_.surely},
                             {"remainingP80Sec", remains_.at_most},
                             {"enemyEarliestPossibleSec", first},
                             {"unstartedMarginSec", margin},
                             {"fightDetectionLimit", "kills_only"},
                             {"teammateWithin3000", has_teammate_there()},
                             {"assumedOriginOutsideCalibration", running ? !origin : assumption_.has_value()},
                             {"sampleScope", "observed_kill_centroid"},
                             {"fight", fight_json()},
                             {"chosenFrame", origin_json(origin)}});
    }

    // Needs a target, and passes over teammates without a known place as if they weren't there.
    bool has_teammate_there() const {
        return std::ranges::any_of(question_.facts["players"].items(), [&](const Json& player) {
            const auto at = is_other_ally(player) ? places_.of(player) : std::nullopt;
            return at && distance(*at, *target_) <= near_enough;
        });
    }

    Json fight_json() const {
        // Describes the fight he asks about. One found near the target shows in the figures of the
        // detail, but not here.
        if (!fight_) return {};
        return Json::object({{"id", fight_->first_kill},
                             {"firstKillSec", fight_->began_at},
                             {"centroid", point_json(fight_->centre)},
                             {"elapsedSec", fight_->lasts},
                             {"deaths", fight_->deaths},
                             {"latestKillAgeSec", fight_->last_kill_age},
                             {"latestAllyDeathAgeSec", fight_->last_ally_death_age}});
    }
    Json origin_json(const std::optional<Origin>& origin) const {
        if (!origin) return {};
        return Json::object({{"source", origin->is_current ? "current" : "memory"},
                             {"gameTimeSec", question_.game_time() - origin->age},
                             {"ageSec", origin->age},
                             {"point", point_json(origin->at)}});
    }

    // An empty list has two meanings: a candidate whose gate is open, or an intent that doesn't
    // ask for one. assess therefore also requires a candidate before it concludes anything.
    Json failed_gates() const {
        Json failures = Json::array();
        const auto note = [&](GateDecision decision) {
            if (!decision.is_open) failures.push(std::move(decision.details));
        };
        if (candidate_) {
            // The gate may differ between a running fight and one still to come, hence has_begun_.
            note(arrival_gate_for(weights_, candidate_->code, has_begun_));
            return failures;
        }
        // Without a candidate, a question of reaching reports each of the two gates that is shut.
        // If both are open, the figures were what was lacking, and that is noted instead;
        // "generic" gets this same note.
        if (intent_ == "reach")
            for (const char* code : {"arrival_in_time", "arrival_too_late"}) note(arrival_gate(weights_, code));
        if (one_of(intent_, {"reach", "generic"}) && failures.size() == 0)
            failures.push(Json::object({{"reason", "candidate_or_required_evidence_unavailable"}}));
        return failures;
    }

    // Who is too late for a fight may take a turret on the map's other half, while nobody defends it.
    std::string_view recommended_trade() const {
        const Team team = question_.context.match().own_team;
        const auto& self = places_.self();
        // The fight must be running, and his own place has to be known and not assumed, since the
        // nearest turret is measured from it. A candidate exists only where a target does, so
        // target_ can be read below.
        if (!candidate_ || candidate_->code != "arrival_too_late" || has_begun_ != true || team == Team::unknown ||
            assumption_ || !self)
            return {};
        // Names the side of the trade, not of the fight. A fight at x 5000, y 10000 sends him to
        // the bottom lane, and one with x and y equal to the top.
        const bool is_bottom = target_->y > target_->x;
        const auto turret = turret_to_take(team_label(other_team(team)), is_bottom ? "BOT" : "TOP", *self);
        if (!turret) return {};
        std::size_t away = 0, enemies = 0;
        for (const Json& player : question_.facts["players"].items()) {
            if (!is_of_side(player, "enemy")) continue;
            ++enemies;
            const auto dead = player["dead"].as_bool();
            const auto at = places_.of(player);
            // A dead enemy is away, and so is a living one known to stand farther off than
            // near_enough. One whose state or place is unknown may be defending and doesn't count.
            away += dead == true || (dead == false && at && distance(*at, *turret) > near_enough);
        }
        // The full number of enemies has to be listed and away. A single missing row or a single
        // doubtful enemy stops the trade.
        if (enemies != team_size || away != team_size) return {};
        return is_bottom ? "trade_bot" : "trade_top";
    }

    // Gives the standing turret of that lane nearest to him, or nothing when it isn't known which
    // ones stand.
    std::optional<MapPoint> turret_to_take(std::string_view team, std::string_view lane, MapPoint self) const {
        const auto standing = standing_turrets(question_.context.match());
        std::optional<MapPoint> nearest;
        if (!standing) return nearest;
        // The order of the tiers matters for equal distances alone, where the first found is kept.
        for (std::string_view tier : {"base", "inner", "outer"})
            for (const StructurePoint& turret : team_lane_structure_points())
                if (turret.team == team && turret.lane == lane && turret.tier == tier &&
                    standing->contains({team, lane, tier}) &&
                    (!nearest || distance(turret.at, self) < distance(*nearest, self)))
                    nearest = turret.at;
        return nearest;
    }

    const FightQuestion& question_;
    const KnownPlaces& places_;
    const Json& weights_;
    // Members are initialised in the order they are declared here. find_intent reads the places
    // and the cluster, so intent_ has to stay below them.
    const std::optional<Cluster> cluster_;
    const std::optional<std::string_view> assumption_;  // of where he is
    const std::string_view intent_;
    // Empty when there is nowhere to go; assess then skips the way and the fight.
    std::optional<MapPoint> target_;
    std::optional<RunningFight> fight_;  // the one that he asks about
    FightNearby nearby_;                 // else the one at the target
    std::optional<double> seconds_;
    // One entry for each enemy row, empty where the earliest time isn't known.
    std::vector<std::optional<double>> first_enemies_;
    // Three states: running, not begun, and empty for not known.
    std::optional<bool> has_begun_;
    FightRemains remains_;
    std::optional<ArrivalFact> candidate_;
};

// An unknown kind gives an empty key, which arrival_lines takes as having nothing to say.
std::string_view reason_key(std::string_view kind, bool is_late) {
    if (kind == "elapsedSec") return is_late ? "arrival.needs" : "arrival.elapsed";
    if (kind == "arrivalLagSec") return "arrival.lag";
    if (kind == "arrivalLeadSec") return "arrival.lead";
    return kind == "remainingP20Sec" ? "arrival.remaining" : std::string_view();
}

}

Json assess_fight_arrival(const FightQuestion& question, const KnownPlaces& places, const Json& weights) {
    return FightArrival(question, places, weights).assess();
}

// Gives nothing unless there is a conclusion, a known kind and a number to tell, so an assessment
// with a shut gate stays silent.
std::optional<ArrivalLines> arrival_lines(const Json& assessment, std::string_view locale) {
    constexpr std::size_t most_english = 110, most_chinese = 30;
    const std::string_view conclusion = text_of(assessment["conclusion"]),
                           kind = text_of(assessment["factors"]["kind"]);
    const bool is_late = conclusion == "arrival_too_late";
    const std::string_view reason = reason_key(kind, is_late);
    const Json &arrival = assessment["arrival"], &value = assessment["factors"]["value"];
    // Too late for a running fight is explained by how long his way takes. The value of the factor
    // is the time that the fight has run, so the number comes from "rawEtaSec" instead.
    const bool tells_way = is_late && kind == "elapsedSec";
    const auto seconds = tells_way ? arrival["rawEtaSec"].as_f64() : value.as_f64();
    if ((!is_late && conclusion != "arrival_in_time") || reason.empty() || !seconds || (tells_way && *seconds < 0))
        return {};
    // The way is rounded up, so as not to promise too much: 12.2 seconds are told as 13. Other
    // figures go to the nearest second, 6.4 to 6.
    const std::int64_t told = rounded_i64(tells_way ? std::ceil(*seconds) : std::abs(*seconds));
    const std::string_view trade = text_of(assessment["recommendation"]);
    const std::string_view headline = !is_late                  ? "arrival.headline.in_time"
                                      : kind == "arrivalLagSec" ? "arrival.headline.later"
                                                                : "arrival.headline.late";
    const std::string_view trade_key = trade == "trade_top"   ? "arrival.trade.top"
                                       : trade == "trade_bot" ? "arrival.trade.bot"
                                                              : std::string_view();
    std::string line =
        native_text(locale, "arrival.sentence", fmt::arg("headline", native_text(locale, headline)),
                    fmt::arg("reason", native_text(locale, reason, fmt::arg("seconds", told))),
                    fmt::arg("trade", trade_key.empty() ? std::string_view() : native_text(locale, trade_key)));
    // A line that is too long is given up and not cut, as half a reason could mislead. The limit
    // applies to the spoken line; the assumption is added to the caption later and isn't counted.
    if (count_characters(line) > (locale == "en-US" ? most_english : most_chinese)) return {};
    std::string caption = line;
    if (const auto assumption = arrival["assumption"].as_text())
        caption =
            native_text(locale, "arrival.assumed", fmt::arg("sentence", line), fmt::arg("assumption", *assumption));
    return ArrivalLines{std::move(line), std::move(caption)};
}

}
