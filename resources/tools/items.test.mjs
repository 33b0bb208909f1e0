import assert from "node:assert/strict";
import test from "node:test";
import { readSource } from "./documents.mjs";
import { itemDocuments, itemKind, takeItems } from "./items.mjs";

test("an item's kind follows from its place in the shop", () => {
  const item = (more) => ({ gold: { total: 1, purchasable: true }, maps: [11], tags: [], ...more });
  const others = { 3004: item({ from: [3070] }), 3006: item({ tags: ["Boots"] }) };
  const kinds = [
    [{ tags: ["Boots"], into: [3006] }, "boots"],
    [{ tags: ["AttackSpeed"], from: [3006] }, "boots"],
    [{ into: [3031] }, "component"],
    [{ from: [1038] }, "completed"],
    [{ from: [1038], maps: [12] }, "completed"],
    [{ tags: ["GoldPer"], from: [1038] }, "completed"],
    [{ tags: ["Damage", "Lane"] }, "starter"],
    [{ tags: ["Damage", "Lane"], into: [3031, 3006] }, "component"],
    [{ tags: ["Consumable"] }, "consumable"],
    [{ tags: ["Trinket", "Vision"] }, "utility"],
    [{ from: [1038], maps: [30] }, "unknown"],
    [{ from: [1038], gold: { purchasable: false } }, "unknown"],
    [{ upgradeOf: 3004, gold: { purchasable: false } }, "completed"],
    [{ tags: ["Boots"], gold: { purchasable: false } }, "boots"],
    [{ consumable: true, gold: { purchasable: false } }, "consumable"],
    [{ from: [1038], requiredChampion: "Kalista" }, "unknown"],
    [{}, "unknown"],
  ];
  for (const [more, kind] of kinds) assert.equal(itemKind(item(more), others), kind, JSON.stringify(more));
});

test("newer public files replace all items", () => {
  const file = (locale) =>
    JSON.stringify({
      version: "17.1.1",
      data: {
        3031: {
          name: `name ${locale}`,
          description:
            "<mainText><stats><attention>30</attention> Armor<br><attention>25%</attention> Attack Speed<br>" +
            "<attention>15</attention> Ability Haste</stats><br><br><passive>Scorn</passive><br>" +
            "Gain 20 Ultimate Haste. Damage causes 40% <keyword>Grievous Wounds</keyword>.</mainText>",
          gold: { base: 400, total: 3400, sell: 2380, purchasable: true },
          from: ["1038"],
          tags: ["Damage"],
          maps: { 11: true, 12: false },
        },
      },
    });
  const renewed = takeItems(file);
  const item = JSON.parse(renewed.items).items["3031"];
  assert.deepEqual(item.stats, { armor: 30, attackSpeedPercent: 25, abilityHaste: 15 });

  const documents = itemDocuments((name) => renewed[name] ?? readSource(name));
  const itemsOf = (name) => JSON.parse(documents[name]).items;
  assert.equal(JSON.parse(documents["game/runtime_mechanics.json"]).sourceVersion, "17.1.1");
  assert.deepEqual(itemsOf("game/runtime_mechanics.json"), {
    3031: { name: "name zh_CN", kind: "completed", totalGold: 3400, sellsFor: 2380, from: ["1038"],
      notificationFinal: true },
  });
  assert.deepEqual(itemsOf("reminders/item_catalogue.json"), {
    3031: { name: "name zh_CN", nameEn: "name en_US", kind: "completed", gives: ["FlatArmorMod"], antiHeal: true },
  });
  assert.deepEqual(itemsOf("game/item_haste.json"), { 3031: { all: 15, ult: 20 } });
  assert.deepEqual(JSON.parse(documents["game/item_prices.json"]).prices, { 3031: 3400 });
});
