/*
 * Checks what the tasks of each role earn from a moment of a match: progress events, soft events
 * and a status. A test takes a moment from match, changes its players, time or events, and builds
 * a task with task_of; earned, told and status then turn the outcome into short texts to compare.
 * Raw events go in through tell, while domain events, lane pressure and positions are set on the
 * moment itself. An evaluation sees the moment as it stands, so a change must come before the call
 * it is meant for, and it stays for the rest of the test.
 */
#include "coach/quests/role_task_metrics.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "task_moment.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Lines = std::vector<std::string>;

// "method label" for each event
Lines told(const std::vector<Json>& events) {
    Lines lines;
    for (const Json& event : events)
        lines.push_back(fmt::format("{} {}", text_of(event["methodId"]), text_of(event["label"])));
    return lines;
}

// more is laid over the two basic fields, which is how a case adds an activeWindow or a
// templateId.
Json task_of(std::string_view id, std::string_view methods, std::string_view more = "{}") {
    return changed(Json::object({{"taskId", id}, {"completionMethods", parsed(methods)}}), more);
}
Lines earned(const Json& task, const TaskMoment& moment) {
    return told(evaluate_role_task_metrics(task, moment.tick()).progress_events);
}
// An absent status reads as an empty text, so a test that expects "" says that the metrics settled
// on none.
std::string status(const Json& task, const TaskMoment& moment) {
    return evaluate_role_task_metrics(task, moment.tick()).status.value_or("");
}

// Index 0 is the player and 1 the direct opponent. The result is a reference into the snapshot, so
// writing to it changes the moment.
Json& player(TaskMoment& moment, std::size_t index) { return moment.snapshot.member("allPlayers").item(index); }

// Ahri, Nami and Vi against Syndra, Lulu and Warwick
TaskMoment match(const char* position, double time) {
    // The player has 62 creeps and the opponent 56, a lead of 6 that many expectations below rest
    // on. With JUNGLE these two are the junglers themselves, so Vi and Warwick must not be added
    // as a second pair.
    TaskMoment moment{.time = time, .snapshot = TaskMoment::lane(position, 62, 56)};
    if (std::string_view(position) == "JUNGLE") return moment;
    for (
        const char* jungler :
        {R"({"summonerName": "Vi", "championName": "Vi", "team": "ORDER", "position": "JUNGLE", "level": 6})",
         R"({"summonerName": "Warwick", "championName": "Warwick", "team": "CHAOS", "position": "JUNGLE", "level": 6})"})
        moment.snapshot.member("allPlayers").push(parsed(jungler));
    return moment;
}

// The time doubles as the EventID, so events of one list need different times to have different
// ids. assisters is JSON text such as ["Ahri"], not a plain name.
std::string kill(double time, std::string_view killer, std::string_view victim, std::string_view assisters = "[]") {
    return fmt::format(
        R"({{"EventID": {0}, "EventName": "ChampionKill", "EventTime": {0}, "KillerName": "{1}", "VictimName": "{2}",
            "Assisters": {3}}})",
        time, killer, victim, assisters);
}
// The killer is fixed as Ahri, the player; a case can vary just the time and the tower.
std::string tower(double time, std::string_view name) {
    return fmt::format(
        R"({{"EventID": {0}, "EventName": "TurretKilled", "EventTime": {0}, "KillerName": "Ahri", "TurretKilled": "{1}"}})",
        time, name);
}
std::string monster(double time, std::string_view name, std::string_view killer) {
    return fmt::format(R"({{"EventID": {0}, "EventName": "{1}", "EventTime": {0}, "KillerName": "{2}"}})", time, name,
                       killer);
}
std::string list(const Lines& events) { return "[" + join(events, ",") + "]"; }

