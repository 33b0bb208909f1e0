/*
 * Turns the roster of a snapshot into an index from many spellings of a name to one player, and
 * reads events through it. The roster's names and the names in events both go through
 * name_key_variants, so a change there affects both sides alike. build_participant_index has to
 * come first; lookup_participant then finds the player, is_focus_participant tells whether he is
 * the focus player, and the functions for events build on these two.
 */
#include "coach/facts/participant_index.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"

namespace tarnivel::coach {

namespace {

constexpr double recent_seconds = 45;

// A field of the roster, the kind under which its keys are filed, and how much a match by it is
// worth.
struct KeyRow {
    std::string_view field, kind;
    double weight;
};
// The order matters, not just the weights: if two fields of a player give the same key, the index
// keeps the kind and weight of the upper row.
constexpr KeyRow key_rows[] = {
    {"summonerName", "summonerName", 0.95},
    {"riotId", "riotId", 0.95},
    {"riotIdGameName", "riotId", 0.95},
    {"championKey", "championKey", 0.9},
    {"championId", "championKey", 0.9},
    {"localizedChampionName", "localizedChampionName", 0.86},
    {"championDisplayName", "localizedChampionName", 0.86},
    {"displayName", "displayName", 0.72},
    {"name_cn", "localizedChampionName", 0.86},
    {"cn_name", "localizedChampionName", 0.86},
    {"nameCn", "localizedChampionName", 0.86},
    {"title", "localizedChampionName", 0.72},
    {"alias", "championKey", 0.8},
    {"name", "fallback", 0.6},
    {"championName", "fallback", 0.55},
    {"rawChampionName", "fallback", 0.55},
};

// The result is a view into the given name, so it lives no longer than that. The plain words need
// a space before them: "Ashe Bot" becomes "Ashe", but "Robot" stays whole.
std::string_view strip_bot_suffix(std::string_view name) {
    name = trim(name);
    for (std::string_view suffix :
         {"（电脑）", "(电脑)", "（人机）", "(Bot)", "(bot)", " Bot", " bot", "（AI）", "(AI)"}) {
        if (!name.ends_with(suffix)) continue;
        while (name.ends_with(suffix)) name.remove_suffix(suffix.size());
        name = trim(name);
    }
    return name;
}

std::string_view before_tag(std::string_view name) {
    name = trim(name);
    // Without a '#' the whole name is kept.
    return trim(name.substr(0, name.find('#')));
}

// Makes spellings equal that differ in spaces, punctuation or case: "Dr. Mundo" becomes "drmundo".
// It goes by characters, not bytes, so names in other scripts aren't cut apart.
std::string compact_name_key(std::string_view name) {
    std::string kept;
    for (char32_t character : characters(name))
        if (is_letter_or_digit(character)) append_character(kept, character);
    return to_lower(kept);
}

std::string team_text(const Json& player) { return std::string(text_of(player["team"])); }

std::string position_of(const Json& player) {
    return std::string(normalize_role_text(text_of(player["position"])).value_or(""));
}

std::set<std::string, std::less<>> texts_of(const std::vector<ParticipantKey>& keys) {
    std::set<std::string, std::less<>> texts;
    for (const ParticipantKey& key : keys) texts.insert(key.key);
    return texts;
}

// By which a player is found in the roster. Both teams may have the same champion, so it tells who somebody is only
// where he has no name of his own.
class Recognition {
public:
    // by_name_ must be set before the keys are added, since counts reads it. It is declared before
    // known_ and depends on the first keys alone; later calls of add don't change it.
    explicit Recognition(const std::vector<ParticipantKey>& keys) : by_name_(std::ranges::any_of(keys, is_own_name)) {
        add(keys);
    }
    bool knows(const std::vector<ParticipantKey>& keys) const {
        return std::ranges::any_of(keys,
                                   [&](const ParticipantKey& key) { return counts(key) && known_.contains(key.key); });
    }
    void add(const std::vector<ParticipantKey>& keys) {
        for (const ParticipantKey& key : keys)
            if (counts(key)) known_.insert(key.key);
    }

private:
    static bool is_own_name(const ParticipantKey& key) { return one_of(key.kind, {"summonerName", "riotId"}); }
    // With a name of his own, only summoner names and Riot IDs count, on both sides of the
    // comparison; without one, every kind does.
    bool counts(const ParticipantKey& key) const { return !by_name_ || is_own_name(key); }

