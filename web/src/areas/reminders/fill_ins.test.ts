import { expect, test } from "vitest";
import { withKeys, withNames } from "./fill_ins";

test("a reminder is read with the names of what the match fills in, not with their keys", () => {
    expect(withNames("{lane}可以抓，{reason}。{other}")).toBe("[分路]可以抓，[判断理由]。{other}");
});

test("what the player writes around those names changes nothing of what they stand for", () => {
    for (const text of ["有{gold}金币，{my_hp}", "{item}[还没好]", "[{gold}]"]) expect(withKeys(withNames(text))).toBe(text);
});
