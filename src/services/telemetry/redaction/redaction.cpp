/*
 * Walks a JSON value and builds a copy without what names players or the machine. redact_value()
 * goes by type; for an object, member() works out how a key is treated and what it is called, and
 * redact_content() applies that, coming back to redact_value() for what lies deeper. An empty
 * result goes up to the enclosing list or object, which fills the place or leaves the member out
 * and sets has_losses_. That flag starts anew with each redact(), while the caches of keys and
 * texts stay.
 */
#include "services/telemetry/redaction/redaction.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/patterns.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr int deepest = 64;
constexpr std::string_view unknown_player = "UnknownParticipant";

// Members go by their keys' letters and digits in lower case. Each word stands between two spaces.
constexpr std::string_view dropped =
    " user path hwnd chat email token video audio userid passwd cookie apikey secret prompt cookies username password "
    "lockfile filepath filename aiprompt sourceref recording accountid authtoken localpath directory accountkey "
    "summonerid credential sourcepath screenshot credentials accesstoken installpath windowtitle screenshots "
    "imagebase64 framebase64 userscopekey refreshtoken sessiontoken clientsecret chatmessages authorization "
    "contentbase64 recordingsessionid ";
constexpr std::string_view free_texts =
    " text acer answer killer victim content stealer question response voiceline assisters recipient answertext "
    "killername victimname description explanation questiontext assistername ";
constexpr std::string_view participants = " killer victim assisters killername victimname assistername ";

// The spaces make it match whole words: "name" isn't found in "username". An empty key looks for
// two spaces in a row, which neither list holds.
bool is_word_of(std::string_view words, std::string_view key) { return words.contains(fmt::format(" {} ", key)); }

// The endings catch keys with something in front, such as "sourceSummonerId".
bool is_private(std::string_view key) {
    constexpr std::string_view ends[] = {"accountid", "summonerid", "password", "accesstoken", "refreshtoken"};
    return is_word_of(dropped, key) || key.contains("puuid") ||
           std::ranges::any_of(ends, [&](std::string_view end) { return key.ends_with(end); });
}

// "director" begins directories as well.
bool is_private_in_settings(std::string_view key) {
    constexpr std::string_view parts[] = {"shortcut", "hotkey", "keybinding", "path", "director"};
    return std::ranges::any_of(parts, [&](std::string_view part) { return key.contains(part); });
}

// The frame of the records, whatever the players are called
bool keeps_its_name(std::string_view key) {
    // Compares the key as it is written, not its plain form. member() asks this first, so that a
    // player called "gameData" can't rename the frame.
    return one_of(key,
                  {"gameId", "allGameData", "gameData", "gameTime", "allPlayers", "isBot", "replayContext", "identity",
                   "queueId", "eventKind", "self", "ally", "enemy", "unknown", "team", "source", "target"});
}

// A killer may also be a thing of the game.
bool may_stand_for_participant(std::string_view text) {
    // The empty first alternative lets an empty text through.
    static const Pattern pattern(
        "|UnknownParticipant|Player(?:[1-9]|10)(?:#T(?:000[1-9]|0010))?|"
        "(?:Turret_|Minion_|SRU_|HA_|TT_|Barracks_)[A-Za-z0-9_]+");
    return pattern.matches(text);
}

// True when something had to be replaced
bool keep_only_participants(Json& value) {
    // Goes through the whole list without stopping at the first change. Whatever in it is neither
    // a list nor a fitting text, numbers and nulls included, becomes "UnknownParticipant".
    if (value.is_array()) {
        bool changed = false;
        for (Json& item : value.items()) changed |= keep_only_participants(item);
        return changed;
    }
    if (value.is_text() && may_stand_for_participant(text_of(value))) return false;
    value = unknown_player;
    return true;
}

}

Result<Redaction::Redacted> Redaction::redact(const Json& value) {
    // With a degraded map nobody can be told apart, which is a loss before anything is read.
    has_losses_ = players_.is_degraded();
    if (value.is_text()) return Redacted {
            TRY(players_.redact(text_of(value), IdentityMap::Text::other))
            , has_losses_
        };
    // Always has a value: at depth 0 only a text could come back empty, and texts were dealt with
    // above.
    Json redacted = redact_value(value, {}).value();
    return Redacted{std::move(redacted), has_losses_};
}

std::optional<Json> Redaction::redact_value(const Json& value, const Surroundings& around) {
    // Depth 64 is still kept, 65 is not. This bounds the recursion.
    if (around.depth > deepest) return {};
    if (value.is_text()) return redact_text(text_of(value), around.texts);
    if (value.is_array()) return redact_list(value, around);
    if (value.is_object()) return redact_object(value, around);
    return value;
}

std::optional<Json> Redaction::redact_text(std::string_view text, IdentityMap::Text kind) {
    // What differs from sample to sample, such as times and ids, must not fill the memory.
    constexpr std::size_t most_texts = 50'000;
    // The same text can be replaced in one kind and refused in the other, so each kind has its own
    // cache. Refusals are remembered as well, as an empty entry.
    auto& known = kind == IdentityMap::Text::of_players ? texts_of_players_ : other_texts_;
    auto found = known.find(text);
    if (found == known.end()) {
        if (known.size() == most_texts) known.clear();
        auto redacted = players_.redact(text, kind);
        found = known.emplace(text, redacted ? std::optional(*std::move(redacted)) : std::nullopt).first;
    }
    return found->second ? std::optional(Json(*found->second)) : std::nullopt;
}

