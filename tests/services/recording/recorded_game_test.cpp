/*
 * Checks how a recorded game's manifest, its official evidence and its telemetry samples are
 * joined into one account of the match. The shared fixture holds documents that agree with each
 * other; the tests spoil or extend them and look at what is refused, dropped or corrected. They go
 * from the binding of the documents to the match source and the search for the recorded player,
 * and end with reading everything from a folder.
 */
#include "services/recording/replay/recorded_game.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "services/recording/replay/focus_participant.hpp"
#include "services/recording/replay/official_truth.hpp"
#include "services/recording/session/recording_session.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

using testing::SizeIs;

// Counts from 1 to 10, as participant ids do, so the item at index 3 is made for participant 4.
Json ten(const std::function<Json(int)>& make) {
    Json list = Json::array();
    for (int i = 1; i <= 10; ++i) list.push(make(i));
    return list;
}

// The documents of a recorded match of ten people, of whom Lena was the fourth
struct RecordedMatchDocuments : testing::Test {
    // Fills in the lists of ten, which would be long to write as text. Places 1 to 5 form team 100
    // and places 6 to 10 team 200, and the champion's number equals the place. No participant gets
    // an id here, so code that needs one must take it from the place or be given it by the test.
    RecordedMatchDocuments() {
        sample.member("allGameData").set("allPlayers", ten([](int) { return parsed(R"({"isBot": false})"); }));
        evidence.member("detail").set("participants", ten([](int place) {
                                          return Json::object({{"teamId", place <= 5 ? 100 : 200},
                                                               {"championId", place},
                                                               {"championName", fmt::format("Champion{}", place)}});
                                      }));
    }
    // Empty text means that the documents are bound; otherwise it is the error's text, which lets
    // one table hold successes and failures alike.
    std::string binding(const Json& of_manifest, const Json& of_evidence, const Json& of_sample) const {
        const auto bound = check_recorded_game_binding(of_manifest, of_evidence, of_sample, "riot:me", "tarnivel:lena");
        return bound ? "" : bound.error().text();
    }
    Json truth() const { return collect_telemetry_match_source(evidence, sample, 7).value(); }

    Json manifest = parsed(R"({"accountKey": "riot:me", "userScopeKey": "tarnivel:lena", "lifecycleStatus": "finished",
        "gameId": 7, "startedAtUnixMs": 5000})");
    Json evidence = parsed(R"({"schemaVersion": "recording_official_archive_v1", "accountKey": "riot:me",
        "userScopeKey": "tarnivel:lena", "gameId": 7, "detailAvailable": true, "detailSource": "sgp",
        "detail": {"gameId": 7, "gameDuration": 1800, "queueId": 420, "mapId": 11, "gameMode": "CLASSIC"}})");
    Json sample = parsed(R"({"gameId": 7, "replayContext": {"identity": {"gameId": 7, "queueId": null},
        "lcu": {"matchContext": {"focus": {"role": "MID"}}}}, "allGameData": {"activePlayer": {"riotId": "Lena#EU1"}}})");
};

TEST_F(RecordedMatchDocuments, MustSpeakOfOneMatchBetweenPeople) {
    ASSERT_EQ(binding(manifest, evidence, sample), "");
    struct Case {
        // A pointer to a member lets each row name the document it changes, so that one loop
        // serves all three.
        Json RecordedMatchDocuments::*document;
        const char* place;
        Json value;
        const char* failure;
    };
    // The limits lie close together: a game of 86400 seconds, one day, still passes, and half a
    // second more doesn't. A sample may lack the game or queue id in its replay identity, but an
    // id that is there must agree with the evidence. The bot flag is stricter in the sample, where
    // an empty one is refused, while the evidence's participants pass without any.
    const Case cases[] = {
        {&RecordedMatchDocuments::manifest, "/lifecycleStatus", "recording", "match_not_bound"},
        {&RecordedMatchDocuments::manifest, "/gameId", 8, "match_not_bound"},
        {&RecordedMatchDocuments::evidence, "/accountKey", "riot:other", "match_not_bound"},
        {&RecordedMatchDocuments::evidence, "/detail/gameId", 8, "match_not_bound"},
        {&RecordedMatchDocuments::evidence, "/detail/gameDuration", 86400.5, "match_not_eligible"},
        {&RecordedMatchDocuments::evidence, "/detail/gameDuration", 86400, ""},
        {&RecordedMatchDocuments::evidence, "/detail/queueId", 450, "match_not_eligible"},
        {&RecordedMatchDocuments::evidence, "/detail/participants/3/isBot", true, "match_not_eligible"},
        {&RecordedMatchDocuments::sample, "/allGameData/allPlayers/9", 1, "match_not_eligible"},
        {&RecordedMatchDocuments::sample, "/allGameData/allPlayers/9/isBot", {}, "match_not_eligible"},
        {&RecordedMatchDocuments::sample, "/replayContext/identity/gameId", 8, "match_not_bound"},
        {&RecordedMatchDocuments::sample, "/replayContext/identity/gameId", {}, ""},
        {&RecordedMatchDocuments::sample, "/replayContext/identity/queueId", 440, "match_not_bound"},
    };
    for (const Case& c : cases) {
        const Json before = this->*c.document;
        this->*c.document = changed_at(before, c.place, c.value);
        EXPECT_EQ(binding(manifest, evidence, sample), c.failure) << c.place;
        // Each row must start from documents that agree, or its failure could come from the row
        // before.
        this->*c.document = before;
    }
}

