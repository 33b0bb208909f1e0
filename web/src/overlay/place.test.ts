import { expect, test } from "vitest";
import { placeOf } from "./place";

const panel = { offsetWidth: 200, offsetHeight: 100 };
const inWindow = { width: 200, height: 100, viewportWidth: 1280, viewportHeight: 720 };

/** What the browser makes of it. */
const pixels = (place: string, width: number, height: number) => {
    const units = { vw: width / 100, vh: height / 100, px: 1 };
    const sum = place.replace(/(-?[\d.e-]+)(vw|vh|px)/g, (_, value, unit: keyof typeof units) => `(${Number(value) * units[unit]})`);
    return Math.round(new Function("min", "max", `return ${sum}`)(Math.min, Math.max));
};

test.each([
    ["at the right edge", { x: 1080, y: 0 }, [1720, 0]],
    ["beside the minimap", { x: 880, y: 620 }, [1420, 980]],
    ["at the left, a little down", { x: 10, y: 72 }, [15, 108]],
    ["in the middle", { x: 540, y: 310 }, [860, 465]],
    ["a little beside the middle", { x: 600, y: 310 }, [950, 465]],
])("%s, a panel stays there when the game fills the screen", (_, at, [x, y]) => {
    const { left, top } = placeOf({ ...inWindow, ...at }, panel);
    expect([pixels(left, 1280, 720), pixels(top, 1280, 720)]).toEqual([at.x, at.y]);
    expect([pixels(left, 1920, 1080), pixels(top, 1920, 1080)]).toEqual([x, y]);
});

test.each([
    ["at the top", 40, 40],
    ["in the middle", 310, 310],
    ["above the minimap", 400, 340],
    ["at the bottom", 600, 540],
])("%s, a panel that gets more lines grows away from the edge", (_, y, expected) => {
    const { top } = placeOf({ ...inWindow, x: 10, y }, { ...panel, offsetHeight: 160 });
    expect(pixels(top, 1280, 720)).toBe(expected);
});

test("places of earlier versions are kept as they are, inside the game", () => {
    const { left, top } = placeOf({ x: 1500, y: 40 }, panel);
    expect([pixels(left, 1920, 1080), pixels(top, 1920, 1080)]).toEqual([1500, 40]);
    expect(pixels(left, 1280, 720)).toBe(1080);
    expect(placeOf({ x: null }, panel)).toEqual({ left: "", top: "" });
});
