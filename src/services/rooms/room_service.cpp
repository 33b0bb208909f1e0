#include "services/rooms/room_service.hpp"

namespace tarnivel::rooms {

RoomAnswer ask_for_room(const Scope& scope, backend::Service& service, backend::Question question) {
    question.limit = 8s;
    question.insists = true;
    question.only_first_address = true;
    const backend::Attempt attempt = service.ask_once(scope, std::move(question));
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

}
