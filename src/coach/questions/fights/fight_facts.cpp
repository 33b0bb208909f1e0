#include "coach/questions/fights/fight_facts.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/answer_phrases.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"
#include "coach/questions/own_answers.hpp"

namespace tarnivel::coach {

namespace {

using Sentences = std::vector<std::string>;

std::string_view lane_of(const Json& facts, std::string_view destination) {
    if (const auto lane = gank_lane(Json(destination))) return *lane;
    for (const Json& player : facts["players"].items())
        if (player["id"].as_text() == destination && is_of_side(player, "ally"))
            return gank_lane(player["observed"]["region"]).value_or("");
    return {};
}

bool is_there(const Json& objective, std::string_view destination, std::string_view lane) {
    const std::string_view name = text_of(objective["objective"]);
    return name == destination || (lane == "top" && one_of(name, {"herald", "baron", "grubs"})) ||
           (lane == "bot" && one_of(name, {"elder", "dragon"}));
}

// Whole sentences, as many as fit
std::string sentences_within(const Sentences& sentences, std::size_t most, std::string_view locale) {
    const bool is_english = locale == "en-US";
    std::string text;
    for (const std::string& sentence : sentences) {
        const auto piece = trim_sentence_piece(sentence, locale);
        if (!piece) continue;
        const std::string more =
            fmt::format("{}{}{}", is_english && !text.empty() ? " " : "", *piece, is_english ? "." : "。");
        if (count_characters(text) + count_characters(more) > most) break;
        text += more;
    }
    return text;
}

std::string_view plural(double count) { return to_even(count) == 1 ? "" : "s"; }

// The great monster that appears soon where the player would go; empty without one
std::string_view objective_soon_there(const Json& facts, std::string_view destination) {
    constexpr double soon = 90;
    const std::string_view lane = lane_of(facts, destination);
    const Json* next = nullptr;
    for (const Json& objective : facts["objectives"].items()) {
        const auto seconds = objective["spawnInSec"].as_f64();
        if (objective["gone"].as_bool() != true && seconds && *seconds > 0 && *seconds <= soon &&
            is_there(objective, destination, lane) && (!next || *seconds < *(*next)["spawnInSec"].as_f64()))
            next = &objective;
    }
    return next ? text_of((*next)["objective"]) : std::string_view();
}

struct Factor {
    std::string_view key;
    std::string sentence;
};

class FightFacts {
public:
    FightFacts(const FightQuestion& question, const KnownPlaces& places)
        : question_(question),
          places_(places),
          allies_(places.near_destination("ally")),
          enemies_(places.near_destination("enemy")) {}

    std::optional<FightFactsAnswer> answer() {
        if (!question_.facts["players"].is_array()) return {};
        find_factors();
        const auto travel = places_.travel_seconds();
        const std::string absent = absent_monster(), way = absent.empty() ? way_there(travel) : absent;
        const std::vector<const Json*> missing = missing_enemies(), dead = dead_players();
        const Sentences unseen = unseen_sentences(missing), waiting = told(dead, &FightFacts::dead_sentence),
                        spawned = spawned_sentences();

        // Who stands at an empty pit doesn't matter.
        if (!absent.empty() && !appears_soon()) {
            const std::string line = spoken_line({absent});
            return FightFactsAnswer{line, line, line, line, {}, evidence(travel, missing, dead)};
        }

        // Who has the soul, or was seen somewhere, says nothing to who asks about a fight that isn't there.
        const bool is_nowhere = way.empty() && question_.destination() == "fight" && !places_.fight();
        Sentences spoken;
        if (is_nowhere) spoken.push_back(say("fight.nowhere"));
        for (const std::string& sentence : {way, absent.empty() ? most_telling() : who_is_there()})
            if (!is_nowhere && !sentence.empty()) spoken.push_back(sentence);
        if (spoken.empty() && !unseen.empty()) spoken.push_back(unseen.front());
        if (spoken.empty() && !waiting.empty()) spoken.push_back(waiting.front());
        std::string line = spoken_line(spoken);
        if (line.empty()) return {};

        Sentences shown;
        if (!way.empty()) shown.push_back(absent.empty() ? with_assumption(way) : way);
        shown.insert(shown.end(), spawned.begin(), spawned.end());
        for (const Factor& factor : factors_) shown.push_back(factor.sentence);
        shown.push_back(who_is_there());
        shown.insert(shown.end(), unseen.begin(), unseen.end());
        shown.insert(shown.end(), waiting.begin(), waiting.end());
        if (std::ranges::all_of(shown, &std::string::empty)) shown = spoken;
        const std::size_t most = is_english() ? 240 : 60;
        const std::string there = who_is_there();
        const std::string conclusion =
            way.empty() || there.empty()
                ? line
                : begin_sentence(say("fight.way_and_players", fmt::arg("way", way), fmt::arg("players", there)),
                                 question_.locale);
        const bool is_about_fight = !is_nowhere && absent.empty() && !is_lane(question_.destination());
        return FightFactsAnswer{
            .voice_line = std::move(line),
            .caption = sentences_within(shown, most, question_.locale),
            .way = sentences_within({way}, most, question_.locale),
            .conclusion = conclusion,
            .situation = most_useful({spawned, is_about_fight ? factor_sentences() : Sentences(), unseen}),
            .evidence = evidence(travel, missing, dead)};
    }

private:
    bool is_english() const { return question_.locale == "en-US"; }
    template <class... Arguments>
    std::string say(std::string_view key, const Arguments&... arguments) const {
        return std::string(native_text(question_.locale, key, arguments...));
    }

