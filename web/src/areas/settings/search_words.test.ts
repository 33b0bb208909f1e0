import { expect, test } from "vitest";
import { alsoCalled } from "./search_words";

const files = import.meta.glob<{ zh?: unknown }>("../**/*texts.ts", { eager: true });
const textsIn = (value: unknown): unknown[] => (value && typeof value === "object" ? Object.values(value).flatMap(textsIn) : [value]);
const known = new Set(Object.values(files).flatMap(({ zh }) => textsIn(zh)));

test("players' words lead to labels that there are", () => {
    expect(alsoCalled.flatMap(([, labels]) => labels).filter((label) => !known.has(label))).toEqual([]);
});
