/*
 * Measures the coach's tick as a whole and several of its parts over one late match made from
 * game_snapshot(). The small benchmarks repeat a single step, such as normalising events, judging
 * the status or gathering facts, on a prepared context. The whole ticks go through TickingCoach,
 * which puts the services together with a manual clock and scripted HTTP answers, so the game's
 * answer needs no network. Several benchmarks also check their result, so that a tick that ends
 * early or a scene that isn't recognised is reported as an error rather than as a good time.
 */
#include <benchmark/benchmark.h>
#include "base/core/atomic_file.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/lanes/status_scene.hpp"
#include "coach/questions/match_facts.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/runtime/coach_tick.hpp"
#include "coach/runtime/status/status_runtime.hpp"
#include "game_snapshot.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/draft/build_plan/plan_runtime.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/live_match.hpp"
#include "support/net/scripted_http.hpp"

// What a tick of the coach costs over a late match of ten players, without the waits for the game.
namespace tarnivel::coach {
namespace {

// Players 0 and 5 get TOP, 1 and 6 JUNGLE and so on, so that other benchmarks can pick a position
// by index.
Json late_match() {
    constexpr const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json snapshot = parse_json(game_snapshot()).value();
    std::size_t player = 0;
    for (Json& each : snapshot.member("allPlayers").items()) each.set("position", positions[player++ % 5]);

    // There are no more towers than these.
    constexpr int all_towers = 22;
    // The counter goes up for TurretKilled alone, since && stops before it for other events. The
    // 23rd such event and later ones are dropped; the first 22 and the events of other kinds stay.
    int towers = 0;
    Json::Items events = snapshot.member("events").member("Events").take_items();
    std::erase_if(
        events, [&](const Json& event) { return event["EventName"] == Json("TurretKilled") && ++towers > all_towers; });
    snapshot.member("events").set("Events", std::move(events));
    return snapshot;
}

void lane_picture(benchmark::State& state) {
    const Json snapshot = late_match();
    const bridge::BridgeState bridge;
    for (auto _ : state) benchmark::DoNotOptimize(run_lcu_cycle(bridge, read_live_match(snapshot)));
}

// What the screen shows in the middle of a fight: all ten champions, and thirty icons more that can't be told for sure
Json busy_frame(const Json& snapshot, int icon_count) {
    // Icon i shows player i % 10, so with 40 icons each player appears four times. The first ten
    // carry a binding authority, the rest an empty one. Progress runs from 0.30 to 0.69, and
    // coordinates move by 60 and 50, so no two icons lie on the same spot.
    constexpr const char *roles[] = {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}, *lanes[] = {"top", "mid", "bot"};
    Json icons = Json::array();
    for (int i = 0; i < icon_count; ++i) {
        const Json& player = snapshot["allPlayers"][i % 10];
        // Sides are told relative to player 0: whoever shares his team is an ally, whichever
        // player is the active one.
        icons.push(Json::object({{"team", player["team"] == snapshot["allPlayers"][0]["team"] ? "ally" : "enemy"},
                                 {"championName", player["championName"]},
                                 {"role", roles[i % 5]},
                                 {"bindingAuthority", i < 10 ? Json("official_roster_unique_token") : Json()},
                                 {"confidence", 0.9},
                                 {"lane_region", lanes[i % 3]},
                                 {"progress", 0.3 + 0.01 * i},
                                 {"game_coord", Json::object({{"x", 3000 + 60 * i}, {"y", 9000 + 50 * i}})}}));
    }
    return Json::object({{"availability", Json::object({{"usable", true}})},
                         {"sourceFrameId", "f1"},
                         {"observedAtMs", 1'000'000},
                         {"minimap_positions", std::move(icons)}});
}

// What is gathered for each question of the player
constexpr std::uint64_t now_ms = 1'000'500;
// The match has to be set before the lines that read context.match(). The frame was observed at
// 1'000'000 and now_ms is 1'000'500, so the evidence is half a second old when the question comes.
CoachLiveContext moment_of_question() {
    CoachLiveContext context;
    context.lcu_cycle.match = live_match(late_match());
    context.map_position_evidence = busy_frame(context.match().told(), 40);
    context.game_time = context.match().game_time.value();
    context.lcu_cycle.role = MatchRole::mid;
    return context;
}

void facts_for_a_question(benchmark::State& state) {
    const CoachLiveContext context = moment_of_question();
    if (build_live_match_facts(context, now_ms, now_ms)["players"].size() != 10) state.SkipWithError("nobody is there");
    for (auto _ : state) benchmark::DoNotOptimize(build_live_match_facts(context, now_ms, now_ms));
}

// From what is known of the match to what pages get
void objective_answer(benchmark::State& state) {
    const CoachLiveContext context = moment_of_question();
    if (answer_objective_fight(context, "baron", "zh-CN", now_ms).stance == "unknown")
        state.SkipWithError("nothing is known of the baron");
    for (auto _ : state) benchmark::DoNotOptimize(answer_objective_fight(context, "baron", "zh-CN", now_ms).to_json());
}

struct JudgedMoment {
    Json snapshot = late_match();
    int icon_count = 40;
    CoachLiveState live;
};

// Puts the match at 600 seconds with everybody alive, makes the chosen player the active one and
// then judges that moment over and over. The inputs are built once; live is the same object in
// each round, so what one round leaves there meets the next.
void judge_again(benchmark::State& state, int player_index, MatchRole role, JudgedMoment& moment) {
    auto& [snapshot, icon_count, live] = moment;
    snapshot.member("gameData").set("gameTime", 600);
    for (Json& each : snapshot.member("allPlayers").items()) each.set("isDead", false);
    const Json player = std::as_const(snapshot)["allPlayers"][player_index];
    snapshot.member("activePlayer").set("summonerName", player["summonerName"]);
    const bridge::BridgeState bridge;
    const LcuCycleResult cycle = run_lcu_cycle(bridge, read_live_match(snapshot));
    // 600 repeats the gameTime set above and 1'000'000 the observedAtMs of busy_frame(), so the
    // frame belongs to the same moment as the tick.
    const TickView tick{cycle.match, cycle.context, role, 600, 1'000'000, "7"};
    const StatusConditions conditions{.in_game = true, .status_lights = true, .requests_are_ready = true};
    const StatusInputs inputs{.lane_assignments = build_live_champion_state(cycle.match),
                              .visual_evidence = busy_frame(snapshot, icon_count)};
    if (!see_status_scene({tick, inputs.visual_evidence, no_record, ""})) state.SkipWithError("the player isn't seen");
    for (auto _ : state) benchmark::DoNotOptimize(judge_status(live, tick, conditions, inputs));
}

void status_judgement(benchmark::State& state, int player_index, MatchRole role) {
    JudgedMoment moment;
    judge_again(state, player_index, role, moment);
}

// A jungler whose next dragon has just appeared, and who has heard of the enemy jungler eight times
void dragon_judgement(benchmark::State& state) {
    JudgedMoment moment;
    // Ten icons leave just those with a binding authority, one for each player.
    moment.icon_count = 10;
    // The dragon falls at 300 and judge_again() sets the clock to 600, so 300 seconds have passed
    // since. The match's other events are replaced, which makes this the one kill on record.
    moment.snapshot.set("events", parse_json(R"({"Events": [{"EventID": 1, "EventName": "DragonKill",
                                                             "EventTime": 300.0, "KillerName": "nobody"}]})")
                                      .value());
    // Sightings come every 10 seconds from 500 to 570, with creep scores from 50 to 57, so they
    // are in order and lie before the judged 600.
    for (int i = 0; i < 8; ++i) {
        const double game_time = 500 + 10 * i;
        moment.live.jungle.tracking.sightings.push_back(
            {Json::object({{"gameTime", game_time}, {"side", "upper"}, {"source", "minimap"}, {"creepScore", 50 + i}}),
             "upper", game_time, 50 + i});
    }
    judge_again(state, 1, MatchRole::jungle, moment);
}

