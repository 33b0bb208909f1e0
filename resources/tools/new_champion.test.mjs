import assert from "node:assert/strict";
import { readFileSync } from "node:fs";
import test from "node:test";
import { pathOf, readSource } from "./documents.mjs";

const champions = Object.entries(JSON.parse(readSource("champions")).champions).map(([id, { key }]) => ({ id, key }));

const hasRecord = (text) => {
  const records = JSON.parse(text).champions;
  return ({ id, key }) => id in records || key.toLowerCase() in records;
};
const names = (text) => {
  const words = new Set(text.match(/\w+/g));
  return ({ key }) => words.has(key);
};

// What is written by hand of every champion: docs/architecture.md
const files = {
  "sources/champion_names.json": hasRecord,
  "sources/abilities.json": hasRecord,
  "sources/champion_growth.json": hasRecord,
  "sources/combos.json": hasRecord,
  "../web/src/lanes/usual_lanes.ts": names,
};

// Our sources don't tell yet what his abilities do.
const open = { "sources/combos.json": ["Locke"] };

for (const [file, reads] of Object.entries(files))
  test(`${file} knows every champion`, () => {
    const isKnown = reads(readFileSync(pathOf(file), "utf8"));
    const missing = champions.filter((champion) => !isKnown(champion)).map(({ key }) => key);
    assert.deepEqual(missing, open[file] ?? []);
  });
