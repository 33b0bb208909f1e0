/*
 * Gathers what is known about one lane into the evidence by which a gank is judged. Minion counts,
 * champion profiles, minimap icons and dead or alive states are read in turn, and health from the
 * camera is added when the camera is on this lane. Champions give points for setup and
 * vulnerability, together with the reasons for and against. Where the profiles can't be compared,
 * fixed lists of champions decide instead. Nothing is kept between calls.
 */
#include "coach/jungle/gank_lane_context.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_gank_profile.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/camera_health.hpp"
#include "coach/jungle/lane_icons.hpp"

namespace tarnivel::coach {

namespace {

// Where a champion's own games don't tell: by their abilities
constexpr std::string_view reliable_setup[] = {
    "ahri",   "alistar",  "amumu",     "annie",    "ashe",        "blitzcrank", "braum",   "camille",  "galio",
    "gragas", "leona",    "lissandra", "malphite", "malzahar",    "maokai",     "morgana", "nautilus", "neeko",
    "ornn",   "pantheon", "poppy",     "rakan",    "rell",        "renekton",   "riven",   "sejuani",  "seraphine",
    "sett",   "shen",     "skarner",   "thresh",   "twistedfate", "varus",      "vex",     "vi",       "warwick"};
// Unlike the other lists, this one is also asked for champions whose profile is known.
constexpr std::string_view ultimate_setup[] = {
    "amumu",    "annie",    "camille", "galio",   "leona", "lissandra", "malphite",    "malzahar", "maokai",
    "nautilus", "nocturne", "ornn",    "sejuani", "shen",  "skarner",   "twistedfate", "vi",       "warwick"};
// Stands in for the "enemy_often_ganked" threshold when an enemy has no comparable profile.
constexpr std::string_view low_escape[] = {"aphelios", "ashe", "brand", "chogath", "darius",   "draven",      "garen",
                                           "illaoi",   "jinx", "kayle", "kogmaw",  "malphite", "mordekaiser", "nasus",
                                           "ornn",     "sion", "varus", "veigar",  "vladimir", "xerath"};
// Stands in for the "enemy_rarely_ganked" threshold in the same way.
constexpr std::string_view high_escape[] = {
    "ahri",   "akali",   "azir",  "camille", "ezreal", "fizz",     "gnar",  "irelia", "kaisa", "kassadin", "leblanc",
    "lucian", "nidalee", "quinn", "riven",   "samira", "tristana", "vayne", "yasuo",  "yone",  "zed",      "zeri"};

// Compares exactly, so the hero must be spelled as in the lists: lower case, without spaces or
// signs.
bool is_among(std::span<const std::string_view> heroes, std::string_view hero) {
    return std::ranges::find(heroes, hero) != heroes.end();
}

// Two champions of a lane may bring the same reason. It is listed once, in the order of arrival,
// though the points of both count.
void push_unique_reason(std::vector<std::string_view>& reasons, std::string_view reason) {
    if (std::ranges::find(reasons, reason) == reasons.end()) reasons.push_back(reason);
}

// A champion who plays the lane
struct Laner {
    std::string hero;
    std::optional<double> level;
    GankProfile profile;
    std::optional<GankThresholds> usual;  // none when there are no profiles to compare with

