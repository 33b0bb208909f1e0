/*
 * Gives each hero of a frame a record that names its champion when team and level fit exactly one
 * player, or says why not. stamp_hero_level_identities does this when the frame comes in and may
 * save the enemies' levels in the document. If the match data was too far from the frame,
 * resolve_hero_level_identity tries again with newer data and compares it with what was saved.
 * bound_level_identity_champion checks a record against its frame, match and age before the name
 * is used.
 */
#include "services/sidecar/level_identity.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/evidence/surely_seen.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

// The age limit holds for the frame and for the match data separately, both measured against now.
constexpr std::uint64_t stale_after_ms = 3000;
// The skew is the distance between those two clocks. Names are given only within the usual one;
// the longer one serves only to save levels for a later comparison.
constexpr std::uint64_t usual_skew_ms = 1500, longest_skew_ms = 3000;
constexpr std::uint64_t resolution_ends_ms = 1500;
constexpr std::uint64_t highest_level = 18;
// match_hero goes through all heroes for each hero, so their number is bounded.
constexpr std::size_t most_heroes = 64;
constexpr std::string_view too_far_apart = "stale_or_unaligned_observations";
constexpr std::string_view levels_before_capture = "nativeEnemyLevelsBeforeCapture";

bool is_level(const Json& value) {
    const auto level = value.as_u64();
    return level && *level >= 1 && *level <= highest_level;
}

bool is_champion_key(std::string_view key) {
    return !key.empty() && std::ranges::all_of(key, [](char c) { return is_ascii_digit(c) || (c >= 'a' && c <= 'z'); });
}

// Full teams are required, since a missing player could share a level that looks unique. With the
// total and the enemies counted, the allies are right too. isDead only has to be present here;
// match_hero looks at its value.
bool is_valid_roster(std::span<const Json> roster) {
    std::set<std::string_view> keys;
    for (const Json& entry : roster) {
        const std::string_view key = text_of(entry["championKey"]);
        if (!is_champion_key(key) || !keys.insert(key).second || !one_of(entry["team"], {"ally", "enemy"}) ||
            !is_level(entry["level"]) || !entry["isDead"].as_bool())
            return false;
    }
    return roster.size() == 2 * team_size &&
           std::ranges::count(roster, "enemy", [](const Json& entry) { return text_of(entry["team"]); }) == team_size;
}

// Whose health bar it is, or why that can't be told
struct HeroMatch {
    std::string_view reason;
    // Points into the roster of the context and owns nothing, so a match must not outlive it.
    const Json* player = nullptr;
};

// Hero and player must both be the user's own or both be someone else's. If the own hero's level
// fits another champion, or another hero's level fits the own champion, the match is refused.
// Without a bound own identity nothing can contradict.
bool contradicts_own_identity(const Json& document, const Json& context, const Json& hero, const Json& player) {
    const Json& own = document["self_identity_binding"];
    if (own["status"].as_text() != "bound") return false;
    return (hero["id"] == own["heroId"]) != (context["selfChampionKey"] == player["championKey"]);
}

// The first check that fails gives the reason. A match needs uniqueness on both sides: with two
// enemies at level 9 an enemy bar showing 9 stays unknown, and so it does with one such enemy but
// two such bars.
HeroMatch match_hero(const Json& document, const Json& context, const Result<std::span<const Json>>& roster,
                     const Json& hero) {
    if (!roster) return {roster.error().cause()};
    const auto level = read_hero_level(hero);
    if (!level) return {"unreadable_level"};
    const Json &team = hero["team"], &id = hero["id"];
    if (!one_of(team, {"ally", "enemy"})) return {"unknown_team"};
    if (text_of(id).empty()) return {"invalid_hero_id"};
    const auto heroes = document["heroes"].items();
    // The id must occur exactly once, or a record couldn't be tied to one bar. Too many heroes end
    // with the same reason.
    if (heroes.size() > most_heroes ||
        std::ranges::count_if(heroes, [&](const Json& other) { return other["id"] == id; }) != 1)
        return {"duplicate_hero_id"};

    const auto fits = [&](const Json& player) { return player["team"] == team && player["level"].as_u64() == level; };
    const auto player = std::ranges::find_if(*roster, fits);
    // The iterator is only followed after this line, which makes sure that something was found.
    if (std::ranges::count_if(*roster, fits) != 1) return {"official_level_not_unique"};
    // A player whose state can't be read counts as dead too.
    if ((*player)["isDead"].as_bool() != false) return {"official_candidate_dead"};
    // This takes the raw reading, not read_hero_level: even a doubtful 9 on another bar of the
    // team is enough to prevent a match.
    const auto reads_the_same = [&](const Json& other) {
        return other["team"] == team && other["level_reading"]["level"].as_u64() == level;
    };
    if (std::ranges::count_if(heroes, reads_the_same) != 1) return {"multiple_plates_same_level"};
    if (contradicts_own_identity(document, context, hero, *player)) return {"self_identity_conflict"};
    return {"unique_team_level", &*player};
}