void match_events(benchmark::State& state) {
    const Json snapshot = late_match();
    const LiveMatch match = read_live_match(snapshot);
    for (auto _ : state) benchmark::DoNotOptimize(normalize_domain_events(match));
}

// In a tick in which nothing new has happened
void known_match_events(benchmark::State& state) {
    const Json snapshot = late_match();
    const LiveMatch match = read_live_match(snapshot);
    // Kept across the rounds: the first read meets the whole list of events, the later ones a
    // match already read. A reader made inside the loop would find everything new each time.
    DomainEventReader reader;
    for (auto _ : state) benchmark::DoNotOptimize(reader.read(match));
}

// A plan for the player at the top, whose tasks are measured by events, by creeps and by deaths
Json late_plan(std::size_t task_count) {
    // ids[i] goes with methods[i], and there are five of each, so task_count may be 5 at most;
    // more would read past the arrays.
    constexpr const char *ids[] = {"top_lane_impact", "top_not_behind", "lead_to_tower", "no_low_quality_death",
                                   "sidewave_care"},
                         *methods[] = {"top_lane_kill_assist", "top_cs_lead_minute", "top_tower_convert",
                                       "no_low_quality_death_clean_minute", "sidewave_pick"};
    Json tasks = Json::object(), active = Json::array();
    // Each id enters both places: the phase names its active tasks by id, and tasksById holds what
    // they are. The window of 0 to 7200 seconds covers two hours of play.
    for (std::size_t i = 0; i < task_count; ++i) {
        active.push(ids[i]);
        tasks.set(ids[i], Json::object({{"taskId", ids[i]},
                                        {"name", "任务"},
                                        {"activeWindow", Json::object({{"startSec", 0}, {"endSec", 7200}})},
                                        {"completionMethods",
                                         Json::array({Json::object({{"id", methods[i]}, {"label", "得分"}})})}}));
    }
    return Json::object(
        {{"schemaVersion", "quest_plan_v1"},
         {"planId", "p1"},
         {"role", "TOP"},
         {"phaseGroups",
          Json::array({Json::object({{"phaseId", "post_laning_plan"}, {"activeTaskIds", std::move(active)}})})},
         {"tasksById", std::move(tasks)}});
}