// A lead is earned for its minute, and stays earned when it is gone.
TEST(RoleTaskMetrics, AMinuteOnceWonStaysWon) {
    const Json task = task_of("top_not_behind", R"([{"id": "top_cs_lead_minute"}])");
    TaskMoment moment = match("TOP", 245);
    // At 245 seconds the last full minute is 240, which is where the id's ending and the label's
    // 04:00 come from.
    const Json before = build_task_progress(task, moment.tick());
    EXPECT_EQ(before["progressEvents"].size(), 1u);
    EXPECT_EQ(before["progressEvents"][0]["sourceEventId"], Json("top_cs_lead_minute_240"));
    EXPECT_EQ(before["progressEvents"][0]["label"], Json("04:00 补刀领先敌方上路至少一波"));

    // The progress so far must be handed back as the previous state, since the builder has no
    // other memory of a minute that was won.
    moment.previous = Json::object({{"tasksById", Json::object({{"top_not_behind", before}})}});
    // At 259 seconds the lead still holds, but the minute is still 240 and must not be paid twice.
    // At 305 the opponent has 70 creeps to 62, so the minute of 300 earns nothing and the old
    // event remains alone.
    for (const int their_creeps : {56, 70}) {
        moment.time = their_creeps == 56 ? 259 : 305;
        player(moment, 1).member("scores").set("creepScore", their_creeps);
        EXPECT_EQ(build_task_progress(task, moment.tick())["progressEvents"], before["progressEvents"]);
    }
}

TEST(RoleTaskMetrics, LanersAreHeldAgainstTheirOpponent) {
    // The methods listed here set what can be earned. all_adc asks for a lead of 7, one more than
    // the 6 that match gives, so the carry's lead line is missing from the expectations.
    const char *all_mid = R"([{"id": "mid_cs_not_behind_minute"}, {"id": "mid_cs_lead_minute"},
                              {"id": "mid_level_not_behind_minute"}])",
               *all_adc =
                   R"([{"id": "adc_cs_not_behind_minute"}, {"id": "adc_cs_lead_minute", "minCreepScoreLead": 7}])";
    struct Case {
        const char *name, *position;
        double time;
        Json task;
        Lines expected;
    };
    // Times are cut down to a full minute: 185 and 200 become 03:00, while 179.9 comes before the
    // first minute that counts. Minutes stop at 14:00, so 1500 seconds still yields 14:00. Without
    // the adc_x template the same carry task is worded for somebody watching the ADC, and it pays
    // for the level too, though no method asks for it. mid_lane_pressure lists the level method
    // but pays for the lead alone.
    const Case cases[] = {
        {"too early", "MIDDLE", 179.9, task_of("mid_not_behind", all_mid), {}},
        {"all that the task has",
         "MIDDLE",
         185,
         task_of("mid_not_behind", all_mid),
         {"mid_cs_not_behind_minute 03:00 补刀没有被敌方中路拉开", "mid_cs_lead_minute 03:00 补刀领先敌方中路至少一波",
          "mid_level_not_behind_minute 03:00 等级没有被敌方中路拉开"}},
        {"no later than 14:00",
         "BOTTOM",
         1500,
         task_of("adc_not_behind", all_adc, R"({"templateId": "adc_x"})"),
         {"adc_cs_not_behind_minute 14:00 补刀没有被敌方 ADC 拉开"}},
        {"as a support sees it",
         "BOTTOM",
         300,
         task_of("adc_not_behind", all_adc),
         {"adc_cs_not_behind_minute 05:00 ADC 补刀没有被敌方 ADC 拉开",
          "adc_level_not_behind_minute 05:00 ADC 等级没有被敌方 ADC 拉开"}},
        {"only the lead counts for the lane",
         "MIDDLE",
         200,
         task_of("mid_lane_pressure", R"([{"id": "mid_lane_kill_assist"}, {"id": "mid_cs_lead_minute"},
                                          {"id": "mid_level_not_behind_minute"}])"),
         {"mid_cs_lead_minute 03:00 补刀领先敌方中路至少一波"}},
        {"the carry's economy",
         "BOTTOM",
         600,
         task_of("adc_carry_economy", "[]"),
         {"adc_level_even_8 08:00 8 分钟 ADC 等级不落后敌方 ADC",
          "adc_cs_proxy_lead_8 08:00 8 分钟 ADC 补刀不落后或领先敌方 ADC"}},
    };
    for (const Case& c : cases) EXPECT_EQ(earned(c.task, match(c.position, c.time)), c.expected) << c.name;

    EXPECT_EQ(status(task_of("top_not_behind", "[]"), match("MIDDLE", 300)), "observing") << "nobody is there";
    TaskMoment behind = match("BOTTOM", 900);
    // The opponent now leads by level and by 90 creeps to 62, and at 900 seconds the time for this
    // economy is over, so the task has failed instead of staying open.
    player(behind, 1) = changed(player(behind, 1), R"({"level": 3, "scores": {"creepScore": 90}})");
    EXPECT_EQ(status(task_of("adc_carry_economy", "[]"), behind), "failed");
}

