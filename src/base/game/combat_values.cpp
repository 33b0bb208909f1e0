/*
 * Loads two documents from the resources on first use and hands out references that hold until the
 * program ends.
 */
#include "base/game/combat_values.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {

const Json& combat_values() {
    // Built once, even when several threads arrive here first together.
    static const Json values = json_resource("game/combat_values.json");
    return values;
}

const Json& spell_catalog() {
    static const Json catalog = json_resource("game/spell_catalog.json");
    return catalog;
}

Json champion_tags_and_resource(std::string_view champion_key) {
    const Json& champion = combat_values()["champions"][champion_key];
    return Json::object({{"tags", champion["tags"]}, {"resourceType", champion["resourceType"]}});
}

}
