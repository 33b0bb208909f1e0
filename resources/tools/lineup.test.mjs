import assert from "node:assert/strict";
import test from "node:test";
import { readSource } from "./documents.mjs";
import { lineupDocuments } from "./lineup.mjs";

test("the line-ups name every champion once", () => {
  const { champions } = JSON.parse(lineupDocuments(readSource)["game/champion_lineup_tags.json"]);
  const ranges = Object.values(champions).map(({ range }) => range);
  assert.equal(ranges.filter((range) => range === "melee").length, 88);
  assert.equal(ranges.filter((range) => range === "ranged").length, 85);
});
