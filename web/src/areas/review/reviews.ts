import { useLayoutEffect, useState } from "preact/hooks";
import { call, Failure } from "../../shared/call";
import { sources } from "../../shared/source";
import { codeOf, type Facts } from "./facts";

export type Tier = "basic" | "deep";

interface Cached {
    cached: boolean;
    data: { tier: string; cachedAt: number; data: unknown } | null;
}

/** The best review that there is of a match, in the player's language. */
export const storedReview = sources<string, Cached>((id) => ({
    ask: "postgame_get_cached_review",
    args: { payload: { gameId: Number(id) } },
    event: ["tarn:postgame-popup-data", "tarn:client-locale-changed"],
}));

// Reviews take minutes. The player may look at other pages meanwhile and finds them here when he comes back.
interface Request {
    tier: Tier;
    failure?: Failure;
}
const requests = new Map<string, Request>();
const watchers = new Set<() => void>();
const tell = (id: string, request?: Request) => {
    if (request) requests.set(id, request);
    else requests.delete(id);
    watchers.forEach((changed) => changed());
};

const succeeded = <T extends object>(answer: T) => {
    if ((answer as { success?: unknown }).success === true) return answer;
    throw new Failure(codeOf(answer, (answer as { error?: string }).error ?? ""), answer);
};

export const requestReview = async (id: string, tier: Tier) => {
    tell(id, { tier });
    try {
        const { payload } = succeeded(
            await call<Facts>("postgame_get_payload_by_game_id", { payload: { gameId: Number(id), tier } }),
        );
        succeeded(await call<object>("postgame_analyze", { payload: { gameId: Number(id), tier, postgamePayload: payload } }));
        tell(id);
        await storedReview(id).again();
    } catch (error) {
        const failure = error as Failure;
        tell(id, { tier, failure: new Failure(codeOf(failure.answer, failure.code), failure.answer) });
    }
};

/** What is being asked for, or why it didn't come. */
export const useRequest = (id: string) => {
    const [, draw] = useState(0);
    useLayoutEffect(() => {
        const changed = () => draw((times) => times + 1);
        watchers.add(changed);
        return () => void watchers.delete(changed);
    }, []);
    return requests.get(id);
};
