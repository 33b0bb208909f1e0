/*
 * Plays short matches against the judges of the training challenges and compares the records they
 * show. TrainedMatch collects game events and the current advice, and nothing is judged until at()
 * hands them over with a time. The judge keeps its sessions and records from one call to the next,
 * so the order of kills, advice and at() calls is part of what is tested. The last test covers the
 * toasts, which share a set of what was already told.
 */
#include <gmock/gmock.h>
#include "coach/facts/domain_events.hpp"
#include "coach/jungle/lane_plan.hpp"
#include "coach/quests/training_challenge/chance_reasons.hpp"
#include "coach/quests/training_challenge/judge.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

// A match of both teams, judged for one challenge
struct TrainedMatch {
    // The tier is looked up in the challenge and the judge is made from it, so the challenge has
    // to be set first. Members are initialised in the order of their declaration below, not in the
    // order of this list.
    explicit TrainedMatch(std::string_view id, std::string_view tier_name = "gold_plus")
        : challenge(training_challenge_or_default(id)),
          tier(challenge.tier_or_first(tier_name)),
          judge(make_challenge_judge(challenge)) {}

    void kill(double time, const char* killer, const char* victim) {
        tell(Json::object({{"EventName", "ChampionKill"}, {"KillerName", killer}, {"VictimName", victim}}), time);
    }
    // The event is only stored here. Its time may lie before the last at(), which is how a test
    // tells the judge something late.
    void tell(Json event, double time) {
        // The number of events so far serves as the id, so ids count up from 0 in the order of
        // telling, whatever the event times are.
        event.set("EventID", events.size());
        event.set("EventTime", time);
        events.push(std::move(event));
    }

    // The wall clock goes as the game's does, unless it is told otherwise.
    void at(double time, std::optional<std::uint64_t> now_ms = {}) {
        // The snapshot is built anew from the players and all events so far, so the judge meets
        // old events again on every call and must not count them twice.
        Json snapshot = players;
        snapshot.set("events", Json::object({{"Events", events}}));
        const auto domain_events = normalize_domain_events(live_match(snapshot));
        now = now_ms.value_or(static_cast<std::uint64_t>(time * 1000));
        judge->judge({.events = domain_events,
                      .game_time = time,
                      .now_ms = now,
                      .tells_every_death = tells_every_death,
                      .resource_light = light ? &*light : nullptr,
                      .gank_light = light ? &*light : nullptr},
                     tier);
    }
    // The advice stays in force for every later at() until it is replaced. The same light is
    // passed as resource and gank advice.
    void advise(const char* state_key, const char* evidence = "{}") {
        light = build_status_light_entry(
            Json::object({{"stateKey", state_key}, {"tone", "go"}, {"evidence", parsed(evidence)}}), 1, 1);
    }

    std::vector<std::string> records() const {
        // The view is kept in a local because the loop walks records that live inside it.
        const Json shown = view();
        std::vector<std::string> found;
        for (const Json& record : shown["records"].items()) found.emplace_back(*record["summary"].as_text());
        return found;
    }
    Json view() const { return judge->view(now); }

    const TrainingChallenge& challenge;
    const ChallengeTier& tier;
    std::unique_ptr<ChallengeJudge> judge;
    std::uint64_t now = 0;
    bool tells_every_death = true;
    std::optional<StatusLightEntry> light;
    Json events = Json::array();
    const Json players = parsed(R"({"activePlayer": {"summonerName": "Me"}, "allPlayers": [
        {"summonerName": "Me", "championName": "Ahri", "team": "ORDER", "position": "MIDDLE"},
        {"summonerName": "Friend", "championName": "Jinx", "team": "ORDER", "position": "BOTTOM"},
        {"summonerName": "Top", "championName": "Darius", "team": "CHAOS", "position": "TOP"},
        {"summonerName": "Jungle", "championName": "Vi", "team": "CHAOS", "position": "JUNGLE"},
        {"summonerName": "Mid", "championName": "Syndra", "team": "CHAOS", "position": "MIDDLE"},
        {"summonerName": "Support", "championName": "Lulu", "team": "CHAOS", "position": "UTILITY"}]})");
};

TEST(TrainingJudges, CountThePlayersPartInKillsWhereTheyMatter) {
    struct Case {
        const char *challenge, *tier;
        std::vector<std::string> records;
    };
    // Victim and lane decide what counts. Syndra's death is lane impact for the mid player and a
    // roam for the support, and Darius's is a roam for mid. The kill at 300 was made without the
    // player and helps nobody. Without enough success by 840 a miss is written for 14:00.
    const Case cases[] = {
        {"mid_lane_impact", "gold_plus", {"03:20 中路对拼 · 已打出", "06:40 中路对拼 · 已打出"}},
        {"top_lane_impact", "master", {"08:20 上路对拼 · 已打出", "14:00 上路对拼 · 未打出"}},
        {"adc_bot_lane_impact", "gold_plus", {"14:00 下路对拼 · 未打出"}},
        {"mid_roam_impact", "gold_plus", {"08:20 上路游走 · 已打出"}},
        {"support_roam_impact", "gold_plus", {"03:20 中路游走 · 已打出", "06:40 中路游走 · 已打出"}},
    };
    for (const Case& c : cases) {
        TrainedMatch match(c.challenge, c.tier);
        match.kill(179, "Me", "Mid");  // too early
        match.kill(200, "Me", "Mid");
        match.kill(300, "Friend", "Support");  // without him
        match.kill(400, "Me", "Mid");
        match.kill(450, "Me", "Jungle");
        // The kills at 200 and 400 reach the judge in the same call and still get a record each,
        // under their own times.
        match.at(460);
        match.kill(500, "Me", "Top");
        match.at(510);
        match.at(840);
        // The call at 840 has closed the last window. A kill from 835 that is told only afterwards
        // doesn't turn the miss into a success.
        match.kill(835, "Me", "Top");  // told too late
        match.at(845);
        EXPECT_EQ(match.records(), c.records) << c.challenge;
        EXPECT_EQ(match.view()["status"], "capped");
    }
}

