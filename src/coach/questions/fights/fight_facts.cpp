/*
 * Answers from facts alone whether to go somewhere, as a short spoken line, a longer caption and
 * an evidence record. FightFacts first turns the two sides' buffs, levels and items into factors,
 * then collects travel time, missing enemies, dead players and objectives already up. The spoken
 * line takes the most telling of these, the caption takes them in a fixed order until its space is
 * used up, and the evidence keeps the raw numbers and ids. The factors have to be found first,
 * since all three outputs draw on them. objective_soon_there works apart from the class but shares
 * its rules for which objective belongs to which lane.
 */
#include "coach/questions/fights/fight_facts.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"

namespace tarnivel::coach {

namespace {

using Sentences = std::vector<std::string>;

// The destination may itself name a lane or be the id of an ally, whose observed region then gives
// the lane. Empty if neither leads to one, in which case is_there can match by name alone.
std::string_view lane_of(const Json& facts, std::string_view destination) {
    if (const auto lane = gank_lane(Json(destination))) return *lane;
    for (const Json& player : facts["players"].items())
        if (player["id"].as_text() == destination && is_of_side(player, "ally"))
            return gank_lane(player["observed"]["region"]).value_or("");
    return {};
}

// An objective counts when it is the destination itself or lies on the side of the destination's
// lane: with lane "bot" both "dragon" and "elder" match, while "mid" brings in none.
bool is_there(const Json& objective, std::string_view destination, std::string_view lane) {
    const std::string_view name = text_of(objective["objective"]);
    return name == destination || (lane == "top" && one_of(name, {"herald", "baron", "grubs"})) ||
           (lane == "bot" && one_of(name, {"elder", "dragon"}));
}

// Whole sentences, as many as fit
std::string sentences_within(const Sentences& sentences, std::size_t most, std::string_view locale) {
    // English puts a space between sentences and ends them with "."; other locales use "。" and no
    // space.
    const bool is_english = locale == "en-US";
    std::string text;
    for (const std::string& sentence : sentences) {
        const auto piece = trim_sentence_piece(sentence, locale);
        if (!piece) continue;
        const std::string more =
            fmt::format("{}{}{}", is_english && !text.empty() ? " " : "", *piece, is_english ? "." : "。");
        // Stops at the first sentence that doesn't fit, even if a shorter one follows, so callers
        // must put the most important first. The count is in characters, since a Chinese character
        // takes several bytes.
        if (count_characters(text) + count_characters(more) > most) break;
        text += more;
    }
    return text;
}

// Judged on the same rounded number that the sentence shows: 1.2 seconds is told as 1 and gets no
// "s", while 0 does.
std::string_view plural(double count) { return to_even(count) == 1 ? "" : "s"; }

// One thing in which a side is ahead. The key merely borrows its text; find_factors passes
// literals, which outlive the object.
struct Factor {
    std::string_view key;
    std::string sentence;
};

// Keeps references to the question and the places, so both must outlive it. Meant for a single
// call of answer(): find_factors appends to factors_, and a second call would list each factor
// twice.
class FightFacts {
public:
    FightFacts(const FightQuestion& question, const KnownPlaces& places)
        : question_(question),
          places_(places),
          allies_(places.near_destination("ally")),
          enemies_(places.near_destination("enemy")) {}

