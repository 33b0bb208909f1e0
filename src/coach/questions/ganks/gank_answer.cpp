/*
 * Grades the risk of a gank as low, medium or high by the match's facts and puts it into words.
 * The constructor does the judging: it gathers the living enemies, finds their jungler and the
 * player's lane, picks the nearest threat and then sets grade and basis. After that nothing
 * changes, and answer() chooses texts by grade and basis, adds a sentence on timing and attaches
 * the evidence. The enemies are kept as pointers into the facts, which must therefore outlive the
 * object.
 */
#include "coach/questions/ganks/gank_answer.hpp"
#include <algorithm>
#include <limits>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/ganks/gank_timing.hpp"

namespace tarnivel::coach {

namespace {

// Compared with the region texts in the facts, which are the same in every locale.
constexpr std::string_view upper_river = "上河道", lower_river = "下河道";
// Stands in for a missing player, so that callers can go on with a reference.
const Json nobody;

class GankRisk {
public:
    GankRisk(const Json& facts, std::string_view locale)
        : facts_(facts), self_(facts["selfPosition"]), locale_(locale), assumption_(text_of(self_["assumption"])) {
        // An enemy of whom it isn't known whether he is dead counts as living.
        for (const Json& player : facts["players"].items())
            if (player["side"].as_text() == "enemy" && player["dead"].as_bool() != true) enemies_.push_back(&player);
        // Jungler, lane and threat must be settled before grade(), which reads them.
        jungler_ = find_jungler_entry();
        lane_ = find_lane();
        for (const Json* enemy : enemies_) {
            if (nearness(*enemy).empty()) continue;
            // Counts everyone who may be near, the lane opponent included; the threats below are a
            // part of these.
            ++possible_;
            const auto role = gank_lane((*enemy)["role"]);
            // The opponent of the player's own lane is there anyway and is no gank: for a player
            // in mid the enemy mid is passed over, while the enemy top counts. For a jungler each
            // enemy with a known role counts. Without a known role or lane nobody can be called a
            // threat.
            if (!role || !lane_ || (lane_ != "jungle" && role == lane_)) continue;
            ++threats_;
            // An unknown arrival counts as infinitely late, so it loses to any known one; on a tie
            // the enemy listed first stays.
            if (!threat_ || arrival_or_never(*enemy) < arrival_or_never(*threat_)) threat_ = enemy;
        }
        grade();
    }

    GankRiskAnswer answer() const {
        GankRiskAnswer answer = is_in_river() ? in_river() : usual();
        if (const auto timing = gank_time_estimate(facts_, locale_)) {
            // Sentences in English need a space between them, those in Chinese don't.
            if (is_english()) answer.caption += ' ';
            answer.caption += *timing;
        }
        // The methods that choose the texts leave the facts empty; they are filled in here for
        // every case.
        answer.facts = evidence();
        return answer;
    }

private:
    static double arrival_or_never(const Json& player) {
        return earliest_arrival(player).value_or(std::numeric_limits<double>::infinity());
    }
    bool is_english() const { return locale_ == "en-US"; }

    const Json* find_jungler_entry() const {
        const Json* found = nullptr;
        // The exchange returns the entry found before, so a second jungler ends the search with
        // none: between two, neither can be trusted to be the one.
        for (const Json* enemy : enemies_)
            if (plays_jungle(*enemy) && std::exchange(found, enemy)) return nullptr;
        return found;
    }

    const Json& own_entry() const {
        const auto players = facts_["players"].items();
        const auto own =
            std::ranges::find_if(players, [](const Json& player) { return player["self"].as_bool() == true; });
        return own == players.end() ? nobody : *own;
    }

    std::optional<std::string_view> find_lane() const {
        const auto by_place = gank_lane(self_["region"]);
        // Standing in the jungle doesn't tell a player's lane, so there the role decides: first
        // that of the facts, then that of his own entry.
        if (by_place && *by_place != "jungle") return by_place;
        const auto by_role = gank_lane(facts_["role"]);
        return by_role ? by_role : gank_lane(own_entry()["role"]);
    }

    bool is_jungler_across_the_map() const {
        constexpr double just_now = 15, far = 15;
        if (!jungler_) return false;
        const Json& seen = latest_sighting(*jungler_);
        // A missing age becomes -1 and a missing arrival 0, and both fail the test below. Seen 10
        // seconds ago on the other side and at least 20 seconds away holds; exactly 15 seconds
        // away doesn't.
        const double age = seen["ageSec"].as_f64().value_or(-1);
        return seen["oppositeMapSide"].as_bool() == true && age >= 0 && age <= just_now &&
               earliest_arrival(*jungler_).value_or(0) > far;
    }

