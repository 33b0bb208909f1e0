/*
 * Checks which earlier matches are chosen for comparison with the one just played, and how sure
 * the choice is. The history comes in pages, helped out by matches known from before, and at most
 * five matches turn up in the answers here. A row that can't be judged is harmful only if it might
 * belong among the chosen ones.
 */
#include "coach/reminder_review/earlier_matches.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

Json game(std::int64_t id, const char* changes = "{}") {
    Json made = parsed(R"({"gameMode": "CLASSIC", "gameType": "MATCHED_GAME", "queueId": 420, "mapId": 11,
                           "endOfGameResult": "GameComplete"})");
    made.set("gameId", id);
    // Creation times follow the ids, so a higher number is a newer match unless a test changes
    // that. The changes come last and win.
    made.set("gameCreation", 1000 * id);
    return changed(std::move(made), changes);
}

// The chosen matches and how sure that is: "8 7 6 fresh_history_covered"
std::string outcome(std::vector<Json> games, bool is_whole = true, const char* stop = "checking") {
    // The two pages have different shapes, the list directly under games or one level deeper, and
    // both must be understood.
    const std::vector<Json> pages{Json::object({{"puuid", "p"}, {"games", Json(std::move(games))}}),
                                  parsed(R"({"games": {"games": []}})")};
    const Json known = Json::object({{"matches", Json::array({game(3)})}});
    const Json told = load_postgame_match_history({pages, known, is_whole, stop}, game(9), 9, "p");
    std::string text;
    for (const Json& id : told["gameIds"].items()) text += id.to_text() + " ";
    return text + std::string(text_of(told["reason"]));
}

TEST(EarlierMatches, AreTheLastUsualOnes) {
    // The match itself, the repeated 8 and the newer 10 all drop out.
    EXPECT_EQ(outcome({game(9), game(8), game(8), game(10), game(7)}), "8 7 fresh_history_covered");
    EXPECT_EQ(outcome({game(8), game(7)}, false), "8 7 history_coverage_insufficient");
    EXPECT_EQ(outcome({game(8)}, true, "history_no_progress"), "8 history_coverage_insufficient");
    // Another queue and an aborted match are surely unusual and are skipped without doubt. Match 6
    // has the same creation time as the current one, 9000, and still counts as earlier.
    EXPECT_EQ(outcome({game(8, R"({"queueId": 450})"), game(7, R"({"endOfGameResult": "Abort_TooFewPlayers"})"),
                       game(6, R"({"gameCreation": 9000})")}),
              "6 fresh_history_covered");
    // Match 8 might be a usual one, so it isn't chosen, but the answer can no longer be certain.
    EXPECT_EQ(outcome({game(8, R"({"queueId": null})"), game(7)}), "7 history_eligibility_unknown");
    EXPECT_EQ(outcome({game(3, R"({"gameMode": ""})")}), "3 fresh_history_covered") << "known from before";

    std::vector<Json> six{game(8), game(7), game(6), game(5), game(4), game(2, R"({"gameType": ""})")};
    EXPECT_EQ(outcome(six, false), "8 7 6 5 4 fresh_history_covered") << "the unknown one is older";
    // At 4500 the unknown match is newer than match 4 at 4000, so it might take that place.
    six.back().set("gameCreation", 4500);
    EXPECT_EQ(outcome(six, false), "8 7 6 5 4 history_eligibility_unknown");
}

TEST(EarlierMatches, OfAnotherPlayerDontCount) {
    const std::vector<Json> pages{Json::object({{"puuid", "q"}, {"games", Json::array({game(8)})}})};
    const Json told = load_postgame_match_history({pages, {}, true, ""}, game(9), 9, "p");
    // The page belongs to q, so its row is reported with a reason rather than silently dropped.
    EXPECT_EQ(told["unknownRows"][0]["reason"], Json("history_owner_conflict"));
    EXPECT_EQ(told["gameIds"].size(), 0u);
    EXPECT_EQ(load_postgame_match_history({pages, {}, true, ""}, {}, 9, "p")["reason"],
              Json("current_creation_unknown"));
}

}
}
