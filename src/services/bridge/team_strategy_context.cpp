/*
 * Turns a team strategy result into a compact record for one lineup and role, and hands parts of
 * it out during the match. The record is built and stored around champion select, with its texts
 * cut to fixed lengths. The first successful request for cues, voice or context ties it to a game
 * id, after which other games are refused. The stored record lives in the bridge's inner state, so
 * the functions that take that state lock it, while those given a record expect the caller to
 * guard it.
 */
#include "services/bridge/team_strategy_context.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/game_phase.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/roles.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/team_strategy_cues.hpp"

namespace tarnivel::bridge {

namespace {

constexpr std::size_t team_size = 5;
// Lengths are in characters, not bytes. Text with CJK characters gets the smaller limit.
constexpr std::size_t longest_voice = 280, longest_cjk_voice = 110;
constexpr std::size_t longest_context = 900, longest_cjk_context = 600;
constexpr double mid_game_from = 1500, late_game_from = 2100;  // seconds

bool is_blank(const Json& value) { return trim(text_of(value)).empty(); }

// In lower case it is no role.
std::string_view canonical_role(std::string_view role) {
    // An upper-case role that can't be normalized comes back unchanged, so it is left to the later
    // check of the label.
    return role == ascii_upper(role) ? normalize_role(role).value_or(role) : role;
}

const Json& first_present(const Json& first, const Json& second) { return first.is_null() ? second : first; }

const Json& team_strategy_of(const Json& result) {
    return first_present(result.at_pointer("/dashboard/team_strategy"), result["team_strategy"]);
}

// Brings a pick, which may be a champion id or a key, to one lower-case form, so that lineups from
// different sources compare equal. A number is matched with the catalog's ids, other text with its
// keys in any ASCII case.
std::string champion_token(const BridgeInner& inner, const std::string& pick) {
    const auto id = parse_u64(pick);
    for (const auto& [known_id, champion] : inner.champion_catalog)
        if (id ? known_id == *id : ascii_equal(champion.key, pick)) return ascii_lower(champion.key);
    // Before the client has told its champions, the program's own names must do.
    const auto key = id ? champion_key_by_id(static_cast<std::int64_t>(*id)) : canonical_champion_key(pick);
    // An unknown pick stands for itself: "999" stays "999" and still counts as a distinct
    // champion.
    return ascii_lower(key.value_or(pick));
}

std::string clipped(const Json& value, std::size_t length) {
    return std::string(first_characters(trim(text_of(value)), length));
}

// The first texts of a list that say something; a single text counts as a list of one.
Json clipped_list(const Json& value, std::size_t count, std::size_t length) {
    Json list = Json::array();
    const std::span<const Json> texts = value.is_text() ? std::span(&value, 1) : value.items();
    // Blank texts don't use up the count: of "", "a", "b", "c" with a count of 2, "a" and "b"
    // remain.
    for (const Json& text : texts)
        if (list.size() < count && !is_blank(text)) list.push(clipped(text, length));
    return list;
}

// Unlike clipped_list, it keeps each text at full length; shortening is left to fitted.
Json first_texts(const Json& value, std::size_t count) {
    Json list = Json::array();
    for (const Json& text : value.items())
        if (list.size() < count && !is_blank(text)) list.push(text);
    return list;
}

// Adds up the texts at every depth without the member names: {"a": "xy", "b": ["z"]} counts 3.
std::size_t text_char_count(const Json& value) {
    std::size_t count = count_characters(text_of(value));
    for (const Json& item : value.items()) count += text_char_count(item);
    for (const auto& [name, member] : value.members()) count += text_char_count(member);
    return count;
}

// Nothing when it stays too long without all that can be left out.
std::optional<Json> fitted(Json context) {
    // The limit is chosen anew in each round: when the last CJK text is dropped, it rises from 600
    // to 900.
    while (text_char_count(context) > (contains_cjk(context.to_text()) ? longest_cjk_context : longest_context)) {
        Json& dont_do = context.member("dont_do");
        if (!dont_do.empty()) {
            Json::Items items = dont_do.take_items();
            items.pop_back();
            dont_do = std::move(items);
        } else if (!text_of(std::as_const(context)["enemy_plan"]).empty()) {
            context.erase("enemy_plan");
        } else {
            return {};
        }
    }
    return context;
}

std::optional<Json> lineup_coach_context(const Json& strategy, std::string_view role) {
    const Json& brief = strategy["coach_brief"];
    const Json& coach = strategy["lineup_coach"];
    // The brief's sentence is preferred over the general win condition. When both are blank there
    // is no context at all, and so no record.
    const Json& win_condition = is_blank(brief["one_sentence"]) ? strategy["win_condition"] : brief["one_sentence"];
    if (is_blank(win_condition)) return {};
    // An enemy plan of another type than text is passed over for watch_out.
    const Json& enemy_plan = coach["enemy_plan"].is_text() ? coach["enemy_plan"] : coach["watch_out"];
    return fitted(Json::object({{"win_condition", win_condition},
                                {"coach_brief", Json::object({{"plan_a", first_texts(brief["plan_a"], 3)},
                                                              {"role_jobs", text_of(brief["role_jobs"][role])}})},
                                {"dont_do", first_texts(strategy["dont_do"], 3)},
                                {"enemy_plan", text_of(enemy_plan)}}));
}

Json priority_threats(const Json& threats) {
    Json list = Json::array();
    // Entries that aren't objects are skipped and don't count towards the three.
    for (const Json& threat : threats.items())
        if (list.size() < 3 && threat.is_object())
            list.push(Json::object({{"champion", clipped(threat["champion"], 16)},
                                    {"skill_or_pattern", clipped(threat["skill_or_pattern"], 12)},
                                    {"response", clipped(threat["response"], 20)}}));
    return list;
}

// Builds the context for a strategy without a lineup coach. Each text is clipped on its own, so
// the whole needn't go through fitted.
std::optional<Json> plain_context(const Json& strategy, std::string_view role) {
    const Json& brief = strategy["coach_brief"];
    const Json& own_job = brief["role_jobs"][role];
    // Without a job in the brief, the duty from the role assignments is used.
    const Json& job = is_blank(own_job) ? strategy["role_assignments"][role]["duty"] : own_job;
    Json cards = Json::object();
    // A win condition or one step to do in some phase is enough. Titles, things to watch and the
    // brief alone don't make a context.
    bool says_something = !is_blank(strategy["win_condition"]);
    for (const char* phase : {"early", "mid", "late"}) {
        // The first card of a phase is the one that is kept.
        const Json& card = strategy["strategies"][phase][0];
        Json steps = clipped_list(card["do"], 2, 20);
        says_something = says_something || !steps.empty();
        cards.set(phase, Json::object({{"title", clipped(card["title"], 10)},
                                       {"do", std::move(steps)},
                                       {"watch", clipped_list(card["watch"], 1, 18)}}));
    }
    if (!says_something) return {};
    return Json::object(
        {{"win_condition", clipped(strategy["win_condition"], 40)},
         {"coach_brief", Json::object({{"one_sentence", clipped(brief["one_sentence"], 28)},
                                       {"plan_a", clipped_list(brief["plan_a"], 2, 22)},
                                       {"plan_b", clipped_list(brief["plan_b"], 2, 16)},
                                       {"priority_threats", priority_threats(brief["priority_threats"])},
                                       {"role_jobs", clipped(job, 36)},
                                       {"objective_setup", clipped_list(brief["objective_setup"], 2, 18)}})},
         {"dont_do", clipped_list(strategy["dont_do"], 2, 18)},
         {"strategies", std::move(cards)}});
}

// False when the record is for other champions or another match.
bool bind(TeamStrategyRecord& record, std::int64_t game_id, const TeamPicks& picks) {
    // An unbound record takes the id it is asked with. Bound to 41, it accepts 41 again and
    // refuses 42. An incomplete lineup has no signature and so never equals the record's.
    if (game_id < 1 || lineup_signature(picks) != record.lineup || record.bound_game_id.value_or(game_id) != game_id)
        return false;
    record.bound_game_id = game_id;
    return true;
}

}

// Makes lineups comparable whatever the order of picks. Each side needs five different, named
// champions, but the same champion may be on both sides.
std::optional<LineupSignature> lineup_signature(const TeamPicks& picks) {
    LineupSignature lineup{picks.allies, picks.enemies};
    for (auto* side : {&lineup.allies, &lineup.enemies}) {
        // The checks below lean on the sorting: an empty name comes to the front, and equal names
        // stand side by side. The size is tested first, so front() isn't reached on an empty side.
        std::ranges::sort(*side);
        if (side->size() != team_size || side->front().empty() || std::ranges::adjacent_find(*side) != side->end())
            return {};
    }
    return lineup;
}

TeamPicks picks_from_catalog(const BridgeInner& inner, const std::vector<std::string>& allies,
                             const std::vector<std::string>& enemies) {
    TeamPicks picks;
    for (const std::string& pick : allies) picks.allies.push_back(champion_token(inner, pick));
    for (const std::string& pick : enemies) picks.enemies.push_back(champion_token(inner, pick));
    return picks;
}

// Incomplete picks have no signature and match no record.
bool same_team_strategy_lineup(const TeamStrategyRecord& record, const TeamPicks& picks, std::string_view role) {
    return canonical_role(role) == record.role && lineup_signature(picks) == record.lineup;
}

// Gives nothing when the role isn't a match role, the strategy is absent, a side isn't complete or
// the context has nothing to say. The strategy is looked for under the dashboard first and then at
// the top level, so callers pass the enclosing result.
std::optional<TeamStrategyRecord> build_team_strategy(const Json& result, const TeamPicks& picks,
                                                      std::string_view role) {
    role = canonical_role(role);
    const Json& strategy = team_strategy_of(result);
    auto lineup = lineup_signature(picks);
    if (!is_match_role_label(role) || strategy.is_null() || !lineup) return {};

    const Json& coach = strategy["lineup_coach"];
    // The presence of a lineup coach decides which form the context takes; one that yields no
    // context isn't replaced by the plain form.
    auto context = coach.is_object() ? lineup_coach_context(strategy, role) : plain_context(strategy, role);
    if (!context) return {};

    // The cues are made while the lineup is still here; it is moved into the record further down.
    std::vector<Json> cues = accepted_cues(coach["cues"], *lineup);
    // A place for the core items is reserved only when the coach sent a list of cues, even an
    // empty one.
    if (coach["cues"].is_array())
        reserve_core_items_cue(cues, *lineup, role,
                               first_present(result["overview"], result.at_pointer("/dashboard/overview")));
    const std::string_view voice = trim(text_of(coach["voice"]));
    return TeamStrategyRecord{
        .lineup = std::move(*lineup),
        .role = std::string(role),
        .voice = std::string(first_characters(voice, contains_cjk(voice) ? longest_cjk_voice : longest_voice)),
        .cues = std::move(cues),
        .context = std::move(*context),
        .has_lineup_coach = coach.is_object(),
    };
}

void store_team_strategy(BridgeState& state, const Json& result, const std::vector<std::string>& allies,
                         const std::vector<std::string>& enemies, std::string_view role) {
    auto inner = state.inner.lock();
    // The phase is read under the same lock as the write, so it can't change between the two.
    if (effective_phase(*inner) != GamePhase::champ_select) return;
    const TeamPicks picks = picks_from_catalog(*inner, allies, enemies);
    const bool has_coach = result.at_pointer("/dashboard/team_strategy/lineup_coach").is_object() ||
                           result.at_pointer("/team_strategy/lineup_coach").is_object();
    auto& stored = inner->team_strategy;
    // A plain result that arrives later doesn't push out a coached one for the same champions and
    // role.
    if (!has_coach && stored && stored->has_lineup_coach && same_team_strategy_lineup(*stored, picks, role)) return;
    // Otherwise the old record goes even if nothing could be built, since it may belong to another
    // lineup.
    stored = build_team_strategy(result, picks, role);
}

// Also works while the match loads or runs, unlike store_team_strategy. When no record can be
// built, the stored one stays as it was.
bool store_team_strategy_context(BridgeState& state, const Json& strategy, const std::vector<std::string>& allies,
                                 const std::vector<std::string>& enemies, std::string_view role) {
    auto inner = state.inner.lock();
    const GamePhase phase = effective_phase(*inner);
    const bool in_match = is_loading_or_playing(phase);
    if (!in_match && phase != GamePhase::champ_select) return false;
    auto record = build_team_strategy(strategy, picks_from_catalog(*inner, allies, enemies), role);
    if (!record) return false;
    // During a match the record is tied to the current game at once. In champion select it stays
    // unbound until it is first used.
    if (in_match) record->bound_game_id = extract_game_id(inner->gameflow_session);
    inner->team_strategy = std::move(record);
    return true;
}

std::optional<std::vector<Json>> team_strategy_cues(TeamStrategyRecord& record, std::int64_t game_id,
                                                    const TeamPicks& picks) {
    // Tested before the binding, so a request that finds no cues leaves the record unbound.
    if (record.cues.empty() || !bind(record, game_id, picks)) return {};
    return record.cues;
}

std::optional<std::string> team_strategy_voice(TeamStrategyRecord& record, std::int64_t game_id,
                                               const TeamPicks& picks) {
    if (record.voice.empty() || !bind(record, game_id, picks)) return {};
    return record.voice;
}

std::optional<Json> team_strategy_live_context(TeamStrategyRecord& record, std::int64_t game_id, const TeamPicks& picks,
                                               std::string_view role, double game_time) {
    // The binding comes last, so a request with a bad time or another role doesn't tie the record
    // to its game.
    if (!std::isfinite(game_time) || game_time < 0 || canonical_role(role) != record.role ||
        !bind(record, game_id, picks))
        return {};
    Json context = record.context;
    if (const Json* cards = record.context.find("strategies")) {
        // 1,499 s is still early, 1,500 s is mid and 2,100 s is late.
        const char* phase = game_time < mid_game_from ? "early" : game_time < late_game_from ? "mid" : "late";
        // The three cards give way to the one for the current phase. This happens in the copy; the
        // cards are read from the record, which keeps them all for later questions. A lineup
        // coach's context has no cards and is returned whole.
        context.erase("strategies");
        context.set("phase_card", (*cards)[phase]);
    }
    return context;
}

std::optional<Json> team_strategy_for_live_question(BridgeState& state, std::int64_t game_id, const Json& question) {
    TeamPicks picks;
    for (const Json& player : question["players"].items()) {
        // Tokens are compared as they come, without the catalog, so they must already be in the
        // form that champion_token gives. Players with another side are left out.
        const std::string token(text_of(player["token"]));
        if (player["side"].as_text() == "ally") picks.allies.push_back(token);
        if (player["side"].as_text() == "enemy") picks.enemies.push_back(token);
    }
    const auto role = question["role"].as_text();
    const auto game_time = question["gameTimeSec"].as_f64();
    // Held until the answer is made, because asking may bind the stored record.
    auto inner = state.inner.lock();
    // The question must be about the game of the current session, or an old question could bind
    // the record to a game that is over.
    if (!role || !game_time || !inner->team_strategy || extract_game_id(inner->gameflow_session) != game_id) return {};
    return team_strategy_live_context(*inner->team_strategy, game_id, picks, *role, *game_time);
}

}
