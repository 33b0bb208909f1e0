import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { en } from "./hearing_texts";
import { hearingTrouble } from "./hearing_trouble";

const said: Record<string, { zh: string; en: string }> = JSON.parse(readFileSync("../resources/texts/hearing.json", "utf8"));
const failures = Object.entries(said).filter(([key]) => /\.(detector|recognition|english|not|no_microphone|nothing)(_|$)/.test(key));

test.each(failures)("there are words for %s", (_, { zh }) => {
    expect(Object.keys(en)).toContain(hearingTrouble(zh));
    expect(hearingTrouble(`麦克风恢复失败：${zh}`)).toBe(hearingTrouble(zh));
});

test.each(["no_microphone", "list_unreadable", "not_capturing", "not_recording", "muted"])("%s is known in English, too", (key) => {
    const { zh, en } = said[`hearing.${key}`]!;
    expect(hearingTrouble(zh)).not.toBe(zh);
    expect(hearingTrouble(en)).toBe(hearingTrouble(zh));
});
