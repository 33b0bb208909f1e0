import { expect, test } from "vitest";
import kinds from "reminder-conditions";
import { describe } from "./condition_words";
import { en, zh } from "./condition_texts";
import { firstOf, formOf, forms, groups, kindOf, numberIn, offered, optionsOf, partsOf, readNumber, slotOf } from "./conditions";

const all = Object.keys(forms);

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
