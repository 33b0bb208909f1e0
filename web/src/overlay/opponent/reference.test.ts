import { expect, test } from "vitest";
import { cooldownsOf, starterOf } from "./reference";

const entry = (slot: string, range: [number, number] | null) => ({ slot, estimatedAfterUseSecondsRange: range });

test("a time that isn't known is no zero", () => {
    const estimates = [entry("Q", [4, 7]), entry("W", null), entry("E", [10, 10])];
    expect(cooldownsOf({ skillEstimates: { entries: estimates } })).toEqual(["Q 4–7", "W –", "E 10"]);
    expect(cooldownsOf({ skillEstimates: { entries: [entry("Q", null)] } })).toEqual([]);
    expect(cooldownsOf({ skillEstimates: null })).toEqual([]);
});

test("a reason is no item", () => {
    expect(starterOf({ expiresAtMs: 0, starter: "window_passed" })).toEqual([]);
    const items = [{ name: "Doran's Ring", quantity: 1 }, { name: "Potion", quantity: 2 }];
    expect(starterOf({ expiresAtMs: 0, starter: { options: [{ items }] } })).toEqual(["Doran's Ring", "Potion ×2"]);
});
