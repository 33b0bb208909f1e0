/*
 * Checks how the raw events of the live match, and plates observed beside them, become events as
 * the player's team sees them, with type, lane, points and label. Most tests write a list of raw
 * events, wrap it with match() and compare the lines from told(), or look into single fields
 * through events_of(). Others take the finished events further, into the functions that judge
 * deaths, objectives and kills.
 */
#include "coach/facts/domain_events.hpp"
#include <gmock/gmock.h>
#include "coach/facts/event_evidence.hpp"
#include "coach/facts/tower_keys.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;

// The player is Tester, on Ahri in the middle. The enemy's middle laner has taken Ahri too.
Json match(std::string_view events) {
    // Foe comes first and plays the same champion, so looking for the player by champion alone
    // would find the wrong one. Events name people without "#EUW", and that has to be enough. The
    // one death in Tester's scores is what deaths_accounted_by_events() compares with the events.
    Json snapshot = parsed(R"({"activePlayer": {"riotId": "Tester#EUW"}, "allPlayers": [
        {"riotId": "Foe#EUW", "championName": "Ahri", "team": "CHAOS", "position": "MIDDLE"},
        {"riotId": "Tester#EUW", "championName": "Ahri", "team": "ORDER", "position": "MIDDLE", "scores": {"deaths": 1}},
        {"riotId": "Jungler#EUW", "championName": "Vi", "team": "ORDER", "position": "JUNGLE"},
        {"riotId": "Wolf#EUW", "championName": "Warwick", "team": "CHAOS", "position": "JUNGLE"}]})");
    snapshot.set("events", Json::object({{"Events", parsed(events)}}));
    return snapshot;
}
std::vector<Json> events_of(const Json& snapshot, const ObservedEvents& observed = {}) {
    return normalize_domain_events(live_match(snapshot), observed);
}

// "type lane points label", and "!" for what doesn't count
std::vector<std::string> told(const Json& snapshot, const ObservedEvents& observed = {}) {
    // The values are written as JSON, so texts keep their quotes and a missing lane shows as a
    // bare null. Only a "counted" that is plainly false earns the mark.
    std::vector<std::string> lines;
    for (const Json& event : events_of(snapshot, observed))
        lines.push_back(fmt::format("{} {} {} {}{}", event["eventType"].to_text(), event["lane"].to_text(),
                                    event["points"].to_text(), event["label"].to_text(),
                                    event["counted"] == Json(false) ? " !" : ""));
    return lines;
}

TEST(DomainEvents, KillsAreSeenFromThePlayersSide) {
    // A kill brings a point if the player struck or assisted, and 0 if allies did it without him.
    // The lane is that of the victim, so a jungler has none and is called unresolved. Assisters
    // may come as one text with commas. An empty expectation means that no event is told, as for
    // an ally's death.
    const struct {
        const char *what, *event, *expected;
    } cases[] = {
        {"an ally kills who plays the player's champion", R"("KillerName":"Jungler","VictimName":"Foe","Assisters":[])",
         R"("champion_kill_participated" "mid" 0 "01:40 recorded enemy mid champion kill")"},
        {"alone", R"("KillerName":"Tester","VictimName":"Foe")",
         R"("champion_kill_participated" "mid" 1 "01:40 recorded enemy mid champion kill")"},
        {"by assisting", R"("KillerName":"Jungler","VictimName":"Wolf","Assisters":"Nobody, Tester")",
         R"("champion_kill_participated" null 1 "01:40 recorded enemy unresolved champion kill")"},
        {"by their champions, where nobody's name is told", R"("KillerName":"Vi","VictimName":"Warwick")",
         R"("champion_kill_participated" null 0 "01:40 recorded enemy unresolved champion kill")"},
        {"the player dies", R"("KillerName":"Foe","VictimName":"Tester")",
         R"("player_death" null 0 "01:40 player death recorded" !)"},
        {"a stranger dies", R"("KillerName":"Tester","VictimName":"Somebody")",
         R"("champion_kill_participated" null 0 "01:40 champion kill with unresolved victim identity" !)"},
        {"an ally dies", R"("KillerName":"Foe","VictimName":"Jungler")", ""},
        {"too late", R"("EventTime":7200.5,"KillerName":"Tester","VictimName":"Foe")", ""},
    };
    for (const auto& c : cases) {
        // The case's fields follow the common ones, so the late case can give a second EventTime,
        // which counts instead of 100.
        const auto lines = told(match(fmt::format(R"([{{"EventTime":100,"EventName":"ChampionKill",{}}}])", c.event)));
        EXPECT_EQ(lines, c.expected[0] ? std::vector<std::string>{c.expected} : std::vector<std::string>()) << c.what;
    }
}

