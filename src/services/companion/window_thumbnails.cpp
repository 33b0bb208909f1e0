/*
 * Takes a small picture of one listed window and keeps the record's catalog in step with how that
 * went. capture_window_thumbnail copies the window out of the catalog, and a Thumbnail then notes
 * it as pending, takes the picture and notes it as ready, failed or unavailable. The window can
 * close or be replaced meanwhile, so process and instance are compared again around the slow
 * steps, and a mismatch ends in the "changed" answer. The state is noted before the answer is
 * built, so that the snapshot in the answer already shows it.
 */
#include "services/companion/window_thumbnails.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

constexpr int icon_size = 32;

// The window that is listed, which a newer list may have replaced by another of the same handle.
class Thumbnail {
public:
    // Holds a copy of the window but references to store and camera, which have to outlive it.
    Thumbnail(RuntimeStore& store, const ScreenCamera& camera, CatalogWindow window)
        : store_(store), camera_(camera), window_(std::move(window)) {}

    Json capture(const ThumbnailRequest& request) const {
        // A page may ask with an instance from an older list. An empty one matches whatever is
        // listed now.
        const bool is_meant = request.instance_id.empty() || request.instance_id == window_.instance_id;
        if (!is_meant || !is_there() || !note(ThumbnailState::pending)) return changed();
        // Holds the quality within 1 to 95: 0 becomes 1, 100 becomes 95, and the default of 60
        // stays.
        const auto picture = take(std::clamp(request.jpeg_quality, 1, 95));
        // Asked before the result is looked at, so a window that closed meanwhile is reported as
        // changed and not as a failed capture.
        if (!is_there()) return changed();
        return picture ? shown(*picture) : failed(picture.error().cause());
    }

    Json answer(bool success) const {
        return Json::object({{"schemaVersion", "tarnivel_companion_window_thumbnail_capture_v1"},
                             {"success", success},
                             {"windowId", window_.window_id},
                             {"nativeHandle", window_.native_handle}});
    }
    Json refusal(std::string_view why) const {
        Json refused = answer(false);
        refused.set("error", why);
        refused.set("runtimeSnapshot", store_.to_json());
        return refused;
    }
    // False when the catalog no longer lists this very instance; the record then stays as it is.
    // Comparing and noting happen in one change, so no newer list can come between them.
    bool note(ThumbnailState state, std::string_view reference = {}) const {
        return store_.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
            const CatalogWindow* const listed = record.catalog.find(window_.window_id);
            if (!listed || listed->instance_id != window_.instance_id) return false;
            record.catalog.note_thumbnail(window_.window_id, state, reference, now_ms);
            return true;
        });
    }

private:
    // A handle can be given to another window after the first one has closed, so the process
    // behind it must still be the one listed. Process 0 never matches.
    bool is_there() const {
        return window_.process_id != 0 && camera_.process_of(window_.native_handle) == window_.process_id;
    }

    // Quiet, a locked desktop and the like hold for these, too, also when they come while a picture is taken.
    Result<JpegPicture> take(int quality) const {
        TRY(allowed());
        JpegPicture picture = TRY(camera_.take({ScreenTarget::Kind::window, window_.native_handle, window_.process_id},
                                               {}, quality, store_.clock()));
        TRY(allowed());
        return picture;
    }
    // The reason of the rails becomes the error of the capture, and from there the error in the
    // answer.
    Result<> allowed() const {
        return store_.read([](const RuntimeRecord& record) -> Result<> {
            if (record.rails.is_blocked()) return fail(std::string(record.rails.reason()));
            return {};
        });
    }

    Json changed() const {
        Json refused = refusal("window_thumbnail_target_changed");
        refused.set("instanceId", window_.instance_id);
        return refused;
    }

    Json shown(const JpegPicture& picture) const {
        const std::string digest = sha256_hex(*picture.jpeg);
        std::string name = window_.window_id;
        // These characters would split the name into more parts of the reference: "a:b/c" becomes
        // "a_b_c".
        for (char& c : name)
            if (c == '/' || c == ':' || c == '\\') c = '_';
        // Time and the first 12 of the digest's 64 digits set one picture of a window apart from
        // the next. The whole digest goes into the answer.
        const std::string reference = fmt::format("memory://window-thumbnail/{}/{}/{}", name, picture.taken_at_ms,
                                                  std::string_view(digest).substr(0, 12));
        // When the window was replaced since the last look, the finished picture is dropped, or it
        // would be shown for the wrong window.
        if (!note(ThumbnailState::ready, reference)) return changed();
        Json taken = answer(true);
        taken.set("instanceId", window_.instance_id);
        taken.set("thumbnail", Json::object({{"mimeType", "image/jpeg"},
                                             {"width", picture.width},
                                             {"height", picture.height},
                                             {"byteLen", picture.jpeg->size()},
                                             {"dataRef", reference},
                                             {"sha256", digest},
                                             {"imageBase64", to_base64(*picture.jpeg)}}));
        taken.set("capturedAtMs", picture.taken_at_ms);
        taken.set("runtimeSnapshot", store_.to_json());
        return taken;
    }

    Json failed(std::string_view error) const {
        // These four say that the window can't be captured as it is now. Other errors, a refusal
        // by the rails among them, count as failed.
        const bool is_unavailable =
            one_of(error, {"invalid_hwnd", "window_minimized", "window_not_found", "capture_window_failed"});
        const auto icon = camera_.icon_of(window_.native_handle, icon_size);
        if (!note(is_unavailable ? ThumbnailState::unavailable : ThumbnailState::failed)) return changed();
        Json refused = refusal(error);
        refused.set("instanceId", window_.instance_id);
        // Without an icon this is empty and applicationIconError says why. With one, that error is
        // an empty text.
        refused.set("applicationIcon", icon ? Json::object({{"mimeType", "image/png"},
                                                            {"width", icon_size},
                                                            {"height", icon_size},
                                                            {"byteLen", icon->size()},
                                                            {"imageBase64", to_base64(*icon)}})
                                            : Json());
        refused.set("applicationIconError", icon ? "" : icon.error().text());
        return refused;
    }

    RuntimeStore& store_;
    const ScreenCamera& camera_;
    const CatalogWindow window_;
};

std::optional<CatalogWindow> wanted_window(const RuntimeStore& store, const ThumbnailRequest& request) {
    // With neither name nor handle the loop below would take the first window of the list. With
    // both, one window must match both.
    if (request.window_id.empty() && request.native_handle.empty()) return {};
    return store.read([&](const RuntimeRecord& record) -> std::optional<CatalogWindow> {
        for (const CatalogWindow& window : record.catalog.windows())
            if ((request.window_id.empty() || window.answers_to(request.window_id)) &&
                (request.native_handle.empty() || window.native_handle == request.native_handle))
                return window;
        return {};
    });
}

}

Json capture_window_thumbnail(RuntimeStore& store, const ScreenCamera& camera, const ThumbnailRequest& request) {
    const auto window = wanted_window(store, request);
    const Thumbnail thumbnail(store, camera,
                              window.value_or(CatalogWindow{.window_id = std::string(request.window_id),
                                                            .native_handle = std::string(request.native_handle)}));
    if (window && !window->native_handle.empty()) return thumbnail.capture(request);
    thumbnail.note(ThumbnailState::unavailable);  // one of our own surfaces
    return thumbnail.refusal("window_thumbnail_target_missing");
}

}
