/*
 * Runs web pages given as text in a real application and hands back the value that a page passes
 * to finish. The constructor ties the application's handlers to the fixture's maps and functions,
 * which are looked up when a request comes, so a test may fill them after construction. While run
 * lasts, a second thread watches for new calls and ends an application that makes no more
 * progress.
 */
#include "support/pages/page_test.hpp"
#include "platform/system/process_snapshot.hpp"
#include "support/patience.hpp"

namespace tarnivel::test {

// One screen for the whole program: the toolkit can't leave the first one it saw.
Display& PageTest::display(int width, int height) {
    // The size counts in the program's first call; later arguments are ignored.
    static Display display(width, height);
    return display;
}

PageTest::PageTest(int width, int height) {
    setenv("DISPLAY", display(width, height).name().c_str(), 1);
    // Else a message bus would be started for this screen, and when that ends it ends the test too.
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    // Keeps settings in memory, so that the user's own neither influence a test nor are changed by
    // it.
    setenv("GSETTINGS_BACKEND", "memory", 1);
    setenv("NO_AT_BRIDGE", "1", 1);
    display().move_pointer(width - 1, height - 1);
    ApplicationOptions options{.name = "Test", .identifier = "tarnivel-test"};
    options.pages = [this](SchemeRequest request, SchemeResponder responder) {
        // 10 is the length of "localhost/". If "index.html?a=1" follows it, that is the path, and
        // the lookup below drops the query.
        std::string path = request.url.substr(request.url.find("localhost/") + 10);
        auto found = pages.find(path.substr(0, path.find('?')));
        if (found == pages.end() && other_pages) return other_pages(std::move(request), std::move(responder));
        if (found == pages.end()) return responder.answer(SchemeResponse::text(404, "no page " + path));
        responder.answer({.headers = {{"Content-Type", "text/html; charset=utf-8"}}, .body = found->second});
    };
    options.access = [this](std::string_view command, const Caller& caller) {
        return access ? access(command, caller) : Result<>();
    };
    options.commands = [this](Invocation& invocation) {
        const auto arguments = invocation.arguments().to_text();
        // Command and arguments together make a step. A repeated pair doesn't raise the signal, so
        // a page that polls in a loop still runs into the limit.
        if (calls_.insert(invocation.command() + arguments).second) new_call_.raise();
        if (invocation.command() == "finish") {
            finish(invocation.take_arguments());
            invocation.resolve({});
            return true;
        }
        auto found = commands.find(invocation.command());
        if (found == commands.end()) return false;
        found->second(std::move(invocation));
        return true;
    };
    options.leave = [this](const WebWindow&, const std::string& url) {
        if (leave) leave(url);
    };
    application = std::make_unique<Application>(std::move(options));
}

// Being a module, the script may use await at its top level. What it throws becomes the result as
// text, instead of leaving the run to time out.
std::string PageTest::page(const std::string& script) {
    return "<!doctype html><html><body>page<script type=module>"
           "const { invoke, listen, emit } = window.tarnivel ?? {};"
           "const finish = (value) => invoke('finish', value);"
           "const failure = async (promise) => { try { return ['answered', await promise]; } catch (e) { return e; } };"
           "try {" +
           script + "} catch (error) { finish(String(error)); }</script></body></html>";
}

WebWindow PageTest::open(WindowOptions options) {
    auto window = application->create_window(std::move(options));
    if (!window) throw std::runtime_error(window.error().text());
    return *window;
}

void PageTest::finish(Json value) {
    found_ = std::move(value);
    application->exit();
}

bool PageTest::end_web_processes() {
    bool was_there = false;
    std::map<std::uint32_t, ProcessEntry> all;
    for (const ProcessEntry& process : list_processes()) all[process.pid] = process;
    for (const auto& [pid, process] : all) {
        // A parent that isn't in the list gets an empty entry here; inserting into a map doesn't
        // disturb the loop over it.
        std::uint32_t ancestor = pid;  // their parents lead here
        while (ancestor > 1 && ancestor != own_process_id()) ancestor = all[ancestor].parent;
        if (process.name != "WebKitWebProcess" || ancestor != own_process_id()) continue;
        const auto handle = ProcessHandle::open(pid);
        if (!handle) continue;  // one of an earlier application, which has just ended
        was_there = true;
        EXPECT_TRUE(handle->end());
    }
    return was_there;
}

Json PageTest::run(const std::string& script) {
    pages["index.html"] = page(script);
    return run([this] { open({.label = "main"}); });
}

Json PageTest::run(const std::function<void()>& set_up) {
    calls_.clear();
    // Each new call grants another 120 s. When run returns, the thread is asked to stop and
    // joined; if the wait fails without that, the application exits with 1.
    const std::jthread limit([this](const std::stop_token& stop) {
        const Scope running(system_clock(), stop);
        do begin_step();
        while (new_call_.wait(running.within(patience)));
        if (!running.stopping()) application->exit(1);
    });
    auto code = application->run([&]() -> Result<> {
        set_up();
        return {};
    });
    if (!code) throw std::runtime_error(code.error().text());
    EXPECT_EQ(*code, 0) << "no page called finish";
    return std::move(found_);
}

}