TEST_F(RecordedMatchDocuments, TellWhatHappenedWithoutANameOfAPlayer) {
    // The champion's name is in truth a player's full name with its tag and must not get through.
    // The new participant also lacks an id and a champion number, which shows what is put in their
    // place.
    evidence = changed_at(evidence, "/detail/participants/3", parsed(R"({"teamId": 100, "championName": "Lena#EU1",
        "stats": {"kills": 3, "win": true}, "teamPosition": "bottom ", "timeline": {"role": "DUO_SUPPORT"}})"));
    // Good entries stand beside spoiled ones here: ids beyond 10, an unknown team, a time of
    // 90000000 ms, which is more than a day, and a key that is no number.
    evidence.set("timeline", parsed(R"({"frames": [
        {"timestamp": 60000.4, "participantFrames": {
            "7": {"position": {"x": 1, "y": 2}, "level": 99},
            "2": {"participantId": 1, "position": {"x": 3, "y": 4}}, "x3": {"position": {"x": 1, "y": 2}},
            "4": {"position": {"x": 14821, "y": 2}}},
         "events": [
            {"type": "CHAMPION_KILL", "timestamp": 50000, "position": {"x": 5, "y": 6}, "killerId": 12, "victimId": 2,
             "assistingParticipantIds": [3, 3, 0, 11, 2.0, "4"]},
            {"type": "CHAMPION_KILL", "timestamp": 50000, "position": {"x": 5, "y": 6}, "killerId": 1, "victimId": 0},
            {"type": "ELITE_MONSTER_KILL", "timestamp": 55000, "position": {"x": 5, "y": 6}, "killerTeamId": 300,
             "teamId": 300, "monsterType": " DRAGON "},
            {"type": "BUILDING_KILL", "timestamp": 90000000, "position": {"x": 5, "y": 6}},
            {"type": "WARD_PLACED", "timestamp": 1, "position": {"x": 5, "y": 6}}]},
        {"timestamp": 90000000, "participantFrames": {"+5": {"position": {"x": 1, "y": 2}}}}]})"));
    const Json told = truth();
    // The id comes from the place, index 3 giving 4, and missing numbers become 0. The lane
    // "bottom " together with the role DUO_SUPPORT is told as SUPPORT.
    EXPECT_EQ(told["participants"][3],
              parsed(R"({"participantId": 4, "teamId": 100, "championId": 0, "championName": "",
        "teamPosition": "SUPPORT", "win": true, "kills": 3, "deaths": 0, "assists": 0})"));
    // A killer outside 1 to 10 becomes 0 and the kill stays, but a kill without a valid victim is
    // dropped whole, so one of two is left. Among those assisting, 0, 11 and the text "4" go, 2.0
    // counts as 2, and the repeated 3 is kept.
    EXPECT_EQ(told["kills"], parsed(R"([{"timestamp": 50000, "killerId": 0, "victimId": 2, "x": 5, "y": 6,
        "assistingParticipantIds": [3, 3, 2]}])"));
    // The building's time is out of range and a placed ward is no objective, so the dragon alone
    // remains. Its killer team may be 300, while the same number as its own team turns into 0.
    ASSERT_THAT(told["objectives"], SizeIs(1));
    EXPECT_EQ(told["objectives"][0]["monsterType"], "DRAGON");
    EXPECT_EQ(told["objectives"][0]["killerTeamId"], 300);
    EXPECT_EQ(told["objectives"][0]["teamId"], 0);
    ASSERT_THAT(told["minuteFrames"], SizeIs(2));
    // Two of the four entries survive. Participant 7 is one of them, with its level brought down
    // from 99 to 30 and its missing counts set to 0.
    ASSERT_THAT(told["minuteFrames"][0]["participantFrames"], SizeIs(2));
    EXPECT_EQ(told["minuteFrames"][0]["participantFrames"][1],
              parsed(R"({"participantId": 7, "x": 1, "y": 2, "level": 30, "totalGold": 0, "minionsKilled": 0,
                         "jungleMinionsKilled": 0})"));
    // A frame whose time is out of range stays in the list with the time 0, unlike an event, which
    // is dropped.
    EXPECT_EQ(told["minuteFrames"][1]["timestamp"], 0);

    // A wrong participant spoils the whole source rather than being left out, since kills and
    // frames refer to participants by id.
    for (const auto& [place, value] : {std::pair("/participantId", Json(11)), std::pair("/teamId", Json(300))})
        EXPECT_FALSE(collect_telemetry_match_source(
            changed_at(evidence, fmt::format("/detail/participants/3{}", place), value), sample, 7));
}

