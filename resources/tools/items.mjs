// What items are, cost and give, and which resource each champion uses.
import { digest, lines, mapped, written } from "./documents.mjs";

// By the game's own word for it in the language in which the champions' facts carry it
const resources = {
  "マナ": "Mana", "なし": "None", "": "None", "気": "Energy", "フューリー": "Fury", "怒り": "Fury", "つむじ風": "Flow",
  "フェロシティ": "Ferocity", "勇気の護り": "Courage", "ブラッドウェル": "Bloodwell", "ヒート": "Heat",
  "真紅の衝動": "Bloodthirst", "シールド": "Shield", "闘魂": "Grit",
};

export const resourceName = ({ key, resource_ja: word }) => {
  if (!(word in resources)) throw new Error(`${key} uses ${word}: add its name to the tool`);
  return resources[word];
};

const maps = [11, 12]; // Summoner's Rift and the Howling Abyss
const isCarried = (item) => item.maps.some((map) => maps.includes(map));
const isSold = (item) =>
  isCarried(item) && item.gold.purchasable && item.inStore !== false && !item.requiredChampion;

// What the shop makes of an item, or of the one that it grows out of. One that is unknown leaves the worth of all that
// its owner carries unknown, so what players get without buying it has a kind where that is sure.
export const itemKind = (item, items) => {
  const { tags, from = [], into = [] } = item;
  if (!isCarried(item)) return "unknown";
  if (tags.includes("Trinket")) return "utility";
  if (tags.includes("Consumable") || item.consumable) return "consumable";
  if (tags.includes("Boots") || from.some((id) => items[id]?.tags.includes("Boots"))) return "boots";
  if (items[item.upgradeOf]) return itemKind(items[item.upgradeOf], items);
  if (!isSold(item)) return "unknown";
  // Some plain components are marked for the start of a match too; those build into many things.
  if (tags.includes("Jungle") || (tags.includes("Lane") && into.length < 2)) return "starter";
  if (into.length) return "component";
  return from.length ? "completed" : "unknown";
};

// The public files don't tell which items share an effect that the shop sells only once.
const spellShields = ["3102", "3814", "4632"];
const askedStats = { armor: "FlatArmorMod", magicResist: "FlatSpellBlockMod" };

const mechanics = (items, itemsText, championsText) => {
  const { version, champions } = JSON.parse(championsText);
  const types = {};
  for (const [id, champion] of Object.entries(champions))
    types[id] = types[champion.key.toLowerCase()] = resourceName(champion).toUpperCase();
  const records = mapped(items.items, (item) => {
    const kind = itemKind(item, items.items);
    return {
      name: item.zh ?? undefined,
      kind,
      totalGold: item.gold.total,
      sellsFor: item.gold.sell,
      from: (item.from ?? []).map(String),
      notificationFinal: kind === "completed" && isSold(item),
    };
  });
  return written(
    {
      schemaVersion: "runtime_mechanics_v1",
      sourceVersion: items.version,
      contentSha256: digest(lines(types) + lines(records)),
      currentMatchAuthority: false,
      sources: {
        champions: {
          content_sha256: digest(championsText),
          review_scope: "source_provenance_and_allowlisted_static_fields_only",
          source_id: "resources/sources/champions.json",
          source_version: version,
        },
        items: {
          mapping: "resources/tools/items.mjs",
          source_sha256: digest(itemsText),
          source_url: "resources/sources/items.json",
          source_version: items.version,
        },
      },
    },
    { champions: types, items: records });
};

// Those that a player can carry on these maps
export const carried = ({ items }) => Object.fromEntries(Object.entries(items).filter(([, item]) => isCarried(item)));

// What reminders can say and ask about items
const purchases = (items) => {
  const records = mapped(carried(items), (item, id) => {
    const gives = Object.keys(askedStats).filter((stat) => item.stats[stat] > 0);
    return {
      name: item.zh ?? undefined,
      nameEn: item.en ?? undefined,
      kind: itemKind(item, items.items),
      gives: gives.length ? gives.map((stat) => askedStats[stat]) : undefined,
      groups: spellShields.includes(id) ? ["spellshield"] : undefined,
      antiHeal: item.antiHeal,
    };
  });
  return written({ schemaVersion: "build_purchase_catalog_v1", version: items.version }, { items: records });
};

// What players get for nothing, such as the herald's eye, stands in no shop and on no map.
const isGiven = (item) => item.gold.total === 0 && !item.gold.purchasable;

