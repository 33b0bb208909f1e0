/*
 * Checks whether a player is known to carry Flash, whatever form the two summoner spells come in:
 * numbers, names in several languages, the game's internal names or plain texts.
 */
#include "base/game/player_flash.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(PlayerFlash, IsKnownFromEitherSpellOrFromBoth) {
    struct Case {
        const char* spells;
        // Empty means unknown. One spell that is Flash suffices for true, but false needs both
        // spells to be known, so Ignite alone gives no answer.
        std::optional<bool> expected;
    };
    // Names are compared whole: "Flash Freeze" isn't Flash.
    const Case cases[] = {
        {R"([{"spellId":12},{"spellId":4}])", true},
        {R"([{"spellId":14},{"id":12}])", false},
        {R"([{"spellId":14},{"id":0,"name":" "}])", {}},
        {R"({"summonerSpellOne":{"displayName":"点燃"},"summonerSpellTwo":{"displayName":" 閃現 "}})", true},
        {R"({"summonerSpellOne":{"displayName":"Ignite"},
             "summonerSpellTwo":{"rawDisplayName":"GeneratedTip_SummonerSpell_SummonerFLASH_DisplayName"}})",
         true},
        {R"({"summonerSpellOne":{"displayName":"Ignite"},"summonerSpellTwo":{"displayName":"Flash Freeze"}})", false},
        {R"({"summonerSpellOne":{"displayName":"Ignite"}})", {}},
        {R"(["Heal","FLASH"])", true},
        {"4", {}},
    };
    for (const Case& c : cases)
        EXPECT_EQ(player_has_flash(Json::object({{"summonerSpells", parsed(c.spells)}})), c.expected) << c.spells;
}

}
}
