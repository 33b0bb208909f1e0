import { expect, test } from "vitest";
import kinds from "reminder-conditions";
import { describe } from "./condition_words";
import { en, zh } from "./condition_texts";
import type { Condition } from "./reminder_library";
import { firstOf, formOf, forms, groups, kindOf, numberIn, offered, optionsOf, partsOf, readNumber, slotOf } from "./conditions";

const all = Object.keys(forms);
const roles = ["TOP", "JUNGLE", "MID", "ADC", "SUPPORT"];

test("every kind of condition has a sentence, but for what no player writes", () => {
    const said = new Set(all.map(kindOf));
    expect(Object.keys(kinds).filter((kind) => !said.has(kind))).toEqual(["reviewed_teaching"]);
});

test.each(all.filter((form) => !forms[form]!.foreign))("a new condition %s is in words, in both languages", (form) => {
    const first = firstOf(form);
    expect(formOf(first)).toBe(form);
    for (const texts of [zh, en]) {
        const words = texts.words as Record<string, Record<string, string>>;
        expect(describe(texts, first)).not.toMatch(/undefined|\{|_/);
        for (const part of partsOf((texts.sentences as Record<string, string>)[form]!)) {
            if (!("slot" in part) || numberIn(first, part.slot) || ["champion", "item", "category"].includes(part.slot)) continue;
            const { read, write } = slotOf(part.slot);
            for (const value of optionsOf(form, part.slot, words[part.slot]!)) {
                expect(words[part.slot]![value], `${form} ${part.slot} ${value}`).toBeTruthy();
                expect(read(write(first, value))).toBe(value);
            }
        }
    }
});

const own = { kind: "stat", team: "my", position: "self" } as const;
const corki = { team: "enemy", position: "any", championKey: "Corki" } as const; // his name is in the page's language, here Chinese
test.each<[Condition, string, string]>([
    [{ ...own, metric: "level", compare: "gte", value: 6 }, "I reach level 6", "我到 6 级"],
    [{ ...own, metric: "level", compare: "lt", value: 6 }, "my level is less than 6", "我的等级不到 6"],
    [{ ...own, metric: "kda", compare: "lte", value: 2 }, "my KDA is at most 2", "我的 KDA 最多 2"],
    [{ ...own, metric: "kills", compare: "gte", value: 1 }, "I have at least 1 kill", "我的击杀至少 1"],
    [{ ...own, metric: "kills", compare: "gt", value: 11 }, "I have more than 11 kills", "我的击杀超过 11"],
    [{ ...own, team: "enemy", metric: "creepScore", compare: "gt", value: 90 }, "my lane opponent has more than 90 CS", "对位的补刀超过 90"],
    [{ ...own, ...corki, metric: "level", compare: "gte", value: 9 }, "enemy 飞机's level is at least 9", "对面飞机的等级至少 9"],
    [{ ...own, metric: "lane_return", compare: "lt", value: 10 }, "I can be back in lane in less than 10 s", "我回到线上所需的时间不到 10 秒"],
    [{ ...own, kind: "life_state", dead: true }, "I'm dead", "我阵亡中"],
    [{ ...own, team: "enemy", position: "JUNGLE", metric: "isDead", value: 1 }, "their jungler is dead", "对面打野阵亡中"],
    [{ ...corki, kind: "life_state", dead: false }, "enemy 飞机 is alive", "对面飞机活着"],
    [{ kind: "nearby_count", metric: "visible_enemies", compare: "lte", value: 0 }, "no visible enemies near me", "我附近没有看得见的敌人"],
    [{ kind: "nearby_count", metric: "allies", compare: "gte", value: 1 }, "at least 1 teammate near me", "我附近队友至少 1 人"],
    [{ kind: "roster", team: "my", position: "any", tag: "cc", compare: "gte", count: 1 }, "my team has at least 1 who has hard crowd control", "我方至少 1 个有硬控"],
    [{ kind: "roster", team: "enemy", position: "TOP", range: "melee", compare: "gte" }, "their top laner is melee", "对面上单是近战英雄"],
    [{ kind: "roster", team: "my", position: "ADC", phase: "early", strength: "weak", compare: "lte", count: 0 }, "our bot laner isn't weak early", "我方下路不是前期弱势的英雄"],
    [{ kind: "roster", team: "enemy", position: "MID", tag: "cc", compare: "gte" }, "their mid laner is one of those who have hard crowd control", "对面中单是有硬控的英雄"],
    [{ kind: "enemy_vitals", position: "self", value: 40 }, "my lane opponent has at most 40% health", "对位的血量不超过 40%"],
])("a reminder says when it comes: %j", (condition, english, chinese) => {
    expect(describe(en, condition)).toBe(english);
    expect(describe(zh, condition)).toBe(chinese);
});

test.each([
    ["self_vitals", "metric", ["health", "resource"]],
    ["structure_state", "lane", ["any", "TOP", "MID", "BOT"]],
    ["enemy_vitals", "opponent", ["self", ...roles]],
    ["respawn_within", "whom", ["my any", "enemy any"]],
    ["teleport", "who", ["enemy self", "my any", "enemy any"]],
    ["flash_down", "has", ["enemy self", "enemy any", ...roles.map((role) => `enemy ${role}`)]],
])("what can't be meant isn't offered: %s, %s", (form, slot, offered) => {
    expect(optionsOf(form, slot, (en.words as Record<string, object>)[slot]!)).toEqual(offered);
});

test("only what the program can tell is offered", () => {
    const shown = groups.flatMap(offered);
    expect(shown).toContain("stat");
    expect(shown).toContain("lane_wave");
    expect(shown).not.toContain("resource_call");
});

test("being behind is a negative number", () => {
    const behind = slotOf("lead").write(firstOf("team_diff"), "behind");
    expect(behind).toMatchObject({ compare: "lte", value: -10 });
    expect(numberIn(behind, "amount")!.write(300)).toMatchObject({ value: -300 });
});

test("who is compared has a name", () => {
    const player = (position: string) => ({ position, weight: 1 });
    const behind = { kind: "team_diff", metric: "level", compare: "lte", value: -2 };
    const jungler = { ...behind, my: [player("any")], enemy: [player("JUNGLE")] };
    expect(describe(zh, jungler)).toBe("我和对面打野比等级，我方落后至少 2");
    expect(describe(en, jungler)).toBe("me against their jungler: we're behind by at least 2 in level");
    const several = { ...behind, my: [player("MID"), player("JUNGLE")], enemy: [player("team")] };
    expect(describe(en, several)).toMatch(/^our mid laner and our jungler against the enemies:/);
});

test.each([
    ["at_time", "4", 240],
    ["before_time", "4", 240],
    ["at_time", "0:04", 4],
    ["at_time", "7：05", 425],
    ["at_time", "425", 425],
    ["at_time", "30 s", 30],
    ["at_time", "45秒", 45],
    ["before_time", "4 mins", 240],
    ["interval", "45", 45],
    ["stat", "4", 4],
    ["stat", "", undefined],
])("in %s the player means by \"%s\" %s", (form, written, value) => {
    expect(readNumber(written, numberIn(firstOf(form), "value")!.isMatchTime)).toBe(value);
});