TEST(RoleTaskMetrics, MomentsCountForOneMethod) {
    // All cases share these events. The player, Ahri, kills at 300 and 330 and assists at 310 and
    // 850; she has no part in the kill at 320, so no case expects 05:20. As labels, 700 is 11:40,
    // 850 is 14:10 and 900 is 15:00, so the last two lie beyond the 14:00 where the laning minutes
    // end.
    const std::string events =
        list({kill(300, "Ahri", "Syndra"), kill(310, "Vi", "Syndra", R"(["Ahri"])"), kill(320, "Vi", "Syndra"),
              kill(330, "Ahri", "Warwick"), tower(700, "Turret_TChaos_L1_P3_1"), tower(800, "Turret_TChaos_L0_P3_1"),
              kill(850, "Vi", "Lulu", R"(["Ahri"])"), tower(900, "Turret_TChaos_L1_P2_1")});
    // This window reaches past 14:00. With it the carry is paid for the assist at 850; the case
    // that lists the same method without the window expects nothing.
    const std::string late = R"({"activeWindow": {"startSec": 0, "endSec": 2000}})";
    struct Case {
        const char *name, *position;
        Json task;
        Lines expected;
    };
    // Where a task has both a solo and an assist method, the kill at 300 goes to the solo one
    // alone. The top task has just the assist method and takes the same kill under that. In the
    // same way lead_to_tower lists two tower methods, and the tower at 900 is paid under one of
    // them. The lane Bot is matched whatever its case.
    const Case cases[] = {
        {"in the middle",
         "MIDDLE",
         task_of("mid_lane_pressure",
                 R"([{"id": "mid_lane_kill_assist"}, {"id": "mid_lane_solo_kill"}, {"id": "mid_first_tower"}])"),
         {"mid_lane_solo_kill 05:00 单杀敌方中路", "mid_lane_kill_assist 05:10 参与击杀敌方中路",
          "mid_first_tower 11:40 参与拿下中路一塔"}},
        {"at the top, alone or not",
         "TOP",
         task_of("top_lane_impact", R"([{"id": "top_lane_kill_assist"}])"),
         {"top_lane_kill_assist 05:00 参与击杀敌方上路", "top_lane_kill_assist 05:10 参与击杀敌方上路"}},
        {"a carry in his lane and later",
         "BOTTOM",
         task_of("adc_lane_impact", R"([{"id": "adc_bot_kill_assist"}, {"id": "adc_post_laning_kill_assist"},
                                        {"id": "adc_tower_convert"}])",
                 late),
         {"adc_bot_kill_assist 05:00 参与击杀敌方下路", "adc_bot_kill_assist 05:10 参与击杀敌方下路",
          "adc_post_laning_kill_assist 14:10 参与击杀或助攻", "adc_tower_convert 15:00 团队推掉一座防御塔"}},
        {"a carry who is paid only later",
         "BOTTOM",
         task_of("adc_lane_impact", R"([{"id": "adc_post_laning_kill_assist"}, {"id": "adc_bot_solo_kill"}])"),
         {}},
        {"a support's own lane",
         "UTILITY",
         task_of("bot_breakthrough", R"([{"id": "bot_lane_kill_assist"}])", late),
         {"bot_lane_kill_assist 05:00 参与击杀敌方下路", "bot_lane_kill_assist 05:10 参与击杀敌方下路",
          "bot_lane_kill_assist 14:10 参与击杀敌方下路"}},
        {"a roaming support",
         "MIDDLE",
         task_of("roam_impact", "[]"),
         {"roam_kill_assist 05:00 游走参与击杀中/上", "roam_kill_assist 05:10 游走参与击杀中/上"}},
        {"a support after laning",
         "MIDDLE",
         task_of("roam_impact", R"([{"id": "support_post_laning_roam_kill_assist"}])", late),
         {"support_post_laning_roam_kill_assist 14:10 支援参与击杀或助攻"}},
        {"side lanes",
         "MIDDLE",
         task_of("mid_roam_impact", R"([{"id": "mid_side_lane_kill_assist", "targetLanes": ["Bot"]}])", late),
         {"mid_side_lane_kill_assist 14:10 参与边路击杀或助攻"}},
        {"towers of the middle of the match",
         "MIDDLE",
         task_of("lead_to_tower", R"([{"id": "adc_tower_convert"}, {"id": "top_tower_convert"}])"),
         {"top_tower_convert 15:00 推掉中路防御塔 +15分"}},
        {"the enemy's jungler",
         "MIDDLE",
         task_of("enemy_jungle_pressure", "[]"),
         {"kill_enemy_jungle 击杀/参与击杀敌方打野"}},
    };
    for (const Case& c : cases) {
        // Each case gets a moment of its own, because the position differs and tell changes the
        // moment.
        TaskMoment moment = match(c.position, 1000);
        moment.tell(events);
        EXPECT_EQ(earned(c.task, moment), c.expected) << c.name;
    }
}

