import { expect, test } from "vitest";
import { type CommandResult, shownOf } from "./command_result";

const asksNumber = { handled: true, kind: "clarify", clarificationId: "1", message: "A number is missing.", expiresAtMs: 9, missing: [] } as const;

test("only the latest words have buttons, and none stay without an answer", () => {
    const shown = (result: CommandResult["result"]) => shownOf({ result, pendingPreview: asksNumber as never });
    expect(shown(asksNumber)).toEqual({ open: asksNumber, text: undefined });
    expect(shown({ kind: "clarify", message: "I can't see that." })).toEqual({ open: null, text: "I can't see that." });
});
