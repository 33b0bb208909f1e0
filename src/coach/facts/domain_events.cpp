/*
 * Turns what happened in a match into one list of JSON records in order of time. Plates go
 * straight to their rule, while the game's events and the kills seen on the scoreboard pass
 * through record_of, which picks a rule by name. build_domain_event gives a rule's facts their
 * final shape, a record with raw, domain and evidence parts. DomainEventReader keeps the last list
 * until its basis changes.
 */
#include "coach/facts/domain_events.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/domain_event_rules.hpp"
#include "coach/facts/tower_keys.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view schema = "runtime_domain_event_normalizer_v1";

// The plate's name also begins with "Quest", so it has to be compared before the prefix is.
std::string_view source_of(std::string_view event_name) {
    return event_name == "QuestTurretPlateObserved" ? "verified_minimap_plate_counter"
           : event_name.starts_with("Quest")        ? "runtime_debug_or_adapter_event"
                                                    : "live_client_event";
}

Json record_of(const Json& event, const LiveMatch& match) {
    constexpr double latest = 7200;
    const auto time = event_time_of(event);
    // No time, or one past 7200, gives a null record, which normalize_domain_events leaves out;
    // 7200 itself still passes.
    if (!time || *time > latest) return {};
    const std::string_view name = json_first_string(event, {"EventName", "eventName"});
    if (one_of(name, {"ChampionKill", "QuestSyntheticChampionKill"})) return normalize_champion_kill(event, match);
    if (one_of(name, {"TurretKilled", "TurretKill", "QuestTowerTaken"})) return normalize_tower(event, match);
    if (one_of(name, {"CounterJungleCamp", "QuestCounterJungle", "CounterJungleGroup"}))
        return normalize_counter_jungle_camp(event, match);
    if (name == "QuestSoftEvent") return normalize_soft_opportunity(event);
    // Every name not matched above ends here, so telling objectives from events of no use is left
    // to normalize_objective.
    return normalize_objective(event, match);
}

}

std::vector<Json> normalize_domain_events(const LiveMatch& match, const ObservedEvents& observed) {
    constexpr std::size_t most_plates = 90;  // that there are
    std::vector<Json> records;
    auto add = [&](Json record) {
        if (!record.is_null()) records.push_back(std::move(record));
    };
    // first() must not be asked for more than the span holds: 12 plates give 12, 100 give 90.
    for (const Json& plate : observed.plates.first(std::min(observed.plates.size(), most_plates)))
        add(normalize_plate(plate, match));
    for (const LiveEvent& event : match.events) add(record_of(*event.record, match));
    for (const Json& kill : observed.kills) add(record_of(kill, match));
    // Stable, so records of the same time keep the order in which they were added: plates, then
    // the game's events, then observed kills. A record without a time counts as 0.
    std::ranges::stable_sort(records, {}, domain_event_time);
    return records;
}

DomainEventReader::Basis DomainEventReader::basis_of(const LiveMatch& match, const ObservedEvents& observed) {
    Basis basis{.events = match.events.size(),
                .kills = observed.kills.size(),
                .plates = observed.plates.size(),
                .last_event = match.events.empty() ? 0 : match.events.back().time,
                .me = match.own_place};
    // A role can change while the number of events stays the same. read compares nothing but this
    // basis, so whatever else a rule comes to depend on has to be added to it.
    for (const LivePlayer& player : match.players) basis.players.emplace_back(player.id, player.role);
    return basis;
}

std::shared_ptr<const std::vector<Json>> DomainEventReader::read(const LiveMatch& match,
                                                                 const ObservedEvents& observed) {
    Basis basis = basis_of(match, observed);
    // A fresh reader has no list yet, and its empty basis could equal that of an empty match, so
    // the pointer is checked too.
    if (!records_ || basis != basis_) {
        // The old vector is left alone, so callers who still hold it can go on reading. The basis
        // is stored last: if making the list throws, the next call tries again.
        records_ = std::make_shared<const std::vector<Json>>(normalize_domain_events(match, observed));
        basis_ = std::move(basis);
    }
    return records_;
}

