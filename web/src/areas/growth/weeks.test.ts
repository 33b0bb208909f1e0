import { expect, test } from "vitest";
import { weeksOf } from "./weeks";

test("Weeks begin on Monday in China, and only matches count that could be judged", () => {
    const monday = Date.UTC(2026, 11, 20, 16);
    const match = (recordedAtMs: number, outcome: "completed" | "missed" | "unassessed") => ({ recordedAtMs, outcome });
    const matches = [match(monday, "completed"), match(monday, "missed"), match(monday, "unassessed"), match(monday - 1, "missed")];
    expect(weeksOf(matches, monday + 5)).toEqual([{ met: 1, counted: 2 }, { met: 0, counted: 1 }]);
});
