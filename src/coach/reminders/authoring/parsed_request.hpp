#pragma once
#include "coach/reminders/authoring/reminder_request.hpp"

// What the service understood of a sentence. It is checked strictly: what breaks a rule counts as not understood.
namespace tarnivel::coach {

std::optional<LocalReminderRequest> parse_rule_reading(const Json& reading);
Json request_reading(const LocalReminderRequest& request);  // the other way, without how the reminder looks and sounds

// Which words of the sentence each condition, the light and what is said come from: [{target, index, span, occurrence}]
Json normalize_provenance(const Json& provenance, std::string_view sentence, std::size_t conditions);

// A long text is understood sentence by sentence. Each result must name the one that it comes from; gives its place.
std::optional<std::uint64_t> source_sentence_index(const Json& branch, std::string_view text);

// Whom a text speaks to: "打野：…", "上单阿狸：…"
std::optional<std::string_view> addressed_role_from_prefix(std::string_view text);

// Whether one speaks of a counter-gank and the other of guarding against one
bool counter_gank_polarity_differs(std::string_view source, std::string_view understood);

}
