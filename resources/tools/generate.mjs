// Writes every document that follows from resources/sources. Given the folder of newer public game data, it takes that
// into the sources first. README.md says where to get it.
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { buildDocuments } from "./builds.mjs";
import { championDocuments, takeChampions } from "./champions.mjs";
import { combatDocuments } from "./combat.mjs";
import { comboDocuments } from "./combo_profiles.mjs";
import { pathOf, readSource } from "./documents.mjs";
import { itemDocuments, takeItems } from "./items.mjs";
import { lineupDocuments } from "./lineup.mjs";
import { skillDocuments } from "./skills.mjs";

const writers = [
  championDocuments, skillDocuments, itemDocuments, lineupDocuments, combatDocuments, comboDocuments, buildDocuments,
];

// The documents' texts by their paths under resources/; read gives the text of a source.
export const allDocuments = (read) =>
  Object.assign({}, ...writers.map((write) => write(read)));

const takeGameData = (folder) => {
  const file = (name) => (locale) => readFileSync(join(folder, locale, name), "utf8");
  const sources = { ...takeChampions(readSource, file("championFull.json")), ...takeItems(file("item.json")) };
  for (const [name, text] of Object.entries(sources)) writeFileSync(pathOf(`sources/${name}.json`), text);
};

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  if (process.argv[2]) takeGameData(process.argv[2]);
  for (const [path, text] of Object.entries(allDocuments(readSource))) writeFileSync(pathOf(path), text);
}
