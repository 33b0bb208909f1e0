import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import test from "node:test";
import { buildCatalogue, buildDocument, itemKind, takeItems } from "./mechanics.mjs";

const read = (path) => readFileSync(new URL(`../${path}`, import.meta.url), "utf8");

test("the documents are what their sources give", () => {
  const text = buildDocument(read("sources/items.json"), read("sources/champions.json"));
  assert.ok(text === read("game/runtime_mechanics.json"), "it is old: run node resources/tools/mechanics.mjs");
  assert.ok(buildCatalogue(read("sources/items.json")) === read("reminders/item_catalogue.json"), "so is the catalogue");
});

test("an item's kind follows from its place in the shop", () => {
  const item = (more) => ({ gold: { total: 1, purchasable: true }, maps: { 11: true }, ...more });
  const kinds = [
    [{ tags: ["Boots"], into: ["3006"] }, "boots"],
    [{ into: ["3031"] }, "component"],
    [{ from: ["1038"] }, "completed"],
    [{ tags: ["Damage", "Lane"] }, "starter"],
    [{ tags: ["Damage", "Lane"], into: ["3031", "3006"] }, "component"],
    [{ tags: ["Consumable"], consumed: true }, "consumable"],
    [{ tags: ["Trinket", "Vision"] }, "utility"],
    [{ from: ["1038"], maps: { 12: true } }, "unknown"],
    [{ from: ["1038"], gold: { purchasable: false } }, "unknown"],
    [{ from: ["1038"], requiredAlly: "Ornn" }, "unknown"],
    [{}, "unknown"],
  ];
  for (const [more, kind] of kinds) assert.equal(itemKind(item(more)), kind, JSON.stringify(more));
});

test("newer public files replace all items", () => {
  const file = (locale) =>
    JSON.stringify({
      version: "17.1.1",
      data: {
        3031: {
          name: `name ${locale}`,
          description: "Causes Grievous Wounds",
          gold: { total: 3400, purchasable: true },
          from: ["1038"],
          maps: { 11: true },
          stats: { FlatArmorMod: 30, FlatHPPoolMod: 100 },
        },
      },
    });
  const items = takeItems(file);
  const document = JSON.parse(buildDocument(items, read("sources/champions.json")));
  assert.equal(document.sourceVersion, "17.1.1");
  assert.deepEqual(document.items, {
    3031: { name: "name zh_CN", kind: "completed", totalGold: 3400, from: ["1038"], notificationFinal: true },
  });
  assert.deepEqual(JSON.parse(buildCatalogue(items)).items, {
    3031: { name: "name zh_CN", nameEn: "name en_US", kind: "completed", gives: ["FlatArmorMod"], antiHeal: true },
  });
});
