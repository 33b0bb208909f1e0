// What fights are reckoned with: base values of champions, what items and runes add to them, and what abilities do.
import { mapped, written } from "./documents.mjs";
import { carried, resourceName } from "./items.mjs";

const byKey = (champions, make) =>
  Object.fromEntries(Object.entries(champions).map(([id, facts]) => [facts.key.toLowerCase(), make(facts, id)]));

const levelsItsOwnWay = ["Aphelios", "Elise", "Jayce", "Karma", "Nidalee", "Udyr", "Yuumi"];
const growsWithStacks = [
  "AurelionSol", "Bard", "Belveth", "Chogath", "Kindred", "Nasus", "Senna", "Sion", "Smolder", "Swain", "Thresh",
  "Veigar",
];
const innatePenetration = {
  Annie: { RMagicPen: [0.1, 0.15, 0.2] },
  Darius: { EArmorPen: [0.2, 0.25, 0.3, 0.35, 0.4] },
};

const share = (percent) => Number((percent / 100).toFixed(6));

const championValues = (facts, growth) => {
  const { stats } = facts;
  return {
    tags: facts.tags,
    resourceType: resourceName(facts),
    hp: stats.hp,
    hpperlevel: stats.hpperlevel,
    armor: stats.armor,
    armorperlevel: stats.armorperlevel,
    spellblock: stats.spellblock,
    spellblockperlevel: stats.spellblockperlevel,
    attackdamage: stats.attackdamage,
    attackdamageperlevel: growth?.attackdamageperlevel,
    mana: stats.mp,
    manaGrowth: stats.mpperlevel,
    attackRange: stats.attackrange,
    attackSpeed: stats.attackspeed,
    attackSpeedRatio: growth?.attackSpeedRatio,
    attackSpeedGrowth: share(stats.attackspeedperlevel),
    adaptiveDefault: growth?.adaptiveDefault,
    specialLeveling: levelsItsOwnWay.includes(facts.key) || undefined,
    stacking: growsWithStacks.includes(facts.key) || undefined,
    innatePenetration: innatePenetration[facts.key],
  };
};

const itemsWithStacks = ["1082", "3003", "3004", "3040", "3041", "3042", "3070", "3084", "3121", "6697"];
const abilityPowerMultiplier = { 3089: 1.3 };
// Items whose effect on damage the reckoning of combos leaves out. All others have none, or it plays them.
const unplayedItems = [
  "1043", "2502", "2503", "2508", "2510", "2512", "2520", "2522", "2523", "3042", "3050", "3068", "3118", "3144", "3147",
  "3161", "3181", "3302", "3504", "3742", "3871", "3877", "4005", "4628", "4636", "4637", "6610", "6660", "6664", "6693",
  "8010", "8020",
];
const playedRunes = ["8010", "8014", "8017", "8112", "8143", "8237"];
// Nobody buys it, but whoever has taken the Herald's eye carries it for a while.
const heraldsEye = "3513";

const itemValues = ({ stats }, id) => ({
  ad: stats.ad ?? 0,
  ap: stats.ap ?? 0,
  armor: stats.armor ?? 0,
  magicResist: stats.magicResist ?? 0,
  health: stats.hp ?? 0,
  mana: stats.mana ?? 0,
  attackSpeed: share(stats.attackSpeedPercent ?? 0),
  critChance: share(stats.critChancePercent ?? 0),
  flatArmorPen: stats.lethality ?? 0,
  percentArmorPen: share(stats.armorPenPercent ?? 0),
  flatMagicPen: stats.magicPen ?? 0,
  percentMagicPen: share(stats.magicPenPercent ?? 0),
  abilityPowerMultiplier: abilityPowerMultiplier[id],
  stacking: itemsWithStacks.includes(id) || undefined,
  offense: unplayedItems.includes(id) ? "unmodeled" : undefined,
});