TEST_F(RecordedMatchDocuments, NameTheRecordedPlayerOnlyWhenThatIsSure) {
    struct Case {
        const char* name;
        const char* identities;
        const char* sample;
        std::optional<std::uint64_t> found;
    };
    // The spaces around the name and the tag are there on purpose: they must not keep it from
    // matching.
    const char* by_name = R"({"allGameData": {"activePlayer": {"riotId": " Lena # EU1"}}})";
    const char* by_puuid = R"({"replayContext": {"lcu": {"matchContext": {"focus": {"puuid": "AB"}}}},
        "allGameData": {"activePlayer": {"gameName": "lena"}}})";
    // The order of trust is the puuid, the full name with its tag, the name alone, and then team
    // and champion. Puuids and names match regardless of case. Two matches at one step end the
    // search with nobody: the second row doesn't go on to participant 5, although his name would
    // fit. A match with the id 0 doesn't count as one, so the third row does go on and finds 5.
    const Case cases[] = {
        {"the client's own id", R"([{"participantId": 3, "player": {"puuid": "ab "}}])", by_puuid, 3},
        {"two with it",
         R"([{"participantId": 3, "player": {"puuid": "ab"}},
            {"participantId": 4, "player": {"puuid": "AB"}}, {"participantId": 5, "player": {"gameName": "Lena"}}])",
         by_puuid,
         {}},
        {"one who doesn't count", R"([{"participantId": 0, "player": {"puuid": "ab"}},
            {"participantId": 5, "player": {"gameName": "Lena"}}])",
         by_puuid, 5},
        {"the full name before the first", R"([{"participantId": 5, "player": {"gameName": "Lena"}},
            {"participantId": 6, "player": {"gameName": "LENA", "tagLine": "eu1"}}])",
         by_name, 6},
        {"two with the name",
         R"([{"participantId": 5, "player": {"gameName": "Lena"}},
            {"participantId": 6, "player": {"summonerName": "lena"}}])",
         by_name,
         {}},
        {"team and champion", "[]", R"({"allGameData": {"activePlayer": {"riotId": "Lena#EU1"}, "allPlayers": [
            {"riotId": "Lena#EU1", "team": "CHAOS", "rawChampionName": "game_character_displayname_Champion7"},
            {"riotId": "Lena#NA1", "team": "ORDER", "championName": "Champion1"}]}})",
         7},
        {"the champion in the other team",
         "[]",
         R"({"allGameData": {"activePlayer": {"riotId": "Lena#EU1"},
            "allPlayers": [{"riotId": "Lena#EU1", "team": "ORDER", "championName": "Champion7"}]}})",
         {}},
        {"nobody", "[]", "{}", {}},
    };
    for (const Case& c : cases) {
        Json detail = evidence["detail"];
        detail.set("participantIdentities", parsed(c.identities));
        // The ids are set to the places here, so that Champion7, who plays in team 200, is
        // participant 7. CHAOS stands for that team and ORDER for team 100, which is why the same
        // champion under ORDER finds nobody.
        for (int i = 0; i < 10; ++i) detail.member("participants").item(std::size_t(i)).set("participantId", i + 1);
        EXPECT_EQ(resolve_focus_participant_id(detail, parsed(c.sample)), c.found) << c.name;
    }
}

TEST_F(RecordedMatchDocuments, AreReadOutOfARecordingThatHasEnded) {
    const test::TemporaryFolder folder;
    // Writes both documents as they are at the time of the call, so the test changes the fixture's
    // members and calls it again.
    const auto write = [&] {
        replace_json(folder.path() / session_files::manifest, manifest).value();
        replace_json(folder.path() / session_files::official_evidence, evidence).value();
    };
    const auto collect = [&](std::uint64_t earliest) {
        return collect_recorded_game_sources(folder.path(), "riot:me", "tarnivel:lena", earliest);
    };
    write();
    EXPECT_FALSE(collect(0)) << "no samples";
    // The first line has the game's id and nothing else. The role found below can thus come only
    // from the second line.
    append_line(folder.path() / session_files::samples, R"({"gameId": 7})").value();
    append_line(folder.path() / session_files::samples, sample.to_text()).value();
    // The earliest start is inclusive: the manifest says 5000, so 5000 is accepted and 5001 is
    // not.
    const auto found = collect(5000);
    ASSERT_TRUE(found);
    EXPECT_EQ(found->focus_role, "MID");
    EXPECT_EQ(found->telemetry_identity["gameId"], 7);
    EXPECT_EQ(found->match_source.value()["queueId"], 420);
    EXPECT_FALSE(collect(5001)) << "too old";

    // Evidence of more than 10 MiB must still be read, whereas a manifest of more than 17 MiB is
    // refused.
    evidence.set("padding", std::string(10 << 20, ' '));
    write();
    EXPECT_TRUE(collect(0));
    manifest.set("padding", std::string(17 << 20, ' '));
    write();
    EXPECT_FALSE(collect(0)) << "no manifest is so large";
    // Without the padding, the refusal that follows can only be due to the recording not having
    // ended.
    manifest.erase("padding");
    manifest.set("lifecycleStatus", "recording");
    write();
    EXPECT_FALSE(collect(0));
}

}
}
