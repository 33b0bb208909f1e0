/*
 * Keeps three things behind one lock: the line that a window may still have to deliver, the last
 * result, and the reminder about which the player is being asked. A line is recorded first and
 * gets a number; a stored result then usually ends the wait for its delivery. Readers must name
 * the owner, except for command_state_record, which leaves that to its caller.
 */
#include "coach/voice/input_command_state.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

std::uint64_t hash_of(std::string_view text) { return siphash_1_3(trim(text)); }

// Gives the part of a result that waits for the player, or null when it asks nothing. A dialogue
// carried inside the result goes before the result itself.
Json preview_in(const Json& result) {
    if (result["pendingDialogue"].is_object()) return result["pendingDialogue"];
    const std::string_view kind = text_of(result["kind"]);
    const bool asks = kind == "preview" || (kind == "clarify" && result["clarificationId"].is_text());
    return asks ? result : Json();
}

}

Guarded<InputCommandState>& input_command_state() {
    static Guarded<InputCommandState> state;
    return state;
}

std::uint64_t InputCommandState::record_input_command(std::string_view owner, std::string_view text,
                                                      std::uint64_t now_ms) {
    // There is room for one line only, so a new one makes reports about the line before it
    // invalid.
    pending_ = {std::string(owner), ++request_count_, hash_of(text), now_ms};
    return request_count_;
}

bool InputCommandState::accept_input_delivery(std::string_view owner, std::uint64_t request_id, std::string_view text,
                                              std::uint64_t now_ms) {
    constexpr std::uint64_t longest_way = 60'000;
    // The time is compared before the subtraction, which would wrap around if the clock had gone
    // back. A line recorded at 100,000 is accepted up to 159,999. A report that doesn't fit leaves
    // the line waiting, and one that fits is taken once.
    const bool is_expected = pending_ && pending_->owner == owner && pending_->request_id == request_id &&
                             pending_->text_hash == hash_of(text) && now_ms >= pending_->created_at_ms &&
                             now_ms - pending_->created_at_ms < longest_way;
    if (is_expected) pending_.reset();
    return is_expected;
}

void InputCommandState::store_command_result(std::string_view owner, Json result, std::uint64_t now_ms) {
    // What is only being read may turn out to be something else.
    if (!one_of(result["kind"], {"parse_needed", "parse_ticket"})) pending_.reset();
    if (owner != result_owner_) pending_preview_ = {};
    result_owner_ = owner;
    ++sequence_;
    last_result_at_ms_ = now_ms;
    const bool is_news = text_of(result["category"]) == "reminder" && text_of(result["kind"]) != "parse_needed";
    // A reminder result that asks nothing clears the old question, since preview_in gives null; a
    // result about Flash or the lesson leaves it standing. This must come before the result is
    // moved away.
    if (is_news) pending_preview_ = preview_in(result);
    last_result_ = std::move(result);
}

const Json* InputCommandState::dispatched_command(std::string_view owner, std::uint64_t request_id) const {
    const bool is_it = owner == result_owner_ && last_result_["requestId"].as_u64() == request_id &&
                       text_of(last_result_["kind"]) == "dispatched";
    return is_it ? &last_result_ : nullptr;
}

bool InputCommandState::asks_question(std::string_view owner) const {
    return owner == result_owner_ && pending_preview_["clarificationId"].is_text();
}

Json InputCommandState::command_state_record(std::uint64_t now_ms) const {
    // A preview without an expiry counts as expired.
    const bool is_asked = pending_preview_["expiresAtMs"].as_u64().value_or(0) > now_ms;
    return Json::object({{"sequence", sequence_},
                         {"atMs", last_result_at_ms_},
                         {"result", last_result_},
                         {"pendingPreview", is_asked ? pending_preview_ : Json()}});
}

Json InputCommandState::command_state_for(std::string_view owner, std::uint64_t now_ms) const {
    constexpr std::uint64_t usual_time = 8000;
    // The later end wins: a result stored at 10,000 without its own expiry lasts until 18,000, but
    // a question open until 30,000 keeps the whole record alive until then.
    const std::uint64_t until = std::max(last_result_["expiresAtMs"].as_u64().value_or(last_result_at_ms_ + usual_time),
                                         pending_preview_["expiresAtMs"].as_u64().value_or(0));
    return owner == result_owner_ && now_ms < until ? command_state_record(now_ms) : Json();
}

Json input_delivery_result(std::string_view heard_text, std::string_view failure, std::uint64_t now_ms,
                           bool in_english) {
    const bool is_no_command = failure == "companion_disabled";
    return Json::object(
        {{"handled", true},
         {"success", false},
         {"category", "voice"},
         {"kind", "delivery_failed"},
         {"heardText", heard_text},
         {"message", native_text(locale_for(in_english), is_no_command ? "command.none" : "command.not_delivered")},
         {"expiresAtMs", now_ms + (is_no_command ? 6000 : 4000)}});
}

}
