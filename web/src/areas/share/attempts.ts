import { useState } from "preact/hooks";
import type { Failure } from "../../shared/call";
import { wordsFor } from "../../shared/errors";

/** What a service says that knows no rooms. */
const notOffered = "not_offered";

/** Opens or closes a room. What was refused is a sentence of the program or its service, in the player's language. */
export const useRoomAttempts = () => {
    const [busy, setBusy] = useState(false);
    const [refused, setRefused] = useState<Failure>();
    const attempt = async (doing: () => Promise<unknown>) => {
        setBusy(true);
        setRefused(undefined);
        await doing().catch(setRefused);
        setBusy(false);
    };
    const isOffered = refused?.code !== notOffered;
    const sentence = (refused?.answer as { error?: string } | undefined)?.error;
    return { attempt, busy, isOffered, refusal: refused && isOffered ? sentence || wordsFor(refused) : undefined };
};
