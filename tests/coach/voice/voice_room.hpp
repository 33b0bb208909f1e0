/*
 * Sets up a room in which the coach's voice code runs against a clock moved by hand, a temporary
 * settings file and window callbacks that write down what they are told. The constructor wipes the
 * shared voice and flash state, registers the services and puts match 7001 in progress. Tests then
 * move time with pass or tick, send requests through ask, and read the outcome from the answer,
 * from news or from what ScriptedSource was told. The voice state is shared by the process, so
 * rooms must follow one another, not overlap.
 */
#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/speech/line_source.hpp"
#include "coach/voice/flash/flash_timers.hpp"
#include "coach/voice/voice_control.hpp"
#include "coach/voice/voice_tick.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/settings.hpp"
#include "support/captured.hpp"
#include "support/live_match.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {

// A coach that agrees to everything unless a test says otherwise, and remembers what it is told.
struct ScriptedSource : LineSource {
    bool may_speak(const Json&, Asked) const override { return agrees; }
    bool holds_unheard(const Json&) const override { return is_unheard; }
    bool phase_notice_may_speak(const Json&, Asked) const override { return agrees; }
    bool yields_to_objective(const Json&) const override { return yields; }
    CompanionMatch companion_match() const override { return companion; }
    void line_started(const Json& card, const Json&, std::string_view) override {
        told.push_back("started " + std::string(card["speech"]["receiptId"].as_text().value_or("")));
    }
    void line_reported(const Json& receipt, std::string_view) override {
        told.push_back("reported " + std::string(receipt["phase"].as_text().value_or("")));
    }
    void reminder_sound_reported(const Json&) override { told.push_back("sound"); }

    bool agrees = true, yields = false, is_unheard = false;
    CompanionMatch companion{.is_own = true};
    std::vector<std::string> told;
};

// The player of match 7001, alive and well, whose main overlay may speak; the clock stands still.
struct VoiceRoom {
    // Both states are reached through free functions and outlive a room. Without the reset, a
    // playback or health value left by an earlier room would leak into this one.
    explicit VoiceRoom(std::string_view settings_document = "{}")
        : settings(folder.path() / "settings.json", settings::SettingsDocument(parsed(settings_document))) {
        *coach_voice_state().lock() = {};
        *flash_timer_state().lock() = {};
        application.managed().lend<LineSource>(source);
        application.managed().manage(std::make_shared<ReminderRuntime>());
        application.managed().manage(std::make_shared<ReminderTalk>());
        // The session holds the match id as a number, while game_id below holds it as text for the
        // tick. Neither follows the other, so a test can change one alone.
        const auto inner = bridge.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->gameflow_session = parsed(R"({"gameData": {"gameId": 7001}})");
    }

    std::uint64_t now() const { return clock.unix_ms_u64(); }
    // Maximum health is fixed at 1000, so tick(900) after tick(1000) is a loss of ten percent.
    void tick(double health = 1000) {
        const Json snapshot = parsed(fmt::format(
            R"({{"activePlayer": {{"championStats": {{"currentHealth": {}, "maxHealth": 1000}}}}}})", health));
        publish_coach_voice_tick(windows, {live_match(snapshot), Json(), MatchRole::mid, 600, now(), game_id}, true,
                                 {});
    }
    void pass(Duration time) {  // with a tick every second
        // pass(2500ms) ticks at 1 s and 2 s, then moves the last 500 ms without a tick. A test
        // that wants the match data to grow old has to advance the clock directly.
        for (; time >= 1s; time -= 1s) {
            clock.advance(1s);
            tick();
        }
        clock.advance(time);
    }

    // The answer in one text; an error stands alone.
    std::string ask(const Json& payload, std::string_view window = "overlay-main") {
        const auto answer = control.coach_voice_control(window, payload);
        return answer ? answer->to_text() : answer.error().text();
    }

    std::vector<std::string> news;  // "WINDOW EVENT PAYLOAD"
    std::vector<std::string> take_news() { return std::exchange(news, {}); }
    void hear(std::string_view window, const bridge::PageEvent& event) {
        news.push_back(fmt::format("{} {} {}", window, event.name, event.payload.to_text()));
    }

    // Members are built in this order and destroyed in reverse. The folder must stand before the
    // settings that take its path, and the clock, bridge, settings and tasks before the context
    // and control built on them.
    test::TemporaryFolder folder;
    ManualClock clock;
    test::CapturedLog log;
    settings::Settings settings;
    bridge::BridgeState bridge{clock};
    Application application{ApplicationOptions()};
    ScriptedSource source;
    std::string game_id = "7001", closed_window, hidden_window;
    bool has_companion = true;
    std::function<void()> while_captions_open = [] {};  // their panel takes a moment

    // The callbacks hold this and read the members when called, so a window can be hidden or
    // closed at any point of a test.
    const VoiceWindows windows{
        .exists = [this](std::string_view label) { return label != closed_window; },
        .is_visible = [this](std::string_view label) { return label != hidden_window; },
        .tell = [this](std::string_view label, std::string_view channel,
                       Json value) { hear(label, bridge::page_event(channel, std::move(value))); },
        .tell_all = [this](std::string_view channel,
                           Json value) { hear("all", bridge::page_event(channel, std::move(value))); },
        .show_companion = [this] { news.emplace_back("companion shown"); },
        .open_captions =
            [this] {
                // Runs before has_companion is read, so a test can change the room while the panel
                // is still opening, even the answer itself.
                while_captions_open();
                return has_companion;
            },
        .close_captions = [this] { news.emplace_back("captions closed"); }};
    TaskPool tasks{clock};
    const bridge::ServiceContext context{application, bridge, settings, tasks};
    const VoiceControl control{context, windows};
};

}
