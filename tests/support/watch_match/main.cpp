#include <algorithm>
#include <csignal>
#include <cstdio>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "support/evening/scripted_evening.hpp"
#include "support/own_machine.hpp"
#include "support/parsed.hpp"

// Starts Tarnivel beside a League client, a game, a sidecar and a backend that only seem to be there, so that anybody
// can watch it at work: from the lobby through a draft and a match to its end, in about five minutes. Ends with
// Tarnivel.
namespace tarnivel::test {
namespace {

// As if the player had switched on videos of his matches, without sound
recording::RecordingPreferences recordings_in(const fs::path& parent) {
    fs::create_directories(parent);
    const fs::path folder =
        recording::prepare_recording_directory(recording::managed_directory_for_parent(parent).value()).value();
    return {.quality = "480p20",
            .directory = folder,
            .max_storage_gib = 20,
            .completed = true,
            .managed_directories = {folder}};
}

struct Player {
    std::string_view locale;
    bool wants_voice = true;
};

Program tarnivel_in(const fs::path& home, const std::string& program, const Player& player,
                    const ScriptedEvening& evening) {
    const fs::path data = home / "roaming" / app_identifier;
    fs::create_directories(data);
    fs::create_directories(home / "run");
    fs::permissions(home / "run", fs::perms(0700));
    const recording::RecordingPreferences recordings = recordings_in(home / "videos");
    replace_json(data / "settings.json",
                 Json::object({{"authSession", parsed(R"({"token": "t", "user": "watcher"})")},
                               {"clientLocale", player.locale},
                               {"activeVisualConfig", Json::object({{"coachVoiceEnabled", player.wants_voice},
                                                                    {"liveQuestionAnswersEnabled", true}})},
                               {"recordingPreferences", recordings.to_json()}}))
        .value();
    Program tarnivel{.path = program, .environment = evening.environment()};
    tarnivel.environment.emplace_back("APPDATA", home / "roaming");
    tarnivel.environment.emplace_back("XDG_RUNTIME_DIR", home / "run");
    tarnivel.environment.emplace_back("TARN_API_BASE_URL", "");
    return tarnivel;
}

// The game's seconds in one: four, but while a great monster is announced, whose moment would else be missed.
double speed_at(double time) {
    constexpr double announcements[] = {265, 445, 590, 865};
    return std::ranges::any_of(announcements, [&](double at) { return time >= at - 4 && time < at + 6; }) ? 1 : 4;
}

void play(const Scope& scope, ScriptedEvening& evening) {
    auto wait = [&](Duration duration) { return scope.sleep(duration).has_value(); };
    if (!wait(15s)) return;
    for (int steps = 0; steps <= draft_length; ++steps) {
        evening.show_draft(steps);
        if (!wait(steps < draft_length ? 4s : 15s)) return;
    }
    evening.begin_match();
    // For half a minute it fills the screen: the companion steps aside.
    constexpr int fills_screen_at = 40, leaves_room_at = 100;
    int step = 0;
    for (double time = 0; time < story_length; time += speed_at(time) / 2, ++step) {
        if (step == fills_screen_at || step == leaves_room_at) evening.fill_screen(step == fills_screen_at);
        evening.play_to(time);
        if (!wait(500ms)) return;
    }
    evening.close_game();
    evening.tell_result();
    if (wait(10s)) evening.return_to_lobby();
}

int watch(const std::string& program, const Player& player) {
    const TemporaryFolder home;
    ScriptedEvening evening(player.locale);
    TaskPool tasks;
    auto tarnivel = ChildProcess::start(tarnivel_in(home.path(), program, player, evening)).value();
    tasks.start("match", [&](const Scope& scope) { play(scope, evening); });
    std::signal(SIGINT, SIG_IGN);  // from the terminal it reaches Tarnivel too, which ends in good order
    tasks.start("output", [&](const Scope& scope) {
        for (auto text = tarnivel.read_errors(scope); text && !text->empty(); text = tarnivel.read_errors(scope))
            std::fputs(text->c_str(), stderr);
    });
    const int code = tarnivel.wait(Scope()).value();
    tasks.stop_all();
    return code;
}

}
}

int main(int count, char** arguments) {
    if (count < 3) return std::fputs("usage: watch_match PROGRAM zh-CN|en-US [silent]\n", stderr), 2;
    tarnivel::test::enter_own_machine(tarnivel::test::Desktop::as_it_is);
    return tarnivel::test::watch(arguments[1], {.locale = arguments[2], .wants_voice = count == 3});
}
