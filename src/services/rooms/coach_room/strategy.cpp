/*
 * Builds the strategy section from an analysis whose facts may stand in several places and under
 * several names. Sources chooses a place for each subject once, and the builders then read from
 * there, clip what they find and give null for a list without entries, so that its key can be left
 * out. The power curve takes the longest way: it is read into three phases, brought to a scale of
 * 0 to 100 and rounded. The Chinese labels are passed on as they stand.
 */
#include "services/rooms/coach_room/strategy.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include "base/core/numbers.hpp"
#include "services/rooms/room_values.hpp"

namespace tarnivel::rooms {

namespace {

struct Phase {
    std::string_view key, label, window, letter;  // the letter tells the phase in Chinese labels
};
// The place in this array is also the index into a Curve. The order from early to late matters,
// because sampling a list and placing unnamed points both count on 0, 1 and 2 being early, mid and
// late.
constexpr std::array<Phase, 3> phases{
    {{"early", "前期", "0–15 分钟", "前"}, {"mid", "中期", "15–28 分钟", "中"}, {"late", "后期", "28 分钟后", "后"}}};

struct Trait {
    std::string_view key, label;
};
// Only these traits are taken from a comparison, and they are shown in this order.
constexpr Trait traits[] = {{"engage", "开团"}, {"frontline", "前排"},
                            {"burst", "爆发"},  {"sustained_damage", "持续输出"},
                            {"peel", "保护"},   {"scaling", "后期"}};

using Curve = std::array<std::optional<double>, phases.size()>;

// Where the facts may stand
struct Sources {
    // The references are set in the order in which the members are declared, and later ones read
    // earlier ones: recommendation needs dashboard, and team needs both. Moving a declaration
    // could make one read a reference that isn't set yet. The recommendation falls back to the
    // dashboard itself, so that facts lying directly in it are found too. The analysis must
    // outlive this object.
    explicit Sources(const Json& all)
        : input(all),
          dashboard(all["dashboard"]),
          recommendation(first_value({dashboard["bp_recommendation"], all["bp_recommendation"], dashboard})),
          team(first_value({all["team_strategy"], dashboard["team_strategy"], recommendation["team_strategy"]})),
          plan(first_value({all["master_plan"], dashboard["master_plan"]})),
          overview(first_value({recommendation["overview"], dashboard["overview"], all["overview"]})),
          forecast(
              first_value({recommendation["match_forecast"], dashboard["match_forecast"], all["match_forecast"]})) {}

