/*
 * Limits how many lines the companion speaks in a match. Permission only reads the count, which
 * rises when a receipt shows that sound began. The claim must have been set as pending before its
 * receipt arrives.
 */
#include "coach/speech/companion_cap.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "coach/speech/decision_speech.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_lines = 12;

// "win" and "loss" are free in both modes; "penta", "multi" and "double" only with a Mayhem
// generation.
bool is_free(const Json& line) {
    const std::string_view kind = text_of(line["kind"]);
    return kind == "win" || kind == "loss" || is_mayhem_companion_line(line);
}

}

std::optional<std::uint64_t> mayhem_identity_generation(const Json& line) {
    return line["mayhemIdentityGeneration"].as_u64();
}

bool is_mayhem_companion_line(const Json& line) {
    constexpr std::array<std::string_view, 5> great_moments{"win", "loss", "penta", "multi", "double"};
    return mayhem_identity_generation(line) &&
           std::ranges::find(great_moments, text_of(line["kind"])) != great_moments.end();
}

void CompanionVoiceCap::reset_companion_voice_cap(std::string_view game_id) {
    // The same id keeps the count, so repeated calls within a match are harmless.
    if (game_id == game_id_) return;
    game_id_ = game_id;
    counted_leases_.clear();
}

bool CompanionVoiceCap::companion_voice_cap_allows(const Json& companion_decision, bool enforce) const {
    return !enforce || is_free(companion_decision) || counted_leases_.size() < most_lines;
}

bool CompanionVoiceCap::admit_companion_voice_receipt(std::string_view lease_token, const Json& card,
                                                      const Json& receipt) {
    const Json& line = card["companionVoiceDecision"];
    const std::string_view game_id = text_of(card["voiceContext"]["gameId"]);
    // The receipt must repeat the pending claim, the game and both keys of the card. Free lines
    // also give false, as they are never counted.
    if (lease_token.empty() || pending_lease_ != lease_token || game_id.empty() ||
        receipt["schemaVersion"].as_text() != "coach_voice_receipt_v1" || receipt["phase"].as_text() != "started" ||
        receipt["playbackMode"].as_text() != "audio" || receipt["gameId"].as_text() != game_id ||
        receipt["leaseToken"].as_text() != lease_token || !is_voice_payload(DecisionKind::companion, card) ||
        is_free(line) || receipt["receiptId"] != line["eventKey"] ||
        receipt["semanticKey"].as_text() != voice_budget_key(card))
        return false;
    reset_companion_voice_cap(game_id);
    // The set takes a token once, so a repeated receipt doesn't count twice.
    return counted_leases_.size() < most_lines && counted_leases_.emplace(lease_token).second;
}

}
