import { expect, test } from "vitest";
import { deliver } from "./lines";

/** What is asked for one line, when the program answers like this. */
const asked = async (text: string, answers: Record<string, unknown>, by: "ptt" | "automatic" = "ptt") => {
    const ops: string[] = [];
    const control = async <T,>(op: string) => {
        ops.push(op);
        const answer = answers[op] ?? {};
        if (answer instanceof Error) throw answer;
        return answer as T;
    };
    const question = async () => (ops.push("question"), answers.question === true);
    const taken = await deliver({ control, question }, { text, by, endedAt: 0 });
    return [...ops, taken];
};
const nobodys = { input_command: { handled: false, inputRequestId: 4 } };

test("a line that nobody takes is a question, else nothing", async () => {
    expect(await asked("flash", { input_command: { handled: true } })).toEqual(["input_command", true]);
    expect(await asked("dragon?", { ...nobodys, question: true })).toEqual(["input_command", "question", true]);
    expect(await asked("hello", nobodys)).toEqual(["input_command", "question", "input_delivery_result", false]);
    expect(await asked("hello", nobodys, "automatic")).toEqual(["input_command", "question", false]);
});

test("one that asks for a reminder is read first", async () => {
    const ticket = { handled: true, kind: "parse_ticket", ticket: "t" };
    const steps = ["input_command", "reminders_parse_begin", "reminders_parse_ask", "reminders_parse_preview"];
    const saved = { ...nobodys, reminders_parse_begin: ticket, reminders_parse_preview: { handled: true, kind: "saved" } };
    expect(await asked("Remind me to ward", saved)).toEqual([...steps, true]);
    expect(await asked("提醒我插眼", { ...saved, reminders_parse_ask: new Error("away") })).toEqual([...steps, true]);
    const known = { ...saved, input_command: { handled: true, kind: "parse_needed" } };
    expect(await asked("create a reminder: ward at six", known)).toEqual([...steps, true]);
    const asking = { ...saved, input_command: { ...nobodys.input_command, asksForReminder: true } };
    expect(await asked("At 1300 gold, say back", asking)).toEqual([...steps, true]);
    expect(await asked("Tell me to back at 1300 gold", asking, "automatic")).toEqual([...steps, true]);
    expect(await asked("Dragon is up, group", { ...asking, question: true }, "automatic")).toEqual(["input_command", "question", true]);
    const other = { ...saved, reminders_parse_preview: { handled: false, kind: "not_reminder" }, question: true };
    expect(await asked("Remind me, when is dragon?", other)).toEqual([...steps, "question", true]);
});
