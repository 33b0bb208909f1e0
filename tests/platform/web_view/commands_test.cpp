#include "support/pages/page_test.hpp"

namespace tarnivel::test {

using Commands = PageTest;

TEST_F(Commands, APageInvokesACommandAndHearsAnEvent) {
    commands["greet"] = [this](Invocation invocation) {
        EXPECT_TRUE(application->emit("tarn:greeted", Json::array({invocation.arguments()["name"]})));
        invocation.resolve(Json::object({{"hello", invocation.arguments()["name"]}}));
    };
    Json found = run(R"(
        const heard = [];
        await listen("tarn:greeted", (payload) => heard.push(payload));
        const answer = await invoke("greet", { name: "<\/script> ' \" \u2028 你好" });
        finish({ answer, heard });
    )");
    const char* name = "</script> ' \" \u2028 你好";
    EXPECT_EQ(found["answer"]["hello"].as_text(), name);
    EXPECT_EQ(found["heard"][0][0].as_text(), name) << "an event sent before the answer arrives before it";
}

TEST_F(Commands, AddressesOfCustomSchemesArriveInTheirOwnForm) {
    commands["icons"] = [this](Invocation invocation) {
        const Json icons = Json::array({"http://tarn-overlay.localhost/lcu/1.png", "http://localhost/2.png"});
        EXPECT_TRUE(application->emit("tarn:icons", icons));
        invocation.resolve(icons);
    };
    Json found = run(R"(
        let heard;
        await listen("tarn:icons", (payload) => (heard = payload));
        const answer = await invoke("icons");
        finish([answer, heard]);
    )");
    const Json icons = Json::array({"tarn-overlay://localhost/lcu/1.png", "http://localhost/2.png"});
    EXPECT_EQ(found, Json::array({icons, icons}));
}

TEST_F(Commands, TheCheckDecidesByWhatTheNativeSideKnows) {
    access = [](std::string_view command, const Caller& caller) -> Result<> {
        EXPECT_EQ(caller.window, "main");
        EXPECT_EQ(caller.origin, "tarnivel://localhost");
        EXPECT_TRUE(caller.own_page);
        if (command == "finish" || command == "known_but_missing") return {};
        return fail(fmt::format("Command {} not allowed by ACL", command));
    };
    bool ran = false;
    commands["secret"] = [&](const Invocation&) { ran = true; };
    Json found = run(R"(
        finish([
            await failure(invoke("secret", { window: "launcher" })),
            await failure(invoke("no_such_command")),
            await failure(tarnivel.window.close()),
            await failure(listen("x", () => {})),
            await failure(invoke("known_but_missing")),
        ]);
    )");
    EXPECT_EQ(found,
              Json::array({"Command secret not allowed by ACL", "Command no_such_command not allowed by ACL",
                           "Command plugin:window|close not allowed by ACL",
                           "Command plugin:event|listen not allowed by ACL", "Command known_but_missing not found"}));
    EXPECT_FALSE(ran);
}

TEST_F(Commands, AnswersComeOnceFromAnyThread) {
    std::vector<std::jthread> threads;
    commands["double"] = [&](Invocation invocation) {
        threads.emplace_back([invocation = std::move(invocation)]() mutable {
            auto number = *invocation.arguments()["number"].as_i64();
            invocation.resolve(number * 2);
            invocation.reject("too late");
        });
    };
    commands["refuse"] = [&](Invocation invocation) {
        threads.emplace_back([invocation = std::move(invocation)]() mutable { invocation.reject("no: \"why\""); });
    };
    commands["forget"] = [](const Invocation&) {};
    Json found = run(R"(
        const numbers = Array.from({ length: 20 }, (_, number) => invoke("double", { number }));
        finish([(await Promise.all(numbers)).at(-1), await failure(invoke("refuse")), await failure(invoke("forget"))]);
    )");
    EXPECT_EQ(found, Json::array({38, "no: \"why\"", "Command forget ended without an answer"}));
}

TEST_F(Commands, AWindowMayGoWhileItsCallIsPending) {
    pages["other.html"] = page("invoke('leave_me'); invoke('close_me');");
    std::optional<Invocation> pending;
    commands["leave_me"] = [&](Invocation invocation) { pending.emplace(std::move(invocation)); };
    commands["close_me"] = [&](const Invocation& invocation) { EXPECT_TRUE(invocation.window().destroy()); };
    Json found = run([&] {
        WebWindow main = open({.label = "main", .page = "about:blank"});
        open({.label = "other",
              .page = "other.html",
              .on_event = [&, main](const WebWindow& window, WindowEvent& event) {
                  if (event.kind != WindowEvent::Kind::destroyed) return;
                  EXPECT_FALSE(application->window("other"));
                  EXPECT_EQ(window.show().error().text(), "window closed");
                  pending->resolve("nobody hears this");
                  // The other window of the same web process goes on.
                  pages["index.html"] = page("finish('alive')");
                  EXPECT_TRUE(main.load("index.html"));
              }});
    });
    EXPECT_EQ(found, Json("alive"));
}

// Both know the channel's name; only the script that runs in the window's own page knows how to use it.
TEST_F(Commands, FramesAndForeignPagesHaveNoVoice) {
    bool ran = false;
    commands["secret"] = [&](const Invocation&) { ran = true; };
    const std::string attempt =
        "const tell = (answer) => { const found = typeof window.tarnivel + ' ' + answer;"
        "  if (parent === window) location = 'tarnivel://localhost/report.html?' + encodeURIComponent(found);"
        "  else parent.postMessage(found, '*'); };"
        "window.webkit.messageHandlers.tarnivel.postMessage('[\"secret\",{}]').then(tell, tell);";
    pages["frame.html"] = "<script>" + attempt + "</script>";
    pages["report.html"] = page("finish(decodeURIComponent(location.search.slice(1)));");
    pages["index.html"] = page(R"(
        window.onmessage = ({ data }) => finish(data);
        document.body.append(Object.assign(document.createElement("iframe"), { src: "frame.html" }));
    )");
    const std::string refused = "\"undefined -\\\"not the window's own page\\\"\"";
    EXPECT_EQ(run([&] { open({.label = "main"}); }).to_text(), refused);
    EXPECT_EQ(
        run([&] { open({.label = "main", .page = "data:text/html,<script>" + attempt + "</script>"}); }).to_text(),
        refused);
    EXPECT_FALSE(ran);
}

}
