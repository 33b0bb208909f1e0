/*
 * Measures the search for the health at which a combo kills, by itself for two champions and then
 * inside a complete answer to a player's question. kill_line_of() prepares the fight once and
 * times find_kill_line(), which calls the combo's damage for one health after another. The other
 * benchmark goes in each round from the facts of the match through the plan and the first answer
 * to answer_with_combo().
 */
#include <benchmark/benchmark.h>
#include "coach/combo/test_fight.hpp"
#include "coach/questions/combos/combo_answer.hpp"
#include "coach/questions/combos/combo_intent.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/question_match.hpp"

// A question about a kill plays the same combo from many healths, while the player waits for the answer.
namespace tarnivel::coach {
namespace {

void kill_line_of(benchmark::State& state, const char* champion, const char* combo) {
    TestFight fight(champion, combo);
    fight.items({3078, 3071, 3153, 6692, 6676, 3036}).with({280, 60, 170, 16});
    // 3200 is given three times, as the target's health here, to the scenario and to the search;
    // the three have to change together.
    fight.target.target = {.armor = 90, .bonus_armor = 60, .magic_resist = 50, .health = 3200, .bonus_health = 700};
    const ComboFight asked = fight.fight();
    const DamageAtHealth damage = combo_damage(asked, new_combo_scenario(3200));
    // Counts how often the combo is played. kAvgIterations below divides the sum by the
    // iterations, so 30 runs in 3 iterations are shown as 10.
    int runs = 0;
    for (auto _ : state) {
        const KillLine line = find_kill_line(3200, 1.05, [&](double health) {
            ++runs;
            return damage(health);
        });
        if (line.status != KillLine::Status::found) state.SkipWithError("there is no kill line");
    }
    state.counters["runs"] = benchmark::Counter(runs, benchmark::Counter::kAvgIterations);
}

BENCHMARK_CAPTURE(kill_line_of, darius, "darius", "E W AA Q AA AA AA R")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(kill_line_of, zed, "zed", "R W E Q AA E AA Q")->Unit(benchmark::kMillisecond);

// All that the program does itself for such a question; the player names no combo, so each that he can use is tried.
void answer_to_a_kill_question(benchmark::State& state) {
    QuestionMatch match;
    match.set(
        2, R"({"championName": "Darius", "rawChampionName": "game_character_displayname_Darius", "level": 16, "items":
        [{"itemID": 3078, "slot": 0, "count": 1}, {"itemID": 3071, "slot": 1, "count": 1}, {"itemID": 3153, "slot": 2, "count": 1}]})");
    // A reference into the document, so the abilities and stats are set in the match itself. That
    // must be finished before match.read().
    Json& player = match.document.member("activePlayer");
    for (const char* slot : {"Q", "W", "E", "R"}) player.member("abilities").member(slot).set("abilityLevel", 3);
    for (const auto& [stat, value] : {std::pair("critChance", 0.0), {"attackSpeed", 1.1}, {"armor", 80.0}})
        player.member("championStats").set(stat, value);
    match.read();
    const Json planned = parsed(R"({"family": "combat_budget", "targetRef": "p7"})");
    for (auto _ : state) {
        const Json facts = build_live_match_facts(match.context, 1000, 1000);
        const Json plan = plan_with_combo_intent("能秒吗", planned, {});
        const QuestionInputs inputs{match.context, plan, facts, "7:1000", "zh-CN", 2, 1000};
        const Json answer = answer_with_combo(inputs, answer_question(inputs).value());
        if (!answer["evidence"]["killLine"].is_object()) state.SkipWithError("there is no kill line");
    }
}
BENCHMARK(answer_to_a_kill_question)->Unit(benchmark::kMillisecond);

}
}