    std::optional<FightFactsAnswer> answer() {
        if (!question_.facts["players"].is_array()) return {};
        // Must come before most_telling, the caption and the evidence, which all read factors_.
        find_factors();
        const auto travel = places_.travel_seconds();
        const std::string way = travel ? say("fight.travel", fmt::arg("place", place_name()),
                                             fmt::arg("seconds", to_even(*travel)), fmt::arg("s", plural(*travel)))
                                       : std::string();
        const std::vector<const Json*> missing = missing_enemies(), dead = dead_players();
        const Sentences unseen = told(missing, &FightFacts::unseen_sentence),
                        waiting = told(dead, &FightFacts::dead_sentence), spawned = spawned_sentences();

        // At most two sentences are wanted here: the way, and the strongest thing known about the
        // fight. Either may be empty and is then left out.
        Sentences spoken;
        for (const std::string& sentence : {way, most_telling()})
            if (!sentence.empty()) spoken.push_back(sentence);
        // The fallbacks are tried one after the other while nothing has been chosen. Both lists
        // are sorted, so front() is the missing enemy last seen nearest the destination, or the
        // dead player who is back soonest.
        if (spoken.empty() && !unseen.empty()) spoken.push_back(unseen.front());
        if (spoken.empty() && !waiting.empty()) spoken.push_back(waiting.front());
        if (spoken.empty() && question_.destination() == "fight") spoken.push_back(say("fight.travel.unknown"));
        std::string line = spoken_line(spoken);
        // Without a spoken line there is no answer at all, even if the caption had something to
        // show. A mere lead in gold, for example, is not spoken and so can't carry an answer to
        // "dragon" by itself.
        if (line.empty()) return {};

        Sentences shown;
        // The assumption about the player's own position goes into the caption alone; the spoken
        // line has too little room for it.
        if (!way.empty()) shown.push_back(with_assumption(way));
        // The order is a ranking, because sentences_within cuts off the end: travel, objectives
        // that are up, factors, head count, then missing and dead players.
        shown.insert(shown.end(), spawned.begin(), spawned.end());
        for (const Factor& factor : factors_) shown.push_back(factor.sentence);
        shown.push_back(who_is_there());
        shown.insert(shown.end(), unseen.begin(), unseen.end());
        shown.insert(shown.end(), waiting.begin(), waiting.end());
        // who_is_there may have added an empty string, so the list is never empty itself and its
        // contents have to be looked at. With nothing in them the caption repeats what is spoken.
        if (std::ranges::all_of(shown, &std::string::empty)) shown = spoken;
        const std::size_t most = is_english() ? 240 : 60;
        return FightFactsAnswer{std::move(line), sentences_within(shown, most, question_.locale),
                                evidence(travel, missing, dead)};
    }

private:
    bool is_english() const { return question_.locale == "en-US"; }
    template <class... Arguments>
    std::string say(std::string_view key, const Arguments&... arguments) const {
        return std::string(native_text(question_.locale, key, arguments...));
    }

    // Known places have a text of their own, an ally is called by the champion's name, and the
    // rest, "fight" among them, falls to the general wording.
    std::string place_name() const {
        const std::string_view to = question_.destination();
        if (one_of(to, {"dragon", "herald", "elder", "grubs", "baron", "top", "mid", "bot"}))
            return say(fmt::format("fight.place.{}", to));
        for (const Json& player : question_.facts["players"].items())
            if (player["id"].as_text() == to && is_of_side(player, "ally"))
                if (const auto champion = champion_in(player, question_.locale)) return *champion;
        return say("fight.place.other");
    }

    // Who is ahead in something by at least so much
    void compare(std::string_view key, std::optional<double> own, std::optional<double> enemy, double least,
                 double unit = 1) {
        // An unknown value is not a zero: if either side lacks one, nothing is said, rather than
        // calling the other side ahead.
        if (!own || !enemy) return;
        const double lead = *own - *enemy;
        // The small allowance keeps a lead that equals the threshold from being lost to floating
        // point, as when 0.75 comes out as 0.7499999999.
        if (std::abs(lead) + 1e-9 < least) return;
        // The lead is rounded to whole units for telling, after the unrounded lead has passed the
        // threshold. A gold lead of 1730 with unit 50 gives 34.6 units, rounded to 35, and is told
        // as 1750.
        const std::int64_t count = rounded_i64(std::round(std::abs(lead) / unit) * unit);
        factors_.push_back({key, say(fmt::format("fight.{}.{}", key, lead > 0 ? "ally" : "enemy"),
                                     fmt::arg("count", count), fmt::arg("s", plural(static_cast<double>(count))))});
    }

    // One unknown level voids the mean, since leaving that player out would shift it. No players
    // give none as well, so compare stays silent when one side has nobody near.
    template <class Value>
    static std::optional<double> mean(const std::vector<const Json*>& players, const Value& value) {
        double sum = 0;
        for (const Json* player : players) {
            const auto level = (*player)["level"].as_f64();
            if (!level) return {};
            sum += value(*level);
        }
        return players.empty() ? std::nullopt : std::optional(sum / static_cast<double>(players.size()));
    }

    // Item gold of the whole side, not just of those near the destination. All five players must
    // be present with known gold; a partial sum would look like a side that is behind.
    std::optional<double> equipment(std::string_view side) const {
        double sum = 0;
        std::size_t count = 0;
        for (const Json& player : question_.facts["players"].items()) {
            if (!is_of_side(player, side)) continue;
            const auto gold = player["itemGold"].as_f64();
            if (!gold) return {};
            sum += *gold;
            ++count;
        }
        return count == 5 ? std::optional(sum) : std::nullopt;
    }

