import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import test from "node:test";
import { buildDocument } from "./lineup.mjs";

const read = (path) => readFileSync(new URL(`../${path}`, import.meta.url), "utf8");

test("the document is what its sources give, and names every champion once", () => {
  const text = buildDocument(read("sources/champions.json"), read("sources/lineup.json"));
  assert.ok(text === read("game/champion_lineup_tags.json"), "it is old: run node resources/tools/lineup.mjs");
  const ranges = Object.values(JSON.parse(text).champions).map(({ range }) => range);
  assert.equal(ranges.filter((range) => range === "melee").length, 88);
  assert.equal(ranges.filter((range) => range === "ranged").length, 85);
});
