/*
 * Removes the members that a predicate picks, first from an object itself and then from what
 * remains nested in it.
 */
#include "base/core/json_members.hpp"

namespace tarnivel {

void erase_members(Json& document, const std::function<bool(const Json::Member&)>& is_unwanted) {
    for (Json& item : document.items()) erase_members(item, is_unwanted);
    // The keys are copied out because erasing inside the loop would change the members being
    // walked.
    std::vector<std::string> unwanted, nested;
    for (const Json::Member& member : document.members())
        if (is_unwanted(member))
            unwanted.push_back(member.key);
        else if (!member.value.empty())
            nested.push_back(member.key);
    for (const std::string& key : unwanted) document.erase(key);
    for (const std::string& key : nested) erase_members(document.member(key), is_unwanted);
}

}
