/*
 * Rebuilds a JSON value with identifying content removed or replaced. The walk alternates between
 * values and objects: a member whose key has a rule is settled by that rule alone, and the others
 * are walked further down. Player names are replaced through the alias maps of the context, and
 * certain identifiers become salted hashes. The context is read but not changed, so one context
 * gives equal results for equal input throughout a capture.
 */
#include "services/sidecar/capture_redaction.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/player_names.hpp"

namespace tarnivel::sidecar {

namespace {

// Bounds the recursion: a value at depth 48 is still walked, one at depth 49 becomes null.
constexpr int deepest = 48;
constexpr std::size_t longest_object_name = 120;

// Each word stands between two spaces.
constexpr std::string_view dropped =
    " recording sourceref accountid directory recordingsessionid authorityframeid accountkey summonerid "
    "credential credentials userscopekey obfuscatedpuuid puuid email video audio userid apikey passwd "
    "cookie cookies prompt aiprompt aiprose username lockfile filename user image imagebytes windowtitle "
    "hwnd url uri evidencerefs ";
// Matched anywhere in the key, unlike the whole words above: "sessionToken" is dropped for its
// ending, whereas "imageWidth" is not dropped for containing "image".
constexpr std::string_view dropped_parts[] = {"token", "password", "secret", "authorization", "screenshot", "base64"};

enum class Rule { drop, pseudonym, pseudonym_even_empty, name, riot_id, tag_line, participant, assisters, kept_name };

struct KeyRule {
    std::string_view key;
    Rule rule;
};
// Keys are written as `rule_for` reduces them, in lower case with letters and digits only. An
// entry with a capital or an underscore would never match.
constexpr KeyRule rules[] = {
    {"epoch", Rule::pseudonym},
    {"sourceobservationkey", Rule::pseudonym},
    {"participantkey", Rule::pseudonym_even_empty},
    {"playername", Rule::name},
    {"displayname", Rule::name},
    {"summonername", Rule::name},
    {"internalname", Rule::name},
    {"summonerinternalname", Rule::name},
    {"riotidgamename", Rule::name},
    {"gamename", Rule::name},
    {"riotid", Rule::riot_id},
    {"tagline", Rule::tag_line},
    {"riotidtagline", Rule::tag_line},
    {"killer", Rule::participant},
    {"victim", Rule::participant},
    {"killername", Rule::participant},
    {"victimname", Rule::participant},
    {"acer", Rule::participant},
    {"stealer", Rule::participant},
    {"recipient", Rule::participant},
    {"assisters", Rule::assisters},
    {"name", Rule::kept_name},
};

std::optional<Rule> rule_for(std::string_view member) {
    const std::string key = ascii_lower(strip_non_alphanumeric(member));
    // The table goes first, so an entry there wins over the word lists. "riot_id_game_name" is
    // reduced to "riotidgamename" and gets the name rule.
    if (const auto found = std::ranges::find(rules, key, &KeyRule::key); found != std::end(rules)) return found->rule;
    // The added spaces make this a whole-word search. Without them "mail" would be found inside
    // "email".
    if (dropped.contains(" " + key + " ")) return Rule::drop;
    const bool tells = std::ranges::any_of(dropped_parts, [&](std::string_view part) { return key.contains(part); });
    if (tells || (key.contains("path") && key != "logicalpath")) return Rule::drop;
    return {};
}

// Paths, addresses and credentials
bool tells_of_the_machine(std::string_view text) {
    const auto within = {":\\", ":/", "Bearer ", "Basic "};
    const auto at_start = {"\\\\", "file://", "/Users/", "/home/"};
    return text.contains('\0') || std::ranges::any_of(within, [&](auto part) { return text.contains(part); }) ||
           std::ranges::any_of(at_start, [&](auto part) { return text.starts_with(part); });
}

using Aliases = std::map<std::string, std::string, std::less<>>;
// Needs the exact name; a value that is not text has no alias.
std::optional<Json> alias_of(const Aliases& aliases, const Json& name) {
    const auto found = name.is_text() ? aliases.find(text_of(name)) : aliases.end();
    return found == aliases.end() ? std::nullopt : std::optional<Json>(found->second);
}

// An alias comes first. Text that `names_no_player` accepts is kept, cut to the length limit, and
// whatever remains gets one common label, so unknown players cannot be told apart.
Json participant_label(const Aliases& aliases, const Json& name) {
    if (auto alias = alias_of(aliases, name)) return *std::move(alias);
    const std::string_view text = text_of(name);
    if (text.empty() || !names_no_player(text)) return "UnknownParticipant";
    return first_characters(text, longest_object_name);
}

// Assisters without an alias are left out, so the result can be shorter than the list it came
// from.
Json assister_aliases(const Aliases& aliases, const Json& assisters) {
    Json known = Json::array();
    for (const Json& name : assisters.items())
        if (auto alias = alias_of(aliases, name)) known.push(*std::move(alias));
    return known;
}

// Nothing where the member is left out
std::optional<Json> redact_by(Rule rule, const CaptureRedactionContext& context, const Json& value) {
    switch (rule) {
        case Rule::drop:
            return {};
        case Rule::pseudonym:
            // Empty text is left out here, but the next rule, entered directly, gives it a
            // pseudonym too.
            if (text_of(value).empty()) return {};
            [[fallthrough]];
        case Rule::pseudonym_even_empty:
            if (!value.is_text()) return {};
            return capture_pseudonym(context, text_of(value));
        case Rule::name:
            return alias_of(context.name_aliases, value);
        case Rule::riot_id:
            return alias_of(context.riot_id_aliases, value);
        case Rule::tag_line:
            // The same for everyone, whatever the value was.
            return "T0001";
        case Rule::participant:
            if (!value.is_text()) return {};
            return participant_label(context.name_aliases, value);
        case Rule::assisters:
            if (!value.is_array()) return {};
            return assister_aliases(context.name_aliases, value);
        case Rule::kept_name:
            // The alias is tried before the kept names, so a player whose name is also a kept name
            // is still replaced. A name found in neither leaves the switch and is left out.
            if (auto alias = alias_of(context.name_aliases, value)) return alias;
            if (value.is_text() && context.kept_names.contains(text_of(value))) return value;
    }
    return {};
}

Json redact_object(const CaptureRedactionContext& context, const Json& value, int depth) {
    Json redacted = Json::object();
    for (const auto& [key, content] : value.members()) {
        const auto rule = rule_for(key);
        // A rule sees the whole content and nothing below it is walked: an object under a dropped
        // key goes with all its members.
        auto kept = rule ? redact_by(*rule, context, content)
                         : std::optional(redact_capture_value(context, content, depth + 1));
        if (!kept) continue;
        // Player names can also serve as keys, so a key with an alias is replaced as well.
        const auto alias = context.name_aliases.find(key);
        redacted.set(alias == context.name_aliases.end() ? key : alias->second, *std::move(kept));
    }
    return redacted;
}

}

std::string capture_pseudonym(const CaptureRedactionContext& context, std::string_view text) {
    // The zero byte parts salt from text. Without it, salt "ab" with text "c" and salt "a" with
    // text "bc" would hash alike.
    return "sc-" + sha256_hex(context.salt + '\0' + std::string(text));
}

Json redact_capture_value(const CaptureRedactionContext& context, const Json& value, int depth) {
    if (depth > deepest) return {};
    // The text becomes null but its place stays, so array positions don't shift; members left out
    // by a rule lose their key too.
    if (value.is_text()) return tells_of_the_machine(text_of(value)) ? Json() : value;
    if (value.is_object()) return redact_object(context, value, depth);
    if (!value.is_array()) return value;
    Json redacted = Json::array();
    for (const Json& item : value.items()) redacted.push(redact_capture_value(context, item, depth + 1));
    return redacted;
}

}
