/*
 * Asks the service to create a room, take its content or end it, and turns failures into sentences
 * in the player's language. create goes through the possible places in order; at each, create_at
 * reads the manifest first and asks for a room only if that offers one. Service and settings are
 * held by reference and must outlive the object.
 */
#include "services/rooms/coach_room/room_requests.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::rooms {

// The locale is read anew for each text, so a changed language setting holds from the next
// sentence on.
std::string CoachRoomRequests::text(std::string_view key) const {
    return std::string(native_text(settings::client_locale_from_settings(settings_), key));
}

// The service's own sentence comes before ours.
std::string CoachRoomRequests::refusal(const RoomAnswer& answer, std::string_view otherwise) const {
    // Status 0 stands for no answer at all, so there is no body to quote; the usual sentence is
    // set into the one about the network.
    if (answer.status == 0)
        return native_text(settings::client_locale_from_settings(settings_), "phone.no_network",
                           fmt::arg("failure", text(otherwise)));
    const Json* detailed = answer.body["detail"].find("message");
    // A message under detail is preferred even when it is blank, and then our own sentence
    // follows, not the outer message.
    const std::string_view told = text_of(detailed ? *detailed : answer.body["message"]);
    return trim(told).empty() ? text(otherwise) : std::string(told);
}

std::expected<Json, CoachRoomRequests::Refused> CoachRoomRequests::create_at(const Scope& scope,
                                                                             const std::string& base,
                                                                             const std::string& token,
                                                                             const std::string& click) {
    const auto refused = [](std::string text, const RoomAnswer& answer) {
        return std::unexpected(Refused{std::move(text), answer.is_offered});
    };
    // Asked without the user's token, which goes along only with the request for the room itself.
    const RoomAnswer manifest = ask_for_room(
        scope, service_, {.endpoint = backend::endpoint::client_manifest, .token = backend::Token::none, .base = base});
    if (!manifest.is_successful()) return refused(text("phone.not_known"), manifest);
    if (manifest.body.is_null()) return refused(text("phone.unreadable"), manifest);
    // A missing or unreadable flag counts as not offered, just like false.
    if (manifest.body.at_pointer("/capabilities/mobile_coach_room/enabled").as_bool() != true)
        return refused(text("phone.not_offered"), manifest);
    RoomAnswer created = ask_for_room(scope, service_,
                                      {.endpoint = backend::endpoint::phone_room,
                                       .headers = {{"Idempotency-Key", click}},
                                       .on_behalf_of = token,
                                       .base = base});
    if (!created.is_successful()) return refused(refusal(created, "phone.not_created"), created);
    return std::move(created.body);
}

std::expected<CoachRoomRequests::Created, CoachRoomRequests::Refused> CoachRoomRequests::create(
    const Scope& scope, const std::string& token, const Json& wanted) {
    // Made once before the loop, so that every place tried for this click gets the same
    // idempotency key.
    const std::string click = fmt::format("coach-room-{}", scope.clock().unix_ms_u64());
    std::optional<Refused> first;
    for (std::string& base : service_.bases(lenient_text(first_present_key(wanted, {"apiBase", "baseUrl"})))) {
        auto answer = create_at(scope, base, token, click);
        if (answer) return Created{*std::move(answer), std::move(base)};
        // The player is told why the first place refused; later refusals are dropped.
        if (!first) first = std::move(answer).error();
    }
    // Without any place to try there is no first refusal, hence the general sentence.
    return std::unexpected(first.value_or(Refused{text("phone.not_created_now")}));
}

Result<> CoachRoomRequests::put_content(const Scope& scope, const RoomKey& room, Json content) {
    backend::Question question = room.question(backend::endpoint::phone_content);
    question.body = Json::object({{"snapshot", std::move(content)}});
    const RoomAnswer answer = ask_for_room(scope, service_, std::move(question));
    return answer.is_successful() ? Result<>() : fail(refusal(answer, "phone.not_sent"));
}

Result<> CoachRoomRequests::end(const Scope& scope, const RoomKey& room) {
    const RoomAnswer answer = ask_for_room(scope, service_, room.question(backend::endpoint::phone_room_end));
    return answer.is_successful() ? Result<>() : fail(refusal(answer, "phone.not_stopped"));
}

}
