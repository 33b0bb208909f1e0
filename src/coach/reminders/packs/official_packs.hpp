#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// The reminder packs that come with the program, each in Chinese and English.
namespace tarnivel::coach {

// {schemaVersion, packs: [{id, revision, locales: {"zh-CN": pack, "en-US": pack}}]}
const Json& official_reminder_packs();
// The same with the first revision of those packs that have changed since, so that what was installed then is known.
const Json& first_official_reminder_packs();

// An entry of such a catalogue; null when there is none.
const Json& official_pack(const Json& catalogue, std::string_view id);

// The reminder of the enemy jungler's whereabouts, as it was installed
bool is_jungler_watch_rule(const Json& rule);

// All that this reminder can say, while the player has it and has not reworded it
std::vector<std::string> jungler_watch_places(const Json& rules, std::string_view locale);

// Whether a rule for this {kind, call} needs no cooldown of its own: its source says everything once, and the program's
// own rules for it have none either.
bool call_rule_skips_cooldown(const Json& call);

}
