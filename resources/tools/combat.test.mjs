import assert from "node:assert/strict";
import test from "node:test";
import { combatDocuments } from "./combat.mjs";
import { readSource } from "./documents.mjs";

const documents = combatDocuments(readSource);

test("damage is told only where the cast alone decides it", () => {
  const { champions } = JSON.parse(documents["game/spell_catalog.json"]);
  const cases = {
    "ahri Q": "simple, first stage", // it comes back
    "ahri E": "simple",
    "akali Q": "simple",
    "ashe Q": "unsupported", // stronger attacks
    "ezreal W": "unsupported", // needs another hit
    "garen E": "simple, first stage",
    "garen Q": "unsupported", // the next attack
    "garen R": "unsupported", // more on low health
    "jayce Q": "unsupported", // two forms
    "locke Q": "unsupported", // not known
    "soraka W": "no_direct_damage",
  };
  for (const [name, expected] of Object.entries(cases)) {
    const [key, slot] = name.split(" ");
    const { damageStatus, firstStageOnly, damage, mana } = champions[key][slot];
    assert.equal(damageStatus + (firstStageOnly ? ", first stage" : ""), expected, name);
    assert.equal(damage !== null, damageStatus === "simple", name);
    assert.equal(mana.length, slot === "R" ? 3 : key === "jayce" ? 6 : 5, name);
  }
  assert.deepEqual(champions.akali.Q.damage, {
    type: "magic", base: [45, 70, 95, 120, 145], ap: [0.6, 0.6, 0.6, 0.6, 0.6], totalAD: [0.65, 0.65, 0.65, 0.65, 0.65],
    bonusAD: [0, 0, 0, 0, 0],
  });
});

test("percentages become shares", () => {
  const { champions, items } = JSON.parse(documents["game/combat_values.json"]);
  assert.equal(champions.ahri.attackSpeedGrowth, 0.022);
  assert.deepEqual([items[3036].critChance, items[3036].percentArmorPen, items[3036].health], [0.25, 0.35, 0]);
});