TEST(TrainingJudges, JudgeEachStretchWithoutADeathAndNoneThatTheyCantJudge) {
    TrainedMatch match("mid_loss_control");
    match.at(359);
    EXPECT_THAT(match.records(), ElementsAre());
    // The first stretch ends at 360 exactly. At 359 there was no record yet, and a death half a
    // second later falls into the stretch up to 600.
    match.at(360);
    match.kill(360.5, "Mid", "Me");  // belongs to the second stretch
    match.at(600);
    // From here on the judge is told that deaths may be missing, so silence no longer proves that
    // there was none.
    match.tells_every_death = false;
    match.at(900);
    // The first stretch had no death. The second has one about whose worth these events say
    // nothing, and the third can't vouch for its deaths. Both are recorded as lacking data and not
    // as missed.
    EXPECT_THAT(match.records(),
                ElementsAre("06:00 止损检查 · 已稳住", "10:00 止损检查 · 资料不足", "14:00 止损检查 · 资料不足"));
    const Json view = match.view();
    // Only the judged stretch is an attempt. The two others are counted apart, but they use up the
    // remaining chances all the same.
    EXPECT_EQ(view["progress"]["attempts"], 1);
    EXPECT_EQ(view["progress"]["unassessedCheckpoints"], 2);
    EXPECT_EQ(view["progress"]["remainingAttempts"], 0);
    EXPECT_EQ(view["records"][1]["segmentLabel"], "06:00-10:00");
    EXPECT_EQ(view["records"][1]["lane"], "mid");
}

TEST(TrainingJudges, AThrownAwayLifeIsAMissedStretch) {
    const auto judge = make_challenge_judge(training_challenge_or_default("loss_control"));
    // The deaths are out of order on purpose: the reason must name the earliest worthless one, 90
    // seconds or 01:30, and not the first in the list. The one at 400 belongs to the second
    // stretch.
    const Json deaths = parsed(R"([
        {"eventType": "player_death", "gameTimeSec": 200, "evidence": {"deathQuality": "low_value_confirmed"}},
        {"eventType": "player_death", "gameTimeSec": 90, "evidence": {"deathQuality": "low_value_confirmed"}},
        {"eventType": "player_death", "gameTimeSec": 400, "evidence": {"deathQuality": "valuable_confirmed"}}])");
    // A single call at 700 settles both stretches that have ended by then, at 360 and at 600.
    judge->judge({.events = deaths.items(), .game_time = 700, .tells_every_death = true}, {});
    const Json records = judge->view(0)["records"];
    EXPECT_EQ(records[0]["primaryReason"], "01:30 出现无收益阵亡。");
    EXPECT_EQ(records[0]["result"], "missed");
    EXPECT_EQ(records[1]["result"], "success") << "it was worth it";
}

TEST(TrainingJudges, AGankChanceIsTakenInTimeOrGone) {
    TrainedMatch match("gank_opportunity_control");
    match.advise("gank_window_pending_top");
    match.at(199);
    EXPECT_TRUE(match.records().empty()) << "not yet a chance";
    match.advise("gank_window_go_top", R"({"topLane": {"enemyHealthMin": 0.3}})");
    match.at(200);
    // The same advice one second later continues the open chance and doesn't start a second one.
    match.at(201);
    EXPECT_THAT(match.records(), ElementsAre("03:20 上路抓人机会 · 观察中"));
    EXPECT_EQ(match.view()["records"][0]["primaryReason"], "目标路敌方血量偏低。");
    match.at(232.7);
    // A chance lasts 45 seconds. Opened at 200 it ends at 245, which leaves 12.3 at 232.7.
    EXPECT_EQ(match.view()["activeSessions"][0]["expiresInSec"], 12.3);

    match.kill(230, "Me", "Mid");  // elsewhere
    match.at(244.9);
    EXPECT_THAT(match.records(), ElementsAre("03:20 上路抓人机会 · 观察中"));
    // The kill falls just before the end and is told in the very call in which the chance expires.
    // Kills have to be looked at before expiry, or this would be a miss.
    match.kill(244.95, "Me", "Top");
    match.at(245);
    EXPECT_THAT(match.records(), ElementsAre("03:20 上路抓人机会 · 已抓住"));
    EXPECT_EQ(match.judge->count().successes, 1);

    // The advice is still on, so a new chance opens by itself once the pause is over: not at 269
    // but at 270. Nothing happens in it, and 45 seconds later, at 315, it is gone.
    match.at(269);
    EXPECT_EQ(match.records().size(), 1) << "the same lane has a pause";
    match.at(270);
    match.at(315);
    EXPECT_THAT(match.records(), ElementsAre("03:20 上路抓人机会 · 已抓住", "04:30 上路抓人机会 · 未抓住"));
}

