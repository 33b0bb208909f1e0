/*
 * Checks when a player may be invited to take part in telemetry and how his answer is kept.
 * may_invite and match_won_for_account are tried directly with tables of cases; InvitedPlayer then
 * sends whole requests through GameTelemetry and reads the stored preference back. The counts and
 * results that decide about an invitation come from finished matches, and a match may add to them
 * once.
 */
#include "services/telemetry/consent/invites.hpp"
#include <gtest/gtest.h>
#include "services/recording/documents/recording_paths.hpp"
#include "services/telemetry/game_telemetry.hpp"
#include "services/telemetry/telemetry_requests.hpp"
#include "support/net/scripted_http.hpp"
#include "support/recording/finished_match.hpp"
#include "telemetry_player.hpp"

namespace tarnivel::telemetry {
namespace {

// Times are unsigned milliseconds, so now lies a hundred days after zero to leave room for
// subtracting the ages below.
constexpr std::uint64_t hour = 3'600'000, day = 24 * hour, now = 100 * day;

// Game ids count from 1 in the order of the results, and an empty result means that it isn't
// known. The braces are evaluated from left to right, so the finishing time already uses the
// raised number: the first game is 1 and ended at 1 ms. The twelve finished games are set apart
// from the few that are listed.
AccountPreference after_games(std::initializer_list<std::optional<bool>> results) {
    AccountPreference record;
    std::uint64_t game = 0;
    for (const auto& won : results) record.add_observed_game({++game, now - 100 * day + game, won});
    record.counters.finished_games = 12;
    return record;
}

TEST(Invites, ComeRarelyAndAtQuietMoments) {
    struct Case {
        const char* name;
        std::function<void(AccountPreference&, InviteMoment&)> given;
        const char* trigger;
        bool is_invited;
    };
    const auto nothing = [](AccountPreference&, InviteMoment&) {};
    // A case changes one thing in a record and a moment that would otherwise allow the invitation.
    // Both waiting times include their limit: exactly 48 hours after the installation is enough
    // and one millisecond less isn't, and seven days after the last invitation are enough too.
    // Having switched telemetry off doesn't prevent an invitation, but having declined one does.
    const Case cases[] = {
        {"after reading a review", nothing, "review_read", true},
        {"for no reason", nothing, "boredom", false},
        {"in the beta", [](auto&, auto& moment) { moment.channel = "beta"; }, "review_read", false},
        {"two days after the installation", [](auto&, auto& moment) { moment.install_seen_at_ms = now - 48 * hour; },
         "review_read", true},
        {"sooner", [](auto&, auto& moment) { moment.install_seen_at_ms = now - 48 * hour + 1; }, "review_read", false},
        {"a week after the last", [](auto& record, auto&) { record.invite.last_shown_at_ms = now - 7 * day; },
         "review_read", true},
        {"sooner again", [](auto& record, auto&) { record.invite.last_shown_at_ms = now - 6 * day; }, "review_read",
         false},
        {"a fourth time", [](auto& record, auto&) { record.invite.shown_count = 3; }, "review_read", false},
        {"after a no", [](auto& record, auto&) { record.invite.declined = true; }, "review_read", false},
        {"who takes part", [](auto& record, auto&) { record.consent.enabled = true; }, "review_read", false},
        {"who switched it off", [](auto& record, auto&) { record.consent.enabled = false; }, "review_read", true},
        {"in a draft", [](auto&, auto& moment) { moment.phase = GamePhase::champ_select; }, "review_read", false},
        {"after ten games and a win", nothing, "games_10", true},
        {"after two losses",
         [](auto& record, auto&) {
             record.observed_games = after_games({true, false, false}).observed_games;
         },
         "games_10", false},
        {"after who knows what", [](auto& record, auto&) { record.observed_games.back().won = {}; }, "games_10", false},
        {"after nine", [](auto& record, auto&) { record.counters.finished_games = 9; }, "games_10", false},
        {"after questions in the last game",
         [](auto& record, auto&) {
             record.counters.live_questions = 3;
             // The first number is the game that the question belongs to. Game 3 is the last one
             // observed, so a question from game 2 comes too late for this trigger, although the
             // counter is the same.
             record.observed_questions = {{3, "x"}};
         },
         "live_qa_used", true},
        {"after questions in an earlier game",
         [](auto& record, auto&) {
             record.counters.live_questions = 3;
             record.observed_questions = {{2, "x"}};
         },
         "live_qa_used", false},
    };
    for (const Case& c : cases) {
        AccountPreference record = after_games({false, true, false});
        InviteMoment moment{"stable", GamePhase::lobby, 1, now};
        c.given(record, moment);
        EXPECT_EQ(may_invite(record, c.trigger, moment), c.is_invited) << c.name;
    }
}

TEST(Invites, KnowTheResultOnlyFromTheOwnRow) {
    struct Case {
        const char* name;
        const char* detail;
        std::optional<bool> won;
    };
    // With identities the player's row is found through its participantId, otherwise by the puuid
    // in the participants themselves. Two rows with his id give no result even though they agree.
    // A win in stats that isn't a boolean isn't replaced by the one beside it, so that case stays
    // unknown.
    const Case cases[] = {
        {"by identities", R"({"participantIdentities": [{"participantId": 1, "player": {"puuid": "other"}},
            {"participantId": 2, "player": {"puuid": "me"}}],
            "participants": [{"participantId": 1, "win": false}, {"participantId": 2, "stats": {"win": true}}]})",
         true},
        {"by participants", R"({"participantIdentities": [], "participants": [{"puuid": "me", "win": false}]})", false},
        {"twice", R"({"participants": [{"puuid": "me", "win": true}, {"puuid": "me", "win": true}]})", {}},
        {"nobody", R"({"participants": [{"win": true}]})", {}},
        {"no result", R"({"participants": [{"puuid": "me", "stats": {"win": "yes"}, "win": true}]})", {}},
    };
    for (const Case& c : cases) EXPECT_EQ(match_won_for_account(parsed(c.detail), "riot:me"), c.won) << c.name;
    EXPECT_EQ(match_won_for_account(parsed(R"({"participants": [{"puuid": "", "win": true}]})"), "riot:"),
              std::nullopt);
}

