#include "services/rooms/share_room/room_requests.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::rooms {

std::string_view scout_visibility(const Json& value) {
    const std::string wanted = to_lower(lenient_text(value));
    return wanted == "off" ? "off" : wanted == "anonymous" ? "anonymous" : "full";
}

Json share_room_create_body(const Json& options) {
    constexpr std::int64_t usual_seconds = 1800, least_seconds = 300, most_seconds = 7200;
    const auto text = [&](Keys keys, std::size_t characters) {
        return first_characters(trim(text_of(first_present_key(options, keys))), characters);
    };
    const std::int64_t wanted = lenient_i64(first_present_key(options, {"ttlSeconds", "ttl_seconds"}));
    Json body = Json::object(
        {{"mode", "bp_room"},
         {"ttl_seconds", wanted < 1 ? usual_seconds : std::clamp(wanted, least_seconds, most_seconds)},
         {"scout_visibility", scout_visibility(first_present_key(options, {"scoutVisibility", "scout_visibility"}))}});
    append_nonempty(body, "room_name", text({"roomName", "room_name"}, 40));
    append_nonempty(body, "access_password", text({"accessPassword", "access_password"}, 64));
    return body;
}

std::string ShareRoomRequests::text(std::string_view key) const {
    return std::string(native_text(settings::client_locale_from_settings(settings_), key));
}

// The service's own sentence, wherever it stands, comes before ours.
std::string ShareRoomRequests::refusal(const Json& answer, std::string_view otherwise) const {
    const Json& detail = answer["detail"];
    for (const Json* told : {&first_present_key(detail, {"message", "msg"}), &detail, &answer["message"],
                             &answer["msg"], &answer["error"]})
        if (const std::string_view sentence = trim(text_of(*told)); !sentence.empty()) return std::string(sentence);
    return text(otherwise);
}

ShareRoomRequests::Created ShareRoomRequests::create(const Scope& scope, const std::string& token,
                                                     const Json& options) {
    Created created;
    for (std::string& base : service_.bases(lenient_text(first_present_key(options, {"apiBase", "baseUrl"})))) {
        RoomAnswer answer = ask_for_room(scope, service_,
                                         {.endpoint = backend::endpoint::draft_room,
                                          .body = share_room_create_body(options),
                                          .on_behalf_of = token,
                                          .base = base});
        // A room that nobody can reach, change or close is none.
        const bool is_usable = json_is_present(answer.body["room_id"]) && json_is_present(answer.body["host_secret"]);
        if (answer.is_successful() && is_usable) {
            created.answer = std::move(answer.body);
            created.base = std::move(base);
            return created;
        }
        created.is_offered &= answer.is_offered;
        created.attempts.push(
            Json::object({{"apiBase", base}, {"message", refusal(answer.body, "draft.not_created")}}));
    }
    return created;
}

Result<Json> ShareRoomRequests::send(const Scope& scope, const RoomKey& room, Json payload) {
    backend::Question question = room.question(backend::endpoint::draft_content);
    question.body = std::move(payload);
    RoomAnswer answer = ask_for_room(scope, service_, std::move(question));
    if (!answer.is_successful()) return fail(refusal(answer.body, "draft.not_sent"));
    return std::move(answer.body);
}

Result<> ShareRoomRequests::end(const Scope& scope, const RoomKey& room) {
    const RoomAnswer answer = ask_for_room(scope, service_, room.question(backend::endpoint::draft_room_end));
    return answer.is_successful() ? Result<>() : fail(refusal(answer.body, "draft.not_stopped"));
}

}