TEST(DomainEvents, AKillTellsWhoHadAPartInIt) {
    // The three kills differ in what is known of them: the first lists no assisters, the second is
    // a synthetic event, and in the third one of the two assisters is a stranger.
    const Json snapshot = match(R"([
        {"EventID":4,"EventName":"ChampionKill","EventTime":100,"KillerName":"Tester","VictimName":"Wolf","Assisters":[]},
        {"EventName":"QuestSyntheticChampionKill","EventTime":101,"KillerName":"Tester","VictimName":"Wolf","SyntheticSource":"s"},
        {"EventName":"ChampionKill","EventTime":102,"KillerName":"Jungler","VictimName":"Foe","Assisters":["Tester","Nobody"]}])");
    const auto events = events_of(snapshot);
    ASSERT_THAT(events, SizeIs(3));
    const Json& alone = events[0]["evidence"];
    EXPECT_EQ(alone["soloKill"], Json(true));
    EXPECT_EQ(alone["targetRole"], Json("JUNGLE"));
    EXPECT_EQ(alone["identityResolution"]["resolved"], Json(true));
    EXPECT_EQ(events[0]["domainDedupeKey"], Json("live_client_event:event_id_4:champion_kill_participated"));
    EXPECT_EQ(events[0]["participant_key"], Json("riot:Wolf#EUW"));
    // Nobody is named as assisting, but a synthetic event can't prove that he was alone.
    EXPECT_EQ(events[1]["evidence"]["soloKill"], Json(false)) << "guessed";
    EXPECT_EQ(events[1]["source"], Json("runtime_debug_or_adapter_event"));
    // The count includes the stranger, while the keys hold only those who were found in the match.
    EXPECT_EQ(events[2]["evidence"]["assisterCount"], Json(2));
    EXPECT_EQ(events[2]["evidence"]["assisterParticipantKeys"], Json::array({"riot:Tester#EUW"}));

    // Picks the two deaths of Wolf, the enemy's jungler, and leaves out Foe's. These kills are
    // worth 2 points, not the usual one.
    const auto kills = enemy_jungler_kill_events(events);
    ASSERT_THAT(kills, SizeIs(2));
    EXPECT_EQ(kills[0]["points"], Json(2));
}

TEST(DomainEvents, ADeathTellsWhatTheTeamGotForIt) {
    // The death is at 100 but stands last in the log; sorting by time brings it to the front. The
    // dragon 30 seconds later counts as a gain. The Baron after 41 seconds comes too late, and the
    // turret event doesn't say which turret fell.
    const Json traded = match(R"([
        {"EventName":"DragonKill","EventTime":130,"KillerName":"Jungler"},
        {"EventName":"TurretKilled","EventTime":130,"KillerName":"Minion_T100L1S1N1"},
        {"EventName":"BaronKill","EventTime":141,"KillerName":"Jungler"},
        {"EventName":"ChampionKill","EventTime":100,"KillerName":"Foe","VictimName":"Tester"}])");
    const auto events = events_of(traded);
    const Json& death = events.front();
    EXPECT_EQ(
        death["evidence"]["allyBenefitsNearby"].to_text(),
        R"([{"gameTimeSec":130.0,"sourceEventId":"","sourceEventName":"DragonKill","type":"ally_objective_or_structure"}])");
    EXPECT_THAT(death["reason"].to_text(), HasSubstr("An allied"));
    // The scores tell of one death and the events hold one, so they agree. Without events that
    // death is unexplained.
    EXPECT_TRUE(deaths_accounted_by_events(events, live_match(traded)));
    EXPECT_FALSE(deaths_accounted_by_events({}, live_match(traded)));
}