    const Json &input, &dashboard, &recommendation, &team, &plan, &overview, &forecast;
};

std::string either(std::string first, std::string second) { return first.empty() ? second : first; }

void add_headlines(Json& section, const Sources& from) {
    // Worked out before the headline, because it stands in when the team strategy has no title.
    // The same sentence may then appear in both, cut to 100 characters there and to 320 here.
    const std::string condition = either(first_text(from.team, {"win_condition", "winCondition"}),
                                         first_text(from.plan, {"global_win_condition", "winCondition"}));
    set_present(section, "headline", clip_text(either(first_text(from.team, {"title", "headline"}), condition), 100));
    set_present(section, "winCondition", clip_text(condition, 320));
    set_present(section, "summary",
                clip_text(either(first_text(from.team, {"summary", "description"}),
                                 first_text(from.overview, {"summary", "match_identity", "identity"})),
                          320));
    set_present(section, "risks",
                text_list(first_value({from.team["risks"], from.plan["threats"]}), {.items = 6, .characters = 240}));
}

Json phase_plan(const Phase& phase, const Json& source) {
    constexpr std::size_t most_steps = 6, step_length = 180, most_details = 3;
    Json plan = Json::object({{"phase", phase.key}, {"label", phase.label}});
    set_present(plan, "title", clip_text(first_text(source, {"title", "action", "recommendation"}), 80));
    set_present(plan, "summary",
                clip_text(first_text(source, {"action", "recommendation", "opportunity", "fallback"}), 280));
    Json::Items steps = text_list(first_value(source, {"do", "operatives"}), {most_steps, step_length});
    // Details only fill the room that the steps have left: after five steps, one more fits. No
    // more than three details are looked at, including those without text.
    for (const Json& detail : first_items(source["action_details"], most_details))
        if (const std::string text = first_text(detail, {"text"}); !text.empty() && steps.size() < most_steps)
            steps.emplace_back(clip_text(text, step_length));
    set_present(plan, "steps", std::move(steps));
    return plan;
}

Json execution(const Sources& from) {
    const Json& strategies = first_value({from.team["strategies"], from.recommendation["strategies"],
                                          from.dashboard["strategies"], from.input["strategies"]});
    Json plans;
    // Only the first way listed for a phase is shown. A phase without any is left out, so a plan
    // has to be recognised by its phase key and not by its position.
    for (const Phase& phase : phases)
        if (const Json& ways = strategies[phase.key]; ways.is_array() && !ways.empty())
            plans.push(phase_plan(phase, ways[0]));
    return plans;
}

Json roles(const Json& team) {
    const Json& jobs = first_value(team, {"role_assignments", "responsibilities", "roles"});
    Json found;
    for (const std::string_view role : {"TOP", "JUNGLE", "MID", "ADC", "SUPPORT"}) {
        // A job is either a plain sentence or an object with the sentence in one of its fields;
        // the role's name may be in upper or lower case.
        const Json& job = first_value(jobs, {role, ascii_lower(role)});
        const std::string text = job.is_text() ? std::string(trim(text_of(job)))
                                               : first_text(job, {"summary", "text", "responsibility", "action"});
        if (!text.empty()) found.push(Json::object({{"role", role}, {"summary", clip_text(text, 280)}}));
    }
    return found;
}

Json comparison(const Sources& from) {
    const Json& source = first_value({from.overview["composition_comparison"], from.overview["compositionComparison"],
                                      from.dashboard["composition_comparison"], from.input["composition_comparison"]});
    Json found;
    for (const Trait& trait : traits) {
        const Json& value = source[trait.key];
        auto ours = read_number(first_value(value, {"ours", "ally"}));
        // A trait may also be a bare number, which is then ours: a burst of 7 gives ours 7 and
        // enemy null. Unlike the power curve, these numbers are not rescaled.
        if (!ours) ours = read_number(value);
        const auto enemy = read_number(first_value(value, {"enemy", "theirs"}));
        if (ours || enemy)
            found.push(Json::object({{"key", trait.key}, {"label", trait.label}, {"ours", ours}, {"enemy", enemy}}));
    }
    return found;
}

// Limits but doesn't convert: 130 becomes 100, while 0.54 stays 0.54. A missing value stays
// missing instead of turning into 0.
std::optional<double> percentage(std::optional<double> value) {
    if (value) value = std::clamp(*value, 0.0, 100.0);
    return value;
}

Json synergy_chain_entry(const Json& chain) {
    if (chain.is_text()) {
        // A bare sentence has no title of its own, so it gets a fixed one.
        const std::string text = clip_text(text_of(chain), 240);
        return text.empty() ? Json() : Json::object({{"title", "核心配合"}, {"summary", text}});
    }
    Json entry = Json::object();
    set_present(entry, "title", clip_text(first_text(chain, {"title", "name"}), 80));
    set_present(entry, "summary", clip_text(first_text(chain, {"summary", "detail", "description", "text"}), 240));
    set_present(entry, "winRate", percentage(first_number(chain, {"winRate", "win_rate"})));
    Json champions;
    for (const Json& champion : first_items(chain["champions"], 5))
        if (Json hero = hero_summary(champion); !hero.is_null()) champions.push(std::move(hero));
    set_present(entry, "champions", std::move(champions));
    return entry;
}

Json synergy_chains(const Sources& from) {
    const Json& source =
        first_value({from.team["synergy_chains"], from.team["synergyChains"], from.recommendation["synergy_chains"],
                     from.input["synergyChains"], from.overview["core_chain"]});
    Json chains;
    const auto add = [&](const Json& chain) {
        if (Json entry = synergy_chain_entry(chain); !entry.empty()) chains.push(std::move(entry));
    };
    // A source that isn't a list is taken as a single chain.
    if (!source.is_array()) add(source);
    for (const Json& chain : first_items(source, 6)) add(chain);
    return chains;
}

// Takes the lower middle where there are two: of four values, those at 0, 1 and 3. Two values give
// the first one for mid as well, and a single value fills all three phases.
Curve sample_first_middle_last(const Json& list) {
    const std::size_t count = list.items().size();
    if (count == 0) return {};
    return {read_number(list[0]), read_number(list[(count - 1) / 2]), read_number(list[count - 1])};
}

// The first key that holds a list decides, even if no number can be read from it; the later keys
// are not tried then.
Curve curve_from_array_key(const Json& value, Keys keys) {
    for (const std::string_view key : keys)
        if (value[key].is_array()) return sample_first_middle_last(value[key]);
    return {};
}

// By its name in either language, else by its place in the list
std::size_t phase_of_point(const Json& point, std::size_t place, std::size_t count) {
    const std::string name = first_text(point, {"phase", "key", "label"});
    const std::string lower = to_lower(name);
    // Phases are tested from early to late, so a name that fits two goes to the earlier: 中后期
    // counts as mid. The letter is looked for in the name as given, the key in its lower-case
    // form.
    for (std::size_t phase = 0; phase < phases.size(); ++phase)
        if (lower.contains(phases[phase].key) || name.contains(phases[phase].letter)) return phase;
    // Up to three points are taken in turn, so two unnamed ones are early and mid, not early and
    // late.
    if (count <= phases.size()) return place;
    // With more points, only the two ends are early and late, and all between are mid: of five,
    // those at 1, 2 and 3.
    return place == 0 ? 0 : place == count - 1 ? 2 : 1;
}

struct Strength {
    Curve ours, enemy;
};

// Understands three shapes: a list of points, a list of plain numbers, which are all ours, and an
// object with either a number for each phase or a list for each side.
Strength strength_over_time(const Json& curve) {
    Strength strength;
    const auto points = curve.items();
    // One object is enough to make it a list of points. Other items are skipped, but still count
    // when a point is placed by its position.
    if (std::ranges::any_of(points, &Json::is_object)) {
        for (std::size_t place = 0; place < points.size(); ++place) {
            const Json& point = points[place];
            if (!point.is_object()) continue;
            const std::size_t phase = phase_of_point(point, place, points.size());
            // Points of the same phase replace each other and the last one stands. Of five unnamed
            // points, mid ends up with the one at 3.
            strength.ours[phase] = first_number(point, {"score", "value", "my", "ally"});
            strength.enemy[phase] = first_number(point, {"enemy_score", "enemyScore", "enemy"});
        }
        return strength;
    }
    if (curve.is_array()) return {.ours = sample_first_middle_last(curve), .enemy = {}};
    for (std::size_t phase = 0; phase < phases.size(); ++phase)
        strength.ours[phase] = read_number(curve[phases[phase].key]);
    // A single number under a phase key is enough to keep these lists out; they are read only when
    // all three phases are missing.
    if (strength.ours == Curve()) strength.ours = curve_from_array_key(curve, {"my", "ally", "scores"});
    strength.enemy = curve_from_array_key(curve, {"enemy", "opponent"});
    return strength;
}

// Services count to 1, to 10 or to 100.
void scale_to_hundred(Curve& curve) {
    double largest = 0;
    for (const auto& value : curve) largest = std::max(largest, std::abs(value.value_or(0)));
    // The largest value decides for the whole curve, so the phases keep their proportions: 0.4,
    // 0.5, 0.6 become 40, 50, 60, and 4, 6, 8 become 40, 60, 80, while 45, 55, 60 stay. A curve
    // that peaks at exactly 1 is read as fractions.
    const double scale = largest <= 1 ? 100 : largest <= 10 ? 10 : 1;
    for (auto& value : curve) value = percentage(value ? std::optional(*value * scale) : value);
}

Json phase_strength(const Json& power_curve) {
    Strength strength = strength_over_time(power_curve);
    // Each side finds its own scale, so that 0.6 for us and 55 for the enemy become 60 and 55.
    scale_to_hundred(strength.ours);
    scale_to_hundred(strength.enemy);
    const auto whole = [](std::optional<double> value) { return value ? Json(rounded_i64(*value)) : Json(); };
    Json found;
    for (std::size_t phase = 0; phase < phases.size(); ++phase)
        if (strength.ours[phase] || strength.enemy[phase])
            found.push(Json::object({{"phase", phases[phase].key},
                                     {"label", phases[phase].label},
                                     {"summary", phases[phase].window},
                                     {"ours", whole(strength.ours[phase])},
                                     {"enemy", whole(strength.enemy[phase])}}));
    return found;
}

Json matchup_hero(const Json& lane, Keys heroes, Keys keys) {
    // A hero is either an object of his own or a plain name, whose key then stands beside it in
    // the lane.
    const Json& named = first_value(lane, heroes);
    if (named.is_object()) return hero_summary(named);
    Json hero = Json::object();
    set_present(hero, "key", clip_text(lenient_text(first_value(lane, keys)), 48));
    set_present(hero, "name", clip_text(lenient_text(named), 48));
    return hero;
}

Json lane_matchup_entry(const Json& lane) {
    const std::string state = first_text(lane, {"lane_state", "state"});
    const std::string risk = first_text(lane, {"risk", "summary", "description"});
    // State and risk are joined only when they differ, so that the same sentence isn't told twice.
    const bool both = !state.empty() && !risk.empty() && state != risk;
    Json entry = Json::object();
    set_present(entry, "role", room_role(first_text(lane, {"role", "lane", "position"})));
    set_present(entry, "summary", clip_text(both ? state + " · " + risk : either(state, risk), 280));
    set_present(entry, "winRate", percentage(first_number(lane, {"matchup_wr", "winRate", "win_rate"})));
    set_present(entry, "allyHero",
                matchup_hero(lane, {"allyHero", "my_hero", "myHero"}, {"ally_key", "my_key", "myKey"}));
    set_present(entry, "enemyHero",
                matchup_hero(lane, {"enemyHero", "enemy_hero", "theirHero"}, {"enemy_key", "their_key", "enemyKey"}));
    return entry;
}

Json lanes(const Json& forecast) {
    const Json all = forecast_lanes(forecast);
    Json found;
    // The first five lanes are looked at; one that gives nothing is not made up for by a sixth.
    for (const Json& lane : first_items(all, 5))
        if (Json entry = lane_matchup_entry(lane); !entry.empty()) found.push(std::move(entry));
    return found;
}

}

Json build_strategy_section(const Json& analysis) {
    Json section = Json::object();
    if (!analysis.is_object()) return section;
    const Sources from(analysis);
    add_headlines(section, from);
    set_present(section, "execution", execution(from));
    set_present(section, "roles", roles(from.team));
    set_present(section, "comparison", comparison(from));
    set_present(section, "synergyChains", synergy_chains(from));
    // The curve is read only from the overview that Sources chose; one lying elsewhere is not
    // looked for.
    set_present(section, "phaseStrength", phase_strength(from.overview["power_curve"]));
    set_present(section, "lanes", lanes(from.forecast));
    return section;
}

}
