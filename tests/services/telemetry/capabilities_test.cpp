/*
 * Checks what the service must announce before telemetry may be sent, and how long that permission
 * is remembered. An announcement that doesn't fit yields no capabilities at all, while an unknown
 * form of an optional section switches off just that section. A grant is then kept on the bridge
 * for one session.
 */
#include "services/telemetry/consent/capabilities.hpp"
#include "telemetry_player.hpp"

namespace tarnivel::telemetry {
namespace {

TEST(Capabilities, FitThisProgramOrNothingIsSent) {
    const Json usual = parsed(R"({"available": true, "schema_version": "game_telemetry_bundle_v3", "channel": "beta",
        "policy_version": "game_telemetry_beta_default_v3", "upload_epoch": 0, "official_truth_version": 1,
        "minimap_track_version": 2})");
    struct Case {
        const char* changes;
        const char* channel;
        std::uint64_t bytes;  // none where it doesn't fit
    };
    // A missing or zero limit becomes 8 MiB, a smaller one is kept and a larger one is cut to 128
    // MiB. The policy has to suit the channel, and the epoch must stay below 2^53 - 1.
    const Case cases[] = {
        {"{}", "beta", 8'388'608},
        {R"({"max_compressed_bytes": 0})", "beta", 8'388'608},
        {R"({"max_compressed_bytes": 1000})", "beta", 1000},
        {R"({"max_compressed_bytes": 500000000})", "beta", 134'217'728},
        {"{}", "stable", 0},
        {R"({"channel": "stable"})", "stable", 0},
        {R"({"channel": "stable", "policy_version": "game_telemetry_opt_in_v3"})", "stable", 8'388'608},
        {R"({"available": "yes"})", "beta", 0},
        {R"({"schema_version": "game_telemetry_bundle_v4"})", "beta", 0},
        {R"({"upload_epoch": -1})", "beta", 0},
        {R"({"upload_epoch": 9007199254740991})", "beta", 0},
        {R"({"upload_epoch": 9007199254740990})", "beta", 8'388'608},
    };
    for (const Case& c : cases) {
        const auto read = Capabilities::read(changed(usual, c.changes), c.channel);
        EXPECT_EQ(read ? read->max_compressed_bytes : 0, c.bytes) << c.changes;
    }
    const auto read = Capabilities::read(usual, "beta").value();
    EXPECT_TRUE(read.sections.official_truth);
    EXPECT_FALSE(read.sections.minimap_track) << "a later form of it";
}

struct GrantTest : testing::Test, TelemetryPlayer {};

TEST_F(GrantTest, HoldsForADayAndOneSignIn) {
    const TelemetrySession session = current_telemetry_session(settings).value();
    EXPECT_FALSE(has_capability_grant(bridge, session, 0));
    record_capability_grant(bridge, session, 1000);
    // Granted at 1000, it holds up to and including 1000 + 86'400'000.
    EXPECT_TRUE(has_capability_grant(bridge, session, 86'401'000));
    EXPECT_FALSE(has_capability_grant(bridge, session, 86'401'001));
    EXPECT_FALSE(has_capability_grant(bridge, {session.user, "other"}, 1000));
    withdraw_capability_grant(bridge, {"other", "other"});
    EXPECT_TRUE(has_capability_grant(bridge, session, 1000));
    // Asking needs user and sign-in to match, but withdrawing goes by the user alone, so a new
    // sign-in also ends the old grant.
    withdraw_capability_grant(bridge, {session.user, "new"});
    EXPECT_FALSE(has_capability_grant(bridge, session, 1000));
}

}
}