TEST(DomainEvents, TowersBelongToWhoeverLosesThem) {
    const struct {
        const char *what, *event, *expected;
    } cases[] = {
        {"a minion takes it",
         R"("TurretKilled":"Turret_TChaos_L2_P3_2521511112_0","KillerName":"Minion_T100L2S29N0178")",
         R"("tower_taken" "top" 2 "11:40 destroyed enemy top outer tower +2")"},
        {"by its old name", R"("TurretKilled":"Turret_T2_C_04_A","KillerName":"Tester","points":5)",
         R"("tower_taken" "mid" 5 "11:40 destroyed enemy mid outer tower +5")"},
        {"the own one", R"("TurretKilled":"Turret_TOrder_L2_P3_1","KillerName":"Foe","points":5.5)",
         R"("tower_taken" "top" 0 "11:40 destroyed enemy top outer tower +2")"},
        {"of another lane than it says", R"("TurretKilled":"Turret_T2_L_03_A","TargetLane":"bot")", ""},
        {"in the base", R"("TurretKilled":"Turret_TChaos_L1_P4_1","KillerName":"Tester")",
         R"("tower_taken" null 2 "11:40 destroyed enemy unresolved outer tower +2")"},
        {"by nobody known", R"("KillerName":"Minion")",
         R"("tower_taken" null 0 "11:40 destroyed enemy unresolved outer tower +2")"},
    };
    for (const auto& c : cases) {
        const auto lines = told(match(fmt::format(R"([{{"EventName":"TurretKilled","EventTime":700,{}}}])", c.event)));
        EXPECT_EQ(lines, c.expected[0] ? std::vector<std::string>{c.expected} : std::vector<std::string>()) << c.what;
    }
    // The killer is a minion here, so the team is found from the owner of the turret instead.
    const auto first = events_of(match(
        R"([{"EventName":"TurretKilled","EventTime":700,"TurretKilled":"Turret_TChaos_L2_P3_2521511112_0","KillerName":"Minion_T100L2S29N0178"}])"));
    EXPECT_EQ(first[0]["towerKind"], Json("first_tower"));
    EXPECT_EQ(first[0]["evidence"]["teamResolution"], Json("destroyed_turret_owner"));
}

TEST(DomainEvents, PlatesComeInTheOrderOfTime) {
    // The log starts with the latest event, but the events come out by time. The inhibitor leaves
    // no event, and the Baron brings no points because Wolf is an enemy.
    Json snapshot = match(R"([
        {"EventName":"BaronKill","EventTime":1300,"KillerName":"Wolf"},
        {"EventName":"DragonKill","EventTime":400,"KillerName":"Jungler"},
        {"EventName":"InhibKilled","EventTime":400,"KillerName":"Jungler"}])");
    EXPECT_THAT(told(snapshot), ElementsAre(R"("objective_taken" null 1 "06:40 secured dragon")",
                                            R"("objective_taken" null 0 "21:40 secured Baron Nashor")"));
    // Looks back 40 seconds for an objective that the enemy took: from 1340 the Baron of 1300 is
    // just within reach, from 1340.5 it isn't.
    EXPECT_TRUE(support_objective_events(events_of(snapshot), 1340, 40));
    EXPECT_FALSE(support_objective_events(events_of(snapshot), 1340.5, 40));
    EXPECT_FALSE(support_objective_events(events_of(snapshot), 400, 40)) << "the own dragon";

    const Json plate = parsed(R"({"EventName":"QuestTurretPlateObserved","EventID":-9000000000094,"EventTime":400,
        "TargetLane":"top","TowerKind":"plate","towerKey":"CHAOS:top:outer","ownerTeam":"CHAOS","remainingAfter":4,
        "proof":{"confirmation":"stable_counter_decrease","templateScore":0.9,"templateMargin":0.1,"stableFrames":3,"observedDurationMs":500}})");
    // Two plates that differ only in their EventID give one event. It comes before the dragon,
    // which has the same time.
    const Json plates[] = {plate, changed(plate, R"({"EventID":-9000000000095})")};
    EXPECT_THAT(told(snapshot, {.plates = plates}),
                ElementsAre(R"("tower_taken" "top" 1 "06:40 团队取得上路镀层")",
                            R"("objective_taken" null 1 "06:40 secured dragon")",
                            R"("objective_taken" null 0 "21:40 secured Baron Nashor")"));
}

TEST(DomainEvents, OfAMatchAreReadAnewWhenSomethingHappens) {
    // The reader keeps its last result, so a test has to change one thing at a time: first
    // nothing, then the log, then the player.
    DomainEventReader reader;
    const Json before = match(R"([{"EventName":"BaronKill","EventTime":1300,"KillerName":"Wolf"}])");
    const auto first = reader.read(live_match(before));
    EXPECT_EQ(reader.read(live_match(before)), first);
    const Json after = match(R"([{"EventName":"BaronKill","EventTime":1300,"KillerName":"Wolf"},
                                 {"EventName":"DragonKill","EventTime":1310,"KillerName":"Wolf"}])");
    EXPECT_THAT(*reader.read(live_match(after)), SizeIs(2));
    // The events are the same, but Foe is on Wolf's side, so the Baron is now worth a point. What
    // was kept mustn't be used for another player.
    const Json others = changed(after, R"({"activePlayer": {"riotId": "Foe#EUW"}})");
    EXPECT_EQ(reader.read(live_match(others))->front()["points"], Json(1)) << "another player";
}

