#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/condition_kinds.hpp"

// The kinds of conditions that a reminder can have, and what their fields may hold. All of it stands in one document,
// resources/reminders/conditions.json:
//   family            which checks it belongs to. Of "map_state", the row alone says which fields there must be, unless
//                     map_state_condition_check.cpp knows better
//   engine            the first engine of packs that may have it (packs/pack_engines.hpp); without one, none may
//   needsMap          only where the minimap is seen can it be told
//   settlesBy         a state that counts once it has lasted for a second, by the "clock" or by what the "map" shows
//   editor            the conditions that the editor begins with
//   choices           the words that a field may hold
//   numbers           the bounds of its numbers, and what the editor suggests
//   checkedWhenSaved  the numbers whose bounds new rules must keep, in the order in which a fault is told
namespace tarnivel::coach {

bool condition_catalog_choices(const Json& condition);  // a known kind, with allowed values where there is a choice

enum class ConditionFamily : std::uint8_t { unknown, own, jungle, map_state, situation, flash, minions };
enum class Settling : std::uint8_t { at_once, by_clock, by_map };
struct ConditionNature {
    ConditionFamily family = ConditionFamily::unknown;
    std::uint64_t engine = 0;
    bool needs_map = false;
    Settling settles = Settling::at_once;
};
const ConditionNature& nature_of(ConditionKind kind);

const Json& number_limits_of(std::string_view kind, std::string_view field);  // null when there is none
struct NumberBounds {
    double least = 0, most = -1;  // nothing lies within them
    bool is_whole = false;
};
NumberBounds bounds_of(const Json& condition, std::string_view field);
// Whether the field is there and within its bounds: any number, or one written as a whole one
bool number_in_bounds(const Json& condition, std::string_view field);
bool whole_in_bounds(const Json& condition, std::string_view field);

// Why the jungler's call is as it is, in words
std::optional<std::string_view> jungle_locale_texts(std::string_view key, bool english);

// Champions that start fights; empty until the list has been approved.
const Json& engage_champions();

}
