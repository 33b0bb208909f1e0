#include "base/core/json_fields.hpp"
#include "front_end_page.hpp"
#include "support/parsed.hpp"

namespace tarnivel::test {
namespace {

struct OverlayPage : FrontEndPage {
    OverlayPage() {
        access = [](std::string_view, const Caller&) { return Result<>(); };
        answer("settings_get_client_locale", Json::object({{"locale", "en-US"}}));
        answer("settings_get_visuals", Json::object({{"volume", 50}}));
        answer("overlay_ready_main", {});
        commands["tell"] = [this](Invocation invocation) {
            const Json events = invocation.take_arguments();
            for (const auto& [name, payload] : events.members()) application->emit(name, payload).value();
            invocation.resolve({});
        };
        commands["coach_voice_control"] = [this](Invocation invocation) {
            const Json asked = invocation.take_arguments()["payload"];
            if (text_of(asked["op"]) == "reminder_capture") captured.push_back(asked);
            const bool is_frame = text_of(asked["action"]) == "frame";
            invocation.resolve(is_frame ? parsed(R"({"tick": 5, "sampled": 5})") : Json(true));
        };
        commands["captured"] = [this](Invocation invocation) {
            Json actions = Json::array();
            for (const Json& each : captured) actions.push(each["action"]);
            invocation.resolve(actions);
        };
    }
    const Json& first(std::string_view action) const {
        static const Json none;
        const auto found =
            std::ranges::find_if(captured, [&](const Json& each) { return each["action"] == Json(action); });
        return found == captured.end() ? none : *found;
    }
    std::vector<Json> captured;
};

TEST_F(OverlayPage, HandsOverHowAReminderLooksAndSounds) {
    longest_run = 120s;  // each sound is coded, which takes its time on a busy machine
    const Json done =
        look({.label = "overlay-main", .page = "index.html?overlay=true&type=console", .size = {1280, 720}},
             R"(
        const reminder = { fireId: "f", ruleId: "r" };
        const soon = () => new Promise((resolve) => setTimeout(resolve, 20));
        while (!shown("[data-surface=live-guidance]")) {
            await tarnivel.invoke("tell", {
                "tarn:overlay-runtime-snapshot": [{ presentation: "live_minimal" }],
                "tarn:live-guidance-update": [{ show: true, primaryTip: "Ward the river", displayDurationMs: 60000,
                                                coachNoticeDecision: reminder, voiceContext: { gameId: "7001" } }],
            });
            await soon();
        }
        await tarnivel.invoke("tell", {
            "tarn:coach-reminder-sound": { ...reminder, gameId: "7001", sound: "ding", capture: true },
        });
        for (;;) {
            const actions = await tarnivel.invoke("captured");
            if (actions.includes("confirm") && actions.includes("audio")) break;
            await soon();
        }
        const { x, y, width, height } = find("[data-surface=live-guidance]").getBoundingClientRect();
        finish({ x, y, width, height });
    )");
    for (const char* side : {"x", "y", "width", "height"}) EXPECT_EQ(first("frame")[side], done[side]) << side;
    EXPECT_EQ(first("confirm")["tick"], Json(5));
    const Json& sound = first("audio");
    EXPECT_EQ(sound["speech"], Json(false));
    EXPECT_EQ(sound["volume"], Json(0.5));
    EXPECT_TRUE(text_of(sound["audio"]).starts_with("GkXf")) << "a WebM";
    EXPECT_GE(sound["elapsed"].as_u64().value_or(0), 40u);
}

}
}
