/*
 * Checks how the table of SGP servers is layered and refreshed: a built-in list at the bottom, a
 * list kept on disk laid over it, and a fetched list that is merged in and written back to disk.
 * The fixture points APPDATA at a temporary folder, so an SgpServers built in a test reads what
 * that test, or a refresh within it, has left there. Requests go to a scripted HTTP and time comes
 * from a manual clock, so pauses are tested without waiting. The last test needs no fixture and
 * checks which URLs are asked, and in which order.
 */
#include "services/lcu/sgp_servers.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "support/captured.hpp"
#include "support/net/scripted_http.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::lcu {
namespace {

using testing::ElementsAre;

constexpr const char* backend = "https://backend.test/servers";

struct SgpServersTest : testing::Test {
    test::TemporaryFolder folder;
    // Members are built in the order they are declared, so the folder must stand above the
    // variable that takes its path.
    test::Variable roaming{"APPDATA", folder.path().string()};
    test::Variable one_url{"TARNIVEL_SGP_CONFIG_URL", backend};
    test::CapturedLog log;
    test::ScriptedHttp http;
    ManualClock clock;
    Scope scope{clock};

    // A refresh writes its list here. The file below is read when this one is absent or names no
    // servers.
    const fs::path kept = "com.tarnivel.desktop.beta/player-inspector/sgp-league-servers.json";
    const fs::path kept_by_lite = "com.tarnivel.lite/player-inspector/sgp-league-servers.json";

    void answer(std::string_view body, int status = 200) {
        http.answer(std::string("GET ") + backend, {.status = status, .body = std::string(body)});
    }
};

TEST_F(SgpServersTest, BuiltInListNamesEveryServer) {
    const SgpServers servers;
    EXPECT_EQ(embedded_sgp_servers_config().size(), 27u);
    for (const auto& [key, entry] : embedded_sgp_servers_config())
        EXPECT_TRUE(entry.matchHistory && entry.common) << key;
    // The two keys share a match history host, although each has a common host of its own.
    EXPECT_EQ(servers.sgp_match_history_base_url("NA1"), servers.sgp_match_history_base_url("PBE"));
    // TENCENT_ is cut off, JP and PBE gain a 1, and EUW stays as it is. A key that isn't in the
    // list, such as XYZ, comes back unchanged instead of failing.
    const std::pair<const char*, const char*> regions[] = {
        {"TENCENT_NJ100", "NJ100"}, {"JP", "JP1"}, {"PBE", "PBE1"}, {"EUW", "EUW"}, {"XYZ", "XYZ"}};
    for (const auto& [key, region] : regions) EXPECT_EQ(servers.sgp_region_path_param(key), region);
}

TEST_F(SgpServersTest, KeptListLiesOverTheBuiltInOne) {
    // The lists are merged field by field: NA1 gets a new common URL and keeps its built-in
    // matchHistory, while XX1 is added with one URL.
    folder.write(
        kept_by_lite,
        R"({"servers":{"NA1":{"common":"https://new.sgp.invalid"},"XX1":{"matchHistory":"https://x.sgp.invalid"}}})");
    const SgpServers servers;
    EXPECT_EQ(servers.sgp_common_base_url("NA1"), "https://new.sgp.invalid");
    EXPECT_EQ(servers.sgp_match_history_base_url("NA1"), "https://americas.sgp.invalid");
    // An entry is enough to be known. Asking for the URL it lacks gives an error that names the
    // server.
    EXPECT_TRUE(servers.sgp_server_known("XX1"));
    EXPECT_EQ(describe_sgp_error(servers.sgp_common_base_url("XX1").error()),
              "server XX1 has no common URL configured");

    // The file written above is still there. This one has no servers, so it is logged once and
    // passed over, and the other still supplies the list.
    folder.write(kept, R"({"servers":{}})");
    EXPECT_EQ(SgpServers().sgp_common_base_url("NA1"), "https://new.sgp.invalid");
    EXPECT_EQ(log.count("has no servers"), 1);
}

TEST_F(SgpServersTest, TokensGoOnlyWhereNobodyElseReadsThem) {
    // Plain http to another host is dropped and the built-in URL stays, while plain http to the
    // loopback address is accepted. XX1 has no built-in URL to fall back on, so it ends up with
    // none.
    folder.write(kept, R"({"servers":{"NA1":{"common":"http://plain.test","matchHistory":"http://127.0.0.1:80"},
                                      "XX1":{"common":"not an address"}}})");
    const SgpServers servers;
    EXPECT_EQ(servers.sgp_common_base_url("NA1"), "https://na1.sgp.invalid");
    EXPECT_EQ(servers.sgp_match_history_base_url("NA1"), "http://127.0.0.1:80");
    EXPECT_FALSE(servers.sgp_common_base_url("XX1"));

