/*
 * Checks which errands a player may be sent on, given who is near him. Each case becomes a match
 * from match_at() and a battlefield whose people come from seen(); may_send() then judges one
 * errand at a time, and company_of_player() tells whether he can listen. Neighbouring cases differ
 * in little, often a distance, an age or the game's time, so that they enclose a limit from both
 * sides.
 */
#include "coach/facts/company.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// Ahri stands in the middle of the map. Of the others each text names one, how far from her he was seen, and how many
// seconds ago that was: "Zed 900 1".
struct Scene {
    // The name appears when a check fails. The three answers belong to the errands leave, take and
    // join, and "more" holds JSON that is laid over the finished battlefield.
    const char* name;
    std::vector<const char*> allies, enemies;
    bool may_leave, may_take, may_join;
    double time = 600;
    const char* more = "{}";
};

// Places 0 to 4 are ORDER and 5 to 9 CHAOS, both in the order of the positions, so opponents in a
// lane are five places apart: Ahri is 2 and Zed 7. Tests below rely on these numbers.
LiveMatch match_at(double time) {
    const char* champions[] = {"Garen", "Vi", "Ahri", "Jinx", "Lulu", "Camille", "Nocturne", "Zed", "Ashe", "Leona"};
    const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json players = Json::array();
    for (std::size_t i = 0; i < 10; ++i)
        players.push(Json::object({{"riotId", fmt::format("{}#1", champions[i])},
                                   {"team", i < 5 ? "ORDER" : "CHAOS"},
                                   {"championName", champions[i]},
                                   {"position", positions[i % 5]},
                                   {"isDead", false}}));
    return live_match(Json::object({{"activePlayer", Json::object({{"riotId", "Ahri#1"}})},
                                    {"allPlayers", std::move(players)},
                                    {"gameData", Json::object({{"gameMode", "CLASSIC"}, {"gameTime", time}})}}));
}

Json seen(const std::vector<const char*>& who, const LiveMatch& match) {
    Json people = Json::array();
    for (const std::string_view text : who) {
        const auto words = split(text, ' ');
        // The name has to be one of the ten in match_at(), since the player found is used at once.
        const auto player = std::ranges::find(match.players, words[0], &LivePlayer::champion_name);
        // Everybody stands to the right of Ahri on her own height, so the number in the text is
        // the exact distance to her.
        people.push(Json::object({{"index", player->place},
                                  {"speed", 390},
                                  {"spot", Json::object({{"state", "seen"},
                                                         {"x", 7400 + *parse_f64(words[1])},
                                                         {"y", 7400},
                                                         {"ageS", *parse_f64(words[2])}})}}));
    }
    return people;
}

TEST(Company, NobodyIsSentAwayFromAnEnemy) {
    const char *hurt = R"({"hurtS": 2})", *blind = R"({"observationCurrent": false})",
               *covered = R"({"me": null, "lastMe": [7400, 7400]})";
    // At 600 the opponent of the lane may stand 900 away without holding Ahri back, unless she was
    // hurt 2 seconds ago. A jungler counts at 3000 but not at 3300, and 2 seconds after he was
    // seen but not after 5. Later on numbers decide about taking: with Vi and Lulu at 3000 they
    // are three against two, while Lulu at 3300 no longer counts and two against two isn't enough.
    // If Ahri's own icon is covered, her last place is used; if the map isn't current, no enemy on
    // it holds her back.
    const Scene scenes[] = {
        {"alone", {}, {}, true, true, true},
        {"the opponent of his lane farms beside him", {}, {"Zed 900 0"}, true, true, true},
        {"he fights him", {}, {"Zed 900 0"}, false, false, false, 600, hurt},
        {"hurt by somebody who is gone", {}, {"Zed 2500 0"}, true, true, true, 600, hurt},
        {"who faces him alone in a lane later", {}, {"Ashe 900 0"}, true, true, true, 900},
        {"he comes at him", {}, {"Ashe 500 0"}, false, false, true, 900},
        {"he has left it", {}, {"Ashe 2500 0"}, false, false, true, 900},
        {"two of them are there", {}, {"Zed 900 0", "Ashe 900 0"}, false, false, false, 900},
        {"his jungler comes to help against him", {"Vi 1500 0"}, {"Zed 900 0"}, false, true, true},
        {"their jungler can come", {}, {"Nocturne 3000 2"}, false, false, true},
        {"he is too far away", {}, {"Nocturne 3300 0"}, true, true, true},
        {"he was there a while ago", {}, {"Nocturne 1000 5"}, true, true, true},
        {"we are more", {"Vi 500 0", "Lulu 3000 0"}, {"Nocturne 900 0", "Leona 900 0"}, false, true, true, 1500},
        {"we are as many", {"Vi 500 0", "Lulu 3300 0"}, {"Nocturne 900 0", "Leona 900 0"}, false, false, true, 1500},
        {"others cover his icon", {}, {"Nocturne 300 0", "Leona 300 0"}, false, false, false, 1500, covered},
        {"the map isn't seen", {}, {"Nocturne 300 0"}, true, true, true, 1500, blind},
    };
    for (const Scene& scene : scenes) {
        const LiveMatch match = match_at(scene.time);
        // The scene's changes come last, so they can overwrite "me" and "observationCurrent".
        const Json battlefield = changed(Json::object({{"team", "ORDER"},
                                                       {"me", Json::array({7400, 7400})},
                                                       {"observationCurrent", true},
                                                       {"allies", seen(scene.allies, match)},
                                                       {"enemies", seen(scene.enemies, match)}}),
                                         scene.more);
        EXPECT_EQ(may_send(Errand::leave, battlefield, match), scene.may_leave) << scene.name;
        EXPECT_EQ(may_send(Errand::take, battlefield, match), scene.may_take) << scene.name;
        EXPECT_EQ(may_send(Errand::join, battlefield, match), scene.may_join) << scene.name;
    }
}

