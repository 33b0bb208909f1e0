/*
 * Decides whether a picture of the minimap may join a capture that is already open, and stores it
 * there. store_picture asks the meta in memory first and looks through the folders of the player's
 * captures last. The picture is written before the meta that lists it, and is removed again if a
 * later step fails. The meta in memory changes only after the stored one.
 */
#include <filesystem>
#include <limits>
#include "base/core/async.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/telemetry/calibration/capture_recorder.hpp"
#include "services/telemetry/calibration/capture_retention.hpp"
#include "services/telemetry/calibration/minimap_png.hpp"

// How pictures of the minimap come into a capture. They show more than any line of text, so that few are kept.
namespace tarnivel::telemetry {

namespace {

// Both count pictures only: 2 MiB in one capture, 6 MiB in all captures under one root.
constexpr std::uint64_t most_bytes_of_capture = 2 << 20, most_bytes_of_all = 6 << 20;
constexpr std::uint64_t longest_way_ms = 5000, least_pause_ms = 45'000;

// Of the files themselves; nothing where one is no such picture
std::optional<std::uint64_t> picture_bytes(const fs::path& folder) {
    std::uint64_t bytes = 0;
    for (std::size_t place = 0; place < most_minimap_pictures; ++place) {
        const auto file = capture_file(folder, minimap_picture_name(place));
        if (!file && file.error().cause() == "not_found") continue;
        std::error_code error;
        // A file that is there but was refused gets the largest size there is, so that the next
        // line turns it down like one that is too big. Only a missing file counts as nothing.
        const std::uint64_t size = file ? fs::file_size(*file, error) : std::numeric_limits<std::uint64_t>::max();
        if (error || size > most_minimap_bytes) return {};
        bytes += size;
    }
    return bytes;
}

// What can't be looked through has no room.
bool has_room_for_picture(const CapturePlace& own, std::uint64_t size) {
    std::error_code error;
    // The new picture and its own capture are counted from the start, as that capture may not have
    // any picture yet. This is why the loop adds to `captures` only for others.
    std::uint64_t all = size;
    std::size_t captures = 1;
    for (fs::directory_iterator entry(own.root, error), end; !error && entry != end; entry.increment(error)) {
        const CapturePlace place{own.root, own.user, entry->path().filename().string()};
        if (!is_capture_id(place.game_id)) continue;
        const auto bytes = check_capture_folder(place) ? picture_bytes(place.folder()) : std::nullopt;
        const bool is_own = place == own;
        // With 1.5 MiB already there, a new picture of 0.6 MiB is refused in its own capture,
        // while another capture is held to the limit without it.
        if (!bytes || *bytes + (is_own ? size : 0) > most_bytes_of_capture) return false;
        if (*bytes > 0 && !load_capture(place)) return false;
        if (*bytes > 0 && !is_own) ++captures;
        all += *bytes;
    }
    // An error also ends the loop, and sums over half a folder must not pass for the whole.
    return !error && captures <= most_captures && all <= most_bytes_of_all;
}

// A picture without a time of acceptance counts as accepted at 0, and so as long past. The pause
// runs from one acceptance to the next, not between the times of storing: after one at 100,000 ms
// the next may come from 145,000 ms on.
bool comes_in_time(const CaptureMeta& meta, const Json& told, std::uint64_t now_ms) {
    const std::uint64_t accepted_ms = told["acceptedAtUnixMs"].as_u64().value_or(0);
    if (ms_since(accepted_ms, now_ms) > longest_way_ms) return false;
    if (meta.minimap_snapshots.empty()) return true;
    const auto last_ms = meta.minimap_snapshots.back()["acceptedAtUnixMs"].as_u64();
    return !last_ms || ms_since(*last_ms, accepted_ms) >= least_pause_ms;
}

}

Result<bool> CaptureRecorder::store_picture(const CapturePlace& place, MinimapSnapshot picture, std::uint64_t now_ms,
                                            const std::function<bool()>& is_current) {
    OpenCapture* const capture = find(place);
    if (!capture) return false;
    CaptureMeta& meta = capture->meta;
    const std::size_t number = meta.minimap_snapshots.size();
    Json& told = picture.metadata;
    const bool is_first = number == 0;
    // The first picture is made the baseline below whatever it says, and a later one that claims
    // to be it is refused. The walk through the folders comes last, since it is the costly part.
    if (meta.collection_policy != policy::with_pictures || number >= most_minimap_pictures ||
        (!is_first && std::as_const(told)["reason"].as_text() == "baseline") || !comes_in_time(meta, told, now_ms) ||
        !is_current() || !has_room_for_picture(place, picture.png.size()))
        return false;

    const std::string name = minimap_picture_name(number);
    told.set("entry", name);
    if (is_first) told.set("reason", "baseline");
    for (const char* key : {"contextId", "sourceInstanceId"})
        told.set(key, sidecar::capture_pseudonym(meta.players.redaction, text_of(std::as_const(told)[key])));

    const fs::path file = place.folder() / name;
    TRY(create_file(file, picture.png,
                    {.only_owner = true, .make_folders = false, .temporary_name = std::string(capture_temporary)}));
    // From here on every way out removes the file, until the meta that lists it has been stored.
    AtExit take_back([&file] {
        std::error_code none;
        fs::remove(file, none);
    });
    // Asked a second time because things may have changed while the file was being written.
    if (!is_current()) return false;

    CaptureMeta with_picture = meta;
    with_picture.bytes += picture.png.size();
    // `told` has to be read before it is moved into the list below.
    with_picture.updated_at_ms =
        std::max(meta.updated_at_ms, std::as_const(told)["acceptedAtUnixMs"].as_u64().value_or(0));
    with_picture.minimap_snapshots.push_back(std::move(told));
    TRY(store_capture(place, with_picture));
    take_back.disarm();
    meta = std::move(with_picture);
    return true;
}

}
