/*
 * Hands stored moments out to be rendered and takes the finished clips back. An action first has
 * to pass the checks of scope, consent and permission, then walks the stored moments to the first
 * one that is asked for and still waits. A finished video is decoded, written under a temporary
 * name, checked, renamed and only then entered in the stored moment. The pack of tracks goes last,
 * so a refused clip leaves it there for another try.
 */
#include "services/recording/moments/clips.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/moments/moment_store.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/session/recorder.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording::moments"};
// Measured in base64 characters, before anything is decoded. Four characters hold three bytes, so
// the bounds are about 1.5 KiB and 18 MiB of video.
constexpr std::size_t shortest_text = 2048, longest_text = 24 << 20;

bool has_sound(const Json& pack, bool speech) {
    // A sound whose "speech" isn't a boolean counts as neither speech nor other sound.
    return std::ranges::any_of(pack["audio"].items(),
                               [&](const Json& sound) { return sound["speech"].as_bool() == speech; });
}

// What the clip is said to show must have been there to be shown. 0 when it wasn't.
std::uint8_t shown_tracks(const Json& request, const Json& pack) {
    using namespace moment_tracks;
    const std::uint64_t tracks = request["tracks"].as_u64().value_or(0);
    // Bits other than these three are refused, and each bit that is set needs its material in the
    // pack. A request without tracks ends as 0 as well.
    const bool is_true = tracks <= (overlay | sound | speech) &&
                         (!(tracks & overlay) || !pack["frames"].items().empty()) &&
                         (!(tracks & sound) || has_sound(pack, false)) && (!(tracks & speech) || has_sound(pack, true));
    return is_true ? static_cast<std::uint8_t>(tracks) : 0;
}

bool is_webm(std::string_view file) {
    constexpr std::string_view kind = "webm";
    constexpr std::size_t last_offset = 124;
    // The four bytes begin any EBML file, Matroska too, so the word "webm" must also appear near
    // the start. It may begin at byte 124 at the latest.
    return file.starts_with("\x1A\x45\xDF\xA3") && file.substr(0, last_offset + kind.size()).contains(kind);
}

// Whether it is whole, as long as the moment, and has the sound that it should have
bool is_mp4_of(const fs::path& file, const Moment& moment) {
    constexpr double tolerance = 0.15, fewest_pictures_a_second = 20;
    const double length = moment.end - moment.start;
    const auto found = recorder::validate_playback_mp4(file);
    std::error_code error;
    // The valid length must be the whole file, so neither a cut file nor one with bytes left over
    // passes. A moment of 10 seconds needs a duration from 9.85 to 10.15 seconds and at least 200
    // pictures. Only a clip of nothing but the overlay may lack sound.
    return found && found->valid_length == fs::file_size(file, error) && !error &&
           std::abs(found->duration_seconds - length) <= tolerance &&
           found->video_sample_count >= fewest_pictures_a_second * length &&
           (moment.tracks == moment_tracks::overlay || found->has_audio_samples);
}

// A file that goes when this does, unless it has got its name by then
class NewFile {
public:
    explicit NewFile(fs::path path) : path_(std::move(path)) {}
    ~NewFile() {
        std::error_code ignored;
        if (!path_.empty()) fs::remove(path_, ignored);
    }
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    const fs::path& path() const { return path_; }
    bool rename(const fs::path& name) {
        std::error_code error;
        fs::rename(path_, name, error);
        // From here on the destructor removes the file under its new name, so a step that fails
        // after the rename leaves no clip behind.
        if (!error) path_ = name;
        return !error;
    }
    void keep() { path_.clear(); }

private:
    fs::path path_;
};

bool accept_rendered_moment_clip(const Recorder& recorder, std::string_view owner, const StoredMoment& stored,
                                 const Json& request, const Json& pack) {
    // Works on a copy, which already has to carry its new tracks when is_mp4_of decides whether
    // sound is needed. The stored moment changes only through save_moment.
    Moment moment = stored.moment;
    moment.tracks = shown_tracks(request, pack);
    moment.portable = request["format"].as_text() == "mp4";
    moment.standalone = true;
    moment.pending = false;
    const std::string_view text = text_of(request["video"]);
    if (moment.tracks == 0 || text.size() < shortest_text || text.size() > longest_text) return false;
    const auto video = from_base64(text);
    if (!video || (!moment.portable && !is_webm(*video))) return false;

    NewFile clip(stored.folder / (moment.id + ".new"));
    // The order matters: the file is checked before it gets its final name, and the moment is
    // saved only once the clip lies there. Permission is asked before and after the rename because
    // it may have gone in the meantime. Whichever step fails, the destructor of clip clears up.
    if (!replace_file(clip.path(), *video) || (moment.portable && !is_mp4_of(clip.path(), moment)) ||
        !moment_export_allowed(recorder, owner) || !clip.rename(moment_clip_path(stored.folder, moment)) ||
        !moment_export_allowed(recorder, owner) || !save_moment({stored.folder, moment}))
        return false;
    clip.keep();
    remove_moment_tracks_pack(stored.folder, moment);
    return true;
}

bool is_asked_for(const Moment& moment, std::string_view action, const Json& request) {
    if (action != "next") return request["id"].as_text() == moment.id;
    return std::ranges::none_of(request["skip"].items(), [&](const Json& id) { return id.as_text() == moment.id; });
}

}

Result<Json> run_moment_export_action(const Recorder& recorder, std::span<const fs::path> roots, std::string_view owner,
                                      std::string_view action, const Json& request) {
    // "next" needs no scope because its answer tells it. The other actions must send it back, so
    // that a clip made for one owner isn't taken for another.
    if (action != "next" && request["scope"].as_text() != owner) return fail("moments_scope");
    if (!moments_consent_since(recorder.context.settings, owner).enabled || !moment_export_allowed(recorder, owner))
        return Json();
    for (const StoredMoment& stored : list_stored_moments(roots, owner)) {
        if (!is_asked_for(stored.moment, action, request) || !waits_for_clip(stored)) continue;
        if (action == "current") return Json(true);
        const auto pack = read_json(moment_tracks_pack_path(stored.folder, stored.moment));
        Json item = moment_item(stored, owner);
        // A moment whose pack can't be read or that has no url is passed over. "next" goes on to
        // another one, and "finish" ends with null, not with an error.
        if (!pack || !item["url"].is_text()) continue;
        if (action == "finish") {
            if (!accept_rendered_moment_clip(recorder, owner, stored, request, *pack)) {
                log::warn(target, "clip of a moment refused", {{"moment", stored.moment.id}});
                return fail("moments_export");
            }
            return Json(true);
        }
        // Asked again because reading the pack takes time, in which the permission may have gone.
        if (!moment_export_allowed(recorder, owner)) return Json();
        return Json::object({{"scope", owner}, {"item", std::move(item)}, {"pack", *pack}});
    }
    return Json();
}

}
