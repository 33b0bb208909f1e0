/*
 * Keeps a room at a remote service in step with the match and runs its life from create to stop.
 * forward_event changes content_ and announces the new revision; a worker waits for that or for
 * the heartbeat and has push send the public record. state_ holds the room with a generation that
 * rises when a room is made or stopped, so work begun for an earlier room notices and leaves the
 * new one alone. one_operation_ orders create, stop and push_now, while one_push_ orders their
 * pushes and the worker's.
 */
#include "services/rooms/coach_room/coach_room.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/rooms/coach_room/updates.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::rooms {

namespace {

constexpr std::array<Duration, 5> retry_pauses{1s, 2s, 5s, 10s, 30s};
constexpr Duration heartbeat = 10s;                // without one the service ends the room
constexpr std::uint64_t between_pushes_ms = 1000;  // of what isn't urgent

}

// Says whether work begun for a generation still concerns the present room. error and reconnecting
// count as live, so the worker may go on trying.
bool CoachRoomState::is_live(std::uint64_t of_generation) const {
    return generation == of_generation && !key.id.empty() && !one_of(status, {"ended", "idle", "stopping"});
}

CoachRoomManager::CoachRoomManager(const bridge::ServiceContext& context, backend::Service& service)
    : context_(context), service_(service), requests_(service, context.settings) {
    content_.lock()->updated_at = context.tasks.clock().unix_ms_u64();
}

void CoachRoomManager::forward_event(std::string_view channel, const Json& value) {
    const std::uint64_t now_ms = context_.tasks.clock().unix_ms_u64();
    auto update = coach_room_update(channel, value, now_ms);
    if (!update) return;
    std::uint64_t revision = 0;
    {
        const auto content = content_.lock();
        if (!update->apply(*content)) return;
        // Content that has ended is urgent even if its update isn't, so that it skips the pause
        // between pushes.
        const bool is_urgent = update->is_urgent || content->has_ended();
        revision = bump_coach_room_revision(*content, is_urgent ? Urgency::urgent : Urgency::plain, now_ms);
    }
    revision_.send(revision);
}

bool CoachRoomManager::is_offered(const Scope& scope) const {
    // Whatever it says but that it has none. A room is begun at any address that answers, so all of them are asked.
    const auto is_there = [](const backend::Attempt& attempt) {
        return attempt.status != 0 ? std::optional<Result<Json>>(Json()) : std::nullopt;
    };
    return service_
        .ask(scope, {.endpoint = backend::endpoint::client_manifest,
                     .limit = 3s,
                     .token = backend::Token::none,
                     .addresses = backend::Addresses::of_session,
                     .judge = is_there})
        .has_value();
}

Json CoachRoomManager::state() const {
    const CoachRoomState room = state_.copy();
    const auto [revision, matches] = [&] {
        const auto content = content_.lock();
        return std::pair(content->revision, content->matches);
    }();
    return Json::object({{"enabled", !room.key.id.empty() && !one_of(room.status, {"ended", "idle"})},
                         {"status", room.status},
                         {"roomId", room.key.id},
                         {"shareUrl", room.share_url},
                         {"createdAt", room.created_at},
                         {"lastSyncedAt", room.last_synced_at},
                         {"lastError", room.last_error},
                         {"revision", revision},
                         {"pushCount", room.push_count},
                         {"workerRunning", room.worker_running},
                         {"sessionGeneration", matches}});
}

void CoachRoomManager::tell() const { bridge::emit_to_all(context_.application, "coach-room-state", state()); }

Json CoachRoomManager::answer(Json fields) const {
    fields.set("room", state());
    return fields;
}

Json CoachRoomManager::refused(std::string text, bool is_offered) {
    // Keeps a room whose host secret is still there, so that a later stop can end it; anything
    // else is cut down to its generation.
    state_.change([&](CoachRoomState& room) {
        // A room that has ended doesn't come back with the next failure.
        if (room.key.host_secret.empty()) room = {.generation = room.generation};
        room.status = "error";
        room.last_error = text;
    });
    Json refusal = Json::object({{"success", false}, {"error", std::move(text)}});
    if (!is_offered) refusal.set("code", backend::not_offered);
    return refusal;
}

void CoachRoomManager::refresh() {
    const bridge::BridgeState& bridge = context_.bridge;
    CoachRoomMoment moment{.phase = bridge::current_gameflow_phase(bridge),
                           .client = bridge::build_lcu_update_payload(bridge),
                           .analysis = bridge.area<bridge::DraftChoices>().lock()->algo_result,
                           .plan = {}};
    const auto documents = bridge.area<bridge::MatchDocuments>().copy();
    moment.plan = documents.opening_brief.is_null() ? *documents.coach_plan : documents.opening_brief;
    // The moment is complete before content_ is locked, so no lock of the bridge is held together
    // with it.
    refresh_coach_room_content(*content_.lock(), moment, context_.tasks.clock().unix_ms_u64());
}

