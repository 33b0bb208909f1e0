/*
 * The test's side of the scripted sidecar. It keeps the script in memory and writes the whole of
 * it to script.json at each change, which a running process picks up with its next request. What
 * the processes note in seen.txt is read back from the same folder.
 */
#include "support/sidecar/scripted_sidecar.hpp"
#include <algorithm>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

ScriptedSidecar::ScriptedSidecar() {
    // A link, so that each test has the program in a folder of its own. The script must be there
    // before a start, as the process ends without it.
    std::filesystem::create_symlink(TN_SCRIPTED_SIDECAR, program());
    write_script();
}

void ScriptedSidecar::show(Json frame) {
    script_.set("frame", std::move(frame));
    write_script();
}

void ScriptedSidecar::answer(std::string_view request, Json body, int status) {
    script_.member("answers").set(request, Json::object({{"status", status}, {"body", std::move(body)}}));
    write_script();
}

void ScriptedSidecar::write_script() const { replace_json(folder_.path() / "script.json", script_).value(); }

std::vector<std::string> ScriptedSidecar::seen() const {
    // Before the first start there is no file, which counts as nothing seen.
    const std::string text = read_file(folder_.path() / "seen.txt").value_or("");
    std::vector<std::string> lines;
    for (std::string_view line : split(text, '\n'))
        if (!line.empty()) lines.emplace_back(line);
    return lines;
}

// Only the beginning must match, so "GET /state" also counts requests with a query.
int ScriptedSidecar::times_seen(std::string_view beginning) const {
    return static_cast<int>(
        std::ranges::count_if(seen(), [&](const std::string& line) { return line.starts_with(beginning); }));
}

// Counts from the very first line, not from this call. To wait for one more, ask for times_seen()
// + 1.
bool ScriptedSidecar::wait_for(std::string_view beginning, int times) const {
    return eventually([&] { return times_seen(beginning) >= times; });
}

}
