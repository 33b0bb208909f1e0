import assert from "node:assert/strict";
import test from "node:test";
import { comboDocuments } from "./combo_profiles.mjs";
import { readSource } from "./documents.mjs";

const documents = comboDocuments(readSource);
const { champions } = JSON.parse(documents["game/combo_profiles.json"]);

test("a spell that strengthens an attack holds it or comes on top", () => {
  const cases = {
    "darius W": "next attack, on top",
    "illaoi W": "next attack, on top",
    "renekton W": "next attack",
    "vi E": "next attack",
    "reksai Q": "next attack, on top, first stage", // of three attacks
    "sona Q": "first stage", // it deals its own damage at once
    "ahri E": "",
    "renekton R": "first stage", // nobody stays beside him for fifteen seconds
  };
  for (const [name, expected] of Object.entries(cases)) {
    const [key, slot] = name.split(" ");
    const { requiresNextAuto, bonusDamageOnAuto, firstStageOnly } = champions[key][slot];
    const found = [requiresNextAuto && "next attack", bonusDamageOnAuto && "on top", firstStageOnly && "first stage"];
    assert.equal(found.filter(Boolean).join(", "), expected, name);
  }
});

test("what isn't known is missing", () => {
  assert.equal(champions.locke, undefined);
  assert.equal(champions.sejuani.W, undefined); // it grows with health that no formula here has
  assert.equal(champions.zyra.P, undefined);
  assert.deepEqual(champions.chogath.R.selfBonusRatios, { bonusHealth: 0.1 });
  assert.deepEqual(champions.elise.Q.targetCurrentHealthRatio, { base: 0.04, ap: 0.0003, totalAD: 0, bonusAD: 0 });
});

test("a combo tells the level from which it can be played", () => {
  const combos = JSON.parse(documents["game/combos.json"]).champions;
  assert.deepEqual(combos.ahri.others.map(({ category, level }) => [category, level]), [["short", 2], ["skills", 6]]);
});
