import { expect, test } from "vitest";
import { comparison, type Summary } from "./performance";

const match = (more: Partial<Summary> = {}): Summary => ({ gameDuration: 1800, role: "MID", cs: 180, deaths: 4, ...more });

test("a match is compared with earlier ones in the same role, once there are ten", () => {
    const nine = Array.from({ length: 9 }, () => match());
    const others = [match({ role: "TOP", cs: 300 }), match({ gameDuration: 200, cs: 0 })];
    expect(comparison({ current: match(), history: [...nine, ...others] })).toEqual([]);

    const found = comparison({ current: match({ cs: 240 }), history: [...nine, ...others, match({ cs: 240 })] });
    expect(found.find(({ measure }) => measure === "minions")).toEqual({ measure: "minions", now: 8, usual: 6.2, matches: 10 });
    expect(found.map(({ measure }) => measure)).toEqual(["minions", "deaths"]);
});
