/*
 * Builds the payload of a rule's countdown capsule and the presentation of a reminder that stays
 * silent. `capsule_payload` first settles how long the countdown runs and gives nothing without a
 * duration or a rule id. The player only adds to it: without one, a capsule of fixed length still
 * appears, with its label.
 */
#include "coach/reminders/engine/capsule.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "coach/reminders/conditions/rule_players.hpp"

namespace tarnivel::coach {

namespace {

std::optional<double> capsule_seconds(const Json& capsule, const LivePlayer* player) {
    if (text_of(capsule["follow"]) != "respawn") return capsule["seconds"].as_f64();
    // An empty respawn time compares as less than zero, so both unknown and elapsed ones end here
    // without a countdown.
    return player && player->respawns_in > 0.0 ? player->respawns_in : std::nullopt;
}

std::optional<std::string_view> champion_of(const LivePlayer* player) {
    if (!player || player->champion.empty()) return {};
    return player->champion;
}

std::string_view label_of(const Json& rule) {
    constexpr std::size_t longest = 6;
    // A label set on the capsule is used whole; only the fallbacks, the rule's name and then its
    // text, are cut to six characters.
    if (const auto label = rule["capsule"]["label"].as_text()) return *label;
    return first_characters(rule["name"].as_text().value_or(text_of(rule["text"])), longest);
}

}

std::optional<Json> capsule_payload(const Json& rule, const LivePlayer* player, std::uint64_t now_ms) {
    constexpr double longest_sec = 300;
    const Json& capsule = rule["capsule"];
    const auto seconds = capsule.is_object() ? capsule_seconds(capsule, player) : std::nullopt;
    const auto id = rule["id"].as_text();
    if (!seconds || !id) return {};
    const auto champion = champion_of(player);
    const auto role = player ? lane_label_of(*player) : std::nullopt;
    const std::string_view wanted = text_of(capsule["show"]);
    // Lane or champion is shown only when it is known; otherwise `show` falls back to "label".
    const bool is_known = (wanted == "lane" && role) || (wanted == "champion" && champion);
    // Clamping comes before the cast, as a negative number can't be converted to an unsigned one.
    // A length of 450 seconds becomes 300000 ms.
    const auto lasts_ms = static_cast<std::uint64_t>(std::clamp(*seconds, 0.0, longest_sec) * 1000);
    // The champion is part of the id, so one rule can have separate capsules for different
    // champions.
    return Json::object({{"id", fmt::format("{}:{}", *id, champion.value_or(""))},
                         {"rule", *id},
                         {"ruleId", *id},  // by which it goes away with its rule
                         {"show", is_known ? wanted : "label"},
                         {"champion", champion},
                         {"championNames", champion_names(champion.value_or(""))},
                         {"role", role},
                         {"label", label_of(rule)},
                         {"icon", capsule["icon"]},
                         {"observedAtMs", now_ms},
                         {"expiresAtMs", now_ms + lasts_ms}});
}

Json notice_presentation(const Json& rule) {
    return Json::object(
        {{"speak", false}, {"light", rule["light"]}, {"capsule", rule["capsule"]}, {"sound", rule["sound"]}});
}

}