    void grade() {
        const auto under_tower = self_["underOwnTower"].as_bool();
        if (!assumption_.empty()) return;  // medium: nobody knows where he is
        // The order matters: under his own tower the player is at low risk even with a threat
        // near. When it isn't known whether he stands there, a threat doesn't make the risk high,
        // but a jungler far away can still make it low.
        if (under_tower == true) {
            grade_ = "low";
            basis_ = "under_tower";
        } else if (under_tower == false && threat_) {
            grade_ = "high";
            // Never empty, since the constructor takes as a threat only an enemy for whom
            // nearness() gave a reason.
            basis_ = nearness(*threat_);
        } else if (is_jungler_across_the_map()) {
            grade_ = "low";
            basis_ = "jungler_opposite_recent";
        }
    }

    // The enemy of whom a medium risk speaks
    const Json* sighted() const {
        // A sighting of the jungler goes before all others; failing that, the first enemy listed
        // with one is taken.
        if (jungler_ && !latest_sighting(*jungler_).is_null()) return jungler_;
        const auto found =
            std::ranges::find_if(enemies_, [](const Json* enemy) { return !latest_sighting(*enemy).is_null(); });
        return found == enemies_.end() ? nullptr : *found;
    }
    // The enemy whose numbers go into the evidence, which is also the one the texts speak of if
    // they name anybody.
    const Json& selected() const {
        const Json* enemy = grade_ == "high" ? threat_ : grade_ == "medium" ? sighted() : jungler_;
        return enemy ? *enemy : nobody;
    }

    // The numbers come with their limits: the arrival is a lower bound, and an assumed position is
    // given as such, or as null where the position isn't assumed.
    Json evidence() const {
        const Json& enemy = selected();
        return Json::object({{"grade", grade_},
                             {"basis", basis_},
                             {"possibleEnemyCount", possible_},
                             {"nonLaneThreatCount", threats_},
                             {"assessedLane", lane_},
                             {"arrivalIsOnlyALowerBound", true},
                             {"towerIsEstimated", true},
                             {"assumedPosition", assumption_.empty() ? Json() : Json(assumption_)},
                             {"earliestPossibleArrivalSec", earliest_arrival(enemy)},
                             {"selectedEnemyId", enemy["id"]},
                             {"sightingAgeSec", latest_sighting(enemy)["ageSec"]},
                             {"lastSeenToSelfTravelSec", enemy["lastSeenToSelfTravelSec"]}});
    }

    std::string say(std::string_view key) const { return std::string(native_text(locale_, key)); }

    std::string name_of(const Json& enemy) const {
        // Compares addresses, so the enemy must be passed as a reference into the facts; a copy of
        // the jungler would be named by his champion.
        if (&enemy == jungler_) return say("gank.the_jungler");
        return champion_in(enemy, locale_).value_or(say("gank.an_enemy"));
    }
    std::string seen_phrase(const Json& enemy) const {
        return sighting_phrase(enemy, name_of(enemy), locale_).value_or("");
    }

    // Asks for an observed position and a player known to be alive: where either is unknown, the
    // usual medium answer is given.
    bool is_in_river() const {
        return grade_ == "medium" && assumption_.empty() && self_["positionSource"].as_text() == "observed" &&
               one_of(self_["region"], {upper_river, lower_river}) && own_entry()["dead"].as_bool() == false;
    }

    // A Chinese line may also tell of a fresh sighting, where both are short enough together.
    std::string with_sighting(std::string_view usual, std::string_view key, const Json& enemy,
                              const std::string& sighting) const {
        constexpr std::size_t most = 25;
        constexpr double fresh = 60;
        // A missing age becomes 61, just past the limit, so the line falls back to the usual one.
        const double age = latest_sighting(enemy)["ageSec"].as_f64().value_or(fresh + 1);
        const std::string line = native_text(locale_, key, fmt::arg("sighting", sighting));
        // The fallback text is also what English always gets. The limit of 25 is in characters,
        // not bytes, as a Chinese character takes several bytes.
        return !is_english() && age <= fresh && count_characters(line) <= most ? line : say(usual);
    }

    std::string seen_in_river(const Json& enemy, std::string_view region) const {
        return native_text(
            locale_, "gank.seen_in_river", fmt::arg("name", champion_in(enemy, locale_).value_or(say("gank.an_enemy"))),
            fmt::arg("side", say(region == upper_river ? "gank.river_side.upper" : "gank.river_side.lower")));
    }
    // What follows is that nobody knows where he is now, so even a sighting of this moment is told as a past one.
    std::string was_seen_phrase(const Json& enemy) const {
        const Json& seen = latest_sighting(enemy);
        // Only an age of exactly 0 needs its own wording, because sighting_phrase() may tell that
        // one as present.
        return seen["ageSec"].as_f64() == 0.0
                   ? native_text(locale_, "gank.sighted.just", fmt::arg("name", name_of(enemy)),
                                 fmt::arg("region", text_of(seen["region"])))
                   : seen_phrase(enemy);
    }

