// Writes resources/game/runtime_mechanics.json (what each item is and costs, and which resource each champion uses) and
// resources/reminders/item_catalogue.json (what reminders can say and ask about items). Given the folder of newer public
// game data, it takes the items from there first. README.md says where to get it.
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

const resources = fileURLToPath(new URL("..", import.meta.url));
const itemsPath = join(resources, "sources/items.json");
const championsPath = join(resources, "sources/champions.json");
const documentPath = join(resources, "game/runtime_mechanics.json");
const cataloguePath = join(resources, "reminders/item_catalogue.json");

// By the game's own word for it in the language in which the champions' facts carry it
const resourceTypes = {
  "マナ": "MANA", "なし": "NONE", "": "NONE", "気": "ENERGY", "フューリー": "FURY", "怒り": "FURY", "つむじ風": "FLOW",
  "フェロシティ": "FEROCITY", "勇気の護り": "COURAGE", "ブラッドウェル": "BLOODWELL", "ヒート": "HEAT",
  "真紅の衝動": "BLOODTHIRST", "シールド": "SHIELD", "闘魂": "GRIT",
};

const digest = (text) => createHash("sha256").update(text).digest("hex");
const lines = (table) =>
  `{\n${Object.entries(table).map(([key, value]) => `${JSON.stringify(key)}:${JSON.stringify(value)}`).join(",\n")}\n}`;

const resourceOf = ({ key, resource_ja: word }) => {
  if (!(word in resourceTypes)) throw new Error(`${key} uses ${word}: add its type to the tool`);
  return resourceTypes[word];
};

// The document's text, made from the texts of the two sources
export const buildDocument = (itemsText, championsText) => {
  const facts = JSON.parse(championsText), items = JSON.parse(itemsText);
  const types = {};
  for (const [id, champion] of Object.entries(facts.champions))
    types[id] = types[champion.key.toLowerCase()] = resourceOf(champion);
  const records = {};
  for (const [id, { zh, kind, gold, from }] of Object.entries(items.items))
    records[id] = { name: zh, kind, totalGold: gold, from, notificationFinal: kind === "completed" };

  const championLines = lines(types), itemLines = lines(records);
  const head = JSON.stringify({
    schemaVersion: "runtime_mechanics_v1",
    sourceVersion: items.version,
    contentSha256: digest(championLines + itemLines),
    currentMatchAuthority: false,
    sources: {
      champions: {
        content_sha256: digest(championsText),
        review_scope: "source_provenance_and_allowlisted_static_fields_only",
        source_id: "resources/sources/champions.json",
        source_version: facts.version,
      },
      items: {
        mapping: "resources/tools/mechanics.mjs",
        source_sha256: digest(itemsText),
        source_url: "resources/sources/items.json",
        source_version: items.version,
      },
    },
  });
  return `${head.slice(0, -1)},\n"champions":${championLines},\n"items":${itemLines}}\n`;
};

// The items by which reminders go, with the names in both languages
export const buildCatalogue = (itemsText) => {
  const { version, items } = JSON.parse(itemsText);
  const records = {};
  for (const [id, { zh, en, kind, gives, groups, antiHeal }] of Object.entries(items))
    if (kind !== "unknown") records[id] = { name: zh, nameEn: en, kind, gives, groups, antiHeal };
  return `{"version":${JSON.stringify(version)},"items":${lines(records)}}\n`;
};

// What the shop makes of an item. On other maps than the main one, and for items that nobody can buy, it is unknown.
export const itemKind = ({ gold, tags = [], from = [], into = [], maps = {}, consumed, inStore, requiredAlly }) => {
  if (!maps["11"] || !gold.purchasable || inStore === false || requiredAlly) return "unknown";
  if (tags.includes("Trinket")) return "utility";
  if (consumed || tags.includes("Consumable")) return "consumable";
  if (tags.includes("Boots")) return "boots";
  // Some plain components are marked for the start of a match too; those build into many things.
  if (tags.includes("Jungle") || tags.includes("GoldPer") || (tags.includes("Lane") && into.length < 2)) return "starter";
  if (into.length) return "component";
  return from.length ? "completed" : "unknown";
};

const askedStats = ["FlatArmorMod", "FlatSpellBlockMod"];
// The public files don't tell which items share an effect that the shop sells only once.
const spellShields = ["3102", "3814", "4632"];

// The source of the items from the public files; readFile gives item.json of a locale folder such as "zh_CN".
export const takeItems = (readFile) => {
  const zh = JSON.parse(readFile("zh_CN")), en = JSON.parse(readFile("en_US"));
  const items = {};
  for (const [id, item] of Object.entries(zh.data)) {
    const gives = askedStats.filter((stat) => item.stats?.[stat] > 0);
    items[id] = {
      zh: item.name,
      en: en.data[id]?.name,
      kind: itemKind(item),
      gold: item.gold.total,
      from: item.from ?? [],
      gives: gives.length ? gives : undefined,
      groups: spellShields.includes(id) ? ["spellshield"] : undefined,
      antiHeal: en.data[id]?.description?.includes("Grievous Wounds") || undefined,
    };
  }
  const head = JSON.stringify({ about: `All items of version ${zh.version}.`, version: zh.version });
  return `${head.slice(0, -1)},"items":${lines(items)}}\n`;
};

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const folder = process.argv[2];
  if (folder)
    writeFileSync(itemsPath, takeItems((locale) => readFileSync(join(folder, locale, "item.json"), "utf8")));
  const items = readFileSync(itemsPath, "utf8");
  writeFileSync(documentPath, buildDocument(items, readFileSync(championsPath, "utf8")));
  writeFileSync(cataloguePath, buildCatalogue(items));
}