    // The refresh fails on the scheme before anything is sent, which the empty list of requests
    // shows.
    const test::Variable plain("TARNIVEL_SGP_CONFIG_URL", "http://backend.test/servers");
    EXPECT_FALSE(SgpServers().refresh_sgp_runtime_config(scope, http));
    EXPECT_TRUE(http.seen().empty());
}

TEST_F(SgpServersTest, RefreshReplacesTheListAndKeepsItForTheNextStart) {
    answer(R"({"version":4,"servers":{"KR":{"common":"https://kr.real.test"}}})");
    SgpServers servers;
    EXPECT_EQ(servers.refresh_sgp_runtime_config(scope, http), true);
    EXPECT_EQ(servers.sgp_common_base_url("KR"), "https://kr.real.test");
    // A new SgpServers has just the disk to go by, so this proves that the refresh was written, as
    // well as applied in memory.
    EXPECT_EQ(SgpServers().sgp_common_base_url("KR"), "https://kr.real.test");
    // The file holds the merged entry: matchHistory is the built-in one, though the answer didn't
    // have it, and an absent region is written as null.
    EXPECT_THAT(read_file(folder.path() / kept).value(), testing::HasSubstr(R"("KR": {
      "matchHistory": "https://asia.sgp.invalid",
      "common": "https://kr.real.test",
      "regionPathParam": null
    })"));
}

TEST_F(SgpServersTest, FailedRefreshLeavesTheListAndHoldsOffTheNext) {
    answer(std::string(1000, 'x'), 404);
    SgpServers servers;
    EXPECT_EQ(servers.refresh_sgp_runtime_config(scope, http).error().text(),
              fmt::format("SGP runtime config {} responded 404: {}", backend, std::string(200, 'x')));
    EXPECT_TRUE(servers.sgp_server_known("NA1"));

    // A failure starts a pause of 300 seconds. After 299 the refresh returns false, which is no
    // error, and sends nothing; one second later it asks again.
    clock.advance(299s);
    EXPECT_EQ(servers.refresh_sgp_runtime_config(scope, http), false);
    EXPECT_EQ(http.seen().size(), 1u);
    clock.advance(1s);
    answer(R"({"servers":{}})");
    EXPECT_EQ(servers.refresh_sgp_runtime_config(scope, http).error().text(),
              fmt::format("SGP runtime config {} has no servers", backend));
}

TEST(SgpConfigUrls, ComeFromTheRunOrTheBuild) {
    const settings::ReleaseBuild beta{
        .channel = "beta", .international_origin = "https://i", .china_origin = "https://c"};
    settings::ReleaseBuild stable = beta;
    stable.channel = "stable";
    const std::string path = "/api/runtime/sgp/league-servers";

    // The trailing slash and the blank are cut off before the path is appended. The stable build
    // ignores this variable.
    const test::Variable own_base("TARNIVEL_API_BASE_URL", "https://own/ ");
    EXPECT_THAT(sgp_runtime_config_urls(stable), ElementsAre("https://i" + path));
    // For beta the own base comes first, then the China origin with the /__beta prefix, the
    // international one, and the China origin again without the prefix.
    EXPECT_THAT(sgp_runtime_config_urls(beta),
                ElementsAre("https://own" + path, "https://c/__beta" + path, "https://i" + path, "https://c" + path));
    // Split at commas, the four parts become two: the slash is cut off, the blank part is skipped
    // and the repeated one dropped. The list replaces the URLs from the build and from the own
    // base.
    const test::Variable list("DOVRANE_SGP_CONFIG_URLS", "https://a/, ,https://b,https://a");
    EXPECT_THAT(sgp_runtime_config_urls(beta), ElementsAre("https://a", "https://b"));

    const test::Variable second("TARNIVEL_PLAYER_INSPECTOR_SGP_CONFIG_URL", "https://one//");
    EXPECT_THAT(sgp_runtime_config_urls(beta), ElementsAre("https://one"));
    const test::Variable first("TARNIVEL_SGP_CONFIG_URL", "");  // also a blank one is the first
    EXPECT_THAT(sgp_runtime_config_urls(beta), ElementsAre("https://a", "https://b"));
}

}
}
