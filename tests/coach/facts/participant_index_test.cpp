/*
 * Finds players by the differing names a match uses for them and tells what a kill means for the
 * player. The index is built from the roster and the active player, and both the lookup and the
 * reading of kills work on it. Names are compared through their variants, so case, tag, blanks and
 * bot suffixes don't matter.
 */
#include "coach/facts/participant_index.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

Json match() {
    // Annie has no riotId, so her id is made from the summoner name. The blanks around the last
    // team have to be trimmed away.
    return parsed(R"({"allPlayers": [
        {"summonerName": "Annie Bot", "championName": "Annie", "team": "CHAOS", "position": "MIDDLE"},
        {"riotId": "Blue Lantern#EU1", "championName": "Thresh", "championKey": "Thresh", "team": "ORDER"},
        {"riotId": "Me#EU1", "championName": "Jinx", "team": " ORDER "}]})");
}

TEST(ParticipantIndex, NamesHaveSeveralForms) {
    // The tag goes first, then a form without blanks is added. A bot's suffix is cut instead, even
    // when it is there twice.
    EXPECT_THAT(name_key_variants("Blue Lantern#EU1"), ElementsAre("blue lantern", "bluelantern"));
    EXPECT_THAT(name_key_variants("Annie Bot"), ElementsAre("annie bot", "annie"));
    EXPECT_THAT(name_key_variants("Annie (AI)(AI)"), ElementsAre("annie (ai)(ai)", "annie"));
    EXPECT_THAT(name_key_variants("安妮（电脑）"), ElementsAre("安妮（电脑）", "安妮"));
    EXPECT_THAT(name_key_variants(" "), IsEmpty());
}

TEST(ParticipantIndex, FindsThePlayerThatATextMeans) {
    const ParticipantIndex index = build_participant_index(match(), parsed(R"({"riotId": "me#eu1"})"));
    EXPECT_EQ(index.focus_team, "ORDER");
    auto id_of = [&](std::string_view name) {
        const ParticipantMatch found = lookup_participant(index, name);
        return found.entry ? found.entry->participant_id : "";
    };
    EXPECT_EQ(id_of("annie"), "summoner:annie bot");
    EXPECT_EQ(id_of("Blue Lantern #EU1"), "riot:Blue Lantern#EU1");
    EXPECT_EQ(id_of("BLUE LANTERN"), "riot:Blue Lantern#EU1");
    EXPECT_EQ(id_of("nobody"), "");
    EXPECT_EQ(lookup_participant(index, "annie").entry->position, "MID");

    EXPECT_TRUE(is_focus_participant(index, lookup_participant(index, "Jinx"))) << "learnt from the roster";
    EXPECT_FALSE(is_focus_participant(index, lookup_participant(index, "Annie")));
    // An empty text finds nobody, and nobody must not pass for the player.
    EXPECT_FALSE(is_focus_participant(index, lookup_participant(index, "")));
}

TEST(ParticipantIndex, TellsWhatAKillMeansForThePlayer) {
    const Json snapshot = match();
    const ParticipantIndex index = build_participant_index(snapshot, parsed(R"({"riotId": "Me#EU1"})"));
    // Now is 800, and a kill counts for 45 seconds: 755 is still recent, 754.5 isn't.
    auto kill = [&](std::string_view event) { return recent_champion_kill(parsed(event), 800, index, snapshot); };

    // Assisters may come as one text with commas instead of a list. The player counts as involved
    // by helping alone.
    auto assisted = kill(
        R"({"EventName": "ChampionKill", "EventTime": 755, "EventID": 17, "KillerName": "Blue Lantern", "VictimName": "Annie Bot", "Assisters": "Nobody, Me"})");
    ASSERT_TRUE(assisted);
    EXPECT_EQ(assisted->event_id, "event_id_17");
    EXPECT_TRUE(assisted->focus_involved && !assisted->victim_is_focus);
    EXPECT_EQ(assisted->victim_champion, "Annie");

    auto died = kill(
        R"({"EventName": "ChampionKill", "EventTime": 790.5, "KillerName": "Annie", "VictimName": "Me", "Assisters": []})");
    ASSERT_TRUE(died);
    // Without an EventID the id is put together from name, time, killer and victim.
    EXPECT_EQ(died->event_id, "ChampionKill:790.5:Annie:Me");
    EXPECT_TRUE(died->victim_is_focus && !died->focus_involved);

    EXPECT_FALSE(kill(R"({"EventName": "ChampionKill", "EventTime": 754.5})")) << "too long ago";
    EXPECT_FALSE(kill(R"({"EventName": "DragonKill", "EventTime": 790})"));
    EXPECT_FALSE(kill(R"({"EventName": "ChampionKill"})"));
}

}
}
