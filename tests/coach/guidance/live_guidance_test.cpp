/*
 * Checks where a live guidance payload goes once it is published: to the windows and then to the
 * WebSocket clients, or to the gate's record of skipped guidance. Each case wires a real
 * application, bridge state, settings and task pool to callbacks that write into one list, so both
 * the destinations and their order are compared.
 */
#include "coach/guidance/live_guidance.hpp"
#include <gmock/gmock.h>
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

TEST(LiveGuidance, IsShownOrItsReasonRecorded) {
    struct Case {
        const char* name;
        void (*publish)(const bridge::ServiceContext&, const LiveGuidanceGate&, const Json&);
        const char* disabled_reminders;
        std::optional<std::string> refusal;
        std::vector<std::string> expected;
    };
    const std::vector<std::string> shown{"event live-guidance-update", R"({"type":"LIVE_GUIDANCE_UPDATE","data":7})"};
    // The same disabled reminder, "returns", stops the gated publisher but not the plain one. An
    // empty refusal lets the guidance through.
    const Case cases[] = {
        {"shown to the windows first", publish_live_guidance_gated, "[]", {}, shown},
        {"refused", publish_live_guidance, "[]", "match_changed", {"skipped match_changed"}},
        {"returns are off", publish_live_guidance_gated, R"(["returns"])", {}, {"skipped system_reminder_disabled"}},
        {"other cards don't mind", publish_live_guidance, R"(["returns"])", {}, shown},
    };
    for (const Case& c : cases) {
        // Declared before the objects whose callbacks hold it by reference, so it outlives them.
        std::vector<std::string> seen;
        Application application{ApplicationOptions()};
        auto tap = std::make_shared<bridge::AllWindowEventTap>();
        tap->forward = [&](std::string_view channel, const Json&) { seen.push_back(fmt::format("event {}", channel)); };
        application.managed().manage(tap);
        bridge::BridgeState state;
        // The comma expression stores the text and then makes the callback return true.
        bridge::register_ws_client(state, {.send = [&](auto text) { return seen.push_back(*text), true; }});
        settings::Settings settings("", settings::SettingsDocument(Json::object(
                                            {{"disabledSystemReminders", parse_json(c.disabled_reminders).value()}})));
        TaskPool tasks;
        const LiveGuidanceGate gate{
            .refusal = [&](const Json&) { return c.refusal; },
            .record_skipped = [&](const Json&,
                                  std::string_view why) { seen.push_back(fmt::format("skipped {}", why)); },
        };
        c.publish({application, state, settings, tasks}, gate, 7);
        // Compared straight after the call, without waiting for the task pool, so the steps must
        // be finished when the publisher returns.
        EXPECT_EQ(seen, c.expected) << c.name;
    }
}

}
}
