// What the reckoning of combos knows of each champion's spells: plain damage, taken from the abilities by rule, and what
// champions have beyond that, told where to find it by combo_mechanics.mjs.
import { mechanics } from "./combo_mechanics.mjs";
import { mapped, written } from "./documents.mjs";

const share = (percent) => Number((percent / 100).toFixed(8));
const each = (numbers, make) => (Array.isArray(numbers) ? numbers.map(make) : make(numbers));
const rounded = (number) => Number(number.toFixed(6));

// By which member of a record the damage grows, and what else it is a share of
const own = { flat: "base", ap: "ap", ad: "totalAD", bonusAd: "bonusAD" };
const ofTarget = {
  targetMaxHp: "targetMaxHealthRatio",
  targetCurrentHp: "targetCurrentHealthRatio",
  targetMissingHp: "targetMissingHealthRatio",
};
const ofSelf = {
  bonusHp: "bonusHealth", bonusArmor: "bonusArmor", bonusMagicResist: "bonusMagicResist", bonusMana: "bonusMana",
};
const none = () => ({ base: 0, ap: 0, totalAD: 0, bonusAD: 0 });
const sum = (a, b) => {
  if (!Array.isArray(a)) return Array.isArray(b) ? sum(b, a) : rounded(a + b);
  return a.map((n, i) => rounded(n + (Array.isArray(b) ? b[i] : b)));
};

// A part as the program reads it: {damage: {type, base, …}, targetMaxHealthRatio, selfBonusRatios, …}; nothing when it
// also depends on something that isn't known in a combo.
const recordOf = (part, { times = 1, type = part.type, onlyOwn = false } = {}) => {
  const record = { damage: { type: type === "mixed" ? "mixed_equal" : type, ...none() } };
  if (!["magic", "physical", "true", "mixed"].includes(type) || part.times) return undefined;
  for (const [amount, unit, by] of part.value) {
    const [name, grows] = unit.split("/100 ");
    const isByRank = by === undefined || by === "R" || by === "Q";
    const numbers = each(amount, (n) => rounded(n * times));
    if (own[name] && !grows && isByRank) {
      const value = name === "flat" ? numbers : each(numbers, share);
      record.damage[own[name]] = sum(record.damage[own[name]], value);
    } else if (onlyOwn) {
      continue;
    } else if (ofTarget[name] && isByRank && (!grows || own[grows])) {
      const ratio = (record[ofTarget[name]] ??= none());
      if (grows) ratio[own[grows]] = each(numbers, (n) => share(share(n)));
      else ratio.base = each(numbers, share);
      if (name === "targetCurrentHp") record.minimumVariableDamage = 0;
    } else if (ofSelf[name] && !grows && isByRank) {
      (record.selfBonusRatios ??= {})[ofSelf[name]] = each(numbers, share);
    } else {
      return undefined;
    }
  }
  return record;
};

// What these do isn't a cast's own damage: it needs attacks on either side, stacks, or something done before.
const notByItself = [
  "AnnieE", "AsheQ", "JinxQ", "KalistaE", "NautilusW", "SejuaniE", "ShacoR", "ShacoW", "SivirW", "TeemoE", "TristanaE",
  "TwitchE", "ZoeW",
];
// Next attacks carry something of these, too, but the cast deals its own damage at once.
const atOnce = ["AlistarE", "SonaQ", "UdyrR", "ZacQ"];
const isBonus = /bonus|additional/i;
const isPassive = /on-hit|passive/i;
const isPlain = ({ variant = [] }) => variant.every((name) => name === "min");

