#include "platform/system/process_snapshot.hpp"
#include "support/captured.hpp"
#include "support/pages/page_test.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

using Applications = PageTest;

TEST_F(Applications, RunWorkOfOtherThreadsInItsOrder) {
    std::vector<int> order;
    std::jthread task;
    run([&] {
        task = std::jthread([&] {
            application->post([&] { order.push_back(1); });
            EXPECT_EQ(application->call(Scope(), [&] { return application->on_ui_thread() && order.size() == 1; }),
                      true);
            EXPECT_THROW(static_cast<void>(application->call(Scope(), [&] { throw std::runtime_error("defect"); })),
                         std::runtime_error);
            application->post([&] {
                // On its own thread a call runs at once.
                EXPECT_TRUE(application->call(Scope(), [&] { order.push_back(2); }));
                order.push_back(3);
                finish("done");
            });
        });
    });
    task.join();
    EXPECT_EQ(order, std::vector({1, 2, 3}));
    EXPECT_EQ(std::jthread([&] {
                  EXPECT_EQ(application->call(Scope(), [] {}).error().text(), "application ended");
              }).joinable(),
              true);
}

TEST_F(Applications, LetGoOfACallWhoseScopeEnds) {
    std::stop_source stop;
    std::jthread task;
    bool ran = false;
    run([&] {
        // This thread is busy, so the call can only wait.
        Signal given_up;
        task = std::jthread([&] {
            EXPECT_EQ(application->call(Scope(system_clock(), stop.get_token()), [&] { ran = true; }).error().text(),
                      cancelled);
            given_up.raise();
        });
        stop.request_stop();
        EXPECT_TRUE(given_up.wait(Scope().within(patience)));
        application->post([&] { finish("done"); });
    });
    EXPECT_FALSE(ran);
}

TEST_F(Applications, HandOnTheAddressWhenAPageWantsToLeave) {
    std::vector<std::string> left;
    leave = [&](const std::string& url) {
        left.push_back(url);
        if (left.size() == 2) finish("done");
    };
    commands["ready"] = [](const Invocation&) { display().click(640, 400); };
    run(R"(
        const link = Object.assign(document.createElement("a"), { href: "https://example.invalid/new", target: "_blank" });
        link.style = "position: fixed; inset: 0";
        document.body.append(link);
        link.onclick = () => setTimeout(() => (location = "https://example.invalid/away"));
        requestAnimationFrame(() => invoke("ready"));
    )");
    EXPECT_EQ(left, (std::vector<std::string>{"https://example.invalid/new", "https://example.invalid/away"}));
}

