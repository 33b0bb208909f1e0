import { call, Failure } from "../../shared/call";
import { sources } from "../../shared/source";
import { codeOf, type Facts } from "./facts";
import { jobs } from "./jobs";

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

interface Request {
    tier: Tier;
    failure?: Failure;
}
const { tell, use } = jobs<Request>();
/** What is being asked for, or why it didn't come. */
export const useRequest = use;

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