// A coach with its services around it. The members are declared in the order in which they need
// one another: the clock before the bridge, the context before the sidecar, and the coach after
// the services it is given. They are destroyed in reverse, after stop_all() in the destructor.
struct TickingCoach {
    const fs::path folder = fs::temp_directory_path() / "tarnivel-bench";
    ManualClock clock;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    settings::Settings settings{
        folder / "settings.json",
        settings::SettingsDocument(Json::object({{"authSession", Json::object({{"token", "t"}})},
                                                 {"liveClientAuthority", (folder / "authority.pem").string()}}))};
    test::ScriptedHttp http;
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    live_client::LiveClientPoll poll{http, bridge, settings};
    sidecar::SidecarManager sidecar{context, http};
    backend::Service service{http, settings};
    CoachRuntime coach{context, sidecar, poll, service};
    CoachTickStageTracker tracker;
    const std::shared_ptr<std::atomic<bool>> current = std::make_shared<std::atomic<bool>>(true);

    TickingCoach() {
        // The folder must exist before the authority file can be put in it; the settings already
        // name that file.
        fs::create_directories(folder);
        replace_file(folder / "authority.pem", "PEM").value();
        application.managed().manage(std::make_shared<ReminderRuntime>());
        http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", late_match());
        // Held until the constructor returns, so the fields below change together. The game's id
        // is given twice, in the session and on its own, and the two agree.
        const auto inner = bridge.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->gameflow_session = parse_json(R"({"gameData": {"gameId": 7001}})").value();
        inner->gameflow_game_id = 7001;
        inner->map_id = 11;
    }
    ~TickingCoach() { tasks.stop_all(); }

    // Time is moved by hand, 2 seconds before each tick; without that the ticks would happen at
    // one and the same moment.
    void tick() {
        clock.advance(2s);
        run_coach_tick(coach, {Scope(clock), tracker, current}).value();
    }
};

void teach(CoachLiveState& live) {
    Json paragraphs = Json::array();
    for (int level = 1; level <= 18; ++level)
        paragraphs.push(Json::object({{"id", fmt::format("p{}", level)},
                                      {"stage", fmt::format("{}级", level)},
                                      {"kind", "overview"},
                                      {"text", std::string(300, 'x')}}));
    set_teaching_queue(live.tick.mainline.teaching,
                       Json::object({{"cardId", "c1"}, {"revision", "r1"}, {"paragraphs", std::move(paragraphs)}}),
                       "7001:1:1");
}

