import { expect, test } from "vitest";
import { alsoCalled, meantBy } from "./search_words";

const files = import.meta.glob<{ zh?: unknown }>("../**/*texts.ts", { eager: true });
const textsIn = (value: unknown): unknown[] => (value && typeof value === "object" ? Object.values(value).flatMap(textsIn) : [value]);
const known = new Set(Object.values(files).flatMap(({ zh }) => textsIn(zh)));

test("players' words lead to labels that there are", () => {
    expect(alsoCalled.flatMap(([, labels]) => labels).filter((label) => !known.has(label))).toEqual([]);
});

test.each([
    ["sign out", "已登录"],
    ["startup", "开机时启动"],
    ["turn off voice", "语音提醒"],
    ["it's too loud", "音量"],
    ["怎么关掉声音", "语音提醒"],
    ["太吵了", "音量"],
    ["", undefined],
    ["immutable", undefined],
])("%s", (search, label) => {
    if (label) expect(meantBy(search)).toContain(label);
    else expect(meantBy(search)).toEqual([]);
});
