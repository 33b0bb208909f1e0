#pragma once
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "coach/facts/coach_live_context.hpp"
#include "coach/questions/advice_asked.hpp"
#include "coach/questions/answer_families.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/plan_of_words.hpp"
#include "coach/questions/said_state.hpp"
#include "coach/questions/yes_or_no.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

// The language in which he asks
inline std::string_view locale_of(std::string_view words) { return is_ascii(words) ? "en-US" : "zh-CN"; }

// What he hears as the answer, with the yes or no that he asks for; where there is none, why
inline std::string line_with_yes_or_no(const QuestionInputs& asked) {
    const auto answer = answer_question(asked);
    return answer ? std::string(text_of(begin_with_yes_or_no(asked.plan, asked.locale, *answer)["voiceLine"]))
                  : answer.error().cause();
}

// A match of ten players at 11:40, in which nothing has happened and nobody is seen on the map. The player is Ahri in
// the middle lane, the third of the first team.
struct QuestionMatch {
    QuestionMatch() {
        constexpr const char *champions[] = {"Garen",  "Vi",      "Ahri",   "Jinx",    "Thresh",
                                             "Darius", "Lee Sin", "Syndra", "Caitlyn", "Nautilus"},
                             *positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
        Json players = Json::array();
        for (std::size_t i = 0; i < 10; ++i)
            players.push(Json::object(
                {{"riotId", fmt::format("P{}#EUW", i)},
                 {"riotIdGameName", fmt::format("P{}", i)},
                 {"championName", champions[i]},
                 {"rawChampionName", fmt::format("game_character_displayname_{}", champions[i])},
                 {"position", positions[i % 5]},
                 {"team", i < 5 ? "ORDER" : "CHAOS"},
                 {"isDead", false},
                 {"respawnTimer", 0.0},
                 {"level", 9},
                 {"items", parsed(R"([{"itemID": 1056, "count": 1, "price": 400, "displayName": "Doran's Ring"}])")},
                 {"scores", parsed(R"({"kills": 1, "deaths": 1, "assists": 1, "creepScore": 80, "wardScore": 4.5})")},
                 {"summonerSpells", parsed(R"({"summonerSpellOne": {"displayName": "Flash"},
                                               "summonerSpellTwo": {"displayName": "Heal"}})")}}));
        document = parsed(R"({"activePlayer": {"riotId": "P2#EUW", "level": 9, "currentGold": 400.0,
                "abilities": {"Q": {"abilityLevel": 1}, "W": {"abilityLevel": 1}, "E": {"abilityLevel": 1},
                              "R": {"abilityLevel": 1}},
                "championStats": {"currentHealth": 800.0, "maxHealth": 1000.0, "moveSpeed": 345.0, "attackDamage": 70.0,
                                  "abilityPower": 100.0, "resourceType": "MANA", "resourceValue": 500.0,
                                  "resourceMax": 900.0, "magicPenetrationPercent": 1.0,
                                  "bonusMagicPenetrationPercent": 1.0, "magicPenetrationFlat": 0.0,
                                  "armorPenetrationPercent": 1.0, "bonusArmorPenetrationPercent": 1.0,
                                  "armorPenetrationFlat": 0.0}},
            "events": {"Events": []}, "gameData": {"gameMode": "CLASSIC", "mapNumber": 11, "gameVersion": "16.15.1"}})");
        document.set("allPlayers", std::move(players));
        context.lcu_cycle.role = MatchRole::mid;
        context.sightings.game_key = "7";
        at(700);
    }

    void at(double game_time) {
        context.game_time = game_time;
        document.member("gameData").set("gameTime", game_time);
        read();
    }
    void set(std::size_t player, const char* changes) {
        Json& entry = document.member("allPlayers").item(player);
        entry = changed(entry, changes);
        read();
    }
    void dies(std::size_t player, double respawns_in = 20) {
        set(player, fmt::format(R"({{"isDead": true, "respawnTimer": {}}})", respawns_in).c_str());
    }
    void happened(const char* events) {
        document.set("events", Json::object({{"Events", parsed(events)}}));
        read();
    }
    void read() { context.lcu_cycle.match = live_match(document); }
    // Where the waves meet, from the own base (0) to the enemies' (1)
    void waves(double top, double mid, double bot) {
        const auto wave = [](double meet) { return Json::object({{"source", "dots"}, {"meet", meet}}); };
        context.map_position_evidence = parsed(R"({"minimap_waves": {"available": true, "frame_age_ms": 100}})");
        context.map_position_evidence.member("minimap_waves")
            .set("by_side",
                 Json::object({{"blue", Json::object({{"top", wave(top)}, {"mid", wave(mid)}, {"bot", wave(bot)}})}}));
    }

    // What such a plan is answered with; where it isn't, why
    std::string told(const Json& plan, std::string_view locale) const {
        const Json facts = build_live_match_facts(context, 1000, 1000);
        const auto answer = answer_question({context, plan, facts, "7:1", locale, 2, 1000});
        return answer ? std::string(text_of((*answer)["voiceLine"])) : answer.error().cause();
    }

    Json document;  // as the game tells the match; after changes it is read again
    CoachLiveContext context;
};

// He asks for advice, in words that were understood as a question of this family, or as none.
struct AskedForAdvice : QuestionMatch, testing::Test {
    Json plan_of(std::string_view words, std::string_view family = "not_question") const {
        return plan_with_advice(Said(words, build_live_match_facts(context, 1000, 1000)),
                                Json::object({{"family", family}}));
    }
    std::string ask(std::string_view words, std::string_view family = "not_question") const {
        return told(plan_of(words, family), locale_of(words));
    }
    void expect(std::initializer_list<std::pair<const char*, const char*>> cases,
                std::string_view family = "not_question") const {
        for (const auto& [words, expected] : cases)
            EXPECT_THAT(ask(words, family), testing::HasSubstr(expected)) << words;
    }
};

// He asks anything, and the program understands his words by itself.
struct AskedInWords : QuestionMatch, testing::Test {
    std::string ask(std::string_view words) const {
        Json facts = build_live_match_facts(context, 1000, 1000);
        const Json plan = plan_of_words(Said(words, facts), context.match());
        CoachLiveContext as_he_says = context;
        take_said_state(plan, as_he_says.lcu_cycle.match, facts);
        return line_with_yes_or_no({as_he_says, plan, facts, "7:1", locale_of(words), 2, 1000});
    }
    void expect(std::initializer_list<std::pair<const char*, const char*>> cases) const {
        for (const auto& [words, expected] : cases) EXPECT_THAT(ask(words), testing::HasSubstr(expected)) << words;
    }
};

}
