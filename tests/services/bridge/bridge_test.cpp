/*
 * Opens two pages that listen to the same event and checks what each receives when access to the
 * event's secret differs. Each page reports back through the "told" command, and the run finishes
 * once both have.
 */
#include "services/bridge/bridge.hpp"
#include "support/pages/page_test.hpp"

namespace tarnivel::bridge {
namespace {

using Bridge = test::PageTest;

TEST_F(Bridge, TellsASecretOnlyToPagesThatMayAskForIt) {
    std::string tapped;
    // The tap on all windows gets the value without the secret: true, not "t1".
    application->managed().manage(
        std::make_shared<AllWindowEventTap>(AllWindowEventTap{[&](std::string_view channel, const Json& first) {
            tapped = fmt::format("{} {}", channel, first.to_text());
        }}));
    access = [](std::string_view command, const Caller& caller) -> Result<> {
        if (command == "auth_read_session" && caller.window != "main") return fail("refused");
        return {};
    };
    int listening = 0;
    commands["listening"] = [&](Invocation invocation) {
        invocation.resolve({});
        // Emits once the second page listens; any earlier and that page would miss the event,
        // leaving told with one entry and the run unfinished.
        if (++listening == 2) emit_by_access(*application, "auth_read_session", "token-updated", "t1", true);
    };
    Json told = Json::object();
    commands["told"] = [&](Invocation invocation) {
        told.set(invocation.caller().window, invocation.arguments()["what"]);
        invocation.resolve({});
        if (told.size() == 2) finish(told);
    };
    pages["listener"] = page(R"(
        await listen("tarn:token-updated", (what) => invoke("told", { what }));
        await invoke("listening");
    )");
    const Json found = run([&] {
        for (const char* label : {"main", "overlay-main"}) open({.label = label, .page = "listener"});
    });
    EXPECT_EQ(found.to_text(), R"({"main":["t1"],"overlay-main":[true]})");
    EXPECT_EQ(tapped, "token-updated true");
}

}
}
