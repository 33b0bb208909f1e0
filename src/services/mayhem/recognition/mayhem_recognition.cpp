/*
 * Runs the reading of offers as a loop of ticks. A tick first follows the match and the catalogue,
 * then needs the settings, the game phase, the live client gate and a usable window before it
 * takes a picture, has it read and publishes the outcome. A Pass keeps the session and platform
 * that the tick began with; they are compared again before publishing, so that a late reading
 * doesn't land in another match. Failures meet in note_failure, which decides whether the
 * recognizer is dropped.
 */
#include "services/mayhem/recognition/mayhem_recognition.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "base/game/match_queues.hpp"
#include "platform/capture/capture.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/mayhem/game_window_mode.hpp"
#include "services/mayhem/recognition/slot_diagnostics.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/visual_settings.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr"};
constexpr Duration quiet_beat = 500ms;
constexpr int least_size = 2;

double ms(Duration duration) { return std::chrono::duration<double, std::milli>(duration).count(); }

}

// The window is measured first, because the card regions and the part to capture are worked out
// from its client size. A failure to measure or capture goes back to the caller as it is.
Captured<OfferPicture> take_offer_picture(std::string_view window, std::size_t slots, bool own_picture) {
    const auto measured = parse_window_handle(window);
    if (!measured) return std::unexpected(measured.error());
    OfferPicture picture{.client = measured->client, .prefers_own_picture = own_picture};
    const ClientSize size = picture.size();
    picture.captured = capture_bounds_for_cards(offer_card_regions(size, slots), size);
    auto captured = capture_window_region(*measured, picture.captured, capture_preference(own_picture));
    if (!captured) return std::unexpected(std::move(captured).error());
    picture.frame = std::move(captured->frame);
    picture.backend = captured->backend_used;
    picture.window = *measured;
    picture.report = std::move(captured->report);
    return picture;
}

// The counts start at their present values, so the first tick doesn't take a running match for a
// new one. The sources are moved into the member first, and the reader and the gate are built from
// that member, so its declaration must stay before theirs.
MayhemRecognition::MayhemRecognition(const bridge::ServiceContext& context, RecognitionSources sources)
    : context_(context),
      sources_(std::move(sources)),
      reader_(sources_.readers),
      gate_(context.bridge, sources_.game),
      publisher_(context.bridge),
      generation_(mayhem_generation_snapshot(context.bridge).count),
      data_revision_(mayhem_platform_snapshot(context.bridge).data_revision) {}

void MayhemRecognition::run(const Scope& scope) {
    bridge::MatchBeat pause(context_.bridge, quiet_beat);
    // The tick runs while the argument is worked out, so the first one comes before any waiting. A
    // tick with nothing to watch for is followed by the quiet beat instead of the cadence's delay.
    while (pause.wait(scope, tick(scope) ? cadence_.next_delay(scope.clock().now()) : quiet_beat)) {
    }
}

bool MayhemRecognition::is_wanted() const {
    return settings::is_runtime_authenticated(context_.settings) && settings::mayhem_ocr_enabled(context_.settings);
}

// The plain mode on the same map has none.
bool MayhemRecognition::offers_augments() const {
    // Only ARAM is decided by its queue; any other mode passes, an unknown one too.
    const auto facts = bridge::current_game_facts(context_.bridge);
    return !ascii_equal(facts.mode, "ARAM") || is_mayhem_queue_id(facts.queue);
}

// Reads everything afresh, since the settings, the phase or the data may have changed while the
// gate or the reading took its time.
bool MayhemRecognition::is_current(const Pass& pass) {
    const PlatformSnapshot now = mayhem_platform_snapshot(context_.bridge);
    return is_wanted() && is_mayhem_generation_current(context_.bridge, pass.session.count) &&
           is_playing(bridge::current_raw_gameflow_phase(context_.bridge)) && now.is_riot == pass.platform.is_riot &&
           now.data_revision == pass.platform.data_revision;
}