    std::string place_name() const {
        const std::string_view to = question_.destination();
        if (is_named_place(to) || to == "fight") return say(fmt::format("fight.place.{}", to));
        for (const Json& player : question_.facts["players"].items())
            if (player["id"].as_text() == to && is_of_side(player, "ally"))
                if (const auto champion = champion_in(player, question_.locale)) return *champion;
        return say("fight.place.other");
    }

    static bool is_lane(std::string_view to) { return one_of(to, {"top", "mid", "bot"}); }
    static bool is_named_place(std::string_view to) { return names_a_monster(to) || is_lane(to); }

    std::string way_there(std::optional<double> travel) const {
        constexpr double here = 3;
        if (question_.context.match().own_dead() == true) return own_respawn();
        if (!travel) return {};
        if (*travel <= here) return say("fight.here");
        // "Jinx takes 12 seconds" would be about her.
        return say(is_named_place(question_.destination()) ? "fight.travel" : "fight.travel.to",
                   fmt::arg("place", place_name()), fmt::arg("seconds", to_even(*travel)),
                   fmt::arg("s", plural(*travel)));
    }

    // He goes nowhere before that.
    std::string own_respawn() const {
        const double seconds = question_.context.match().me()->respawns_in.value_or(0);
        return seconds < 1 ? say("fight.self_dead")
                           : say("fight.self_dead.respawns", fmt::arg("seconds", to_even(seconds)),
                                 fmt::arg("s", plural(seconds)));
    }

    // Whoever is called to a monster that isn't there hears that, and not how far its pit is.
    std::string absent_monster() const {
        const std::string_view to = question_.destination();
        const double now = question_.game_time();
        const ObjectiveTimerSet timers = objective_timers(question_.context.match(), now);
        const ObjectiveTimer* timer = timers.find(to, now);
        const bool is_doubtful = timers.is_dragon_uncertain && one_of(to, {"dragon", "elder"});
        if (!timer || is_doubtful || (!timer->is_gone && timer->spawns_at <= now)) return {};
        const std::string told = answer_objective_timer(question_.context, to, question_.locale).conclusion;
        return timer->is_gone ? told : say("join.not_yet", fmt::arg("timer", told));
    }

    bool appears_soon() const {
        constexpr double soon = 60;
        const double now = question_.game_time();
        const ObjectiveTimerSet timers = objective_timers(question_.context.match(), now);
        const ObjectiveTimer* timer = timers.find(question_.destination(), now);
        return timer && !timer->is_gone && timer->spawns_at - now <= soon;
    }

    // Who is ahead in something by at least so much
    void compare(std::string_view key, std::optional<double> own, std::optional<double> enemy, double least,
                 double unit = 1) {
        if (!own || !enemy) return;
        const double lead = *own - *enemy;
        if (std::abs(lead) + 1e-9 < least) return;
        const std::int64_t count = rounded_i64(std::round(std::abs(lead) / unit) * unit);
        factors_.push_back({key, say(fmt::format("fight.{}.{}", key, lead > 0 ? "ally" : "enemy"),
                                     fmt::arg("count", count), fmt::arg("s", plural(static_cast<double>(count))))});
    }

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

