// Writes resources/game/champion_lineup_tags.json: at which range each champion fights, what it is good at and when.
import { readFileSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";

const resources = fileURLToPath(new URL("..", import.meta.url));
const path = (name) => `${resources}/${name}`;
const documentPath = path("game/champion_lineup_tags.json");

const rangedFrom = 300;
const fightsBothWays = ["Gnar", "Jayce"]; // and counts as ranged

const lines = (table) =>
  `{\n${Object.entries(table).map(([key, value]) => `${JSON.stringify(key)}:${JSON.stringify(value)}`).join(",\n")}\n}`;

// The document's text, made from the texts of the two sources
export const buildDocument = (championsText, lineupText) => {
  const { tags, champions: known } = JSON.parse(lineupText);
  const ranges = {};
  for (const { key, stats } of Object.values(JSON.parse(championsText).champions))
    ranges[key] = stats.attackrange >= rangedFrom || fightsBothWays.includes(key) ? "ranged" : "melee";

  const champions = {};
  for (const key of [...new Set([...Object.keys(ranges), ...Object.keys(known)])].sort())
    champions[key] = {
      range: ranges[key],
      tags: Object.keys(tags).filter((tag) => tags[tag].champions.includes(key)),
      ...known[key],
    };
  const labels = {};
  for (const [tag, { zh, en, complete }] of Object.entries(tags)) labels[tag] = { zh, en, complete };
  return `{"schemaVersion":"champion_lineup_tags_v1","thresholds":{"physicalShare":0.7,"magicShare":0.65},
"tags":${lines(labels)},
"champions":${lines(champions)}}\n`;
};

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const read = (name) => readFileSync(path(name), "utf8");
  writeFileSync(documentPath, buildDocument(read("sources/champions.json"), read("sources/lineup.json")));
}
