/*
 * Feeds the coverage ledger with what the League client reports and checks whether each match
 * counts for training, and if not, why. Client holds the ledger, a moment to change and a time
 * that grows by one with each report. A match goes from observed moments to a verdict, then to a
 * question about its review and at last to a delivery to the service. The last two tests check the
 * form of the events and how a review is judged.
 */
#include "services/telemetry/training/coverage_ledger.hpp"
#include <gtest/gtest.h>
#include "services/telemetry/training/loop_events.hpp"
#include "services/telemetry/training/training_coverage.hpp"
#include "support/parsed.hpp"

namespace tarnivel::telemetry {
namespace {

using Stage = CoveredMatch::Stage;
const settings::AccountScope player{"tarnivel:1", "riot:p-1", "t"};

struct Client {
    CoverageLedger ledger;
    std::uint64_t now_ms = 1'000'000;
    ClientMoment now{
        .game_id = 7, .map = 11, .queue = 420, .player = player, .is_connected = true, .allows_telemetry = true};

    // "phase/session" as they stand one after the other
    void tell(const std::vector<const char*>& moments) {
        for (const std::string_view each : moments) {
            // Without a slash both phases get the same name. "GameStart/ChampSelect" gives the
            // phase GameStart while the session still says ChampSelect.
            now.phase = game_phase_named(each.substr(0, each.find('/')));
            now.session_phase = game_phase_named(each.substr(each.contains('/') ? each.find('/') + 1 : 0));
            ledger.observe(now, ++now_ms);
        }
    }
    // Eligibility is told once it is decided, the stage until then. Any number of matches but one
    // is told as such, so a match that was split in two or lost fails with a readable text.
    std::string verdict() const {
        if (ledger.matches().size() != 1) return fmt::format("{} matches", ledger.matches().size());
        const Json state = ledger.matches()[0].to_json()["state"];
        return std::string((state["eligibility"].is_null() ? state["stage"] : state["eligibility"]).as_text().value());
    }
};

TEST(CoverageLedger, AWholeMatchCountsInWhateverOrderTheClientTells) {
    // Phase and session arrive separately, and either may lag behind or seem to step back for a
    // moment. None of these orders may cost the match its place or make a second one of it.
    const std::pair<const char*, std::vector<const char*>> orders[] = {
        {"phase first",
         {"ChampSelect", "GameStart/ChampSelect", "GameStart", "InProgress/GameStart", "InProgress",
          "EndOfGame/InProgress", "EndOfGame"}},
        {"session first", {"ChampSelect", "GameStart", "InProgress", "EndOfGame"}},
        {"a look in between",
         {"ChampSelect", "GameStart", "ChampSelect/GameStart", "GameStart", "GameStart/InProgress", "InProgress",
          "InProgress/EndOfGame", "EndOfGame"}},
    };
    for (const auto& [name, moments] : orders) {
        Client client;
        client.tell(moments);
        EXPECT_EQ(client.verdict(), "context_pending") << name;
    }
}

TEST(CoverageLedger, SaysWhyAMatchDoesNotCount) {
    struct Case {
        const char* name;
        std::function<void(Client&)> meanwhile;
        const char* verdict;
    };
    // The gap comes in the middle of a match that was seen from champion select on, and everything
    // is back to normal before its end. One bad moment therefore decides the verdict for good.
    // Telemetry off is told apart from the rest, as the player's own choice.
    const Case cases[] = {
        {"messages were lost", [](Client& client) { client.ledger.interrupt(); }, "unknown"},
        {"telemetry off",
         [](Client& client) {
             client.now.allows_telemetry = false;
             client.tell({"InProgress"});
             client.now.allows_telemetry = true;
         },
         "opted_out"},
        {"signed out",
         [](Client& client) {
             client.now.player.reset();
             client.tell({"InProgress"});
             client.now.player = player;
         },
         "unknown"},
        {"the client closed",
         [](Client& client) {
             client.now.is_connected = false;
             client.tell({"InProgress"});
             client.now.is_connected = true;
         },
         "unknown"},
        {"left for the lobby", [](Client& client) { client.tell({"Lobby"}); }, "unknown"},
    };
    for (const Case& c : cases) {
        Client client;
        client.tell({"ChampSelect", "GameStart", "InProgress"});
        c.meanwhile(client);
        client.tell({"InProgress", "EndOfGame"});
        EXPECT_EQ(client.verdict(), c.verdict) << c.name;
    }
    Client aram;
    aram.now.map = 12;
    aram.now.queue = 450;
    aram.tell({"ChampSelect", "GameStart", "InProgress", "EndOfGame"});
    EXPECT_EQ(aram.verdict(), "unsupported");
    // First seen when it was already running, so nobody can say what happened before.
    Client late;
    late.tell({"InProgress", "EndOfGame"});
    EXPECT_EQ(late.verdict(), "unknown");
}

TEST(CoverageLedger, IsKeptAndNeverFull) {
    Client client;
    client.tell({"ChampSelect", "GameStart"});
    const Json stored = client.ledger.to_json();
    // The clock was set back meanwhile, and what was being watched is lost.
    const CoverageLedger again = CoverageLedger::read(stored, 500).value();
    // Created at about 1,000,000, which would lie in the future for a clock at 500, so the time is
    // brought down to the present.
    EXPECT_EQ(again.matches()[0].created_ms, 500u);
    EXPECT_EQ(again.matches()[0].eligibility, "unknown");
    // Reading it a second time changes nothing more.
    EXPECT_EQ(CoverageLedger::read(again.to_json(), 500).value().to_json(), again.to_json());

    // One entry of a guest makes the whole ledger unreadable; it isn't just skipped.
    Json guest = stored;
    guest.member("entries").item(0).member("key").set("user", "guest:local");
    EXPECT_EQ(CoverageLedger::read(guest, 500).error().cause(), "coverage_ledger_invalid_entry");

    // Games 8 to 599 are 592 matches, 593 with game 7, and the ledger stops at 512.
    for (client.now.game_id = 8; *client.now.game_id < 600; ++*client.now.game_id) client.tell({"EndOfGame"});
    EXPECT_EQ(client.ledger.matches().size(), 512u);
    // The ull keeps the product out of int, which 2,764,800,000 ms would overflow.
    client.ledger.prune(client.now_ms + 32ull * 24 * 3600 * 1000);
    EXPECT_TRUE(client.ledger.matches().empty());
}

TEST(CoverageLedger, TheReviewIsAskedFirstAndThenTheServiceTold) {
    Client client;
    client.tell({"ChampSelect", "GameStart", "InProgress", "EndOfGame"});
    // Counts from the time of the last report, which stands still during this test. The stage is
    // copied into a string, and no match gives an empty one.
    const auto due = [&](std::uint64_t later_ms, bool may_send = true) {
        const CoveredMatch* match = client.ledger.next_due(player, may_send, client.now_ms + later_ms);
        return match ? std::string(match->to_json()["state"]["stage"].as_text().value()) : "";
    };
    const std::string receipt = client.ledger.matches()[0].receipt;
    EXPECT_EQ(due(4999), "");
    EXPECT_EQ(due(5000), "context_pending");
    client.ledger.note_context(receipt, "missing");
    EXPECT_EQ(due(0), "ready");
    EXPECT_EQ(due(0, false), "");
    // The same League account under another user is not enough to be handed this match.
    EXPECT_EQ(client.ledger.next_due({"tarnivel:2", "riot:p-1", "t"}, true, client.now_ms), nullptr);
    EXPECT_EQ(client.ledger.next_due(player, true, client.now_ms, client.now_ms + 1), nullptr) << "he has chosen since";
    // After a failed delivery the match rests for 30 seconds and is then due again; after one that
    // succeeded it doesn't come back.
    client.ledger.note_delivery(receipt, false, client.now_ms);
    EXPECT_EQ(due(29'999), "");
    EXPECT_EQ(due(30'000), "ready");
    client.ledger.note_delivery(receipt, true, client.now_ms);
    EXPECT_EQ(due(60'000), "");
}

TEST(TrainingEvents, HaveAFixedForm) {
    const std::string receipt(32, 'a');
    const auto coverage = [&](const char* eligibility, const char* context, std::string id) {
        return is_training_event(
            match_coverage_event,
            Json::object({{"receipt", std::move(id)}, {"eligibility", eligibility}, {"context", context}}));
    };
    EXPECT_TRUE(coverage("eligible", "missing", receipt));
    // Same receipt as above, so it is the pair that is refused: a match that counts needs a
    // verdict on its context.
    EXPECT_FALSE(coverage("eligible", "not_applicable", receipt));
    EXPECT_FALSE(coverage("unknown", "not_applicable", std::string(32, 'A')));
    EXPECT_TRUE(
        is_training_event(match_decision_event, parsed(R"({"decision": "skipped", "surface": "champ_select"})")));
    EXPECT_FALSE(is_training_event(match_decision_event,
                                   parsed(R"({"decision": "skipped", "surface": "champ_select", "source": 1})")));
}

TEST(TrainingCoverage, KnowsWhetherAReviewIsOfThisMatch) {
    const settings::MatchKey match{"tarnivel:1", "riot:p-1", 7};
    const Json answer = parsed(R"({"success": true, "accountKey": "riot:p-1", "payload": {"accountKey": "riot:p-1",
        "meta": {"game_id": 7}, "core": {"match": {"game_id": 7}},
        "decision_context_v1": {"schemaVersion": "decision_context_v1", "gameId": 7, "available": true}}})");
    EXPECT_EQ(context_verdict(answer, match), "available");
    Json missing = answer;
    // An answer for the right match without its context is "missing". One that names another
    // account, even in the outer key alone, says nothing about this match and is "unavailable".
    missing.member("payload").member("decision_context_v1").set("available", false);
    EXPECT_EQ(context_verdict(missing, match), "missing");
    Json other = answer;
    other.set("accountKey", "riot:p-2");
    EXPECT_EQ(context_verdict(other, match), "unavailable");
}

}
}
