/*
 * Follows the choice of the API address from the build's channel through overrides to the ordered
 * lists of bases to try. Development builds accept addresses from a request, the session, the
 * settings or TARN_API_BASE_URL; production builds keep to origins compiled into them. A stable
 * build also depends on the server region, which is fixed once per process by init_server_region.
 * The last test makes that call, so the tests before it see the initial region.
 */
#include "services/settings/release_channel.hpp"
#include <gmock/gmock.h>
#include "support/captured.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::settings {
namespace {

using testing::ElementsAre;

// The path is never written to, since these tests only read the settings.
Settings with(const char* document) { return Settings("unused", SettingsDocument(parse_json(document).value())); }

// The China origin ends in a slash on purpose of comparison: results show whether a function trims
// it or passes it on.
ReleaseBuild build(const char* channel, bool production = true) {
    return {.channel = channel,
            .production = production,
            .international_origin = "https://world",
            .china_origin = "https://cn/"};
}

TEST(ReleaseChannel, TheBuildDecidesTheBase) {
    for (bool riot : {true, false}) {
        // The beta path is appended to the origin as it stands, hence the double slash.
        EXPECT_EQ(release_channel_api_base(build("beta"), "x", riot), "https://cn//__beta");
        // An unknown channel falls back to the second argument, here "x".
        EXPECT_EQ(release_channel_api_base(build("nightly"), "x", riot), "x");
        for (const char* stable : {"", "stable"})
            EXPECT_EQ(release_channel_api_base(build(stable), "x", riot), riot ? "https://world" : "https://cn/");
    }
    // The compiled address must have exactly one slash before __beta, so the real origin may not
    // end in one.
    EXPECT_THAT(compiled_api_base_url(), testing::MatchesRegex("https://.+[^/]/__beta"));
    EXPECT_FALSE(is_stable_release_channel());
    EXPECT_TRUE(is_stable_release_channel(build("stable")));
    // The channel's name isn't enough; the build must be a production build as well.
    EXPECT_FALSE(is_stable_release_channel(build("stable", false)));
}

TEST(ReleaseChannel, OnlyDevelopmentBuildsTakeAnOverride) {
    test::Variable variable("TARN_API_BASE_URL", " https://variable/ ");
    test::CapturedLog log;
    EXPECT_EQ(resolve_api_base_url(with("{}"), build("beta")), "");
    EXPECT_EQ(log.count("INFO production API endpoint: ignored runtime override; using compiled release channel"), 1);
    // Without a build argument the running one is used. That it takes the variable shows the tests
    // run as a development build.
    EXPECT_EQ(effective_api_base_url(with("{}")), "https://variable") << "as one from these sources is";

    const ReleaseBuild development = build("beta", false);
    EXPECT_EQ(resolve_api_base_url(with(R"({"apiBaseOverride": " http://localhost:1// "})"), development),
              "http://localhost:1");
    // A blank setting counts as absent, so the variable is next in line.
    EXPECT_EQ(resolve_api_base_url(with(R"({"apiBaseOverride": " "})"), development), "https://variable");
    EXPECT_EQ(normalize_api_base_override("http://localhost:1/", build("beta")), "");
}

TEST(ReleaseChannel, OffersEachBaseOnceAndNoneThatWouldGiveTheTokenAway) {
    const std::string own = compiled_api_base_url();
    // Both copies keep the compiled origins and differ only in the production flag, so differing
    // results come from that flag alone.
    ReleaseBuild development = ReleaseBuild::current(), production = development;
    development.production = false;
    production.production = true;
    struct Case {
        const char* name;
        std::string request, session_base, variable;
        std::vector<std::string> bases;
    };
    const Case cases[] = {
        {"in this order",
         R"({"apiBase": " https://a// "})",
         "https://b",
         "https://c/x/",
         {"https://a", "https://b", "https://c/x", own}},
        {"each once", R"({"apiBase": ")" + own + R"(/"})", own, "https://c", {own, "https://c"}},
        {"the second name where the first is absent", R"({"baseUrl": "https://a"})", "", "", {"https://a", own}},
        {"but not where it is no text", R"({"apiBase": 1, "baseUrl": "https://a"})", "", "", {own}},
        {"plain HTTP on this machine alone",
         R"({"apiBase": "http://evil"})",
         "http://127.0.0.1:8080/",
         "http://127.0.0.1.evil",
         {"http://127.0.0.1:8080", own}},
        {"nothing that isn't HTTP", R"({"apiBase": "file:///etc"})", "evil", "ws://localhost", {own}},
    };
    for (const Case& c : cases) {
        test::Variable variable("TARN_API_BASE_URL", c.variable);
        Settings settings(
            "unused", SettingsDocument(Json::object({{"authSession", Json::object({{"apiBase", c.session_base}})}})));
        EXPECT_EQ(candidate_api_bases(parse_json(c.request).value(), settings, development), c.bases) << c.name;
        EXPECT_THAT(candidate_api_bases(parse_json(c.request).value(), settings, production), ElementsAre(own))
            << c.name;
        // The international origin is expected because the region counts as Riot until
        // init_server_region is called.
        EXPECT_THAT(candidate_api_bases(parse_json(c.request).value(), settings, build("stable")),
                    ElementsAre("https://world"))
            << c.name;
    }
}

TEST(ReleaseChannel, RequestsOfThisRunPreferItsOwnBase) {
    // The session's base appears in none of the expected lists: runtime_api_bases leaves it out,
    // unlike candidate_api_bases.
    const Settings settings = with(R"({"authSession":{"apiBase":"https://another"}})");
    ReleaseBuild development = build("beta");
    development.production = false;
    const std::string own = compiled_api_base_url(development);
    for (const auto& [variable, expected] :
         {std::pair<const char*, std::vector<std::string>>{" https://a// ", {"https://a", own}},
          {own.c_str(), {own}},
          {"http://evil", {own}}}) {
        const test::Variable base("TARN_API_BASE_URL", variable);
        EXPECT_EQ(runtime_api_bases(settings, development), expected) << variable;
        EXPECT_THAT(runtime_api_bases(settings, build("stable")), ElementsAre("https://world"));
    }
}

TEST(ReleaseChannel, ProductionBuildsMayStillChooseAmongTheirOwnBases) {
    const test::Variable variable("TARN_API_BASE_URL", "https://thief");
    const Settings settings = with(R"({"authSession":{"apiBase":"https://world/"}})");
    EXPECT_THAT(candidate_api_bases(parse_json(R"({"apiBase":"https://cn"})").value(), settings, build("beta")),
                ElementsAre("https://cn", "https://world", "https://cn//__beta"));
}

TEST(ReleaseChannel, TheLastConnectionOrTheNationDecidesTheRegionOnce) {
    test::Variable all("LC_ALL", "zh_CN.UTF-8");
    EXPECT_FALSE(default_server_is_riot(with("{}")));
    // The stored name is compared exactly, so "Riot" is unknown and the nation of the locale
    // decides.
    EXPECT_FALSE(default_server_is_riot(with(R"({"mayhemLastConnectedServer": "Riot"})")));
    EXPECT_TRUE(default_server_is_riot(with(R"({"mayhemLastConnectedServer": "riot"})")));
    {
        // Lasts for this block only; the calls after it need zh_CN again.
        test::Variable german("LC_ALL", "de_DE.UTF-8");
        EXPECT_TRUE(default_server_is_riot(with("{}")));
        EXPECT_FALSE(default_server_is_riot(with(R"({"mayhemLastConnectedServer": "tencent"})")));
    }
    EXPECT_TRUE(server_region_is_riot());
    init_server_region(with("{}"));
    // The second call names riot but comes too late: the first one has settled the region for the
    // process.
    init_server_region(with(R"({"mayhemLastConnectedServer": "riot"})"));
    EXPECT_FALSE(server_region_is_riot());
}

}
}
