/*
 * Checks that the combat and spell tables can be read with the normalized form of every key in the
 * id table, so that no champion is lost between tables.
 */
#include "base/game/combat_values.hpp"
#include <gtest/gtest.h>
#include "base/game/champion_identity.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel {
namespace {

TEST(CombatValues, EveryChampionIsFoundByTheKeyThatPlayersHave) {
    for (const auto& [id, champion] : champion_id_table()) {
        const std::string key = normalize_champion_key(champion.key);
        EXPECT_TRUE(combat_values()["champions"][key]["hp"].is_number()) << key;
        EXPECT_EQ(spell_catalog()["champions"][key].size(), 4) << key;
    }
    EXPECT_EQ(champion_tags_and_resource("garen").to_text(), R"({"resourceType":"None","tags":["Fighter","Tank"]})");
    // An unknown champion keeps both fields, set to null, unlike the text "None".
    EXPECT_EQ(champion_tags_and_resource("nobody").to_text(), R"({"resourceType":null,"tags":null})");
}

}
}
