/*
 * Turns the recorded samples of a match, taken one by one in their order, into a single JSON
 * block. SamplesBuilder holds what runs across records: the last accepted index and reference, the
 * segment ids met so far and the count of rejected records. An accepted record gets its time,
 * reference and segment, then the link to its predecessor, the players with their bound ids, and
 * what was read from the picture. block() adds the header and moves the samples out, so it comes
 * once, after the last take(). The builder only refers to its source, which has to outlive it.
 */
#include "services/recording/match_state/match_state_samples.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/participant_match.hpp"
#include "services/recording/match_state/player_bindings.hpp"
#include "services/recording/match_state/sample_readers.hpp"

namespace tarnivel::recording {

namespace {

// Empty without a focus, when the focus isn't in the roster, or when his role has no lane word;
// the early visual fields then go by the camera's lane instead.
std::string_view lane_of_focus(const MatchStateSource& source) {
    // Two empty optionals compare equal, so without the check of source.focus an entry without a
    // valid id would pass for the focus.
    const auto entry = std::ranges::find_if(
        source.roster, [&](const Json& each) { return source.focus && sample_participant_id(each) == source.focus; });
    if (entry == source.roster.end()) return {};
    return role_lane_word(text_of(first_present_key(*entry, {"role", "teamPosition"}))).value_or("");
}

Json items_of(const Json& player) {
    constexpr std::size_t most_items = 8;
    Json items = Json::array();
    for (const Json& item : player["items"].items()) {
        // The limit counts the items kept, not those read, so skipped entries use up no place.
        if (std::as_const(items).size() == most_items) break;
        const auto id = sample_integer(first_present_key(item, {"itemID", "itemId"}));
        // An id that is missing, unreadable or 0 skips the entry; a negative one is already
        // unreadable to sample_integer.
        if (id.value_or(0) <= 0) continue;
        // A count that is missing or 0 becomes 1, since the item itself is there.
        items.push(Json::object({{"item_id", *id},
                                 {"count", std::max<std::int64_t>(sample_integer(item["count"]).value_or(1), 1)},
                                 {"slot", sample_integer(item["slot"])}}));
    }
    return items;
}

Json player_entry(const Json& player, std::int64_t id) {
    const Json& scores = player["scores"];
    return Json::object({{"participant_id", id},
                         {"is_dead", player["isDead"].as_bool()},
                         {"respawn_timer_s", sample_number(player["respawnTimer"])},
                         {"level", sample_integer(player["level"])},
                         {"items", items_of(player)},
                         {"kills", sample_integer(scores["kills"])},
                         {"deaths", sample_integer(scores["deaths"])},
                         {"assists", sample_integer(scores["assists"])},
                         {"creep_score", sample_integer(scores["creepScore"])}});
}

// Health and gold keep their keys even when they can't be read, while the three resource keys are
// there only with a value. A reader has to allow for both forms.
Json own_state(const Json& player, std::int64_t id) {
    const Json& stats = player["championStats"];
    Json state = Json::object({{"participant_id", id},
                               {"current_gold", sample_number(player["currentGold"])},
                               {"current_health", sample_number(stats["currentHealth"])},
                               {"max_health", sample_number(stats["maxHealth"])}});
    if (const auto resource = sample_number(stats["resourceValue"])) state.set("current_resource", *resource);
    if (const auto most = sample_number(stats["resourceMax"])) state.set("max_resource", *most);
    if (const auto type = sample_token(stats["resourceType"])) state.set("resource_type", *type);
    return state;
}

class SamplesBuilder {
public:
    explicit SamplesBuilder(const MatchStateSource& source) : source_(source), lane_(lane_of_focus(source)) {}

    void take(const Json& record) {
        const auto time = sample_game_time_ms(record);
        const auto reference = recording_sample_ref(record);
        // A rejected record also breaks the chain. With a record of another game between indexes 5
        // and 6, sample 6 gets no predecessor, though its number would follow on.
        if (sample_integer(record["gameId"]) != source_.game_id || !time || !reference) {
            ++rejected_;
            previous_.reset();
            return;
        }
        Json sample = Json::object({{"time_ms", *time}, {"sample_ref", *reference}, {"segment", segment_of(record)}});
        link(record, *reference, sample);
        add_players(record, sample);
        add_visual_fields({record, *time, lane_, source_.identity}, sample);
        samples_.push(std::move(sample));
    }

