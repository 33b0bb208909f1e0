/*
 * Fills a scripted League client with ten players, their ranks and their earlier matches. A place
 * from 0 to 9 stands for a player and settles name, role and match ids, and each match draws its
 * numbers from dice seeded with its id. So the same id and place tell the same match again, except
 * for its start, which is counted back from now. tell_of_players sets up everybody; the two
 * functions for finished matches then answer anew for the own player, with the new matches in
 * front.
 */
#include "support/evening/player_stories.hpp"
#include <random>
#include "base/core/clock.hpp"
#include "services/lcu/client_http.hpp"
#include "support/client_matches.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::test {

namespace resource = lcu::resource;

namespace {

constexpr std::string_view names[] = {"晚风", "Okapi",  "Tester",    "河道蟹",  "Tuesday",
                                      "山茶", "NoWard", "Paperboat", "Kestrel", "云边小卖部"};
constexpr std::string_view tiers[] = {"GOLD", "PLATINUM", "PLATINUM", "EMERALD"};
constexpr std::string_view divisions[] = {"IV", "III", "II", "I"};
constexpr int champions[5][4] = {
    {86, 122, 54, 516}, {254, 64, 11, 120}, {103, 134, 61, 238}, {222, 51, 22, 145}, {412, 111, 117, 99}};

constexpr int own_place = 2;  // of the ten, in the middle
constexpr int own_matches = 45, matches_of_others = 10;

// The same seed gives the same numbers with every standard library, which the library's own
// distributions don't promise. Both bounds can come up, and high must not be less than low:
// between(1, 3) is 1 plus a remainder of 3.
class Dice {
public:
    explicit Dice(std::int64_t seed) : numbers_(static_cast<std::uint32_t>(seed)) {}
    int between(int low, int high) {
        return low + static_cast<int>(numbers_() % static_cast<unsigned>(high - low + 1));
    }

private:
    std::mt19937 numbers_;
};

// One of the player's earlier matches; the numbers follow from its id.
Json past_match(std::int64_t id, int place, int hours_ago) {
    // Each draw takes the next number, so one that is added, removed or moved changes all that
    // follow in the match.
    Dice dice(id);
    // Four of the five values are not 0, so about one match in five is in queue 440.
    Json match = client_match(id, story_puuid(place), dice.between(0, 4) ? 420 : 440);
    const std::int64_t seconds = dice.between(1380, 2400);
    match.set("gameCreation", static_cast<std::int64_t>(system_clock().unix_ms()) - hours_ago * 3'600'000LL);
    match.set("gameDuration", seconds);
    const bool won = dice.between(0, 99) < 54;
    int picked[5] = {};  // by role; the opponent has another one
    int n = 0;
    for (Json& participant : match.member("participants").items()) {
        // The player is the first of them, and plays in his own role.
        const int own_role = place % 5, listed = n % 5;
        // The one listed in the player's role takes role 0 in exchange, so that each role occurs
        // once in a team. For place 2 the first five get the roles 2, 1, 0, 3, 4.
        const int role = n >= 5 ? listed : listed == 0 ? own_role : listed == own_role ? 0 : listed;
        const bool wins = (n < 5) == won;
        // The first team is through by now, so picked holds the opponent's champion. A step of 1
        // to 3 around four never comes back to it: 3 + 2 gives 1.
        picked[role] = n < 5 ? dice.between(0, 3) : (picked[role] + dice.between(1, 3)) % 4;
        participant.set("championId", champions[role][picked[role]]);
        constexpr std::string_view lanes[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "BOTTOM"};
        constexpr std::string_view duties[] = {"SOLO", "NONE", "SOLO", "DUO_CARRY", "DUO_SUPPORT"};
        participant.set("timeline", Json::object({{"lane", lanes[role]}, {"role", duties[role]}}));
        Json& stats = participant.member("stats");
        // As the match service tells it: the client's lanes alone don't tell a carry from a support, and give no
        // scores.
        constexpr std::string_view positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
        stats.set("teamPosition", positions[role]);
        stats.set("win", wins);
        stats.set("kills", dice.between(0, wins ? 11 : 7));
        stats.set("deaths", dice.between(wins ? 0 : 3, wins ? 6 : 10));
        stats.set("assists", dice.between(2, wins ? 17 : 10));
        stats.set("totalDamageDealtToChampions", dice.between(9'000, 34'000));
        stats.set("totalDamageTaken", dice.between(12'000, 36'000));
        stats.set("goldEarned", dice.between(7'500, 15'500));
        stats.set("totalMinionsKilled", role == 4 ? dice.between(15, 45) : dice.between(120, 250));
        stats.set("neutralMinionsKilled", role == 1 ? dice.between(90, 160) : dice.between(0, 12));
        stats.set("visionScore", dice.between(9, role == 4 ? 80 : 32));
        stats.set("timeCCingOthers", dice.between(3, 40));
        stats.set("champLevel", dice.between(12, 18));
        stats.set("totalHeal", dice.between(800, 9'000));
        for (const char* takedowns : {"turretTakedowns", "dragonTakedowns", "soloKills", "wardTakedowns"})
            stats.set(takedowns, dice.between(0, 4));
        ++n;
    }
    // Two friends play with him now and then.
    n = 0;
    for (Json& identity : match.member("participantIdentities").items()) {
        Json& player = identity.member("player");
        // The friends are the next two places, around the end: 0 and 1 for place 9. The others may
        // bear a name of the ten, but their puuid has the match and the number in it, so they are
        // nobody's friend.
        const bool is_friend = n == 1 || n == 2;
        const int who = n == 0 ? place : is_friend ? (place + n) % 10 : dice.between(0, 9);
        if (n > 0) player.set("puuid", is_friend ? story_puuid(who) : fmt::format("stranger-{}-{}", id, n));
        player.set("gameName", names[who]);
        ++n;
    }
    return match;
}

void tell_of_matches(ScriptedLeagueClient& client, int place, const Json::Items& newest_first) {
    for (const Json& match : newest_first)
        client.answer(resource::game_detail(match["gameId"].as_i64().value()), match);
    const auto tell = [&](std::string_view who) {
        client.answer(fmt::format("/lol-match-history/v1/products/lol/{}/matches", who), client_history(newest_first));
    };
    tell(story_puuid(place));
    // The own player's history can also be asked for without his puuid, and must then be the same.
    if (place == own_place) tell("current-summoner");
}

Json::Items past_matches(int place) {
    Json::Items matches;
    const int count = place == own_place ? own_matches : matches_of_others;
    // A hundred ids for each place keep the players' matches apart, all below story_id: place 2
    // has story_id - 201 down to story_id - 245. The hours come in groups of three with a long
    // break between them: 2, 3, 4, then 25, 26, 27, then 48. They rise with n, which keeps the
    // newest first.
    for (int n = 0; n < count; ++n)
        matches.push_back(past_match(story_id - 1 - n - place * 100, place, 2 + n + n / 3 * 20));
    return matches;
}

Json ranks(int place) {
    Dice dice(place + 1);
    const auto queue = [&](const char* type) {
        // Values in braces are worked out from left to right, so the draws keep their order and a
        // place its ranks. Both queues share the dice and go on where the other stopped.
        return Json::object({{"queueType", type},
                             {"tier", tiers[dice.between(0, 3)]},
                             {"division", divisions[dice.between(0, 3)]},
                             {"leaguePoints", dice.between(0, 99)},
                             {"wins", dice.between(20, 90)},
                             {"losses", dice.between(20, 85)}});
    };
    return Json::object({{"queues", Json::array({queue("RANKED_SOLO_5x5"), queue("RANKED_FLEX_SR")})}});
}

}

std::string_view story_name(int place) { return names[place]; }

void tell_of_players(ScriptedLeagueClient& client) {
    for (int place = 0; place < 10; ++place) {
        const std::string puuid = story_puuid(place);
        client.answer(resource::summoner_of(puuid), Json::object({{"puuid", puuid},
                                                                  {"gameName", names[place]},
                                                                  {"tagLine", "EUW"},
                                                                  {"profileIconId", 29},
                                                                  {"summonerLevel", 120 + place}}));
        client.answer(resource::ranked_stats_of(puuid), ranks(place));
        tell_of_matches(client, place, past_matches(place));
    }
}

void tell_of_finished_matches(ScriptedLeagueClient& client, std::int64_t last) {
    Json::Items matches = past_matches(own_place);
    // Each goes in front of the one before, so last ends up as the newest. If last is below
    // story_id, only the past matches are told.
    for (std::int64_t id = story_id; id <= last; ++id) matches.insert(matches.begin(), past_match(id, own_place, 0));
    tell_of_matches(client, own_place, matches);
}

// The list is built from the past matches again, so it doesn't have those that an earlier call for
// finished matches put in front.
void tell_of_finished_match(ScriptedLeagueClient& client, const Json& detail) {
    Json::Items matches = past_matches(own_place);
    matches.insert(matches.begin(), detail);
    tell_of_matches(client, own_place, matches);
}

}