void MayhemRecognition::follow_catalogue(const Scope& scope, const PlatformSnapshot& platform) {
    // A store serves one kind of platform. When that changes, the running refresh is told to stop,
    // and both store and refresh are made anew.
    if (!catalogue_ || catalogue_->is_riot() != platform.is_riot) {
        refreshing_.request_stop();
        refreshing_ = {};
        catalogue_ =
            std::make_shared<AugmentCatalogStore>(platform.is_riot, sources_.catalogue_seed, sources_.catalogue_folder);
        refresh_ = std::make_shared<CatalogRefresh>(sources_.service);
    }
    if (refreshing_.running() || !refresh_->is_due(scope.clock().now())) return;
    // The task shares ownership of both objects, so they stay alive in it even if the members are
    // replaced meanwhile.
    refreshing_ = context_.tasks.start("Mayhem catalogue", [refresh = refresh_, store = catalogue_](const Scope& task) {
        refresh->run(task, *store);
    });
}

void MayhemRecognition::forget_match() {
    publisher_.clear_detections();
    policy_ = {};
    rescans_ = {};
    fullscreen_.reset();
    reset_region_capture_state();
}

void MayhemRecognition::follow_match(const Pass& now) {
    const bool another = now.session.count != generation_, new_data = now.platform.data_revision != data_revision_;
    // Must come before the reread is restarted below, because it replaces the whole policy and
    // would undo the restart.
    if (another || new_data) forget_match();
    if (another) set_capture_context_identity(now.session.count);
    if (new_data) {
        cadence_.boost(context_.bridge.clock().now());
        policy_.reread.restart(context_.bridge.clock().now());
    }
    // Empty before the first tick, which therefore comes through here as well.
    if (own_picture_ != now.own_picture) {
        policy_.reset();
        cadence_.clear_absence();
    }
    generation_ = now.session.count;
    data_revision_ = now.platform.data_revision;
    own_picture_ = now.own_picture;
}

void MayhemRecognition::leave() {
    policy_.reset();
    gate_.reset();
    cadence_.reset();
    // This runs on each idle tick, so the detections are cleared only while a panel is still
    // there.
    if (!current_mayhem_ocr_panel(context_.bridge).is_null()) publisher_.clear_detections();
    set_mayhem_ocr_available(context_.bridge, false);
}

std::optional<std::string> MayhemRecognition::find_game() {
    const auto game = bridge::followed_game(context_.bridge);
    if (!game || game->handle.empty()) {
        // Without a followed game the tracker is asked to look again, at most once in 300 ms. The
        // tick doesn't wait for it; a later one finds the window.
        if (rescans_.try_pass(context_.bridge.clock().now(), 300ms))
            if (auto asked = bridge::request_tracker_refresh("mayhem_ocr_no_game_target"); !asked)
                log::debug(target, "mayhem-ocr: tracker rescan request failed", {{"err", asked.error().text()}});
        return {};
    }
    // A minimized or collapsed window has nothing to read, so it counts as none.
    if (game->is_minimized || game->bounds.width < least_size || game->bounds.height < least_size) return {};
    return game->handle;
}

bool MayhemRecognition::tick(const Scope& scope) {
    const Pass now{
        .session = mayhem_generation_snapshot(context_.bridge),
        .platform = mayhem_platform_snapshot(context_.bridge),
        .own_picture = settings::resolve_mayhem_ocr_engine(context_.settings) == settings::MayhemCaptureEngine::legacy};
    // Done before any return, so that an old offer also goes away while nothing is being read.
    publisher_.expire_stale_detections();
    follow_match(now);
    const bool wanted = is_wanted(), expects_offers = wanted && now.session.active && offers_augments();
    // Needs no match, so the catalogue can be refreshed between games. It also makes sure that
    // there is a store before recognise uses it.
    if (wanted) follow_catalogue(scope, now.platform);
    // Loading takes a second: it is done while champions are being chosen, not before the first offer.
    if (expects_offers && recovery_.can_run(scope.clock().now()))
        if (const auto loaded = reader_.load(); !loaded) note_failure(loaded.error());
    if (!expects_offers || !is_playing(bridge::current_raw_gameflow_phase(context_.bridge))) {
        leave();
        return false;
    }

    cadence_.begin_match(now.session.count, scope.clock().now());
    // The gate may ask the game, which takes time, so the pass is checked again afterwards.
    // Returning true keeps the cadence's delay for the next try.
    if (!gate_.is_open(scope, now.session.count) || !is_current(now)) return true;
    const auto window = find_game();
    if (!window) {
        cadence_.clear_absence();
        return true;
    }
    cadence_.set_target(*window);
    // Taken afresh, because the steps above may have used up time.
    const TimePoint time = scope.clock().now();
    if (recovery_.can_run(time) && cadence_.should_start(time)) read_offer(*window, now);
    return true;
}