TEST(DomainEvents, PlatesNeedAProof) {
    // This plate is proved by the fall of its tower, whose name has to fit the towerKey: T200 is
    // CHAOS, and R is the bottom lane.
    const Json fallen = parsed(R"({"EventName":"QuestTurretPlateObserved","EventID":-9000000000170,"TargetLane":"bot",
        "towerKey":"CHAOS:bot:inhibitor","ownerTeam":"CHAOS","remainingAfter":0,
        "proof":{"confirmation":"official_turret_destroyed","turretName":"Turret_T200_R_01_A"}})");
    // Has to hold first, or the faults below would prove nothing: each of them changes a single
    // field of this good event.
    ASSERT_TRUE(plate_event_tower(fallen));
    EXPECT_EQ(plate_event_tower(fallen)->key(), "CHAOS:bot:inhibitor");
    // Refused are an EventID or a lane that doesn't fit the rest, more plates left than there can
    // be, no proof, and a proof from the tower of another lane. The last is the counter's proof,
    // which served for an outer tower with four plates left but doesn't for this one.
    for (
        const char* fault :
        {R"({"EventID":-9000000000171})", R"({"TargetLane":"top"})", R"({"remainingAfter":5})", R"({"proof":null})",
         R"({"proof":{"confirmation":"official_turret_destroyed","turretName":"Turret_T200_L_01_A"}})",
         R"({"proof":{"confirmation":"stable_counter_decrease","templateScore":0.9,"templateMargin":0.1,"stableFrames":3,"observedDurationMs":500}})"})
        EXPECT_FALSE(plate_event_tower(changed(fallen, fault))) << fault;
    // These look much like names that are understood, but differ in a number, a letter or a part
    // too many.
    for (const char* name : {"Turret_T1_C_01_A", "Turret_T1_L_03_B", "Turret_T1_L_03_A_1", "Turret_TOrder_L1_P5_1"})
        EXPECT_FALSE(turret_kill_tower(Json::object({{"TurretKilled", name}}))) << name;
}

TEST(DomainEvents, OfTheProgramsOwnParts) {
    const struct {
        const char *event, *expected;
    } cases[] = {
        {R"("EventName":"CounterJungleCamp","Team":"ORDER")", "1"},
        {R"("EventName":"CounterJungleCamp","Team":"CHAOS")", ""},
        {R"("EventName":"CounterJungleCamp","Team":"200")", ""},
        {R"("EventName":"CounterJungleGroup","BenefitTeam":" Ally ")", "1"},
        {R"("EventName":"QuestCounterJungle","KillerName":"Jungler")", "1"},
        {R"("EventName":"QuestCounterJungle","KillerName":"Wolf")", ""},
        {R"("EventName":"QuestSoftEvent","softType":"force_flash","lane":"bottom")", "0 01:40 forced enemy bot flash"},
        {R"("EventName":"QuestSoftEvent","softType":"CHUNK_HP","lane":"bottom")", ""},
        {R"("EventName":"QuestSoftEvent","softType":"chunk_hp")", ""},
    };
    for (const auto& c : cases) {
        const auto events = events_of(match(fmt::format(R"([{{"EventTime":100,{}}}])", c.event)));
        // Stays empty if there is no event. The label is added only where the event doesn't count,
        // as the points say enough otherwise.
        std::string told;
        if (!events.empty()) told = events[0]["points"].to_text();
        if (!events.empty() && events[0]["counted"] == Json(false))
            told += " " + std::string(*events[0]["label"].as_text());
        EXPECT_EQ(told, c.expected) << c.event;
    }
}

TEST(DomainEvents, KillsThatTheOtherSideAnsweredAreDropped) {
    const auto events = events_of(match(R"([{"EventName":"BaronKill","EventTime":1300,"KillerName":"Wolf"}])"));
    // The enemy's Baron falls at 1300. A kill exactly 40 seconds before it is dropped, one half a
    // second earlier stays. The tower stays too, although it is of the same moment, since only
    // kills are dropped.
    std::vector<Json> items = {parsed(R"({"normalizedEventType":"champion_kill_participated","gameTimeSec":1260})"),
                               parsed(R"({"normalizedEventType":"champion_kill_participated","gameTimeSec":1259.5})"),
                               parsed(R"({"normalizedEventType":"tower_taken","gameTimeSec":1300})")};
    drop_kill_participations_near_objectives(items, events);
    ASSERT_THAT(items, SizeIs(2));
    EXPECT_EQ(items[0]["gameTimeSec"], Json(1259.5));
}

}
}
