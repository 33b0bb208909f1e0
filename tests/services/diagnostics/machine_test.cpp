#include <gmock/gmock.h>
#include "platform/system/registry.hpp"
#include "services/diagnostics/environment_context.hpp"
#include "services/diagnostics/game_displays.hpp"
#include "services/diagnostics/overlay_visibility.hpp"
#include "services/diagnostics/processor_use.hpp"
#include "services/diagnostics/system_resources.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {
namespace {

constexpr std::uint64_t noon_ms = 1'766'577'600'000;

SamplingMoment moment(std::string_view phase, std::optional<std::int64_t> game_id = {}, Duration later = 0s) {
    return {.unix_ms = noon_ms + static_cast<std::uint64_t>(later / 1ms),
            .now = TimePoint() + 1h + later,
            .phase = game_phase_named(phase),
            .game_id = game_id};
}

std::string texts(const Json& list, std::string_view key) {
    std::string found;
    for (const Json& entry : list.items()) found += entry[key].to_text() + " ";
    return found;
}

TEST(OverlayVisibility, CountsOverlappingPanelsOnceAndOnlyInsideTheWindow) {
    struct Case {
        const char* name;
        std::vector<Bounds> areas;
        std::uint64_t pixels;
    };
    const Case cases[] = {
        {"none", {}, 0},
        {"apart", {{0, 0, 10, 10}, {50, 50, 10, 10}}, 200},
        {"one in another", {{10, 10, 20, 20}, {15, 15, 5, 5}}, 400},
        {"crossing", {{0, 10, 30, 10}, {10, 0, 10, 30}}, 500},
        {"one above another, apart", {{0, 40, 10, 10}, {0, 0, 10, 10}}, 200},
        {"beyond the edges", {{-10, -10, 20, 20}, {90, 70, 50, 50}}, 200},
        {"outside", {{200, 0, 10, 10}}, 0},
    };
    for (const Case& c : cases) EXPECT_EQ(visible_pixels(c.areas, 100, 80), c.pixels) << c.name;
}

TEST(OverlayVisibility, IsKeptByMinutes) {
    OverlayVisibilityMinutes minutes;
    const auto see = [&](std::uint64_t after_ms, std::optional<OverlayVisibleArea> seen) {
        minutes.record(noon_ms + after_ms, seen);
        return minutes.snapshot()["minutes"];
    };
    see(59'990, OverlayVisibleArea{2, 500});
    see(59'995, OverlayVisibleArea{3, {}});
    see(59'999, {});
    const Json two = see(60'000, OverlayVisibleArea{1, 100});
    EXPECT_EQ(two, parsed(R"([
        {"minuteStartUnixMs": 1766577600000, "samples": 3, "visibleLast": null, "visibleMax": 3,
         "clippedAreaPixels": null},
        {"minuteStartUnixMs": 1766577660000, "samples": 1, "visibleLast": 1, "visibleMax": 1,
         "clippedAreaPixels": 100}])"));
    for (std::uint64_t minute = 2; minute < 70; ++minute) see(minute * 60'000, {});
    EXPECT_EQ(minutes.snapshot()["minutes"].size(), 60u);
    EXPECT_EQ(sanitize_overlay_visibility_minutes(minutes.snapshot()), minutes.snapshot());
    EXPECT_EQ(see(0, {}).size(), 1u) << "the clock was set back";
}

TEST(ProcessorHistory, ComparesReadingsOfOneProcess) {
    ProcessorHistory history;
    const auto look = [&](int after_s, std::optional<ProcessTimes> times) {
        history.record(noon_ms, TimePoint() + after_s * 1s, times);
        const Json record = history.to_json();
        return record["recent"][record["recent"].size() - 1]["singleCorePercent"];
    };
    EXPECT_TRUE(look(0, ProcessTimes{7, 1000}).is_null());
    EXPECT_EQ(look(5, ProcessTimes{7, 3500}), Json(50.0));
    EXPECT_EQ(look(10, ProcessTimes{7, 13'500}), Json(200.0));
    EXPECT_TRUE(look(15, ProcessTimes{8, 20'000}).is_null()) << "another process with the same id";
    EXPECT_EQ(look(20, ProcessTimes{8, 30'000}), Json(200.0));
    EXPECT_TRUE(look(25, {}).is_null());
    EXPECT_TRUE(look(30, ProcessTimes{8, 30'100}).is_null()) << "nobody knows what happened meanwhile";
    EXPECT_EQ(history.to_json()["peak"]["processCpuMs"], Json(13'500.0)) << "the first of two that are alike";

    for (int i = 0; i < 12; ++i) look(40 + i, {});
    EXPECT_EQ(history.to_json()["recent"].size(), 12u);
    const Json both = process_performance(history, ProcessorHistory());
    EXPECT_EQ(both["schemaVersion"].as_text(), "process_performance_diagnostic_v1");
    EXPECT_EQ(both["ostrel"]["scope"].as_text(), "owned_ostrel_child");
    EXPECT_TRUE(both["ostrel"]["peak"].is_null());
}

TEST(WebViewProcessorUse, IsToldForEachProcess) {
    using Kind = WebViewProcess::Kind;
    WebViewProcessorUse use;
    const auto look = [&](int after_s, std::optional<std::vector<WebViewProcess>> processes) {
        return use.record(TimePoint() + after_s * 1s, processes);
    };
    const std::vector<WebViewProcess> first{{30, Kind::utility, ProcessTimes{1, 10}},
                                            {20, Kind::renderer, ProcessTimes{2, 1000}},
                                            {10, Kind::renderer, {}}};
    look(0, first);
    auto second = first;
    second[1].times->cpu_ms = 1250;
    const Json sample = look(5, second);
    EXPECT_EQ(sample["processes"], parsed(R"([
        {"kind": "renderer", "cpuSampleAvailable": false, "singleCorePercent": null},
        {"kind": "renderer", "cpuSampleAvailable": true, "singleCorePercent": 5.0},
        {"kind": "utility", "cpuSampleAvailable": true, "singleCorePercent": 0.0}])"));
    EXPECT_EQ(compact_webview_cpu_sample(sample), sample);
    EXPECT_TRUE(look(10, {}).is_null());
    EXPECT_TRUE(look(15, second)["processes"][1]["singleCorePercent"].is_null());

    const Json foreign = compact_webview_cpu_sample(parsed(R"({"scope": "main_webview_environment", "processes": [
        {"kind": "C:\\secret"}, {"kind": "gpu", "cpuSampleAvailable": 1, "singleCorePercent": 500000}]})"));
    EXPECT_EQ(foreign["processes"],
              parsed(R"([{"kind": "gpu", "cpuSampleAvailable": null, "singleCorePercent": null}])"));
}

TEST(SystemResources, DescribeTheMachine) {
    const test::TemporaryFolder folder;
    const test::Variable registry("TARNIVEL_REGISTRY", (folder.path() / "registry.json").string());
    const GraphicsAdapter card{.dedicated_bytes = 1 << 30, .name = "Graphics 5 (Pro)"};
    const Json displays = display_list({{.bounds = {0, 0, 3840, 2160}, .refresh_hz = 60},
                                        {.bounds = {0, 0, 1920, 1080}, .refresh_hz = 144},
                                        {.bounds = {0, 0, 2560, 1440}},
                                        {.bounds = {0, 0, 1280, 800}, .primary = true, .refresh_hz = 1}});
    EXPECT_EQ(texts(displays, "width"), "1280 1920 3840 2560 ");
    EXPECT_TRUE(displays[0]["refreshHz"].is_null());

    const Json record = system_resources(
        machine_resources({card, {.unified_memory = true, .name = "other/../name"}, card}), displays, {});
    EXPECT_EQ(record["logicalCores"].as_u64(), std::thread::hardware_concurrency());
    EXPECT_GT(record["totalMemoryBytes"].as_u64(), record["availableMemoryBytes"].as_u64());
    EXPECT_EQ(texts(record["gpus"], "dxgiEntries"), "2 1 ");
    EXPECT_EQ(texts(record["gpus"], "name"), "\"Graphics 5 (Pro)\" null ");
    EXPECT_EQ(record["displays"], displays);
    EXPECT_EQ(compact_system_resources(record), record);
}

TEST(SystemResources, TellSettingsOfTheRegistry) {
    constexpr const char* windows = R"(SOFTWARE\Microsoft\Windows\Dwm)";
    constexpr const char* drivers = R"(SYSTEM\CurrentControlSet\Control\GraphicsDrivers)";
    struct Case {
        const char* name;
        std::optional<std::uint32_t> planes, scheduling;
        const char* expected;  // the two flags
    };
    const Case cases[] = {{"nothing set", {}, {}, "false null"},
                          {"both on", 5, 2, "true true"},
                          {"both off", 0, 1, "false false"},
                          {"other numbers", 3, 7, "null null"}};
    for (const Case& c : cases) {
        const test::TemporaryFolder folder;
        const test::Variable registry("TARNIVEL_REGISTRY", (folder.path() / "registry.json").string());
        const auto set = [](const char* key, const char* name, std::optional<std::uint32_t> value) {
            if (value) write_registry_number({RegistryRoot::local_machine, key}, name, *value).value();
        };
        set(windows, "OverlayTestMode", c.planes);
        set(drivers, "HwSchMode", c.scheduling);
        const Json settings = machine_resources({})["graphicsSettings"];
        EXPECT_EQ(settings["mpoDisabledInRegistry"].to_text() + " " + settings["hagsEnabledInRegistry"].to_text(),
                  c.expected)
            << c.name;
    }
}

TEST(SystemResources, KeepOnlyWhatIsPlausible) {
    const Json kept = compact_system_resources(parsed(R"({"schemaVersion": "other", "logicalCores": 5000,
        "totalMemoryBytes": -1, "secret": "me", "gpus": [{"driverVersion": "31.0.15.4601"}, {"driverVersion": "1.2.3"},
        {"driverVersion": "1.2.3.123456"}, {"driverVersion": "1.2.3.x"}, {"dxgiEntries": 0}], "displays": {}})"));
    EXPECT_EQ(kept["schemaVersion"].as_text(), "system_resources_v1");
    EXPECT_EQ(texts(kept["gpus"], "driverVersion"), "\"31.0.15.4601\" null null null null ");
    for (const char* key : {"logicalCores", "totalMemoryBytes", "displays", "secret"})
        EXPECT_TRUE(kept[key].is_null()) << key;
    EXPECT_TRUE(compact_system_resources("text").is_null());
}

TEST(GameDisplays, AreNotedOnceForEachMatch) {
    GameDisplays displays;
    int asked = 0;
    Json found = parsed(R"({"windowMode": "borderless", "monitorGpu": "a/b"})");
    const auto look = [&](const SamplingMoment& now) {
        displays.observe(now, [&] {
            ++asked;
            return found;
        });
        return displays.snapshot()["recent"];
    };
    EXPECT_EQ(look(moment("ChampSelect", 1)).size(), 0u);
    look(moment("InProgress"));
    look(moment("InProgress", 1));  // known only now: still the same match
    found = parsed(R"({"windowMode": "windowed", "exclusiveFullscreen": false, "monitorRefreshHz": 144})");
    const Json one = look(moment("Reconnect", 1));
    ASSERT_EQ(one.size(), 1u);
    EXPECT_EQ(one[0]["windowMode"].as_text(), "borderless") << "what is known stays";
    EXPECT_EQ(one[0]["monitorRefreshHz"].as_u64(), 144u);
    EXPECT_TRUE(one[0]["monitorGpu"].is_null()) << "no device has such a name";
    for (int i = 0; i < 9; ++i) look(moment("InProgress", 1));
    EXPECT_EQ(asked, 6) << "what still isn't known can't be told";

    found = parsed(R"({"windowMode": "fullscreen", "exclusiveFullscreen": true, "monitorRefreshHz": 60,
                       "monitorGpu": "Graphics 5", "displays": []})");
    for (int i = 0; i < 3; ++i) EXPECT_EQ(look(moment("InProgress", 2)).size(), 2u);
    EXPECT_EQ(asked, 7) << "all was known at once";
    for (int game = 3; game < 9; ++game) look(moment("InProgress", game));
    EXPECT_EQ(displays.snapshot()["recent"].size(), 5u);
    EXPECT_EQ(project_game_display_observations(displays.snapshot()), displays.snapshot());
}

TEST(GameflowObservations, AreKeptWhenThePhaseChanges) {
    GameflowObservations phases;
    for (const char* phase : {"Lobby", "Lobby", "ChampSelect", "", "C:\\odd", "InProgress"})
        phases.observe(moment(phase));
    EXPECT_EQ(texts(phases.snapshot()["recent"], "phase"), R"("Lobby" "ChampSelect" "Unknown" "InProgress" )");
    for (int i = 0; i < 29; ++i) phases.observe(moment(i % 2 ? "None" : "Lobby"));
    const Json record = phases.snapshot();
    EXPECT_EQ(record["recent"].size(), 32u);
    EXPECT_EQ(record["evictedEvents"].as_u64(), 1u);
    EXPECT_EQ(compact_environment_section("gameflowObservations", record), record);
}

TEST(ProxyContext, TellsThatThereIsAProxyButNotWhich) {
    const test::Variable none[] = {test::Variable("HTTP_PROXY", std::nullopt),
                                   test::Variable("https_proxy", std::nullopt), test::Variable("HTTPS_PROXY", ""),
                                   test::Variable("all_proxy", std::nullopt)};
    const test::Variable upper("ALL_PROXY", "socks5://me:secret@host"), lower("http_proxy", "http://me:secret@host");
    ProxyContext proxies;
    proxies.observe(moment("None"));
    const Json record = proxies.snapshot();
    EXPECT_EQ(record["httpProxyEnvSet"].as_bool(), true) << "the only spelling that requests obey";
    EXPECT_EQ(record["httpsProxyEnvSet"].as_bool(), false);
    EXPECT_EQ(record["allProxyEnvSet"].as_bool(), true);
    EXPECT_THAT(record.to_text(), testing::Not(testing::HasSubstr("host")));
    EXPECT_EQ(compact_environment_section("proxyContext", record), record);

    const test::Variable gone("http_proxy", std::nullopt);
    proxies.observe(moment("None", {}, 59s));
    EXPECT_EQ(proxies.snapshot()["httpProxyEnvSet"].as_bool(), true) << "looked at once a minute";
    proxies.observe(moment("None", {}, 60s));
    EXPECT_EQ(proxies.snapshot()["httpProxyEnvSet"].as_bool(), false);

    EXPECT_EQ(compact_environment_section("proxyContext", parsed(R"({"schemaVersion": "x", "allProxyEnvSet": "me"})")),
              parsed(R"({"allProxyEnvSet": null})"));
    EXPECT_TRUE(compact_environment_section("settings", record).is_null());
}

}
}
