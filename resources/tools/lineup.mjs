// At which range each champion fights, what it is good at and when.
import { written } from "./documents.mjs";
import { earlyStrength } from "./early_strength.mjs";

const rangedFrom = 300;
const fightsBothWays = ["Gnar", "Jayce"]; // and counts as ranged

const traitsDocument = (keys, traits, inRoles) => {
  const profiles = {};
  for (const key of keys)
    profiles[key.toLowerCase()] = {
      traits: Object.keys(traits).filter((trait) => traits[trait].includes(key)),
      traits_by_role: inRoles[key] ?? {},
    };
  return written({ schema_version: "champion_traits_v1" }, { profiles });
};

export const lineupDocuments = (read) => {
  const { tags, champions: known } = JSON.parse(read("lineup"));
  const { traits, inRoles } = JSON.parse(read("champion_traits"));
  const inSomeRole = (trait) => Object.keys(inRoles).filter((key) => Object.values(inRoles[key]).flat().includes(trait));
  const championsOf = (tag) => tags[tag].champions ?? [...traits[tag], ...inSomeRole(tag)];
  const ranges = {};
  for (const { key, stats } of Object.values(JSON.parse(read("champions")).champions))
    ranges[key] = stats.attackrange >= rangedFrom || fightsBothWays.includes(key) ? "ranged" : "melee";

  const early = earlyStrength(read);
  const champions = {};
  for (const key of [...new Set([...Object.keys(ranges), ...Object.keys(known)])].sort())
    champions[key] = {
      range: ranges[key],
      tags: Object.keys(tags).filter((tag) => championsOf(tag).includes(key)),
      ...(early[key] && { phases: [early[key], null, null] }),
      ...known[key],
    };
  const labels = {};
  for (const [tag, { zh, en, complete }] of Object.entries(tags)) labels[tag] = { zh, en, complete };
  const head = { schemaVersion: "champion_lineup_tags_v1", thresholds: { physicalShare: 0.7, magicShare: 0.65 } };
  return {
    "game/champion_lineup_tags.json": written(head, { tags: labels, champions }),
    "game/champion_traits.json": traitsDocument(Object.keys(ranges).sort(), traits, inRoles),
  };
};
