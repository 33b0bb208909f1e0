import { expect, test, vi } from "vitest";
import type { Snapshot } from "./reminder_library";

vi.stubGlobal("window", {});
const { plansInForce, plansInOrder } = await import("./plans");

const order = (appliedDeckIds: string[], ids = ["a", "b", "c", "d"]) =>
    plansInOrder({ library: { decks: ids.map((id) => ({ id })), appliedDeckIds } } as unknown as Snapshot)
        .map(({ id }) => id)
        .join("");

test("plans stand in the order in which they count, and one that is switched off stays where it is", () => {
    expect(order(["b", "a", "c"])).toBe("bacd");
    expect(order(["b", "c"])).toBe("bacd");
    expect(order(["b", "c", "a"])).toBe("bcad"); // on again, it counts last
    expect(order(["c", "b", "a"])).toBe("cbad");
    expect(order(["c", "a"], ["a", "c", "d", "e"])).toBe("cade");
});

test("plans in force stand in the order in which matches take them", () => {
    const decks = [{ id: "general" }, { id: "ahri", championKey: "ahri" }, { id: "off" }, { id: "zed", championKey: "zed" }, { id: "ahri too", championKey: "ahri" }, { id: "other" }];
    const inForce = (library: object) => plansInForce({ library: { decks, ...library } } as unknown as Snapshot).map(({ id }) => id);
    expect(inForce({ appliedDeckIds: ["other", "general", "ahri too"] })).toEqual(["ahri too", "ahri", "zed", "other", "general"]);
    expect(inForce({ appliedDeckIds: ["general"], disabledChampionBooks: ["ahri"] })).toEqual(["zed", "general"]);
});
