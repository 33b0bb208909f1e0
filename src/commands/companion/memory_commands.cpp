/*
 * Reads, writes and clears the companion's memories in a folder of the app's data. The three
 * commands share one wrapper that lets them run one at a time, finds the folder and logs failures.
 */
#include "commands/companion/memory_commands.hpp"
#include "base/core/data_folder.hpp"
#include "base/core/log.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/companion/memory_cache.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target memory_log{"tarnivel_app_lib::companion::memory"};

Result<fs::path> memory_folder() {
    return TRY(in("companion_memory_cache_directory_unavailable", app_data_dir()))
    / "companion-memory-cache-v2";
}

companion::MemoryPlace place_of(const CommandCall& call) {
    return {call.text("accountFingerprint"), call.text("personaSlot"), call["revision"].as_u64().value_or(0)};
}

}

void add_memory_commands(CommandRegistry& registry) {
    // Runs once, before any command can be writing; without a folder there is nothing to tidy, and
    // registration goes on.
    if (const auto folder = memory_folder()) remove_left_temporaries(*folder);

    // One permit for all three commands, so a read never meets a half-done write or clear. Shared
    // ownership keeps it alive in the handlers after this function returns.
    const auto turn = std::make_shared<Semaphore>(1);
    const auto add = [&](std::string_view name, auto work) {
        registry.add(name, [turn, name, work](CommandCall& call) -> Result<Json> {
            const auto alone = TRY(turn->acquire(call.scope));
            // Looked up at each call, so a folder that was unavailable at the start can still be
            // used later.
            const auto folder = memory_folder();
            auto answer = folder ? work(*folder, call) : std::unexpected(folder.error());
            if (answer) return answer;
            // The log gets the full text of the error, the page its message alone.
            log::warn(memory_log, "companion memories not available",
                      {{"command", name}, {"error", answer.error().text()}});
            return fail(answer.error().message());  // which pages know
        });
    };
    add("companion_memory_cache_read", [](const fs::path& folder, const CommandCall& call) {
        return companion::read_memories(folder, place_of(call));
    });
    add("companion_memory_cache_write", [](const fs::path& folder, const CommandCall& call) {
        return companion::write_memories(folder, call["snapshot"]);
    });
    add("companion_memory_cache_clear", [](const fs::path& folder, const CommandCall& call) {
        return companion::clear_memories(folder, place_of(call));
    });
}

}