// Where a task has none of the methods that a measure is for, its lane is what counts.
TEST(RoleTaskMetrics, OtherTasksCountKillsOfTheirLane) {
    TaskMoment moment = match("MIDDLE", 500);
    // The two kills stand on either side of the sixth level, which is taken to be reached at 360
    // seconds: both count for the lane, and only the second for the level 6 task. The dragon
    // follows that second kill by 30 seconds.
    moment.tell(
        list({kill(200, "Ahri", "Syndra"), kill(360, "Ahri", "Syndra"), monster(390, "DragonKill", "Warwick"),
              tower(420, "Turret_TChaos_L1_P3_1"),
              R"({"EventName": "QuestSoftEvent", "EventTime": 100, "type": "pre_6_top_attempt", "lane": "mid"})"}));
    EXPECT_THAT(earned(task_of("mid_lane_pressure", "[]"), moment),
                ElementsAre("kill_mid 03:20 参与击杀敌方中路 +1", "kill_mid 06:00 参与击杀敌方中路 +1"));
    const Json level_6 = task_of("mid_level6_kill", "[]");
    EXPECT_THAT(earned(level_6, moment), ElementsAre("level6_kill_mid 06:00 6级后参与击杀敌方中路 +1"));
    // Contains is enough here, because the list may hold other soft events, such as one for the
    // attempt at 100 seconds.
    EXPECT_THAT(told(evaluate_role_task_metrics(level_6, moment.tick()).soft_events),
                Contains("tower_record 07:00 推掉中路外塔"));

    // The dragon that Warwick took at 390 counts against the kill at 360 once crossmap_trade is
    // among the active tasks.
    moment.active_task_ids = Json::array({"crossmap_trade"});
    EXPECT_THAT(earned(level_6, moment), IsEmpty()) << "it cost the team a dragon";
    // An unknown task id earns nothing, rather than falling back on the kills of a lane.
    EXPECT_THAT(earned(task_of("unheard_of", "[]"), moment), IsEmpty());
}

TEST(RoleTaskMetrics, JunglersAreHeldAgainstEachOther) {
    const Json economy = task_of("jungle_carry_economy", "[]"), process = task_of("jungle_not_behind", "[]");
    TaskMoment moment = match("JUNGLE", 485);
    // 485 seconds is cut down to the minute of 480, so the sustain line and both checks at 8
    // minutes are due at once.
    EXPECT_THAT(earned(economy, moment), ElementsAre("jungle_carry_sustain_minute 08:00 发育没有被敌方打野拉开",
                                                     "jungle_level_even_8 8 分钟前等级/经济不落后敌方打野",
                                                     "jungle_cs_proxy_lead_8 8 分钟刷野(CS)领先敌方打野"));
    EXPECT_THAT(earned(process, moment),
                ElementsAre("jungle_level_not_behind_minute 08:00 等级没有被敌方打野拉开",
                            "jungle_economy_not_behind_minute 08:00 经济/刷野价值没有被敌方打野拉开"));

    moment.time = 900;
    // The enemy jungler has 78 - 62 = 16 more creeps and the higher level. That fails the carry's
    // task, yet the other task still pays for the economy at 14:00, as that method bears some
    // distance; the level line is gone.
    player(moment, 1) = changed(player(moment, 1), R"({"level": 4, "scores": {"creepScore": 78}})");
    EXPECT_EQ(status(economy, moment), "failed");
    EXPECT_THAT(earned(process, moment),
                ElementsAre("jungle_economy_not_behind_minute 14:00 经济/刷野价值没有被敌方打野拉开"));

    // Nobody to keep up with: nothing is earned for it.
    moment = TaskMoment{.time = 900, .snapshot = TaskMoment::lane("MIDDLE", 62, 56)};
    // The lane was made without match, which would have added Vi and Warwick. Having no opponent
    // leaves both tasks open instead of won or failed.
    for (const Json& task : {economy, process}) {
        EXPECT_THAT(earned(task, moment), IsEmpty());
        EXPECT_EQ(status(task, moment), "observing");
    }
}

