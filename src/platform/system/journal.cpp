#include "platform/system/journal.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"

namespace tarnivel::journal {

namespace {
std::string file() { return env_or("TARNIVEL_SYSTEM_JOURNAL", ""); }
}

bool active() { return !file().empty(); }

void write(std::string_view kind, Json details) {
    if (!active()) return;
    details.set("kind", kind);
    // The watcher misses the line; there is nobody else to tell.
    static_cast<void>(append_line(file(), details.to_text()));
}

std::optional<std::string> chosen_answer() { return env("TARNIVEL_SYSTEM_JOURNAL_ANSWER"); }

}
