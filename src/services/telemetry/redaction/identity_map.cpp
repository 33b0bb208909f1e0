/*
 * Builds the list of texts that name a match's ten players and swaps those texts for pseudonyms.
 * build() gathers them from the roster; sort() orders them, settles doubles and fills the index by
 * first byte that places_in() relies on, while find() does a binary search in the same order.
 * redact() collects the places of names in a text, replaces them in one pass and has may_be_kept()
 * judge the result. After build() the map doesn't change, and the pseudonyms it hands out as views
 * point into it.
 */
#include "services/telemetry/redaction/identity_map.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/patterns.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::size_t players = 10, longest_name = 63, shortest_token = 78;
constexpr std::string_view unknown = "UnknownParticipant", account_prefix = "riot:";

// These stand everywhere in the records, so that nobody could tell whether a player is meant.
bool is_reserved(std::string_view name) {
    return one_of(ascii_lower(name), {"self", "ally", "enemy", "unknown", "team", "source", "target", "top", "jungle",
                                      "mid", "adc", "support", "none", "true", "false", "null"});
}

std::string short_pseudonym(std::size_t player) { return fmt::format("Player{}", player + 1); }

bool is_full_pseudonym(std::string_view text) {
    static const Pattern pattern("Player(?:[1-9]|10)#T(?:000[1-9]|0010)");
    return pattern.matches(text);
}

// The results point into the text itself; redact() works out their positions from that.
std::vector<std::string_view> names_with_tags(std::string_view text) {
    static const Pattern pattern(R"([\p{L}\p{N}_]{2,}#[A-Za-z0-9]{2,8})");
    return text.contains('#') ? pattern.find_all(text) : std::vector<std::string_view>();
}

// Counts letters, digits, "_" and "-" in a row and starts again at any other character; 78 in a
// row count as a token. The rule below is longer than that and passes when it is the whole text,
// not when it stands inside a longer one.
bool holds_token(std::string_view text) {
    // A reminder's rule, whose name is that long
    constexpr std::string_view rule =
        "ally_low_hp_or_recent_health_drop_plus_enemy_over_river_plus_strong_nearby_can_direct_go";
    std::size_t run = 0;
    for (const char c : text) {
        run = is_ascii_letter(char32_t(c)) || is_ascii_digit(char32_t(c)) || c == '_' || c == '-' ? run + 1 : 0;
        if (run == shortest_token) return text != rule;
    }
    return false;
}

// Judges a text after the replacing: by then whatever looks like a name with a tag must be a full
// pseudonym. "Player2#T0002" passes, "Ann#EU1" does not.
bool may_be_kept(std::string_view text) {
    return !text.contains('\0') && !ascii_lower(text).contains(account_prefix) && !tells_of_the_machine(text) &&
           !holds_token(text) && std::ranges::all_of(names_with_tags(text), is_full_pseudonym);
}

}

std::string full_pseudonym(std::size_t player) {
    return fmt::format("{}#{}", short_pseudonym(player), tag_pseudonym(player));
}
std::string tag_pseudonym(std::size_t player) { return fmt::format("T{:04}", player + 1); }

bool tells_of_the_machine(std::string_view text) {
    static const Pattern pattern(R"((?i)(?:[a-z]:[\\/]|\\\\|file://|)"
                                 R"(/(?:users|home|private|tmp|var|media|mnt|run|root)/|)"
                                 R"(\bbearer\s+\S+|\bbasic\s+[a-z0-9+/=]+))");
    return pattern.is_in(text);
}

Result<IdentityMap> IdentityMap::build(const Json& roster) {
    IdentityMap map;
    if (roster.items().size() != players) return fail("identity_roster_invalid");
    for (std::size_t player = 0; player < players; ++player) {
        const Json& told = roster[player];
        const std::size_t before = map.identities_.size();
        const auto add = [&](std::string text, std::string pseudonym) {
            if (!text.empty()) map.identities_.push_back({std::move(text), player, std::move(pseudonym)});
        };
        for (const char* key : {"puuid", "summonerName", "riotId", "riotID", "riotIdGameName", "gameName"})
            add(std::string(text_of(told[key])),
                one_of(key, {"riotId", "riotID"}) ? full_pseudonym(player) : short_pseudonym(player));
        // A tag alone names nobody: a player who has nothing but riotIdTagLine makes the roster
        // invalid.
        if (map.identities_.size() == before) return fail("identity_roster_invalid");

        const std::string_view name = text_of(told["riotIdGameName"]), tag = text_of(told["riotIdTagLine"]);
        if (!name.empty() && !tag.empty()) add(fmt::format("{}#{}", name, tag), full_pseudonym(player));
    }
    map.sort();
    return map;
}

