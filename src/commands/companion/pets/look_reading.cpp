/*
 * Reads a look in a hidden page and watches the page's process meanwhile. read_look() opens the
 * page, passes it the ZIP and asks repeatedly for the outcome, while time, memory and processor
 * use are held against limits. If the reading fails, the page is destroyed and its process ended;
 * the caller then learns only that the look is too large, and the real cause goes to the log.
 * open() has to succeed before read(), since it finds the processes to be watched.
 */
#include "commands/companion/pets/look_reading.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/system/process_load.hpp"

namespace tarnivel::pets {

namespace {

constexpr log::Target pets_log{"tarnivel_app_lib::companion::pets"};
constexpr Duration longest = 3min, between_looks = 30ms;
constexpr double most_work_ms = 20'000;  // of the processor, so that a busy machine refuses nothing
constexpr std::uint64_t most_memory = 1 << 30;

using Pids = std::vector<std::uint32_t>;
Pids page_processes() {
    Pids pids;
    for (const ProcessEntry& process :
         find_own_descendants([](std::string_view name) { return name == "WebKitWebProcess"; }))
        pids.push_back(process.pid);
    return pids;
}

// The hidden page and its process, for one look
class Reader {
public:
    explicit Reader(Application& application) : application_(application) {}
    ~Reader() { static_cast<void>(page_.destroy()); }
    Reader(const Reader&) = delete;

    Result<> open(const Scope& scope) {
        // The page's process is found by comparison: with 10 and 20 before the window opens and
        // 10, 20 and 31 after it has loaded, 31 is taken as its own.
        const Pids others = page_processes();
        // Shared with the handler, since an event can still arrive after open() has returned.
        const auto loaded = std::make_shared<Signal>();
        page_ = TRY(application_.create_window({.label = "look-reading",
                                                .page = "look-reading.html",
                                                .in_taskbar = false,
                                                .takes_focus = false,
                                                .visible = false,
                                                .web_process = "look reading",
                                                .on_event = [loaded](const WebWindow&, const WindowEvent& event) {
                                                    if (event.kind == WindowEvent::Kind::load_finished) loaded->raise();
                                                }}));
        TRY(loaded->wait(scope));
        for (const std::uint32_t pid : page_processes())
            if (std::ranges::find(others, pid) == others.end())
                if (auto process = ProcessHandle::open(pid)) processes_.push_back(*std::move(process));
        return {};
    }

    Result<Json> read(const Scope& scope, std::string_view zip) {
        TRY(page_.evaluate(fmt::format("readLook({})", Json(zip).to_text())));
        for (Answers answers = ask();;) {
            // Waits 30 ms at most, so that the checks below run even while the page is silent.
            // Without an answer the same question stays open; a new one is asked only after an
            // answer of null, which means that the look isn't ready yet.
            const auto answer = answers->pop(scope.within(between_looks));
            TRY(scope.check());
            TRY(check_processes());
            if (!answer) continue;  // a busy page says nothing
            const Json look = TRY(*answer);
            if (!look.is_null()) return look;
            TRY(scope.sleep(between_looks));
            answers = ask();
        }
    }

    // A process that is busy wouldn't hear for a while that its page has gone.
    void give_up() {
        static_cast<void>(page_.destroy());
        for (const ProcessHandle& process : processes_) static_cast<void>(process.end());
    }

private:
    using Answers = std::shared_ptr<Queue<Result<Json>>>;
    // Each question has a queue of its own that the callback keeps alive, so a late answer still
    // has somewhere to go after read() has returned.
    Answers ask() const {
        auto answers = std::make_shared<Queue<Result<Json>>>();
        static_cast<void>(page_.evaluate("window.look ?? null",
                                         [answers](Result<Json> answer) { answers->offer(std::move(answer)); }));
        return answers;
    }

    Result<> check_processes() const {
        // The limits hold for each process by itself. A measurement that fails counts as zero, so
        // it doesn't stop the reading.
        for (const ProcessHandle& process : processes_) {
            if (!process.running()) return fail("its process has ended");
            if (working_set_bytes(process).value_or(0) > most_memory) return fail("too much memory");
            if (process_times(process.pid()).value_or(ProcessTimes()).cpu_ms > most_work_ms)
                return fail("too much work");
        }
        return {};
    }

    Application& application_;
    WebWindow page_;
    std::vector<ProcessHandle> processes_;
};

}

Result<Json> read_look(Application& application, const Scope& scope, std::string_view zip) {
    const Scope limited = scope.within(longest);
    Reader reader(application);
    TRY(reader.open(limited));
    auto look = reader.read(limited, zip);
    // Stands before the check of the caller's scope, so that a cancelled call ends the process as
    // well.
    if (!look) reader.give_up();
    // Asks the caller's own scope, not the limited one: if the caller's has ended, its error is
    // returned, while the three minutes running out becomes look_too_large.
    TRY(scope.check());
    if (!look) {
        log::warn(pets_log, "a look was given up", {{"error", look.error().text()}});
        return fail("look_too_large");
    }
    if (const auto refused = std::as_const(*look)["refused"].as_text()) return fail(std::string(*refused));
    return look;
}

}
