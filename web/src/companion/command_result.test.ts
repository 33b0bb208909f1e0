import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { speakIn } from "../shared/texts";
import { type CommandResult, saidFor, shownOf } from "./command_result";

const asksNumber = { handled: true, kind: "clarify", clarificationId: "1", message: "A number is missing.", expiresAtMs: 9, missing: [] } as const;

test("only the latest words have buttons, and none stay without an answer", () => {
    const shown = (result: CommandResult["result"]) => shownOf({ result, pendingPreview: asksNumber as never }, () => "at level 6");
    expect(shown(asksNumber)).toEqual({ open: asksNumber, text: undefined });
    expect(shown({ kind: "clarify", message: "I can't see that." })).toEqual({ open: null, text: "I can't see that." });
});

test.each(["zh", "en"] as const)("a reminder stands below its own words, and he reads that it has replaced another (%s)", (language) => {
    speakIn(language === "en" ? "en-US" : "zh-CN");
    const said: Record<string, { zh: string; en: string }> = JSON.parse(readFileSync("../resources/texts/authoring.json", "utf8"));
    const check = said["authoring.check_preview"]![language];
    const message = said["authoring.draft_replaced"]![language].replace("{message}", check);
    const text = message.replace(check, "").trim();
    const ward = { handled: true, kind: "preview", previewId: "p", expiresAtMs: 9, message, preview: { sourceText: "ward at 3:00" } } as never;
    expect(saidFor(ward, { own: "who is winning?" })).toEqual({ own: "ward at 3:00", text });
    expect(saidFor({ handled: true, expiresAtMs: 9, message: check }, { own: "ward, too" })).toEqual({ own: "ward, too", text: undefined });
});

test("an English player reads when his spoken reminder comes", () => {
    speakIn("en-US");
    const appliedRule = {} as never;
    expect(shownOf({ result: { message: "Reminder added: Ward", appliedRule }, pendingPreview: null }, () => "at level 6").text).toBe(
        "Reminder added: Ward (at level 6)",
    );
});
