import { expect, test } from "vitest";
import { speakIn } from "../../shared/texts";
import { wordsOn } from "./skills";

test("an opponent is told in the player's language, by what he has finished", () => {
    const wukong = { available: true, championKey: "monkeyking", championName: "齐天大圣", level: 11, items: [{ id: 3142 }, { id: 1036 }] };
    speakIn("en-US");
    expect(wordsOn(wukong)).toEqual({ name: "Wukong", level: 11, cooldowns: [], items: ["Youmuu's Ghostblade"] });
    speakIn("zh-CN");
    expect(wordsOn({ ...wukong, championKey: "tobecome", items: null })).toMatchObject({ name: "齐天大圣", items: [] });
    expect(wordsOn({ available: false })).toBeNull();
});
