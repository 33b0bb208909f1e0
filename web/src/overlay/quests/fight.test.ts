import { expect, test } from "vitest";
import { fightOf, type Taskbar } from "./fight";

test("A fight has the tasks that are active, until it ends or isn't heard of any more", () => {
    const readiness = { status: "can_take", label: "可以接团", short: "先开视野" } as const;
    const taskbar: Taskbar = {
        state: "available",
        activeTaskIds: ["b", "gone", "a", "silent"],
        tasksById: { a: { goalText: "Protect your carry" }, b: { compactLine: "Stun first", goalText: "…" }, silent: {}, later: { goalText: "…" } },
        trigger: { fightReadiness: readiness },
        ttlMs: 4000,
    };
    expect(fightOf(taskbar, 1000)).toEqual({
        readiness,
        tasks: [{ id: "b", text: "Stun first", detail: "" }, { id: "a", text: "Protect your carry", detail: "" }],
        until: 5000,
    });
    expect(fightOf({ ...taskbar, state: "unavailable" }, 1000)).toBeUndefined();
    expect(fightOf({ state: "available" }, 1000)).toBeUndefined();
});
