import { expect, test } from "vitest";
import { commonTo, type Panels, seenOf } from "./panels";

const panels = (all: Panels extends Map<infer K, infer V> ? Record<K & string, V> : never): Panels => new Map(Object.entries(all));

test("until the page is painted, only what stays can be seen", () => {
    const before = panels({ card: [10, 0, 20, 5], light: [0, 0, 5, 5], timer: [50, 0, 60, 5] });
    const wider = panels({ card: [5, 0, 25, 5], timer: [50, 8, 60, 12], quest: [80, 0, 90, 5] });
    expect(commonTo(before, wider)).toEqual(panels({ card: [10, 0, 20, 5] }));
    expect(commonTo(wider, before)).toEqual(panels({ card: [10, 0, 20, 5] }));

    const [upper, lower] = [[0, 0, 9, 3], [0, 4, 9, 7]] as const;
    const movedUp = commonTo(panels({ returns: [...upper], timers: [...lower] }), panels({ timers: [...upper] }));
    expect(movedUp, "no hole where there was a panel, and is one").toEqual(panels({ timers: [...upper] }));
});

test("a panel at the window's edge ends there, however its size is rounded", () => {
    expect(seenOf({ left: 1072, top: -0.2, right: 1280.06, bottom: 40 }, 1280, 720)).toEqual([1072, 0, 1280, 40]);
    expect(seenOf({ left: 0, top: 646, right: 207, bottom: 720.16 }, 1280, 720)).toEqual([0, 646, 207, 720]);
});
