/*
 * Checks how build_match_context_from_detail turns the detail of a finished game into a context.
 * It looks for the asked account among the players, makes that player's team the allies and
 * numbers the slots from there. The first test varies the account and the records over generated
 * games of ten, and the second compares a small written game member by member.
 */
#include <gtest/gtest.h>
#include "base/game/match_context.hpp"
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

// Ten participants, described by what differs: a member of each and its value by the participant's number
Json match_of(std::function<Json(int)> participant, std::string_view more = "{}") {
    // The extra members come first; the list of participants isn't among them and comes into being
    // with the first push.
    Json detail = parsed(more);
    for (int id = 1; id <= 10; ++id) {
        Json record = participant(id);
        record.set("participantId", id);
        detail.member("participants").push(std::move(record));
    }
    return detail;
}
// With five on each side, p-7 is the second player of team 200 and so gets the slot A2.
Json in_two_teams(int id) {
    return Json::object({{"teamId", id <= 5 ? 100 : 200}, {"puuid", fmt::format("p-{}", id)}});
}

std::string ids(const Json& team) {
    std::string text;
    // Each entry leaves a space behind it, so the expected texts end with one too.
    for (const Json& entry : team.items())
        text += fmt::format("{}={} ", *entry["slot"].as_text(), entry["participantId"].to_text());
    return text;
}

TEST(MatchContextOfDetails, BindsTheAccountsPlayer) {
    struct Case {
        const char* name;
        Json detail;
        const char *puuid, *reason, *ally, *focus;
    };
    // The allies when the account's side isn't known: the first five participants, whatever their
    // teams are.
    const char* const first_five = "A1=1 A2=2 A3=3 A4=4 A5=5 ";
    // The account is compared without outer spaces, the riot: prefix and case, and a bare prefix
    // counts as no account. Identities join by number, so "3" finds participant 3, while 11 has no
    // participant and makes no duplicate. There the team is read from stats, and all ten share it,
    // hence ten allies.
    const Case cases[] = {
        {"in the second team", match_of(in_two_teams), " riot:P-7 ", "puuid_exact", "A1=6 A2=7 A3=8 A4=9 A5=10 ",
         R"("A2")"},
        {"nobody asked for", match_of(in_two_teams), "riot:", "missing_expected_puuid", first_five, "null"},
        {"a stranger", match_of(in_two_teams), "RIOT:p-7", "puuid_not_found", first_five, "null"},
        {"two of them", match_of([](int id) {
             return Json::object({{"puuid", id > 8 ? "p-7" : ""}, {"teamId", 100}});
         }),
         "p-7", "duplicate_puuid_match", first_five, "null"},
        {"by identity alone",
         match_of(
             [](int) {
                 return Json::object({{"stats", Json::object({{"teamId", 100}})}});
             },
             R"({"participantIdentities":[{"participantId":"3","player":{"puuid":"p-7"}},
                                                                    {"participantId":11,"player":{"puuid":"p-7"}}]})"),
         "p-7", "puuid_exact", "A1=1 A2=2 A3=3 A4=4 A5=5 A6=6 A7=7 A8=8 A9=9 A10=10 ", R"("A3")"},
        {"without teams, so that nobody knows on which side", match_of([](int id) {
             return Json::object({{"puuid", fmt::format("p-{}", id)}});
         }),
         "p-7", "puuid_exact", first_five, "null"},
    };
    for (const Case& c : cases) {
        const Json context = build_match_context_from_detail(c.detail, c.puuid, "x");
        EXPECT_EQ(context["focusIdentity"]["bindingReason"], c.reason) << c.name;
        // Being bound says only that the account was found once. In the last case it is true
        // although the focus is null, as the side is unknown.
        EXPECT_EQ(context["focusIdentity"]["bound"], std::string_view(c.reason) == "puuid_exact") << c.name;
        EXPECT_EQ(ids(context["teams"]["ally"]), c.ally) << c.name;
        // to_text gives JSON, so a slot is expected in its quotes and a missing one as a bare
        // null.
        EXPECT_EQ(context["focus"]["slot"].to_text(), c.focus) << c.name;
    }
}

TEST(MatchContextOfDetails, KnowsThePlayersByAllTheirNames) {
    // The names are spread on purpose: the first player's lie in a nested player, the second's
    // directly in the identity, the third's in the participant itself.
    const Json context = build_match_context_from_detail(parsed(R"({"gameId":"7","queueId":420,"duration":1834,
        "participants":[{"participantId":1,"teamId":100,"championId":"103","championKey":"Ahri","teamPosition":"MIDDLE"},
                        {"participantId":2,"teamId":0},{"participantId":3,"teamId":200,"riotId":"C#3","gameName":"C"}],
        "participantIdentities":[{"participantId":1,"player":{"puuid":"p-1","gameName":"A","tagLine":"1"}},
                                 {"participantId":2,"summonerName":"B"}]})"),
                                                         "p-1", "get_local_matches");
    // The text "7" becomes a number, and the missing creation time becomes 0.
    EXPECT_EQ(context["match"], parsed(R"({"gameId":7,"queueId":420,"gameCreation":0,"duration":1834,
        "source":"get_local_matches"})"));
    EXPECT_EQ(context["laneAuthority"], "postgame_detail");
    // The whole entry is compared, so a new member has to be added here too. The riotId is joined
    // from the name and the tag, and MIDDLE becomes MID while roleRaw keeps the original.
    EXPECT_EQ(context["teams"]["ally"], parsed(R"([{"slot":"A1","side":"ALLY","participantId":1,"teamId":100,
        "puuid":"p-1","riotId":"A#1","summonerName":"A","championId":103,"championKey":"Ahri","role":"MID",
        "roleRaw":"MIDDLE","roleConfidence":0.97,"roleField":"teamPosition","roleSource":"postgame_detail",
        "roleAuthority":"postgame_detail"}])"));
    EXPECT_EQ(ids(context["teams"]["enemy"]), "E1=3 ") << "who belongs to no team is left out";
    EXPECT_EQ(context["teams"]["enemy"][0]["riotId"], "C#3");
    EXPECT_EQ(context["focus"]["bindingReason"], "puuid_exact");
    // The source decides the authority even when the detail is empty: this one keeps its own name,
    // while get_local_matches above became postgame_detail.
    EXPECT_EQ(build_match_context_from_detail({}, "", "official_in_game")["laneAuthority"], "official_in_game");
}

}
}
