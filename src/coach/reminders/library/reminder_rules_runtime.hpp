#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The list of rules that the player edits, and who must know when it changes.
namespace tarnivel::coach {

// The lines in which the running match may tell where the enemy's jungler was seen, in "zh-CN" or "en-US"
std::vector<std::string> enemy_jungler_warmup_places(const bridge::ServiceContext& context, std::string_view locale);

// Gives the running match the rules that are in force now, and tells all pages.
void publish_reminder_rules_changed(const bridge::ServiceContext& context);

// The list that the player edits. Without a deck that is switched on it is that of the loose rules, which never fire.
Json edited_reminder_rules(const bridge::ServiceContext& context);

// Whether there are new rules with branches among these
bool adds_branches(const Json& rules, const Json& current);

// Saves the edited list and gives it back. Fails with "reminders_changed" when the rules aren't those
// that the editor began with, and with "multi_reminder_paused" for new rules with branches while those are switched
// off.
Result<Json> replace_reminder_rules(const bridge::ServiceContext& context, const Json& rules,
                                    const std::optional<Json>& expected);

// Names the user, the match and the state of the library. What was begun under another key is out of date.
std::string narration_session_key(const bridge::ServiceContext& context);

// Rules that have been checked, made of the `seen` ones by somebody who took the key when he began. Loose rules that he
// didn't see stay. The caller holds the library_command_lock.
struct ReviewSource;
Result<> write_reminder_rules(const bridge::ServiceContext& context, const Json& rules, const Json& seen,
                              std::string_view session_key, const std::optional<ReviewSource>& review_source);

}