TEST(Company, WhoIsBusyIsToldWhatHeNeeds) {
    struct Case {
        const char* name;
        std::vector<const char*> allies, enemies;
        bool may_hear, may_beware;
        double time = 600;
        // A place in match.players. 0 can mean nobody, since that is Garen, an ally.
        std::size_t dead_opponent = 0;
    };
    constexpr std::size_t zed = 7;
    // Zed at 900 is the usual state of a lane, but at 400 he is too close for Ahri to hear
    // anything, and so is Ashe at 1100. Vi's cases show that a living Zed counts although nobody
    // sees him: only his death ends the need to beware. At 1500 a companion makes one Nocturne no
    // reason to beware, but two enemies still are. In the midst of a group neither errand is
    // allowed.
    const Case cases[] = {
        {"the opponent of his lane farms beside him", {}, {"Zed 900 0"}, true, true},
        {"he trades with him", {}, {"Zed 400 0"}, false, true},
        {"somebody else is close", {}, {"Ashe 1100 0"}, false, true},
        {"he and his jungler against theirs and Zed", {"Vi 1000 0"}, {"Nocturne 1500 0"}, true, true},
        {"and Zed is dead", {"Vi 1000 0"}, {"Nocturne 1500 0"}, true, false, 600, zed},
        {"alone against theirs", {}, {"Nocturne 1500 0"}, true, true, 1500},
        {"with somebody, against him alone", {"Lulu 500 0"}, {"Nocturne 1500 0"}, true, false, 1500},
        {"with somebody, against several", {"Lulu 500 0"}, {"Nocturne 1500 0", "Ashe 1500 0"}, true, true, 1500},
        {"in a group", {"Lulu 500 0", "Vi 700 0"}, {"Nocturne 900 0", "Ashe 900 0", "Zed 900 0"}, false, false, 1500},
    };
    for (const Case& c : cases) {
        LiveMatch match = match_at(c.time);
        if (c.dead_opponent) match.players[c.dead_opponent].dead = true;
        // The battlefield is built after the death is set, but the death itself is only in the
        // match.
        const Json battlefield = Json::object({{"team", "ORDER"},
                                               {"me", Json::array({7400, 7400})},
                                               {"observationCurrent", true},
                                               {"allies", seen(c.allies, match)},
                                               {"enemies", seen(c.enemies, match)}});
        EXPECT_EQ(may_send(Errand::hear, battlefield, match), c.may_hear) << c.name;
        EXPECT_EQ(may_send(Errand::beware, battlefield, match), c.may_beware) << c.name;
    }
}

