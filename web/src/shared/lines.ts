import { readSentence } from "./reminder_replies";
import type { Said } from "./talk";

/** Words that nobody took for a line to the coach. */
export interface Line extends Said {
    /** How the program knows the line, if it was one. */
    inputRequestId?: number;
}

const asksForReminder =
    /提醒|告诉我|通知我|[叫喊]我|[跟和]我说|[说喊叫吱]一声|remind|(warn|tell|ping|alert|notify) me|let me know|heads.up/i;

export interface LinePorts {
    control: <T>(op: string, payload: object) => Promise<T>;
    /** Takes words for a question to the coach. False where none is answered. */
    question: (said: Line) => Promise<boolean>;
}

/** Tells the player that nobody took his words for anything. */
export const refuse = ({ control }: Pick<LinePorts, "control">, { inputRequestId, text }: Line) =>
    control("input_delivery_result", { inputRequestId, text, success: false, failureKind: "companion_disabled" });

/**
 * Gives a line to the coach. What he says to it comes as an event. What is no line of his may ask for a reminder, or
 * anything else. Who means to be heard may ask for one in any words, and is told when it was nothing.
 */
export const deliver = async ({ control, question }: LinePorts, said: Said) => {
    const source = said.by === "text" ? undefined : "voice";
    const { inputRequestId } = await control<{ inputRequestId?: number }>("input_command", { text: said.text, source });
    if (inputRequestId === undefined) return true;
    const line = { ...said, inputRequestId };
    const remind = async () => (await readSentence(control, said.text, { source })).handled;
    const names = asksForReminder.test(said.text);
    if (names && (await remind())) return true;
    if (await question(line)) return true;
    if (said.by === "automatic") return false; // it was for his friends
    if (!names && (await remind())) return true;
    await refuse({ control }, line);
    return false;
};