// From the game's answer to the last stage, its parsing included
void whole_tick(benchmark::State& state, std::size_t task_count, bool has_lesson) {
    TickingCoach ticking;
    if (task_count > 0) {
        // The lock is let go at the end of this block, before the tick, which works on the same
        // coach.
        const auto live = ticking.coach.live.lock();
        live->quests.current_quest_plan = late_plan(task_count);
        live->quests.plan_request_in_flight = true;  // so that the plan stays
    }
    if (has_lesson) teach(*ticking.coach.live.lock());
    ticking.tick();  // the first one prepares the player's reminders
    for (auto _ : state) ticking.tick();
    // These checks look at what the last tick left: it must have reached strategic_tip_gate,
    // measured as many tasks as the plan holds, and have a lesson exactly when one was given. With
    // five tasks, compactLines must have five entries.
    if (ticking.tracker.snapshot(0).stage != "strategic_tip_gate") state.SkipWithError("the tick ended early");
    const Json quests = ticking.coach.live.lock()->quests.last_quest_state;
    if (quests["compactLines"].size() != task_count) state.SkipWithError("the tasks aren't measured");
    if (ticking.coach.live.lock()->tick.mainline.teaching.has_signal() != has_lesson)
        state.SkipWithError("the lesson isn't told");
}

// The same, when the backend is to be asked for a plan
void asking_tick(benchmark::State& state) {
    TickingCoach ticking;
    ticking.bridge.inner.lock()->current_summoner = Json::object({{"puuid", "me"}});
    Json match = late_match();
    // The active player becomes player 2, whom late_match() puts at MIDDLE.
    match.member("activePlayer").set("summonerName", std::as_const(match)["allPlayers"][2]["summonerName"]);
    ticking.http.answer("GET https://127.0.0.1:2999/liveclientdata/allgamedata", match);
    for (auto _ : state) {
        // The requests are emptied before each tick, outside the measured time; a phase then found
        // in queued_phase was put there by this very tick and not by an earlier one.
        state.PauseTiming();
        ticking.coach.live.lock()->tick.mainline.requests = {};
        state.ResumeTiming();
        ticking.tick();
        if (ticking.coach.live.lock()->tick.mainline.requests.queued_phase.empty())
            return state.SkipWithError("nobody was asked");
    }
}

// What the item plan adds to a tick, while the backend thinks about it
void build_plan_share(benchmark::State& state) {
    TickingCoach ticking;
    const Json snapshot = late_match();
    Json client = run_lcu_cycle(ticking.bridge, read_live_match(snapshot)).context;
    client.member("lcuRuntime").set("gameVersion", "16.23.1");
    draft::BuildPlanRuntime plan(ticking.context, ticking.service, [] { return Json(); });
    for (auto _ : state) {
        ticking.clock.advance(1s);
        plan.tick(snapshot, client);
    }
    // The plan must still be waiting after the last round; otherwise the text of the overlay's
    // snapshot is reported as the error.
    const Json told = plan.build_overlay_snapshot();
    if (told["status"].as_text() != "waiting") state.SkipWithError(told.to_text().c_str());
}

BENCHMARK(facts_for_a_question);
BENCHMARK(objective_answer);
BENCHMARK(build_plan_share)->Unit(benchmark::kMicrosecond);
BENCHMARK(asking_tick)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(whole_tick, without_plan, 0, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(whole_tick, one_task, 1, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(whole_tick, five_tasks, 5, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(whole_tick, lesson_and_five_tasks, 5, true)->Unit(benchmark::kMicrosecond);
BENCHMARK(lane_picture)->Unit(benchmark::kMicrosecond);
BENCHMARK(match_events)->Unit(benchmark::kMicrosecond);
BENCHMARK(known_match_events)->Unit(benchmark::kMicrosecond);
// The index and the role must name the same player: late_match() puts 0 at TOP and 1 at JUNGLE.
BENCHMARK_CAPTURE(status_judgement, top, 0, MatchRole::top)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(status_judgement, jungle, 1, MatchRole::jungle)->Unit(benchmark::kMicrosecond);
BENCHMARK(dragon_judgement)->Unit(benchmark::kMicrosecond);

}
}