TEST(RoleTaskMetrics, ALifeWithoutDeathsIsSureOnlyWhenAllAreTold) {
    const Json scaling = task_of("safe_scaling", R"([{"id": "support_safe_scaling_no_bad_death"}])"),
               careful = task_of("no_low_quality_death", "[]");
    // The snapshot has no deaths field yet. That is treated as not known and not as zero, so
    // nothing is paid even though 14 minutes have passed.
    TaskMoment moment = match("MIDDLE", 840);
    EXPECT_EQ(status(scaling, moment), "observing") << "the scoreboard doesn't say";
    EXPECT_THAT(earned(careful, moment), IsEmpty());

    Json& scores = player(moment, 0).member("scores");
    // A written zero is what makes the claim sure, and both tasks pay at 840 seconds.
    scores.set("deaths", 0);
    EXPECT_THAT(earned(scaling, moment),
                ElementsAre("support_safe_scaling_no_bad_death 14 分钟前没有记录到无收益下路死亡"));
    EXPECT_EQ(status(scaling, moment), "");
    EXPECT_THAT(earned(careful, moment), ElementsAre("no_low_quality_death_clean_minute 14:00 前 3 分钟没有低质死亡"));

    // One second short of 14 minutes the reward for scaling isn't due yet.
    moment.time = 839;
    EXPECT_THAT(earned(scaling, moment), IsEmpty());
    scores.set("deaths", 1);
    EXPECT_EQ(status(careful, moment), "observing") << "a death that no event tells of";
    moment.tell(list({kill(670, "Syndra", "Ahri")}));
    EXPECT_EQ(status(careful, moment), "observing");
    // The status looks back 3 minutes from now. At 839 that reaches to 659 and takes in the death
    // at 670; at 851 it reaches to 671 and the death is out of it. The reward goes by full minutes
    // instead, and the window of 14:00 runs from 660 to 840, so it still has the death.
    moment.time = 851;
    EXPECT_EQ(status(careful, moment), "");
    EXPECT_THAT(earned(careful, moment), IsEmpty()) << "the window of 14:00 has the death";
}