Json CoachRoomManager::create(const Scope& scope, const Json& wanted) {
    const auto turn = one_operation_.acquire(scope);
    if (!turn) return Json::object({{"success", false}, {"error", turn.error().text()}});
    if (one_of(state_.lock()->status, {"active", "syncing", "creating", "reconnecting"}))
        return answer(Json::object({{"success", true}, {"alreadyActive", true}}));
    refresh();

    // Remembered before the request, as the player may sign out while it runs; the comparison
    // below then tells.
    const std::uint64_t user = user_;
    const std::string token = settings::runtime_auth_token(context_.settings).value_or("");
    if (token.empty()) return refused(requests_.text("phone.sign_in"));
    state_.change([](CoachRoomState& room) {
        room.status = "creating";
        room.last_error.clear();
    });
    auto created = requests_.create(scope, token, wanted);
    if (!created) return refused(std::move(created.error().text), created.error().is_offered);

    const Json& told = created->answer;
    RoomKey key{lenient_text(told["room_id"]), std::move(created->base), token, lenient_text(told["host_secret"])};
    if (!key.is_complete()) return refused(requests_.text("phone.not_created"));
    const std::uint64_t now_ms = context_.tasks.clock().unix_ms_u64();
    std::uint64_t generation = 0;
    RoomKey left;  // an earlier room that couldn't be closed, or this one, when its player has signed out meanwhile
    state_.change([&](CoachRoomState& room) {
        generation = room.generation + 1;
        if (user != user_) {
            left = key;
            room = {.generation = generation};
            return;
        }
        // A room in error may still be open at the service, so its key goes to end_room_later.
        left = std::move(room.key);
        room = {.key = key,
                .share_url = lenient_text(told["share_url"]),
                .status = "active",
                .last_error = {},
                .created_at = number_or(told["created_at"], now_ms),
                .generation = generation};
    });
    end_room_later(context_.tasks, service_, backend::endpoint::phone_room_end, std::move(left));
    // Asked again, since leave_with_user may have run just after the room was stored and taken it
    // away.
    if (user != user_) return Json::object({{"success", false}, {"error", requests_.text("phone.sign_in")}});
    // A failed first push doesn't undo the room: initialSync says so, and the worker sends the
    // content later.
    const bool is_synced = push(scope).has_value();
    start_worker(generation);
    return answer(Json::object({{"success", true}, {"initialSync", is_synced}}));
}

Json CoachRoomManager::stop(const Scope& scope) {
    const auto turn = one_operation_.acquire(scope);
    if (!turn) return Json::object({{"success", false}, {"error", turn.error().text()}});
    const RoomKey key = state_.lock()->key;
    if (key.id.empty()) return answer(Json::object({{"success", true}, {"stopped", false}}));
    std::uint64_t generation = 0;
    state_.change([&](CoachRoomState& room) {
        // Raised before the worker is told, so that a push still under way no longer writes into
        // the state.
        generation = ++room.generation;
        room.worker_running = false;
        room.status = "stopping";
    });
    worker_.lock()->request_stop();

    // The room of a finished match is over already, and its secrets are gone.
    const Result<> ended = key.is_complete() ? requests_.end(scope, key) : Result<>();
    const std::string error = ended ? "" : ended.error().text();
    state_.change([&](CoachRoomState& room) {
        if (room.generation != generation) return;
        // Success clears the key, while a failure keeps it, so stop can be called again to end the
        // room.
        if (ended) room = {.generation = generation};
        if (!ended) room.status = "error";
        room.last_error = error;
    });
    return answer(Json::object({{"success", ended.has_value()}, {"stopped", true}, {"error", error}}));
}

Result<Json> CoachRoomManager::push_now(const Scope& scope) {
    const auto turn = TRY(one_operation_.acquire(scope));
    TRY(push(scope));
    return answer(Json::object({{"success", true}}));
}

void CoachRoomManager::leave_with_user() {
    // Must come before leave. A create in progress has then either stored its room for leave to
    // take, or finds user_ changed and ends its own room; the other way round a room could slip in
    // between and stay open.
    ++user_;
    auto left = state_.leave();
    if (!left) return;
    worker_.lock()->request_stop();
    end_room_later(context_.tasks, service_, backend::endpoint::phone_room_end, *std::move(left));
}

