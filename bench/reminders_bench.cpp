/*
 * Times two things: one evaluation of 200 rules, and the way from a sentence to a preview beside
 * 500 rules. Both take their rules from one table of conditions. For the evaluation a match is
 * read once, and each iteration then moves the clocks on by a second and calls
 * evaluate_reminder_rules with the same engine state. For the preview each iteration calls
 * run_reminder_authoring twice on one AuthoringState, and a ticket ties the second call to the
 * first.
 */
#include <benchmark/benchmark.h>
#include "base/core/json.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/reminders/authoring/authoring_turn.hpp"
#include "coach/reminders/engine/evaluation.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "game_snapshot.hpp"
#include "services/bridge/bridge_state.hpp"

// What it costs to hold a full library of reminders against a late match, once every second.
namespace tarnivel::coach {
namespace {

// Each entry is the whole list of conditions of one rule; where it has two, the rule's "and" joins
// them. The 15 entries are taken in turn, so among 200 rules the first five come 14 times and the
// others 13 times. A new entry shifts which rule number gets which conditions, and it has to pass
// validate_reminder_rules.
constexpr const char* conditions[] = {
    R"([{"kind": "at_time", "value": 2100, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "interval", "value": 90, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "stat", "metric": "level", "value": 16, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "stat", "metric": "lane_return", "value": 15, "team": "enemy", "position": "self", "compare": "lte"}])",
    R"([{"kind": "item", "itemId": 3157, "team": "enemy", "position": "any", "compare": "gte"}])",
    R"([{"kind": "event", "event": "BaronKill", "byTeam": "enemy", "actorFilter": false, "team": "my",
         "position": "self", "compare": "gte"}])",
    R"([{"kind": "objective_spawn", "objective": "dragon", "value": 60, "team": "my", "position": "self",
         "compare": "gte"}])",
    R"([{"kind": "death", "team": "enemy", "position": "JUNGLE", "compare": "gte"},
        {"kind": "before_time", "value": 3000, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "alive_advantage", "value": 2, "team": "my", "position": "self", "compare": "gte"},
        {"kind": "stat", "metric": "gold", "value": 1300, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "team_diff", "metric": "item_gold", "value": 2000, "team": "my", "position": "self", "compare": "gte",
         "my": [{"position": "any", "weight": 1}], "enemy": [{"position": "any", "weight": 1}]}])",
    R"([{"kind": "lane_over_river", "side": "enemy", "lane": "any", "holdSeconds": 5, "selfNearby": false,
         "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "lane_wave", "lane": "any", "state": "priority_ally", "holdSeconds": 3}])",
    R"([{"kind": "enemy_role_unseen", "mode": "roam", "team": "enemy", "position": "MID"}])",
    R"([{"kind": "enemy_role_unseen", "mode": "roam", "team": "enemy", "position": "TOP"}])",
    R"([{"kind": "enemy_role_unseen", "mode": "roam", "team": "enemy", "position": "SUPPORT"}])"};

Json full_library() {
    Json rules = Json::array();
    // The doubled braces are an escape of fmt::format, so rule 7 gets the text "Reminder 7: look
    // at {champion}", with the single braces still in it.
    for (int number = 0; number < 200; ++number)
        rules.push(Json::object({{"id", fmt::format("rule-{}", number)},
                                 {"text", fmt::format("Reminder {}: look at {{champion}}", number)},
                                 {"enabled", true},
                                 {"cooldownSec", 30},
                                 {"op", "and"},
                                 {"conditions", parse_json(conditions[number % std::size(conditions)]).value()}}));
    // The check runs once, ahead of the loop, so it is no part of the time of a pass.
    validate_reminder_rules(rules).value();
    return rules;
}

// A frame of the minimap with all ten champions, two for each lane and the junglers
Json minimap(const Json& snapshot) {
    // The bottom lane stands here twice because two players of a team share it.
    constexpr const char* lanes[] = {"top", "jungle", "mid", "bot", "bot"};
    Json icons = Json::array();
    for (const Json& player : snapshot["allPlayers"].items()) {
        // The number of icons so far serves as the index of the player. The first five count as
        // allies, whatever team the snapshot names, so the list has to begin with them. The index
        // modulo five picks the lane: index 6 is an enemy in the jungle.
        const bool is_ally = icons.size() < 5;
        icons.push(Json::object({{"champion", player["championName"]},
                                 {"team", is_ally ? "ally" : "enemy"},
                                 {"lane_region", lanes[icons.size() % 5]},
                                 {"progress", is_ally ? 0.45 : 0.55},
                                 {"confidence", 0.9},
                                 {"game_coord", Json::object({{"x", 7000.0}, {"y", 7400.0}})}}));
    }
    return Json::object({{"availability", Json::object({{"usable", true}})},
                         {"sourceFrameId", "f"},
                         {"minimap_positions", std::move(icons)}});
}

// Where everybody is, and the minions of all lanes
Json map_readings() {
    Json people[2] = {Json::array(), Json::array()};
    // Index 0 to 4 goes to the allies and 5 to 9 to the enemies. They all stand on the spot that
    // the icons of minimap() give too, so the two sources agree.
    for (int index = 0; index < 10; ++index)
        people[index / 5].push(Json::object({{"index", index},
                                             {"key", "ahri"},
                                             {"speed", 345},
                                             {"sighted", Json::object({{"ageS", 0.0}, {"x", 7000}, {"y", 7400}})}}));
    Json waves = Json::object();
    for (const char* lane : {"top", "mid", "bot"})
        waves.set(lane, parse_json(R"({"ageMs": 400, "push": "ally", "source": "dots", "positionSource": "observed",
                                       "meet": 0.5, "allyDots": 3, "enemyDots": 3})")
                            .value());
    // The time of the minimap frame and the game time of the battlefield are not set here;
    // reminder_pass sets both anew for each second.
    return Json::object({{"battlefield", Json::object({{"team", "ORDER"},
                                                       {"observationCurrent", true},
                                                       {"allies", std::move(people[0])},
                                                       {"enemies", std::move(people[1])}})},
                         {"selfCurrentPosition", Json::object({{"x", 3600}, {"y", 11200}, {"ageSec", 0.0}})},
                         {"laneWaves", std::move(waves)}});
}

