import assert from "node:assert/strict";
import test from "node:test";
import { championDocuments, takeChampions } from "./champions.mjs";

test("newer public files replace official names and keep what players say", () => {
  const spell = (name) => ({ id: "AnnieQ", name, maxrank: 5, cooldown: [4], cost: [60], range: [625] });
  const file = (language) =>
    JSON.stringify({
      version: "17.1.1",
      data: {
        Annie: {
          id: "Annie", key: "1", name: `name ${language}`, title: `title ${language}`, partype: `mana ${language}`,
          tags: ["Mage"], stats: { hp: 560 },
          spells: ["Q", "W", "E", "R"].map((slot) => spell(`${slot} ${language}`)),
          passive: { name: `P ${language}`, image: { full: "Annie_Passive.png" } },
        },
      },
    });
  const own = '{"champions":{"1":{"common":"安妮","names":{"zh-CN":["old","old"]},"abilities":{"zh-CN":{"Q":"old"}}}}}';
  const renewed = takeChampions(() => own, file);
  const documents = championDocuments((name) => renewed[name]);

  const catalogue = JSON.parse(documents["game/champion_localization_catalog.json"]);
  assert.equal(catalogue.version, "17.1.1");
  const annie = catalogue.champions["1"];
  assert.deepEqual(annie.names, { "zh-CN": "name zh_CN", "en-US": "name en_US" });
  assert.equal(annie.commonNames["zh-CN"], "安妮");
  assert.deepEqual(annie.abilities.Q.names, { "zh-CN": "Q zh_CN", "en-US": "Q en_US" });
  assert.equal(annie.abilities.P.names["zh-CN"], "P zh_CN");
  assert.deepEqual(JSON.parse(documents["game/champion_aliases/ko-KR.json"]).champions["1"], ["name ko_KR", "title ko_KR"]);
});
