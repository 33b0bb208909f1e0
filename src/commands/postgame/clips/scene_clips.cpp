/*
 * Brings the stored scenes of a match up to date with its stored clips. refresh_scene_clips does
 * it in one transaction and reports failure; forget_cleaned_clips calls it and merely logs a
 * failure, so cleaning up goes on.
 */
#include "commands/postgame/clips/scene_clips.hpp"
#include "base/core/log.hpp"
#include "commands/postgame/scenes/clip_evidence.hpp"
#include "services/match_store/replay_clips.hpp"

namespace tarnivel::commands {

Result<> refresh_scene_clips(std::string_view account_key, std::int64_t game_id) {
    constexpr std::string_view consumer = "scene_manifest", unavailable = "replay_scene_manifest_unavailable";
    auto database = match_store::open_match_data_hub();
    if (!database) return fail(std::string(unavailable));
    // Both are read and written at once: a review may store new scenes at any moment, and the player keep a clip.
    const auto refreshed = database->transaction([&]() -> Result<> {
        auto scenes = TRY(match_store::select_derived_product(*database, account_key, game_id, consumer));
        if (!scenes) return fail(std::string(unavailable));
        const auto clips = TRY(
            match_store::select_derived_product(*database, account_key, game_id, match_store::clip_manifest_consumer));
        // Without a stored clip manifest there is nothing to bring in: the scenes stay as they
        // are, and that is a success.
        if (!clips) return {};
        collect_clip_evidence(*scenes, *clips);
        return match_store::replace_derived_product(
            *database, account_key, game_id,
            match_store::product_of_itself(consumer, "postgame_scene_manifest_v1", *scenes));
    });
    // Whatever went wrong inside, the caller gets the one error; the cause isn't passed on.
    return refreshed ? Result<>() : fail(std::string(unavailable));
}

void forget_cleaned_clips(std::string_view account_key, std::int64_t game_id) {
    if (const auto refreshed = refresh_scene_clips(account_key, game_id); !refreshed)
        log::debug({"tarnivel_app_lib::commands::replay_capture"}, "no scenes to take cleaned clips out of",
                   {{"game_id", game_id}, {"error", refreshed.error().text()}});
}

}
