/*
 * Keeps each moment as a JSON record named after its id, in an owner's folder below a folder of
 * recordings, with its clip and tracks pack as files beside it. Listing reads the records back
 * through read_moment(), which drops whatever fails a check, and pairs each with its folder; the
 * other functions work out their paths from that pair. A moment can be played from its own clip
 * or, failing that, from the video of its session. Of the functions here remove_dead_moments()
 * alone takes moments_lock(); the others leave that to their callers.
 */
#include "services/recording/moments/moment_store.hpp"
#include <algorithm>
#include <tuple>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/files/recording_addresses.hpp"
#include "services/recording/files/safe_files.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

namespace {

// Counts directory entries, not moments: clips and packs in the same folder use it up too.
constexpr int most_examined = 512;
constexpr std::uintmax_t largest_record = 32'767, largest_tracks_pack = 18'874'367;
constexpr std::size_t longest_session_name = 139, id_digits = 32;
constexpr double shortest_clip = 1, longest_clip = 50;

fs::path record_path(const fs::path& folder, const Moment& moment) { return folder / (moment.id + ".json"); }

// The length must lie between 1 and 50, both included: 10 to 60 passes, 10 to 60.5 doesn't. A NaN
// in start or end fails the comparisons and so is refused as well.
bool is_sound(const Moment& moment) {
    const double length = moment.end - moment.start;
    return is_recorder_session_name(moment.session) && moment.game > 0 && moment.at != 0 && moment.start >= 0 &&
           length >= shortest_clip && length <= longest_clip;
}

std::optional<Moment> read_moment(const fs::path& folder, const fs::path& file) {
    if (file.extension() != ".json" || !file_within_directory(folder, file)) return {};
    const auto text = read_file(file, largest_record);
    const auto document = text ? parse_json(*text) : Result<Json>();
    auto moment = document ? Moment::read(*document) : std::nullopt;
    // The file must bear the name that its own id gives. A copy of a record under another name is
    // thus left out, and a moment can't be listed twice from one folder.
    if (!moment || !is_hex(moment->id, id_digits) || record_path(folder, *moment) != file || !is_sound(*moment))
        return {};
    return moment;
}

// Game, session and start time must all agree, and the account and user in the manifest must give
// the owner's digest. So a folder of the same name that holds another recording, or another
// player's, doesn't count.
bool is_manifest_of(const Json& manifest, const Moment& moment, std::string_view owner) {
    const auto account = manifest["accountKey"].as_text(), user = manifest["userScopeKey"].as_text();
    return manifest["lifecycleStatus"].as_text() == "finished" && manifest["gameId"].as_i64() == moment.game &&
           manifest["sessionId"].as_text() == moment.session && manifest["startedAtUnixMs"].as_u64() == moment.date &&
           account && user && moments_owner_digest(*account, *user) == owner;
}

}

// Made on first use and shared by page requests and the background job. It isn't recursive: a
// thread that holds it must not take it again.
std::mutex& moments_lock() {
    static std::mutex lock;
    return lock;
}

std::optional<fs::path> moments_directory(const fs::path& root, std::string_view owner, MissingFolder missing) {
    std::error_code error;
    if (is_link(root) || !fs::is_directory(root, error)) return {};
    fs::path folder = root / fmt::format("tn-moments-{}", owner);
    // symlink_status() looks at the entry itself, so even a link that leads nowhere counts as
    // existing and no folder is made in its place. The error of create_directory() needs no check
    // of its own, because the next test fails when there is no folder.
    if (missing == MissingFolder::create && !fs::exists(fs::symlink_status(folder, error)))
        fs::create_directory(folder, error);
    if (!directory_within_root(root, folder)) return {};
    return folder;
}

std::vector<StoredMoment> list_stored_moments(std::span<const fs::path> roots, std::string_view owner) {
    std::vector<StoredMoment> found;
    for (const fs::path& root : roots) {
        const auto folder = moments_directory(root, owner);
        if (!folder) continue;
        std::error_code error;
        int examined = 0;
        // An error ends the walk through this folder, but what was found before it is kept and the
        // next root is still read.
        for (fs::directory_iterator entry(*folder, error), end; !error && entry != end && examined < most_examined;
             entry.increment(error), ++examined)
            if (auto moment = read_moment(*folder, entry->path())) found.push_back({*folder, std::move(*moment)});
    }
    // Sorts by the start of the match, then by the place in it, both descending. Pairs of (2000,
    // 5), (1000, 99) and (2000, 9) come out as (2000, 9), (2000, 5), (1000, 99).
    std::ranges::stable_sort(found, std::greater{}, [](const StoredMoment& stored) {
        return std::pair(stored.moment.date, stored.moment.at);
    });
    return found;
}

// The pointer leads into the caller's own list, which must outlive it. A request without a text
// "id" matches nothing.
const StoredMoment* find_stored_moment(std::span<const StoredMoment> moments, const Json& request) {
    const auto found = std::ranges::find_if(
        moments, [&](const StoredMoment& stored) { return request["id"].as_text() == stored.moment.id; });
    return found == moments.end() ? nullptr : &*found;
}

