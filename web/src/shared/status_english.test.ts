import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { statusInEnglish } from "./status_english";
import { toldWords } from "./status_words";
import { speakIn } from "./texts";

const table = readFileSync(new URL("../../../src/coach/context/status_copy_table.cpp", import.meta.url), "utf8");

test("every situation and option of the program's table has English words that fit into a panel", () => {
    const texts = [...table.matchAll(/"([^"]*\p{Script=Han}[^"]*)"/gu)].map(([, text]) => text!);
    expect(texts.length).toBeGreaterThan(500);
    const filled = new Set(texts.map((text) => text.replace("{lane_label}", "目标路").replace("{resource}", "资源").replace("{action_label}", "越塔")));
    expect([...filled].filter((text) => !statusInEnglish(text) || statusInEnglish(text).length > 30)).toEqual([]);
});

test("names are filled in, and what isn't known stays out", () => {
    expect(statusInEnglish("下路有抓人机会")).toBe("You can gank bot");
    expect(statusInEnglish("抓下路 · 继续刷野")).toBe("Gank bot · farm camps");
    expect(statusInEnglish("大龙条件已齐")).toBe("Go for Baron");
    expect(statusInEnglish("看下路 · 别的")).toBe("");
});

test("what recordings keep of a status is translated, and the player's own words stay", () => {
    speakIn("en-US");
    expect(toldWords("局面变化待确认：复看当前局面 · 稳线补刀")).toBe("Things are changing: Look again · farm safely");
    expect(["记得插眼：河道", "Ward: the river"].map(toldWords)).toEqual(["记得插眼：河道", "Ward: the river"]);
    speakIn("zh-CN");
});
