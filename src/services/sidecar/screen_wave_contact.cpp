/*
 * Finds where allied and enemy minions on the screen meet in the middle lane, and how long that
 * has lasted for a minimap wave without visible opponents. Minions are placed on the lane as a
 * progress from 0 to 1, then allies and enemies within reach are paired, and the pairs yield one
 * place or none. The time is carried over from the previous frame's own result, so frames have to
 * pass through here in order, each with its predecessor.
 */
#include "services/sidecar/screen_wave_contact.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "services/evidence/surely_seen.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

// The middle lane in the game's units, and how the minimap shows the map
constexpr double lane_x = 3651, lane_y = 3696, along_x = 7483, along_y = 7511;
// Dividing the dot product with the lane's direction by this gives the progress directly, with no
// square root.
constexpr double lane_length_squared = along_x * along_x + along_y * along_y;
// The full width or height of the minimap stands for about 16471 game units.
constexpr double minimap_span = 262 / 0.015907, map_left = -946.7530018230967, map_top = 15681.77531904193;
constexpr double farthest_from_lane = 900;

constexpr double usual_reach = 700, short_reach = 300;  // the short one where a minimap wave has no opponent
constexpr double narrow_fight = 0.12, cluster_reach = 0.05;
constexpr std::uint64_t longest_gap_ms = 750, longest_held_ms = 20'000;

enum class Side { enemy, even, ally };
// The bounds belong to the outer sides: 0.45 is enemy, 0.5 even and 0.55 ally.
Side side_of(double place) { return place <= 0.45 ? Side::enemy : place >= 0.55 ? Side::ally : Side::even; }

struct Minion {
    double x = 0, y = 0, progress = 0;
    bool damaged = false;
};

struct MinimapSize {
    double width = 0, height = 0;
};
std::optional<MinimapSize> minimap_size(const Json& box) {
    const auto left = box[0].as_f64(), top = box[1].as_f64(), right = box[2].as_f64(), bottom = box[3].as_f64();
    // Width and height are divisors later, so an empty or reversed box is refused.
    if (!left || !top || !right || !bottom || *right <= *left || *bottom <= *top) return {};
    return MinimapSize{*right - *left, *bottom - *top};
}

std::optional<Minion> minion_on_lane(const Json& seen, const MinimapSize& minimap) {
    const Json& point = seen["minimap_point"];
    // The point has to be within the minimap's size, counted from its corner. The conversion below
    // reads both coordinates without another check.
    if (seen["lane_region"].as_text() != "mid" || !lies_between(seen["confidence"], evidence::surely_seen, 1) ||
        !lies_between(seen["team_confidence"], 0.6, 1) || !lies_between(point[0], 0, minimap.width) ||
        !lies_between(point[1], 0, minimap.height))
        return {};
    // Picture rows grow downwards and the game's y grows upwards, hence the subtraction from
    // map_top. On a minimap of 200 by 200, the point (100, 100) becomes about (3638, 3750) from
    // the lane's start, a progress of 0.49.
    Minion minion{.x = *point[0].as_f64() * minimap_span / minimap.width + map_left - lane_x,
                  .y = map_top - *point[1].as_f64() * minimap_span / minimap.height - lane_y};
    // The clamp comes before the distance is measured, so a minion beyond an end of the lane is
    // measured from that end and not from the line drawn further.
    minion.progress = std::clamp((minion.x * along_x + minion.y * along_y) / lane_length_squared, 0.0, 1.0);
    const double off_x = minion.x - along_x * minion.progress, off_y = minion.y - along_y * minion.progress;
    if (off_x * off_x + off_y * off_y > farthest_from_lane * farthest_from_lane) return {};
    const auto health = seen["hp_ratio"].as_f64();
    // An unknown health doesn't count as damage, nor does a ratio below 0.05 or from 0.95 up.
    minion.damaged = health && *health >= 0.05 && *health < 0.95;
    return minion;
}

struct Pair {
    double middle = 0;
    std::size_t ally = 0, enemy = 0;
};

// Sets count different minions: one ally near four enemies makes four pairs, but is still one
// ally.
bool has_two_of_each(const std::vector<Pair>& pairs) {
    std::set<std::size_t> allies, enemies;
    for (const Pair& pair : pairs) {
        allies.insert(pair.ally);
        enemies.insert(pair.enemy);
    }
    return allies.size() >= 2 && enemies.size() >= 2;
}

// Where most of the pairs are, when they are one fight and not two
std::optional<double> centre_of_fight(std::vector<Pair> pairs) {
    // Two minions on each side can make four pairs, the least that the test below can accept.
    if (pairs.size() < 4) return {};
    std::ranges::sort(pairs, {}, &Pair::middle);
    // With an even number this is the upper of the two middle ones: the third of four.
    const double median = pairs[pairs.size() / 2].middle;
    const auto rest = std::ranges::stable_partition(
        pairs, [&](const Pair& pair) { return std::abs(pair.middle - median) <= cluster_reach; });
    const std::vector<Pair> cluster(pairs.begin(), rest.begin()), others(rest.begin(), rest.end());
    // At least three quarters of the pairs have to be near the median, so 6 of 8 will do and 5
    // won't. The rest must not make up a second fight.
    const bool is_one_fight =
        4 * cluster.size() >= 3 * pairs.size() && has_two_of_each(cluster) && !has_two_of_each(others);
    return is_one_fight ? std::optional(median) : std::nullopt;
}

