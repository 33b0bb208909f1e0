#include "base/core/text.hpp"
#include "services/companion/screen_rails.hpp"
#include "services/companion/screen_store.hpp"

// Pictures that are taken from time to time. Nobody holds the record while the screen is looked at, so what was asked
// for may not be wanted any more when it comes.
namespace tarnivel::companion {

namespace {

constexpr SecondWindowCapture::Region everything{};

std::string explained(std::string_view reason, const std::string& error) {
    return trim(reason).empty() ? error : fmt::format("{}:{}", trim(reason), error);
}

struct MainScreenRequest {
    Result<ScreenTarget> target;
    std::string source_id;
    ScreenSourceType source_type;
    int jpeg_quality;
};

std::optional<MainScreenRequest> due_request(const RuntimeStore& store) {
    return store.read([&](const RuntimeRecord& record) -> std::optional<MainScreenRequest> {
        const MainScreenStream& stream = record.main_screen;
        if (record.rails.is_blocked() || !stream.is_sample_due(store.now_ms())) return {};
        return MainScreenRequest{main_screen_target(record), stream.source().id, stream.source().type,
                                 stream.jpeg_quality()};
    });
}

void apply_sample(RuntimeRecord& record, const MainScreenRequest& request, Result<JpegPicture> picture,
                  std::string_view reason, std::uint64_t now_ms) {
    MainScreenStream& stream = record.main_screen;
    // Both have been noted when it happened.
    if (record.rails.is_blocked() || !stream.is_sampling()) return;
    if (!picture) {
        const std::string& error = picture.error().cause();
        if (error == "native_display_source_missing") stream.end_source("screen:0:0", {error, now_ms});
        stream.lose_sample(main_screen_loss(error), request.target ? explained(reason, error) : error, now_ms);
        return;
    }
    const bool is_current = stream.source().id == request.source_id && stream.source().type == request.source_type &&
                            main_screen_target(record) == request.target;
    if (!is_current) {
        static_cast<void>(stream.take_sample());
        return stream.lose_sample(ScreenLoss::capture_failed, "stale_capture_source_changed", now_ms);
    }
    stream.accept_sample(*std::move(picture), request.target->is_window() ? request.target->name : "", now_ms);
}

// Why a picture of the second window doesn't count any more; empty when it does
std::string_view why_stale(const SecondWindowCapture& capture, std::uint64_t generation) {
    if (capture.generation() != generation) return "capture_generation_changed";
    if (capture.awaits_choice()) return "target_reselection_required";
    return capture.is_running() ? "" : "capture_owner_stopped";
}

}

void store_main_screen_visual_sample_tick(RuntimeStore& store, const ScreenCamera& camera, std::string_view reason) {
    const auto request = due_request(store);
    if (!request) return;
    auto picture = request->target ? camera.take(*request->target, everything, request->jpeg_quality, store.clock())
                                   : std::unexpected(request->target.error());
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        apply_sample(record, *request, std::move(picture), reason, now_ms);
    });
}

void store_second_window_capture_tick(RuntimeStore& store, const ScreenCamera& camera, std::string_view reason) {
    struct Request {
        ScreenTarget target;
        SecondWindowCapture::Region region;
        int jpeg_quality;
        std::uint64_t generation;
    };
    std::optional<Request> request;
    store.change_unless(
        [&](const RuntimeRecord& record) {
            return record.rails.is_blocked() || !record.second_window.is_due(store.now_ms());
        },
        [&](RuntimeRecord& record, std::uint64_t now_ms) {
            SecondWindowCapture& capture = record.second_window;
            capture.begin(now_ms);
            request = Request{{ScreenTarget::Kind::window, capture.native_handle(), capture.process_id()},
                              capture.region(),
                              capture.jpeg_quality(),
                              capture.generation()};
        });
    if (!request) return;
    auto picture = camera.take(request->target, request->region, request->jpeg_quality, store.clock());
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        SecondWindowCapture& capture = record.second_window;
        const std::string_view stale = why_stale(capture, request->generation);
        if (!stale.empty()) return capture.note_stale(stale, now_ms);
        if (picture) return capture.accept(*std::move(picture), now_ms);
        const std::string& error = picture.error().cause();
        capture.lose(second_window_loss(error), explained(reason, error), now_ms);
    });
}

}