// Besides the result, the record keeps the frame, the clocks and the match it was made from.
// bound_level_identity_champion compares these later, so a field renamed here must be renamed
// there.
Json identity_record(const Json& document, const Json& context, const Json& hero, const HeroMatch& match) {
    const Json& told = document["matchContext"];
    Json record = Json::object({{"schemaVersion", "hero_level_identity_v1"},
                                {"method", "unique_official_level_v1"},
                                {"status", match.player ? "bound" : "unknown"},
                                {"champion", match.player ? (*match.player)["championKey"] : Json()},
                                {"reason", match.reason},
                                {"heroId", hero["id"]},
                                {"sourceFrameId", document["frame_id"]},
                                {"capturedAtMs", document["capturedAtMs"]},
                                {"contextId", told["contextId"]},
                                {"gameId", told["gameId"]},
                                {"level", read_hero_level(hero)},
                                {"observedAtMs", context["observedAtMs"]},
                                {"confidenceKind", "conditional_rule_not_probability"}});
    if (match.player) record.set("team", hero["team"]);
    return record;
}

// Only enemies whose sole obstacle was the timing get a second try. The reason text works as a
// state here, so it has to be the same constant that check_official_alignment fails with.
bool can_be_resolved(const Json& hero) {
    const Json& identity = hero["level_identity"];
    return hero["team"].as_text() == "enemy" && identity["status"].as_text() == "unknown" &&
           identity["reason"].as_text() == too_far_apart && lies_between(hero["hp_ratio"], 0, 1) &&
           read_hero_level(hero);
}

// Records are replaced one by one while match_hero reads the whole list. That works because
// matching doesn't look at level_identity, so the order of the heroes has no influence.
void identify_heroes(Json& document, const Json& context, const Result<std::span<const Json>>& roster,
                     bool (*is_due)(const Json&)) {
    for (Json& hero : document.member("heroes").items())
        if (hero.is_object() && is_due(hero))
            hero.set("level_identity",
                     identity_record(document, context, hero, match_hero(document, context, roster, hero)));
}

Json enemy_levels(std::span<const Json> roster) {
    Json enemies = Json::array();
    for (const Json& entry : roster)
        if (entry["team"].as_text() == "enemy") enemies.push(entry);
    // Sorted by champion, so two rosters that differ only in order compare equal. The entries are
    // kept whole, so a change of isDead makes them unequal as well as a change of level.
    std::ranges::sort(enemies.items(), {}, [](const Json& entry) { return text_of(entry["championKey"]); });
    return enemies;
}

}

// The order of the checks decides the reason, and only the timing reason allows a later try. The
// span points into the context, which must outlive it.
Result<std::span<const Json>> check_official_alignment(const Json& document, const Json& context, std::uint64_t now_ms,
                                                       std::uint64_t max_skew_ms) {
    if (context.is_null()) return fail("missing_official_context");
    const Json &captured = document["capturedAtMs"], &observed = context["observedAtMs"];
    if (!captured.as_u64()) return fail("missing_capture_clock");
    if (!observed.as_u64()) return fail("missing_official_clock");
    // With a frame from 10000 and match data from 8000 the skew is 2000: too much for a limit of
    // 1500, allowed with 3000.
    if (context["active"].as_bool() != true || document["degraded"].as_bool() == true ||
        !is_recent(captured, now_ms, stale_after_ms) || !is_recent(observed, now_ms, stale_after_ms) ||
        ms_apart(*captured.as_u64(), *observed.as_u64()) > max_skew_ms)
        return fail(std::string(too_far_apart));
    if (document["captureClockSource"].as_text() == "offline_image_load")
        return fail("offline_pixels_without_aligned_official_recording");

    const Json& told = document["matchContext"];
    // Two absent context ids would compare equal, so an empty one is refused explicitly.
    if (told["status"].as_text() != "active" || told["contextId"] != context["contextId"] ||
        told["gameId"] != context["gameId"] || text_of(context["contextId"]).empty())
        return fail("context_mismatch");
    const Json& roster = context["levelRoster"];
    if (!roster.is_array()) return fail("missing_official_levels");
    if (!is_valid_roster(roster.items())) return fail("incomplete_or_ambiguous_official_roster");
    return roster.items();
}