Json Redaction::redact_list(const Json& list, const Surroundings& around) {
    Json::Items items;
    items.reserve(list.size());
    for (const Json& item : list.items()) {
        auto kept = redact_value(item, {around.depth + 1, around.texts, around.in_settings});
        has_losses_ |= !kept;
        // Something stands in for what can't be kept, so that the other items keep their indexes
        // and the list its length.
        items.push_back(kept ? *std::move(kept) : item.is_text() ? Json(unknown_player) : Json());
    }
    return items;
}

Json Redaction::redact_object(const Json& object, const Surroundings& around) {
    Json::Members kept;
    kept.reserve(object.size());
    bool is_renamed = false;
    for (const auto& [key, value] : object.members()) {
        // The reference outlives the recursion below, which may add further members: an
        // unordered_map doesn't move its elements when it grows. What is dropped by these rules is
        // no loss. A key that merely contains "path" is dropped when its text tells of the
        // machine, so "assets/icon.png" may stay.
        const Member& rule = member(key);
        if (rule.is_dropped || (around.in_settings && rule.is_dropped_in_settings) ||
            (rule.may_be_path && value.is_text() && tells_of_the_machine(text_of(value))))
            continue;
        auto content = rule.name ? redact_content(object, rule, value, around) : std::nullopt;
        if (content && rule.names_participants && !content->is_null()) has_losses_ |= keep_only_participants(*content);
        // The first of two equal names is kept. In a degraded map two players' keys both become
        // "UnknownParticipant", and the second member is left out as a loss. A key without a new
        // name has no content either, so the name is read only where there is one.
        is_renamed |= rule.name != key;
        // Two players may have got the same name.
        if (!content || (is_renamed && std::ranges::find(kept, *rule.name, &Json::Member::key) != kept.end()))
            has_losses_ = true;
        else
            kept.push_back({*rule.name, *std::move(content)});
    }
    return Json::object_from(std::move(kept));
}

std::optional<Json> Redaction::redact_content(const Json& object, const Member& member, const Json& value,
                                              const Surroundings& around) {
    // Being in settings is passed on to everything below, the kind of text is not: an object
    // inside a free text starts again with "other".
    Surroundings inside{around.depth + 1, IdentityMap::Text::other, around.in_settings || member.begins_settings};
    switch (member.content) {
        case Content::identity:
        case Content::riot_id:
            return redact_identity(value, member.content == Content::riot_id);
        // The value itself isn't looked at. The tag follows from whom the neighbouring members
        // name, and goes where they name nobody.
        case Content::tag: {
            const auto owner = owner_of(object);
            return owner ? std::optional(Json(tag_pseudonym(*owner))) : std::nullopt;
        }
        case Content::champion_or_player:
            // May hold a champion or a player. It counts as a player when it equals the victim's
            // name and is in the roster; otherwise it is redacted like any other text.
            if (const Json* victim = object.find("victimName"); victim && *victim == value && value.is_text())
                if (const auto player = players_.pseudonym_of(text_of(value))) return *player;
            break;
        case Content::free_text:
            if (value.is_text() || value.is_array()) inside.texts = IdentityMap::Text::of_players;
            break;
        case Content::usual:
            break;
    }
    return redact_value(value, inside);
}

std::optional<Json> Redaction::redact_identity(const Json& value, bool with_tag) const {
    if (value.is_null() || value.as_text() == "") return value;
    if (!value.is_text()) return {};
    // A tag the roster doesn't know still leads to the player by the bare name. In a degraded map
    // this finds nobody, and the exact text below gives "UnknownParticipant".
    if (const auto player = with_tag ? players_.index_for_name(text_of(value)) : std::nullopt)
        return full_pseudonym(*player);
    const auto pseudonym = players_.pseudonym_of(text_of(value));
    return pseudonym ? std::optional(Json(*pseudonym)) : std::nullopt;
}

// Reads the object as it came in, so that even a "puuid", which is dropped from the copy, can tell
// the owner.
std::optional<std::size_t> Redaction::owner_of(const Json& object) const {
    for (const char* key : {"puuid", "summonerName", "riotId", "riotID", "riotIdGameName", "gameName"})
        if (const auto player = players_.index_for_name(text_of(object[key]))) return player;
    return {};
}

// Remembered by the key as written, but judged by its plain form: "riotId" and "riot_id" get the
// same treatment.
const Redaction::Member& Redaction::member(std::string_view key) {
    if (const auto known = members_.find(key); known != members_.end()) return known->second;
    const std::string plain = ascii_lower(strip_non_alphanumeric(key));
    Member member{.is_dropped = is_private(plain),
                  .is_dropped_in_settings = is_private_in_settings(plain),
                  .may_be_path = plain.contains("path"),
                  .begins_settings = plain == "settings",
                  .names_participants = is_word_of(participants, plain)};
    if (plain == "riotid")
        member.content = Content::riot_id;
    else if (one_of(plain, {"gamename", "playername", "summonername", "riotidgamename"}))
        member.content = Content::identity;
    else if (one_of(plain, {"tagline", "riotidtagline"}))
        member.content = Content::tag;
    else if (plain == "targetchampion")
        member.content = Content::champion_or_player;
    else if (is_word_of(free_texts, plain))
        member.content = Content::free_text;

    // The order matters: redact() would refuse a key that is just a player's name, so the
    // pseudonym is looked up before. A key that is refused leaves the name empty, and the member
    // goes.
    if (keeps_its_name(key))
        member.name = key;
    else if (const auto player = players_.pseudonym_of(key))
        member.name = *player;
    else if (auto name = players_.redact(key, IdentityMap::Text::other))
        member.name = *std::move(name);
    return members_.emplace(key, std::move(member)).first->second;
}

}
