#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// Documents of which only a part is wanted: the part is named once, as a tree, and taken from a value or straight from
// a text. From a text, what isn't wanted is checked but never built.
namespace tarnivel {

class JsonSelection {
public:
    using Pointer = std::shared_ptr<const JsonSelection>;
    struct Member {
        std::string key;
        Pointer selection;
    };
    // Has the last word on an object: what was kept of it, and whether there was anything in it at all.
    using Finish = std::function<void(Json& kept, bool had_members)>;

    static Pointer whole();
    static Pointer shape();                // {} or [], whatever stands inside
    static Pointer each(Pointer element);  // of an array; an object stays whole
    static Pointer values(Pointer value);  // of an object, under their own keys; an array stays whole
    static Pointer members(std::vector<Member> members,
                           Finish finish = {});  // others are dropped; an array stays whole

    Json of(const Json& value) const;

private:
    friend class JsonParser;
    enum class Kind { whole, shape, each, values, members };
    explicit JsonSelection(Kind kind, Pointer inner = {}) : kind_(kind), inner_(std::move(inner)) {}
    const JsonSelection* member(std::string_view key) const;

    Kind kind_;
    Pointer inner_;
    std::vector<Member> members_;  // by their keys
    Finish finish_;
};

// As JsonSelection::of of the whole value. Fails for just the texts for which parse_json does, and with
// `unwanted_member` for an object that has a member of such a key at the top.
inline constexpr const char* unwanted_member = "unwanted member";
Result<Json> parse_selected_json(std::string_view text, const JsonSelection& selection,
                                 const std::function<bool(std::string_view key)>& unwanted = {});

}
