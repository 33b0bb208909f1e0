/*
 * Narrows a JSON value to the parts that a tree of selections names. The factories build the
 * tree's nodes, and of() walks value and tree together: arrays hand each item to the inner
 * selection, objects ask member() for the selection of each key and drop the keys without one. A
 * value that doesn't fit its node's kind is returned whole.
 */
#include "base/core/json_selection.hpp"
#include <algorithm>

namespace tarnivel {

JsonSelection::Pointer JsonSelection::whole() {
    static const Pointer all(new JsonSelection(Kind::whole));
    return all;
}

JsonSelection::Pointer JsonSelection::shape() { return Pointer(new JsonSelection(Kind::shape)); }
JsonSelection::Pointer JsonSelection::each(Pointer element) {
    return Pointer(new JsonSelection(Kind::each, std::move(element)));
}
JsonSelection::Pointer JsonSelection::values(Pointer value) {
    return Pointer(new JsonSelection(Kind::values, std::move(value)));
}

JsonSelection::Pointer JsonSelection::members(std::vector<Member> members, Finish finish) {
    auto* selection = new JsonSelection(Kind::members);
    // member() looks keys up by binary search, which relies on this order.
    std::ranges::sort(members, {}, &Member::key);
    selection->members_ = std::move(members);
    selection->finish_ = std::move(finish);
    return Pointer(selection);
}

const JsonSelection* JsonSelection::member(std::string_view key) const {
    if (kind_ == Kind::whole || kind_ == Kind::each) return whole().get();
    if (kind_ == Kind::values) return inner_.get();
    const auto found = std::ranges::lower_bound(members_, key, {}, &Member::key);
    return found != members_.end() && found->key == key ? found->selection.get() : nullptr;
}

Json JsonSelection::of(const Json& value) const {
    if (kind_ == Kind::whole || !(value.is_array() || value.is_object())) return value;
    if (kind_ == Kind::shape) return value.is_array() ? Json::array() : Json::object();
    // An array passes only with Kind::each and an object only without it, so inner_ and member()
    // fit the value below.
    if (value.is_array() != (kind_ == Kind::each)) return value;
    if (value.is_array()) {
        Json kept = Json::array();
        for (const Json& item : value.items()) kept.push(inner_->of(item));
        return kept;
    }
    Json::Members members;
    for (const auto& [key, content] : value.members())
        if (const JsonSelection* inner = member(key)) members.emplace_back(key, inner->of(content));
    Json kept = Json::object_from(std::move(members));
    // The flag tells an object that was empty from one whose members were all dropped.
    if (finish_) finish_(kept, !value.empty());
    return kept;
}

}