    void find_factors() {
        constexpr double grown_up = 16;
        const KnownPlaces::Buffs buffs = places_.buffs_near_destination().value_or(KnownPlaces::Buffs());
        const auto number = [](std::optional<int> count) {
            return count ? std::optional<double>(*count) : std::nullopt;
        };
        const auto by_level = [](double level) { return level; };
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

    Sentences factor_sentences() const {
        Sentences sentences;
        for (const Factor& each : factors_) sentences.push_back(each.sentence);
        return sentences;
    }

    // The first two: nobody reads more while he decides.
    std::string most_useful(std::initializer_list<Sentences> kinds) const {
        constexpr std::size_t most = 2;
        Sentences chosen;
        for (const Sentences& kind : kinds)
            if (!kind.empty() && chosen.size() < most) chosen.push_back(kind.front());
        return sentences_within(chosen, 1000, question_.locale);
    }

    std::vector<const Json*> missing_enemies() const {
        std::vector<const Json*> missing;
        for (const Json& player : question_.facts["players"].items())
            if (is_of_side(player, "enemy") && player["dead"].as_bool() == false && !places_.of(player))
                missing.push_back(&player);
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
            if (player["dead"].as_bool() == true && player["self"].as_bool() != true) dead.push_back(&player);
        std::ranges::stable_sort(dead, {}, [](const Json* player) {
            return (*player)["respawnSec"].as_f64().value_or(std::numeric_limits<double>::infinity());
        });
        return dead;
    }

    Sentences told(const std::vector<const Json*>& players,
                   std::string (FightFacts::*sentence)(const Json&) const) const {
        Sentences sentences;
        for (const Json* player : players) sentences.push_back((this->*sentence)(*player));
        return sentences;
    }

    // Where none of them was ever seen, their names say nothing.
    Sentences unseen_sentences(const std::vector<const Json*>& missing) const {
        const auto was_seen = [](const Json* player) { return (*player)["lastSeen"]["ageSec"].is_number(); };
        if (missing.size() < 2 || std::ranges::any_of(missing, was_seen))
            return told(missing, &FightFacts::unseen_sentence);
        return {say("fight.none_seen", fmt::arg("count", missing.size()))};
    }

    std::string unseen_sentence(const Json& player) const {
        const std::string name = champion_in(player, question_.locale).value_or(say("fight.an_enemy"));
        const Json& seen = player["lastSeen"];
        const auto age = seen["ageSec"].as_f64(), revived = player["revivedSec"].as_f64();
        if (!age || !seen["region"].is_text())
            return revived ? say("known.place.revived", fmt::arg("name", name),
                                 fmt::arg("time", timing_phrase(*revived, question_.locale)))
                           : say("fight.never_seen", fmt::arg("name", name));
        return say("fight.seen", fmt::arg("name", name), fmt::arg("time", timing_phrase(*age, question_.locale)),
                   fmt::arg("region", region_in(text_of(seen["region"]), question_.locale)));
    }

    std::string dead_sentence(const Json& player) const {
        const std::string name = champion_in(player, question_.locale).value_or(say("fight.a_player"));
        const auto seconds = player["respawnSec"].as_f64();
        return seconds && *seconds >= 0 ? say("fight.dead.respawns", fmt::arg("name", name),
                                              fmt::arg("seconds", to_even(*seconds)), fmt::arg("s", plural(*seconds)))
                                        : say("fight.dead", fmt::arg("name", name));
    }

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
        if (const std::string_view soon = objective_soon_there(question_.facts, question_.destination()); !soon.empty())
            sentences.push_back(answer_objective_timer(question_.context, soon, question_.locale).conclusion);
        return sentences;
    }

    std::string spoken_line(const Sentences& spoken) const {
        constexpr std::size_t most_english = 110, most_chinese = 25;
        if (is_english() || spoken.empty()) return sentences_within(spoken, most_english, question_.locale);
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

bool names_a_monster(std::string_view destination) {
    return one_of(destination, {"dragon", "elder", "grubs", "herald", "baron"});
}

std::string_view monster_to_join(const Json& facts, std::string_view destination) {
    for (const Json& objective : facts["objectives"].items())
        if (objective["objective"].as_text() == destination && objective["gone"].as_bool() != true &&
            objective["spawnInSec"].as_f64() == 0.0)
            return text_of(objective["objective"]);
    return objective_soon_there(facts, destination);
}

}
