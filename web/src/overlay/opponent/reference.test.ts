import { expect, test } from "vitest";
import { cooldownsOf, opponentOf, starterOf, upgradeOf } from "./reference";

const entry = (slot: string, range: [number, number] | null) => ({ slot, estimatedAfterUseSecondsRange: range });

test("a time that isn't known is no zero", () => {
    const estimates = [entry("Q", [4, 7]), entry("W", null), entry("E", [10, 10])];
    expect(cooldownsOf({ skillEstimates: { entries: estimates } })).toEqual(["Q 4–7", "W –", "E 10"]);
    expect(cooldownsOf({ skillEstimates: { entries: [entry("Q", null)] } })).toEqual([]);
    expect(cooldownsOf({ skillEstimates: null })).toEqual([]);
});

test("a reason is no item", () => {
    expect(starterOf({ expiresAtMs: 0, starter: "window_passed" })).toEqual([]);
    const items = [{ itemId: 1056, name: "Doran's Ring", quantity: 1 }, { itemId: 999_999, name: "Potion", quantity: 2 }];
    expect(starterOf({ expiresAtMs: 0, starter: { options: [{ items }] } })).toEqual(["多兰之戒", "Potion ×2"]);
});

test("a point left is told of without a lane opponent, but not before the first waves", () => {
    const ownSkillUpgrade = { opportunityKey: "7001:1", unspentPoints: 1 };
    const at = (gameTime: number) => ({ expiresAtMs: 0, show: false, champion: null, gameTime, ownSkillUpgrade });
    expect([34.9, 35].map((time) => upgradeOf(at(time)))).toEqual([null, ownSkillUpgrade]);
    expect(opponentOf(at(35))).toBeNull();
});
