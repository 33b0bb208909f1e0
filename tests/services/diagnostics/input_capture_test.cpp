#include "services/diagnostics/input_capture.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::diagnostics {
namespace {

TEST(InputCapture, KeepsWhatTellsNothingOfThePlayer) {
    struct Case {
        const char *section, *source, *kept;
    };
    const Case cases[] = {
        {"rawMouseInput", R"({"schemaVersion": "raw_mouse_input_diagnostic_v2", "registered": true, "started": 1,
            "wakeCount": 12.0, "mousePackets": -1, "drainFailures": 7, "lastRegisterError": 4294967296,
            "lastUnregisterError": 5, "maxBatchMs": 2.5, "lastBatchMs": -0.5, "window": "C:/Users/Ann"})",
         R"({"schemaVersion": null, "registered": true, "started": null, "wakeCount": null, "mousePackets": null,
            "drainFailures": 7, "lastRegisterError": null, "lastUnregisterError": 5, "maxBatchMs": 2.5,
            "lastBatchMs": null})"},
        {"keyboardHook", R"({"registrationHresult": -2147483648, "routing": {"maxMs": 3, "at": 1}, "nextHook": 5})",
         R"({"registrationHresult": -2147483648, "routing": {"maxMs": 3}, "nextHook": {}})"},
        {"keyboardHook", R"({"registrationHresult": 2147483648})", R"({"registrationHresult": null})"},
        {"passiveMouseHook", R"({"minutes": [{"p99Us": 1}, 2, {}, {"snapshotBusy": true}, {}, {"p99Us": 6}]})",
         R"({"minutes": [{"p99Us": 1}, {}, {}, {"snapshotBusy": true}, {}]})"},
        {"passiveMouseHook", R"({"minutes": {}})", "{}"},
        {"hpCapture", R"({"captureBltDisabled": true, "method": "mss"})",
         R"({"captureBltDisabled": null, "method": "mss"})"},
        {"hpCapture", R"({"captureBltDisabled": true, "method": "mss_gdi_bitblt", "frameTotalMs": 3600000})",
         R"({"captureBltDisabled": true, "method": "mss_gdi_bitblt", "frameTotalMs": 3600000.0})"},
        {"hpCapture", R"({"frameTotalMs": 3600000.5, "cpuPriorityClass": "normal", "gpuPriorityClass": "normal",
            "gpuPacing": {}, "inferenceProviders": {"hero": ["CUDAExecutionProvider", "a", 3, 4, 5, 6, 7, 8, 9]}})",
         R"({"frameTotalMs": null, "cpuPriorityClass": null, "gpuPriorityClass": "normal",
            "gpuPacing": {"modelCostMs": null, "frameModelMs": null, "intervalMs": null, "dutyLimit": null,
                "limited": null},
            "inferenceProviders": {"minion": null, "minimap": null, "hero": ["CUDAExecutionProvider", "other", "other",
                "other", "other", "other", "other", "other"]}})"},
        {"hpCapture", R"({"inferenceAdapter": {"name": "Radeon™ RX [8]", "performanceRank": 16,
            "reason": "enumeration_failed: at C:/Users/Ann"}})",
         R"({"inferenceAdapter": {"name": "Radeon™ RX [8]", "vendorId": null, "dedicatedVideoMemoryMb": null,
            "performanceRank": null, "selection": null, "reason": "enumeration_failed"}})"},
        {"hpCapture", R"({"inferenceAdapter": {"name": "a/b", "reason": "enumeration_failedly"}})",
         R"({"inferenceAdapter": {"name": null, "vendorId": null, "dedicatedVideoMemoryMb": null,
            "performanceRank": null, "selection": null, "reason": "other"}})"},
        {"hpCapture", R"([1])", "null"},
        {"other", "{}", "null"},
    };
    for (const auto& [section, source, kept] : cases) {
        const Json once = compact_input_capture_section(section, parsed(source));
        EXPECT_EQ(once, parsed(kept)) << source;
        EXPECT_EQ(compact_input_capture_section(section, once), once) << source;
    }
}

TEST(InputCapture, KeepsTheLastCapturesOfTheSidecar) {
    Json source = Json::object();
    for (int i = 1; i <= 20; ++i)
        source.member("recent").push(
            Json::object({{"observedAtUnixMs", i},
                          {i == 15 ? "other" : "snapshot", Json::object({{"minionTiles", i}, {"target", "x"}})}}));
    const Json kept = compact_input_capture_section("hpCapture", source);
    EXPECT_EQ(kept["recent"].size(), 11u);
    EXPECT_EQ(kept["recent"][0], parsed(R"({"observedAtUnixMs": 9, "snapshot": {"minionTiles": 9}})"));
    EXPECT_EQ(compact_input_capture_section("hpCapture", kept), kept);
}

}
}