// Sets the stable channel and an installation long ago, because the beta or a fresh installation
// would rule out the invitations that these tests want to see.
struct InvitedPlayer : testing::Test, TelemetryPlayer {
    InvitedPlayer() {
        telemetry.work().channel = "stable";
        store("gameTelemetry", parsed(R"({"installSeenAtMs": 1})"));
    }
    // Turns a refusal into its text, so that a test can compare answers and errors in the same
    // way.
    Json tell(std::string_view request) {
        const auto answer = telemetry.answer(Scope(clock), parsed(request));
        return answer ? *answer : Json(answer.error().text());
    }

    test::ScriptedHttp http;
    backend::Service service{http, settings};
    GameTelemetry telemetry{context, service};
};

TEST_F(InvitedPlayer, IsAskedOnceUntilHeAnswers) {
    // No games have been observed for this player yet, so this trigger isn't enough.
    EXPECT_EQ(tell(R"({"action": "inviteEvent", "trigger": "games_10"})")["inviteEligible"], false);
    EXPECT_EQ(tell(R"({"action": "inviteEvent", "trigger": "review_read"})")["inviteTrigger"], "review_read");
    // The trigger that opened the invitation stays until he answers; a later one doesn't replace
    // it, and reporting the invitation as shown under that later one is refused.
    EXPECT_EQ(tell(R"({"action": "inviteEvent", "trigger": "feedback_sent"})")["inviteTrigger"], "review_read");
    EXPECT_EQ(tell(R"({"action": "inviteShown", "trigger": "feedback_sent"})"), unavailable);
    // Showing the same invitation again is accepted but counted once; otherwise repeated reports
    // would use up the few that he may get.
    for (int i = 0; i < 2; ++i) {
        const Json shown = tell(R"({"action": "inviteShown", "trigger": "review_read"})");
        EXPECT_EQ(shown["inviteEligible"], true);
        EXPECT_EQ(stored()["invite"]["shownCount"], 1);
    }
    // An unknown decision is refused and leaves the invitation open, so he can still decline it
    // afterwards.
    EXPECT_EQ(tell(R"({"action": "inviteDecision", "decision": "perhaps"})"), unavailable);
    EXPECT_EQ(tell(R"({"action": "inviteDecision", "decision": "decline"})")["inviteEligible"], false);
    EXPECT_EQ(stored()["invite"]["declined"], true);
}

TEST_F(InvitedPlayer, SaysYes) {
    EXPECT_EQ(tell(R"({"action": "inviteEvent", "trigger": "review_read"})")["enabled"], false);
    const Json after = tell(R"({"action": "setEnabled", "enabled": true, "source": "invite"})");
    EXPECT_EQ(after["enabled"], true);
    EXPECT_EQ(after["inviteEligible"], false);
}

TEST_F(InvitedPlayer, HisMatchesAreCountedOnceTheirEndIsKnown) {
    test::FinishedMatch match(recording::usual_recording_root().value(), 7001, {"riot:lenas-own", user}, 1000);
    Json own = parsed(R"({"participantId": 3, "player": {"puuid": "lenas-own"}})");
    // Puts the player's own row in the third place before the match is written, so that the folder
    // and the evidence agree on who he is.
    match.evidence.member("detail").member("participantIdentities").item(2) = std::move(own);
    match.add_sample(60);
    match.write();
    // The second call sees the same match again and must change nothing.
    for (int i = 0; i < 2; ++i) observe_finished_game_for_invites(context, match.folder(), match.evidence);
    EXPECT_EQ(stored()["observedGames"], parsed(R"([{"gameId": 7001, "finishedAtMs": 1000, "won": true}])"));
    EXPECT_EQ(stored()["counters"]["finishedGames"], 1);
    // The evidence now names a game that was not written to the folder, so it isn't counted.
    match.evidence.set("gameId", 7002);
    observe_finished_game_for_invites(context, match.folder(), match.evidence);
    EXPECT_EQ(stored()["counters"]["finishedGames"], 1);
}

TEST(TelemetryRequest, SaysExactlyWhatItWants) {
    struct Case {
        const char* request;
        bool is_sound;
    };
    // A request must have exactly the fields that its action needs, with the right types: a
    // missing source, a 1 in place of true and an additional field are each refused.
    // inviteDecision fails here because it brings a trigger instead of a decision.
    const Case cases[] = {{R"({"action": "state"})", true},
                          {R"({"action": "deleteMine"})", true},
                          {R"({"action": "other"})", false},
                          {R"("state")", false},
                          {R"({"action": "setEnabled", "enabled": true, "source": "settings"})", true},
                          {R"({"action": "setEnabled", "enabled": true})", false},
                          {R"({"action": "setEnabled", "enabled": 1, "source": "settings"})", false},
                          {R"({"action": "setEnabled", "enabled": true, "source": "settings", "more": 1})", false},
                          {R"({"action": "inviteShown", "trigger": "games_10"})", true},
                          {R"({"action": "inviteDecision", "trigger": "games_10"})", false}};
    for (const Case& c : cases)
        EXPECT_EQ(check_telemetry_request(parsed(c.request)).has_value(), c.is_sound) << c.request;
}

}
}
