/*
 * Turns raw match events into domain events that carry a type, a label, points and evidence. The
 * normalizers read a field under several spellings, look up whoever the event names in the roster,
 * and hand the outcome to build_domain_event(); an event that doesn't fit gives an empty Json
 * instead. A kill is first summed up as to who had a part in it, and then goes one of several ways
 * by who the victim is. Towers and plates are credited by whose tower it was, where that is known,
 * rather than by the killer. Nothing is kept between calls, so what comes out rests on the event
 * and the match passed in.
 */
#include "coach/facts/domain_event_rules.hpp"
#include <fmt/format.h>
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/context/identity.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"
#include "coach/facts/match_ids.hpp"
#include "coach/facts/tower_keys.hpp"

namespace tarnivel::coach {

namespace {

// Somebody whom an event names: a player of the match, or not
struct NamedPlayer {
    // The name is tried as a player's own name first and as a champion's only if that fails, since
    // the second is the weaker proof. Both the name and the player are borrowed, so the event and
    // the match must outlive this object.
    NamedPlayer(const LiveMatch& match, std::string_view its_name) : name(its_name), player(match.named(its_name)) {
        if (!player) {
            player = match.playing(name);
            is_told_by_champion = player != nullptr;
        }
    }

    // Like the getters below, it gives an empty text when nobody was found, so the evidence can be
    // filled without asking each time whether there is a player.
    std::string id() const { return player ? participant_id(*player) : std::string(); }
    std::string_view champion() const { return player ? std::string_view(player->champion) : ""; }
    std::string_view team() const { return player ? team_label(player->team) : ""; }
    // A role that isn't known comes out as empty as a missing player does, so the evidence has one
    // form for both.
    std::string_view role() const {
        return player && player->role != MatchRole::unknown ? match_role_label(player->role) : "";
    }

    // Says how sure the match of name and player is, for the evidence. With no player the identity
    // stays unset, but the name is still passed on. The caller's list names the fields he relies
    // on; the span points into that list, which lives only as long as the call.
    Json resolution(std::initializer_list<std::string_view> required) const {
        // A player found by his own name gets 0.95, one found by his champion 0.55 and the mark
        // "fallback". For the former, "riotId" is given when he has no summoner name.
        constexpr double by_name = 0.95, by_champion = 0.55;
        std::optional<ParticipantIdentity> identity;
        if (player)
            identity = ParticipantIdentity{.participant_key = id(),
                                           .team_id = std::string(team()),
                                           .role = std::string(role()),
                                           .champion_key = player->champion,
                                           .display_name = std::string(player->champion_name),
                                           .matched_by = is_told_by_champion             ? "fallback"
                                                         : player->summoner_name.empty() ? "riotId"
                                                                                         : "summonerName",
                                           .confidence = is_told_by_champion ? by_champion : by_name};
        return resolve_participant_identity(identity, name, std::span(required.begin(), required.size()));
    }