    // The order of the calls is the order in which factors appear in the caption and the evidence,
    // so the weightier ones stand first and are less likely to be cut.
    void find_factors() {
        constexpr double grown_up = 16;
        const KnownPlaces::Buffs buffs = places_.buffs_near_destination().value_or(KnownPlaces::Buffs());
        const auto number = [](std::optional<int> count) {
            return count ? std::optional<double>(*count) : std::nullopt;
        };
        const auto by_level = [](double level) { return level; };
        // Averaging ones and zeros gives the share of players at level 16 or above. With two of
        // three allies against one of three enemies the lead is 0.33, enough for the 0.25 asked
        // below.
        const auto is_grown = [](double level) { return level >= grown_up ? 1.0 : 0.0; };
        compare("soul", number(buffs.allies.soul()), number(buffs.enemies.soul()), 1);
        compare("elder", number(buffs.allies.elder), number(buffs.enemies.elder), 1);
        compare("level16", mean(allies_, is_grown), mean(enemies_, is_grown), 0.25);
        compare("baron", number(buffs.allies.baron), number(buffs.enemies.baron), 1);
        compare("dragons", number(buffs.allies.dragons), number(buffs.enemies.dragons), 1);
        compare("level", mean(allies_, by_level), mean(enemies_, by_level), 0.75);
        compare("gold", equipment("ally"), equipment("enemy"), 1500, 50);
    }

    std::string factor(std::string_view key) const {
        const auto found = std::ranges::find(factors_, key, &Factor::key);
        return found == factors_.end() ? std::string() : found->sentence;
    }

    // Soul, elder and baron come before numbers, whichever side has them. After that an uneven
    // head count is told; level 16 matters here when both sides have equally many near.
    std::string most_telling() const {
        for (std::string_view key : {"soul", "elder", "baron"})
            if (std::string sentence = factor(key); !sentence.empty()) return sentence;
        return allies_.size() == enemies_.size() ? factor("level16") : who_is_there();
    }

    std::string who_is_there() const {
        if (allies_.empty() && enemies_.empty()) return {};
        const std::string_view key = enemies_.empty()  ? "fight.there.allies"
                                     : allies_.empty() ? "fight.there.enemies"
                                                       : "fight.there.both";
        return say(key, fmt::arg("allies", allies_.size()), fmt::arg("enemies", enemies_.size()),
                   fmt::arg("allies_word", allies_.size() == 1 ? "ally" : "allies"),
                   fmt::arg("enemies_word", enemies_.size() == 1 ? "enemy" : "enemies"));
    }

    // Takes enemies known to be alive for whom no place currently holds. If it isn't known whether
    // a player is dead, the player is in neither this list nor dead_players.
    std::vector<const Json*> missing_enemies() const {
        std::vector<const Json*> missing;
        for (const Json& player : question_.facts["players"].items())
            if (is_of_side(player, "enemy") && player["dead"].as_bool() == false && !places_.of(player))
                missing.push_back(&player);
        // Nearest last sighting first. Without a sighting or a known destination the distance is
        // infinite, which puts the player at the end; the stable sort keeps the given order among
        // equals.
        std::ranges::stable_sort(missing, {}, [&](const Json* player) {
            const auto last = places_.last_seen(*player);
            return last && places_.destination() ? distance(*last, *places_.destination())
                                                 : std::numeric_limits<double>::infinity();
        });
        return missing;
    }

    std::vector<const Json*> dead_players() const {
        std::vector<const Json*> dead;
        for (const Json& player : question_.facts["players"].items())
            if (player["dead"].as_bool() == true) dead.push_back(&player);
        // Soonest back first, with unknown respawn times last.
        std::ranges::stable_sort(dead, {}, [](const Json* player) {
            return (*player)["respawnSec"].as_f64().value_or(std::numeric_limits<double>::infinity());
        });
        return dead;
    }

    // One sentence per player in the order given, which answer() relies on when it takes the
    // first.
    Sentences told(const std::vector<const Json*>& players,
                   std::string (FightFacts::*sentence)(const Json&) const) const {
        Sentences sentences;
        for (const Json* player : players) sentences.push_back((this->*sentence)(*player));
        return sentences;
    }

    std::string unseen_sentence(const Json& player) const {
        const std::string name = champion_in(player, question_.locale).value_or(say("fight.an_enemy"));
        const Json& seen = player["lastSeen"];
        const auto age = seen["ageSec"].as_f64();
        // A sighting needs both an age and a region to be told; with one of them missing it is
        // worded as never seen.
        if (!age || !seen["region"].is_text()) return say("fight.never_seen", fmt::arg("name", name));
        return say("fight.seen", fmt::arg("name", name), fmt::arg("seconds", to_even(*age)),
                   fmt::arg("s", plural(*age)),
                   fmt::arg("region", region_in(text_of(seen["region"]), question_.locale)));
    }

