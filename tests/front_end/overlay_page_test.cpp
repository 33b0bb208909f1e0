/*
 * Shows the overlay page in a window of 1280 by 720 and checks how its panels behave when events
 * reach them: one that breaks, one that gives way, two that want the same place, and one whose
 * look and sound are handed over. Scripts can't send the program's events themselves, so they ask
 * for them through the tell command, which emits whatever it is given. What the page hands over
 * about a reminder gathers in captured, which scripts can poll and the tests read after look
 * returns.
 */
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
        // Each member of the arguments is one event, its key the name and its value the payload,
        // so one call can send several.
        commands["tell"] = [this](Invocation invocation) {
            const Json events = invocation.take_arguments();
            for (const auto& [name, payload] : events.members()) application->emit(name, payload).value();
            invocation.resolve({});
        };
        // Reminder captures are noted whole, while a frame request gets tick 5 back whatever its
        // op is. That number is how a test recognises the same frame in the page's later confirm.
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
    // Sends an event until what it leads to can be seen: the page may not listen yet.
    static constexpr const char* telling = R"(
        const tell = async (event, payload, done) => {
            while (!done()) {
                await tarnivel.invoke("tell", { [event]: payload });
                await new Promise((soon) => setTimeout(soon, 20));
            }
        };)";
    // Gives the earliest capture with this action, or a null value that outlives the call if there
    // is none, so a missing capture shows up as a failed comparison. The reference points into
    // captured and holds only until another capture is added.
    const Json& first(std::string_view action) const {
        static const Json none;
        const auto found =
            std::ranges::find_if(captured, [&](const Json& each) { return each["action"] == Json(action); });
        return found == captured.end() ? none : *found;
    }
    std::vector<Json> captured;
};

TEST_F(OverlayPage, LosesOnlyThePanelThatIsBroken) {
    Json reports = Json::array();
    commands["runtime_report_renderer_diagnostic"] = [&](Invocation invocation) {
        reports.push(invocation.take_arguments()["payload"]);
        invocation.resolve({});
    };
    // A null in the list of timers makes that panel throw while it is drawn. The light sent
    // afterwards must still appear, which shows that the other panel lives on. Emptying the scene
    // and setting it again draws the panels afresh, so the timers can return. The first scene
    // isn't awaited and goes on being told while the light is sent.
    const Json seen =
        look({.label = "overlay-main", .page = "index.html?overlay=true&type=console", .size = {1280, 720}},
             std::string(telling) + R"(
        const scene = (presentation, done) => tell("tarn:overlay-runtime-snapshot", [{ presentation }], done);
        const light = (label) => tell("tarn:reminder-light-update",
            [{ sourceKey: "ward", color: "go", label, expiresAtMs: Date.now() + 600000 }],
            () => text("[data-surface=status-light]")?.includes(label));
        const timers = (list, done) => tell("tarn:coach-reminder-timers-update", { timers: list }, done);
        const timer = { id: "a", label: "Dragon", expiresAtMs: Date.now() + 600000 };
        const hasTimers = () => shown("[data-surface=coach-timers]");

        void scene("live_minimal", () => find(".left-edge"));
        await light("Ward now");
        await timers([timer], hasTimers);
        await timers([null], () => !hasTimers());
        await light("Back off");
        const after = [hasTimers(), text("[data-surface=status-light]").trim()];
        await scene("", () => !find(".left-edge"));
        await scene("live_minimal", () => find(".left-edge"));
        await timers([timer], hasTimers);
        finish([...after, hasTimers()]);)");
    EXPECT_EQ(seen, parsed(R"([false, "Back off", true])")) << seen.to_text();
    // The broken list may be sent several times before the panel disappears, and still one report
    // is expected.
    ASSERT_EQ(reports.size(), 1u) << reports.to_text();
    EXPECT_EQ(std::as_const(reports)[0]["kind"], "react_error_boundary");
    EXPECT_TRUE(text_of(std::as_const(reports)[0]["message"]).starts_with("TypeError")) << reports.to_text();
}

