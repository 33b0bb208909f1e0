/*
 * Puts the voice room's questions to the service and reduces whatever goes wrong to a short code.
 * The room methods build a question and pass it to `ask`, which returns the body or the code;
 * `voice_room_error` turns a code into a sentence in the player's language. The object keeps no
 * room of its own: callers pass the `RoomKey`, or base and token while there is no room yet.
 */
#include "services/rooms/voice_room/room_requests.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"

namespace tarnivel::rooms {

bool breaks_text_rules(std::string_view code) {
    return one_of(code,
                  {"blocked_term", "invalid_text", "text_too_long", "contact_information", "forbidden_characters"});
}

// After one of these the heartbeat gives the room up instead of trying again, so a passing trouble
// must not be listed.
bool ends_voice_room(std::string_view code) {
    return one_of(code, {"ROOM_EXPIRED", "AUTH_REQUIRED", "ROOM_NOT_FOUND", "ROOM_FORBIDDEN", "VOICE_ROOM_BANNED",
                         "HOST_SECRET_INVALID", "VOICE_ROOM_DISABLED"});
}

std::string voice_room_error(std::string_view locale, std::string_view code) {
    struct Sentence {
        std::string_view code, key;
    };
    static constexpr Sentence sentences[] = {{"text_too_long", "voice.too_long"},
                                             {"contact_information", "voice.has_contact"},
                                             {"ROOM_EXPIRED", "voice.over"},
                                             {"ROOM_NOT_FOUND", "voice.over"},
                                             {"ROOM_FORBIDDEN", "voice.over"},
                                             {"HOST_SECRET_INVALID", "voice.over"},
                                             {"AUTH_REQUIRED", "voice.signed_out"},
                                             {"MESSAGE_LIMIT", "voice.no_messages_left"},
                                             {"MESSAGE_RATE_LIMIT", "voice.too_fast"},
                                             {"VOICE_ROOM_BANNED", "voice.banned"},
                                             {"VOICE_ROOM_DISABLED", "voice.disabled"},
                                             {backend::not_offered, "voice.disabled"},
                                             {"ASR_DELIVERY_RETRY_LIMITED", "voice.service_busy"}};
    // A code with its own sentence is found here first: "text_too_long" gets it although it also
    // breaks the text rules, while "blocked_term" falls through to "voice.not_sent". A code known
    // to neither list is told as a network trouble.
    const auto* found = std::ranges::find(sentences, code, &Sentence::code);
    if (found != std::end(sentences)) return std::string(native_text(locale, found->key));
    return std::string(native_text(locale, breaks_text_rules(code) ? "voice.not_sent" : "voice.no_network"));
}

Result<Json> VoiceRoomRequests::ask(const Scope& scope, backend::Question question) {
    constexpr int signed_out = 401;
    RoomAnswer answer = ask_for_room(scope, service_, std::move(question));
    if (answer.is_successful()) return std::move(answer.body);
    // A service that isn't offered is told as such whatever the status says; after that, status 0
    // is taken as no network.
    if (!answer.is_offered) return fail(std::string(backend::not_offered));
    if (answer.status == 0) return fail(std::string(no_network));
    // A 401 means signed out, whatever code the body may carry.
    if (answer.status == signed_out) return fail("AUTH_REQUIRED");
    // Other refusals keep the service's own code, since callers decide by it; a body without one
    // gets a general code.
    const auto code = answer.body["detail"]["code"].as_text();
    return fail(std::string(code.value_or("voice_room_request_failed")));
}

Result<Json> VoiceRoomRequests::create(const Scope& scope, const std::string& base, const std::string& token,
                                       std::string_view name) {
    return ask(scope, {.endpoint = backend::endpoint::voice_room,
                       .body = Json::object({{"name", name}}),
                       .on_behalf_of = token,
                       .base = base});
}

Result<Json> VoiceRoomRequests::end(const Scope& scope, const RoomKey& room) {
    return ask(scope, room.question(backend::endpoint::voice_room_end));
}

Result<Json> VoiceRoomRequests::change_link(const Scope& scope, const RoomKey& room, std::string_view change) {
    backend::Question question = room.question(backend::endpoint::voice_room_link);
    // The change becomes one more part of the question and isn't checked here; the caller has to
    // let through known words alone.
    question.parts.emplace_back(change);
    return ask(scope, std::move(question));
}

Result<Json> VoiceRoomRequests::heartbeat(const Scope& scope, const RoomKey& room) {
    return ask(scope, room.question(backend::endpoint::voice_room_heartbeat));
}

Result<Json> VoiceRoomRequests::send(const Scope& scope, const RoomKey& room, std::string_view text,
                                     std::string_view message_id) {
    backend::Question question = room.question(backend::endpoint::voice_room_message);
    question.body = Json::object({{"text", text}, {"client_message_id", message_id}});
    // The question is copied for the first try so that a second one still has it. Only a lost
    // connection is tried again, once and after a second; a stop during that wait leaves the first
    // error.
    auto sent = ask(scope, question);
    // The id tells the service that it is the same line.
    if (!sent && sent.error().cause() == no_network && scope.sleep(1s)) sent = ask(scope, std::move(question));
    return sent;
}

Result<Json> VoiceRoomRequests::blocked_terms(const Scope& scope, const RoomKey& room) {
    return ask(scope, {.endpoint = backend::endpoint::blocked_terms, .on_behalf_of = room.token, .base = room.base});
}

Result<std::string> VoiceRoomRequests::transcribe(const Scope& scope, const RoomKey& room, std::string_view wav) {
    const Json status = TRY(
        ask(scope, {.endpoint = backend::endpoint::speech_status, .token = backend::Token::none, .base = room.base}));
    // A missing or odd `available` counts as no, so the recording isn't uploaded in vain.
    if (status["available"].as_bool() != true) return fail("asr_unavailable");
    // The boundary must not occur in the recording, which a fresh random id makes practically
    // certain.
    const std::string boundary = "vr-" + random_uuid();
    const Json answer = TRY(
        ask(scope,
            {.endpoint = backend::endpoint::speech,
             .content = fmt::format("--{0}\r\nContent-Disposition: form-data; name=\"file\"; filename=\"voice.wav\"\r\n"
                                    "Content-Type: audio/wav\r\n\r\n{1}\r\n--{0}--\r\n",
                                    boundary, wav),
             .headers = {{"Content-Type", "multipart/form-data; boundary=" + boundary},
                         {"X-Idempotency-Key", "vr-" + random_uuid()}},
             .on_behalf_of = room.token,
             .base = room.base}));
    return std::string(trim(text_of(answer["text"])));
}

}
