#include "commands/postgame/review_evidence_commands.hpp"
#include <gtest/gtest.h>
#include <thread>
#include "commands/postgame/review_readers.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/connected_accounts.hpp"
#include "services/match_store/match_index.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/settings/account_identity.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/recording/written_recording.hpp"

namespace tarnivel::commands {
namespace {

struct ReviewEvidence : test::CommandTest {
    ReviewEvidence() {
        add_review_evidence_commands(registry, context);
        sign_in("lena");
        settings::set_current_account_puuid("p-1");
    }
    ~ReviewEvidence() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }
    void sign_in(const std::string& user) {
        settings.commit_setting_value("authSession", Json::object({{"token", user}})).value();
        settings::set_current_user_scope(user);
    }
    void connect(std::string_view puuid) {
        bridge::set_current_lcu_connection(state, lcu::LcuConnection{.password = "s", .port = 50123});
        lcu::set_current_summoner(state, Json::object({{"puuid", puuid}}));
    }
    test::WrittenRecording record() const {
        const Json match = Json::object({{"gameId", 7001}});
        match_store::store_match_summary("riot:p-1", "sgp", match).value();
        match_store::store_canonical_match("riot:p-1", 7001, "sgp", match).value();
        return {recording::recording_raw_root().value(),
                "game_7001",
                7001,
                {settings::current_account_key(), settings::current_user_scope_key()}};
    }
    std::string ask(std::string_view changes = "{}") {
        const Json request = changed(parsed(R"({"gameId": 7001, "accountKey": "riot:p-1",
            "query": {"query_id": "q", "kind": "events", "start_ms": 0, "end_ms": 9000}})"),
                                     changes);
        return call("postgame_query_evidence", Json::object({{"request", request}}).to_text());
    }

    test::MatchDataFolder data;
};

TEST_F(ReviewEvidence, IsForThePlayerWhoIsThere) {
    connect("p-1");
    auto recording = record();
    recording.add_sample(60);
    recording.add(recording::session_files::decision_events,
                  Json::object({{"schemaVersion", "runtime_decision_event_v1"}, {"gameTime", 5000}}));
    EXPECT_EQ(parsed(call("postgame_get_recorded_matches"))["matches"][0]["telemetryOnly"], Json(true));
    EXPECT_EQ(parsed(ask())["evidence"][0]["game_time_ms"], Json(5000));
    EXPECT_EQ(ask(R"({"accountKey": "riot:p-2"})"), "review_account_binding_changed");
    EXPECT_EQ(ask(R"({"gameId": 0})"), "review_game_id_invalid");
    EXPECT_EQ(ask(R"({"other": 0})"), "review_query_invalid");
    {
        const test::Variable off("TARNIVEL_REVIEW_RESEARCH_ENABLED", "no");
        EXPECT_EQ(ask(), "review_research_disabled");
        EXPECT_TRUE(call("postgame_get_recorded_matches").starts_with("{"));
    }
    lcu::set_current_summoner(state, Json::object({{"puuid", "p-2"}}));
    EXPECT_EQ(ask(), "review_account_binding_changed") << "the client has another one, whom nothing is bound to yet";
    sign_in("");
    EXPECT_EQ(ask(), "auth_required");
    EXPECT_EQ(call("postgame_get_recorded_matches"), "auth_required");
}

TEST_F(ReviewEvidence, IsThereWithoutAClientToo) {
    record().add_sample(60);
    match_store::remember_last_connected_account(tasks, settings::current_user_scope_key(),
                                                 parsed(R"({"puuid": "p-1"})"));
    settings::set_current_account_puuid("");
    const auto listed = [&] { return parsed(call("postgame_get_recorded_matches"))["matches"].size(); };
    EXPECT_TRUE(test::eventually([&] { return call("postgame_get_recorded_matches").starts_with("{"); }));
    EXPECT_EQ(listed(), 1u);
    connect("");
    EXPECT_EQ(call("postgame_get_recorded_matches"), "review_account_binding_changed") << "whose client is it?";
}

TEST_F(ReviewEvidence, NothingIsLeftToWhoComesMeanwhile) {
    connect("p-1");
    ReviewReaders readers;
    const auto player = [&] { return review_scope_for_current_account(context); };
    const auto while_read = [&](auto happens) {
        const auto answer = readers.run(Scope(), player, [&](const ReviewScope&) -> Result<Json> {
            happens();
            return Json("of the first");
        });
        return answer ? answer->to_text() : std::string(answer.error().cause());
    };
    EXPECT_EQ(while_read([] {}), R"("of the first")");
    EXPECT_EQ(while_read([&] { sign_in("mia"); }), "review_user_binding_changed");
    EXPECT_EQ(while_read([&] { sign_in(""); }), "auth_required");
    sign_in("lena");

    std::string waited;
    Signal asked;
    std::thread third;
    while_read([&] {
        while_read([&] {
            const Scope no_patience = Scope().within(0s);
            EXPECT_EQ(readers.run(no_patience, player, {}).error().cause(), "review_local_worker_busy");
            third = std::thread([&] {
                const auto told = [&] {
                    const AtExit tell([&] { asked.raise(); });
                    return player();
                };
                waited = readers.run(Scope(), told, {}).error().cause();
            });
            EXPECT_TRUE(asked.wait(Scope().within(test::patience)));
            sign_in("mia");
        });
    });
    third.join();
    EXPECT_EQ(waited, "review_user_binding_changed") << "who waited for his turn reads nothing";
}

TEST_F(ReviewEvidence, AReviewBelongsToOneMatchOfOnePlayer) {
    EXPECT_FALSE(ReviewRequestContext::make("riot:", 7, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("riot:unbound", 7, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("p-1", 7, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("riot:p-1", 0, "t"));
    EXPECT_FALSE(ReviewRequestContext::make("riot:p-1", 7, ""));
    EXPECT_EQ(review_access_for_game(context, 7001).error().cause(), "auth_required") << "nobody has played yet";
    connect("p-1");
    const ReviewAccess access = review_access_for_game(context, 7001).value();
    EXPECT_TRUE(access.context.is_for(7001, "p-1"));
    EXPECT_FALSE(access.context.is_for(7002, "p-1"));
    EXPECT_FALSE(access.context.is_for(7001, "P-1"));
    EXPECT_TRUE(access.context.is_current(context));
    sign_in("mia");
    EXPECT_FALSE(access.context.is_current(context));
}

}
}