Read<RecognitionOutcome> MayhemRecognition::recognise(const std::string& window, const Pass& pass) {
    auto picture = sources_.take_picture(window, policy_.uses_four_slots() ? 4 : 3, pass.own_picture);
    // Set before the picture is checked, so that the record of a failed capture has this attempt's
    // evidence and not that of the last one.
    capture_ = {.operation = "offer_cards", .backend_preference = way_of(pass.own_picture).capture_preference};
    if (!picture) {
        capture_.report = std::move(picture.error().report);
        capture_.target = picture.error().target;
        return std::unexpected(capture_failure_error(picture.error().status));
    }
    capture_.report = std::move(picture->report);
    capture_.target = picture->window;
    // An empty frame is an error; taken for a picture without cards, it would look as if the offer
    // had gone.
    if (picture->frame.pixels.empty()) return unread("captured frame is empty");
    // The policy has to know the size and the window before the panel is observed with it.
    policy_.bind(picture->size(), window);
    backend_ = picture->backend;
    return observe_offer_panel(reader_, policy_, *picture, *catalogue_->current_catalog_snapshot(),
                               context_.bridge.clock().now());
}

void MayhemRecognition::read_offer(const std::string& window, const Pass& pass) {
    const TimePoint begun = context_.bridge.clock().now();
    // Noted before the capture, so that a pass that fails counts as started too.
    cadence_.note_pass_started(begun);
    const auto outcome = recognise(window, pass);
    if (!outcome) return note_failure(outcome.error(), true);
    const TimePoint now = context_.bridge.clock().now();
    // An offer that the policy hasn't released yet counts as present, even if this picture didn't
    // show it.
    cadence_.note_panel(now, outcome->panel == PanelState::visible || !policy_.offer_released());
    recovery_.clear();
    fullscreen_.reset();
    // Clears the block once, at the first good reading after it. The flag begins as true, so the
    // first good reading of a run does this too.
    if (std::exchange(was_blocked_, false)) {
        clear_fullscreen_block(context_.settings, bridge::current_game_id(context_.bridge));
        record_display_mode(is_d3d_fullscreen_active());
    }
    // Comes before take, so that support also sees readings that are then discarded or leave the
    // panel unknown.
    record(*outcome, ms(now - begun));
    take(*outcome, pass, ms(now - begun));
}

void MayhemRecognition::take(const RecognitionOutcome& outcome, const Pass& pass, double elapsed_ms) {
    // An unknown panel says nothing about the offer, so what was published stays until it is
    // replaced, cleared or expires.
    if (outcome.panel == PanelState::unknown) return;
    const diagnostics::OcrWay way = way_of(pass.own_picture);
    Json environment = Json::object({{"configuredOcrEngine", way.configured_engine},
                                     {"capturePreference", way.capture_preference},
                                     {"captureBackend", way.capture_backend},
                                     {"detectorFallbackUsed", outcome.used_detector},
                                     {"totalTimingMs", elapsed_ms},
                                     {"mayhemRuntimeGeneration", pass.session.count}});
    // Held over both the check and the publishing, so that no update under the same lock can come
    // between them.
    const std::lock_guard publishing(context_.bridge.connection_update_lock);
    if (!is_current(pass)) return discard(pass);
    set_mayhem_ocr_available(context_.bridge, true);
    publisher_.publish(outcome, std::move(environment));
}

// The backend is that of the last picture taken, whichever way is asked for.
diagnostics::OcrWay MayhemRecognition::way_of(bool own_picture) const {
    return {.configured_engine = own_picture ? "legacy_d3d" : "roi_gdi",
            .capture_preference = capture_preference(own_picture),
            .capture_backend = backend_};
}

