#pragma once
#include "services/companion/runtime_store.hpp"
#include "services/companion/screen_camera.hpp"

// How the companion looks at the user's screen. All of it stops while it may not, and what was wanted goes on later.
namespace tarnivel::companion {

// What it can look at
void store_window_catalog_refresh(RuntimeStore& store, std::string_view reason);
void store_window_thumbnail_delta(RuntimeStore& store, std::string_view window, std::string_view state,
                                  std::string_view reference);

// The main screen
void store_main_screen_configure_source(RuntimeStore& store, const ScreenCamera& camera, ScreenSource source,
                                        const MainScreenStream::Quality& quality, std::string_view reason);
void store_main_screen_request_start(RuntimeStore& store, std::string_view reason);
void store_main_screen_mark_streaming(RuntimeStore& store, std::string_view reason);
void store_main_screen_stop(RuntimeStore& store, std::string_view reason);
void store_main_screen_restart(RuntimeStore& store, std::string_view reason);
void store_main_screen_mark_source_ended(RuntimeStore& store, std::string_view fallback, std::string_view reason);
void store_main_screen_request_keyframe(RuntimeStore& store, std::string_view reason);
void store_main_screen_queue_action(RuntimeStore& store, ScreenAction::Kind kind, std::string_view reason);
void store_main_screen_claim_next_action(RuntimeStore& store, std::string_view reason);
void store_main_screen_complete_action(RuntimeStore& store, std::string_view id, bool succeeded, std::string_view error,
                                       std::string_view reason);
void store_main_screen_evaluate_offer_retry(RuntimeStore& store, std::string_view reason);
void store_main_screen_note_offer(RuntimeStore& store, std::string_view reason);
void store_main_screen_note_answer(RuntimeStore& store, std::string_view reason);
void store_main_screen_note_remote_candidate(RuntimeStore& store, std::string_view reason);

// Single pictures of it. The newest waits until somebody takes it, or may no longer see it.
struct SamplingPace {  // 0: as before
    std::uint64_t interval_ms = 0, jpeg_quality = 0;
};
void store_main_screen_set_visual_sampling(RuntimeStore& store, bool on, SamplingPace pace, std::string_view reason);
void store_main_screen_visual_sample_tick(RuntimeStore& store, const ScreenCamera& camera, std::string_view reason);
std::shared_ptr<const ScreenSample> take_pending_visual_sample(RuntimeStore& store);

// The second window
void store_second_window_configure(RuntimeStore& store, const ScreenCamera& camera, SecondWindowCapture::Target target,
                                   const SecondWindowCapture::Pace& pace);
void store_second_window_running(RuntimeStore& store, bool on, std::string_view reason);
void store_second_window_capture_tick(RuntimeStore& store, const ScreenCamera& camera, std::string_view reason);
Json store_second_window_drain_batch(RuntimeStore& store, std::string_view reason);  // null when there is none

// Under the record's lock: as a shortcut or a page wants it
void run_second_window(RuntimeRecord& record, bool on, Change change);

// Whether something is being looked at, or chosen for it. Then the menu that led there stays open.
bool screen_features_hold_menu_panel(const RuntimeStore& store);

}
