/*
 * Asks the backend about rooms and, built on that, closes a room in the background after its
 * player has left it. Questions made by `RoomKey::question` go through `ask_for_room`, which turns
 * failures, too, into a `RoomAnswer` that callers can examine.
 */
#include "services/rooms/room_service.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"

namespace tarnivel::rooms {

static constexpr log::Target rooms_log{"tarnivel_app_lib::rooms"};

RoomAnswer ask_for_room(const Scope& scope, backend::Service& service, backend::Question question) {
    question.limit = 8s;
    question.insists = true;
    question.only_first_address = true;
    const backend::Attempt attempt = service.ask_once(scope, std::move(question));
    // Only the cause `not_offered` clears this; after any other failure it stays true.
    const bool is_offered = !attempt.error || attempt.error->cause() != backend::not_offered;
    return {.status = attempt.status, .body = parse_json(attempt.body).value_or(Json()), .is_offered = is_offered};
}

backend::Question RoomKey::question(const backend::Endpoint& endpoint) const {
    return {.endpoint = endpoint,
            .parts = {id},
            .headers = {{"X-Host-Secret", host_secret}},
            .on_behalf_of = token,
            .base = base};
}

void end_room_later(TaskPool& tasks, backend::Service& service, const backend::Endpoint& endpoint, RoomKey room) {
    if (!room.is_complete()) return;
    // `service` and `endpoint` are captured by reference and must outlive the task; the key is
    // moved into it.
    tasks.start("end of a room", [&service, &endpoint, room = std::move(room)](const Scope& scope) {
        // Up to five attempts with 48 seconds of pauses in all, the last 30 of them before the
        // warning. A sleep that returns false ends the task without one.
        for (const Duration pause : {1s, 2s, 5s, 10s, 30s}) {
            if (ask_for_room(scope, service, room.question(endpoint)).is_successful()) return;
            if (!scope.sleep(pause)) return;
        }
        log::warn(rooms_log, "a room that was left couldn't be closed; it ends by itself", {{"room", endpoint.name}});
    });
}

std::uint64_t number_or(const Json& value, std::uint64_t otherwise) {
    const auto number = value.is_text() ? parse_u64(trim(text_of(value))) : value.as_u64();
    return number.value_or(otherwise);
}

}
