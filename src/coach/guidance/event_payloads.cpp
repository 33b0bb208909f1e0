/*
 * Looks values up in JSON documents by lists of alternative places, and makes reduced copies of
 * them. The lookups return references or views into the document, or a shared static null when no
 * place matches, so the document must outlive the result. The projections return new values
 * instead: a PayloadKeys list selects members, and each selected value goes through
 * sanitize_payload_value before it is kept.
 */
#include "coach/guidance/event_payloads.hpp"
#include "base/core/json_bounds.hpp"
#include "base/core/json_conversions.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/words.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t longest_text = 240, projected_items = 16;

// Splits a place at its last slash, so that find can tell a missing member from one that holds
// null: "/context/runtimeAuthority" is looked up as "runtimeAuthority" in what "/context" points
// to.
const Json* present_at(const Json& document, std::string_view place) {
    const std::size_t last = place.rfind('/');
    if (last == place.npos) return document.find(place);
    return document.at_pointer(place.substr(0, last)).find(place.substr(last + 1));
}

// The first place that is present decides. When it holds something other than an object the result
// is null, and later places aren't tried.
const Json& object_at(const Json& document, Keys places) {
    static const Json none;
    const Json& found = json_first_present(document, places);
    return found.is_object() ? found : none;
}

// However its words are joined: accessToken is access_token.
bool is_private(std::string_view key) {
    std::string plain = is_ascii(key) ? ascii_lower(key) : to_lower(key);
    std::erase(plain, '_');
    // Entries here must be in lower case without underscores, since the key has been brought to
    // that form.
    return one_of(
        plain, {"summonername", "riotid", "puuid", "accountid", "accesstoken", "authorization", "credential",
                "password", "base64", "image", "screenshot", "rawpayload", "sourcepath", "recordingpath", "localpath"});
}

}

const Json& json_first_present(const Json& document, Keys places) {
    static const Json none;
    for (const std::string_view place : places)
        if (const Json* found = present_at(document, place)) return *found;
    return none;
}

std::string_view json_first_present_string(const Json& document, Keys places) {
    return trim(text_of(json_first_present(document, places)));
}

const Json& recorded_bubble_of(const Json& document) {
    return object_at(document, {"statusBubble", "status_bubble", "/runtimeAuthority/status/selected",
                                "/runtime_authority/status/selected"});
}

const Json& recorded_authority_of(const Json& document) {
    return object_at(
        document, {"runtimeAuthority", "runtime_authority", "/context/runtimeAuthority", "/context/runtime_authority"});
}

const Json& authority_frame_id_of(const Json& document) {
    return json_first_present(recorded_authority_of(document), {"authorityFrameId", "authority_frame_id"});
}

// A role that is blank after trimming counts as not named, so the caller's text is used. " jungle
// " becomes "JUNGLE".
std::string event_role(const Json& document, std::string_view otherwise) {
    const std::string_view named = json_first_present_string(
        document, {"role", "/runtimeAuthority/identity/role", "/runtime_authority/identity/role"});
    return ascii_upper(named.empty() ? trim(otherwise) : named);
}

Json event_status_block(const Json& document) {
    static const PayloadKeys keys({"tone", "color", "kind", "state", "stateKey", "label", "title", "message", "source",
                                   "lane", "targetLane", "objective", "confidence", "reasons", "expiresAt"});
    Json status = project_payload_keys(recorded_bubble_of(document), keys, 3);
    const std::string_view tone = json_first_present_string(document, {"statusTone", "status_tone"});
    // A document whose bubble yields nothing can still tell its tone, which then makes a status of
    // that one member.
    return status.is_null() && !tone.empty() ? Json::object({{"tone", tone}}) : status;
}

// The limits and the test for private names are only handed to bounded_copy here. What else must
// stay out of recordings is added in is_private.
Json sanitize_payload_value(const Json& value, int depth, std::size_t most_items) {
    return bounded_copy(value, depth,
                        {.most_items = most_items,
                         .text = [](std::string_view text) { return shortened_text(text, longest_text); },
                         .is_private = is_private});
}

PayloadKeys::PayloadKeys(Keys camel) {
    for (const std::string_view key : camel) {
        keys_.emplace_back(key);
        // "stateKey" is listed as itself and as "state_key"; "tone" is the same in both forms and
        // is listed once.
        if (std::string snake = snake_case(key); snake != key) keys_.push_back(std::move(snake));
    }
}

// A source with both spellings of a name keeps both, in the order of the list. The listed names
// themselves aren't tested by is_private, so a list must hold only what may be recorded.
Json project_payload_keys(const Json& source, const PayloadKeys& keys, int depth) {
    Json::Members kept;
    for (const std::string& key : keys.all())
        if (const Json* value = source.find(key))
            if (Json clean = sanitize_payload_value(*value, depth, projected_items); !clean.is_null())
                kept.push_back({key, std::move(clean)});
    return kept.empty() ? Json() : Json::object_from(std::move(kept));
}

}