// The name depends on `portable` and `tracks` as well as on the id, so a change to either makes
// the clip be looked for elsewhere. With `at` 754,000 a portable clip has "12m34s" in its name:
// 754,000 / 60,000 is 12, and 754 % 60 is 34.
fs::path moment_clip_path(const fs::path& folder, const Moment& moment) {
    if (moment.portable)
        return folder /
               fmt::format("Tarnivel-{:02}m{:02}s-{}.mp4", moment.at / 60'000, moment.at / 1000 % 60, moment.id);
    return folder / (moment.id + (moment.tracks ? ".webm" : ".mp4"));
}

bool has_moment_clip(const StoredMoment& stored) {
    return stored.moment.standalone &&
           file_within_directory(stored.folder, moment_clip_path(stored.folder, stored.moment));
}

std::optional<fs::path> locate_moment_playback(const StoredMoment& stored, std::string_view owner) {
    // The name becomes part of a path below. It is checked here too because the moments job passes
    // a moment that it has put together itself and that didn't come through read_moment().
    if (!is_recorder_session_name(stored.moment.session)) return {};
    const fs::path root = stored.folder.parent_path(), session = root / stored.moment.session;
    const fs::path manifest = session / session_files::manifest, scenes = session / session_files::scenes;
    // Goes from the outside in: the manifest is read after it is known to lie within the session,
    // and the scenes folder is looked at once the manifest fits. One that can't be read counts as
    // null and so isn't "finished".
    if (!directory_within_root(root, session) || !file_within_directory(session, manifest) ||
        !is_manifest_of(read_json(manifest).value_or(Json()), stored.moment, owner) ||
        !directory_within_root(session, scenes) || !file_within_directory(scenes, scenes / playback_file_name))
        return {};
    return scenes / playback_file_name;
}

Json moment_item(const StoredMoment& stored, std::string_view owner) {
    const Moment& moment = stored.moment;
    const bool saved = has_moment_clip(stored);
    const auto file =
        saved ? std::optional(moment_clip_path(stored.folder, moment)) : locate_moment_playback(stored, owner);
    const auto url = file ? overlay_url_for_recording_path(file->string()) : std::nullopt;
    // Times are those of the file that `url` leads to. A moment from 95 to 110 is shown as 0 to 15
    // once it has its own clip, but as 95 to 110 while the video of the match stands in for it.
    return Json::object({{"id", moment.id},
                         {"game", fmt::format("{}", moment.game)},
                         {"date", moment.date},
                         {"atMs", moment.at},
                         {"kind", moment.kind},
                         {"outcome", moment.outcome ? moment.outcome->to_json() : Json()},
                         {"shareable", saved && moment.tracks != 0 && !moment.share.is_null()},
                         {"format", moment.tracks == 0 || moment.portable ? "MP4" : "WebM"},
                         {"played", moment.played},
                         {"fromReview", moment.review},
                         {"saved", saved},
                         {"url", url},
                         {"tracks", saved ? moment.tracks : 0},
                         {"pending", moment.pending},
                         {"start", saved ? 0 : moment.start},
                         {"end", saved ? moment.end - moment.start : moment.end}});
}

fs::path moment_tracks_pack_path(const fs::path& folder, const Moment& moment) {
    return folder / (moment.id + ".tracks");
}

// The flag alone isn't enough: the pack must be there and within the size limit, or a page would
// be asked for a clip that it can't make.
bool waits_for_clip(const StoredMoment& stored) {
    const fs::path pack = moment_tracks_pack_path(stored.folder, stored.moment);
    std::error_code error;
    return stored.moment.pending && !stored.moment.standalone && file_within_directory(stored.folder, pack) &&
           fs::file_size(pack, error) <= largest_tracks_pack && !error;
}

bool write_moment_tracks_pack(const fs::path& folder, const Moment& moment, const Json& pack) {
    const fs::path file = moment_tracks_pack_path(folder, moment);
    std::error_code error;
    // Any entry of that name, even a dead link, makes this fail, so an existing pack isn't
    // overwritten.
    return !fs::exists(fs::symlink_status(file, error)) && write_recording_json(file, pack).has_value();
}

void remove_moment_tracks_pack(const fs::path& folder, const Moment& moment) {
    const fs::path file = moment_tracks_pack_path(folder, moment);
    std::error_code ignored;
    if (file_within_directory(folder, file)) fs::remove(file, ignored);
}

Result<> save_moment(const StoredMoment& stored) {
    return replace_file(record_path(stored.folder, stored.moment), stored.moment.document());
}

// The record goes last. If the clip can't be deleted, the moment is still listed and can be
// removed later; without its record the clip would stay behind with nothing to lead to it. A file
// that is already gone is no error for fs::remove(), and a pack that won't go doesn't stop the
// rest.
Result<> remove_moment(const StoredMoment& stored) {
    const auto remove = [](const fs::path& file) -> Result<> {
        std::error_code error;
        fs::remove(file, error);
        if (error) return fail(error.message());
        return {};
    };
    const fs::path clip = moment_clip_path(stored.folder, stored.moment);
    if (file_within_directory(stored.folder, clip)) TRY(remove(clip));
    remove_moment_tracks_pack(stored.folder, stored.moment);
    return remove(record_path(stored.folder, stored.moment));
}

// Must not be called with moments_lock() held. A moment still waiting for its clip isn't spared:
// without the video it goes, and its pack with it. One that can't be removed stays listed and is
// tried again at the next call.
void remove_dead_moments(std::span<const fs::path> roots, std::string_view owner) {
    const std::lock_guard alone(moments_lock());
    for (const StoredMoment& stored : list_stored_moments(roots, owner))
        if (!has_moment_clip(stored) && !locate_moment_playback(stored, owner))
            static_cast<void>(remove_moment(stored));
}

// Letters, digits and underscores leave no room for separators or dots, so a name that passes
// can't lead out of the folder it is joined to. The suffix counts towards the length.
bool is_recorder_session_name(std::string_view name) {
    return name.size() <= longest_session_name && name.ends_with(session_suffix) &&
           std::ranges::all_of(name,
                               [](unsigned char c) { return is_ascii_letter(c) || is_ascii_digit(c) || c == '_'; });
}

}
