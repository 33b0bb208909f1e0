/*
 * Both functions leave their arguments unread and pass one fixed label each to missing, at compile
 * time.
 */
#include "services/sidecar/hero_identities.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

void stamp_hero_level_identities(Json&, const Json&, std::uint64_t) { missing<"sidecar: heroes by their levels">(); }

void read_enemy_nameplates(const Json&, const Json&, const NameplateLevelRoster&) {
    missing<"sidecar: names above the heads">();
}

}
