import assert from "node:assert/strict";
import test from "node:test";
import { readSource } from "./documents.mjs";
import { earlyStrength } from "./early_strength.mjs";
import { lineupDocuments } from "./lineup.mjs";

test("a champion is early strong or weak where players and figures agree", () => {
  const early = earlyStrength(readSource);
  assert.deepEqual([early.LeeSin, early.Draven, early.Karthus, early.Veigar], [1, 1, -1, -1]);
  assert.equal(early.Evelynn, undefined, "commonly called weak, and stronger than most by her figures");
  assert.equal(early.Ahri, undefined);
  assert.ok(Object.keys(early).length > 35);
});

test("the line-ups name every champion once", () => {
  const { champions } = JSON.parse(lineupDocuments(readSource)["game/champion_lineup_tags.json"]);
  const ranges = Object.values(champions).map(({ range }) => range);
  assert.equal(ranges.filter((range) => range === "melee").length, 88);
  assert.equal(ranges.filter((range) => range === "ranged").length, 85);
});
