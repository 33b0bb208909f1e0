/*
 * Gathers and checks what filming a clip needs, and leaves with the first failure. prepare_clip
 * reads the ids, finds the replay, makes sure that the match belongs to the current account and
 * that no game is being played, and then takes the scene from the stored manifest. The scene gives
 * the window and its markers; the clip id is made last, once nothing can fail any more.
 */
#include "commands/postgame/clips/clip_request.hpp"
#include <algorithm>
#include <atomic>
#include "base/core/hashing.hpp"
#include "base/game/match_fields.hpp"
#include "commands/postgame/clips/replay_setting.hpp"
#include "commands/postgame/clips/replay_vision.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/web_view/application.hpp"
#include "services/live_client/replay_api.hpp"
#include "services/match_store/replay_clips.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::commands {

namespace {

// A manifest that can't be read and one that isn't there fail alike; only a scene absent from a
// readable manifest is "not found".
Result<Json> find_scene(const PlayersMatch& own, const SceneId& id) {
    const auto manifest = match_store::read_derived_product(own.account, id.game_id, "scene_manifest");
    if (!manifest || !*manifest) return fail("replay_scene_manifest_unavailable");
    const auto scenes = (**manifest)["scenes"].items();
    const auto scene = std::ranges::find(scenes, id.scene, scene_id);
    if (scene == scenes.end()) return fail("replay_scene_not_found");
    return *scene;
}

// A game that is open, or one that will answer once it is.
Result<> check_game(const Scope& scope, const lcu::ReplayOf& replay) {
    const auto game = TRY(live_client::ReplayApi::open(*replay.link.http, replay.link.settings));
    if (game.probe(scope).all() || ReplaySetting::is_enabled(replay.connection)) return {};
    return fail("replay_api_disabled");
}

// The counter tells apart ids made in the same millisecond, such as clip_1700000000000_0 and
// clip_1700000000000_1. It starts at 0 with each run, where the time makes the difference. The
// form must keep to what read_clip_id accepts.
std::string new_clip_id(const Clock& clock) {
    static std::atomic<std::int64_t> next = 0;
    return fmt::format("clip_{}_{}", clock.unix_ms(), next++);
}

}

std::string ClipRequest::account_hash() const { return sha1_hex(account); }

Result<PlayersMatch> find_players_match(const Scope& scope, const lcu::ReplayOf& replay) {
    lcu::OwnMatch own = TRY(lcu::verify_replay_match_owned(scope, replay));
    std::string account = settings::account_key_for_puuid(own.puuid);
    // Clips are stored under this key, so it must be the one that the program is using now.
    if (account != settings::current_account_key()) return fail("replay_account_binding_changed");
    return PlayersMatch{std::move(account), std::move(own.match)};
}

Result<ClipRequest> prepare_clip(const Scope& scope, const bridge::ServiceContext& context, const Json& payload) {
    SceneId id = TRY(read_scene_id(payload));
    const std::string_view view = json_trimmed_string(first_present_key(payload, {"viewMode", "view_mode"}));
    // A page may leave the view out; if it names one, it has to be the one that gets filmed.
    if (!view.empty() && view != current_observer) return fail("unsupported_replay_view_mode");
    lcu::ReplayOf replay = TRY(lcu::find_replay(context.application.managed().get<lcu::ClientLink>(), id.game_id));
    PlayersMatch own = TRY(find_players_match(scope, replay));
    const Json client = TRY(lcu::fetch_replay_configuration(scope, replay));
    if (client["isPlayingGame"].as_bool() == true) return fail("game_in_progress");
    const Json scene = TRY(find_scene(own, id));
    // The wished window is first fitted to the length of the match, and the markers are then
    // worked out for the fitted one.
    const ClipWindow window = normalize_clip_window(wished_window(scene), match_duration(own.match));
    TRY(check_game(scope, replay));
    const auto data = app_data_dir();
    if (!data) return fail("replay_clip_storage_unavailable");
    return ClipRequest{.replay = std::move(replay),
                       .account = std::move(own.account),
                       .id = {std::move(id), new_clip_id(scope.clock())},
                       .data_folder = *data,
                       .clips_folder = *data / match_store::replay_clips_folder,
                       .window = window,
                       .marker_times = marker_times(scene, window)};
}

}
