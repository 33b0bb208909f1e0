/*
 * Runs the program as a child process and follows it through its pipes and a file of milestones.
 * One task sorts its output into answers for ask and plain text for said_, and a second adds its
 * errors to that text. The test's own thread asks, polls and waits, with patience as the limit,
 * and give_up turns a failure into an exception.
 */
#include "support/program/started_program.hpp"
#include <unistd.h>
#include <stdexcept>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "support/patience.hpp"
#include "support/program/page_door.hpp"

namespace tarnivel::test {

namespace {
// Whole lines only: the program may be writing the last one.
std::vector<Json> read_lines(const fs::path& path) {
    std::vector<Json> records;
    std::string text = read_file(path).value_or("");
    // Without a line end rfind gives npos, and npos + 1 wraps round to 0, so everything goes. Of
    // "a\nb" the "a\n" stays. A file that isn't there yet counts as empty.
    text.erase(text.rfind('\n') + 1);
    for (std::string_view line : split(text, '\n'))
        if (!line.empty()) records.push_back(parse_json(line).value());
    return records;
}

ChildProcess start(const fs::path& home, const fs::path& milestones, const Display& display,
                   StartedProgram::Options options) {
    // Process 1 is the first in a process namespace of its own. This matters beyond the ports:
    // end_web_processes ends whatever WebKitWebProcess it finds listed.
    if (getpid() != 1) throw std::logic_error("the whole program is started after enter_own_machine()");
    Program program{.path = std::move(options.executable), .arguments = std::move(options.arguments)};
    if (program.path.empty()) program.path = StartedProgram::executable_for_tests();
    program.environment = std::move(options.environment);  // of two with the same name the first counts
    const std::pair<std::string, std::string> usual[] = {{"HOME", home},
                                                         {"APPDATA", home / "roaming"},
                                                         {"XDG_RUNTIME_DIR", home / "run"},
                                                         {"DISPLAY", display.name()},
                                                         {"LC_ALL", "C.UTF-8"},  // no language of its own
                                                         {"TARN_API_BASE_URL", ""},
                                                         {"TARNIVEL_DISABLE_HEALTH_TELEMETRY", "1"},
                                                         {"TARNIVEL_SYSTEM_JOURNAL", home / "journal"},
                                                         {"TARNIVEL_STARTUP_DIAGNOSTIC_FILE", milestones}};
    std::ranges::copy(usual, std::back_inserter(program.environment));
    fs::create_directories(home / "run");
    // The XDG rules want the runtime folder open to its owner alone.
    fs::permissions(home / "run", fs::perms(0700));
    return ChildProcess::start(program).value();
}
}

fs::path Profile::data_folder() const { return folder_.path() / "roaming" / app_identifier; }

void Profile::store_settings(const Json& settings) {
    fs::create_directories(data_folder());
    replace_json(data_folder() / "settings.json", settings).value();
}

std::vector<Json> Profile::journal() const { return read_lines(folder_.path() / "journal"); }

fs::path StartedProgram::executable_for_tests() { return TN_TARNIVEL_FOR_TESTS; }

// The counter gives each start its own file, milestones-1, then milestones-2, so wait_for can't
// take a record of an earlier start for a new one. The tasks begin in the body, when the members
// they use exist, and tasks_ is declared last so that it is destroyed before them.
StartedProgram::StartedProgram(Profile& profile, const Display& display, Options options)
    : milestones_(profile.folder_.path() / fmt::format("milestones-{}", ++profile.starts_)),
      child_(start(profile.folder_.path(), milestones_, display, std::move(options))) {
    tasks_.start("output", [this](const Scope& scope) { listen(scope); });
    tasks_.start("errors", [this](const Scope& scope) {
        for (auto text = child_.read_errors(scope); text && !text->empty(); text = child_.read_errors(scope))
            *said_.lock() += *text;
    });
}

void StartedProgram::listen(const Scope& scope) {
    std::string waiting;
    for (auto text = child_.read_output(scope); text && !text->empty(); text = child_.read_output(scope)) {
        waiting += *text;
        // A piece of output may end within a line, so the rest stays in waiting until its line end
        // comes. An answer has to begin its line with the mark; other lines are kept for the
        // report of give_up.
        for (std::size_t end; (end = waiting.find('\n')) != waiting.npos; waiting.erase(0, end + 1)) {
            const std::string_view line(waiting.data(), end);
            if (line.starts_with(PageDoor::answer_mark))
                answers_.offer(parse_json(line.substr(PageDoor::answer_mark.size())).value());
            else
                fmt::format_to(std::back_inserter(*said_.lock()), "{}\n", line);
        }
    }
    // No answer can follow the end of the output, so an ask that still waits need not hope for
    // one.
    answers_.close();
}

Json StartedProgram::wait_for(std::string_view milestone) {
    const Scope scope = Scope().within(patience);
    while (scope.sleep(5ms)) {
        // Looked up before the file is read: if both output tasks are over by then, this reading
        // is the last one needed. The other way round, a milestone written between the reading and
        // the end would be missed.
        const bool ended = !tasks_.running().size();
        for (Json& record : read_lines(milestones_))
            if (record["stage"] == Json(milestone)) return std::move(record);
        if (ended) break;
    }
    give_up(fmt::format("milestone {}", milestone));
}

void StartedProgram::wait_for_main_window() {
    wait_for("main_ready");
    wait_until("main", "document.hasFocus()");
}

int StartedProgram::wait_for_end() {
    auto code = child_.wait(Scope().within(patience));
    if (!code) give_up("its end");
    return *code;
}

// Answers are matched to questions by their order alone, so questions have to come one after
// another, from one thread. An "error" in the answer throws like a missing answer does.
Json StartedProgram::ask(Json request) {
    begin_step();
    if (!child_.write(Scope().within(patience), request.to_text() + "\n")) give_up("reading a question");
    auto answer = answers_.pop(Scope().within(patience));
    if (!answer) give_up("an answer to " + request.to_text());
    if (auto error = (*answer)["error"].as_text()) give_up(fmt::format("{}: {}", request.to_text(), *error));
    return (*answer)["value"];
}

Json StartedProgram::evaluate(std::string_view window, std::string_view script) {
    return ask(Json::object({{"window", window}, {"script", script}}));
}

Json StartedProgram::wait_until(std::string_view window, std::string_view script) {
    const Scope scope = Scope().within(patience);
    while (scope.sleep(20ms)) {
        Json value = evaluate(window, script);
        if (value != Json() && value != Json(false) && value != Json("")) return value;
    }
    // Asked in the way that doesn't throw, so that a page which can't answer doesn't hide which
    // script was waited for.
    const Json shown = evaluate_if_there(window, "document.body.innerText");
    give_up(fmt::format("{}\nIt shows: {}", script, shown.to_text()));
}

Json StartedProgram::invoke(std::string_view window, std::string_view command, const Json& arguments) {
    wait_until(window, "!!window.tarnivel");  // a window is there before its page
    // The command answers through a promise, so the page puts the outcome in window.answer, and
    // the final true gives evaluate a plain value. Setting it to null first removes the answer of
    // an earlier call. The array lets wait_until see that a command is done even if it yields null
    // or false: [null] counts as there, and [0] takes the value out again.
    evaluate(window, fmt::format("window.answer = null, tarnivel.invoke('{}', {}).then((value) => "
                                 "window.answer = [value], (error) => window.answer = [`${{error}}`]), true",
                                 command, arguments.to_text()));
    return wait_until(window, "window.answer")[0];
}

std::string StartedProgram::picture(std::string_view window) {
    // The picture travels as base64 because an answer is a line of JSON.
    return from_base64(*ask(Json::object({{"window", window}, {"picture", true}})).as_text()).value();
}

Json StartedProgram::flushed_by_windows() { return ask(Json::object({{"flushes", true}})); }

void StartedProgram::end_web_processes() {
    for (const ProcessEntry& process : list_processes())
        if (process.name == "WebKitWebProcess")
            if (const auto handle = ProcessHandle::open(process.pid)) handle->end().value();
}

Json StartedProgram::evaluate_if_there(std::string_view window, std::string_view script) {
    try {
        return evaluate(window, script);
    } catch (const std::runtime_error&) {
        return {};
    }
}

void StartedProgram::give_up(std::string_view what) const {
    throw std::runtime_error(fmt::format("the program did not get to: {}\nIt said:\n{}", what, said_.copy()));
}

}
