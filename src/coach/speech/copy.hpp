#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The coach's recurring lines in both languages. They are fixed: their sound can be made ahead, and a line is known by
// its exact text. Only "en-US" is English; every other locale is Chinese.
namespace tarnivel::coach {

std::string_view lookup_copy_text(std::string_view id, std::string_view locale);  // empty when there is none

std::string resource_copy_text(std::string_view objective, bool english);     // a great monster appears soon
std::optional<int> objective_advisory_lead_secs(std::string_view objective);  // how soon, as that line says
std::string return_copy_text(std::string_view role, std::string_view locale);
std::string_view supply_copy_text(std::string_view cause, bool english);

// Of notices
std::string advisor_notice_speech_text(const Json& notice, bool english);
std::string ward_notice_speech_text(const Json& notice, bool english);
std::string equipment_notice_speech_text(const Json& notice, bool english);

// How long spoken lines of a monster or a returning laner take, and how far ahead they come; null without an entry.
const Json& copy_reference_entry(std::string_view key);
Json build_copy_reference(const Json& entry);

bool is_custom_sentence_notice(const Json& decision);  // one sentence of a longer text of the player's own
std::size_t max_speech_chars(const Json& decision, bool english);
bool notice_speech_too_long(const Json& decision, bool english);

Json voice_warmup_texts(std::string_view locale);

// Marks a card's speech as one of the fixed lines, where it is one and fits the decision.
void attach_fixed_line(Json& card);

}
