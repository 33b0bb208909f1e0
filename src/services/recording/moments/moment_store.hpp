#pragma once
#include <filesystem>
#include <mutex>
#include <optional>
#include <span>
#include <string_view>
#include <vector>
#include "services/recording/moments/moment_record.hpp"

// The moments that a user keeps: small files in a folder of his own below each folder of recordings. What can't be read
// there is left out.
namespace tarnivel::recording {

inline constexpr std::size_t most_stored_moments = 12;  // then no new ones are made until the user deletes some

// Held by whoever changes stored moments. It comes before the lock of the recorder's state.
std::mutex& moments_lock();

struct StoredMoment {
    std::filesystem::path folder;
    Moment moment;
};

enum class MissingFolder { none, create };
std::optional<std::filesystem::path> moments_directory(const std::filesystem::path& root, std::string_view owner,
                                                       MissingFolder missing = MissingFolder::none);

std::vector<StoredMoment> list_stored_moments(std::span<const std::filesystem::path> roots,
                                              std::string_view owner);                               // the newest first
const StoredMoment* find_stored_moment(std::span<const StoredMoment> moments, const Json& request);  // by its "id"

std::filesystem::path moment_clip_path(const std::filesystem::path& folder, const Moment& moment);
bool has_moment_clip(const StoredMoment& stored);  // one of its own, which is really there

// The video of the whole match, as long as clean-up has left it
std::optional<std::filesystem::path> locate_moment_playback(const StoredMoment& stored, std::string_view owner);

// As pages show it. Its "url" is null when there is nothing left to play.
Json moment_item(const StoredMoment& stored, std::string_view owner);

// What a page needs to make the clip: pictures and sounds of the reminder, at their places in the clip
std::filesystem::path moment_tracks_pack_path(const std::filesystem::path& folder, const Moment& moment);
bool waits_for_clip(const StoredMoment& stored);  // and its pack is there and can be read
bool write_moment_tracks_pack(const std::filesystem::path& folder, const Moment& moment, const Json& pack);  // once
void remove_moment_tracks_pack(const std::filesystem::path& folder, const Moment& moment);

Result<> save_moment(const StoredMoment& stored);    // a new one, or in the place of the old
Result<> remove_moment(const StoredMoment& stored);  // with its clip and its pack

// Clean-up deletes videos, and a moment that has neither clip nor video shows nothing any more: it only takes the place
// of others. Holds moments_lock() itself.
void remove_dead_moments(std::span<const std::filesystem::path> roots, std::string_view owner);

bool is_recorder_session_name(std::string_view name);

}
