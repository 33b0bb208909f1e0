#pragma once
#include <gmock/gmock.h>
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/service_context.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::rooms {

// Lena, signed in, and a service that answers what the test says
struct SignedInPlayer : testing::Test {
    // Until the room's task has done what is due in this time
    bool wait_until(Duration step, const std::function<bool()>& test) {
        return test::eventually([&] {
            clock.advance(step);
            return test();
        });
    }

    ManualClock clock;
    const test::TemporaryFolder folder;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    settings::Settings settings{
        folder.path() / "settings.json",
        settings::SettingsDocument(parsed(R"({"authSession": {"token": "lenas-token"}, "clientLocale": "en-US"})"))};
    test::ScriptedHttp http;
    backend::Service service{http, settings};
    TaskPool tasks{clock};
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    Scope scope{clock};
};

}
