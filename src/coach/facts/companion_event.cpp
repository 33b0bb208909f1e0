/*
 * Turns a domain event into a record for the companion, if it is of a known type and recent
 * enough. Type, time and the player's part are read first, because they decide whether there will
 * be a record at all. The rest is then gathered from the event, its evidence and the match, and
 * written under the several names that readers look for. What is missing from the evidence is
 * mostly left empty or false and doesn't stop the event.
 */
#include "coach/facts/companion_event.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// The first member found decides, even if it can't be read as a flag, which gives false. Numbers
// count when they aren't 0, and an integer too large for 64 signed bits counts as true. Text is
// trimmed and lowered, so " Yes" is true.
bool flag_of(const Json& value, Keys keys) {
    const Json* found = first_member(value, keys);
    if (!found) return false;
    if (const auto flag = found->as_bool()) return *flag;
    if (found->is_integer()) return found->as_i64().value_or(1) != 0;
    return one_of(ascii_lower(trim(text_of(*found))), {"1", "y", "yes", "true", "ally", "player"});
}

// The first key that holds a number, or a text that reads as one
std::optional<double> number_of(const Json& value, Keys keys) {
    for (std::string_view key : keys) {
        const Json& found = value[key];
        if (const auto number = found.is_text() ? parse_f64(trim(text_of(found))) : found.as_f64()) return number;
    }
    return {};
}

// A type that isn't listed gets no importance, and that is what drops the event. Whoever adds a
// type must also see that hint_of puts it at the right level.
std::optional<std::uint64_t> importance_of(std::string_view type, bool took_part) {
    if (type == "tower_taken") return 55;
    if (type == "objective_taken") return 75;
    if (type == "champion_kill_participated") return took_part ? 85 : 45;
    if (type == "player_death") return 95;
    return {};
}

// Of the values above, 95 is critical, 85 and 75 are high, and 55 and 45 are ambient.
std::string_view hint_of(std::uint64_t importance) {
    return importance >= 90 ? "critical" : importance >= 70 ? "high" : "ambient";
}

// The name may be a player's or a champion's, and the player's is tried first. Nobody found and a
// role unknown both give an empty text.
std::string_view role_of(const LiveMatch& match, std::string_view name) {
    const LivePlayer* player = match.named(name);
    if (!player) player = match.playing(name);
    return player && player->role != MatchRole::unknown ? match_role_label(player->role) : "";
}

// Readers know each member by one of two or three names.
void set_all(Json& record, Keys names, const Json& value) {
    for (std::string_view name : names) record.set(name, value);
}

}

std::optional<CompanionEvent> build_companion_event(const LiveMatch& match, const Json& domain_event, MatchRole role,
                                                    double game_time) {
    constexpr double clock_slack = 2, recent = 90;
    const std::string_view type = first_nonempty_text(domain_event, {"eventType", "event_type"});
    const auto time = number_of(domain_event, {"gameTimeSec", "game_time_sec"});
    const Json& evidence = domain_event["evidence"];
    const bool took_part = flag_of(evidence, {"playerParticipated", "player_participated"});
    const auto importance = importance_of(type, took_part);
    // An event may be up to 2 seconds ahead of the game time and 90 behind it: at 600, times from
    // 510 to 602 pass. The time is tested for being there before it is compared.
    if (!importance || !time || *time > game_time + clock_slack || game_time - *time > recent) return {};

    // Gives the first text that isn't empty, or else an empty one. It returns a view and copies
    // nothing, so the event must stay alive while the record is built.
    auto first_of = [](std::initializer_list<std::string_view> texts) {
        for (std::string_view text : texts)
            if (!text.empty()) return text;
        return std::string_view();
    };
    // Never empty here, since the type is the last choice and has already been found among the
    // known ones.
    const std::string_view raw_name =
        first_of({first_nonempty_text(evidence, {"rawEventName", "raw_event_name"}),
                  first_nonempty_text(domain_event["raw"], {"eventName", "event_name"}), type});
    const std::string_view victim = first_nonempty_text(evidence, {"victimName", "victim_name"});
    const std::string_view objective =
        first_of({first_nonempty_text(evidence, {"objectiveType", "objective_type"}),
                  first_nonempty_text(domain_event, {"objectiveType", "objective_type"})});
    const bool is_ours = flag_of(evidence, {"allyObjective", "ally_objective"});

    Json record = Json::object({{"schemaVersion", "tarnivel_runtime_companion_event_v1"},
                                {"schema_version", "tarnivel_runtime_companion_event_v1"},
                                {"source", "runtime_domain_event_normalizer_v1"}});
    set_all(record, {"sourceEventId", "source_event_id"},
            first_nonempty_text(domain_event, {"sourceEventId", "source_event_id"}));
    set_all(record, {"domainEventId", "domain_event_id"},
            first_nonempty_text(domain_event, {"domainEventId", "domain_event_id"}));
    set_all(record, {"domainDedupeKey", "domain_dedupe_key"},
            first_nonempty_text(domain_event, {"domainDedupeKey", "domain_dedupe_key"}));
    set_all(record, {"eventType", "event_type"}, type);
    set_all(record, {"EventName", "rawEventName", "raw_event_name"}, raw_name);
    set_all(record, {"gameTimeSec", "game_time_sec", "timestamp"}, *time);
    // This is the role that the caller gave, written even when it is unknown. The roles of killer
    // and victim are left empty in that case.
    record.set("role", match_role_label(role));
    set_all(record, {"playerParticipated", "player_participated"}, took_part);
    // The player's own death makes him the victim, whatever the evidence says. For the other types
    // the evidence must say so.
    set_all(record, {"playerIsVictim", "player_is_victim"},
            type == "player_death" || flag_of(evidence, {"playerDied", "player_died", "playerIsVictim"}));
    set_all(record, {"killerRole", "killer_role"},
            role_of(match, first_nonempty_text(evidence, {"killerName", "killer_name"})));
    // A role given in the evidence is taken as it stands. The victim's name is looked up in the
    // match only when there is none.
    set_all(record, {"victimRole", "victim_role"},
            first_of({first_nonempty_text(evidence, {"targetRole", "target_role"}), role_of(match, victim)}));
    set_all(record, {"objective", "objectiveType", "objective_type"}, objective);
    set_all(record, {"allyObjective", "ally_objective"}, is_ours);
    // An objective without an ally flag counts as the enemy's. A tower that isn't marked as an
    // ally's gets false for both sides, so two false flags mean that the side isn't told.
    set_all(record, {"enemyObjective", "enemy_objective"}, type == "objective_taken" && !is_ours);
    record.set("label", domain_event["label"]);
    set_all(record, {"importanceHint", "importance_hint"}, hint_of(*importance));
    record.set("naturalization",
               Json::object({{"consumer", "backend.services.companion_core.naturalize_game_event"},
                             {"rawFieldPolicy",
                              "compact runtime domain event fields only; backend must naturalize before prompt"}}));
    // These members are the same for each event. They tell the reader that the record is a fact to
    // put into words, with no say over the game.
    record.set("expressionAuthority",
               Json::object({{"schemaVersion", "tarnivel_companion_expression_input_authority_v1"},
                             {"owner", "realtime_coach/companion_event"},
                             {"access", "read_only_fact"},
                             {"naturalizeOnly", true},
                             {"noGameplayAuthority", true}}));
    // The number goes beside the record, which itself carries only the hint.
    return CompanionEvent{std::move(record), *time, *importance};
}

}
