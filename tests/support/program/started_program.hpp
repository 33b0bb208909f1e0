#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "platform/system/child_process.hpp"
#include "support/display.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// One player's files, for as many starts of the program as a test needs.
class Profile {
public:
    std::filesystem::path data_folder() const;  // where the program keeps its own
    void store_settings(const Json& settings);  // for its next start
    std::vector<Json> journal() const;          // what it asked of the desktop (platform/system/journal.hpp)

private:
    friend class StartedProgram;
    TemporaryFolder folder_;
    int starts_ = 0;
};

// The whole program on a virtual display. Its tests run on a machine of their own (support/own_machine.hpp), where its
// fixed ports, its processes and its guard against a second copy are theirs alone, and scripted servers beside it.
// Whatever fails here, or takes too long, throws with all that the program said.
class StartedProgram {
public:
    struct Options {
        std::vector<std::string> arguments;
        std::vector<std::pair<std::string, std::string>> environment;
        std::filesystem::path executable;  // empty: the program built for tests, whose pages can be read
    };
    StartedProgram(Profile& profile, const Display& display, Options options = {});
    static std::filesystem::path executable_for_tests();

    Json wait_for(std::string_view milestone);  // its record; see services/diagnostics
    void wait_for_main_window();                // until what the player opens next lies in front of it
    int wait_for_end();                         // the exit code

    Json evaluate(std::string_view window, std::string_view script);
    // Once the script's value is no longer false, null or empty.
    Json wait_until(std::string_view window, std::string_view script);
    // As the window's page calls a command. What fails is a text.
    Json invoke(std::string_view window, std::string_view command, const Json& arguments = Json::object());
    std::string picture(std::string_view window);  // PNG
    Json flushed_by_windows();                     // see flush_watch.hpp
    void end_web_processes();                      // as crashes would
    // The same as evaluate; nothing while the window has no page that could answer.
    Json evaluate_if_there(std::string_view window, std::string_view script);

    const ProcessHandle& process() const { return child_.process(); }

private:
    Json ask(Json request);
    [[noreturn]] void give_up(std::string_view what) const;
    void listen(const Scope& scope);

    std::filesystem::path milestones_;
    ChildProcess child_;
    Queue<Json> answers_;
    Guarded<std::string> said_;
    TaskPool tasks_;
};

}