const prices = ({ version, items }) => {
  // An object would put its numbers in order; the digest is of the keys in the order of their texts.
  const priced = Object.entries(items).filter(([, item]) => isCarried(item) || isGiven(item));
  const list = priced.map(([id, item]) => `${JSON.stringify(id)}:${item.gold.total}`).sort();
  const text = `{${list.join(",")}}`;
  const head = {
    schemaVersion: "item_price_catalog_v1",
    version,
    patch: version.split(".").slice(0, 2).join("."),
    pricesSha256: digest(text),
  };
  return `${JSON.stringify(head).slice(0, -1)},\n"prices":${text}}\n`;
};

const haste = (items, itemsText) => {
  const records = mapped(items.items, (item) => ({ all: item.stats.abilityHaste ?? 0, ...item.passiveHaste }));
  const head = {
    schemaVersion: "item_haste_catalog_v1",
    version: items.version,
    source: {
      url: "resources/sources/items.json",
      sha256: digest(itemsText),
      fields: ["stats.abilityHaste", "passiveHaste"],
    },
    currentMatchAuthority: false,
    contentSha256: digest(lines(records)),
  };
  return written(head, { items: records });
};

export const itemDocuments = (read) => {
  const text = read("items"), items = JSON.parse(text);
  return {
    "game/runtime_mechanics.json": mechanics(items, text, read("champions")),
    "game/item_prices.json": prices(items),
    "game/item_haste.json": haste(items, text),
    "reminders/item_catalogue.json": purchases(items),
  };
};

// The names that descriptions print, and what the sources call them
const printedStats = {
  "Attack Damage": "ad", "Ability Power": "ap", "Attack Speed": "attackSpeed", "Critical Strike Chance": "critChance",
  "Critical Strike Damage": "critDamage", "Lethality": "lethality", "Armor Penetration": "armorPen",
  "Magic Penetration": "magicPen", "Life Steal": "lifeSteal", "Omnivamp": "omnivamp", "Ability Haste": "abilityHaste",
  "Health": "hp", "Armor": "armor", "Magic Resist": "magicResist", "Mana": "mana", "Tenacity": "tenacity",
  "Base Health Regen": "baseHpRegen", "Health Regen": "hpRegen", "Base Mana Regen": "baseManaRegen",
  "Heal and Shield Power": "healAndShieldPower", "Move Speed": "moveSpeed", "Gold Per 10 Seconds": "goldPer10s",
  "Adaptive Force": "adaptiveForce",
};
const hasteOf = { "Ultimate": "ult", "Summoner Spell": "spell", "Basic Ability": "normal" };

const plainText = (markup) => markup.replace(/<[^>]*>/g, " ").replace(/\s+/g, " ");

const statsOf = ({ name, description }) => {
  const stats = {};
  for (const line of (description.match(/<stats>(.*?)<\/stats>/s)?.[1] ?? "").split(/<br\s*\/?>/)) {
    const [, number, percent, label] = plainText(line).match(/([\d.]+)\s*(%?)\s*(\S.*?)\s*$/) ?? [];
    if (!number) continue;
    if (!printedStats[label]) throw new Error(`${name} gives ${label}: add its member to the tool`);
    stats[printedStats[label] + (percent && "Percent")] = Number(number);
  }
  return stats;
};

// What an item's own effects say: "Gain 20 Ultimate Haste."
const passiveHasteOf = ({ description }) => {
  const haste = {};
  const text = plainText(description.replace(/<stats>.*?<\/stats>/s, ""));
  for (const [, number, kind] of text.matchAll(/(\d+) (Ultimate|Summoner Spell|Basic Ability)(?: Ability)? Haste/g))
    haste[hasteOf[kind]] = Number(number);
  return Object.keys(haste).length ? haste : undefined;
};

const some = (list) => (list?.length ? list.map(Number) : undefined);

// The source of the items from the public files; readFile gives item.json of a locale folder such as "zh_CN".
export const takeItems = (readFile) => {
  const zh = JSON.parse(readFile("zh_CN")), en = JSON.parse(readFile("en_US"));
  const items = mapped(en.data, (item, id) => ({
    en: item.name,
    zh: zh.data[id]?.name,
    gold: item.gold,
    from: some(item.from),
    into: some(item.into),
    depth: item.depth,
    tags: item.tags,
    maps: Object.keys(item.maps).filter((map) => item.maps[map]).map(Number),
    stats: statsOf(item),
    passiveHaste: passiveHasteOf(item),
    consumable: item.tags.includes("Consumable") || undefined,
    consumed: item.consumed,
    stacks: item.stacks,
    inStore: item.inStore,
    requiredChampion: item.requiredChampion,
    upgradeOf: item.specialRecipe,
    antiHeal: item.description.includes("Grievous Wounds") || undefined,
  }));
  return { items: written({ source: `All items of version ${en.version}.`, version: en.version }, { items }) };
};
