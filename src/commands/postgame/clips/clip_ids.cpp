/*
 * Turns what a page sends into checked ids, and those ids into folders. read_clip_id builds on
 * read_scene_id, so a clip id carries a match and a scene that passed the same checks. A scene id
 * may hold almost any printable text and goes through scene_folder_name to become a folder, while
 * a clip id is held to characters that clip_folder can use unchanged.
 */
#include "commands/postgame/clips/clip_ids.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::commands {

namespace {

bool is_control(char32_t c) { return c < 32 || (c >= 127 && c < 160); }

bool is_plain(unsigned char c) { return is_ascii_letter(c) || is_ascii_digit(c) || c == '_'; }

}

Result<SceneId> read_scene_id(const Json& payload) {
    constexpr std::size_t longest = 256;
    const std::int64_t game_id = lenient_i64(first_present_key(payload, {"gameId", "game_id"}));
    if (game_id < 1) return fail("invalid_game_id");
    const std::string_view scene = json_trimmed_string(first_present_key(payload, {"sceneId", "scene_id"}));
    if (scene.empty() || scene.size() > longest || std::ranges::any_of(characters(scene), is_control))
        return fail("invalid_scene_id");
    return SceneId{game_id, std::string(scene)};
}

Result<ClipId> read_clip_id(const Json& payload) {
    constexpr std::size_t longest = 128;
    SceneId scene = TRY(read_scene_id(payload));
    const std::string_view clip = json_trimmed_string(first_present_key(payload, {"clipId", "clip_id"}));
    if (!clip.starts_with("clip_") || clip.size() > longest || !std::ranges::all_of(clip, is_plain))
        return fail("invalid_replay_clip");
    return ClipId{std::move(scene), std::string(clip)};
}

// The digest is taken from the untouched id, so "a/b" and "a?b", which both read a_b here, still
// get folders of their own, even when the readable part is cut at 72.
std::string scene_folder_name(std::string_view scene_id) {
    constexpr std::size_t longest = 72, digest_length = 10;
    std::string name;
    for (const char32_t c : characters(scene_id))
        name += is_ascii_letter(c) || is_ascii_digit(c) || one_of(from_characters({&c, 1}), {"-", "_", "."})
                    ? static_cast<char>(c)
                    : '_';
    name.erase(0, std::min(name.find_first_not_of('.'), name.size()));
    // For an empty name npos + 1 wraps to 0, which is a valid place to erase from.
    name.erase(name.find_last_not_of('.') + 1);
    if (name.empty()) name = "scene";
    return fmt::format("{}_{}", name.substr(0, longest), sha1_hex(scene_id).substr(0, digest_length));
}

std::filesystem::path clip_folder(const std::filesystem::path& clips, std::string_view account_hash, const ClipId& id) {
    return clips / account_hash / std::to_string(id.game_id) / scene_folder_name(id.scene) / id.clip;
}

}