    // The text as the event had it, kept even when nobody answers to it, so the evidence can still
    // show it.
    std::string_view name;
    const LivePlayer* player;
    bool is_told_by_champion = false;
};

// The assisters may come as a list or as one text with commas: "A,B" gives two names, a missing
// field none. The names are views into the event and mustn't outlive it.
std::vector<std::string_view> event_assisters(const Json& event) {
    const Json* assisters = first_member(event, {"Assisters", "assisters"});
    if (!assisters) return {};
    if (auto joined = assisters->as_text()) return split(*joined, ',');
    std::vector<std::string_view> names;
    for (const Json& name : assisters->items()) names.push_back(text_of(name));
    return names;
}

std::string_view killer_name(const Json& event) {
    return json_first_string(event, {"KillerName", "killerName", "Killer", "killer"});
}

// A lane that is missing and one that isn't recognized both come out empty; the callers test for
// that alone.
std::string_view event_lane(const Json& event) {
    return normalize_lane(json_first_string(event, {"TargetLane", "targetLane", "lane", "Lane"})).value_or("");
}

// An event without a time is labelled as if at 0, so whoever can't accept that must check the time
// himself, as normalize_plate() does.
std::string clock_of(const Json& event) { return format_game_clock(event_time_of(event).value_or(0)); }

// Who gains by the fall of a tower
std::string_view crediting_team(const TowerIdentity& tower) { return tower.team == "ORDER" ? "CHAOS" : "ORDER"; }

// Who had a part in a kill
struct KillParts {
    // The killer must be found before he is compared with the player: if match.me() were null as
    // well, two null pointers would be equal, and an unknown killer would pass for him.
    KillParts(const Json& event, const LiveMatch& match)
        : killer(match, killer_name(event)), by_focus_player(killer.player && killer.player == match.me()) {
        bool assisted = false;
        for (std::string_view name : event_assisters(event)) {
            const LivePlayer* assister = NamedPlayer(match, name).player;
            // Names outside the roster give no key. Skipping them here also keeps a null assister
            // from being taken for a missing player in the next line.
            if (!assister) continue;
            assisted |= assister == match.me();
            assisters.push(participant_id(*assister));
        }
        // A list is counted whole, with the names nobody answers to: three names of which one is
        // unknown give a count of 3 beside two keys. In another form, those found are counted.
        const Json* listed = first_member(event, {"Assisters", "assisters"});
        assister_count = listed && listed->is_array() ? listed->size() : assisters.size();
        // A solo kill is noted for the player alone, not for others who killed without help. An
        // event that names a synthetic source doesn't count as one either.
        is_solo = assister_count == 0 && by_focus_player &&
                  json_first_string(event, {"SyntheticSource", "syntheticSource", "synthetic_source"}).empty();
        // Wider than by_focus_player: an assist is enough. enemy_kill() gives its point by this.
        with_focus_player = by_focus_player || assisted;
    }

