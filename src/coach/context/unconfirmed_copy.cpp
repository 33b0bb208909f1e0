/*
 * Tells from a filled-in copy id whether its wording asks the player to look at something first.
 * The id is cut at its dots and compared segment by segment with a fixed list of key templates;
 * one that fits as a whole is enough. The list is written out by hand here, so a wording counts as
 * unconfirmed only if its template stands in it, down to the variant number. Whoever adds or
 * renumbers such a wording must change the list too.
 */
#include <algorithm>
#include <string_view>
#include "base/core/text.hpp"
#include "coach/context/status_copy.hpp"

namespace tarnivel::coach {

namespace {

// A segment in braces stands for any text between two dots.
constexpr std::string_view unconfirmed_copy[] = {
    "top_status.supply_check.prepare.{lane}",
    "top_status.push_lane.prepare.{lane}",
    "top_status.teamfight.prepare.enemy_locations.{lane}",
    "top_status.teamfight.prepare.nearby_team_ready.{lane}",
    "top_status.teamfight.prepare.other.{lane}.v0",
    "top_status.teamfight.prepare.other.{lane}.v1",
    "top_status.teamfight.prepare.other.{lane}.v2",
    "top_status.recall.prepare.{lane}.v1",
    "top_status.recall.prepare.{lane}.v3",
    "top_status.sidewave.prepare.{lane}.v1",
    "top_status.sidewave.prepare.{lane}.v2",
    "top_status.sidewave.prepare.{lane}.v3",
    "top_status.resource_support.prepare.other.{lane}.v4",
    "top_status.resource_support.prepare.other.{lane}.v5",
    "top_status.resource_support.prepare.other.{lane}.v6",
    "top_status.resource_support.prepare.other.{lane}.v7",
    "top_status.resource_support.prepare.other.{lane}.v8",
    "top_status.advanced.prepare.teleport.{action}.{lane}.v0",
    "top_status.advanced.prepare.teleport.{action}.{lane}.v1",
    "top_status.advanced.prepare.teleport.{action}.{lane}.v2",
    "top_status.advanced.prepare.teleport.{action}.{lane}.v3",
    "top_status.advanced.prepare.other.{action}.{lane}.v0",
    "top_status.advanced.prepare.other.{action}.{lane}.v1",
    "top_status.advanced.prepare.other.{action}.{lane}.v2",
    "top_status.advanced.prepare.other.{action}.{lane}.v3",
    "top_status.advanced.prepare.other.{action}.{lane}.v4",
    "top_status.advanced.prepare.other.{action}.{lane}.v5",
    "top_status.advanced.prepare.other.{action}.{lane}.v6",
    "top_status.advanced.prepare.other.{action}.{lane}.v7",
    "top_status.advanced.prepare.self.{action}.{lane}.v1",
    "top_status.advanced.prepare.self.{action}.{lane}.v2",
    "trade_copy.{role}.short_trade.missing.opponent_identity.{lane}",
    "trade_copy.{role}.short_trade.missing.opponent_health.{lane}",
    "trade_copy.{role}.short_trade.missing.equipment_economy.{lane}",
    "trade_copy.{role}.short_trade.missing.wave_not_worse.{lane}",
    "trade_copy.{role}.short_trade.missing.self_health.{lane}",
    "trade_copy.{role}.short_trade.missing.self_resource.{lane}",
    "trade_copy.{role}.short_trade.missing.level_not_worse.{lane}",
    "trade_copy.{role}.short_trade.missing.positive_trade_advantage.{lane}",
    "trade_copy.{role}.short_trade.missing.trade_advantage.{lane}",
    "trade_copy.{role}.short_trade.missing.enemy_jungle_side_unconfirmed.{lane}",
    "role_status.supply_check.prepare.{role}.{lane}",
    "role_status.follow_fight.prepare.{role}.{lane}.v4",
    "role_status.follow_fight.prepare.{role}.{lane}.v5",
    "role_status.follow_fight.prepare.{role}.{lane}.v6",
    "role_status.follow_fight.prepare.{role}.{lane}.v7",
    "role_status.follow_fight.prepare.{role}.{lane}.v8",
    "role_status.recall.prepare.{role}.{lane}.v1",
    "role_status.recall.prepare.{role}.{lane}.v3",
    "role_status.resource_support.prepare.{role}.{lane}.v4",
    "role_status.resource_support.prepare.{role}.{lane}.v5",
    "role_status.resource_support.prepare.{role}.{lane}.v6",
    "role_status.resource_support.prepare.{role}.{lane}.v7",
    "role_status.resource_support.prepare.{role}.{lane}.v8",
    "role_status.bot_short_trade.prepare.{role}.{lane}",
    "role_conclusion.missing.recall_or_supply.{role}.{lane}",
    "role_conclusion.missing.local_numbers.{role}.{lane}",
    "role_conclusion.missing.self_health+self_resource.{role}.{lane}",
    "role_conclusion.missing.lane_position_safe+safe_entry+safe_approach+safe_reset.{role}.{lane}",
    "role_conclusion.missing.partner_alive_or_near.adc.{role}.{lane}",
    "role_conclusion.missing.partner_alive_or_near.support.{role}.{lane}",
    "role_conclusion.missing.partner_health+partner_resource.{role}.{lane}",
    "role_conclusion.missing.wave_can_leave.{role}.{lane}",
    "role_conclusion.missing.other.{role}.{lane}",
    "top_status.{action}.prepare.{lane}.stabilizing.v0",
    "top_status.{action}.prepare.{lane}.stabilizing.v1",
    "{state_key}.self_state_verify.v1",
    "{role}.supply_check.official.v0",
    "{role}.supply_check.official.v1",
    "{state_key}.verifying.v0",
    "{state_key}.verifying.v1",
};

// The name in the braces isn't checked: "{lane}" takes "mid" as well as any other text, as long as
// there is some. A plain segment must be equal to the letter, and a plus sign is part of it:
// "self_health+self_resource" is one segment and doesn't fit "self_health". Because equality is
// tried first, a template that hasn't been filled in fits itself.
bool segment_matches(std::string_view pattern, std::string_view segment) {
    return pattern == segment || (pattern.starts_with('{') && pattern.ends_with('}') && !segment.empty());
}

}

// "top_status.recall.prepare.mid.v1" fits the template with {lane} in fourth place and gives true.
// The same id with ".v2" gives false, since for recall only v1 and v3 are listed. An empty id
// gives false too, as even the shortest templates have three segments.
bool is_unconfirmed_copy(std::string_view copy_id) {
    // The id is cut once, before the search, while each template is cut when its turn comes.
    const auto segments = split(copy_id, '.');
    return std::ranges::any_of(unconfirmed_copy, [&](std::string_view pattern) {
        // Ranges of different length are never equal, so a template doesn't fit a longer id that
        // merely starts like it. This matters for the templates that begin with a placeholder:
        // "{state_key}.verifying.v0" takes "low_health.verifying.v0", but a state key with a dot
        // in it would make four segments and fit no longer.
        return std::ranges::equal(split(pattern, '.'), segments, segment_matches);
    });
}

}
