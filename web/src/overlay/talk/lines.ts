import { readSentence } from "../../shared/reminder_replies";
import type { Said } from "../../shared/talk";
import { type Line, type QuestionPorts, refuse } from "./questions";

const asksForReminder = /提醒|remind/i;

export interface LinePorts extends Pick<QuestionPorts, "control"> {
    /** Takes words for a question to the coach. False where none is answered. */
    question: (said: Line) => Promise<boolean>;
}

/**
 * Gives a line to the coach. What he says to it comes as an event. What is no line of his may ask for a reminder, or
 * anything else, and else the player is told that it was nothing, if he has held the key for it.
 */
export const deliver = async ({ control, question }: LinePorts, said: Said) => {
    const { inputRequestId } = await control<{ inputRequestId?: number }>("input_command", { text: said.text, source: "voice" });
    if (inputRequestId === undefined) return true;
    if (asksForReminder.test(said.text) && (await readSentence(control, said.text, { source: "voice" })).handled) return true;
    const line = { ...said, inputRequestId };
    if (await question(line)) return true;
    if (said.by === "ptt") await refuse({ control }, line);
    return false;
};
