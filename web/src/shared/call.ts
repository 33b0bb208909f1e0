import { native } from "./native";

/** Why the program didn't do what it was asked: `code` is its short name of the reason, `answer` whatever else it said. */
export class Failure extends Error {
    constructor(
        readonly code: string,
        readonly answer?: unknown,
    ) {
        super(code);
    }
}

// The program puts what it was doing in front of the reason: "reading settings: file_locked".
const codeOf = (error: unknown) => {
    const text = typeof error === "string" ? error : error instanceof Error ? error.message : "";
    return text.slice(text.lastIndexOf(": ") + 1).trim();
};

const refusal = (answer: unknown) => {
    if (!answer || typeof answer !== "object" || !("success" in answer) || answer.success !== false) return null;
    const { code, error, reason } = answer as Record<string, unknown>;
    const text = [code, error, reason].find((member) => typeof member === "string" && member);
    return new Failure(codeOf(text), answer);
};

/** Runs a command of the program. Whether it rejects or answers "success: false", the caller catches a `Failure`. */
export const call = async <T = null>(command: string, args?: Record<string, unknown>): Promise<T> => {
    const answer = await native.invoke<T>(command, args).catch((error: unknown) => {
        throw new Failure(codeOf(error));
    });
    const refused = refusal(answer);
    if (refused) throw refused;
    return answer;
};

/** Whether the player closed the window in which he was to choose a file: there is nothing to tell him. */
export const wasCancelled = ({ answer }: Failure) => (answer as { canceled?: boolean } | undefined)?.canceled === true;
