#include "services/rooms/share_room/share_room.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/lcu/inspector.hpp"
#include "services/rooms/share_room/payload.hpp"
#include "services/rooms/share_room/public_values.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::rooms {

namespace {

constexpr Duration before_first_push = 120ms, between_looks = 400ms;
constexpr std::uint64_t shortest_rest_ms = 700;  // of a draft that has just changed
constexpr std::uint64_t shortest_pause_ms = 900;
constexpr std::uint64_t first_retry_ms = 1000, slowest_retry_ms = 15'000;

bool is_final(std::string_view status) { return one_of(status, {"ended", "expired"}); }

// A change is sent once it has rested for a moment, and after a failure later and later.
class ChangeToSend {
public:
    bool is_due(const std::string& fingerprint, const std::string& sent, std::uint64_t now_ms) {
        if (fingerprint == sent) {
            *this = {};
            return false;
        }
        if (fingerprint != pending_) {
            pending_ = fingerprint;
            since_ms_ = now_ms;
            return false;
        }
        return ms_since(since_ms_, now_ms) >= shortest_rest_ms && now_ms >= next_try_ms_;
    }
    void failed(std::uint64_t now_ms) {
        next_try_ms_ = now_ms + retry_ms_;
        retry_ms_ = std::min(2 * retry_ms_, slowest_retry_ms);
    }

private:
    std::string pending_;
    std::uint64_t since_ms_ = 0, next_try_ms_ = 0, retry_ms_ = first_retry_ms;
};

}

bool ShareRoomState::is_expired(std::uint64_t now_ms) const {
    constexpr std::uint64_t first_in_ms = 10'000'000'000;
    return expires_at != 0 && now_ms >= (expires_at < first_in_ms ? expires_at * 1000 : expires_at);
}

bool ShareRoomState::is_active(std::uint64_t now_ms) const {
    return key.is_complete() && !is_over && !one_of(status, {"idle", "stopping"}) && !is_expired(now_ms);
}

Json ShareRoomState::told() const {
    return Json::object({{"enabled", !key.id.empty() && !share_url.empty() && !is_over && status != "idle"},
                         {"room_id", key.id},
                         {"share_code", share_code},
                         {"share_url", share_url},
                         {"room_name", room_name},
                         {"scout_visibility", rooms::scout_visibility(scout_visibility)},
                         {"access_required", access_required},
                         {"viewer_count", viewer_count},
                         {"status", status},
                         {"created_at", created_at},
                         {"updated_at", updated_at},
                         {"expires_at", expires_at},
                         {"last_pushed_at", last_pushed_at},
                         {"last_push_reason", last_push_reason},
                         {"push_count", push_count},
                         {"last_error", last_error},
                         {"api_base", key.base}});
}

ShareRoom::ShareRoom(const bridge::ServiceContext& context, backend::Service& service)
    : context_(context), service_(service), requests_(service, context.settings) {}

void ShareRoom::tell() const { bridge::emit_to_all(context_.application, "share-room-state", state()); }

Json ShareRoom::refused(const std::string& text) {
    state_.change([&](ShareRoomState& room) {
        room.status = "error";
        room.last_error = text;
    });
    return Json::object({{"success", false}, {"error", text}});
}

// Friends see the players' cards, so somebody must look them up.
void ShareRoom::watch_players(bool on) const {
    bridge::set_inspector_keep_alive(context_.bridge, on);
    auto* link = context_.application.managed().find<lcu::ClientLink>();
    if (on && link && bridge::has_champ_select_session(context_.bridge))
        lcu::start_inspector_refresh_pregame(*link, bridge::current_champ_select_session(context_.bridge));
}

// What the service says of a room when it is made and whenever something was sent
void ShareRoom::apply_answer(ShareRoomState& room, const Json& answer) const {
    const std::string status = lenient_text(answer["status"]);
    room.status = status.empty() ? "active" : status;
    room.is_over |= is_final(status);
    room.updated_at = number_or(answer["updated_at"], now_ms());
    room.expires_at = number_or(answer["expires_at"], room.expires_at);
    room.viewer_count = number_or(answer["viewer_count"], room.viewer_count);
    if (std::string name = lenient_text(answer["room_name"]); !name.empty()) room.room_name = std::move(name);
    if (const Json* shown = answer.find("scout_visibility")) room.scout_visibility = rooms::scout_visibility(*shown);
    if (const Json* asked = answer.find("access_required")) room.access_required = is_yes(*asked);
    room.last_error.clear();
}

