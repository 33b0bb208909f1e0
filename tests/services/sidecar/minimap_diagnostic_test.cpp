/*
 * Checks how the sidecar's minimap diagnostic is fetched over HTTP and held against the current
 * match. The fixture prepares an external sidecar, its abilities and a match, then builds an
 * answer that fits them. The tests spoil one thing at a time and compare the cause of the error.
 */
#include "services/sidecar/minimap_diagnostic.hpp"
#include <gtest/gtest.h>
#include "services/sidecar/running_sidecar.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::sidecar {
namespace {

struct MinimapDiagnostic : testing::Test, RunningSidecar {
    MinimapDiagnostic() {
        calibrates_minimap = true;
        {
            // The lock ends with this block, before the match is locked below.
            const auto state = core.state.lock();
            state->external = true;
            state->port = 8787;
        }
        const std::uint64_t now_ms = core.now_ms();
        const Json snapshot = test::story_at(300);
        const auto match = core.match.lock();
        // Generation 0 is asked and then answered, in this order, since an answer of another
        // generation would be ignored.
        should_refresh_sidecar_protocol(*match, 0, now_ms);
        record_sidecar_capabilities(*match, 0, parsed(R"({"matchContextVersion": 1, "minimapDiagnosticVersion": 1})"));
        update_sidecar_match_context(*match, build_match_context_candidate({snapshot, now_ms, 7001}), now_ms);
        // Can be built only after the update above, which gives the match its context id.
        good = Json::object({{"schemaVersion", "hp_minimap_snapshot_v1"},
                             {"contextId", match->current["contextId"]},
                             {"gameId", "7001"},
                             {"capturedAtMs", now_ms}});
    }

    std::string answered(const Json& answer, int status = 200) {
        http.answer(request, answer, status);
        return ask();
    }
    // Gives the cause of a failure, or "good" if the snapshot came through unchanged.
    std::string ask(std::string_view game_id = "7001") {
        const auto snapshot = minimap_diagnostic_status(scope, core, game_id);
        if (!snapshot) return snapshot.error().cause();
        return *snapshot == good ? "good" : "other";
    }

    static constexpr std::string_view request = "GET http://127.0.0.1:8787/minimap-diagnostic";
    Json good;
};

TEST_F(MinimapDiagnostic, GivesWhatTheSidecarSeesOfThisMatch) {
    EXPECT_EQ(answered(good), "good");
    EXPECT_TRUE(http.seen().back().url.ends_with("&gameId=7001")) << http.seen().back().url;

    const std::string other = "minimap_diagnostic_context_changed";
    EXPECT_EQ(answered(changed_at(good, "/contextId", "hp-match-1-9")), other);
    EXPECT_EQ(answered(changed_at(good, "/gameId", "7002")), other);
    EXPECT_EQ(answered(changed_at(good, "/schemaVersion", "v2")), other);
    // The picture may be neither from the future, even by 1 ms, nor as old as 3001 ms.
    EXPECT_EQ(answered(changed_at(good, "/capturedAtMs", core.now_ms() + 1)), other);
    EXPECT_EQ(answered(changed_at(good, "/capturedAtMs", core.now_ms() - 3001)), other);
    EXPECT_EQ(answered(good, 503), "minimap_diagnostic_not_ready");
    http.fail(request, http_failure::connect);
    EXPECT_EQ(ask(), "minimap_diagnostic_transport");
    http.answer(request, HttpResponse{.status = 200, .body = "{"});
    EXPECT_EQ(ask(), "minimap_diagnostic_json");
    // Blanks alone aren't JSON either, so the cause shows that the size is checked before the body
    // is parsed.
    http.answer(request, HttpResponse{.status = 200, .body = std::string(393'217, ' ')});
    EXPECT_EQ(ask(), "minimap_diagnostic_size");
    // Trailing blanks are allowed in JSON. They fill the good answer up to exactly 393,216 bytes,
    // the largest size that is accepted.
    http.answer(request, HttpResponse{.status = 200,
                                      .body = good.to_text() + std::string(393'216 - good.to_text().size(), ' ')});
    EXPECT_EQ(ask(), "good");
}

TEST_F(MinimapDiagnostic, AsksOnlyWhereItCanBeAnswered) {
    EXPECT_EQ(ask("7002"), "minimap_context_unavailable");
    // This lock lasts for the one statement, so it isn't held while ask() runs.
    core.match.lock()->capabilities.minimap_diagnostics = false;
    EXPECT_EQ(ask(), "minimap_context_unavailable");
    // The ability is still switched off here, yet the cause is now the runtime. The checks thus go
    // from the setting to the runtime to the match, and the first that fails is named. No request
    // is sent in any of these cases.
    core.state.lock()->external = false;
    EXPECT_EQ(ask(), "minimap_runtime_unavailable");
    calibrates_minimap = false;
    EXPECT_EQ(ask(), "minimap_diagnostic_disabled");
    EXPECT_TRUE(http.seen().empty());
}

TEST_F(MinimapDiagnostic, EveryReadingOfTheMatchAsksForIt) {
    // The manager has a core of its own, so the match it was given has to be looked up there and
    // not in the fixture's.
    SidecarManager manager({application, bridge, settings, tasks}, http, {.calibrates_minimap = [] { return true; }});
    manager.update_match(test::story_at(300), core.now_ms(), {.in_game = true, .game_id = 7001, .queue_id = 420});
    EXPECT_EQ(manager.core().match.lock()->current["minimapDiagnosticsEnabled"], Json(true));
}

}
}
