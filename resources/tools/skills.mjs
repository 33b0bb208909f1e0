// How long each champion's abilities take to be ready again, by rank.
import { digest, mapped, written } from "./documents.mjs";

const entry = ({ key, en, spells }, id) => ({
  key,
  id,
  name: en[0],
  spells: spells.map((spell) => ({
    slot: spell.slot,
    name: spell.en,
    baseCooldown: spell.cooldown,
    image: `${spell.id}.png`,
  })),
});

export const skillDocuments = (read) => {
  const text = read("champions");
  const { version, champions } = JSON.parse(text);
  const head = {
    schemaVersion: "coach_skill_catalog_v1",
    version,
    currentMatchAuthority: false,
    source: {
      url: "resources/sources/champions.json",
      sha256: digest(text),
      fields: ["key", "en", "spells.cooldown", "spells.id"],
    },
  };
  return { "game/skill_catalog.json": written(head, { champions: mapped(champions, entry) }) };
};
