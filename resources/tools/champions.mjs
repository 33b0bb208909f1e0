// The documents that tell champions apart and name them and their abilities.
import { digest, lines, mapped, written } from "./documents.mjs";

const slots = ["P", "Q", "W", "E", "R"];
const languages = ["zh-CN", "en-US"];
const factsMember = { "zh-CN": "zh", "en-US": "en", "zh-TW": "tw", "ja-JP": "ja", "ko-KR": "ko" };
const genericNames = {
  P: { "zh-CN": ["被动"], "en-US": ["passive", "innate"] },
  R: { "zh-CN": ["大招"], "en-US": ["ultimate", "ult"] },
};

const unique = (texts) => [...new Set(texts)];
const byLanguage = (make) => Object.fromEntries(languages.map((language) => [language, make(language)]));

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

// What a champion's picture is looked up by
const iconEntry = (id, facts, own) => ({
  champion: {
    id: Number(id),
    key: facts.key,
    name_cn: officialNames(facts, own, "zh-CN")[0],
    name_en: officialNames(facts, own, "en-US")[0],
    alias: own.common,
  },
});

export const championDocuments = (read) => {
  const factsText = read("champions"), namesText = read("champion_names");
  const { version, champions } = JSON.parse(factsText);
  const own = JSON.parse(namesText).champions;
  const forEach = (make) => mapped(champions, (facts, id) => make(id, facts, own[id] ?? {}));
  const documents = {
    "game/champion_localization_catalog.json": written(
      {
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
      },
      { champions: forEach((id, facts, more) => catalogueEntry(id, facts, more, version)) }),
  };
  for (const locale of ["zh-TW", "ja-JP", "ko-KR"])
    documents[`game/champion_aliases/${locale}.json`] = written(
      {
        schemaVersion: "lol_champion_identity_aliases_v1",
        locale,
        source: { url: "resources/tools/README.md", sha256: digest(factsText) },
      },
      { champions: forEach((id, facts, more) => officialNames(facts, more, locale)) });
  const icons = Object.entries(champions).map(([id, facts]) => [facts.key, iconEntry(id, facts, own[id] ?? {})]);
  documents["catalog/champions.json"] = `${lines(Object.fromEntries(icons))}\n`;
  return documents;
};

// Both sources renewed from the public files; readFile gives championFull.json of a locale folder such as "zh_CN". What
// players call a champion stays, all other own names have been overtaken.
export const takeChampions = (read, readFile) => {
  const files = Object.fromEntries(
    Object.keys(factsMember).map((language) => [language, JSON.parse(readFile(language.replace("-", "_")))]));
  const members = Object.entries(factsMember);
  const inAll = (key, name) =>
    Object.fromEntries(members.map(([language, member]) => [member, name(files[language].data[key])]));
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
  const { champions: own, ...head } = JSON.parse(read("champion_names"));
  return {
    champions: written({ about: `Public game facts of version ${version}.`, version }, { champions }),
    champion_names: written(head, { champions: mapped(own, ({ common, nicknames }) => ({ common, nicknames })) }),
  };
};
