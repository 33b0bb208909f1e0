import { playable } from "../../shared/recordings";
import { askMoments, moments, type Waiting } from "./kept_moments";

const makeOne = async ({ scope, item, pack }: Waiting, stop: AbortSignal) => {
    const [{ makeClip, tracksOf }, { toBase64 }] = await Promise.all([import("./clip"), import("../../shared/webm")]);
    const clip = await makeClip(await playable(item.url!), item, pack, stop);
    const moment = { scope, id: item.id };
    if (!(await askMoments<boolean | null>("current", moment))) return; // the player has deleted it meanwhile
    await askMoments("finish", { ...moment, tracks: tracksOf(pack), format: "webm", video: toBase64(clip) });
    void moments.again();
};

/** Makes the clips that are missing, each once; what doesn't succeed is left for the next time. */
export const makeClips = async (stop: AbortSignal) => {
    const skip: string[] = [];
    while (!stop.aborted) {
        // Refused where nobody has signed in.
        const waiting = await askMoments<Waiting | null>("next", { skip }).catch(() => null);
        if (!waiting) return;
        skip.push(waiting.item.id);
        await makeOne(waiting, stop).catch((error: unknown) => stop.aborted || reportError(error));
    }
};
