/*
 * Follows a finished match from the stored detail and timeline to the upload, with a scripted
 * server that counts the requests and a clock that the tests control. What decides is when the
 * player last chose, compared with when the match began and when its entry was kept. Whether or
 * not something is told, nothing may stay pending in the end.
 */
#include "services/telemetry/growth/growth_upload.hpp"
#include <gtest/gtest.h>
#include "services/lcu/client_data.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/telemetry/growth/growth_package.hpp"
#include "services/telemetry/growth/pending_matches.hpp"
#include "services/telemetry/telemetry_player.hpp"
#include "support/measured_match.hpp"
#include "support/net/scripted_http.hpp"

namespace tarnivel::telemetry {
namespace {

constexpr std::string_view told = "PUT https://api-cn.tarnivel.invalid/__beta/api/users/me/growth_observations";

// Lena has just finished the measured match, and both its records are there.
struct FinishedRankedMatch : TelemetryPlayer {
    // The account has to be set before its scope is read into the record. The timeline is stored
    // here, but the detail is left to the tests, since its creation time is what they vary.
    FinishedRankedMatch() {
        settings::set_current_account_puuid("p-1");
        lcu::set_current_summoner(bridge, Json::object({{"puuid", "p-1"}}));
        application.managed().manage(
            std::make_shared<lcu::ClientLink>(context, std::make_unique<test::ScriptedHttp>()));
        http.answer(told, Json::object());
        record.binding.scope = settings::current_account_scope(settings).value();
        record.began_ms = minutes_ago(30);
        match_store::store_canonical_timeline("riot:p-1", 7001, "sgp", measured::official_timeline()).value();
    }
    std::int64_t minutes_ago(int minutes) const { return clock.unix_ms() - minutes * 60'000; }
    void store_detail(const Json& created) {
        Json detail = measured::official_match();
        detail.set("gameCreation", created);
        match_store::store_canonical_match("riot:p-1", 7001, "sgp-detail", detail).value();
    }
    // And the service has confirmed it.
    void delete_what_was_sent(std::int64_t at_ms) {
        change([&](AccountPreference& word) -> Result<> {
            word.request_deletion(static_cast<std::uint64_t>(at_ms));
            word.acknowledge(AccountPreference::Operation::deletion, word.operation_generation);
            return {};
        });
    }
    std::vector<Json> pending() {
        return growth_pending_entries(settings, growth_scope_key(record.binding.scope), now_ms() / 1000);
    }
    // Keeps the match under the current time. Entries count in seconds, unlike the clock, hence
    // the divisions by 1000.
    void make_pending() {
        const Json entry = growth_pending_entry(record, measured::official_match(), minutes_ago(0) / 1000);
        store_growth_pending_entry(settings, growth_scope_key(record.binding.scope), 7001, entry, now_ms() / 1000);
        ASSERT_EQ(pending().size(), 1u);
    }

    test::ScriptedHttp http;
    backend::Service service{http, settings};
    GrowthUpload upload{context, service};
    LiveRecord record = measured::live_record();
};

TEST(GrowthUpload, TellsOnlyOfMatchesThatBeganAfterThePlayersLastChoice) {
    struct Case {
        const char* name;
        std::optional<int> chose, created;  // minutes ago; the match took half an hour
        int created_unit_ms;
        bool is_told;
    };
    // The live record began 30 minutes ago, and the detail usually says 31. A choice 30 minutes
    // ago is therefore already too late for the match. Without a creation time the live start
    // decides alone: a choice 60 minutes ago lets it through, one 10 minutes ago doesn't. The -180
    // puts the creation three hours ahead, and that must not outweigh the live start.
    const Case cases[] = {
        {"he has never chosen", {}, 31, 1, true},
        {"he chose before it", 60, 31, 1, true},
        {"he chose during it", 10, 31, 1, false},
        {"he chose while it was made", 30, 31, 1, false},
        {"the record counts in seconds", 60, 31, 1000, true},
        {"the record doesn't tell when", 60, {}, 1, true},
        {"he chose during it, and only this machine knows", 10, {}, 1, false},
        {"this machine's clock is hours late", 10, -180, 1, false},
    };
    for (const Case& c : cases) {
        FinishedRankedMatch lena;
        lena.store_detail(c.created ? Json(lena.minutes_ago(*c.created) / c.created_unit_ms) : Json());
        if (c.chose) lena.delete_what_was_sent(lena.minutes_ago(*c.chose));
        lena.make_pending();
        lena.upload.follow(Scope(lena.clock), lena.record);
        EXPECT_EQ(lena.http.times_seen(told) > 0, c.is_told) << c.name;
        // A match that may not be told is dropped too, so it can't go out later.
        EXPECT_TRUE(lena.pending().empty()) << c.name;
    }
}

TEST(GrowthUpload, WhatWaitsGoesWithThePlayersNextChoice) {
    struct Case {
        const char* name;
        int chose;  // minutes ago
        bool may_resume, is_told;
    };
    const Case cases[] = {
        {"he has chosen nothing since", 60, true, true},
        {"he has chosen since it waits", 0, false, false},
        {"he had chosen before an earlier release kept it", 25, true, false},
    };
    for (const Case& c : cases) {
        FinishedRankedMatch lena;
        lena.store_detail(lena.record.began_ms);
        lena.make_pending();
        // Entries keep whole seconds; without this minute a choice made now would fall together
        // with the time the entry was kept.
        lena.clock.advance(1min);
        const Json entry = lena.pending().front();
        lena.delete_what_was_sent(lena.minutes_ago(c.chose));
        const settings::AccountScope& player = lena.record.binding.scope;
        // may_resume looks at when the entry was kept, not at when the match began. A choice 25
        // minutes ago came before the entry, one minute old, so resuming is allowed; but the match
        // began 31 minutes ago, before that choice, so resume still tells nothing.
        EXPECT_EQ(lena.upload.may_resume(player, entry), c.may_resume) << c.name;
        lena.upload.resume(Scope(lena.clock), player, entry, nullptr);
        EXPECT_EQ(lena.http.times_seen(told) > 0, c.is_told) << c.name;
        EXPECT_TRUE(lena.pending().empty()) << c.name;
    }
}

TEST(GrowthUpload, EndsWhenThePlayerDeletesWhatWasSent) {
    FinishedRankedMatch lena;
    lena.store_detail(lena.record.began_ms);
    lena.record.opportunities.open({.kind = Chance::trade, .target = 2, .at_ms = 1}, 1);  // told without the timeline
    // Replaces the plain answer from the constructor: the player deletes while the first request
    // is under way, so the upload has to look at his choice again before it sends more.
    lena.http.answer_with(told, [&](const HttpRequest&) {
        lena.delete_what_was_sent(lena.minutes_ago(0));
        return HttpResponse{.status = 200, .body = "{}"};
    });
    lena.upload.follow(Scope(lena.clock), lena.record);
    EXPECT_EQ(lena.http.times_seen(told), 1) << "what the timeline tells would follow";
    EXPECT_TRUE(lena.pending().empty());
}

}
}
