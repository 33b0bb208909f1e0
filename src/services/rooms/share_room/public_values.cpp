/*
 * Decides what may leave a document for friends and reads loosely typed values for the other
 * records. public_value walks a value and drops members whose names is_internal_key knows, and
 * public_members does the same for a chosen list of keys. The remaining helpers turn missing,
 * oddly typed or oversized input into bounded values or empty ones.
 */
#include "services/rooms/share_room/public_values.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::rooms {

bool is_internal_key(std::string_view key) {
    std::string bare;
    // Case and separators are removed first, so "match_id" and "matchId" both become "matchid" and
    // are caught by one word. "raw_metrics" becomes "rawmetrics" and falls under "raw".
    for (const char c : ascii_lower(key))
        if (is_ascii_digit(static_cast<unsigned char>(c)) || is_ascii_letter(static_cast<unsigned char>(c))) bare += c;
    const auto matches = [&](Words words, bool (std::string::*test)(std::string_view) const noexcept) {
        return std::ranges::any_of(words, [&](std::string_view word) { return (bare.*test)(word); });
    };
    return one_of(bare, {"timeline", "request", "response", "recommendedsetup", "recommendedbuild",
                         "bpprogrammaticrecommendations"}) ||
           matches({"source", "coverage", "raw", "debug", "prompt", "trace", "diagnostic"},
                   &std::string::starts_with) ||
           matches({"source", "coverage", "token", "secret", "puuid", "gameid", "matchid"}, &std::string::ends_with) ||
           bare.contains("programmaticbprecommendation");
}

Json public_value(const Json& value, int depth) {
    constexpr int deepest = 7;
    constexpr std::size_t most_items = 20, most_members = 32;
    // What lies too deep becomes null, and the caller one level up leaves it out.
    if (depth >= deepest) return {};
    if (value.is_array()) {
        Json items = Json::array();
        for (const Json& item : first_items(value, most_items))
            if (Json shown = public_value(item, depth + 1); !shown.is_null()) items.push(std::move(shown));
        return items;
    }
    if (!value.is_object()) return value;
    Json members = Json::object();
    std::size_t looked_at = 0;
    for (const auto& [key, member] : value.members()) {
        // Internal members count towards the limit too, as it bounds what is read.
        if (++looked_at > most_members) break;
        if (is_internal_key(key)) continue;
        if (Json shown = public_value(member, depth + 1); !shown.is_null()) members.set(key, std::move(shown));
    }
    return members;
}

Json public_members(const Json& source, Keys keys) {
    Json members = Json::object();
    // The key asked for is tested as well, so listing an internal name doesn't make it public.
    for (const std::string_view key : keys)
        if (Json shown = public_value(source[key]); !shown.is_null() && !is_internal_key(key))
            members.set(key, std::move(shown));
    return members;
}

// as_bool is asked for whether there is a value, so false is a scalar too; null, lists and objects
// are not.
bool is_scalar(const Json& value) { return value.is_text() || value.is_number() || value.as_bool(); }

void copy_scalars(Json& target, const Json& source, Keys keys) {
    for (const std::string_view key : keys)
        if (const Json& value = source[key]; is_scalar(value) && !is_internal_key(key)) target.set(key, value);
}

const Json& first_present(JsonValues sources, Keys keys) {
    // Lives on after the call, so that a reference to it can be returned when nothing is found.
    static const Json none;
    for (const Json& source : sources)
        if (const Json& found = first_value(source, keys); !found.is_null()) return found;
    return none;
}

Json text_items(const Json& list, std::size_t limit) {
    Json items = Json::array();
    for (const Json& item : first_items(list, limit)) {
        // Plain values are kept as they are; for records the first text-like member is used, and
        // those without one are dropped.
        if (is_scalar(item)) {
            items.push(item);
            continue;
        }
        std::string text = lenient_text(
            first_present_key(item, {"text", "label", "title", "description", "threat", "risk", "content"}));
        if (!text.empty()) items.push(text);
    }
    return items;
}

bool is_yes(const Json& value) {
    // Whole numbers are settled here: 2 is a yes and 0 is not. Otherwise a boolean decides, and
    // then the words below.
    if (value.is_integer()) return value != Json(0);
    return value.as_bool().value_or(one_of(ascii_lower(trim(text_of(value))), {"1", "yes", "true"}));
}

std::string_view draft_role(const Json& name) {
    const std::string text = lenient_text(name);
    // BARON is handled here as another name for TOP. An unknown role gives an empty text, which
    // callers take as no role.
    return ascii_equal(text, "BARON") ? "TOP" : normalize_role(text).value_or("");
}

// The upper bound must not be negative, as std::clamp needs ordered bounds.
std::int64_t clamped(const Json& value, std::int64_t most) {
    return std::clamp<std::int64_t>(lenient_i64(value), 0, most);
}

std::optional<std::int64_t> sample_count(const Json& value) {
    constexpr std::int64_t most = 10'000'000;
    auto count = json_i64_or_text(value);
    // A real number counts only if it is whole: 12.0 gives 12, while 12.5 gives nothing. Negative
    // counts then become 0.
    if (const auto real = value.as_f64(); !count && real && std::trunc(*real) == *real) count = rounded_i64(*real);
    if (count) count = std::clamp<std::int64_t>(*count, 0, most);
    return count;
}

}