TEST(Company, NobodyListensInTheMiddleOfAFight) {
    struct Case {
        const char* name;
        std::vector<const char*> allies, enemies;
        const char* killer;
        double killed_at;
        bool can_listen;
    };
    // The match stands at 900, so a kill at 895 is 5 seconds old and one at 885 is 15. A fresh
    // kill matters if the killer is among those around, on either side, and an enemy is still
    // near: Camille isn't there, and Leona at 2100 is gone. An enemy at 400 is enough without any
    // kill.
    const Case cases[] = {
        {"two face two in a lane", {"Jinx 100 0"}, {"Ashe 700 0", "Leona 700 0"}, "Camille", 895, true},
        {"one of them has killed", {"Jinx 100 0"}, {"Ashe 700 0", "Leona 700 0"}, "Ashe", 895, false},
        {"his friend has killed", {"Jinx 100 0"}, {"Leona 700 0"}, "Jinx", 895, false},
        {"that was a while ago", {"Jinx 100 0"}, {"Ashe 700 0", "Leona 700 0"}, "Ashe", 885, true},
        {"the others have gone", {"Jinx 100 0"}, {"Leona 2100 0"}, "Jinx", 895, true},
        {"somebody is upon him", {}, {"Ashe 400 0"}, "Camille", 100, false},
    };
    for (const Case& c : cases) {
        LiveMatch match = match_at(900);
        LiveEvent kill;
        kill.kind = LiveEvent::Kind::champion_kill;
        kill.time = c.killed_at;
        // The event refers to the killer by his place in the list, not by name.
        kill.killer = std::ranges::find(match.players, std::string_view(c.killer), &LivePlayer::champion_name)->place;
        match.events.push_back(kill);
        const Json battlefield = Json::object({{"team", "ORDER"},
                                               {"me", Json::array({7400, 7400})},
                                               {"observationCurrent", true},
                                               {"allies", seen(c.allies, match)},
                                               {"enemies", seen(c.enemies, match)}});
        EXPECT_EQ(company_of_player(battlefield, match).can_listen, c.can_listen) << c.name;
    }
}

TEST(Company, WhoHasJustBeenHomeIsNotSentThereAgain) {
    struct Case {
        double home_ago;
        bool may_shop, may_join;
    };
    const LiveMatch match = match_at(600);
    // After 5 seconds neither errand is allowed, after 10 he may join others but not go home
    // again, and after 100 both are. Only the first element has to name Case for the type of the
    // list to be known.
    for (const auto& [home_ago, may_shop, may_join] : {Case{5, false, false}, {10, false, true}, {100, true, true}}) {
        const Json battlefield =
            Json::object({{"me", Json::array({7400, 7400})}, {"homeS", home_ago}, {"observationCurrent", true}});
        EXPECT_EQ(may_send(Errand::home, battlefield, match), may_shop) << home_ago;
        EXPECT_EQ(may_send(Errand::join, battlefield, match), may_join) << home_ago;
    }
}

TEST(Company, NobodyWaitsForWhoIsAsGoodAsThereOrRetreatsFromHome) {
    struct Case {
        std::vector<double> back_in;  // of the first teammates after him
        double place;                 // on both axes
        bool may_wait, may_retreat;
    };
    // The teammate who is back first decides: 9 seconds are worth a wait, 7 aren't, whatever the
    // other's 30. In the last case nobody is dead, so there is nobody to wait for, and at 3000 he
    // is too near to his own base to retreat.
    const Case cases[] = {{{30, 9}, 7400, true, true}, {{30, 7}, 7400, false, true}, {{}, 3000, false, false}};
    for (const auto& [back_in, place, may_wait, may_retreat] : cases) {
        LiveMatch match = match_at(1500);
        for (std::size_t i = 0; i < back_in.size(); ++i) {
            // Ahri is 2, so these are Jinx and Lulu. A third entry would already kill an enemy.
            match.players[3 + i].dead = true;
            match.players[3 + i].respawns_in = back_in[i];
        }
        const Json battlefield = Json::object({{"me", Json::array({place, place})}, {"observationCurrent", true}});
        EXPECT_EQ(may_send(Errand::wait, battlefield, match), may_wait) << place;
        EXPECT_EQ(may_send(Errand::retreat, battlefield, match), may_retreat) << place;
        // Going home and the errand outside follow the same limit as retreating, so they share its
        // expected answer.
        EXPECT_EQ(may_send(Errand::home, battlefield, match), may_retreat) << place;
        EXPECT_EQ(may_send(Errand::outside, battlefield, match), may_retreat) << place;
    }
}

TEST(Company, NobodyIsSentToEndAMatchWhenTheyAreBackBeforeHim) {
    LiveMatch match = match_at(1500);
    // Three of the five enemies are dead for 30 seconds while all of Ahri's team live. From 9000
    // on both axes she is there in time; from 2000 the way takes too long.
    for (std::size_t i = 5; i < 8; ++i) {
        match.players[i].dead = true;
        match.players[i].respawns_in = 30;
    }
    for (const auto& [place, may_end] : {std::pair(9000, true), std::pair(2000, false)}) {
        const Json battlefield = Json::object({{"me", Json::array({place, place})}, {"observationCurrent", true}});
        EXPECT_EQ(may_send(Errand::end, battlefield, match), may_end) << place;
    }
}

}
}
