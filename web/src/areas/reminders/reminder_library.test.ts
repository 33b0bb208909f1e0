import { expect, test, vi } from "vitest";

// The program: it answers each question as soon as the test lets it, and refuses who doesn't know its last change.
const library = { revision: 1, conflictChoices: {} as Record<string, string> };
let letAnswer = () => {};
const mayAnswer = new Promise<void>((done) => (letAnswer = done));
vi.stubGlobal("document", { hidden: false, addEventListener() {} });
vi.stubGlobal("window", {
    tarnivel: {
        listen: async () => async () => {},
        invoke: async (_: string, { payload }: { payload: { action: string; expectedRevision: number; choices: Record<string, string> } }) => {
            if (payload.action === "snapshot") return { library: { ...library } };
            await mayAnswer;
            if (payload.expectedRevision !== library.revision) throw "reminders_changed";
            Object.assign(library, { revision: library.revision + 1, conflictChoices: payload.choices });
            return { library: { ...library } };
        },
    },
});
const { change, library: known } = await import("./reminder_library");

test("two quick changes by the player both hold", async () => {
    await known.again();
    const choose = (key: string) => change("conflict_choices", ({ conflictChoices }) => ({ choices: { ...conflictChoices, [key]: "both" } }));
    const choices = [choose("a"), choose("b")];
    letAnswer();
    await Promise.all(choices);
    expect(library.conflictChoices).toEqual({ a: "both", b: "both" });
});
