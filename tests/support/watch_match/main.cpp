#include <algorithm>
#include <csignal>
#include <cstdio>
#include "base/core/atomic_file.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/lcu/client_http.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "support/backend/scripted_backend.hpp"
#include "support/certificates.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/league_client/scripted_league_client.hpp"
#include "support/net/match_story.hpp"
#include "support/net/scripted_game.hpp"
#include "support/own_machine.hpp"
#include "support/parsed.hpp"
#include "support/sidecar/scripted_sidecar.hpp"
#include "support/watch_match/player_stories.hpp"

// Starts Tarnivel beside a League client, a game, a sidecar and a backend that only seem to be there, so that anybody
// can watch it at work: from the lobby through a draft and a match to its end, in about five minutes. Ends with
// Tarnivel.
namespace tarnivel::test {
namespace {

namespace resource = lcu::resource;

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

Program tarnivel_in(const fs::path& home, const std::string& program, const Player& player, const fs::path& sidecar) {
    const fs::path data = home / "roaming" / app_identifier;
    fs::create_directories(data);
    fs::create_directories(home / "run");
    fs::permissions(home / "run", fs::perms(0700));
    replace_file(home / "authority.pem", local_certificate().certificate).value();
    const recording::RecordingPreferences recordings = recordings_in(home / "videos");
    replace_json(data / "settings.json",
                 Json::object({{"authSession", parsed(R"({"token": "t", "user": "watcher"})")},
                               {"clientLocale", player.locale},
                               {"activeVisualConfig", Json::object({{"coachVoiceEnabled", player.wants_voice}})},
                               {"recordingPreferences", recordings.to_json()}}))
        .value();
    return {.path = program,
            .environment = {{"APPDATA", home / "roaming"},
                            {"XDG_RUNTIME_DIR", home / "run"},
                            {"TARN_API_BASE_URL", ""},
                            {"TARNIVEL_LIVE_CLIENT_CA", home / "authority.pem"},
                            {"TARNIVEL_OSTREL_EXE", sidecar}}};
}

// The game's seconds in one: four, but while a great monster is announced, whose moment would else be missed.
double speed_at(double time) {
    constexpr double announcements[] = {265, 445, 590, 865};
    return std::ranges::any_of(announcements, [&](double at) { return time >= at - 4 && time < at + 6; }) ? 1 : 4;
}

// What the backend recommends for the player's champion
void recommend_build(ScriptedBackend& backend) {
    backend.answer("GET /api/champions/ranked/by-hero/Ahri", parsed(R"({"entry":{"builds":[{
        "recommended_setup":{
            "runes":{"import_client_data":{"primaryStyleId":8100,"subStyleId":8200,
                     "selectedPerkIds":[8112,8139,8138,8135,8226,8210,5008,5008,5001]}},
            "summoner_spells":{"ids":[4,14]},
            "starter_items":{"ids":[1056,2003]}},
        "recommended_build":{"boots":{"ids":[3020]},"core_build":{"ids":[6655,3100,3157]},
                             "last_item_build":{"ids":[3089,3135]}}}]}})"));
}

// Whom to pick for the middle lane, and how the lanes would go
void advise_draft(ScriptedBackend& backend) {
    backend.answer("POST /api/algo/realtime", parsed(R"({"data": {"dashboard": {
        "top_picks": [{"hero": {"key": "Ahri"}, "matchupWinRate": 0.54},
                      {"hero": {"key": "Orianna"}, "matchupWinRate": 0.52},
                      {"hero": {"key": "Viktor"}, "matchupWinRate": 0.51}],
        "match_forecast": {"matchups": {"TOP": {"wr": 0.48}, "MID": {"wr": 0.53}, "ADC": {"wr": 0.5}}}}}})"));
}

// The plan for the match, a lesson about the lane, and the player's tasks
void coach_match(ScriptedBackend& backend, std::string_view locale) {
    backend.answer("POST /api/coach/mainline",
                   parsed(R"({"opening_brief": {"title": "Farm to six", "summary": "Then look for a fight."}})"));
    backend.answer("POST /api/coach/mainline/teaching", parsed(R"({"source": "reviewed_lane", "available": true,
        "teachingQueue": {"cardId": "c1", "revision": "r1", "paragraphs": [
            {"id": "p1", "kind": "level", "levels": [1, 2, 3], "text": "Stay behind your minions",
             "voiceText": "Stay behind your minions"},
            {"id": "p2", "kind": "topic", "text": "Push before you go home", "voiceText": "Push before you go home"}]}})"));
    Json tasks = parsed(R"({
        "schemaVersion": "quest_plan_v1", "planId": "p1", "role": "MID",
        "phaseGroups": [{"phaseId": "early_plan", "activeTaskIds": ["farm"]}],
        "tasksById": {"farm": {"taskId": "farm", "name": "Farm", "generatedReason": ["You are stronger from six on"]}},
        "openingTaskBrief": {"schemaVersion": "quest_opening_task_brief_v1", "text": "Farm to six",
                             "primaryTaskIds": ["farm"]}})");
    tasks.set("locale", locale);
    backend.answer("POST /api/coach/quest-plan", tasks);
}

// The client takes what is written into it, and tells it from then on.
void keep_builds(ScriptedLeagueClient& client) {
    client.answer("/lol-perks/v1/inventory", Json::object({{"canAddCustomPage", true}}));
    client.keep("/lol-perks/v1/pages", Json::array());
    client.keep("/lol-item-sets/v1/item-sets/31/sets", Json::object({{"itemSets", Json::array()}}));
    client.keep("/lol-champ-select/v1/session/my-selection", parsed(R"({"spell1Id":4,"spell2Id":7})"));
}

void play(const Scope& scope) {
    auto wait = [&](Duration duration) { return scope.sleep(duration).has_value(); };
    ScriptedLeagueClient client;
    tell_of_players(client);
    keep_builds(client);
    if (!wait(15s)) return;
    client.update(resource::gameflow_phase, "ChampSelect");
    for (int steps = 0; steps <= draft_length; ++steps) {
        client.update(resource::champ_select_session, story_draft(steps));
        if (!wait(steps < draft_length ? 4s : 15s)) return;
    }

    ScriptedGame game;
    game.show(story_at(0));
    client.update(resource::gameflow_session, story_session());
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

int watch(const std::string& program, const Player& player) {
    const TemporaryFolder home;
    ScriptedBackend backend;
    recommend_build(backend);
    advise_draft(backend);
    coach_match(backend, player.locale);
    TaskPool tasks;
    tasks.start("match", [](const Scope& scope) { play(scope); });
    ScriptedSidecar sidecar;
    sidecar.show(parsed(R"({"camera_lane": "mid", "heroes": [], "minions": []})"));
    auto tarnivel = ChildProcess::start(tarnivel_in(home.path(), program, player, sidecar.program())).value();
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
