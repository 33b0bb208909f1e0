#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// A sidecar for the program to start, however often: TARNIVEL_OSTREL_EXE names it. It sees what the test says. Each
// frame has the present time, a number of its own and the match that the sidecar was told last, unless the test names
// them itself.
class ScriptedSidecar {
public:
    ScriptedSidecar();

    std::filesystem::path program() const { return folder_.path() / "ostrel.exe"; }

    void show(Json frame);
    void answer(std::string_view request, Json body, int status = 200);  // "GET /state"; in place of its own answer

    // What all its processes have seen, in this order: "started --host …", "GET /health", "POST /capture-target {…}",
    // "ended".
    std::vector<std::string> seen() const;
    int times_seen(std::string_view beginning) const;
    bool wait_for(std::string_view beginning, int times = 1) const;  // false when it doesn't come

private:
    void write_script() const;

    TemporaryFolder folder_;  // it ends with its folder
    Json script_ = Json::object();
};

}
