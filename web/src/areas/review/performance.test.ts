import { expect, test } from "vitest";
import { comparison, coursesOf, type Summary, trendOf } from "./performance";

const match = (more: Partial<Summary> = {}): Summary => ({ gameDuration: 1800, role: "MID", cs: 180, deaths: 4, ...more });

test("a match is compared with earlier ones in the same role, once there are ten", () => {
    const nine = Array.from({ length: 9 }, () => match());
    const others = [match({ role: "TOP", cs: 300 }), match({ gameDuration: 200, cs: 0 })];
    expect(comparison({ current: match(), history: [...nine, ...others] })).toEqual([]);

    const found = comparison({ current: match({ cs: 240 }), history: [...nine, ...others, match({ cs: 240 })] });
    expect(found.find(({ measure }) => measure === "minions")).toEqual({ measure: "minions", now: 8, usual: 6.2, matches: 10 });
    expect(found.map(({ measure }) => measure)).toEqual(["minions", "deaths"]);
});

test("the course of the role that is played most, and its trend once there are ten matches", () => {
    const newestFirst = [match({ role: "TOP" }), ...Array.from({ length: 10 }, (_, ago) => match({ cs: 300 - 30 * ago })), match({ gameDuration: 200 })];
    const { role, matches, courses } = coursesOf(newestFirst);
    expect([role, matches]).toEqual(["MID", 10]);
    const { values } = courses.find(({ measure }) => measure === "minions")!;
    expect(values.at(-1)).toBe(10);
    expect(trendOf(values)).toBeCloseTo(5);
    expect(trendOf(values.slice(1))).toBeUndefined();
    expect(coursesOf([match({ role: "UNKNOWN" })]).courses).toEqual([]);
});
