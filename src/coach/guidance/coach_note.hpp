#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"

// "coach_note_v1": a piece of guidance that reached the screen, and for a strategy what it asked the player to do. The
// backend is told of them, so that it knows what the player has heard already.
namespace tarnivel::coach {

// Of a card that was shown; none when it has no text. Its own trigger goes before the given one.
std::optional<Json> build_coach_note(const Json& card, std::string_view trigger, std::uint64_t now_ms);
// Of a strategy that was shown, with its action; none when it asked for none.
std::optional<Json> build_delivered_strategy_note(const Json& card, std::string_view trigger, std::uint64_t now_ms);

// Only what belongs into a note, within sensible bounds
void normalize_coach_note(Json& note);

// Brings a status, with its note, into the form in which it is shown and kept.
void prepare_display_record(Json& status);

void publish_coach_note_evidence(bridge::BridgeState& state, const Json& note);

// "coach_note_summary_v1" of a list of notes; null when there are none.
Json build_coach_note_summary(const Json& notes);

}
