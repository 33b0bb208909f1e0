import { readSentence } from "./reminder_replies";
import type { Said } from "./talk";

/** Words that nobody took for a line to the coach. */
export interface Line extends Said {
    /** How the program knows the line, if it was one. */
    inputRequestId?: number;
}

const namesReminder = /提醒|remind/i;
const asksToBeTold = /告诉我|通知我|[叫喊]我|[跟和]我说|[说喊叫吱]一声|(warn|tell|ping|alert|notify) me|let me know|heads.up/i;

/** What the program makes of a line by itself. */
interface InputReply {
    inputRequestId?: number;
    kind?: string;
    asksForReminder?: boolean;
}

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
 * anything else, and else the player is told that it was nothing, if he meant it to be heard.
 */
export const deliver = async ({ control, question }: LinePorts, said: Said) => {
    const source = said.by === "text" ? undefined : "voice";
    const { inputRequestId, kind, asksForReminder } = await control<InputReply>("input_command", { text: said.text, source });
    const read = async () => (await readSentence(control, said.text, { source })).handled;
    if (kind === "parse_needed") return read(); // the program knows that it is about a reminder, and can't say more
    if (inputRequestId === undefined) return true;
    // "Dragon is up, group" may be said to friends while the coach listens.
    const isForCoach = said.by !== "automatic" || asksToBeTold.test(said.text);
    if ((namesReminder.test(said.text) || (asksForReminder && isForCoach)) && (await read())) return true;
    const line = { ...said, inputRequestId };
    if (await question(line)) return true;
    if (said.by !== "automatic") await refuse({ control }, line);
    return false;
};