    // The braced list is evaluated from left to right, so "available" is read before samples_ is
    // moved out; swapping the two entries would make it wrong.
    Json block() {
        Json roster = Json::array();
        // Entries without an id from 1 to 10 are left out of the roster, as nothing in the samples
        // could refer to them.
        for (const Json& entry : source_.roster)
            if (const auto id = sample_participant_id(entry))
                roster.push(Json::object({{"participant_id", *id}, {"champion", sample_token(entry["champion"])}}));
        return Json::object({{"schema_version", "match_state_samples_v1"},
                             {"game_id", source_.game_id},
                             {"focus_participant_id", source_.focus},
                             {"roster", std::move(roster)},
                             {"available", !std::as_const(samples_).empty()},
                             {"samples", std::move(samples_)},
                             {"rejected_samples", rejected_},
                             {"omission_reason", nullptr}});
    }

private:
    struct Previous {
        std::int64_t index = 0;
        std::string reference;
    };

    // Only the record that was written right before this one is the one before it.
    void link(const Json& record, std::string reference, Json& sample) {
        // The index is there: take() comes here only with a reference, and recording_sample_ref
        // gives one only when sampleIndex can be read.
        const std::int64_t index = *sample_integer(record["sampleIndex"]);
        // After index 11 only 12 follows; 13 gets a null reference, which tells readers that
        // something is missing in between.
        const bool follows = previous_ && previous_->index + 1 == index;
        sample.set("previous_sample_ref", follows ? Json(previous_->reference) : Json());
        previous_ = {index, std::move(reference)};
    }

    // Stretches of a recording without a break, numbered as they come
    Json segment_of(const Json& record) {
        // Numbers start at 1 in the order of first appearance, and an id that comes back gets its
        // old number: "a", "b", "a" give 1, 2, 1. A record without an id gets null.
        const std::string_view id = text_of(record["timeV2"]["segmentId"]);
        if (id.empty()) return {};
        auto found = std::ranges::find(segments_, id);
        if (found == segments_.end()) found = segments_.insert(found, std::string(id));
        return found - segments_.begin() + 1;
    }

    void add_players(const Json& record, Json& sample) const {
        const Json& game = record["allGameData"];
        RecordedPlayers match{.players = game["allPlayers"].items(), .roster = source_.roster, .focus = source_.focus};
        // The active place must be set before bind_players, which needs it to check the focus and
        // to learn the local player's side.
        match.active = match_participant(match.players, game["activePlayer"]);
        const ParticipantIds ids = bind_players(match);

        // An id that several players claim goes to none of them: bound holds each id once, twice
        // those met again.
        std::set<std::int64_t> bound, twice;
        for (const auto& id : ids)
            if (id && !bound.insert(*id).second) twice.insert(*id);
        std::vector<std::pair<std::int64_t, const Json*>> known;
        for (std::size_t i = 0; i < ids.size(); ++i)
            if (ids[i] && !twice.contains(*ids[i])) known.emplace_back(*ids[i], &match.players[i]);
        // Sorted by participant id, so the order of the players in the snapshot doesn't show in
        // the output.
        std::ranges::sort(known, {}, &std::pair<std::int64_t, const Json*>::first);

        Json players = Json::array();
        for (const auto& [id, player] : known) players.push(player_entry(*player, id));
        sample.set("players", std::move(players));
        // Kept are the ids in bound without those in twice. Of ten players, nine with an id and
        // two of these sharing one, bound has 8 and twice 1: 10 - 8 + 1 = 3, the nameless one and
        // the two that clash.
        sample.set("unbound_players", ids.size() - bound.size() + twice.size());
        // focus_is_active comes first because it also makes sure that there is a focus to
        // dereference. The active player's private values are kept only when he is surely the
        // reviewed one.
        const bool knows_self = match.focus_is_active(ids) && !twice.contains(*source_.focus);
        sample.set("self_state", knows_self ? own_state(game["activePlayer"], *source_.focus) : Json());

        const Json& model = visual_model_of(record);
        const Json& seen = model["champion_state"]["ally"];
        sample.set("teammate_hud", teammate_hud(seen.is_object() ? seen : model["championState"]["ally"], match, ids));
    }

    const MatchStateSource& source_;
    const std::string_view lane_;
    Json samples_ = Json::array();
    std::uint32_t rejected_ = 0;
    // Empty at the start and after a rejected record
    std::optional<Previous> previous_;
    std::vector<std::string> segments_;
};

}

Json build_match_state_samples(const MatchStateSource& source) {
    SamplesBuilder builder(source);
    for (const Json& record : source.records) builder.take(record);
    return builder.block();
}

}
