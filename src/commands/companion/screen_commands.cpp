#include "commands/companion/screen_commands.hpp"
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "services/companion/second_window_worker.hpp"
#include "services/companion/window_thumbnails.hpp"

namespace tarnivel::commands {

namespace {

using companion::RuntimeStore;
using companion::ScreenCamera;
using companion::SecondWindowCapture;
using companion::SecondWindowWorker;

std::string trimmed(const CommandCall& call, std::string_view key) { return std::string(trim(call.text(key))); }
std::uint64_t number(const CommandCall& call, std::string_view key) { return call[key].as_u64().value_or(0); }

Json displays(const RuntimeStore& store) {
    const auto found = companion::list_displays();
    if (!found) return Json::object({{"success", false}, {"error", found.error().text()}, {"catalog", nullptr}});
    return Json::object({{"success", true}, {"catalog", companion::display_catalog_json(*found, store.now_ms())}});
}

Json thumbnail(RuntimeStore& store, const ScreenCamera& camera, const CommandCall& call) {
    return companion::capture_window_thumbnail(
        store, camera,
        {.window_id = trim(call.text("windowId")),
         .native_handle = trim(call.text("nativeHandle")),
         .instance_id = trim(call.text("instanceId")),
         .jpeg_quality = static_cast<int>(call["jpegQuality"].as_u64().value_or(60))});
}

// Adds what only has a reason: each of these is one change of the record.
void add_main_screen_changes(CommandRegistry& registry, RuntimeStore& store) {
    struct Change {
        std::string_view command, usual_reason;
        void (*apply)(RuntimeStore&, std::string_view reason);
    };
    constexpr Change changes[] = {
        {"companion_main_screen_request_start", "manual_main_screen_request_start",
         companion::store_main_screen_request_start},
        {"companion_main_screen_mark_streaming", "manual_main_screen_mark_streaming",
         companion::store_main_screen_mark_streaming},
        {"companion_main_screen_stop", "manual_main_screen_stop", companion::store_main_screen_stop},
        {"companion_main_screen_restart", "manual_main_screen_restart", companion::store_main_screen_restart},
        {"companion_main_screen_request_keyframe", "manual_main_screen_keyframe",
         companion::store_main_screen_request_keyframe},
        {"companion_main_screen_claim_next_action", "manual_main_screen_claim_action",
         companion::store_main_screen_claim_next_action},
        {"companion_main_screen_evaluate_offer_retry", "manual_main_screen_offer_retry_evaluate",
         companion::store_main_screen_evaluate_offer_retry},
        {"companion_main_screen_note_offer", "manual_main_screen_offer", companion::store_main_screen_note_offer},
        {"companion_main_screen_note_answer", "manual_main_screen_answer", companion::store_main_screen_note_answer},
        {"companion_main_screen_note_remote_candidate", "manual_main_screen_remote_candidate",
         companion::store_main_screen_note_remote_candidate},
        {"companion_window_catalog_refresh", "manual_window_catalog_refresh", companion::store_window_catalog_refresh},
    };
    for (const Change& change : changes)
        registry.add(change.command, [&store, change](CommandCall& call) {
            change.apply(store, companion::trim_or(call.text("reason"), change.usual_reason));
            return store.to_json();
        });
}

void configure_source(RuntimeStore& store, const ScreenCamera& camera, const CommandCall& call) {
    companion::store_main_screen_configure_source(
        store, camera,
        {.id = trimmed(call, "sourceId"),
         .type = companion::parse_main_screen_source_type(call.text("sourceType")),
         .title = trimmed(call, "sourceTitle")},
        {.height = number(call, "targetHeight"),
         .fps = number(call, "targetFps"),
         .bits_per_second = number(call, "maxBitrateBps")},
        companion::trim_or(call.text("reason"), "manual_main_screen_source_configure"));
}

Json drain_sample(RuntimeStore& store) {
    const auto sample = companion::take_pending_visual_sample(store);
    Json picture;
    if (sample) {
        picture = sample->to_json();
        picture.erase("imageDataRef");
        picture.set("imageBase64", to_base64(*sample->picture.jpeg));
    }
    return Json::object(
        {{"success", sample != nullptr}, {"sample", std::move(picture)}, {"snapshot", store.to_json()}});
}

// A side that is there but isn't a number counts as all of the window, not as missing.
std::optional<SecondWindowCapture::Region> region_of(const Json& roi) {
    if (!roi.is_object()) return {};
    const auto side = [&](Keys keys, double otherwise) {
        return static_cast<float>(first_present_key(roi, keys).as_f64().value_or(otherwise));
    };
    return SecondWindowCapture::Region{side({"x"}, 0), side({"y"}, 0), side({"width", "w"}, 1),
                                       side({"height", "h"}, 1)};
}

void configure_second_window(RuntimeStore& store, const ScreenCamera& camera, const CommandCall& call) {
    companion::store_second_window_configure(store, camera,
                                             {.window_id = trimmed(call, "windowId"),
                                              .native_handle = trimmed(call, "nativeHandle"),
                                              .title = trimmed(call, "targetTitle"),
                                              .region = region_of(call["roi"]),
                                              .prompt = std::string(call.text("prompt"))},
                                             {.capture_ms = number(call, "captureIntervalMs"),
                                              .flush_ms = number(call, "flushIntervalMs"),
                                              .most_images = number(call, "maxImagesPerBatch")});
}

Json worker_answer(const companion::SecondWindowWorkerState& worker, const RuntimeStore& store) {
    return Json::object({{"success", true}, {"worker", worker.to_json()}, {"snapshot", store.to_json()}});
}

void add_worker_commands(CommandRegistry& registry, RuntimeStore& store, SecondWindowWorker& worker) {
    registry.add("companion_second_window_native_worker_start", [&](CommandCall& call) {
        const auto [already_running, state] =
            worker.start(companion::trim_or(call.text("reason"), "manual_second_window_native_worker_start"));
        Json started = worker_answer(state, store);
        started.set("alreadyRunning", already_running);
        return started;
    });
    registry.add("companion_second_window_native_worker_stop", [&](CommandCall& call) {
        return worker_answer(
            worker.stop(call["stopCapture"].as_bool().value_or(false),
                        companion::trim_or(call.text("reason"), "manual_second_window_native_worker_stop")),
            store);
    });
    registry.add("companion_second_window_native_worker_get_state",
                 [&](CommandCall&) { return worker_answer(worker.state(), store); });
}

}

void add_screen_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    RuntimeStore& store = companion::companion_runtime_store(context.bridge);
    const auto& camera = context.application.managed().get<ScreenCamera>();
    // Answers with the record, as the change has left it.
    const auto add = [&](std::string_view name, auto change) {
        registry.add(name, [&store, change](CommandCall& call) {
            change(call);
            return store.to_json();
        });
    };
    add_main_screen_changes(registry, store);
    add_worker_commands(registry, store, context.application.managed().get<SecondWindowWorker>());

