#include <algorithm>
#include <csignal>
#include <cstdio>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/client_http.hpp"
#include "support/certificates.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_game.hpp"
#include "support/watch_match/player_stories.hpp"

// Starts Tarnivel beside a League client and a game that only seem to be there, so that anybody can watch it at work:
// from the lobby through a draft and a match to its end, in about five minutes. Ends with Tarnivel.
namespace tarnivel::test {
namespace {

namespace resource = lcu::resource;

Program tarnivel_in(const fs::path& home, const std::string& program, std::string_view locale) {
    const fs::path data = home / "roaming" / app_identifier;
    fs::create_directories(data);
    fs::create_directories(home / "run");
    fs::permissions(home / "run", fs::perms(0700));
    replace_file(home / "authority.pem", local_certificate().certificate).value();
    replace_json(data / "settings.json",
                 Json::object({{"authSession", Json::object({{"token", "watcher"}})}, {"clientLocale", locale}}))
        .value();
    return {.path = program,
            .environment = {{"APPDATA", home / "roaming"},
                            {"XDG_RUNTIME_DIR", home / "run"},
                            {"TARNIVEL_LIVE_CLIENT_CA", home / "authority.pem"}}};
}

// The game's seconds in one: four, but while a great monster is announced, whose moment would else be missed.
double speed_at(double time) {
    constexpr double announcements[] = {265, 445, 590, 865};
    return std::ranges::any_of(announcements, [&](double at) { return time >= at - 4 && time < at + 6; }) ? 1 : 4;
}

void play(const Scope& scope) {
    auto wait = [&](Duration duration) { return scope.sleep(duration).has_value(); };
    ScriptedLeagueClient client;
    tell_of_players(client);
    const Json draft = draft_of_players(story_draft());
    if (!wait(15s)) return;
    client.update(resource::gameflow_phase, "ChampSelect");
    client.update(resource::champ_select_session, draft);
    if (!wait(20s)) return;

    ScriptedGame game;
    game.show(story_at(0));
    client.update(resource::gameflow_session, session_of_players(story_session(), draft));
    client.remove(resource::champ_select_session);
    client.update(resource::gameflow_phase, "InProgress");
    auto window = std::make_unique<ScriptedGameWindow>(Bounds{160, 90, 1600, 900});
    for (double time = 0; time < story_length; time += speed_at(time) / 2) {
        game.show(story_at(time));
        if (!wait(500ms)) return;
    }
    window.reset();
    tell_of_finished_match(client);
    client.update(resource::gameflow_phase, "EndOfGame");
    if (wait(10s)) client.update(resource::gameflow_phase, "None");
    wait(24h);
}

int watch(const std::string& program, std::string_view locale) {
    const TemporaryFolder home;
    TaskPool tasks;
    tasks.start("match", [](const Scope& scope) { play(scope); });
    auto tarnivel = ChildProcess::start(tarnivel_in(home.path(), program, locale)).value();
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
    if (count != 3) return std::fputs("usage: watch_match PROGRAM zh-CN|en-US\n", stderr), 2;
    return tarnivel::test::watch(arguments[1], arguments[2]);
}