TEST_F(OverlayPage, LeavesTheLeftEdgeToTheScoreboard) {
    // The light is sent until it first shows, and not again after that. Its return once
    // overlay-economy is gone therefore means it was hidden and not dropped. It expires 600000 ms,
    // ten minutes, after it was sent, so time doesn't take it away during the test.
    const Json seen =
        look({.label = "overlay-main", .page = "index.html?overlay=true&type=console", .size = {1280, 720}},
             std::string(telling) + R"(
        const overlays = (desiredOverlays, done) =>
            tell("tarn:overlay-runtime-snapshot", [{ presentation: "live_minimal", desiredOverlays }], done);
        const hasLight = () => shown("[data-surface=status-light]");

        await overlays(["overlay-main"], () => find(".left-edge"));
        await tell("tarn:reminder-light-update",
            [{ sourceKey: "ward", color: "go", label: "Ward now", expiresAtMs: Date.now() + 600000 }], hasLight);
        await overlays(["overlay-main", "overlay-economy"], () => !hasLight());
        await overlays(["overlay-main"], hasLight);
        finish("there again");)");
    EXPECT_EQ(seen, "there again") << seen.to_text();
}

TEST_F(OverlayPage, FindsAFreePlaceBesideAPanelThatWasPutThereAndRests) {
    // The new answer has to be in place before the event, which makes the page fetch its visuals
    // again.
    commands["put"] = [this](Invocation invocation) {
        const Json visuals = Json::object({{"status-light", invocation.take_arguments()}});
        answer("settings_get_visuals", Json::object({{"volume", 50}, {"overlaySurfaceVisuals", visuals}}));
        application->emit("tarn:update-visuals", Json::array({Json()})).value();
        invocation.window().set_zoom(1.5).value();  // so that places aren't whole numbers
        invocation.resolve({});
    };
    // At zoom 1.5 the 1280 pixels become about 853 CSS pixels, so innerWidth below 1000 tells that
    // the zoom has taken effect. The light is then put near the timers' first place in 40 steps: y
    // runs from top - 12 to top + 1, and scale from 1 to about 1.43. At each step the light must
    // stand within 0.1 of y while the timers keep wholly below it.
    const Json seen =
        look({.label = "overlay-main", .page = "index.html?overlay=true&type=console", .size = {1280, 720}},
             std::string(telling) + R"(
        const rect = (surface) => find(`[data-surface=${surface}]`)?.getBoundingClientRect();
        await tell("tarn:overlay-runtime-snapshot", [{ presentation: "live_minimal" }], () => find(".left-edge"));
        await tell("tarn:reminder-light-update",
            [{ sourceKey: "ward", color: "go", label: "Ward now", expiresAtMs: Date.now() + 600000 }],
            () => rect("status-light"));
        await tell("tarn:coach-reminder-timers-update",
            { timers: [{ id: "a", label: "Dragon", expiresAtMs: Date.now() + 600000 }] }, () => rect("coach-timers"));
        await tarnivel.invoke("put", {});
        await until(() => innerWidth < 1000 && rect("coach-timers").right < innerWidth);
        const { left, top } = rect("coach-timers");
        for (let step = 0; step < 40; step++) {
            const y = top - 12 + step / 3;
            await tarnivel.invoke("put", { x: left, y, scale: 1 + step / 90 });
            await until(() => Math.abs(rect("status-light").top - y) < 0.1 &&
                              rect("coach-timers").top >= rect("status-light").bottom);
        }
        finish("rests");)");
    EXPECT_EQ(seen, "rests") << seen.to_text();
}

TEST_F(OverlayPage, HandsOverHowAReminderLooksAndSounds) {
    // The guidance event is sent until its panel shows, but the sound just once, after that. The
    // script ends when both the confirm and the audio have been handed over, and gives back the
    // panel's rectangle for comparison.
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
    // The first frame is compared with the panel as it stood at the end, so it must not have moved
    // or grown in between.
    for (const char* side : {"x", "y", "width", "height"}) EXPECT_EQ(first("frame")[side], done[side]) << side;
    EXPECT_EQ(first("confirm")["tick"], Json(5));
    const Json& sound = first("audio");
    EXPECT_EQ(sound["speech"], Json(false));
    // The volume setting of 50 is a percentage, handed over as 0.5.
    EXPECT_EQ(sound["volume"], Json(0.5));
    EXPECT_TRUE(text_of(sound["audio"]).starts_with("GkXf")) << "a WebM";
    // A missing or unreadable elapsed counts as 0 and so fails the bound.
    EXPECT_GE(sound["elapsed"].as_u64().value_or(0), 40u);
}

}
}