const plainRecord = (key, slot, ability) => {
  const parts = (ability?.parts ?? []).filter(({ kind, against }) => kind === "damage" && !against);
  if (!parts.length || notByItself.includes(key + slot)) return undefined;
  const attacks = atOnce.includes(key + slot) ? 0 : ability.nextAttacks ?? 0;
  const isWhole = ({ variant = [], label }) => variant.join() === "total" && !(attacks && isBonus.test(label));
  // Nobody stays beside the caster for longer.
  const lastsTooLong = parts.some(({ hits = 0, every = 0 }) => hits * every > 5);
  const total = lastsTooLong ? undefined : parts.find(isWhole);
  const plain = parts.filter(isPlain);
  const hit = (total && recordOf(total) && total) || plain.find((part) => !isPassive.test(part.label));
  if (!hit || hit.when || (!attacks && isBonus.test(hit.label))) return undefined;
  const record = recordOf(hit);
  if (!record) return undefined;
  if (attacks) record.requiresNextAuto = true;
  if (attacks && isBonus.test(hit.label)) record.bonusDamageOnAuto = true;
  if (hit !== total && (plain.length > 1 || hit.per || attacks > 1 || (attacks && hit.hits))) record.firstStageOnly = true;
  return record;
};

// Reads the parts of one champion: "W.2" is the third part of W, "W2.0" the first of its second form.
const readerOf = (abilities) => {
  const part = (name) => {
    const [, slot, form, index] = name.match(/^([PQWER])(\d?)\.(\d+)$/);
    const ability = abilities.find((one) => one.slot === slot && (one.form ?? 1) === Number(form || 1));
    if (!ability?.parts?.[index]) throw new Error(`no part ${name}`);
    return ability.parts[index];
  };
  const term = (name, unit) => {
    const found = part(name).value.find((one) => one[1] === unit);
    if (!found) throw new Error(`${name} has no ${unit}`);
    return found[0];
  };
  const flat = (name) => term(name, "flat");
  const first = (numbers) => (Array.isArray(numbers) ? numbers[0] : numbers);
  return {
    hit: (name, options) => {
      const record = recordOf(part(name), options);
      if (!record) throw new Error(`${name} can't be told as a formula`);
      return record;
    },
    formula: (name) => {
      const { type, ...formula } = recordOf(part(name), { type: "true", onlyOwn: true }).damage;
      return formula;
    },
    healthFormula: (name) => recordOf(part(name), { type: "true" }).targetMaxHealthRatio,
    flat,
    // A share of one; those for every 100 of something are for every one
    share: (name, unit) => each(term(name, unit), (n) => (unit.includes("/100 ") ? share(share(n)) : share(n))),
    // How many times as strong a part is as another
    ratio: (name, than) => rounded(first(flat(name)) / first(flat(than))),
  };
};

const profiles = (abilities) => {
  const champions = {};
  for (const { key, abilities: list } of Object.values(abilities.champions)) {
    const profile = {};
    for (const slot of ["Q", "W", "E", "R"])
      profile[slot] = plainRecord(key, slot, list.find((ability) => ability.slot === slot));
    for (const [slot, special] of Object.entries(mechanics[key]?.(readerOf(list)) ?? {}))
      profile[slot] = "damage" in special ? special : { ...profile[slot], ...special };
    const known = Object.entries(profile).filter(([, record]) => record && Object.values(record).some((v) => v !== undefined));
    // Whose abilities we know can attack, whatever those do.
    if (list.some(({ parts }) => parts)) champions[key.toLowerCase()] = Object.fromEntries(known);
  }
  return written({ version: abilities.version }, { champions });
};

// From which level on a player can have all of a combo's spells
const levelOf = (actions) => (actions.includes("R") ? 6 : new Set(actions.filter((action) => /^[QWE]$/.test(action))).size);

const combosOf = ({ reference, ...others }) => ({
  reference: reference.split(" "),
  others: Object.entries(others).map(([category, text]) => {
    const actions = text.split(" ");
    return { category, level: levelOf(actions), actions };
  }),
});

export const comboDocuments = (read) => ({
  "game/combo_profiles.json": profiles(JSON.parse(read("abilities"))),
  "game/combos.json": written({}, { champions: mapped(JSON.parse(read("combos")).champions, combosOf) }),
});