// Of a player's equal texts the last one counts.
void IdentityMap::sort() {
    // Stable, so that equal texts stay in the order in which build() added them. The search for
    // shared texts and the choice of the last double build on that.
    std::ranges::stable_sort(identities_, {}, &Identity::text);
    const auto is_shared = [](const Identity& a, const Identity& b) {
        return a.text == b.text && a.player != b.player;
    };
    // A player called "Mid" or "Player3" can't be told from the records' own words or from a
    // pseudonym.
    const auto is_unclear = [](const Identity& identity) {
        if (is_reserved(identity.text)) return true;
        for (std::size_t player = 0; player < players; ++player)
            if (identity.text == short_pseudonym(player) || identity.text == full_pseudonym(player)) return true;
        return false;
    };
    // Has to come before the doubles are removed, which would hide that two players share a text.
    is_degraded_ = std::ranges::adjacent_find(identities_, is_shared) != identities_.end() ||
                   std::ranges::any_of(identities_, is_unclear);
    // Going backwards, unique() keeps the last of equal texts and gathers what it keeps at the
    // vector's end; the rest in front is erased.
    const auto doubles = std::ranges::unique(identities_.rbegin(), identities_.rend(), {}, &Identity::text);
    identities_.erase(identities_.begin(), doubles.begin().base());
    // The texts stay, so that names are still found and replaced; without an index, though,
    // index_for_name() finds nobody.
    if (is_degraded_)
        for (Identity& identity : identities_) {
            identity.player = {};
            identity.pseudonym = unknown;
        }

    // Each entry counts the identities whose first byte is lower, so those with byte b run from
    // first_with_[b] up to first_with_[b + 1], and entry 256 is the total. build() adds at most
    // seven texts for a player, so 70 fit the byte; it adds no empty one, so text[0] exists.
    for (std::size_t byte = 0; byte < first_with_.size(); ++byte)
        first_with_[byte] = static_cast<std::uint8_t>(std::ranges::count_if(identities_, [&](const Identity& identity) {
            return static_cast<unsigned char>(identity.text[0]) < byte;
        }));
}

const IdentityMap::Identity* IdentityMap::find(std::string_view text) const {
    const auto found = std::ranges::lower_bound(identities_, text, {}, &Identity::text);
    return found != identities_.end() && found->text == text ? &*found : nullptr;
}

// Tries the whole text first, then the part before "#": with "Ann" in the roster, "Ann#XYZ" is
// found too, but "Ann#" is not.
std::optional<std::size_t> IdentityMap::index_for_name(std::string_view name) const {
    if (const Identity* whole = find(name)) return whole->player;
    const std::size_t tag = name.find('#');
    if (tag == name.npos || tag + 1 == name.size()) return {};
    const Identity* bare = find(name.substr(0, tag));
    return bare ? bare->player : std::nullopt;
}

std::optional<std::string_view> IdentityMap::pseudonym_of(std::string_view identity) const {
    const Identity* found = find(identity);
    return found ? std::optional<std::string_view>(found->pseudonym) : std::nullopt;
}

// Places may overlap and needn't be whole words: "Ann" is also found at the start of "Annie".
// redact() settles the overlaps.
std::vector<IdentityMap::Place> IdentityMap::places_in(std::string_view text) const {
    std::vector<Place> found;
    for (std::size_t at = 0; at < text.size(); ++at) {
        const auto byte = static_cast<unsigned char>(text[at]);
        for (std::size_t i = first_with_[byte]; i < first_with_[byte + 1u]; ++i)
            if (text.substr(at).starts_with(identities_[i].text))
                found.push_back({at, identities_[i].text.size(), identities_[i].pseudonym});
    }
    return found;
}

Result<std::string> IdentityMap::redact(std::string_view text, Text kind) const {
    if (text.starts_with(account_prefix))
        if (const Identity* account = find(text.substr(account_prefix.size()))) return account->pseudonym;
    // A text that is nothing but a name might as well be an ordinary word, so it is replaced only
    // where players are meant.
    if (const Identity* whole = find(text))
        return kind == Text::of_players ? Result<std::string>(whole->pseudonym) : fail("identity_ambiguous");

    std::vector<Place> places = places_in(text);
    const auto is_bare_name = [&](const Place& place) {
        return place.length <= longest_name && !text.substr(place.begin, place.length).contains('#');
    };
    // Texts longer than 63 bytes or with a "#" are hardly ordinary words and are replaced in
    // either kind of text.
    if (kind == Text::other && std::ranges::any_of(places, is_bare_name)) return fail("identity_unredacted");

    // Names that are told with a tag which the roster doesn't know
    std::vector<std::string> of_tags;
    const auto tagged = names_with_tags(text);
    // The places hold views of these strings, so the vector must not grow beyond this and move
    // them.
    of_tags.reserve(tagged.size());
    for (const std::string_view name : tagged)
        if (const auto player = index_for_name(name); player && !is_full_pseudonym(name))
            places.push_back({static_cast<std::size_t>(name.data() - text.data()), name.size(),
                              of_tags.emplace_back(full_pseudonym(*player))});

    // All names are found before the first is replaced: no name may be looked for in a pseudonym.
    std::ranges::stable_sort(places, std::greater{}, &Place::length);
    // The longest places come first and win: "Ann#EU1" is replaced as a whole, and the "Ann"
    // within it is passed over. Otherwise the real tag would be left behind a pseudonym.
    std::vector<Place> replaced;
    for (const Place& place : places)
        if (std::ranges::none_of(replaced, [&](const Place& other) {
                return place.begin < other.begin + other.length && other.begin < place.begin + place.length;
            }))
            replaced.push_back(place);
    std::ranges::sort(replaced, {}, &Place::begin);

    // Copies what lies between the places, which needs them in order and apart from one another.
    std::string redacted;
    std::size_t copied = 0;
    for (const Place& place : replaced) {
        redacted.append(text.substr(copied, place.begin - copied)).append(place.pseudonym);
        copied = place.begin + place.length;
    }
    redacted.append(text.substr(copied));
    if (!may_be_kept(redacted)) return fail("identity_unredacted");
    return redacted;
}

}