    // Must stay declared before by_focus_player, because members are initialized in the order of
    // their declaration, and that one reads the killer.
    NamedPlayer killer;
    Json assisters = Json::array();
    std::size_t assister_count = 0;
    bool by_focus_player = false, with_focus_player = false, is_solo = false;
};

// Without a victim in the roster it can't be told whose loss this was. The event is kept, with the
// victim's name as it was given, but his key, champion and team stay empty, no points are set and
// it isn't called a solo kill.
Json unresolved_kill(const Json& event, const KillParts& kill, const NamedPlayer& victim) {
    return build_domain_event(event,
                              {.type = "champion_kill_participated",
                               .label = clock_of(event) + " champion kill with unresolved victim identity",
                               .reason = "Victim identity could not be resolved to a participant.",
                               .evidence = Json::object({{"participantKey", ""},
                                                         {"teamId", ""},
                                                         {"killerName", kill.killer.name},
                                                         {"killerParticipantKey", kill.killer.id()},
                                                         {"killerChampionKey", kill.killer.champion()},
                                                         {"victimName", victim.name},
                                                         {"victimParticipantKey", ""},
                                                         {"victimChampionKey", ""},
                                                         {"assisterParticipantKeys", kill.assisters},
                                                         {"assisterCount", kill.assister_count},
                                                         {"killerIsActivePlayer", kill.by_focus_player},
                                                         {"soloKill", false},
                                                         {"playerParticipated", kill.with_focus_player},
                                                         {"identityResolution", victim.resolution({"victim"})}})});
}

// Records the death without judging it. What his side gained around that time is listed beside it,
// and the fixed fields say that closeness in time is all that ties the two together: no cause is
// claimed, and the quality stays "unassessed".
Json player_death(const Json& event, const LiveMatch& match, const KillParts& kill, const NamedPlayer& victim) {
    // Both reason texts below spell out the 40 seconds, so they have to change along with this
    // number.
    constexpr double nearby_seconds = 40;
    const auto benefits = counter_jungle_events(match, event_time_of(event).value_or(0), nearby_seconds);
    return build_domain_event(
        event,
        {.type = "player_death",
         .label = clock_of(event) + " player death recorded",
         .reason = benefits.empty() ? "No allied kill, objective, or tower benefit was recorded within 40 seconds."
                                    : "An allied kill, objective, or tower benefit was recorded within 40 seconds.",
         .evidence = Json::object({{"participantKey", victim.id()},
                                   {"teamId", victim.team()},
                                   {"victimName", victim.name},
                                   {"victimParticipantKey", victim.id()},
                                   {"victimChampionKey", victim.champion()},
                                   {"killerName", kill.killer.name},
                                   {"killerParticipantKey", kill.killer.id()},
                                   {"killerChampionKey", kill.killer.champion()},
                                   {"assisterParticipantKeys", kill.assisters},
                                   {"playerDied", true},
                                   {"hasAllyBenefitNearby", !benefits.empty()},
                                   {"deathQuality", "unassessed"},
                                   {"exchangeEvidence", "temporal_only"},
                                   {"causalAssessmentAvailable", false},
                                   {"allyBenefitsNearby", benefits},
                                   {"identityResolution", victim.resolution({"victim"})}})});
}

// An enemy's death is reported whoever killed him, but it brings a point only if the player killed
// or assisted: a teammate's kill without him has 0 points.
Json enemy_kill(const Json& event, const KillParts& kill, const NamedPlayer& victim) {
    // This is the lane the victim plays by his role, not the place where he died. The evidence
    // says so with "victim_role" as its basis and a null location. Without a role the lane is
    // empty, and the label says "unresolved".
    const std::string_view lane = role_lane_word(victim.role()).value_or("");
    return build_domain_event(
        event, {.type = "champion_kill_participated",
                .lane = lane,
                .points = kill.with_focus_player ? 1 : 0,
                .label = fmt::format("{} recorded enemy {} champion kill", clock_of(event),
                                     lane.empty() ? "unresolved" : lane),
                .evidence = Json::object({{"participantKey", victim.id()},
                                          {"teamId", victim.team()},
                                          {"targetLane", lane},
                                          {"laneBasis", "victim_role"},
                                          {"locationLane", nullptr},
                                          {"targetChampion", victim.name},
                                          {"targetChampionKey", victim.champion()},
                                          {"targetRole", victim.role()},
                                          {"killerName", kill.killer.name},
                                          {"killerParticipantKey", kill.killer.id()},
                                          {"killerChampionKey", kill.killer.champion()},
                                          {"victimName", victim.name},
                                          {"victimParticipantKey", victim.id()},
                                          {"victimChampionKey", victim.champion()},
                                          {"assisterParticipantKeys", kill.assisters},
                                          {"assisterCount", kill.assister_count},
                                          {"killerIsActivePlayer", kill.by_focus_player},
                                          {"soloKill", kill.is_solo},
                                          {"playerParticipated", kill.with_focus_player},
                                          {"identityResolution", victim.resolution({"victim", "role"})}})});
}

// The label begins with a space because it is put right behind the clock.
struct Objective {
    std::string_view event, type, label;
};
// Several event names may lead to one type: HeraldKill and RiftHeraldKill both give "rift_herald",
// and three names give "grubs". They are compared exactly, with upper and lower case told apart.
constexpr std::array objectives = {
    Objective{"DragonKill", "dragon", " secured dragon"},
    Objective{"BaronKill", "baron", " secured Baron Nashor"},
    Objective{"HeraldKill", "rift_herald", " secured Rift Herald"},
    Objective{"RiftHeraldKill", "rift_herald", " secured Rift Herald"},
    Objective{"HordeKill", "grubs", " secured grubs"},
    Objective{"VoidgrubKill", "grubs", " secured grubs"},
    Objective{"VoidMonsterKill", "grubs", " secured grubs"},
};

// A row without a reason of its own gets the default one, which says that nothing came of the
// attempt.
struct SoftOpportunity {
    std::string_view type, label;  // the label with a place for the lane
    std::string_view reason = "No kill, objective, tower, or economy conversion was recorded.";
};
// The labels are format patterns read at run time, so the compiler doesn't check them: a stray
// brace would throw once the row is used. A row may leave out the place for the lane, as the last
// one does; the lane passed to it is then ignored.
constexpr std::array soft_opportunities = {
    SoftOpportunity{"chunk_hp", " chunked enemy {}"},
    SoftOpportunity{"force_flash", " forced enemy {} flash"},
    SoftOpportunity{"force_recall_no_conversion", " forced recall without conversion"},
    SoftOpportunity{"pre_6_top_attempt", " pre-6 top attempt, not counted for level-6 task",
                    "This task requires a hard result after level 6."},
};

// Whether the camp fell to the player's side. The event's word on the team goes before the actor:
// "my", "me" and "ally" settle it at once. The actor's own team counts only if no team is given,
// and with an unknown actor the answer is then no.
bool is_own_camp(const Json& event, const NamedPlayer& actor, const LiveMatch& match) {
    const std::string team = to_lower(json_first_string(event, {"Team", "team", "BenefitTeam", "benefitTeam"}));
    if (one_of(team, {"my", "me", "ally"})) return true;
    if (team.empty()) return actor.player && match.is_ally(*actor.player);
    // Teams come as numbers or as words, and both are brought to lower case words first: "200"
    // becomes "chaos" and matches a player whose team is labelled CHAOS. Any other word is
    // compared as it is, and so fails unless it is his team's label.
    return (team == "100" ? "order" : team == "200" ? "chaos" : team) == ascii_lower(team_label(match.own_team));
}

}

// The order of the tests matters. An unknown victim goes first, since the later ones need a player
// to look at. The player's own death is picked out before the deaths of allies are dropped, so it
// can't be lost among them. What is left is an enemy.
Json normalize_champion_kill(const Json& event, const LiveMatch& match) {
    const KillParts kill(event, match);
    const NamedPlayer victim(match, json_first_string(event, {"VictimName", "victimName", "Victim", "victim"}));
    if (!victim.player) return unresolved_kill(event, kill, victim);
    if (victim.player == match.me()) return player_death(event, match, kill, victim);
    if (match.is_ally(*victim.player)) return {};
    return enemy_kill(event, kill, victim);
}

// A plate is reported with the same type as a fallen tower, "tower_taken", and is told from one by
// the kind "plate" in its evidence.
Json normalize_plate(const Json& event, const LiveMatch& match) {
    const auto tower = plate_event_tower(event);
    // Without a tower there is no lane or side to credit, and without a time the label would put
    // the plate at 0, so either lack drops the event.
    if (!tower || !event_time_of(event)) return {};
    const std::string_view team = crediting_team(*tower);
    // Stands for the side that gains, not the owner: a plate off an ORDER tower goes to CHAOS, and
    // gives a point if the player is on CHAOS. The evidence calls this "allyTower" too.
    const bool is_ours = team == team_label(match.own_team);
    // The event tells what the team gained, so the evidence states outright that neither the
    // player's part in it nor who got the gold is known.
    return build_domain_event(event,
                              {.type = "tower_taken",
                               .lane = tower->lane,
                               .points = is_ours ? 1 : 0,
                               .label = fmt::format("{} 团队取得{}镀层", clock_of(event), lane_label_zh(tower->lane)),
                               .evidence = Json::object({{"targetLane", tower->lane},
                                                         {"laneResolved", true},
                                                         {"towerKind", "plate"},
                                                         {"towerKey", tower->key()},
                                                         {"towerTier", tower->tier},
                                                         {"teamId", team},
                                                         {"allyTower", is_ours},
                                                         {"personalParticipationKnown", false},
                                                         {"goldRecipientKnown", false},
                                                         {"visualCounterProof", event["proof"]}})});
}

// Brings the many words for a tower's kind down to a few. What the event says of the kind goes
// first, and its name is asked only when none of the words fit: a QuestTowerTaken then counts as
// "first_tower", anything else as plain "tower".
std::string_view classify_tower_kind(const Json& event) {
    const std::string kind = to_lower(json_first_string(
        event, {"towerKind", "tower_kind", "TowerKind", "TowerType", "towerType", "TurretTier", "turretTier", "kind"}));
    if (one_of(kind, {"plate", "plates", "tower_plate", "turret_plate"})) return "plate";
    if (one_of(kind, {"outer", "firsttower", "first_tower", "outer_tower", "outer_turret"})) return "first_tower";
    // The view returned is the one from this list, whose text is a literal. A view of kind would
    // dangle, because that string ends with the function.
    for (std::string_view tier : {"inner", "inhib", "nexus", "inhibitor"})
        if (kind == tier) return tier;
    return json_first_string(event, {"EventName", "eventName"}) == "QuestTowerTaken" ? "first_tower" : "tower";
}

// Minions take towers too, and then nobody in the roster did: whose tower it was tells who gained by it.
Json normalize_tower(const Json& event, const LiveMatch& match) {
    // Used when the event brings no points of its own.
    constexpr std::int64_t usual_points = 2;
    const auto tower = turret_kill_tower(event);
    std::string_view lane = event_lane(event);
    // The event's lane and the tower's contradict each other, so neither can be believed, and the
    // event is dropped.
    if (tower && !lane.empty() && lane != tower->lane) return {};
    // The tower's lane also fills in for an event that names none. With no tower found, the
    // event's lane stays, empty or not.
    if (tower) lane = tower->lane;

    const NamedPlayer killer(match, killer_name(event));
    // If ORDER's tower falls, the credit is CHAOS's, whoever struck last. The killer's team is
    // used only when the tower isn't known, and "teamResolution" in the evidence tells which of
    // the two it was.
    const std::string_view team = tower ? crediting_team(*tower) : killer.team();
    // With neither a tower nor a killer the team is an empty text, which mustn't be compared as
    // though it were a side.
    const bool is_known = tower || killer.player;
    // A killer from the roster has to be on the credited side as well. For a player on ORDER, a
    // CHAOS tower that falls to minions is ours and brings the usual 2 points; the same tower with
    // a CHAOS player named as its killer isn't, and brings 0.
    const bool is_ours = is_known && team == team_label(match.own_team) && (!killer.player || killer.team() == team);
    const std::int64_t points = event["points"].as_i64().value_or(usual_points);
    // Tells whether the kind is read from the event or from the tower's tier. It must be true when
    // there is no tower, because the other choice below looks into it. For a known tower the tier
    // decides, with "outer" given as "first_tower", unless this is a quest event.
    const bool says_its_kind = !tower || json_first_string(event, {"EventName", "eventName"}) == "QuestTowerTaken";
    return build_domain_event(
        event, {.type = "tower_taken",
                .lane = lane,
                .points = is_ours ? points : 0,
                .label = fmt::format("{} destroyed enemy {} outer tower +{}", clock_of(event),
                                     lane.empty() ? "unresolved" : lane, points),
                .evidence = Json::object({{"targetLane", lane},
                                          {"killerName", killer.name},
                                          {"participantKey", killer.id()},
                                          {"killerParticipantKey", killer.id()},
                                          {"killerChampionKey", killer.champion()},
                                          {"teamId", team},
                                          {"teamResolution", tower ? "destroyed_turret_owner" : "killer_identity"},
                                          {"allyTower", is_ours},
                                          {"laneResolved", !lane.empty()},
                                          {"towerKind", says_its_kind            ? classify_tower_kind(event)
                                                        : tower->tier == "outer" ? "first_tower"
                                                                                 : tower->tier},
                                          {"identityResolution", killer.resolution({"killer"})}})});
}

Json normalize_objective(const Json& event, const LiveMatch& match) {
    // The event's name alone decides what was taken; a name that isn't in the table gives an empty
    // Json.
    const auto objective =
        std::ranges::find(objectives, json_first_string(event, {"EventName", "eventName"}), &Objective::event);
    if (objective == objectives.end()) return {};
    const NamedPlayer killer(match, killer_name(event));
    // The killer's side is the only proof here. An objective of the enemy, or of a killer nobody
    // knows, is still reported, but with 0 points.
    const bool is_ours = killer.player && match.is_ally(*killer.player);
    return build_domain_event(event,
                              {.type = "objective_taken",
                               .points = is_ours ? 1 : 0,
                               .label = fmt::format("{}{}", clock_of(event), objective->label),
                               .evidence = Json::object({{"objectiveEvent", objective->event},
                                                         {"objectiveType", objective->type},
                                                         {"killerName", killer.name},
                                                         {"participantKey", killer.id()},
                                                         {"killerParticipantKey", killer.id()},
                                                         {"killerChampionKey", killer.champion()},
                                                         {"teamId", killer.team()},
                                                         {"allyObjective", is_ours},
                                                         {"identityResolution", killer.resolution({"killer"})}})});
}

// Unlike an objective, a camp that isn't shown to be the own side's is dropped, not reported with
// 0 points. So whatever gets past the test brings its point, whether or not the player himself was
// there.
Json normalize_counter_jungle_camp(const Json& event, const LiveMatch& match) {
    const NamedPlayer actor(match, json_first_string(event, {"KillerName", "killerName", "ActorName", "actorName",
                                                             "PlayerName", "playerName"}));
    if (!is_own_camp(event, actor, match)) return {};
    // An unknown actor gets the player's own team, since the test above has already found the camp
    // to be that side's.
    return build_domain_event(
        event,
        {.type = "counter_jungle_camp",
         .points = 1,
         .label = clock_of(event) + " counter-jungle camp group secured",
         .evidence = Json::object({{"participantKey", actor.id()},
                                   {"teamId", actor.player ? actor.team() : team_label(match.own_team)},
                                   {"actorName", actor.name},
                                   {"campGroup", json_first_string(event, {"CampGroup", "campGroup", "CampName",
                                                                           "campName", "camp", "Group", "group"})},
                                   {"allyBenefit", true},
                                   {"identityResolution", actor.resolution({"actor"})}})});
}

// These are attempts that came to nothing countable: no points are set, and the evidence says
// "counted" is false. Both a lane and a type from the table are needed. A label or a reason in the
// event goes before the table's.
Json normalize_soft_opportunity(const Json& event) {
    const std::string_view lane = event_lane(event);
    const auto kind = std::ranges::find(
        soft_opportunities, json_first_string(event, {"QuestSoftType", "questSoftType", "softType", "type"}),
        &SoftOpportunity::type);
    if (lane.empty() || kind == soft_opportunities.end()) return {};
    std::string label(json_first_string(event, {"label"}));
    // The type "force_flash" with the lane word "mid" gives the clock followed by " forced enemy
    // mid flash".
    if (label.empty()) label = clock_of(event) + fmt::format(fmt::runtime(kind->label), lane);
    std::string reason(json_first_string(event, {"reason"}));
    if (reason.empty()) reason = kind->reason;
    // Has to be built before the event is, because the reason goes into both and is moved away
    // there.
    Json evidence =
        Json::object({{"targetLane", lane}, {"softType", kind->type}, {"counted", false}, {"reason", reason}});
    return build_domain_event(event, {.type = "soft_opportunity",
                                      .lane = lane,
                                      .label = std::move(label),
                                      .reason = std::move(reason),
                                      .evidence = std::move(evidence)});
}

}
