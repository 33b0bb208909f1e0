import { expect, test } from "vitest";
import { commonTo, type Panels } from "./panels";

const panels = (all: Panels extends Map<infer K, infer V> ? Record<K & string, V> : never): Panels => new Map(Object.entries(all));

test("until the page is painted, only what stays can be seen", () => {
    const before = panels({ card: [10, 0, 20, 5], light: [0, 0, 5, 5], timer: [50, 0, 60, 5] });
    const wider = panels({ card: [5, 0, 25, 5], timer: [50, 8, 60, 12], quest: [80, 0, 90, 5] });
    expect(commonTo(before, wider)).toEqual(panels({ card: [10, 0, 20, 5] }));
    expect(commonTo(wider, before)).toEqual(panels({ card: [10, 0, 20, 5] }));
});