// Where there is no card, the drawing library begins only now.
TEST_F(Applications, LetPagesDrawAsByAGraphicsCard) {
    const Json pixel = run(R"(
        const gl = document.createElement("canvas").getContext("webgl");
        gl.clearColor(0, 1, 0, 1);
        gl.clear(gl.COLOR_BUFFER_BIT);
        const pixel = new Uint8Array(4);
        gl.readPixels(0, 0, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
        finish([...pixel]);
    )");
    EXPECT_EQ(pixel.to_text(), "[0,255,0,255]");
}

TEST_F(Applications, TellWhyAPageDidNotLoad) {
    std::string reason;
    pages["later.html"] = page("finish('loaded at last');");
    application->serve_scheme("broken", nullptr);
    Json found = run([&] {
        open({.label = "main",
              .page = "http://127.0.0.1:2/",
              .on_event = [&](const WebWindow& window, WindowEvent& event) {
                  if (event.kind != WindowEvent::Kind::load_failed) return;
                  EXPECT_EQ(event.url, "http://127.0.0.1:2/");
                  reason = event.reason;
                  EXPECT_TRUE(
                      window.show_document("<script>location.replace('tarnivel://localhost/later.html')</script>"));
              }});
    });
    EXPECT_EQ(found, Json("loaded at last"));
    EXPECT_NE(reason, "");
}

TEST_F(Applications, KeepWhatPagesStoreInTheirFolder) {
    TemporaryFolder folder;
    ApplicationOptions options = application->options();
    options.data_folder = folder.path();
    const std::string script =
        "const before = localStorage.kept ?? 'nothing'; localStorage.kept = 'this'; finish(before)";
    std::vector<Json> found;
    for (int time = 0; time < 2; ++time) {
        application = std::make_unique<Application>(options);
        found.push_back(run(script));
    }
    EXPECT_EQ(found, (std::vector<Json>{"nothing", "this"}));
}

TEST_F(Applications, ComeBackAfterTheirWebProcessEnded) {
    pages["index.html"] = page("invoke('ready', tarnivel.window.label);");
    const std::pair<std::string, std::function<void(const WebWindow&)>> ways[] = {
        {"crashed", [](const WebWindow&) { end_web_processes(); }},
        {"terminated", [](const WebWindow& window) { window.renew_process().value(); }}};
    const ApplicationOptions options = application->options();
    for (const auto& [reason, end] : ways) {
        std::multiset<std::string> ready, ended;
        commands["ready"] = [&](Invocation invocation) {
            ready.emplace(*invocation.arguments().as_text());
            invocation.resolve({});
            if (ready.size() == 2) end(invocation.window());
            if (ready.size() == 4) finish("done");
        };
        auto note = [&](const WebWindow& window, WindowEvent& event) {
            if (event.kind == WindowEvent::Kind::process_ended) ended.insert(window.label() + " " + event.reason);
        };
        application = std::make_unique<Application>(options);
        run([&] {
            open({.label = "a", .on_event = note});
            open({.label = "b", .on_event = note});
        });
        EXPECT_EQ(ended, (std::multiset<std::string>{"a " + reason, "b " + reason})) << "they share a process";
        EXPECT_EQ(ready, (std::multiset<std::string>{"a", "a", "b", "b"}));
    }
}

TEST_F(Applications, OutliveAProcessThatEndsAsItBegins) {
    pages["index.html"] = page("finish('shown');");
    std::jthread task;
    EXPECT_EQ(run([&] {
                  open({.label = "a"});
                  task = std::jthread([] {
                      while (!end_web_processes()) std::this_thread::yield();
                  });
              }),
              Json("shown"));
}

TEST_F(Applications, NoticeAPageThatStandsStill) {
    pages["index.html"] = page("invoke('begin').then((stands) => { while (stands); finish('goes on'); });");
    TaskPool tasks;
    bool was_silent = false;
    commands["begin"] = [&](Invocation invocation) {
        invocation.resolve(!was_silent);
        if (was_silent) return;
        // Something that it owes an answer to, once it stands still
        tasks.start("reload", [window = invocation.window()](const Scope& scope) {
            if (scope.sleep(300ms)) std::ignore = window.reload();
        });
    };
    auto note = [&](const WebWindow&, WindowEvent& event) {
        if (event.kind != WindowEvent::Kind::process_unresponsive) return;
        was_silent = true;
        end_web_processes();
    };
    EXPECT_EQ(run([&] { open({.label = "a", .on_event = note}); }), Json("goes on"));
    EXPECT_TRUE(was_silent);
}

TEST_F(Applications, ShowPagesWhereThereIsNoSandbox) {
    Variable path("PATH", "/nowhere");
    CapturedLog log;
    EXPECT_EQ(run("finish('shown')"), Json("shown"));
    EXPECT_EQ(log.count("pages run without a sandbox"), 1);
}

TEST(ManagedObjects, AreFoundByTypeAndEndInReverse) {
    std::vector<int> ended;
    struct First {
        std::vector<int>& ended;
        ~First() { ended.push_back(1); }
    };
    struct Second {
        std::vector<int>& ended;
        ~Second() { ended.push_back(2); }
    };
    {
        ManagedObjects objects;
        auto first = std::shared_ptr<First>(new First{ended});
        EXPECT_TRUE(objects.manage(first));
        EXPECT_FALSE(objects.manage(first));
        EXPECT_EQ(objects.find<Second>(), nullptr);
        EXPECT_THROW(objects.get<Second>(), Panic);
        EXPECT_TRUE(objects.manage(std::shared_ptr<Second>(new Second{ended})));
        EXPECT_EQ(&objects.get<First>(), first.get());
    }
    EXPECT_EQ(ended, std::vector({2, 1}));
}

}