void reminder_pass(benchmark::State& state) {
    constexpr const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json snapshot = parse_json(game_snapshot()).value();
    std::size_t player = 0;
    // Positions are dealt out in the order of the list, five to a team, and the riotId is made
    // from the summoner name. This has to come before read_live_match, so that the match read from
    // the snapshot has them.
    for (Json& each : snapshot.member("allPlayers").items()) {
        each.set("position", positions[player++ % 5]);
        each.set("riotId", fmt::format("{}#EUW", *std::as_const(each)["summonerName"].as_text()));
    }
    const Json rules = full_library();
    const bridge::BridgeState bridge;
    // Read once, ahead of the loop, which changes just the game time in it. The cost of reading a
    // match is therefore not in the figure.
    LcuCycleResult cycle = run_lcu_cycle(bridge, read_live_match(snapshot));

    Json receipt = minimap(snapshot), readings = map_readings();
    // It lives through the whole loop, so what the engine keeps from one second is there in the
    // next. A new state in each pass would time the first look at a match again and again.
    ReminderEngineState reminders;
    // Game time and wall clock move together, by one second and 1000 ms a pass. Both are raised
    // before they are used, so the first pass sees 2001 and 1'000'001'000.
    double game_time = 2000;
    std::uint64_t now_ms = 1'000'000'000;
    std::size_t fired = 0;
    for (auto _ : state) {
        // The snapshot and the match that was read from it get the same time, or the two would
        // drift apart.
        snapshot.member("gameData").set("gameTime", game_time += 1);
        cycle.match.game_time = game_time;
        // now_ms is raised inside this object, so the receipt has to be stamped after it, or it
        // would carry the time of the pass before. The spawn stays at 2200: 199 seconds ahead in
        // the first pass, reached in the 200th and in the past from then on.
        const Json cycles = Json::object(
            {{"gameId", "7"},
             {"available", true},
             {"observedGameTime", game_time},
             {"observedAtMs", now_ms += 1000},
             {"cycles", Json::array({Json::object({{"objective", "dragon"}, {"spawnAtGameTime", 2200.0}})})}});
        receipt.set("observedAtMs", now_ms);
        // Without these two lines the readings would fall one second further behind the match with
        // each pass.
        readings.set("minimapFrameTime", game_time);
        readings.member("battlefield").set("gameTime", game_time);
        fired += evaluate_reminder_rules(reminders, {.match = cycle.match,
                                                     .evidence = cycle.context,
                                                     .objective_cycles = cycles,
                                                     .rules = rules,
                                                     .role = MatchRole::mid,
                                                     .game_id = "7",
                                                     .now_ms = now_ms,
                                                     .is_english = true,
                                                     .receipt = receipt,
                                                     .readings = &readings})
                     .size();
    }
    // A total over the whole run and not a rate, so it grows with the number of iterations.
    state.counters["fired"] = static_cast<double>(fired);
}

BENCHMARK(reminder_pass)->Unit(benchmark::kMicrosecond);

// From a sentence to what the player sees of it, beside a plan that he has filled for years
void a_sentence_becomes_a_preview(benchmark::State& state) {
    Json rules = Json::array();
    for (int number = 0; number < 500; ++number)
        rules.push(Json::object({{"id", fmt::format("rule-{}", number)},
                                 {"text", fmt::format("Reminder {}", number)},
                                 {"enabled", true},
                                 {"cooldownSec", 30},
                                 {"op", "and"},
                                 {"conditions", parse_json(conditions[number % std::size(conditions)]).value()}}));
    // The sentence asks for a reminder to check the position at level six, with a cooldown of two
    // minutes.
    const Json begin = Json::object({{"op", "reminders_parse_begin"}, {"text", "我到六级提醒我检查位置；冷却两分钟"}});
    // No parsed rule comes with this result, only the word that parsing failed. The loop still
    // insists on a preview, so that has to come from what the authoring itself makes of the
    // sentence.
    Json result = Json::object({{"op", "reminders_parse_preview"}, {"parseFailed", true}});
    // Stores nothing and returns at once, so no disk is in the measured time.
    const SaveRules save = [](const SharedRules&) { return Result<>(); };
    AuthoringState talk;
    std::uint64_t now_ms = 1'000'000;
    for (auto _ : state) {
        // Made inside the timing, from the same 500 rules in each pass. Both calls below get this
        // one object and the same time.
        const auto seen = std::make_shared<const Json>(rules);
        now_ms += 10'000;
        // The first call has to come first, as its reply holds the ticket that the second one must
        // show. The result object is reused, and set() replaces the ticket of the pass before.
        result.set("ticket", (*run_reminder_authoring(talk, {begin, "1:7", seen, now_ms}, save))["ticket"]);
        const Json reply = run_reminder_authoring(talk, {result, "1:7", seen, now_ms}, save).value();
        if (reply["kind"] != Json("preview")) state.SkipWithError("no preview");
    }
}
BENCHMARK(a_sentence_becomes_a_preview)->Unit(benchmark::kMillisecond);

}
}