// The shares of the caster's own values that damage can be told by
const ratios = { ap: "ap", ad: "totalAD", bonusAd: "bonusAD" };
// What these do isn't the cast's own damage: it needs attacks on either side, stacks, or something done before.
const notByItself = [
  "AnnieE", "AsheQ", "JinxQ", "KalistaE", "LeblancR", "NautilusW", "SejuaniE", "ShacoR", "ShacoW", "SivirW",
  "TristanaE", "TwitchE", "ZoeW",
];
const isBonus = /bonus|additional|on-hit|passive/i;

const perRank = (value, ranks) => Array.from({ length: ranks }, (_, i) => (Array.isArray(value) ? value[i] : value));

// {type, base, ap, totalAD, bonusAD} by rank; nothing where other values count too.
const formula = ({ type, value, times }, ranks) => {
  const none = perRank(0, ranks);
  const damage = { type, base: none, ap: none, totalAD: none, bonusAD: none };
  if (!["magic", "physical", "true"].includes(type) || times) return undefined;
  for (const [amount, unit, by] of value) {
    const member = unit === "flat" ? "base" : ratios[unit];
    if (!member || by || (Array.isArray(amount) && amount.length !== ranks)) return undefined;
    const numbers = perRank(amount, ranks);
    damage[member] = damage[member].map((sum, i) => sum + (unit === "flat" ? numbers[i] : share(numbers[i])));
  }
  return damage;
};

const damageOf = (key, { slot, maxrank }, forms) => {
  const unsupported = (reason) => ({ damage: null, damageStatus: "unsupported", reason });
  const [ability] = forms;
  const parts = forms.flatMap((form) => form.parts ?? []).filter(({ kind }) => kind === "damage" || kind === "execute");
  if (!parts.length) {
    // Without a single known effect it may as well do damage.
    const isKnown = forms.some((form) => form.parts?.length || form.cc) && !forms.some((form) => form.type);
    return isKnown ? { damage: null, damageStatus: "no_direct_damage", reason: null } : unsupported("ambiguous_damage");
  }
  const onChampions = (ability.parts ?? []).filter(({ kind, against }) => kind === "damage" && !against);
  const plain = onChampions.find(({ variant = [] }) => variant.every((each) => each === "min"));
  const needsMore = ability.nextAttacks || ability.onAttack || notByItself.includes(key + slot);
  if (!plain || forms.length > 1 || needsMore || plain.when || isBonus.test(plain.label))
    return unsupported("conditional_or_multi_stage");
  const damage = formula(plain, maxrank);
  if (!damage) return unsupported("unsupported_formula");
  return { damage, damageStatus: "simple", reason: null, firstStageOnly: onChampions.length > 1 || Boolean(plain.per) };
};

const spellsOf = ({ key, spells }, abilities) =>
  Object.fromEntries(spells.map((spell) => {
    const forms = abilities.filter(({ slot }) => slot === spell.slot);
    return [spell.slot, { mana: spell.cost, ...damageOf(key, spell, forms) }];
  }));

const igniteByLevel = Array.from({ length: 18 }, (_, i) => (i < 5 ? 70 + 20 * i : 150 + 25 * (i - 4)));

export const combatDocuments = (read) => {
  const [facts, growth, abilities, items, runes] =
    ["champions", "champion_growth", "abilities", "items", "runes"].map((name) => JSON.parse(read(name)));
  return {
    "game/combat_values.json": written({ version: facts.version }, {
      champions: byKey(facts.champions, (each, id) => championValues(each, growth.champions[id])),
      items: mapped({ ...carried(items), [heraldsEye]: items.items[heraldsEye] }, itemValues),
      runes: mapped(runes.runes, ({ en, statShard, effect, offense }, id) => ({
        name: en,
        statShard,
        effect,
        offense: offense && !playedRunes.includes(id) ? "unmodeled" : undefined,
      })),
    }),
    "game/spell_catalog.json": written(
      { version: facts.version, ignite: { damageByLevel: igniteByLevel, durationSec: 5 } },
      { champions: byKey(facts.champions, (each, id) => spellsOf(each, abilities.champions[id]?.abilities ?? [])) }),
  };
};