TEST(TrainingJudges, AGankChanceKnowsWhatThePlanSaysOfItsRoute) {
    // The two costs lie on either side of the limit: 34 is still a cheap route and 35 is not. The
    // bot lane is missing from the plan. Where the plan gives no reason, the general sentence
    // takes its place.
    const JunglePlanLaneBias plan{
        .entries = {{"top", {.lane = "top", .route_cost_score = 34}}, {"mid", {.lane = "mid", .route_cost_score = 35}}},
        .available = true};
    // The plan is written by its own JSON function and read back by the code under test, so both
    // must agree on the field names.
    const Json evidence = Json::object({{"junglePlanLaneBias", jungle_plan_lane_bias_json(plan)}});
    const auto reasons = [&](const char* lane) { return gank_chance_reasons(evidence, lane, false).reasons; };
    EXPECT_THAT(reasons("top"), ElementsAre("这条路线成本低"));
    EXPECT_THAT(reasons("mid"), ElementsAre("系统确认这次属于可抓或可反蹲机会"));
    EXPECT_THAT(reasons("bot"), ElementsAre("系统确认这次属于可抓或可反蹲机会"));
}

TEST(TrainingJudges, OneKillSettlesOneChance) {
    TrainedMatch match("gank_opportunity_control");
    match.advise("gank_window_counter_top");
    match.at(200);
    match.advise("gank_window_counter_mid");
    match.at(202);
    // The enemy jungler is the target of either counter gank, so this kill fits both open chances.
    // The older one takes it and the other goes on.
    match.kill(210, "Me", "Jungle");  // what both were about
    match.at(211);
    EXPECT_THAT(match.records(), ElementsAre("03:20 上路反蹲机会 · 已抓住", "03:22 中路反蹲机会 · 观察中"));
}

TEST(TrainingJudges, AMonsterCountsForItsOwnChance) {
    TrainedMatch match("resource_timing_control");
    // The reasons differ in case and come in the reverse of the order in which the sentence at the
    // end names them, with lanes before numbers.
    match.advise("objective_resource_commit", R"({"objectiveWindow": {"key": "dragon_fire"}, "resourceDecision":
        {"reasons": ["TEAM_NUMBERS_ADVANTAGED", "supported_lanes"]}})");
    match.at(299);
    EXPECT_TRUE(match.records().empty());
    match.at(300);
    // Neither event settles the dragon chance: this one is another monster taken by the player's
    // team, and the next is the dragon taken by the enemy.
    match.tell(Json::object({{"EventName", "HordeKill"}, {"KillerName", "Friend"}}), 310);
    match.tell(Json::object({{"EventName", "DragonKill"}, {"KillerName", "Jungle"}}), 311);
    match.at(312);
    EXPECT_THAT(match.records(), ElementsAre("05:00 小龙资源时机 · 观察中"));
    // Any teammate's dragon is enough; the player needn't have made the kill.
    match.tell(Json::object({{"EventName", "DragonKill"}, {"KillerName", "Friend"}}), 320);
    match.at(321);
    EXPECT_THAT(match.records(), ElementsAre("05:00 小龙资源时机 · 已控到"));
    EXPECT_EQ(match.view()["records"][0]["primaryReason"], "小龙：资源侧线权能支撑进河道，人数领先，可以先占资源区。");
}

TEST(TrainingJudges, AMetGoalIsToldOnce) {
    const TrainingChallenge& challenge = training_challenge_or_default("top_lane_impact");
    // All calls share this set, so each toast depends on those before it.
    std::set<std::string> told;
    auto toast = [&](const char* tier, std::uint64_t successes) {
        return challenge_toast(challenge, challenge.tier_or_first(tier),
                               {.attempts = successes, .successes = successes}, told);
    };
    EXPECT_EQ(toast("gold_plus", 1)["title"], "本局达标");
    // The goal of this tier is one success and was told with the first, so a second success brings
    // nothing new.
    EXPECT_TRUE(toast("gold_plus", 2).is_null());
    // Master needs two successes, so the first is only progress. That the lower tier's goal has
    // been told doesn't silence this one, nor the message when master's own goal is met.
    const Json first = toast("master", 1);
    EXPECT_EQ(first["title"], "训练挑战 +1");
    EXPECT_EQ(first["eventId"], "top_lane_impact:success:1:1");
    EXPECT_EQ(first["progressText"], "上路结果 1/2 · 本局上路结果 1/2");
    EXPECT_EQ(toast("master", 2)["title"], "大师级达标");
}

}
}