    std::string dead_sentence(const Json& player) const {
        const std::string name = champion_in(player, question_.locale).value_or(say("fight.a_player"));
        const auto seconds = player["respawnSec"].as_f64();
        // A missing or negative time leaves the plain sentence that the player is dead, without a
        // number.
        return seconds && *seconds >= 0 ? say("fight.dead.respawns", fmt::arg("name", name),
                                              fmt::arg("seconds", to_even(*seconds)), fmt::arg("s", plural(*seconds)))
                                        : say("fight.dead", fmt::arg("name", name));
    }

    // Objectives that are up now have a countdown of exactly 0. A missing countdown doesn't match,
    // while a missing "gone" counts as still there.
    std::vector<std::string_view> spawned() const {
        std::vector<std::string_view> names;
        const std::string_view lane = lane_of(question_.facts, question_.destination());
        for (const Json& objective : question_.facts["objectives"].items())
            if (objective["gone"].as_bool() != true && objective["spawnInSec"].as_f64() == 0.0 &&
                is_there(objective, question_.destination(), lane))
                names.push_back(text_of(objective["objective"]));
        return names;
    }
    Sentences spawned_sentences() const {
        Sentences sentences;
        for (std::string_view name : spawned()) sentences.push_back(say(fmt::format("fight.spawned.{}", name)));
        return sentences;
    }

    std::string spoken_line(const Sentences& spoken) const {
        constexpr std::size_t most_english = 110, most_chinese = 25;
        if (is_english() || spoken.empty()) return sentences_within(spoken, most_english, question_.locale);
        // Outside English the sentences are joined into one by commas. If that exceeds 25
        // characters with its full stop, the first sentence is tried alone; should that be too
        // long too, the line is empty and answer() gives none.
        std::string line = join(spoken, "，") + "。";
        return count_characters(line) <= most_chinese
                   ? line
                   : sentences_within({spoken.front()}, most_chinese, question_.locale);
    }

    std::string with_assumption(const std::string& way) const {
        const auto assumption = question_.facts["selfPosition"]["assumption"].as_text();
        return assumption ? say("fight.travel.assumed", fmt::arg("travel", way), fmt::arg("assumption", *assumption))
                          : way;
    }

    // Players are listed by id in their sorted order. The radius and the age limits go along, so
    // that a reader can tell what "visible" meant for these counts.
    Json evidence(std::optional<double> travel, const std::vector<const Json*>& missing,
                  const std::vector<const Json*>& dead) const {
        const auto ids = [](const std::vector<const Json*>& players) {
            Json list = Json::array();
            for (const Json* player : players) list.push((*player)["id"]);
            return list;
        };
        Json factors = Json::array(), objectives = Json::array();
        for (const Factor& each : factors_) factors.push(each.sentence);
        for (std::string_view name : spawned()) objectives.push(name);
        return Json::object({{"source", "native_participation_facts"},
                             {"destination", question_.plan["destination"]},
                             {"travelSeconds", travel},
                             {"visibleAllies", allies_.size()},
                             {"visibleEnemies", enemies_.size()},
                             {"factors", std::move(factors)},
                             {"spawnedObjectives", std::move(objectives)},
                             {"missingEnemies", ids(missing)},
                             {"deadPlayers", ids(dead)},
                             {"radius", near_enough},
                             {"allyMaxAgeSec", ally_place_holds},
                             {"enemyMaxAgeSec", enemy_place_holds}});
    }

    const FightQuestion& question_;
    const KnownPlaces& places_;
    const std::vector<const Json*> allies_, enemies_;
    std::vector<Factor> factors_;
};

}

std::optional<FightFactsAnswer> tell_fight_facts(const FightQuestion& question, const KnownPlaces& places) {
    return FightFacts(question, places).answer();
}

// Picks the earliest objective still to come within 90 seconds. One at 0 is already up and belongs
// to spawned() instead; on a tie the first listed stays.
std::string_view objective_soon_there(const Json& facts, std::string_view destination) {
    constexpr double soon = 90;
    const std::string_view lane = lane_of(facts, destination);
    const Json* next = nullptr;
    for (const Json& objective : facts["objectives"].items()) {
        const auto seconds = objective["spawnInSec"].as_f64();
        // The countdown of next can be read without a check, because an objective gets there only
        // after its own was found present.
        if (objective["gone"].as_bool() != true && seconds && *seconds > 0 && *seconds <= soon &&
            is_there(objective, destination, lane) && (!next || *seconds < *(*next)["spawnInSec"].as_f64()))
            next = &objective;
    }
    return next ? text_of((*next)["objective"]) : std::string_view();
}

}