TEST(RoleTaskMetrics, GreatMonstersCountAsTheTaskSays) {
    // Vi's monsters are the team's and Warwick's dragon at 500 is the enemy's. Ahri's two kills
    // come 40 and 41 seconds after that dragon, and the second is of the enemy jungler.
    const std::string events =
        list({monster(300, "HordeKill", "Vi"), monster(360, "DragonKill", "Vi"), monster(500, "DragonKill", "Warwick"),
              kill(540, "Ahri", "Syndra"), kill(541, "Ahri", "Warwick"), monster(660, "DragonKill", "Vi"),
              monster(830, "DragonKill", "Vi"), monster(850, "HeraldKill", "Vi")});
    struct Case {
        const char *task, *methods;
        Lines expected;
    };
    // The team takes three dragons, but the early tasks pay for two at most. Both kills after the
    // enemy's dragon could be a trade, and they are paid as one. The kill of Warwick counts again
    // as a punished invade under jungle_area_control. No case pays for the herald at 850.
    const Case cases[] = {
        {"first_dragon", "[]", {"first_dragon 控下第一条小龙 +10分"}},
        {"early_resources",
         "[]",
         {"early_grubs_group 控下一组三只巢虫 +10分", "early_dragon_1 控下第一条小龙 +10分",
          "early_dragon_2 控下第二条小龙 +10分"}},
        {"grubs_advantage", "[]", {"early_grubs_group 控下一组三只巢虫 +10分"}},
        {"crossmap_trade",
         R"([{"id": "crossmap_objective"}])",
         {"crossmap_objective 反侧拿到资源 +10分", "resource_trade_kill 敌方动资源时击杀换到收益 +10分"}},
        {"resource_loss_minimization",
         "[]",
         {"resource_loss_minimized 拿到一波前期资源 +10分", "resource_trade_kill 敌方动资源时击杀换到收益 +10分"}},
        {"jungle_area_control",
         "[]",
         {"early_grubs_group 控下一组三只巢虫 +10分", "early_dragon_1 控下第一条小龙 +10分",
          "early_dragon_2 控下第二条小龙 +10分", "enemy_invade_punished 野区入口参与击杀敌方打野 +10分"}},
        {"bot_objective_presence",
         R"([{"id": "support_grubs_presence", "objectiveType": "grubs"}])",
         {"support_grubs_presence 05:00 团队拿下一组巢虫"}},
    };
    TaskMoment moment = match("MIDDLE", 1000);
    moment.tell(events);
    for (const Case& c : cases) EXPECT_EQ(earned(task_of(c.task, c.methods), moment), c.expected) << c.task;
}

// A monster of no known type is none that a method asks for, though a missing method asks for none either.
TEST(RoleTaskMetrics, AnUnknownMonsterCountsForNothing) {
    TaskMoment moment = match("MIDDLE", 600);
    moment.domain_events = {
        parsed(R"({"eventType": "objective_taken", "gameTimeSec": 300, "evidence": {"allyObjective": true}})")};
    EXPECT_THAT(earned(task_of("bot_objective_presence", "[]"), moment), IsEmpty());
}

TEST(RoleTaskMetrics, TheFirstPairAtLevel2WinsTheRace) {
    const Json task = task_of("lane_phase_early", R"([{"id": "level2_race_win"}])");
    // All four players in the lane start at the same level, so at first nobody has won the race.
    TaskMoment moment = match("BOTTOM", 100);
    EXPECT_THAT(earned(task, moment), IsEmpty());
    // Index 3 is one of the enemy pair. Holding one of them back at level 1 is enough for the
    // player's pair to be first, at 100 seconds, which is 01:40.
    player(moment, 3).set("level", 1);
    EXPECT_THAT(earned(task, moment), ElementsAre("level2_race_win 01:40 己方下路双人组先到 2 级"));
    // Without a position this enemy can't be placed in the lane, so the pair is incomplete and the
    // race can't be judged.
    moment.snapshot.member("allPlayers").item(3).set("position", "");
    EXPECT_EQ(status(task, moment), "observing");
}

TEST(RoleTaskMetrics, TheFirstFightOfAGrownPlayerCounts) {
    const Json task = task_of("scaling_spike_play", "[]");
    TaskMoment moment = match("MIDDLE", 500);
    moment.tell(list({kill(300, "Ahri", "Syndra"), kill(400, "Ahri", "Syndra"), kill(450, "Ahri", "Syndra")}));
    EXPECT_THAT(earned(task, moment), IsEmpty()) << "level 2";
    // The scoreboard tells just the present level, so the time of a kill matters as well: the one
    // at 300 is too early for level 6, the one at 400 is the first that counts, and the one at 450
    // adds nothing to a task that is done.
    player(moment, 0).set("level", 6);
    const TaskMetricOutcome outcome = evaluate_role_task_metrics(task, moment.tick());
    EXPECT_THAT(told(outcome.progress_events), ElementsAre("spike_play_kill 6级后参与一次击杀"));
    EXPECT_EQ(outcome.progress_events[0]["gameTimeSec"], Json(400.0));
    EXPECT_EQ(outcome.status, "completed");
}

