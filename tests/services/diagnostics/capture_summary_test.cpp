#include "services/diagnostics/capture_summary.hpp"
#include <gtest/gtest.h>
#include "services/diagnostics/kept_values.hpp"
#include "support/parsed.hpp"

namespace tarnivel::diagnostics {
namespace {

TEST(CaptureSummary, OmitsTextsThatMayTellMore) {
    struct Case {
        const char* key;
        Json raw, kept;
    };
    const Case cases[] = {{"windowsVersion", "10.0.22631", "10.0.22631"},
                          {"windowsVersion", "10.0.22631 Ann", omitted},
                          {"windowsVersion", std::string(33, '1'), omitted},
                          {"windowsVersion", 10, omitted},
                          {"windowsVersion", nullptr, nullptr},
                          {"adapterDescription", std::string(160, 'a'), std::string(160, 'a')},
                          {"adapterDescription", "GeForce, RTX", omitted},
                          {"borderlessAccess", "", ""},
                          {"borderlessAccess", "Allowed", omitted},
                          {"ddaLastHresult", "0x887A002b", "0x887A002b"},
                          {"ddaLastHresult", "0x887A0026F", omitted},
                          {"ddaLastHresult", "0x887A002G", omitted},
                          {"ddaLastHresult", "887A0026", omitted},
                          {"ddaLastHresult", "dda_error", "dda_error"},
                          {"ddaCreateCount", 3.0, nullptr}};
    for (const auto& [key, raw, kept] : cases)
        EXPECT_EQ(sanitize_capture_diagnostics(Json::object({{"capture", Json::object({{key, raw}})}}))["capture"][key],
                  kept)
            << key << " " << raw.to_text();
    const Json nothing = sanitize_capture_diagnostics({})["capture"];
    EXPECT_EQ(nothing.size(), 16u);
    for (const Json::Member& fact : nothing.members()) EXPECT_TRUE(fact.value.is_null()) << fact.key;
}

TEST(CaptureSummary, KeepsTheLastHourAndDropsWhatIsNoMinute) {
    Json raw = parsed(R"({"overlayNativeCalls": {"windows": [{"label": "overlay-main", "minutes": [{"show": 2}]},
                                                            {"label": "C:/Users/Ann"}]},
                          "liveClientGate": {"status": "ready", "waitedMs": 5, "liveClientGateTimeout": false}})");
    for (int i = 1; i <= 70; ++i)
        raw.member("captureMinutes").push(i == 20 ? Json::object() : Json::object({{"minuteStartUnixMs", i}}));
    Json& last = raw.member("captureMinutes").item(69);
    last.set("backends", parsed(R"([{"backend": "legacy_d3d"}, {"backend": "dda_roi", "count": 1000000001,
                                     "totalMs": 1.5}, 1, 2, 3, {"backend": "wgc_window"}])"));
    last.set("detector", parsed(R"([{"reason": "idle", "count": 1, "totalMs": 2, "maxMs": -1},
                                    {"reason": "weak_slot", "count": 1, "totalMs": 2.5, "maxMs": 2.5}])"));

    const Json kept = sanitize_capture_diagnostics(raw);
    EXPECT_EQ(kept["captureMinutes"].size(), 59u);
    EXPECT_EQ(kept["captureMinutes"][0]["minuteStartUnixMs"], 11);
    EXPECT_EQ(kept["captureMinutes"][58], parsed(R"({"minuteStartUnixMs": 70, "ddaAcquired": null, "ddaNoFrame": null,
        "backends": [{"backend": "dda_roi", "count": null, "captured": null, "failed": null, "blackFrames": null,
                      "totalMs": 1.5, "maxMs": null}],
        "detector": [{"reason": "weak_slot", "count": 1, "totalMs": 2.5, "maxMs": 2.5}]})"));
    EXPECT_EQ(kept["overlayNativeCalls"]["windows"],
              parsed(R"([{"label": "overlay-main", "minutes": [{"minuteStartUnixMs": 0, "show": 2, "hide": 0,
                          "topmost": 0, "mouseIgnored": 0, "placement": 0}]}])"));
    EXPECT_EQ(sanitize_capture_diagnostics(kept), kept);
}

TEST(KeptValues, KnowsShortTextsFromSentences) {
    struct Case {
        const char* text;
        bool foreign_in_label, foreign_in_key;
    };
    for (const auto& [text, label, key] : {Case{"2.4.7-beta+a_1", false, true}, Case{"a:b", true, false},
                                           Case{"a b", true, true}, Case{"", false, false}, Case{"é", true, true}}) {
        EXPECT_EQ(diagnostic_text_has_foreign_char(text, TextSigns::label), label) << text;
        EXPECT_EQ(diagnostic_text_has_foreign_char(text, TextSigns::key), key) << text;
    }
}

}
}