    // Must hold before the profile's value or the thresholds are read, since either can be missing
    // on its own.
    bool has_pack() const { return profile.value && usual; }
};

// None when the record names no champion. The metric decides what the profile's value means:
// success of ganks for an ally, vulnerability for an enemy.
std::optional<Laner> laner(const Json& record, std::string_view role, std::string_view rank, GankMetric metric) {
    std::vector<std::string> names = champion_identity_from_json(record);
    if (names.empty()) return {};
    // A record may give several names. Taking the alphabetically first makes the choice
    // independent of their order.
    std::string hero = *std::ranges::min_element(names);
    const GankProfile profile = champion_gank_profile_summary(hero, role, rank, metric);
    return Laner{.hero = std::move(hero),
                 .level = json_first_number({record["level"], record["championLevel"], record["champion_level"]}),
                 .profile = profile,
                 .usual = gank_status_light_thresholds(role)};
}

// For an enemy, "gankRelative" holds his vulnerability, as that is the metric his profile was
// asked for. It is null in the fallback, while the number of games is still given.
Json lane_profile(const Laner& laner, std::string_view role) {
    return Json::object({{"role", role},
                         {"hero", laner.hero},
                         {"level", laner.level ? Json(rounded_i64(*laner.level)) : Json()},
                         {"dataSource", laner.has_pack() ? "pack" : "fallback"},
                         {"gankRelative", laner.has_pack() ? Json(laner.profile.value) : Json()},
                         {"sampleGames", laner.profile.sample_games}});
}

// Adds up to 50 points for one ally: 20 for setup and 30 for an ultimate that is known to be
// ready.
void add_ally(JungleLaneSetup& setup, const Laner& ally, const Json& record) {
    constexpr double setup_points = 20, ultimate_points = 30, ultimate_level = 6;
    const bool helps =
        ally.has_pack() ? *ally.profile.value >= ally.usual->ally_often_converts : is_among(reliable_setup, ally.hero);
    if (helps) {
        push_unique_reason(setup.support_reasons,
                           ally.has_pack() ? "ally_often_converts_ganks" : "ally_reliable_cc_or_setup");
        setup.setup_score += setup_points;
    }
    // Champions outside the list get no caution either, because nothing was expected of their
    // ultimate.
    if (!is_among(ultimate_setup, ally.hero)) return;
    const Json* ready = first_member(record, {"ultimateReady", "ultimate_ready"});
    // An unknown level counts as 0, and a missing or unreadable ready flag as not ready, so doubt
    // leads to the caution and not to points.
    if (ally.level.value_or(0) >= ultimate_level && ready && ready->as_bool() == true) {
        push_unique_reason(setup.support_reasons, "ally_level6_ultimate_setup");
        setup.setup_score += ultimate_points;
    } else {
        push_unique_reason(setup.caution_reasons, "ally_ultimate_setup_not_verified_ready");
    }
}

// With a profile there are two separate thresholds, and an enemy between them adds neither points
// nor a penalty.
void add_enemy(JungleLaneSetup& setup, const Laner& enemy) {
    constexpr double vulnerable_points = 10, escape_points = 12;
    const bool has_pack = enemy.has_pack();
    if (has_pack ? *enemy.profile.value >= enemy.usual->enemy_often_ganked : is_among(low_escape, enemy.hero)) {
        push_unique_reason(setup.support_reasons, has_pack ? "enemy_often_ganked" : "enemy_low_escape_target");
        setup.vulnerability_score += vulnerable_points;
    }
    if (has_pack ? *enemy.profile.value <= enemy.usual->enemy_rarely_ganked : is_among(high_escape, enemy.hero)) {
        push_unique_reason(setup.caution_reasons, has_pack ? "enemy_rarely_ganked" : "enemy_high_escape_target");
        // Set, not added: two enemies who escape well still cost 12, whereas two vulnerable ones
        // bring 10 each.
        setup.escape_penalty = escape_points;
    }
}

// Sums both sides over the roles of the lane and then applies the limits. A role without a
// recognised champion adds nothing.
void add_champions(JungleLaneSetup& setup, std::string_view lane, const Json& champions) {
    constexpr double strong = 20, most_setup = 45, most_vulnerability = 18;
    const std::string_view rank = text_of(champions["rankBand"]);
    const auto roles = lane_role_codes(lane);
    std::size_t with_pack = 0;
    for (std::string_view role : roles) {
        const Json &ally = champions["ally"][role], &enemy = champions["enemy"][role];
        if (const auto found = laner(ally, role, rank, GankMetric::ally_gank_relative)) {
            setup.ally_lane_heroes.push_back(lane_profile(*found, role));
            add_ally(setup, *found, ally);
            with_pack += found->has_pack();
        }
        if (const auto found = laner(enemy, role, rank, GankMetric::vulnerability)) {
            setup.enemy_lane_heroes.push_back(lane_profile(*found, role));
            add_enemy(setup, *found);
            with_pack += found->has_pack();
        }
    }
    // One missing profile on either side makes the whole lane a fallback. A lane with two roles
    // needs four profiles.
    setup.data_source = with_pack == 2 * roles.size() ? "pack" : "fallback";
    // One ally with setup is enough, as his 20 points reach the mark.
    setup.strong_setup = setup.setup_score >= strong;
    // An ally with setup and a ready ultimate has 50 points, which become 45.
    setup.setup_score = std::min(setup.setup_score, most_setup);
    // Two vulnerable enemies have 20 points, which become 18.
    setup.vulnerability_score = std::min(setup.vulnerability_score, most_vulnerability);
}

// Missing counts become 0, so the confidence has to tell an empty lane from an unseen one; it is 0
// as well when it isn't given.
void count_minions(JungleLaneSetup& setup, const Json& counts) {
    setup.ally_minions = json_first_number({counts["ally_minions"], counts["ally"]}).value_or(0);
    setup.enemy_minions = json_first_number({counts["enemy_minions"], counts["enemy"]}).value_or(0);
    // A difference that was given wins over the computed one. Without it, 6 allied and 4 enemy
    // minions make 2.
    setup.minion_delta = counts["minion_delta"].as_f64().value_or(setup.ally_minions - setup.enemy_minions);
    setup.count_confidence = json_first_number({counts["minion_count_confidence"], counts["confidence"]}).value_or(0);
}

// Progress grows from the side of ORDER towards that of CHAOS. Each team may be 0.02 short of the
// middle and still counts as even; for an unknown team the answer is no.
bool is_near_middle(std::string_view team, double progress) {
    return team == "ORDER" ? progress >= 0.48 : team == "CHAOS" && progress <= 0.52;
}

// Of several allies the one who tells more: he presses, or he is further from the middle.
void place_allies(LaneGankEvidence& evidence, std::string_view lane, const GankLaneSources& sources) {
    const auto from_middle = [](double progress) { return std::abs(progress - 0.5); };
    bool chosen_presses = false;
    for (const LaneIcon& ally : icons_in_lanes(sources.visual_evidence, "ally")) {
        if (ally.lane != lane) continue;
        const bool presses = lane_progress_pushed_for_team(sources.team, ally.progress);
        // This flag and the next gather over all allied icons in the lane, while the progress is
        // that of a single chosen ally.
        evidence.ally_pressing_by_map |= presses;
        evidence.ally_even_or_better_by_map |= is_near_middle(sources.team, ally.progress);
        // A reference to the field itself, so a later icon is compared with the one stored before
        // it. At equal distance from the middle the earlier one stays.
        const std::optional<double>& chosen = evidence.ally_map_progress;
        if (chosen && ((chosen_presses && !presses) || from_middle(*chosen) >= from_middle(ally.progress))) continue;
        evidence.ally_map_progress = ally.progress;
        chosen_presses = presses;
    }
}

// An enemy whose state can't be read is counted neither as dead nor as alive.
void count_enemies(LaneGankEvidence& evidence, std::string_view lane, const Json& champions) {
    const auto roles = lane_role_codes(lane);
    for (std::string_view role : roles)
        if (const auto is_dead = champions["enemy"][role]["dead"].as_bool())
            ++(*is_dead ? evidence.enemy_dead_count : evidence.enemy_alive_count);
    // Known when the state of each role was read: with two roles, one dead and one unreadable, 1
    // isn't 2. Without the first test, a lane with no roles would count as known.
    evidence.enemy_alive_known =
        !roles.empty() && evidence.enemy_dead_count + evidence.enemy_alive_count == roles.size();
}

}

// The lane must come in its normalized spelling, as it is compared directly with the lanes of the
// icons and of the camera.
LaneGankEvidence build_gank_lane_context(std::string_view lane, const GankLaneSources& sources) {
    constexpr double clear_lead = 3;
    // The team is trimmed once here, because the comparisons with "ORDER" and "CHAOS" are exact.
    const GankLaneSources own{sources.minion_counts, sources.visual_evidence, sources.champions, trim(sources.team),
                              sources.camera_lane};
    LaneGankEvidence evidence{
        .teammates = ally_lane_unit_state(own.champions, lane),
        .teammates_seen = champion_lane_position(own.visual_evidence, own.champions, own.team, lane),
        .camera_lane_matches = normalize_lane(own.camera_lane) == lane};
    count_minions(evidence.setup, own.minion_counts[lane]);
    add_champions(evidence.setup, lane, own.champions);
    place_allies(evidence, lane, own);
    count_enemies(evidence, lane, own.champions);
    // Health read by the camera belongs to the lane it looks at. For another lane the lowest enemy
    // health stays empty, which readers must take as unknown.
    if (evidence.camera_lane_matches) {
        evidence.enemy_health_min = camera_enemy_health(own.visual_evidence, own.champions, lane);
        // Needs count_minions() to have run. A lead of 3 counts as pressing, a lead of 2 doesn't.
        evidence.ally_pressing_by_camera_minions =
            evidence.minions_are_counted() && evidence.setup.minion_delta >= clear_lead;
    }
    return evidence;
}

}
