import { expect, test } from "vitest";
import { withNames } from "./fill_ins";

test("a reminder is read with the names of what the match fills in, not with their keys", () => {
    expect(withNames("{lane}可以抓，{reason}。{other}")).toBe("[分路]可以抓，[判断理由]。{other}");
});
