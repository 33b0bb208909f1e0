import { expect, test, vi } from "vitest";

vi.stubGlobal("window", { tarnivel: {} });
const { sceneWords } = await import("./scene_words");
const { speakIn } = await import("./texts");
speakIn("en-US");

test("a kill that the player only helped with isn't called his", () => {
    const words = (tag: string, part: "actor" | "helper") => sceneWords({ tag, part, championId: 238 });
    expect([words("kill", "helper"), words("multikill", "helper")]).toEqual(["Assist", "Assist"]);
    expect(words("multikill", "actor")).toMatch(/^You killed /);
});
