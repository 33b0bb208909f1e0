import { call, Failure } from "../../shared/call";
import { tellSupport } from "../../shared/reports";
import { source, sources } from "../../shared/source";
import { codeOf, type Facts } from "./facts";
import { jobs } from "./jobs";

export type Tier = "basic" | "deep";

interface Cached {
    data: { tier: string; data: unknown } | null;
    /** The disk is full: it is stored as soon as there is room. */
    waitsForRoom?: boolean;
}

/** The best review that there is of a match, in the player's language. */
export const storedReview = sources<string, Cached>((id) => ({
    ask: "postgame_get_cached_review",
    args: { payload: { gameId: Number(id) } },
    event: ["tarn:postgame-popup-data", "tarn:client-locale-changed", "tarn:lcu-profile-update"],
    every: 5000,
    running: ({ waitsForRoom }) => waitsForRoom === true,
}));

/** Whether the service writes any. Finding out may take it a moment, for which no stored review waits. */
export const reviewsOffered = source({ ask: async () => (await call<{ offered: boolean }>("reviews_offered")).offered });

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

/** What an answer says of how the service was asked */
interface Asking {
    status?: number;
    attempts?: { status?: number }[];
}

const tellFailure = (tier: Tier, step: "payload" | "analysis", begun: number, { code, answer }: Failure) => {
    const { status, attempts } = (answer ?? {}) as Asking;
    const httpStatus = status ?? attempts?.at(-1)?.status;
    tellSupport("postgame_generation_error", {
        postgameStage: `${step}_${answer ? "response" : "request"}`,
        postgameTier: tier,
        postgameErrorCode: /^[\w-]+$/.test(code) ? code.toUpperCase() : "HTTP_REQUEST_FAILED", // else it is a sentence
        postgameHttpStatus: httpStatus,
        postgameAttemptCount: attempts?.length ?? (httpStatus ? 1 : 0),
        postgameNativeCallSucceeded: answer !== undefined,
        durationMs: Math.round(performance.now() - begun),
    });
};

/** Why a stored review can't be shown */
export const tellUnread = ({ code }: Failure) => {
    const isOthers = code.toLowerCase().endsWith("account_binding_changed");
    const isLate = code === "timeout" || code === "timed_out";
    tellSupport("postgame_review_cache", { reason: isOthers ? "account_mismatch" : isLate ? "timeout" : "read_failed" });
};

/** Until a client that has just been started names its player, no stored review is his. */
const showReview = async (id: string, data: Cached["data"]) => {
    const stored = storedReview(id);
    await stored.again();
    if (!stored.known.value?.data) await stored.save({ data }, async () => ({ data }));
};

export const requestReview = async (id: string, tier: Tier) => {
    const begun = performance.now();
    let step: "payload" | "analysis" = "payload";
    tell(id, { tier });
    try {
        const { payload } = succeeded(
            await call<Facts>("postgame_get_payload_by_game_id", { payload: { gameId: Number(id), tier } }),
        );
        step = "analysis";
        const review = succeeded(await call<object>("postgame_analyze", { payload: { gameId: Number(id), tier, postgamePayload: payload } }));
        await showReview(id, { tier, data: review });
        tell(id);
    } catch (error) {
        const { answer, code } = error as Failure;
        const failure = new Failure(codeOf(answer, code), answer);
        tellFailure(tier, step, begun, failure);
        tell(id, { tier, failure });
        void reviewsOffered.again(); // the service may just have said that it writes none
    }
};
