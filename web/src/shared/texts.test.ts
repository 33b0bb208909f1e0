import { expect, test, vi } from "vitest";

vi.stubGlobal("window", {});
const files = import.meta.glob<{ zh?: object; en?: object }>(["../**/*texts.ts", "./errors.ts", "!./texts.ts"]);
const all = await Promise.all(Object.entries(files).map(async ([path, load]) => ({ path, ...(await load()) })));

const saying = (text: unknown): unknown[] => {
    if (typeof text === "function") return [text("x", "y", "z")];
    return text && typeof text === "object" ? Object.values(text).flatMap(saying) : [text];
};

test.each(all.filter(({ zh }) => zh))("$path says everything, and English in English", ({ zh, en }) => {
    for (const text of [...saying(zh), ...saying(en)]) expect(text).toMatch(/\S/);
    for (const text of saying(en)) expect(text).not.toMatch(/\p{Script=Han}/u);
});