std::optional<double> find_contact(const std::vector<Minion>& allies, const std::vector<Minion>& enemies,
                                   double reach) {
    const bool crowded = allies.size() >= 2 && enemies.size() >= 2;
    std::vector<Pair> pairs;
    double nearest = reach * reach, best = 0, first = 1, last = 0;
    for (std::size_t a = 0; a < allies.size(); ++a)
        for (std::size_t e = 0; e < enemies.size(); ++e) {
            const Minion &ally = allies[a], &enemy = enemies[e];
            const double x = ally.x - enemy.x, y = ally.y - enemy.y, distance = x * x + y * y;
            // Closeness alone isn't enough: one of the two has to be damaged, unless each team has
            // at least two minions here.
            if (distance > reach * reach || !(ally.damaged || enemy.damaged || crowded)) continue;
            const double middle = (ally.progress + enemy.progress) / 2;
            // The test for empty lets in a first pair at exactly the reach, which isn't less than
            // the starting value.
            if (pairs.empty() || distance < nearest) {
                nearest = distance;
                best = middle;
            }
            first = std::min(first, middle);
            last = std::max(last, middle);
            pairs.push_back({middle, a, e});
        }
    if (pairs.empty()) return {};
    // Pairs close together give the middle of the nearest one. Middles from 0.44 to 0.52 span 0.08
    // and pass; a wider spread has to prove a single fight, and with the short reach gives
    // nothing.
    if (last - first <= narrow_fight) return best;
    return reach == usual_reach ? centre_of_fight(std::move(pairs)) : std::nullopt;
}

const Json& mid_wave(const Json& document, std::string_view side) {
    return document["minimap_waves"]["by_side"][side]["mid"];
}

bool goes_on(const Json& document, const Json& previous, double place) {
    const Json &match = document["matchContext"], &match_before = previous["matchContext"];
    // Both ids have to be there and unchanged. Two missing ids are equal, but prove no common
    // match.
    for (std::string_view id : {"gameId", "contextId"})
        if (text_of(match[id]).empty() || match[id] != match_before[id]) return false;
    const auto place_before = previous["screenMidContactBlueProgress"].as_f64();
    return place_before && side_of(*place_before) == side_of(place);
}

std::uint64_t held_ms(const Json& previous, std::string_view side, std::uint64_t captured_ms) {
    const auto before = previous["capturedAtMs"].as_u64();
    const auto held = previous["screenMidContactHeldMs"][side].as_u64();
    // Time has to move forward, which also keeps the unsigned subtraction from wrapping. A gap
    // above 750 ms starts the count again.
    if (!before || !held || captured_ms <= *before || captured_ms - *before > longest_gap_ms) return 0;
    // The old value is capped before the addition, so a huge one can't overflow. 19800 held and
    // 500 more give 20000.
    return std::min(std::min(*held, longest_held_ms) + captured_ms - *before, longest_held_ms);
}

}

bool is_ally_only_dots_wave(const Json& wave) {
    const Json* enemies = wave.find("enemy_dots");
    return wave["source"].as_text() == "dots" && wave["enemy_front"].is_null() &&
           (!enemies || enemies->as_u64() == 0) &&
           (wave["ally_front"].is_number() || wave["ally_dots"].as_u64().value_or(0) > 0);
}

bool wave_front_agrees(const Json& wave, double place) {
    return lies_between(wave["ally_front"], 0, 1) && side_of(*wave["ally_front"].as_f64()) == side_of(place);
}

void update_screen_mid_contact(Json& document, const Json& previous) {
    if (document.is_object()) {
        // Old results go first, so that each early return below leaves the frame without a
        // contact.
        document.erase("screenMidContactBlueProgress");
        document.erase("screenMidContactHeldMs");
    }
    const Json& seen = document;
    const Json& minions = seen["minions"];
    const auto minimap = minimap_size(seen["minimap"]["box"]);
    // The degraded flag has to be an explicit false; a frame that doesn't say is refused.
    if (seen["camera_lane"].as_text() != "mid" || seen["minimap_waves"]["available"].as_bool() != true ||
        seen["degraded"].as_bool() != false || !minimap || !minions.is_array() || minions.size() < 2 ||
        minions.size() > 64)
        return;

    std::vector<Minion> allies, enemies;
    for (const Json& each : minions.items()) {
        const bool is_ally = each["team"].as_text() == "ally";
        if (!is_ally && each["team"].as_text() != "enemy") continue;
        if (auto minion = minion_on_lane(each, *minimap)) (is_ally ? allies : enemies).push_back(*minion);
    }
    const bool has_lone_wave =
        is_ally_only_dots_wave(mid_wave(seen, "blue")) || is_ally_only_dots_wave(mid_wave(seen, "red"));
    const auto place = find_contact(allies, enemies, has_lone_wave ? short_reach : usual_reach);
    const auto captured_ms = seen["capturedAtMs"].as_u64();
    if (!place || !captured_ms) return;

    const bool continued = goes_on(seen, previous, *place);
    Json held = Json::object();
    // Red counts from the other end of the lane: a place of 0.4 for blue is 0.6 for red.
    for (const auto& [side, from_side] : {std::pair<std::string_view, double>{"blue", *place}, {"red", 1 - *place}}) {
        const Json& wave = mid_wave(seen, side);
        // A new contact starts at 0. A side that fails the test gets no entry, so its time starts
        // at 0 when it next passes.
        if (is_ally_only_dots_wave(wave) && wave_front_agrees(wave, from_side))
            held.set(side, continued ? held_ms(previous, side, *captured_ms) : 0);
    }
    document.set("screenMidContactBlueProgress", *place);
    if (!held.empty()) document.set("screenMidContactHeldMs", std::move(held));
}

}