TEST(RoleTaskMetrics, APressedSideLaneWantsThePlayerNear) {
    const Json task = task_of("sidewave_care", "[]", R"({"activeWindow": {"startSec": 840, "endSec": 1500}})");
    TaskMoment moment = match("MIDDLE", 1300);
    EXPECT_EQ(status(task, moment), "observing") << "nobody looks at the lanes";
    // Only bot is under enemy pressure. Its keys are in snake_case and those of the other lanes in
    // camelCase, so both spellings have to be read for the result below.
    moment.lane_pressure = parsed(R"({"lanes": {
        "mid": {"trend": "ally_priority", "sampleCount": 9, "confidence": 1, "allyPriorityPct": 1},
        "top": {"trend": "ally_priority", "sampleCount": 1, "confidence": 1, "allyPriorityPct": 1},
        "bot": {"trend": "enemy_priority", "sample_count": 3, "confidence": 0.8, "enemy_priority_pct": 0.7}}})");
    // 1300 seconds belongs to the minute of 1260, or 21:00. With no position known, the pressure
    // is told as a soft event and earns nothing.
    const TaskMetricOutcome away = evaluate_role_task_metrics(task, moment.tick());
    EXPECT_THAT(away.progress_events, IsEmpty());
    EXPECT_THAT(told(away.soft_events),
                ElementsAre("sidewave_pressure_uncovered 21:00 下路敌方边线压力窗口出现，但未确认你靠近照看"));

    // The dragon pit counts as near the bottom lane, which turns the same window from a soft event
    // into progress.
    moment.client_context = parsed(R"({"selfPosition": {"region": "dragon pit"}})");
    const TaskMetricOutcome near = evaluate_role_task_metrics(task, moment.tick());
    EXPECT_THAT(told(near.progress_events), ElementsAre("sidewave_pressure_window 21:00 靠近下路敌方边线压力窗口"));
    EXPECT_THAT(near.soft_events, IsEmpty());

    // The client's position is cleared so that the minimap is the one source left to show the
    // player near.
    moment.client_context = {};
    moment.screen = parsed(
        R"({"minimap_positions": [{"team": "ally", "champion": "Ahri", "game_coord": {"x": 12000, "y": 3000}, "lane_region": "bot"}]})");
    EXPECT_THAT(earned(task, moment), SizeIs(1)) << "seen on the minimap";
    // 850 is cut down to 840, the very start of the active window, which is still inside it.
    moment.time = 850;
    EXPECT_THAT(earned(task, moment), ElementsAre("sidewave_pressure_window 14:00 靠近下路敌方边线压力窗口"));
}

// Kills by where they happened, which only some sources tell
TEST(RoleTaskMetrics, PlacesOfKillsCountForSideLanes) {
    TaskMoment moment = match("MIDDLE", 1000);
    // The place is written both as the lane and as the evidence's locationLane. The time goes into
    // the key, so the three kills stay three separate events.
    auto kill_at = [](double time, const char* place) {
        return Json::object({{"eventType", "champion_kill_participated"},
                             {"gameTimeSec", time},
                             {"lane", place},
                             {"domainDedupeKey", fmt::format("kill {}", time)},
                             {"evidence", Json::object({{"playerParticipated", true}, {"locationLane", place}})}});
    };
    // One kill for each lane, ten seconds apart, so a label's time tells which was paid: 15:00 is
    // top, 15:10 is mid and 15:20 is bot.
    moment.domain_events = {kill_at(900, "top"), kill_at(910, "mid"), kill_at(920, "bot")};
    const char* window = R"({"activeWindow": {"startSec": 840, "endSec": 1500}})";
    EXPECT_THAT(earned(task_of("sidewave_care", "[]", window), moment),
                ElementsAre("sidewave_pick 15:00 边线参与击杀敌方上路 +10分",
                            "sidewave_pick 15:20 边线参与击杀敌方下路 +10分"));
    EXPECT_THAT(earned(task_of("mid_lane_priority", "[]"), moment),
                ElementsAre("mid_lane_pick 15:10 中线附近参与击杀 +10分"));
    // The strong side is written as " Bot", with a space and a capital, and must still match bot.
    // It narrows the two side lanes to one, so the kill at the top isn't paid.
    const Json cover =
        changed(task_of("strongside_cover", "[]", window), R"({"sourceEvidence": {"strongsideLane": " Bot"}})");
    EXPECT_THAT(earned(cover, moment), ElementsAre("strongside_cover_pick 15:20 边线参与击杀敌方下路 +10分"));
}

}
}
