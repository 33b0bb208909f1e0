/*
 * Brings frames, decisions and pictures into captures and answers the page's requests, all through
 * one worker. The public calls and the picture task put jobs into `jobs_`; the worker runs them
 * one at a time with the `CaptureRecorder` it owns, so the recorder is never shared between
 * threads. `recorded_` and `minimap_` are used from several sides, under their locks. Since
 * permission or account can change while a job waits, both are checked again when it runs. Rows
 * that couldn't be written are counted in `lost_` and handed over with a later frame.
 */
#include "services/telemetry/calibration/status_calibration.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/failures.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/telemetry/calibration/calibration_requests.hpp"

namespace tarnivel::telemetry {

namespace {
constexpr log::Target target{"tarnivel_app_lib::status_calibration"};
}

StatusCalibration::StatusCalibration(const bridge::ServiceContext& context, sidecar::SidecarManager& sidecar)
    : context_(context), sidecar_(sidecar), tasks_(context.tasks.clock()) {}

// Each of the ten has to say that he is no bot: a missing `isBot` isn't equal to false and rules
// the match out.
bool is_match_to_calibrate(const Json& snapshot, std::string_view role) {
    constexpr std::size_t players = 10;
    const Json& game = snapshot["gameData"];
    const auto time = game["gameTime"].as_f64();
    const auto everybody = snapshot["allPlayers"].items();
    return is_calibration_role(role) && game["gameMode"].as_text() == "CLASSIC" && time && *time >= 0 &&
           everybody.size() == players &&
           std::ranges::all_of(everybody, [](const Json& player) { return player["isBot"].as_bool() == false; });
}

// A shown decision gives its `observedAtMs`, a cleared status its `issuedAtMs`. Any other event,
// or one without an epoch, gives nothing and so isn't recorded.
std::optional<std::uint64_t> time_of_calibrated_decision(const Json& event) {
    const std::string_view kind = text_of(event["eventKind"]), role = text_of(event["role"]);
    const bool is_shown =
        kind == "status_decision" && role == "JUNGLE" && event["deliveryStatus"].as_text() == "emitted";
    const bool is_end = kind == "status_cleared" && one_of(role, {"JUNGLE", ""});
    if (!is_shown && !is_end) return {};
    const Json& status = is_shown ? event["statusPublication"]["actionDecision"] : event["statusVersion"];
    if (text_of(status["epoch"]).empty()) return {};
    return status[is_shown ? "observedAtMs" : "issuedAtMs"].as_u64();
}

std::optional<CalibrationSession> StatusCalibration::session_of_tick() const {
    auto session = new_calibration_session(context_);
    if (!session) return {};
    const auto recorded = recorded_.lock();
    // A session that goes on is answered with the recorded one, so that its `began_ms` stays that
    // of the first tick.
    return *recorded && session->continues(**recorded) ? *recorded : session;
}

void StatusCalibration::observe_frame(const CalibrationSession& session, std::shared_ptr<const Json> snapshot,
                                      std::string_view role) {
    if (!is_still_allowed(context_, session)) return;
    if (!is_match_to_calibrate(*snapshot, role)) {
        // With the watch paused and `recorded_` empty, running picture requests are no longer
        // wanted and decisions find no session to go to.
        minimap_.lock()->pause(session);
        recorded_.lock()->reset();
        return;
    }
    *recorded_.lock() = session;
    const std::uint64_t now = now_ms();
    CalibrationFrame frame{std::move(snapshot), fresh_frame(session, now), std::string(role), now};
    // This has to come before the frame is moved into the job below.
    const auto picture = minimap_.lock()->observe(session, frame.seen, now);
    write(session, "status calibration frame could not be saved",
          [this, place = session.place, frame = std::move(frame)](CaptureRecorder& recorder) {
              // The count is taken out to be written with the frame and put back if that fails;
              // `write` then adds one for the frame itself. Three lost rows thus become four.
              const std::uint64_t lost = lost_.take(place);
              auto recorded = recorder.record_frame(place, frame, lost);
              if (!recorded) lost_.add(place, lost);
              return recorded;
          });
    if (picture) take_picture(session, *picture);
}

void StatusCalibration::observe_decision(const Json& event) {
    const auto decided_ms = time_of_calibrated_decision(event);
    const auto session = decided_ms ? recorded_.copy() : std::nullopt;
    // `recorded_` may already hold a later session than the one the decision was made in, hence
    // the comparison with its beginning.
    if (!session || *decided_ms < session->began_ms || !is_still_allowed(context_, *session)) return;
    // Event and time are copied now, so waiting in the queue doesn't change the time recorded.
    write(*session, "status calibration receipt could not be saved",
          [place = session->place, event, now = now_ms()](CaptureRecorder& recorder) {
              return recorder.record_decision(place, event, now);
          });
}

bool StatusCalibration::reads_minimap() const {
    const auto session = minimap_.lock()->live_session(now_ms());
    return session && is_still_allowed(context_, *session) &&
           calibrated_game(context_.bridge) == session->place.game_id;
}

bool StatusCalibration::offer(Job job) {
    // The worker starts with the first job, whichever call brings it.
    std::call_once(started_, [this] {
        tasks_.start("status-calibration", [this](const Scope& scope) {
            constexpr Duration match_has_ended = 10s;  // frames come each second
            CaptureRecorder recorder;
            for (bool goes_on = true; goes_on;) try {
                    // With unflushed data the wait ends after ten seconds, and the silence is
                    // taken for the end of the match. Once all is flushed there is no such limit.
                    const auto next = jobs_.pop(recorder.is_flushed() ? scope : scope.within(match_has_ended));
                    if (next) {
                        (*next)(recorder);
                        continue;
                    }
                    recorder.flush();
                    // A timeout only flushes and waits on; any other cause ends the worker, after
                    // this last flush.
                    goes_on = next.error().cause() == timed_out;
                } catch (...) {
                    // `goes_on` is still true here, so one job that throws doesn't end the worker
                    // for those that follow.
                    report_current_failure("status calibration");
                }
        });
    });
    return jobs_.offer(std::move(job));
}

// The player may have said no since.
void StatusCalibration::write(const CalibrationSession& session, std::string_view what,
                              std::function<Result<>(CaptureRecorder&)> record) {
    // `what` is kept as a view until the job runs, so callers have to pass text that lives on,
    // such as a literal.
    const bool is_taken = offer([this, session, what, record = std::move(record)](CaptureRecorder& recorder) {
        // What is no longer allowed is dropped without counting as lost.
        if (!is_still_allowed(context_, session)) return;
        const auto recorded = record(recorder);
        if (recorded) return;
        lost_.add(session.place, 1);
        log::warn(target, what, {{"error", recorded.error().text()}});
    });
    if (!is_taken) lost_.add(session.place, 1);
}

Json StatusCalibration::fresh_frame(const CalibrationSession& session, std::uint64_t now_ms) const {
    constexpr std::uint64_t fresh_for_ms = 3000;
    if (settings::smooth_mode_enabled(context_.settings)) return {};
    auto [frame, received_ms] = sidecar_.latest_frame();
    // The earlier of the two times counts, so a `capturedAtMs` ahead of the receipt can't make an
    // old frame look fresh.
    const std::uint64_t seen_ms =
        std::min(std::as_const(frame)["capturedAtMs"].as_u64().value_or(received_ms), received_ms);
    return ms_since(seen_ms, now_ms) <= fresh_for_ms && seen_ms >= session.began_ms ? std::move(frame) : Json();
}

bool StatusCalibration::is_wanted(const CalibrationSession& session, const SidecarSource& source) const {
    return is_still_allowed(context_, session) && calibrated_game(context_.bridge) == session.place.game_id &&
           minimap_.lock()->still_sees(session, source, now_ms());
}

void StatusCalibration::take_picture(const CalibrationSession& session, const AwaitedPicture& awaited) {
    tasks_.start("status calibration: picture of the minimap", [this, session, awaited](const Scope& scope) {
        // However the task ends, the request must be closed, or `observe` would never ask for
        // another picture.
        const AtExit finish([this] { minimap_.lock()->finish(); });
        // Asked before the sidecar is called, after its answer, and handed to the recorder for the
        // storing, as the match or source may change at each wait.
        const auto is_wanted_still = [this, session, source = awaited.source] { return is_wanted(session, source); };
        if (!is_wanted_still()) return;
        const auto document = sidecar_.minimap_diagnostic_status(scope, session.place.game_id);
        if (!document || !is_wanted_still()) return;
        auto picture = read_minimap_document(*document, awaited, now_ms());
        if (!picture) return;
        offer([this, session, is_wanted_still, picture = *std::move(picture)](CaptureRecorder& recorder) {
            const auto stored = recorder.store_picture(session.place, picture, now_ms(), is_wanted_still);
            // Storing can succeed without having kept the picture; only a kept one counts towards
            // the match's limit.
            if (stored && *stored) minimap_.lock()->count_stored(session);
        });
    });
}

Result<Json> StatusCalibration::answer(const Scope& scope, const Json& request) {
    constexpr Duration longest = 120s;
    if (!is_calibration_request(request)) return fail("calibration_unavailable");
    const auto player = current_telemetry_session(context_.settings);
    // Someone signed out may still ask for the state, but for nothing else.
    if (!player && request["action"].as_text() == "state") return signed_out_calibration_state();
    if (!player) return fail("calibration_unavailable");

    // Shared, because the caller may give up after 120 s while the job still waits and will use
    // the queue later.
    auto reply = std::make_shared<Queue<Result<Json>>>(1);
    const bool is_taken = offer([this, player = *player, request, reply](CaptureRecorder& recorder) {
        // Closes the queue even if the job throws, so the caller doesn't wait out the full time
        // for an answer that can't come.
        const AtExit end([&] { reply->close(); });
        const auto is_still = [&] { return current_telemetry_session(context_.settings) == player; };
        Result<Json> answer = fail("calibration_account_changed");
        // The account is checked again after the work, so an answer made for one player isn't
        // given once another has signed in.
        if (is_still())
            if (auto own = CalibrationRequests(context_, recorder, lost_, player).answer(request); is_still())
                answer = std::move(own);
        reply->offer(std::move(answer));
    });
    auto answer = is_taken ? reply->pop(scope.within(longest)) : fail("full");
    // This covers a job not taken, a timeout and a closed queue alike. A failure reported by the
    // job itself is inside the answer and passes through below.
    if (!answer) return fail("calibration_storage_failed");
    return *std::move(answer);
}

}
