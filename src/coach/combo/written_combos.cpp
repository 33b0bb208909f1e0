/*
 * Reads ready-made combos from a JSON resource that is loaded at first use and then kept, so the
 * reference that other_combos hands out stays valid.
 */
#include "coach/combo/written_combos.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/combo/profile_values.hpp"

namespace tarnivel::coach {

namespace {

const Json& combos_of(std::string_view champion) {
    static const Json combos = json_resource("game/combos.json");
    return combos["champions"][champion];
}

}

std::vector<std::string> reference_combo(std::string_view champion, bool with_r) {
    std::vector<std::string> actions = texts_of(combos_of(champion)["reference"]);
    // Drops R wherever it stands and keeps the order of the rest.
    if (!with_r) std::erase(actions, "R");
    return actions;
}

bool has_reference_combo(std::string_view champion) {
    return combos_of(champion)["reference"].is_array() && combo_profile(champion).is_object();
}

const Json& other_combos(std::string_view champion) { return combos_of(champion)["others"]; }

}
