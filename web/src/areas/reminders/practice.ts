import { Failure } from "../../shared/call";
import { question, type Rule } from "./reminder_library";

/** Whether a reminder would have come in time for a moment of a recorded match. */
export interface Practice {
    available: boolean;
    unavailableReason:
        | "no_recording" | "recording_inputs_unavailable" | "no_visual" | "no_jungle_decisions" | "not_recorded"
        | "anchor_window_uncovered" | "timed_out" | null;
    /** Seconds of the match. */
    gameTimes: number[] | null;
    leadAlertSec: number | null;
    /** How long before the moment that was. */
    leadSec: number | null;
    /** False when the minimap wasn't seen enough just before the moment. */
    anchorWindowCovered?: boolean | null;
}

/** A moment of a match, as seconds, and whose match it is. */
export interface Moment {
    gameId: number;
    accountKey: string;
    second: number;
}

export const practise = async (rule: Rule, { gameId, second }: Moment): Promise<Practice> => {
    const anchorTimeMs = Math.max(1, Math.round(1000 * second));
    const answer = await question("backtest_review_practice", { gameId: String(gameId), rule, anchorTimeMs });
    if ("error" in answer) throw new Failure(answer.error);
    return answer;
};
