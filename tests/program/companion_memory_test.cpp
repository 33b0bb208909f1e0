#include <gmock/gmock.h>
#include <csignal>
#include <random>
#include "base/core/atomic_file.hpp"
#include "support/display.hpp"
#include "support/parsed.hpp"
#include "support/program/started_program.hpp"

// What the companion remembers, as its page keeps it in the program.
namespace tarnivel::test {
namespace {

TEST(CompanionMemory, IsWholeAfterEveryCrashAndNeverLiesOpen) {
    Display display{1920, 1080};
    setenv("DISPLAY", display.name().c_str(), 1);
    Profile profile;
    const std::string player(64, 'c');
    const fs::path folder = profile.data_folder() / "companion-memory-cache-v2";
    const Json place = Json::object({{"accountFingerprint", player}, {"personaSlot", "viviro"}, {"revision", 7}});
    std::minstd_rand chance(54);
    std::set<std::string> seen;

    for (int crash = 0; crash <= 10; ++crash) {
        StartedProgram program(profile, display);
        program.wait_for("main_ready");
        const Json kept = program.invoke("main", "companion_memory_cache_read", place);
        if (crash > 0) {
            ASSERT_EQ(kept["available"], Json(true)) << kept.to_text();
            const auto memories = kept["snapshot"]["memories"].items();
            ASSERT_EQ(memories.size(), 200u);
            for (const Json& memory : memories) ASSERT_EQ(memory["text"], memories[0]["text"]);
            seen.emplace(*memories[0]["text"].as_text());
        }
        if (crash == 10) {
            const Json health = program.invoke("main", "companion_visual_evidence_get_health_snapshot");
            EXPECT_EQ(health["sources"], Json::array({"mayhem_ocr", "ostrel_sidecar"})) << health.to_text();
            const Json evidence = program.invoke("main", "companion_visual_evidence_get_snapshot");
            EXPECT_EQ(evidence["sources"], Json::array({"ostrel_sidecar"})) << evidence.to_text();
            break;
        }
        // One snapshot after the other, each with a text of its own in all its memories
        program.evaluate("main", fmt::format(R"(
            window.written = 0;
            (async () => {{
                for (;;) {{
                    const text = `Secretly afraid of wolves ${{{} + written}}`;
                    const memories = Array.from({{ length: 200 }}, (_, at) => ({{ memoryId: `m-${{at}}`, text,
                        scopeKind: "game_preference", pinned: false, updatedAtMs: 1766570000000 }}));
                    const answer = await tarnivel.invoke("companion_memory_cache_write", {{ snapshot: {{
                        schemaVersion: "tarnivel_companion_memory_cache_snapshot_v1", accountFingerprint: "{}",
                        personaSlot: "viviro", revision: 7, savedAtMs: 1766570000000, memories }} }});
                    if (answer.written) written += 1;
                }}
            }})(); true)",
                                             crash * 1'000'000, player));
        program.wait_until("main", fmt::format("written > {}", chance() % 20));
        ASSERT_EQ(::kill(static_cast<pid_t>(program.process().pid()), SIGKILL), 0);
        program.wait_for_end();
        for (const auto& file : fs::directory_iterator(folder))
            EXPECT_THAT(read_file(file).value(), testing::Not(testing::HasSubstr("wolves"))) << file.path();
    }
    EXPECT_EQ(seen.size(), 10u) << "each run has written";
}

}
}
