import { expect, test } from "vitest";
import kinds from "reminder-conditions";
import { describe } from "./condition_words";
import { en, zh } from "./condition_texts";
import { firstOf, formOf, forms, groups, kindOf, numberIn, offered, optionsOf, partsOf, slotOf } from "./conditions";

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
