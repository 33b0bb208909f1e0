// Writes the champion documents in resources/game from the facts in resources/sources. Given the folder of newer public
// game data, it takes that into the sources first. README.md says where to get it.
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";

const resources = fileURLToPath(new URL("..", import.meta.url));
const factsPath = join(resources, "sources/champions.json");
const namesPath = join(resources, "sources/champion_names.json");

const slots = ["P", "Q", "W", "E", "R"];
const languages = ["zh-CN", "en-US"];
const factsMember = { "zh-CN": "zh", "en-US": "en", "zh-TW": "tw", "ja-JP": "ja", "ko-KR": "ko" };
const genericNames = {
  P: { "zh-CN": ["被动"], "en-US": ["passive", "innate"] },
  R: { "zh-CN": ["大招"], "en-US": ["ultimate", "ult"] },
};

const digest = (text) => createHash("sha256").update(text).digest("hex");
const unique = (texts) => [...new Set(texts)];
const byLanguage = (make) => Object.fromEntries(languages.map((language) => [language, make(language)]));

// One champion a line: small changes stay small in the history.
const written = ({ champions, ...head }) => {
  const lines = Object.entries(champions).map(([id, entry]) => `${JSON.stringify(id)}:${JSON.stringify(entry)}`);
  return `${JSON.stringify({ ...head, champions: {} }).slice(0, -2)}\n${lines.join(",\n")}\n}}\n`;
};

// [name, title], the newest known in that language, else the English ones
const officialNames = (facts, own, language) => {
  const known = own.names?.[language] ?? facts[factsMember[language]] ?? [];
  const english = language === "en-US" ? [] : officialNames(facts, own, "en-US");
  return [known[0] ?? english[0], known[1] ?? english[1]];
};

const ability = (facts, own, slot, version) => {
  const spell = slot === "P" ? facts.passive : facts.spells.find((each) => each.slot === slot);
  const inLanguage = (language) => {
    const newer = own.abilities?.[language]?.[slot];
    return (newer === undefined ? spell[factsMember[language]]?.trim() : newer) || undefined;
  };
  const names = byLanguage((language) => inLanguage(language) ?? inLanguage("en-US"));
  const group = slot === "P" ? "passive" : "spell";
  const full = slot === "P" ? spell.image : `${spell.id}.png`;
  return {
    id: spell.id ?? null,
    names,
    aliases: byLanguage((language) => unique([names[language], ...(genericNames[slot]?.[language] ?? [])])),
    commonNames: names,
    image: { full, group, url: `https://ddragon.leagueoflegends.com/cdn/${version}/img/${group}/${full}` },
  };
};

const catalogueEntry = (id, facts, own, version) => {
  const official = byLanguage((language) => officialNames(facts, own, language));
  const common = { "zh-CN": own.common ?? official["zh-CN"][0], "en-US": official["en-US"][0] };
  return {
    id: Number(id),
    key: facts.key,
    names: byLanguage((language) => official[language][0]),
    titles: byLanguage((language) => official[language][1]),
    commonNames: common,
    aliases: byLanguage((language) =>
      unique([...official[language], common[language], ...(own.nicknames?.[language] ?? [])])),
    abilities: Object.fromEntries(slots.map((slot) => [slot, ability(facts, own, slot, version)])),
  };
};

// The documents by their paths under resources/, made from the texts of the two sources
export const buildDocuments = (factsText, namesText) => {
  const { version, champions } = JSON.parse(factsText);
  const own = JSON.parse(namesText).champions;
  const forEach = (make) =>
    Object.fromEntries(Object.entries(champions).map(([id, facts]) => [id, make(id, facts, own[id] ?? {})]));
  const documents = {
    "game/champion_localization_catalog.json": written({
      schemaVersion: "lol_localization_catalog_v1",
      version,
      mode: "standard",
      locales: languages,
      sources: {
        documentation: "resources/tools/README.md",
        urls: [],
        sha256: { "champions.json": digest(factsText) },
        aliases: "champion_names.json: names players use; they say nothing about the game's rules",
        aliasesSha256: digest(namesText),
      },
      namingOnly: true,
      champions: forEach((id, facts, more) => catalogueEntry(id, facts, more, version)),
    }),
  };
  for (const locale of ["zh-TW", "ja-JP", "ko-KR"])
    documents[`game/champion_aliases/${locale}.json`] = written({
      schemaVersion: "lol_champion_identity_aliases_v1",
      locale,
      source: { url: "resources/tools/README.md", sha256: digest(factsText) },
      champions: forEach((id, facts, more) => officialNames(facts, more, locale)),
    });
  return documents;
};

// Both sources renewed from the public files; readFile gives championFull.json of a locale folder such as "zh_CN". What
// players call a champion stays, all other own names have been overtaken.
export const takeGameData = (namesText, readFile) => {
  const files = Object.fromEntries(
    Object.keys(factsMember).map((language) => [language, JSON.parse(readFile(language.replace("-", "_")))]));
  const inAll = (key, read) =>
    Object.fromEntries(Object.entries(factsMember).map(([language, member]) => [member, read(files[language].data[key])]));
  const { version, data } = files["en-US"];
  const champions = {};
  for (const [key, champion] of Object.entries(data)) {
    champions[champion.key] = {
      key,
      ...inAll(key, (each) => [each.name, each.title]),
      tags: champion.tags,
      resource_ja: files["ja-JP"].data[key].partype,
      stats: champion.stats,
      spells: champion.spells.map((spell, index) => ({
        slot: slots[index + 1],
        id: spell.id,
        ...inAll(key, (each) => each.spells[index].name),
        maxrank: spell.maxrank,
        cooldown: spell.cooldown,
        cost: spell.cost,
        range: spell.range,
      })),
      passive: { ...inAll(key, (each) => each.passive.name), image: champion.passive.image.full },
    };
  }
  const own = JSON.parse(namesText);
  for (const entry of Object.values(own.champions)) {
    delete entry.names;
    delete entry.abilities;
  }
  return {
    facts: written({ about: `Public game facts of version ${version}.`, version, champions }),
    names: written(own),
  };
};

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const folder = process.argv[2];
  if (folder) {
    const renewed = takeGameData(readFileSync(namesPath, "utf8"), (locale) =>
      readFileSync(join(folder, locale, "championFull.json"), "utf8"));
    writeFileSync(factsPath, renewed.facts);
    writeFileSync(namesPath, renewed.names);
  }
  const documents = buildDocuments(readFileSync(factsPath, "utf8"), readFileSync(namesPath, "utf8"));
  for (const [path, text] of Object.entries(documents)) writeFileSync(join(resources, path), text);
}