    registry.add("companion_display_catalog_refresh", [&store](CommandCall&) { return displays(store); });
    registry.add("companion_window_thumbnail_capture",
                 [&](CommandCall& call) { return thumbnail(store, camera, call); });
    add("companion_window_thumbnail_delta", [&store](const CommandCall& call) {
        companion::store_window_thumbnail_delta(store, trim(call.text("windowId")), call.text("state"),
                                                call.text("dataRef"));
    });

    add("companion_main_screen_configure_source",
        [&](const CommandCall& call) { configure_source(store, camera, call); });
    add("companion_main_screen_mark_source_ended", [&store](const CommandCall& call) {
        companion::store_main_screen_mark_source_ended(
            store, call.text("fallbackSourceId"),
            companion::trim_or(call.text("reason"), "manual_main_screen_source_ended"));
    });
    add("companion_main_screen_queue_action", [&store](const CommandCall& call) {
        companion::store_main_screen_queue_action(
            store, companion::parse_main_screen_action_kind(call.text("actionKind")),
            companion::trim_or(call.text("reason"), "manual_main_screen_queue_action"));
    });
    add("companion_main_screen_complete_action", [&store](const CommandCall& call) {
        companion::store_main_screen_complete_action(
            store, call.text("actionId"), call["success"].as_bool().value_or(true), call.text("error"),
            companion::trim_or(call.text("reason"), "manual_main_screen_complete_action"));
    });
    add("companion_main_screen_set_gates", [&store](const CommandCall& call) {
        companion::store_gates(store,
                               {.queue_suspended = call["queueSuspended"].as_bool(),
                                .muted = call["muteSuspended"].as_bool(),
                                .first_say_blocked = call["firstSayBlocked"].as_bool()},
                               companion::trim_or(call.text("reason"), "manual_main_screen_gate_patch"));
    });
    add("companion_main_screen_set_visual_sampling", [&store](const CommandCall& call) {
        companion::store_main_screen_set_visual_sampling(
            store, call["running"] == Json(true), {number(call, "sampleIntervalMs"), number(call, "jpegQuality")},
            companion::trim_or(call.text("reason"), "manual_main_screen_visual_sampling"));
    });
    add("companion_main_screen_visual_sample_tick", [&](const CommandCall& call) {
        companion::store_main_screen_visual_sample_tick(
            store, camera, companion::trim_or(call.text("reason"), "manual_main_screen_visual_sample_tick"));
    });
    registry.add("companion_main_screen_visual_sample_drain", [&store](CommandCall&) { return drain_sample(store); });

    add("companion_second_window_configure",
        [&](const CommandCall& call) { configure_second_window(store, camera, call); });
    add("companion_second_window_set_running", [&store](const CommandCall& call) {
        companion::store_second_window_running(
            store, call["running"] == Json(true),
            companion::trim_or(call.text("reason"), "manual_second_window_running_patch"));
    });
    add("companion_second_window_capture_tick", [&](const CommandCall& call) {
        companion::store_second_window_capture_tick(
            store, camera, companion::trim_or(call.text("reason"), "manual_second_window_capture_tick"));
    });
    registry.add("companion_second_window_drain_batch", [&store](CommandCall& call) {
        Json batch = companion::store_second_window_drain_batch(
            store, companion::trim_or(call.text("reason"), "manual_second_window_batch_drain"));
        return Json::object(
            {{"success", !batch.is_null()}, {"batch", std::move(batch)}, {"snapshot", store.to_json()}});
    });
}

}