Result<bool> CoachRoomManager::push(const Scope& scope) {
    const auto turn = TRY(one_push_.acquire(scope));
    // The copy fixes which room this push is for; the generation is compared again in both changes
    // below.
    const CoachRoomState sent_for = state_.copy();
    if (!sent_for.key.is_complete() || !sent_for.is_live(sent_for.generation))
        return fail(requests_.text("phone.no_room"));
    Json record = coach_room_public_record(*content_.lock());
    const bool has_ended = record["status"].as_text() == "ended";
    const std::uint64_t revision = record["revision"].as_u64().value_or(0);
    // Nothing new to send is a success. A heartbeat must therefore raise the revision first, as
    // run does.
    if (revision <= sent_for.last_pushed_revision) return has_ended;

    state_.change([&](CoachRoomState& room) {
        // reconnecting stays visible while retries go on; syncing would hide it.
        if (room.is_live(sent_for.generation) && room.status != "reconnecting") room.status = "syncing";
    });
    TRY(requests_.put_content(scope, sent_for.key, std::move(record)));
    state_.change([&](CoachRoomState& room) {
        if (!room.is_live(sent_for.generation)) return;
        room.status = "active";
        room.last_error.clear();
        room.last_synced_at = context_.tasks.clock().unix_ms_u64();
        // The revision of the record that was sent, not the newest: what changed meanwhile, say 9
        // after 8, still counts as unsent.
        room.last_pushed_revision = revision;
        ++room.push_count;
    });
    return has_ended;
}

void CoachRoomManager::start_worker(std::uint64_t generation) {
    bool starts = false;
    state_.change([&](CoachRoomState& room) {
        starts = room.generation == generation && !room.worker_running;
        // Set before the task starts, so that a worker that ends at once has the last word with
        // its false.
        if (starts) room.worker_running = true;
    });
    if (starts)
        *worker_.lock() = context_.tasks.start("phone room", [this, generation](const Scope& scope) {
            run(scope, generation);
            const auto room = state_.lock();
            if (room->generation == generation) room->worker_running = false;
        });
}

void CoachRoomManager::run(const Scope& scope, std::uint64_t generation) {
    // Taken before the revisions are compared, so a change in between still wakes the loop.
    auto news = revision_.reader();
    TimePoint beat = scope.clock().now() + heartbeat;
    // What has changed since the first push
    bool is_known = content_.lock()->revision <= state_.lock()->last_pushed_revision;
    while (!scope.stopping()) {
        // The first round doesn't wait if something is unsent. Otherwise the loop sleeps until
        // news or the beat, and running out of time is what makes it a beat.
        const bool is_beat = is_known && !news.next(scope.until(beat));
        is_known = true;
        if (scope.stopping() || !state_.lock()->is_live(generation)) return;
        if (is_beat) {
            // push sends nothing for a revision it already sent, so a heartbeat has to make a new
            // one.
            bump_coach_room_revision(*content_.lock(), Urgency::plain, scope.clock().unix_ms_u64());
            beat = scope.clock().now() + heartbeat;
        }
        if (!wait_for_turn(scope) || !push_until_sent(scope, generation)) return;
    }
}

Result<> CoachRoomManager::wait_for_turn(const Scope& scope) const {
    const bool is_urgent = [&] {
        const auto content = content_.lock();
        return content->urgent_revision >= content->revision;
    }();
    const std::uint64_t last = state_.lock()->last_synced_at, now = scope.clock().unix_ms_u64();
    // With the last sync at 5000 and now 5300 a plain change waits 700 ms, and from 6000 on it
    // goes at once. If the wall clock went back behind the last sync, it waits the full 1000 ms.
    if (is_urgent || last == 0 || (now >= last && now - last >= between_pushes_ms)) return {};
    return scope.sleep(std::chrono::milliseconds(now > last ? between_pushes_ms - (now - last) : between_pushes_ms));
}

// Tries without limit until the content is sent, the room is no longer live or the scope stops.
// False tells run to end the worker.
bool CoachRoomManager::push_until_sent(const Scope& scope, std::uint64_t generation) {
    for (std::size_t attempt = 0; !scope.stopping() && state_.lock()->is_live(generation); ++attempt) {
        const auto has_ended = push(scope);
        if (has_ended && !*has_ended) return true;
        if (has_ended) {
            // The match is over. Without its secrets the key is no longer complete, so stop sends
            // no request; the id stays for state to show.
            state_.change([&](CoachRoomState& room) {
                if (!room.is_live(generation)) return;
                room.status = "ended";
                room.worker_running = false;
                room.key.host_secret.clear();
                room.key.token.clear();
            });
            return false;
        }
        state_.change([&](CoachRoomState& room) {
            if (!room.is_live(generation)) return;
            room.status = "reconnecting";
            room.last_error = has_ended.error().text();
        });
        // Failures in a row wait 1, 2, 5 and 10 s, then 30 s each time.
        if (!scope.sleep(retry_pauses[std::min(attempt, retry_pauses.size() - 1)])) return false;
    }
    return false;
}

}
