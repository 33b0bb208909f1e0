/*
 * Covers the player's choice about telemetry, from the stored setting to the gates that obey it.
 * update_account_preference loads or creates the record of one account, AccountPreference applies
 * choices, the service's answers and bounded lists of matches to it, and the gates combine it with
 * sign-in, account and game phase. A no takes effect at once, whereas a later yes waits until the
 * service has confirmed that no.
 */
#include <gmock/gmock.h>
#include "telemetry_player.hpp"

namespace tarnivel::telemetry {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct PreferenceTest : testing::Test, TelemetryPlayer {
    // Gives either the time of the first look or the error text, so that one table can hold both
    // outcomes.
    std::string result(std::string_view of_user, std::uint64_t at) {
        const auto updated = update_account_preference(settings, of_user, at);
        return updated ? std::to_string(updated->install_seen_at_ms) : updated.error().text();
    }
};

TEST_F(PreferenceTest, BeginsWithTheFirstLookAndIsWrittenOnlyWhenItChanges) {
    EXPECT_EQ(result(user, 5000), "5000");
    const auto written = fs::last_write_time(settings.path());
    // The later look returns the first time, and the file's unchanged write time shows that
    // nothing was saved.
    EXPECT_EQ(result(user, 9000), "5000");
    EXPECT_EQ(fs::last_write_time(settings.path()), written);
    EXPECT_EQ(stored()["enabled"], Json());
    EXPECT_EQ(stored()["counters"], parsed(R"({"finishedGames": 0, "liveQuestions": 0})"));
}

TEST_F(PreferenceTest, RefusesStrangersAndWhatItCannotRead) {
    struct Case {
        const char* name;
        std::string user;
        std::uint64_t now;
        const char* stored;
        std::string_view result;
    };
    const std::string other = settings::user_scope_key_for_identity("other");
    // A broken part refuses the whole setting if it is the asking user's own, but not if it lies
    // in another account's record. An absent installSeenAtMs is filled in, a zero is an error.
    const Case cases[] = {
        {"a guest", "guest:local", 1, "{}", unavailable},
        {"capital digits", "tarnivel:" + std::string(40, 'A'), 1, "{}", unavailable},
        {"no time", user, 0, "{}", unavailable},
        {"not an object", user, 1, "[]", storage_failed},
        {"no time of the first start", user, 1, R"({"installSeenAtMs": 0})", storage_failed},
        {"a list of accounts", user, 1, R"({"accounts": []})", storage_failed},
        {"no record", user, 1, R"({"accounts": {"USER": null}})", storage_failed},
        {"a wrong type", user, 1, R"({"accounts": {"USER": {"enabled": "yes"}}})", storage_failed},
        {"too many invitations", user, 1, R"({"accounts": {"USER": {"invite": {"shownCount": 256}}}})", storage_failed},
        {"half a match", user, 1, R"({"accounts": {"USER": {"observedGames": [{"gameId": 1}]}}})", storage_failed},
        {"another one's record", other, 7, R"({"accounts": {"USER": 5}})", "7"},
        {"more than is known", user, 7, R"({"accounts": {"USER": {"enabled": true, "more": 1}}})", "7"},
    };
    for (const Case& c : cases) {
        const Json before = parsed(replace_all(c.stored, "USER", user));
        store("gameTelemetry", before);
        EXPECT_EQ(result(c.user, c.now), c.result) << c.name;
        // Refused input has to stay exactly as it was, since writing would destroy what couldn't
        // be read. Only the cases that give "7" may change it.
        EXPECT_EQ(*settings.read_setting_value("gameTelemetry") == before, c.result != "7") << c.name;
    }
}

TEST_F(PreferenceTest, WhoHadSwitchedCalibrationOffHasSwitchedThisOff) {
    store("statusCalibration", Json::object({{"accounts", Json::object({{user, parsed(R"({"enabled": false})")}})}}));
    // The older no counts even before any telemetry record exists; the update then writes it down
    // as a choice made in the settings.
    EXPECT_FALSE(read_consent(settings, user)->is_on("beta"));
    EXPECT_EQ(result(user, 1), "1");
    EXPECT_EQ(stored()["enabled"], false);
    EXPECT_EQ(stored()["source"], "settings");
}

TEST(AccountPreference, SwitchesOnOnlyWhenTheServiceHasConfirmedTheLastNo) {
    AccountPreference record;
    // Without any choice beta is on and stable is off.
    EXPECT_TRUE(record.consent.is_on("beta"));
    EXPECT_FALSE(record.consent.is_on("stable"));
    // An invitation can bring a yes but not a no.
    EXPECT_FALSE(record.set_enabled(false, "invite", 1));
    EXPECT_FALSE(record.set_enabled(true, "other", 1));
    EXPECT_TRUE(record.set_enabled(true, "invite", 1));

    EXPECT_TRUE(record.add_oversized_game(5, 100, "beta", 2));
    EXPECT_TRUE(record.set_enabled(false, "settings", 3));
    // Switching off also silences the report of the match added just before.
    EXPECT_FALSE(record.first_unreported_oversized_game());
    EXPECT_FALSE(record.set_enabled(true, "settings", 4));
    record.request_deletion(5);
    using enum AccountPreference::Operation;
    // The deletion has raised the generation to 2, so an answer carrying 1 no longer settles
    // anything. Revocation and deletion are confirmed separately, each with the current number.
    record.acknowledge(revocation, 1);
    EXPECT_FALSE(record.consent.is_settled()) << "the answer to an earlier question";
    record.acknowledge(deletion, 2);
    EXPECT_TRUE(record.consent.revocation_pending);
    record.acknowledge(revocation, 2);
    EXPECT_TRUE(record.set_enabled(true, "settings", 6));
    EXPECT_EQ(record.consent.changed_at_ms, 6);

    // At its maximum the number stays put; wrapping to 0 would let it meet the numbers of old
    // answers again.
    record.operation_generation = std::numeric_limits<std::uint64_t>::max();
    record.request_deletion(7);
    EXPECT_EQ(record.operation_generation, std::numeric_limits<std::uint64_t>::max());
}

TEST(AccountPreference, AChoiceComesAfterAllMatchesAlsoByAClockThatWasSetBack) {
    AccountPreference record;
    record.add_observed_game({1, 5000, true});
    record.request_deletion(4000);
    // The time is the later of the clock and one past the newest match or choice: 5000 + 1, then
    // 5001 + 1, and at last the clock itself at 6000.
    EXPECT_EQ(record.consent.changed_at_ms, 5001);
    record.request_deletion(4500);
    EXPECT_EQ(record.consent.changed_at_ms, 5002);
    record.request_deletion(6000);
    EXPECT_EQ(record.consent.changed_at_ms, 6000);
}

TEST(AccountPreference, AClockThatWasYearsAheadKeepsNoLaterMatchFromBeingSent) {
    constexpr std::uint64_t years_ms = 100'000'000'000;
    AccountPreference record;
    record.add_observed_game({1, 5000, true});
    record.add_observed_game({2, years_ms, true});
    record.request_deletion(years_ms);
    // Both the second match and the earlier deletion lie about three years ahead of this clock and
    // are passed over. What remains is the match at 5000, which gives 5001.
    record.request_deletion(4000);
    EXPECT_EQ(record.consent.changed_at_ms, 5001);
}

TEST(AccountPreference, ForgetsRequestsOfPackagesThatAreGone) {
    AccountPreference record;
    const std::vector<std::string> queue = {"b", "c", "new"};
    for (const char* id : {"a", "b", "c"}) EXPECT_TRUE(record.add_uncertain_request(id, {}));
    // Three ids are the most it holds. Being full, it drops "a", which is no longer in the queue,
    // and so makes room.
    EXPECT_TRUE(record.add_uncertain_request("new", queue));
    EXPECT_THAT(record.uncertain_request_ids, ElementsAre("b", "c", "new"));
    // An id already held is accepted again without a second entry.
    EXPECT_TRUE(record.add_uncertain_request("b", queue));
    // Nothing can be dropped now, as the three held ids are all still queued.
    EXPECT_FALSE(record.add_uncertain_request("d", queue));
    record.remove_uncertain_request("c");
    EXPECT_THAT(record.uncertain_request_ids, ElementsAre("b", "new"));
}

TEST(AccountPreference, RemembersTheLatestMatchesAndQuestions) {
    AccountPreference record;
    // Fills the list with times from 1001 to 1512.
    for (std::uint64_t i = 1; i <= 512; ++i) record.add_observed_game({i, 1000 + i, {}});
    record.add_observed_game({900, 1001, true});  // as old as the oldest
    EXPECT_EQ(record.counters.finished_games, 512);
    record.add_observed_game({901, 5000, {}});
    // A known match isn't counted twice. A missing result is filled in, but a known one isn't
    // overturned by the next call, and match 0 is ignored.
    record.add_observed_game({901, 9000, true});
    record.add_observed_game({901, 9000, false});
    record.add_observed_game({0, 9000, false});
    EXPECT_EQ(record.counters.finished_games, 513);
    EXPECT_THAT(record.observed_games, SizeIs(512));
    EXPECT_EQ(record.observed_games.front().game_id, 2);
    EXPECT_EQ(record.observed_games.back().won, true);

    const std::string hash(64, 'a');
    // Ignored are a match numbered 0, a hash in capitals and one of 63 digits.
    for (const auto& [game, text] : {std::pair(0, hash), {1, std::string(64, 'A')}, {1, std::string(63, 'a')}})
        record.add_observed_question({static_cast<std::uint64_t>(game), text});
    EXPECT_THAT(record.observed_questions, IsEmpty());
    record.add_observed_question({1, hash});
    // The hash alone identifies a question, so the same one in another match adds nothing.
    record.add_observed_question({2, hash});
    EXPECT_EQ(record.counters.live_questions, 1);
    EXPECT_EQ(AccountPreference::read(record.to_json()).value().to_json(), record.to_json());
}

TEST(AccountPreference, RemembersMatchesThatWereTooLarge) {
    constexpr std::uint64_t week = 604'800'000, now = 10 * week;
    AccountPreference record;
    // Stable needs an explicit yes, without which the first match below would be refused.
    record.consent.enabled = true;
    // Filled directly up to the limit of 128, so the next match pushes out number 0.
    for (std::uint64_t i = 0; i < 128; ++i) record.too_large.push_back({.game_id = i, .observed_at_ms = now - 1});
    EXPECT_TRUE(record.add_oversized_game(500, 9, "stable", now));
    EXPECT_THAT(record.too_large, SizeIs(128));
    EXPECT_EQ(record.too_large.front().game_id, 1);
    EXPECT_FALSE(record.too_large.back().event_id);

    // The others, from now - 1, are exactly a week old here and go; match 500 is a millisecond
    // younger. Seen again on beta, it gets the event id that it lacked on stable.
    EXPECT_TRUE(record.add_oversized_game(500, 10, "beta", now + week - 1));
    EXPECT_THAT(record.too_large, SizeIs(1)) << "the others are a week old";
    ASSERT_TRUE(record.first_unreported_oversized_game());
    // The id is copied first because the call changes the record it comes from.
    record.mark_oversized_reported(std::string(*record.first_unreported_oversized_game()->event_id));
    EXPECT_FALSE(record.first_unreported_oversized_game());
    record.consent.deletion_pending = true;
    EXPECT_FALSE(record.add_oversized_game(501, 10, "beta", now));
}

struct GatesTest : testing::Test, TelemetryPlayer {};

TEST_F(GatesTest, HearEveryNo) {
    // Taken once, before any case runs, as a running job would hold it. Later changes of account
    // or sign-in are measured against it.
    const auto scope = telemetry_identity_scope(settings).value();
    const auto result = [&] {
        return fmt::format("{}{}{}", telemetry_still_permitted(context, scope) ? "packs " : "",
                           telemetry_upload_allowed(context, scope) ? "sends " : "",
                           game_telemetry_capture_allowed(settings) ? "captures" : "");
    };
    struct Case {
        const char* name;
        std::function<void()> say;
        const char* goes_on;
    };
    const Json session = *settings.read_setting_value("authSession");
    // Captures by copy, as the returned function runs long after key and value have gone out of
    // scope.
    const auto say = [&](const char* key, const char* value) { return [=, this] { store(key, parsed(value)); }; };
    // The three gates differ on purpose: smooth mode stops only capturing, a running match leaves
    // only capturing, and with the client closed finished packages may still be sent.
    const Case cases[] = {
        {"nothing", [] {}, "packs sends captures"},
        {"switched off", [&] { change([&](auto& record) { return record.set_enabled(false, "settings", 1); }); }, ""},
        {"deleted",
         [&] {
             change([&](auto& record) {
                 record.request_deletion(1);
                 return Result<>();
             });
         },
         ""},
        {"recordings feed no telemetry", say("recordingPreferences", R"({"telemetryEnabled": false})"), ""},
        {"smooth mode", say("activeVisualConfig", R"({"smoothModeEnabled": true})"), "packs sends "},
        {"signed out", say("authSession", "null"), ""},
        {"signed in anew", say("authSession", R"({"token": "other", "user": "Lena"})"), "captures"},
        {"somebody else signs in", [&] { settings::set_current_user_scope("other"); }, ""},
        {"another account", [&] { settings::set_current_account_puuid("other"); }, "captures"},
        {"the client is closed", [&] { settings::set_current_account_puuid(""); }, "sends "},
        {"a match", [&] { bridge::set_gameflow_phase(bridge, "InProgress", "ws"); }, "captures"},
    };
    for (const Case& c : cases) {
        // Every case starts from the same permitted state, otherwise the no of one would hide what
        // the next does. The identity restored here has to be the one in scope, or even the first
        // case would fail.
        for (const char* key : {"gameTelemetry", "recordingPreferences", "activeVisualConfig"})
            store(key, Json::object());
        store("authSession", session);
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("lenas-own");
        bridge::set_gameflow_phase(bridge, "Lobby", "ws");
        c.say();
        EXPECT_EQ(result(), c.goes_on) << c.name;
    }
}

}
}
