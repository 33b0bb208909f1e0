import { expect, test } from "vitest";
import { apart } from "./apart";

test.each([
    ["a team at its fountain", Array.from({ length: 5 }, () => ({ x: 554, y: 581 }))],
    ["all at one point", Array.from({ length: 10 }, () => ({ x: 7400, y: 7400 }))],
    ["a fight", Array.from({ length: 10 }, (_, index) => ({ x: 7000 + 90 * index, y: 7000 + ((index * 370) % 800) }))],
    ["two at the edge", [{ x: 14820, y: 9000 }, { x: 14700, y: 9000 }]],
])("%s can all be seen, close to where they are", (_, places) => {
    const moved = apart(places, 1000, 14820);
    for (const [index, { x, y }] of moved.entries()) {
        expect(Math.min(x, y, 14820 - x, 14820 - y)).toBeGreaterThanOrEqual(500);
        expect(Math.hypot(x - places[index]!.x, y - places[index]!.y)).toBeLessThan(2500);
        for (const other of moved.slice(index + 1)) expect(Math.hypot(x - other.x, y - other.y)).toBeGreaterThan(900);
    }
});

test("who has room stays where he is", () => {
    const places = [{ x: 2000, y: 2000 }, { x: 3010, y: 2000 }];
    for (const [index, { x, y }] of apart(places, 1000, 14820).entries()) expect(Math.hypot(x - places[index]!.x, y - places[index]!.y)).toBeLessThan(2);
});
