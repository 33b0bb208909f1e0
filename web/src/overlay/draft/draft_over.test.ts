import { expect, test, vi } from "vitest";

vi.stubGlobal("window", {});
const reported = vi.fn();
vi.stubGlobal("reportError", reported);
const { Failure } = await import("../../shared/call");
const { reportInDraft } = await import("./draft_over");

test("a draft that has just ended is no error, anything else is", () => {
    for (const code of ["rift_draft_only", "mayhem_draft_only", "invalid value"]) reportInDraft(new Failure(code));
    expect(reported.mock.calls.map(([{ code }]) => code)).toEqual(["invalid value"]);
});
