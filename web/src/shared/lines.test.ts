import { expect, test } from "vitest";
import { deliver } from "./lines";

/** What is asked for one line, when the program answers like this. */
const asked = async (text: string, answers: Record<string, unknown>, by: "ptt" | "automatic" = "ptt") => {
    const ops: string[] = [];
    const control = async <T,>(op: string, payload: { overheard?: boolean }) => {
        ops.push(payload.overheard ? `${op}, overheard` : op);
        const answer = answers[op] ?? {};
        if (answer instanceof Error) throw answer;
        return answer as T;
    };
    const question = async () => (ops.push("question"), answers.question === true);
    const taken = await deliver({ control, question }, { text, by, endedAt: 0 });
    return [...ops, taken];
};
const nobodys = { input_command: { handled: false, inputRequestId: 4 } };

const reading = ["reminders_parse_begin", "reminders_parse_ask", "reminders_parse_preview"];
const ticket = { reminders_parse_begin: { handled: true, kind: "parse_ticket", ticket: "t" } };
const other = { ...nobodys, ...ticket, reminders_parse_preview: { handled: false, kind: "not_reminder" } };
const saved = { ...nobodys, ...ticket, reminders_parse_preview: { handled: true, kind: "saved" } };

test("a line that nobody takes is a question, then a reminder, else nothing", async () => {
    expect(await asked("flash", { input_command: { handled: true } })).toEqual(["input_command", true]);
    expect(await asked("dragon?", { ...nobodys, question: true })).toEqual(["input_command", "question", true]);
    expect(await asked("At 1300 gold, say back", saved)).toEqual(["input_command", "question", ...reading, true]);
    expect(await asked("hello", other)).toEqual(["input_command", "question", ...reading, "input_delivery_result", false]);
    const unread = { ...saved, reminders_parse_ask: new Error("away") };
    expect(await asked("hello", unread)).toEqual(["input_command", "question", ...reading.slice(0, 2), "input_delivery_result", false]);
    expect(await asked("Dragon is up, group", saved, "automatic")).toEqual(["input_command, overheard", "question", false]);
});

test("one that asks for a reminder is read first", async () => {
    expect(await asked("Remind me to ward", saved)).toEqual(["input_command", ...reading, true]);
    const overheard = ["input_command, overheard", "reminders_parse_begin, overheard", ...reading.slice(1), true];
    expect(await asked("Tell me to back at 1300 gold", saved, "automatic")).toEqual(overheard);
    expect(await asked("提醒我插眼", { ...saved, reminders_parse_ask: new Error("away") })).toEqual(["input_command", ...reading, true]);
    expect(await asked("Remind me, when is dragon?", { ...other, question: true })).toEqual(["input_command", ...reading, "question", true]);
    expect(await asked("Remind me", other)).toEqual(["input_command", ...reading, "question", "input_delivery_result", false]);
});
