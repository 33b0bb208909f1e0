#include "services/companion/screen_store.hpp"
#include "base/core/text.hpp"
#include "services/companion/desktop_windows.hpp"
#include "services/companion/runtime_gates.hpp"
#include "services/companion/screen_rails.hpp"

namespace tarnivel::companion {

namespace {

constexpr VisualRails main_screen{.main_screen = true}, second_window{.second_window = true};

// Those that need to know whether the companion may look now
template <class F>
void change_by_gates(RuntimeStore& store, std::string_view reason, F apply) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        const Change change{reason, now_ms};
        recompute_rails(record, change);
        apply(record, change, record.rails.is_blocked());
    });
}

void defer_main_screen(RuntimeRecord& record, Change change) {
    const RailGates& gates = record.rails.gates();
    record.rails.resume_later(main_screen, change);
    record.main_screen.set_gates({gates.queue, gates.mute, gates.first_say}, change.now_ms);
    record.main_screen.defer_start(change);
}

// A page has the handle from the catalogue, where it may have stood for a while.
std::uint32_t owner_of(const RuntimeStore& store, const ScreenCamera& camera, std::string_view window,
                       std::string_view handle) {
    const std::uint32_t known = store.read([&](const RuntimeRecord& record) {
        const CatalogWindow* const listed = record.catalog.find(window);
        return listed && ascii_equal(listed->native_handle, handle) ? listed->process_id : 0;
    });
    return known != 0 ? known : camera.process_of(handle);
}

}

void store_window_catalog_refresh(RuntimeStore& store, std::string_view reason) {
    auto listed = list_catalog_windows(store.now_ms());
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.catalog.refresh(std::move(listed), *record.presence.catalog, {reason, now_ms});
    });
}

void store_window_thumbnail_delta(RuntimeStore& store, std::string_view window, std::string_view state,
                                  std::string_view reference) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.catalog.note_thumbnail(window, parse_thumbnail_state(state), reference, now_ms);
    });
}

void store_main_screen_configure_source(RuntimeStore& store, const ScreenCamera& camera, ScreenSource source,
                                        const MainScreenStream::Quality& quality, std::string_view reason) {
    if (const std::string handle = window_handle_in(source.id); !handle.empty())
        source.process_id = owner_of(store, camera, source.id, handle);
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.main_screen.configure(std::move(source), quality, {reason, now_ms});
        follow_foreground(record, {reason, now_ms});
    });
}

void store_main_screen_request_start(RuntimeStore& store, std::string_view reason) {
    change_by_gates(store, reason, [](RuntimeRecord& record, Change change, bool is_blocked) {
        if (is_blocked) return defer_main_screen(record, change);
        record.main_screen.request_start(change);
    });
}

void store_main_screen_mark_streaming(RuntimeStore& store, std::string_view reason) {
    change_by_gates(store, reason, [](RuntimeRecord& record, Change change, bool is_blocked) {
        is_blocked ? record.main_screen.defer_start(change) : record.main_screen.mark_streaming(change);
    });
}

void store_main_screen_stop(RuntimeStore& store, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.rails.forget_resuming(main_screen, {reason, now_ms});
        record.main_screen.stop({reason, now_ms});
    });
}

void store_main_screen_restart(RuntimeStore& store, std::string_view reason) {
    change_by_gates(store, reason, [](RuntimeRecord& record, Change change, bool is_blocked) {
        if (!is_blocked) return record.main_screen.restart(change);
        record.rails.resume_later(main_screen, change);
        record.main_screen.defer_restart(change);
    });
}

void store_main_screen_mark_source_ended(RuntimeStore& store, std::string_view fallback, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.main_screen.end_source(fallback, {reason, now_ms});
    });
}

void store_main_screen_request_keyframe(RuntimeStore& store, std::string_view reason) {
    change_by_gates(store, reason, [](RuntimeRecord& record, Change change, bool is_blocked) {
        if (!is_blocked) record.main_screen.request_keyframe(change);
    });
}

void store_main_screen_queue_action(RuntimeStore& store, ScreenAction::Kind kind, std::string_view reason) {
    using enum ScreenAction::Kind;
    change_by_gates(store, reason, [&](RuntimeRecord& record, Change change, bool is_blocked) {
        if (kind == stop) record.rails.forget_resuming(main_screen, change);
        if (!is_blocked || !needs_open_gates(kind)) return record.main_screen.queue_action(kind, change);
        if (kind != start && kind != reconnect && kind != restart)
            return record.main_screen.refuse_action(change.now_ms);
        defer_main_screen(record, change);
    });
}