void MayhemRecognition::record(const RecognitionOutcome& outcome, double elapsed_ms) {
    const bool is_visible = outcome.panel == PanelState::visible;
    diagnostics::OcrObservationReport report{
        .stage = "cycle_complete",
        .panel_status = name_of(outcome.panel),
        .way = way_of(own_picture_.value_or(true)),
        .total_ms = elapsed_ms,
        .recognised = count_recognized_slots(outcome.slots),
        .used_detector = outcome.used_detector,
        .captures = {capture_},
    };
    if (is_visible) {
        // The pointer is first watched when a panel is visible; the reader is then kept for later
        // records.
        if (!pointer_) pointer_ = watch_pointer();
        report.slots = collect_slot_diagnostics(outcome, *catalogue_->current_catalog_snapshot(), pointer_());
        report.unknown_titles = unknown_titles(outcome.slots);
    }
    const std::uint64_t now = context_.bridge.clock().unix_ms_u64();
    context_.bridge.area<diagnostics::TextReading>().lock()->record_mayhem_ocr_observation(report, now);
}

void MayhemRecognition::record(const OcrCycleError& error, bool has_picture) {
    diagnostics::OcrFailureReport report{.stage = error.stage,
                                         .code = error.code,
                                         .transient = error.transient,
                                         .way = way_of(own_picture_.value_or(true))};
    // Failures without a picture of their own, such as one while loading, must not carry the
    // evidence of an earlier pass.
    if (has_picture) report.capture = capture_;
    const std::uint64_t now = context_.bridge.clock().unix_ms_u64();
    context_.bridge.area<diagnostics::TextReading>().lock()->record_mayhem_ocr_failure(report, now);
}

void MayhemRecognition::record_display_mode(bool has_screen) {
    const auto mode = read_game_window_mode(context_.bridge);
    context_.bridge.area<diagnostics::TextReading>().lock()->timeline.set_display_mode(
        has_screen, mode ? std::optional(static_cast<std::uint8_t>(*mode)) : std::nullopt);
}

// Somebody wanted new data meanwhile, or another match has begun. That the player has left needs no record.
void MayhemRecognition::discard(const Pass& pass) {
    const PlatformSnapshot now = mayhem_platform_snapshot(context_.bridge);
    // If both the data and the match have changed, the data is given as the reason.
    const bool new_data = now.is_riot != pass.platform.is_riot || now.data_revision != pass.platform.data_revision;
    const char* reason = new_data ? "refresh_generation_changed" : "runtime_generation_changed";
    log::debug(target, "mayhem-ocr: discarding a capture that isn't wanted any more",
               {{"stale_result_reason", reason}});
    if (is_wanted() && is_playing(bridge::current_raw_gameflow_phase(context_.bridge)))
        record(classify_cycle_error(reason), false);
}

void MayhemRecognition::note_failure(const OcrCycleError& error, bool has_picture) {
    cadence_.clear_absence();
    if (error.capture) {
        // Another program in fullscreen is no reason for a blocked capture here, so the game's
        // process must be there as well.
        const bool has_screen = bridge::is_league_game_process(context_.bridge) && is_d3d_fullscreen_active();
        if (fullscreen_.note_capture_blocked(context_, *error.capture, has_screen)) {
            was_blocked_ = true;
            record_display_mode(true);
        }
    }
    // A capture that was only put off is neither logged nor recorded. It has still reached the
    // fullscreen check above.
    if (error.capture == CaptureStatus::capture_retry_cooldown) return;
    // The recovery is told whether the failure was something other than a failed inference. If it
    // answers yes, the recognizer is dropped, and tick loads it again once the recovery lets it
    // run.
    if (error.stage == "recognizer" &&
        recovery_.note_failure(context_.bridge.clock().now(), error.code != "inference_failed")) {
        reader_.drop_recognizer();
        set_mayhem_ocr_available(context_.bridge, false);
    }
    record(error, has_picture);
    log::debug(target, "mayhem-ocr: cycle error", {{"stage", error.stage}, {"code", error.code}});
}

}
