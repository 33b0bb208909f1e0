import { readSentence } from "./reminder_replies";
import type { Said } from "./talk";

/** Words that nobody took for a line to the coach. */
export interface Line extends Said {
    /** How the program knows the line, if it was one. */
    inputRequestId?: number;
}

export const asksForReminder =
    /提醒|告诉我|通知我|[叫喊]我|[跟和]我说|[说喊叫吱]一声|remind|(warn|tell|ping|alert|notify) me|let me know|heads.up/i;

export interface LinePorts {
    control: <T>(op: string, payload: object) => Promise<T>;
    /** Takes words for a question to the coach. False where none is answered. */
    question: (said: Line) => Promise<boolean>;
}

/** Tells the player that nobody took his words for anything. */
export const refuse = ({ control }: Pick<LinePorts, "control">, { inputRequestId, text }: Line) =>
    control("input_delivery_result", { inputRequestId, text, success: false, failureKind: "companion_disabled" });

/** What he holds no key for may be talk with friends. */
const heardAs = ({ by }: Said) => ({ source: by === "text" ? undefined : ("voice" as const), overheard: by === "automatic" || undefined });

type Control = LinePorts["control"];
const isReminder = async (control: Control, said: Said, isDoubtful = false) =>
    (await readSentence(control, said.text, { ...heardAs(said), isDoubtful })).handled;

/** What is no question may ask for a reminder in any words, unless it was said to friends. */
export const isReminderAfterAll = async (control: Control, said: Said) =>
    said.by !== "automatic" && !asksForReminder.test(said.text) && isReminder(control, said, true);

/**
 * Gives a line to the coach. What he says to it comes as an event. What is no line of his may ask for a reminder, or
 * anything else, and else the player is told that it was nothing, if he meant it to be heard.
 */
export const deliver = async ({ control, question }: LinePorts, said: Said) => {
    const { inputRequestId } = await control<{ inputRequestId?: number }>("input_command", { text: said.text, ...heardAs(said) });
    if (inputRequestId === undefined) return true;
    if (asksForReminder.test(said.text) && (await isReminder(control, said))) return true;
    const line = { ...said, inputRequestId };
    if ((await question(line)) || (await isReminderAfterAll(control, said))) return true;
    if (said.by !== "automatic") await refuse({ control }, line);
    return false;
};
