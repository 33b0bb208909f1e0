#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// A reply as the service sends it: it wraps it in several ways. All of this lies in its document.
struct ReplyDownlink {
    explicit ReplyDownlink(const Json& document);

    const Json &item, &reply;
    std::string_view turn_id;  // under which everybody speaks of the reply; may be empty
};

// The reply that the companion is giving, or gave last: a part of its conversation.
struct ReplyState {
    enum class Phase : std::uint8_t {
        idle,
        replying,
        transport_ended,    // all of it has arrived
        playback_draining,  // and is still being said
        playback_drained,
        persona_ended,
        interrupted,
        suppressed
    };
    enum class PersonaEnd : std::uint8_t {
        applied,
        already_applied,
        reply_missing,
        persona_session_missing,
        persona_session_mismatch,
        reply_item_mismatch
    };

    Phase phase = Phase::idle;
    std::string turn_id, source_item_id, persona_session_id, session_id;
    std::string persona = "viviro";
    std::string text_preview;
    std::uint32_t text_length = 0;  // of the whole text, in characters
    std::string state, emotion, gesture;
    bool transport_ended = false;
    std::optional<std::uint64_t> transport_ended_at_ms, drain_expected_at_ms, drained_at_ms;
    bool persona_session_ended = false;
    std::optional<std::uint64_t> persona_session_ended_at_ms;
    std::string persona_session_end_reason, playback_end_reason, suppression_reason;
    LastChange last_change;

    bool exists() const { return !turn_id.empty() || !text_preview.empty(); }
    bool is_being_given() const;

    // False when the document isn't about a reply. Every one describes the whole reply anew.
    bool apply(const Json& document, std::string_view current_persona, std::uint64_t now_ms);

    // These end it. False when it isn't being given, or is another one; without an id any is meant.
    bool interrupt(std::string_view id, Change change);
    bool finish_playback(std::string_view id, Change change);
    bool suppress(Change change);

    // The service has closed the conversation that the reply came from. What has been said until then is still played.
    PersonaEnd end_persona_session(std::string_view session, std::string_view id, Change change);

    Json to_json() const;

private:
    bool is_meant(std::string_view id) const;
};

std::string_view to_text(ReplyState::PersonaEnd outcome);

}
