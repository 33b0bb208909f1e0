import { expect, test, vi } from "vitest";

vi.stubGlobal("window", { tarnivel: {} });
const { waitsForMap } = await import("./silence");

test("tells which reminders can't ring without the minimap", () => {
    const level = { kind: "stat" }, unseen = { kind: "enemy_jungler_unseen" };
    expect(waitsForMap({ op: "and", conditions: [level, unseen] })).toBe(true);
    expect(waitsForMap({ op: "or", conditions: [level, unseen] })).toBe(false);
    expect(waitsForMap({ op: "or", conditions: [unseen] })).toBe(true);
    expect(waitsForMap({ op: "and", conditions: [level] })).toBe(false);
});