    bool by_name_;
    std::set<std::string, std::less<>> known_;
};

// The entry's champion name may really be a summoner name, which build_participant_index puts
// there when the champion's is missing. So it is given out only if some player in the roster has
// it as his championName.
std::optional<std::string> champion_of(const ParticipantEntry& player, const Json& snapshot) {
    if (!player.champion_key.empty()) return player.champion_key;
    const auto is_listed = std::ranges::any_of(snapshot_all_players(snapshot), [&](const Json& each) {
        return !player.champion_name.empty() && each["championName"].as_text() == player.champion_name;
    });
    return is_listed ? std::optional(player.champion_name) : std::nullopt;
}

}

// Goes from the surest mark to the weakest. The prefix keeps ids of different kinds apart even if
// their texts are the same.
std::string participant_id(const Json& player) {
    if (auto puuid = json_first_string(player, {"puuid", "PUUID"}); !puuid.empty())
        return fmt::format("puuid:{}", puuid);
    if (auto riot = json_first_string(player, {"riotId", "riotIdGameName"}); !riot.empty())
        return fmt::format("riot:{}", riot);
    if (auto name = json_first_string(player, {"summonerName"}); !name.empty())
        return "summoner:" + riot_id_game_name(name);
    const std::string team = team_text(player), position = position_of(player);
    // A champion alone could be on both teams, so the ids below need the team and the position as
    // well.
    if (team.empty() || position.empty()) return std::string(unknown_participant);
    if (auto key = json_first_string(player, {"championKey", "championId"}); !key.empty())
        return fmt::format("slot:{}:{}:{}", team, position, key);
    if (auto name = json_first_string(player, {"championName", "rawChampionName"}); !name.empty())
        return fmt::format("fallback:{}:{}:{}", team, position, riot_id_game_name(name));
    return std::string(unknown_participant);
}

std::vector<std::string> name_key_variants(std::string_view name) {
    std::vector<std::string> variants;
    auto add = [&](std::string key) {
        if (!key.empty() && std::ranges::find(variants, key) == variants.end()) variants.push_back(std::move(key));
    };
    std::string_view last;
    // The third form helps where the suffix stands before the tag: "Foo (Bot)#1" doesn't end with
    // a suffix, but "Foo (Bot)" does, and so gives "foo".
    for (std::string_view candidate : {name, strip_bot_suffix(name), before_tag(name)}) {
        // An empty name equals the empty start value, so it yields no variants at all.
        if (candidate == std::exchange(last, candidate)) continue;  // mostly they are the same
        add(riot_id_game_name(candidate));
        add(compact_name_key(before_tag(strip_bot_suffix(candidate))));
    }
    return variants;
}

// Fields that are missing or hold no text add no keys. The keys come in the order of the table,
// which the index relies on.
std::vector<ParticipantKey> participant_keys(const Json& player) {
    std::vector<ParticipantKey> keys;
    for (const KeyRow& row : key_rows)
        for (std::string& key : name_key_variants(player[row.field].as_text().value_or("")))
            keys.push_back({std::move(key), row.kind, row.weight});
    return keys;
}

// The player's own team goes first; else that of the first player in the roster who is recognised
// as him and has one. Empty if there is none.
std::string participant_team(const Json& snapshot, const Json& player) {
    if (auto team = json_first_string(player, {"team"}); !team.empty()) return std::string(team);
    const Recognition recognition(participant_keys(player));
    for (const Json& each : snapshot_all_players(snapshot)) {
        const std::string_view team = json_first_string(each, {"team"});
        if (!team.empty() && recognition.knows(participant_keys(each))) return std::string(team);
    }
    return {};
}

ParticipantIndex build_participant_index(const Json& snapshot, const Json& focus_player) {
    const std::vector<ParticipantKey> focus_keys = participant_keys(focus_player);
    Recognition recognition(focus_keys);
    // The focus player's own keys count as his even if the roster doesn't have him.
    ParticipantIndex index{.focus_team = participant_team(snapshot, focus_player), .self_keys = texts_of(focus_keys)};
    for (const Json& player : snapshot_all_players(snapshot)) {
        const std::string team = team_text(player);
        const std::vector<ParticipantKey> keys = participant_keys(player);
        ParticipantEntry entry{
            .participant_id = participant_id(player),
            .team = team,
            .position = position_of(player),
            .champion_key = std::string(json_first_string(player, {"championKey", "championId"})),
            .champion_name = std::string(json_first_string(player, {"championName", "summonerName"}))};
        if (recognition.knows(keys)) {
            // From here on the names in this row count as his too, so a later row may be
            // recognised by a name that the focus player's record lacks.
            recognition.add(keys);
            if (index.focus_team.empty()) index.focus_team = team;
            index.self_participant_ids.insert(entry.participant_id);
            index.self_keys.merge(texts_of(keys));
        }
        for (const ParticipantKey& key : keys) {
            if (!team.empty()) index.team_by_key[key.key] = team;
            entry.key_kind = key.kind;
            entry.key_weight = key.weight;
            // The first to claim a key keeps it: when both teams have the same champion, its name
            // leads to the player who comes earlier in the roster.
            index.participant_by_key.try_emplace(key.key, entry);
        }
    }
    return index;
}

// The entry points into the index, which must outlive the match and stay unchanged. Without a hit
// the first variant is still returned, for is_focus_participant to try.
ParticipantMatch lookup_participant(const ParticipantIndex& index, std::string_view name) {
    const std::vector<std::string> variants = name_key_variants(name);
    for (const std::string& key : variants)
        if (auto found = index.participant_by_key.find(key); found != index.participant_by_key.end())
            return {key, &found->second};
    return {variants.empty() ? std::string() : variants.front(), nullptr};
}

bool is_focus_participant(const ParticipantIndex& index, const ParticipantMatch& match) {
    // A player who was found is judged by his id, because self_keys also holds champion names,
    // which an opponent may share. The keys decide only for names that lead to no one.
    return match.entry ? index.self_participant_ids.contains(match.entry->participant_id)
                       : index.self_keys.contains(match.key);
}

std::optional<double> event_has_time(const Json& event) {
    return json_first_number({event["EventTime"], event["eventTime"]});
}

// Takes one text with commas, "A,B", as well as a list. The names are views into the event, which
// must outlive them.
std::vector<std::string_view> event_assisters(const Json& event) {
    const Json* assisters = first_member(event, {"Assisters", "assisters"});
    if (!assisters) return {};
    if (auto joined = assisters->as_text()) return split(*joined, ',');
    std::vector<std::string_view> names;
    for (const Json& name : assisters->items()) names.push_back(text_of(name));
    return names;
}

// Killer and assisters only; a focus player who merely died isn't involved in this sense.
bool event_involves_focus_player(const Json& event, const ParticipantIndex& index) {
    auto is_focus = [&](std::string_view name) { return is_focus_participant(index, lookup_participant(index, name)); };
    return is_focus(json_first_string(event, {"KillerName", "killerName", "Killer", "killer"})) ||
           std::ranges::any_of(event_assisters(event), is_focus);
}

std::string event_id_of(const Json& event) {
    if (auto id = json_first_integer(event, {"EventID", "eventId", "event_id"})) return fmt::format("event_id_{}", *id);
    // Without a number the id is made of the event's name, time, killer and victim, so two kills
    // at the same moment stay apart by their victims. A missing time counts as 0.
    return fmt::format("{}:{}:{}:{}", json_first_string(event, {"EventName", "eventName"}),
                       event_has_time(event).value_or(0), json_first_string(event, {"KillerName", "killerName"}),
                       json_first_string(event, {"VictimName", "victimName"}));
}

std::optional<RecentChampionKill> recent_champion_kill(const Json& event, double game_time,
                                                       const ParticipantIndex& index, const Json& snapshot) {
    // A kill at 100 seconds still counts at 145, but not at 146. One without a time never counts.
    const auto time = event_has_time(event);
    if (json_first_string(event, {"EventName", "eventName"}) != "ChampionKill" || !time ||
        *time < game_time - recent_seconds)
        return {};
    const ParticipantMatch victim =
        lookup_participant(index, json_first_string(event, {"VictimName", "victimName", "Victim", "victim"}));
    // A victim who isn't in the index doesn't stop the report; his champion is just left out.
    return RecentChampionKill{.event_id = event_id_of(event),
                              .victim_champion = victim.entry ? champion_of(*victim.entry, snapshot) : std::nullopt,
                              .event_time = *time,
                              .focus_involved = event_involves_focus_player(event, index),
                              .victim_is_focus = is_focus_participant(index, victim)};
}

}
