// Who is strong in the first minutes, beyond the champions whose phases are known. Two witnesses must agree: what players
// commonly say of a champion (`early` in lineup.json, the clear cases alone), and a fight at level three reckoned from the
// public figures. Where they contradict each other plainly, nothing is known of him.
const level = 3, seconds = 8; // one point in each ability, and how long such a fight lasts
const plainly = 0.75; // deviations from the average champion

const grown = (base, perLevel) => base + perLevel * (level - 1) * (0.7025 + 0.0175 * (level - 1));

const worth = (own) => ({
  flat: 1, ad: own.damage / 100, maxHp: own.health / 100, armor: own.armor / 100,
  targetMaxHp: own.health / 100, targetCurrentHp: (0.7 * own.health) / 100, targetMissingHp: (0.5 * own.health) / 100, missingHp: (0.4 * own.health) / 100,
});
const amountOf = ({ value }, own) =>
  value.reduce((sum, [amount, unit, by]) => {
    const first = Array.isArray(amount) ? amount[0] : amount;
    const last = Array.isArray(amount) && by === "level" ? amount.at(-1) : first;
    return sum + (first + ((last - first) * (level - 1)) / 17) * (worth(own)[unit] ?? 0);
  }, 0);

const ofAbility = ({ slot, cooldown, parts = [] }, own) => {
  const onChampions = parts.filter(({ against }) => !against);
  let hits = onChampions.filter(({ kind }) => kind === "damage");
  if (slot === "P") hits = hits.filter(({ when }) => when?.includes("attack"));
  const whole = hits.filter(({ variant }) => variant?.includes("total"));
  const plain = whole.length ? whole : hits.filter(({ variant }) => !variant);
  const wait = Math.max(1, (Array.isArray(cooldown) ? cooldown[0] : cooldown) || seconds);
  const times = slot === "P" ? 3 : Math.min(3, 1 + Math.floor(seconds / wait));
  const help = onChampions.find(({ kind, variant }) => (kind === "shield" || kind === "heal") && !variant);
  return { damage: times * Math.max(0, ...plain.map((part) => amountOf(part, own))), saved: help ? 0.7 * times * amountOf(help, own) : 0 };
};

const fight = ({ stats }, { abilities }, growth) => {
  const own = {
    damage: grown(stats.attackdamage, growth.attackdamageperlevel),
    health: grown(stats.hp, stats.hpperlevel),
    armor: grown(stats.armor, stats.armorperlevel),
  };
  const cast = abilities.filter(({ slot }) => slot !== "R").map((ability) => ofAbility(ability, own));
  const sum = (name) => cast.reduce((total, each) => total + each[name], 0);
  // Who lives by his abilities attacks less.
  const attacks = stats.attackspeed * seconds * (growth.adaptiveDefault === "ap" ? 0.6 : 0.8);
  return Math.log(sum("damage") + own.damage * attacks) + 0.6 * Math.log((own.health + sum("saved")) * (1 + own.armor / 100));
};

/** How each champion does in that fight, in deviations from the average; without those whose figures lack something. */
export const earlyFights = (read) => {
  const [champions, abilities, growths] = ["champions", "abilities", "champion_growth"].map((name) => JSON.parse(read(name)).champions);
  const known = Object.keys(champions).filter((id) => growths[id]?.attackdamageperlevel);
  const results = known.map((id) => [champions[id].key, fight(champions[id], abilities[id], growths[id])]);
  const mean = results.reduce((sum, [, result]) => sum + result, 0) / results.length;
  const deviation = Math.sqrt(results.reduce((sum, [, result]) => sum + (result - mean) ** 2, 0) / results.length);
  return Object.fromEntries(results.map(([key, result]) => [key, (result - mean) / deviation]));
};

/** 1 or -1 by champion, where both witnesses agree. */
export const earlyStrength = (read) => {
  const { strong, weak } = JSON.parse(read("lineup")).early;
  const fights = earlyFights(read);
  const agreed = (keys, strength) => keys.filter((key) => strength * fights[key] > -plainly).map((key) => [key, strength]);
  return Object.fromEntries([...agreed(strong, 1), ...agreed(weak, -1)]);
};
