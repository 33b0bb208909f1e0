import { expect, test } from "vitest";
import { lightsAfter } from "./lights";

test("a light goes on, changes and goes out by itself or when told", () => {
    const ward = { sourceKey: "a", label: "Ward", expiresAtMs: 100 };
    const gank = { sourceKey: "b", label: "Gank" };
    const both = lightsAfter(lightsAfter([], ward, 0), gank, 0);
    expect(both).toEqual([ward, gank]);
    expect(lightsAfter(both, { ...ward, label: "Now" }, 0)).toEqual([gank, { ...ward, label: "Now" }]);
    expect(lightsAfter(both, null, 100)).toEqual([gank]);
    expect(lightsAfter(both, { sourceKey: "b", clear: true }, 0)).toEqual([ward]);
});