// Schema, method, status, score, margin and the hero's own confidence must all pass. A score of
// 0.7 yields no level, however clear the margin.
std::optional<std::uint64_t> read_hero_level(const Json& hero) {
    const Json& reading = hero["level_reading"];
    const bool is_sure = reading["schemaVersion"].as_text() == "hero_level_reading_v1" &&
                         reading["method"].as_text() == "badge_digit_templates_v1" &&
                         reading["status"].as_text() == "read" && lies_between(reading["score"], 0.8, 1) &&
                         lies_between(reading["margin"], 0.08, 1) &&
                         lies_between(hero["confidence"], evidence::surely_seen, 1);
    return is_sure && is_level(reading["level"]) ? reading["level"].as_u64() : std::nullopt;
}

void stamp_hero_level_identities(Json& document, const Json& context, std::uint64_t now_ms) {
    // Saved levels must belong to this stamping; old ones could confirm a name wrongly later on.
    document.erase(levels_before_capture);
    // Every hero object gets a record, even when the alignment failed; the reason then tells why.
    identify_heroes(document, context, check_official_alignment(document, context, now_ms, usual_skew_ms),
                    [](const Json&) { return true; });

    const auto captured = document["capturedAtMs"].as_u64(), observed = context["observedAtMs"].as_u64();
    // Saved levels have to be from before the capture or the same moment, so newer match data
    // isn't saved.
    if (!level_resolution_due(document, now_ms) || !observed || *observed > captured) return;
    // Here the wider limit applies: data 2000 ms older than the frame was refused for naming
    // above, yet is good enough to save.
    if (const auto roster = check_official_alignment(document, context, now_ms, longest_skew_ms))
        document.set(levels_before_capture, enemy_levels(*roster));
}

bool level_resolution_due(const Json& document, std::uint64_t now_ms) {
    return is_recent(document["capturedAtMs"], now_ms, resolution_ends_ms) &&
           std::ranges::any_of(document["heroes"].items(), can_be_resolved);
}

void resolve_hero_level_identity(Json& document, const Json& context, std::uint64_t now_ms) {
    const auto captured = document["capturedAtMs"].as_u64(), observed = context["observedAtMs"].as_u64();
    // Now the match data must not be older than the frame, so that the saved levels and these
    // enclose the capture.
    if (!level_resolution_due(document, now_ms) || !observed || *observed < captured) return;
    const auto roster = check_official_alignment(document, context, now_ms, usual_skew_ms);
    // An enemy at level 9 both before and after the capture was at 9 during it, as levels don't
    // fall. If anything differs, or nothing was saved, the records stay as they are.
    if (roster && document[levels_before_capture] == enemy_levels(*roster))
        identify_heroes(document, context, roster, can_be_resolved);
}

// A record counts only on the hero, frame and match it was made for, so one copied to another
// frame is refused. The level is read again and must still agree, and after 3000 ms the name
// lapses even if nothing else changed.
std::string_view bound_level_identity_champion(const Json& document, const Json& hero, std::uint64_t now_ms) {
    const Json &identity = hero["level_identity"], &told = document["matchContext"];
    const bool counts = identity["schemaVersion"].as_text() == "hero_level_identity_v1" &&
                        identity["method"].as_text() == "unique_official_level_v1" &&
                        identity["status"].as_text() == "bound" && identity["heroId"] == hero["id"] &&
                        identity["team"] == hero["team"] && identity["sourceFrameId"] == document["frame_id"] &&
                        identity["capturedAtMs"] == document["capturedAtMs"] &&
                        identity["contextId"] == told["contextId"] && identity["gameId"] == told["gameId"] &&
                        is_recent(identity["observedAtMs"], now_ms, stale_after_ms) &&
                        is_recent(identity["capturedAtMs"], now_ms, stale_after_ms) &&
                        identity["level"] == Json(read_hero_level(hero)) && document["degraded"].as_bool() != true;
    return counts ? text_of(identity["champion"]) : "";
}

}
