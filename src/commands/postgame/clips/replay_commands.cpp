/*
 * Registers the commands that deal with replays of finished matches. Those about one match go
 * through for_own_match, which finds the replay and checks whose match it is before the body runs.
 * The two about the game's replay setting need no match and share one ReplaySetting.
 */
#include "commands/postgame/clips/replay_commands.hpp"
#include "commands/postgame/clips/replay_setting.hpp"
#include "services/lcu/replays.hpp"

namespace tarnivel::commands {

namespace {

// For a match of the player who is signed in to the client
template <class Body>
CommandBody for_own_match(Body body) {
    // A failure in either step ends the call, so a body runs with a replay that was found and a
    // match that was verified. gameId has to be an integer by the time it gets here.
    return [body](CommandCall& call) -> Result<Json> {
        auto& link = call.application.managed().get<lcu::ClientLink>();
        const lcu::ReplayOf replay = TRY(lcu::find_replay(link, *call["gameId"].as_i64()));
        const lcu::OwnMatch own = TRY(lcu::verify_replay_match_owned(call.scope, replay));
        return body(call.scope, replay, own.match);
    };
}

Result<Json> watch(const Scope& scope, const lcu::ReplayOf& replay) {
    TRY(lcu::watch_replay(scope, replay));
    return Json::object({{"schemaVersion", "tarnivel_replay_action_v1"},
                         {"gameId", replay.game_id},
                         {"success", true},
                         {"action", "watch"}});
}

}

void add_replay_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    using lcu::ReplayOf;
    registry.add("replay_get_state", for_own_match([](const Scope& scope, const ReplayOf& replay, const Json&) {
                     return lcu::load_replay_state(scope, replay);
                 }));
    registry.add("replay_download", for_own_match(lcu::download_replay));
    registry.add("replay_watch", for_own_match([](const Scope& scope, const ReplayOf& replay, const Json&) {
                     return watch(scope, replay);
                 }));

    // Both handlers hold the same object: when one writes the setting and notes that a restart is
    // needed, the other reports it. It lives as long as a handler does.
    const auto setting = std::make_shared<ReplaySetting>(context);
    registry.add("replay_api_get_capabilities",
                 [setting](CommandCall& call) -> Result<Json> { return setting->capabilities(call.scope); });
    registry.add("replay_api_enable",
                 [setting](CommandCall& call) { return setting->enable(call.scope, call["payload"]); });
}

}