Json ShareRoom::create(const Scope& scope, const Json& options) {
    const auto turn = one_request_.acquire(scope);
    if (!turn) return Json::object({{"success", false}, {"error", turn.error().text()}});
    if (state_.lock()->is_active(now_ms())) {
        watch_players(true);
        return Json::object({{"success", true}, {"room", state()}, {"already_active", true}});
    }
    const std::uint64_t user = user_;
    const std::string token = settings::runtime_auth_token(context_.settings).value_or("");
    if (token.empty()) return refused(requests_.text("draft.sign_in"));
    state_.change([](ShareRoomState& room) {
        room.status = "creating";
        room.last_error.clear();
    });

    auto created = requests_.create(scope, token, options);
    const Json& told = created.answer;
    if (told.is_null()) {
        const std::string_view first = text_of(created.attempts[0]["message"]);
        Json refusal = refused(first.empty() ? requests_.text("draft.not_created_now") : std::string(first));
        if (!created.is_offered) refusal.set("code", backend::not_offered);
        refusal.set("attempts", std::move(created.attempts));
        return refusal;
    }
    const RoomKey key{lenient_text(told["room_id"]), std::move(created.base), token, lenient_text(told["host_secret"])};
    std::uint64_t generation = 0;
    bool is_his = false;
    state_.change([&](ShareRoomState& room) {
        generation = room.generation + 1;
        room = {.generation = generation};
        is_his = user == user_;
        if (!is_his) return;
        room.key = key;
        room.share_code = lenient_text(told["share_code"]);
        room.share_url = lenient_text(told["share_url"]);
        room.created_at = number_or(told["created_at"], now_ms());
        apply_answer(room, told);
    });
    if (!is_his) {
        end_room_later(context_.tasks, service_, backend::endpoint::draft_room_end, key);
        return Json::object({{"success", false}, {"error", requests_.text("draft.sign_in")}});
    }
    watch_players(true);
    *worker_.lock() =
        context_.tasks.start("draft room", [this, generation](const Scope& own) { run(own, generation); });
    return Json::object({{"success", true}, {"room", state()}});
}

Json ShareRoom::stop(const Scope& scope) {
    const auto turn = one_request_.acquire(scope);
    if (!turn) return Json::object({{"success", false}, {"error", turn.error().text()}});
    const ShareRoomState before = state_.copy();
    const bool is_there = before.key.is_complete();
    if (is_there) {
        state_.change([](ShareRoomState& room) {
            room.status = "stopping";
            room.last_error.clear();
        });
        if (const auto ended = requests_.end(scope, before.key); !ended) {
            if (state_.lock()->generation == before.generation) return refused(ended.error().text());
        }
    }
    watch_players(false);
    state_.change([&](ShareRoomState& room) { room = {.generation = before.generation + 1}; });
    return Json::object({{"success", true}, {"stopped", is_there}});
}

Json ShareRoom::push(const Scope& scope, std::string_view reason) {
    const auto turn = one_request_.acquire(scope);
    const ShareRoomState before = state_.copy();
    if (!turn || !before.is_active(now_ms())) return Json::object({{"success", false}, {"skipped", "room_inactive"}});
    Json payload = build_share_room_payload(context_.bridge);
    std::string fingerprint = share_payload_fingerprint(payload);
    const bool is_known = fingerprint == before.fingerprint;
    if (is_known || (before.last_pushed_at != 0 && ms_since(before.last_pushed_at, now_ms()) < shortest_pause_ms))
        return Json::object(
            {{"success", true}, {"skipped", is_known ? "payload_unchanged" : "rate_limited"}, {"room", state()}});

    // A room that was left meanwhile stays as it is.
    const auto change_this = [&](auto apply) {
        state_.change([&](ShareRoomState& room) {
            if (room.generation == before.generation) apply(room);
        });
    };
    change_this([&](ShareRoomState& room) {
        room.status = "syncing";
        room.last_push_reason = reason;
        room.last_error.clear();
    });
    const auto answer = requests_.send(scope, before.key, std::move(payload));
    if (!answer) {
        change_this([&](ShareRoomState& room) {
            room.status = "error";
            room.last_error = answer.error().text();
        });
        return Json::object({{"success", false}, {"error", answer.error().text()}});
    }
    change_this([&](ShareRoomState& room) {
        apply_answer(room, *answer);
        room.last_pushed_at = now_ms();
        room.fingerprint = std::move(fingerprint);
        ++room.push_count;
    });
    if (is_final(lenient_text((*answer)["status"]))) watch_players(false);
    return Json::object({{"success", true}, {"room", state()}});
}

void ShareRoom::run(const Scope& scope, std::uint64_t generation) {
    ChangeToSend next;
    if (!scope.sleep(before_first_push)) return;
    if (push(scope, "room_created")["success"] != Json(true)) next.failed(now_ms());
    while (scope.sleep(between_looks)) {
        const ShareRoomState room = state_.copy();
        if (room.generation != generation) return;
        if (!room.is_over && room.is_expired(now_ms())) {
            watch_players(false);
            return state_.change([&](ShareRoomState& expired) {
                if (expired.generation != generation) return;
                expired.status = "expired";
                expired.is_over = true;
                expired.last_error.clear();
            });
        }
        if (room.is_over) return;
        if (one_of(room.status, {"syncing", "creating", "stopping"})) continue;
        const std::string fingerprint = share_payload_fingerprint(build_share_room_payload(context_.bridge));
        if (!next.is_due(fingerprint, room.fingerprint, now_ms())) continue;
        const Json sent = push(scope, "auto_draft_change");
        if (sent["success"] != Json(true))
            next.failed(now_ms());
        else if (sent["skipped"] != Json("rate_limited"))
            next = {};
    }
}

void ShareRoom::leave_with_user() {
    ++user_;
    auto left = state_.leave();
    if (!left) return;
    worker_.lock()->request_stop();
    watch_players(false);
    end_room_later(context_.tasks, service_, backend::endpoint::draft_room_end, *std::move(left));
}

}
