/*
 * Sets up a signed-in user and a current account for tests that look back at a stored match. Both
 * are kept in settings outside the fixture, so the constructor sets them and the destructor clears
 * them for the next test. A test calls connect when it needs a running client and record when it
 * needs a recording.
 */
#pragma once
#include "services/bridge/gameflow.hpp"
#include "services/lcu/client_data.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/match_index.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/settings/account_identity.hpp"
#include "support/commands/command_test.hpp"
#include "support/match_data.hpp"
#include "support/recording/written_recording.hpp"

namespace tarnivel::test {

// Who looks back at match 7001: Lena is signed in, and "p-1" has played it.
struct ReviewingPlayer : CommandTest {
    ReviewingPlayer() {
        sign_in("lena");
        settings::set_current_account_puuid("p-1");
    }
    ~ReviewingPlayer() override {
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
    // Stores the match, then names the recording's owner by the account and user scope current at
    // the call, so a test that wants another owner signs in first.
    WrittenRecording record() const {
        const Json match = Json::object({{"gameId", 7001}});
        match_store::store_match_summary("riot:p-1", "sgp", match).value();
        match_store::store_canonical_match("riot:p-1", 7001, "sgp", match).value();
        return {recording::recording_raw_root().value(),
                "game_7001",
                7001,
                {settings::current_account_key(), settings::current_user_scope_key()}};
    }

    MatchDataFolder data;
};

}
