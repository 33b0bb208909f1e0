/*
 * Merges the step from `before` to `after` into a third copy of the same document. with_changes
 * picks the way by the kind of value; changed_object matches by key, changed_list by identity, and
 * both call with_changes again for values that the sides share. Whatever can't be matched is
 * replaced by `after` as a whole.
 */
#include "base/core/json_changes.hpp"
#include <algorithm>
#include <map>
#include "base/core/json_fields.hpp"

namespace tarnivel {

namespace {

// What tells an element of a list from the others, whatever its place: empty for those that nothing does
std::string_view identity(const Json& element) { return element.is_text() ? text_of(element) : text_of(element["id"]); }

using ByIdentity = std::map<std::string_view, const Json*>;

// Nothing for a list whose elements can't be told apart
std::optional<ByIdentity> by_identity(const Json& list) {
    ByIdentity elements;
    // The map holds views and pointers into `list`, which must outlive it. One empty or repeated
    // identity gives up the whole map, so ["a", "a"] is merged as a single value.
    for (const Json& element : list.items())
        if (identity(element).empty() || !elements.emplace(identity(element), &element).second) return {};
    return elements;
}

const Json* find(const ByIdentity& elements, std::string_view id) {
    const auto found = elements.find(id);
    return found == elements.end() ? nullptr : found->second;
}

Json changed_list(const Json& document, const Json& before, const Json& after) {
    const auto present = by_identity(document), earlier = by_identity(before), later = by_identity(after);
    if (!present || !earlier || !later) return after;
    Json list = Json::array();
    // Elements keep the document's order, and new ones follow at the end: document [a, b, x],
    // before [a, b] and after [a, c] give [a, x, c].
    for (const Json& element : document.items()) {
        const Json *was = find(*earlier, identity(element)), *is = find(*later, identity(element));
        if (is)
            list.push(with_changes(element, was ? *was : Json(), *is));
        else if (!was || *was != element)
            list.push(element);  // never taken out, or changed since
    }
    for (const Json& element : after.items()) {
        const Json* was = find(*earlier, identity(element));
        // An element that `before` had and the document lacks was taken out there; it comes back
        // only if `after` changed it.
        const bool is_new = !was || *was != element;
        if (is_new && !present->contains(identity(element))) list.push(element);
    }
    return list;
}

Json changed_object(Json document, const Json& before, const Json& after) {
    for (const auto& [key, value] : after.members()) {
        const Json* was = before.find(key);
        if (was && *was == value) continue;
        const Json* present = std::as_const(document).find(key);
        document.set(key, present ? with_changes(*present, was ? *was : Json(), value) : value);
    }
    // A key gone from `after` is erased only while the document still holds the old value; one
    // edited since stays.
    for (const auto& [key, value] : before.members())
        if (!after.contains(key) && std::as_const(document)[key] == value) document.erase(key);
    return document;
}

}

Json with_changes(const Json& document, const Json& before, const Json& after) {
    if (before == after) return document;
    if (document.is_object() && after.is_object()) return changed_object(document, before, after);
    if (document.is_array() && after.is_array()) return changed_list(document, before, after);
    return after;
}

}