std::string_view domain_event_type(const Json& event) { return json_first_string(event, {"eventType", "event_type"}); }

double domain_event_time(const Json& event) {
    const auto time = event["gameTimeSec"].as_f64();
    return time ? *time : event["game_time_sec"].as_f64().value_or(0);
}

Json build_domain_event(const Json& event, DomainEventFacts facts) {
    const double time = event_time_of(event).value_or(0);
    const std::string_view name = json_first_string(event, {"EventName", "eventName"});
    const std::string_view source = source_of(name);
    const std::string event_id = event_id_of(event);
    // With source "live_client_event", id "17", type "tower_taken" and lane "top" this is
    // "live_client_event:17:tower_taken:top"; without a lane it ends after the type, with no colon
    // left over.
    const std::string key =
        fmt::format("{}:{}:{}{}{}", source, event_id, facts.type, facts.lane.empty() ? "" : ":", facts.lane);
    const Json* raw_id = first_member(event, {"EventID", "eventId", "event_id"});

    Json raw = Json::object({{"source", source}});
    set_both(raw, "eventName", "event_name", name);
    set_both(raw, "eventId", "event_id", raw_id ? *raw_id : Json());
    set_both(raw, "sourceEventId", "source_event_id", event_id);
    set_both(raw, "gameTimeSec", "game_time_sec", time);

    Json domain = Json::object({{"points", facts.points}});
    set_both(domain, "schemaVersion", "schema_version", schema);
    set_both(domain, "domainEventId", "domain_event_id", key);
    set_both(domain, "eventType", "event_type", facts.type);

    Json evidence = Json::object({{"source", source}});
    set_both(evidence, "schemaVersion", "schema_version", schema);
    set_both(evidence, "eventType", "event_type", facts.type);
    set_both(evidence, "rawEventName", "raw_event_name", name);
    set_both(evidence, "gameTimeSec", "game_time_sec", time);
    set_both(evidence, "sourceEventId", "source_event_id", event_id);
    set_both(evidence, "dedupeKey", "dedupe_key", key);
    set_both(evidence, "domainDedupeKey", "domain_dedupe_key", key);
    set_both(evidence, "domainEventId", "domain_event_id", key);
    if (!facts.lane.empty()) evidence.set("lane", facts.lane);
    for (const auto& [member, value] : facts.evidence.members()) evidence.set(member, value);

    Json record = Json::object({{"id", event_id},
                                {"source", source},
                                {"time", format_game_clock(time)},
                                {"label", facts.label},
                                {"points", facts.points}});
    set_both(record, "eventType", "event_type", facts.type);
    set_both(record, "sourceEventId", "source_event_id", event_id);
    set_both(record, "domainEventId", "domain_event_id", key);
    set_both(record, "domainDedupeKey", "domain_dedupe_key", key);
    set_both(record, "gameTimeSec", "game_time_sec", time);
    if (const Json* participant = evidence.find("participantKey"))
        set_both(record, "participantKey", "participant_key", *participant);
    if (const Json* team = evidence.find("teamId")) set_both(record, "teamId", "team_id", *team);
    for (Json* part : {&record, &domain}) {
        if (const Json* objective = evidence.find("objectiveType"))
            set_both(*part, "objectiveType", "objective_type", *objective);
        if (const Json* kind = evidence.find("towerKind")) set_both(*part, "towerKind", "tower_kind", *kind);
        if (!facts.lane.empty()) part->set("lane", facts.lane);
    }
    // With a reason the record stays in the list, points and all, but is marked as not counted.
    // Without one no "counted" member is written.
    if (facts.reason) {
        record.set("reason", *facts.reason);
        record.set("counted", false);
    }
    // The parts are moved in last, since the lookups above still read evidence and write to
    // domain.
    record.set("raw", std::move(raw));
    record.set("domain", std::move(domain));
    record.set("evidence", std::move(evidence));
    return record;
}

}
