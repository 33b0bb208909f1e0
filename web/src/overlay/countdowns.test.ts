import { expect, test } from "vitest";
import { nameOf, returningName, timeLeft } from "./countdowns";

const capsule = { id: "r:", label: "Drake", expiresAtMs: 61_000 };

test("a countdown is called by its lane, its champion or its label", () => {
    expect(nameOf(capsule, "en-US")).toBe("Drake");
    expect(nameOf({ ...capsule, show: "lane", role: "ADC" }, "zh-CN")).toBe("下路");
    expect(nameOf({ ...capsule, show: "lane", role: null }, "en-US")).toBe("Drake");
    const ahri = { ...capsule, show: "champion", championNames: { "zh-CN": "阿狸", "en-US": "Ahri" } };
    expect(["zh-CN", "en-US"].map((locale) => nameOf(ahri, locale))).toEqual(["阿狸", "Ahri"]);
    expect(nameOf({ ...ahri, championNames: { "zh-CN": null } }, "zh-CN")).toBe("Drake");
});

test("a returning opponent is called by his champion, or by his lane", () => {
    const darius = { id: "r", role: "TOP", championNames: { "zh-CN": "诺手", "en-US": "Darius" }, expiresAtMs: 1 };
    expect(returningName(darius, "en-US")).toBe("Darius");
    expect(returningName({ ...darius, championNames: { "en-US": null } }, "en-US")).toBe("Top");
});

test("the last second is a whole one", () => {
    expect([0, 1_500, 60_001].map((now) => timeLeft(capsule, now))).toEqual(["1:01", "1:00", "1"]);
});