    GankRiskAnswer in_river() const {
        // The grade is medium whenever this is called, so this is the enemy of sighted(), or
        // nobody.
        const Json& enemy = selected();
        const std::string_view region = text_of(latest_sighting(enemy)["region"]);
        const bool is_in_a_river = one_of(region, {upper_river, lower_river});
        // English tells only of sightings in one of the two rivers, as its phrase names a side of
        // the river; Chinese tells of any region.
        if (enemy.is_null() || (is_english() && !is_in_a_river))
            return {say("gank.river"), say("gank.river.unseen"), {}};
        const std::string sighting = is_english() ? seen_in_river(enemy, region) : was_seen_phrase(enemy);
        return {with_sighting("gank.river", "gank.river.with_sighting", enemy, sighting),
                native_text(locale_, "gank.river.caption", fmt::arg("sighting", sighting)),
                {}};
    }

    GankRiskAnswer usual() const {
        if (basis_ == "under_tower") return {say("gank.tower"), say("gank.tower.caption"), {}};
        // This basis is set only once the jungler and the age of his sighting are known, so both
        // can be dereferenced here.
        if (basis_ == "jungler_opposite_recent")
            return {say("gank.jungler_away"),
                    native_text(locale_, "gank.jungler_away.caption",
                                fmt::arg("seconds", to_even(*latest_sighting(*jungler_)["ageSec"].as_f64())),
                                fmt::arg("sighting", seen_phrase(*jungler_)),
                                fmt::arg("arrival", arrival_phrase(arrival_or_never(*jungler_), locale_))),
                    {}};
        // Under "near_last_sighting" the arrival may be unknown, and 0 takes its place; the other
        // basis requires a known arrival.
        if (grade_ == "high")
            return {say("gank.high"),
                    native_text(locale_, basis_ == "near_last_sighting" ? "gank.high.near" : "gank.high.arrival",
                                fmt::arg("sighting", seen_phrase(*threat_)),
                                fmt::arg("arrival", arrival_phrase(earliest_arrival(*threat_).value_or(0), locale_))),
                    {}};
        return medium();
    }

    // Serves both an assumed position, which is named in the caption except in English, and an
    // observed one for which no better grade was found.
    GankRiskAnswer medium() const {
        const std::string assumption =
            assumption_.empty() || is_english()
                ? ""
                : native_text(locale_, "gank.assumption", fmt::arg("assumption", assumption_));
        const Json* enemy = sighted();
        // In English only a sighting of the jungler is told; one of another enemy is treated as
        // none.
        if (!enemy || (is_english() && enemy != jungler_))
            return {
                say("gank.medium"), native_text(locale_, "gank.medium.unseen", fmt::arg("assumption", assumption)), {}};
        const Json& seen = latest_sighting(*enemy);
        // The way from the last sighting is mentioned only for an assumed position, and only if it
        // is known.
        const auto way = (*enemy)["lastSeenToSelfTravelSec"].as_f64();
        const std::string sighting = seen_phrase(*enemy);
        const std::string travel =
            assumption_.empty() || !way ? "" : native_text(locale_, "gank.travel", fmt::arg("seconds", to_even(*way)));
        // The age can be dereferenced, since sighted() returns only enemies whose sighting has
        // one.
        return {
            with_sighting("gank.medium", "gank.medium.with_sighting", *enemy, sighting),
            native_text(locale_, "gank.medium.seen", fmt::arg("seconds", to_even(*seen["ageSec"].as_f64())),
                        fmt::arg("region", region_in(text_of(seen["region"]), locale_)),
                        fmt::arg("assumption", assumption), fmt::arg("sighting", sighting), fmt::arg("travel", travel)),
            {}};
    }

    // Initialised in this order: the position and the assumption are read through facts_ and
    // self_, so these must stay declared before what depends on them.
    const Json &facts_, &self_;
    const std::string_view locale_, assumption_;
    std::vector<const Json*> enemies_;  // who live
    const Json* jungler_ = nullptr;
    std::optional<std::string_view> lane_;
    int possible_ = 0, threats_ = 0;
    const Json* threat_ = nullptr;  // from another lane, and the first to be there
    // These stand when grade() finds no reason for another grade.
    std::string_view grade_ = "medium", basis_ = "other_or_unknown";
};

}

// Without a position or a list of players there is nothing to grade, so no answer is built.
std::optional<GankRiskAnswer> assess_gank_risk(const Json& facts, std::string_view locale) {
    if (!facts["selfPosition"].is_object() || !facts["players"].is_array()) return {};
    return GankRisk(facts, locale).answer();
}

}
