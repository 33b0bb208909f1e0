#pragma once
#include <gtest/gtest.h>
#include <optional>
#include <string>
#include <vector>
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/service_context.hpp"
#include "services/settings/settings.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// The surroundings of command bodies without a display: pages call by name, and what all windows are told is heard.
class CommandTest : public testing::Test {
protected:
    CommandTest() {
        application.managed().manage(std::make_shared<bridge::AllWindowEventTap>(
            bridge::AllWindowEventTap{[this](std::string_view channel, const Json& first) {
                events_.lock()->push_back(fmt::format("{} {}", channel, first.to_text()));
            }}));
    }

    using Answer = std::function<std::string()>;  // waits for it
    // What the page gets: the value as text, or the error's text.
    std::string call(std::string command, std::string_view arguments = "{}", const std::string& window = "main") {
        return begin_call(std::move(command), arguments, window)();
    }
    Answer begin_call(std::string command, std::string_view arguments = "{}", const std::string& window = "main") {
        if (!application.window(window)) application.create_window({.label = window}).value();
        // It may still come when nobody waits any more.
        const auto answer = std::make_shared<Latest<std::string>>();
        const auto answered = std::make_shared<Latest<std::string>::Reader>(answer->reader());
        Invocation invocation(std::move(command), parse_json(arguments).value(), {.window = window, .own_page = true},
                              *application.window(window), [answer](const Result<Json>& result) {
                                  answer->send(result ? result->to_text() : result.error().text());
                              });
        const auto asked = std::chrono::steady_clock::now();
        if (!registry.handle(application, invocation)) return [] { return "no such command"; };
        windows_waited = std::chrono::steady_clock::now() - asked;
        return [answer, answered] { return answered->next(Scope().within(patience)).value_or("no answer"); };
    }
    std::vector<std::string> take_events() { return std::exchange(*events_.lock(), {}); }

    Duration windows_waited{};  // while their thread carried out the last call

    TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    bridge::BridgeState state{clock};
    Application application{{.name = "Tarnivel Test"}};
    TaskPool tasks;
    commands::CommandRegistry registry{tasks};
    bridge::ServiceContext context{application, state, settings, tasks};

private:
    Guarded<std::vector<std::string>> events_;
};

}