void store_main_screen_claim_next_action(RuntimeStore& store, std::string_view reason) {
    change_by_gates(store, reason, [](RuntimeRecord& record, Change change, bool is_blocked) {
        if (is_blocked) record.main_screen.cancel_live_actions(change);
        record.main_screen.claim_action(change);
    });
}

void store_main_screen_complete_action(RuntimeStore& store, std::string_view id, bool succeeded, std::string_view error,
                                       std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.main_screen.complete_action(id, succeeded, error, {reason, now_ms});
    });
}

void store_main_screen_evaluate_offer_retry(RuntimeStore& store, std::string_view reason) {
    change_by_gates(store, reason, [](RuntimeRecord& record, Change change, bool is_blocked) {
        if (!is_blocked) record.main_screen.evaluate_offer_retry(change);
    });
}

void store_main_screen_note_offer(RuntimeStore& store, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) { record.main_screen.note_offer({reason, now_ms}); });
}

void store_main_screen_note_answer(RuntimeStore& store, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.main_screen.note_answer({reason, now_ms});
    });
}

void store_main_screen_note_remote_candidate(RuntimeStore& store, std::string_view reason) {
    store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.main_screen.note_candidate({reason, now_ms});
    });
}

void store_main_screen_set_visual_sampling(RuntimeStore& store, bool on, SamplingPace pace, std::string_view reason) {
    change_by_gates(store, reason, [&](RuntimeRecord& record, Change change, bool is_blocked) {
        record.main_screen.set_sampling_pace(pace.interval_ms, pace.jpeg_quality, change.now_ms);
        if (on && is_blocked) return defer_main_screen(record, change);
        record.main_screen.set_sampling(on, change);
    });
}

std::shared_ptr<const ScreenSample> take_pending_visual_sample(RuntimeStore& store) {
    return store.change([](RuntimeRecord& record, std::uint64_t) -> std::shared_ptr<const ScreenSample> {
        auto sample = record.main_screen.take_sample();
        const auto target = main_screen_target(record);
        // It shows what the user had in front then, and that may be something else by now.
        const bool is_current = sample && !record.rails.is_blocked() && target &&
                                ascii_equal(sample->native_handle, target->is_window() ? target->name : "");
        return is_current ? std::move(sample) : nullptr;
    });
}

void store_second_window_configure(RuntimeStore& store, const ScreenCamera& camera, SecondWindowCapture::Target target,
                                   const SecondWindowCapture::Pace& pace) {
    if (!target.native_handle.empty())
        target.process_id = owner_of(store, camera, target.window_id, target.native_handle);
    store.change(
        [&](RuntimeRecord& record, std::uint64_t now_ms) { record.second_window.configure(target, pace, now_ms); });
}

void run_second_window(RuntimeRecord& record, bool on, Change change) {
    if (!on) {
        record.rails.forget_resuming(second_window, change);
        record.second_window.set_running(false, change.now_ms);
    } else if (record.rails.is_blocked()) {
        record.rails.resume_later(second_window, change);
        record.second_window.suspend(loss_by_rails(record.rails), record.rails.reason(), change.now_ms);
    } else {
        record.second_window.set_running(true, change.now_ms);
    }
}

void store_second_window_running(RuntimeStore& store, bool on, std::string_view reason) {
    change_by_gates(store, reason, [&](RuntimeRecord& record, Change change, bool) {
        run_second_window(record, on, change);
        if (record.second_window.is_running())
            record.shell.patch_surface("screen_config_panel", {.visible = true}, change);
    });
}

Json store_second_window_drain_batch(RuntimeStore& store, std::string_view reason) {
    const auto batch = store.change(
        [&](RuntimeRecord& record, std::uint64_t now_ms) { return record.second_window.drain(reason, now_ms); });
    return batch ? batch->to_json() : Json();
}

bool screen_features_hold_menu_panel(const RuntimeStore& store) {
    return store.read([](const RuntimeRecord& record) {
        return record.second_window.is_running() || record.main_screen.is_streaming() ||
               record.shell.shows("screen_config_panel");
    });
}

}
