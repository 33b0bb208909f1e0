/*
 * Checks the lookup of champions by id, key and free-form reference, where the connected client's
 * stored catalog is asked together with names known without it.
 */
#include "services/bridge/champion_catalog.hpp"
#include <gmock/gmock.h>

namespace tarnivel::bridge {
namespace {

TEST(ChampionCatalog, TheClientsChampionsWin) {
    BridgeState state;
    store_champion_catalog(state, {{103, {"Ahri", "Ahri"}}, {5000, {"Newcomer", "The new one"}}});
    EXPECT_EQ(champion_entry_for_id(state, 103)->name, "Ahri");
    // 266 isn't in the stored catalog, so this entry comes from the names known beforehand.
    EXPECT_EQ(champion_entry_for_id(state, 266)->key, "Aatrox");
    EXPECT_EQ(champion_entry_for_id(state, 266)->name, "暗裔剑魔");
    EXPECT_EQ(champion_id_for_key(state, "NEWCOMER"), 5000);

    store_champion_catalog(state, {});  // another client
    EXPECT_EQ(champion_entry_for_id(state, 5000), std::nullopt);
    // An entry with an empty name is still kept and found by its id.
    insert_champion_catalog_entry(state, 5000, {"Newcomer", ""});
    EXPECT_EQ(champion_entry_for_id(state, 5000)->key, "Newcomer");
    EXPECT_EQ(champion_entry_for_id(state, 0), std::nullopt);
}

TEST(ChampionCatalog, ReadsReferences) {
    BridgeState state;
    store_champion_catalog(state, {});
    // Numbers become the champion's key, so "103" and "+103" both give "ahri". Text is trimmed and
    // lowercased even for an unknown champion. "None" and blanks mean no champion, while "-5"
    // stays as text.
    const std::pair<const char*, std::optional<std::string>> cases[] = {
        {" None ", {}}, {" ", {}}, {"103", "ahri"}, {"+103", "ahri"}, {"AHRI", "ahri"}, {" Somebody", "somebody"},
        {"-5", "-5"}};
    for (const auto& [reference, key] : cases)
        EXPECT_EQ(normalize_champion_reference(state, reference), key) << reference;
}

}
}
